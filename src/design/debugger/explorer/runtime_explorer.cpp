/*
 * Runs the window of the runtime explorer: the values of one watched process, the list of
 * processes, and, unless the code is compiled, the break points and catches. NewAreaObject fills
 * the areas of the form with lists. These refresh themselves in Idle at their own periods, while
 * the timer of the dialog keeps the choice of processes and the buttons up to date. ObjectHit
 * passes clicks on to the areas or to the break manager. Window bounds and page are read when the
 * dialog is constructed and written in BeforeDelete. At most one window is registered in gOpen,
 * and ShowExplorer brings that one to the front.
 */
#include "design/debugger/explorer/runtime_explorer.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "design/common/design_commands.h"
#include "design/common/design_process.h"
#include "design/debugger/break_list.h"
#include "design/debugger/breaks/break_manager.h"
#include "design/debugger/call_chain.h"
#include "design/debugger/explorer/process_list.h"
#include "design/debugger/watches/watch_view.h"
#include "forms/runtime/userenv/user_commands.h"
#include "lang/compiled/install_compiled.h"
#include "lang/interp/scheduler/process_table.h"
#include "platform/base/bytes.h"
#include "platform/base/clock.h"
#include "resources/design/debugger/debugger.h"
#include "toolbox/controls/dialogs/dialog.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/preferences.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/views/areas/area_view.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

// Serves both as the message that asks the design process for the window and as the kind that the
// window reports.
constexpr uint32_t kOpenMessage = "RtEx"_4;
constexpr ResType kPlaceType = "exru"_4;
// The numbers are stored with the place of the window and also index kRuntimePageTexts. Compiled
// databases stop after kProcessesPage, so the pages that they lack have to come last.
enum Page : int16_t { kValuesPage = 1, kProcessesPage, kBreaksPage, kCatchesPage };

// An area of the form with one list.
class ListArea : public VPlugIn {
 public:
  explicit ListArea(const AreaPlace& place) : VPlugIn(place) { SetActive(true); }
  bool FindPart(PView name, PView row, Rect& inWindow) override {
    // An area whose content isn't such a list, or whose name is another one, leaves the search to
    // the base class.
    auto* list = dynamic_cast<ATreeListView*>(GetContentView());
    const bool isIt = list && GetName() && GetName()->EqualsPString(name);
    return isIt ? list->FindRow(row, inWindow) : VPlugIn::FindPart(name, row, inWindow);
  }
};

// Of one process. Its values are read anew every few seconds.
class ValuesArea final : public ListArea {
 public:
  explicit ValuesArea(const AreaPlace& place) : ListArea(place) {
    // The callbacks hold the area and not a process, so they follow fProcess when another one is
    // chosen.
    fList = new AWatchView(
        this, AWatchView::Kind::kExpressions, TextOf(kNameColumnText),
        {.place = [this] { return Place(); },
         .inProcess = [this](const std::function<void()>& look) { return LookInto(look); },
         .watch = {},
         .changed = [] {}});
    SetContentView(fList);
  }
  ~ValuesArea() override { fList = nullptr; }

  // The order matters: an open edit ends while fProcess is still the old one, and the categories
  // must exist before values are read into them.
  void SetProcess(ProcessNumber process) {
    fList->EndEdit(true);  // it was typed for the one that has shown until now
    fProcess = process;
    if (fList->Items().GetCount() == 0) fList->BuildCategories({});
    ReadValues();
  }
  // Seconds become ticks, 60 to the second: 2 gives 120, and 0 or less is raised to one second, so
  // that Idle doesn't read at each call.
  void SetPeriod(int32_t seconds) { fPeriod = std::max(seconds, 1) * 60; }

  void Idle(bool busy) override {
    ListArea::Idle(busy);
    if (busy || !fList) return;
    // An empty list hasn't been built yet, so it doesn't wait for the period. SetProcess builds it
    // for the process that is already set.
    const bool isNew = fList->Items().GetCount() == 0;
    if (!isNew && TickCount() - fLast < static_cast<uint32_t>(fPeriod)) return;
    fLast = TickCount();
    isNew ? SetProcess(fProcess) : ReadValues();
  }

 private:
  void ReadValues() {
    // Opening the variables is tried at each read until it succeeds once. After that the flag
    // leaves the categories alone, so one that the user has closed isn't opened again by the next
    // refresh.
    fList->RefreshValues();
    // The process may have been busy so far.
    if (fShowsVariables || !fList->OpenCategory(kVariables)) return;
    fList->OpenCategory(kProcessVariables);
    fShowsVariables = true;
  }
  // The method that it is in, if it is in one.
  WatchPlace Place() const {
    const std::vector<CalledMethod> chain = GetCallChain();
    // With no method running, the frame is null instead of the front of an empty chain.
    return {.frame = chain.empty() ? nullptr : chain.front().frame};
  }
  // One that waits for its server would be asked over the same connection.
  bool LookInto(const std::function<void()>& look) const {
    // The own process is looked at directly, without a switch. For another one the task is
    // switched in as long as "other" lives, which includes the call of look. The result tells
    // whether look has been called at all.
    if (fProcess == gProcesses.Current()) {
      look();
      return true;
    }
    if (GetProcessState(fProcess) == kProcessWaitsForIO) return false;
    const ATaskSwitcher other(fProcess);
    if (other.IsValid()) look();
    return other.IsValid();
  }

  AWatchView* fList;
  ProcessNumber fProcess = kApplicationProcessNumber;
  int32_t fPeriod = 120;  // ticks
  uint32_t fLast = 0;
  bool fShowsVariables = false;
};

// Measures and shows in one step of Idle, so a rebuilt list has just got a new sample for its
// living processes.
class ProcessesArea final : public ListArea {
 public:
  explicit ProcessesArea(const AreaPlace& place)
      : ListArea(place), fList(new ProcessList(this, fActivity)) {
    SetContentView(fList);
  }
  ~ProcessesArea() override { fList = nullptr; }

  ProcessNumber GetSelectedProcess() const { return fList->GetSelectedProcess(); }
  void SetSpeed(int32_t speed) {  // 0: every three seconds; 2: each second
    // Speed 1 gives 3 - 1 = 2 seconds, or 120 ticks, the same as the initial period. Values
    // outside 0 to 2 are held at three seconds or one.
    fPeriod = static_cast<uint32_t>(std::clamp(3 - speed, 1, 3)) * 60;
  }

  void Idle(bool busy) override {
    ListArea::Idle(busy);
    if (!busy && fList && fActivity.Measure(fPeriod)) fList->Rebuild();
  }
  bool FindPart(PView name, PView row, Rect& inWindow) override {
    // This name finds the list whatever the area itself is called.
    return name == "processes" ? fList->FindRow(row, inWindow)
                               : ListArea::FindPart(name, row, inWindow);
  }

 private:
  // Has to stay ahead of fList: members are made in this order, and the constructor of ProcessList
  // already reads the samples.
  ProcessActivity fActivity;
  ProcessList* fList;
  uint32_t fPeriod = 120;
};

struct ActionButton {
  const char* name;
  ProcessAction action;
};
// Read by UpdateButtons and by ObjectHit, so a button entered here is both enabled and obeyed. Its
// action also needs a case in CanDoProcessAction and in DoProcessAction.
constexpr ActionButton kActions[] = {
    {"bPause", ProcessAction::kPause}, {"bResume", ProcessAction::kResume},
    {"bTrace", ProcessAction::kTrace}, {"bHide", ProcessAction::kHide},
    {"bShow", ProcessAction::kShow},   {"bBringToFront", ProcessAction::kBringToFront},
    {"bAbort", ProcessAction::kAbort},
};

// Gives the users places of their own: user 3 has the setting -3.
int16_t SettingOfUser() { return static_cast<int16_t>(-GetCurrentUserId()); }

struct ExplorerPlace {
  // Left, top, width and height: it reaches from 20, 80 to 640, 520.
  VRect window{20, 80, 620, 440};
  int16_t page = kValuesPage;
};

// Falls back to the defaults bit by bit: entirely when nothing is stored or the data are too
// short, and separately for an impossible window or an unknown page.
ExplorerPlace ReadPlace() {
  ExplorerPlace place;
  const OwnedHandle stored =
      ReadPrefResourceHandle(kPlaceType, SettingOfUser(), kStructurePreferences);
  if (!stored) return place;
  ByteReader reader(*stored, size_t(GetHandleSize(stored.get())));
  // The order is that of BeforeDelete and must change together with it. Top 80, left 20, bottom
  // 520 and right 640 give back the default window.
  const int16_t top = reader.S16(), left = reader.S16(), bottom = reader.S16(),
                right = reader.S16(), page = reader.S16();
  if (!reader.Ok()) return place;
  if (bottom > top && right > left) place.window = {left, top, right - left, bottom - top};
  if (page >= kValuesPage && page <= kCatchesPage) place.page = page;
  return place;
}

// The constructor enters the window in gOpen and the destructor takes it out. ShowExplorer and the
// end of the design process rely on that, so it must not be constructed twice at a time.
class TRDialBreakList final : public VDialZv {
 public:
  TRDialBreakList() : VDialZv(nullptr, "RuntimeInfos"), fPlace(ReadPlace()) {
    SetWindowType(ToolboxWindow::kDocument, true, true);
    SetWindowBounds(fPlace.window);
    gOpen = this;
  }
  ~TRDialBreakList() override { gOpen = nullptr; }
  static inline TRDialBreakList* gOpen = nullptr;

 protected:
  bool Init() override;
  bool Loaded() override;
  void BeforeDelete() override;
  VPlugIn* NewAreaObject(const VString& area, const AreaPlace& place) override;
  void ObjectHit(const VString& object, int16_t page) override;
  void TimerElapsed(int16_t page) override;
  OSType GetKind() const override { return kOpenMessage; }

 private:
  template <class Area>
  Area* AreaOf(const char* name) {
    // The cast isn't checked: the name must be one for which NewAreaObject makes this class. An
    // area that isn't there stays null, and the callers test for it.
    return static_cast<Area*>(GetArea(name));
  }
  template <class List>
  List* ListOf(const char* name) {
    // The same holds for the list inside the area, whose class also follows from the name.
    VPlugIn* area = GetArea(name);
    return area ? static_cast<List*>(area->GetContentView()) : nullptr;
  }
  void ListProcesses();
  void Watch(int32_t row);  // of the choice, from 1
  void UpdateButtons();

  // Numbers are used again.
  struct ListedProcess {
    ProcessNumber number = 0;
    uint32_t serial = 0;
    bool operator==(const ListedProcess&) const = default;
  };

  const ExplorerPlace fPlace;
  std::vector<ListedProcess> fProcesses;  // by row of the choice
  // Starts with number 0, which no listed process has, so the first call of Watch always counts as
  // a change.
  ListedProcess fWatched;
};

bool TRDialBreakList::Init() {
  const int16_t pages = HasCompiledCode() ? kProcessesPage : kCatchesPage;
  ResetTextArray("fTab");
  for (int16_t page = kValuesPage; page <= pages; ++page)
    SetArrayElementText("fTab", -1, VText(GetIndexedString(kRuntimePageTexts[page])));
  ResetStringArray("ar_ProcessName");
  // Both agree with the initial periods of the areas: 2 seconds, and 3 - 1 = 2 seconds, are 120
  // ticks each. Changing one side alone would show a rate that isn't used.
  SetLongByName("vRefreshRate", 2);
  SetLongByName("thSpeed", 1);
  return true;
}

VPlugIn* TRDialBreakList::NewAreaObject(const VString& area, const AreaPlace& place) {
  if (area.EqualsCString("xWatches")) return new ValuesArea(place);
  if (area.EqualsCString("vZoneScript")) return new ProcessesArea(place);
  // The area is needed first, as parent of its list. For an unknown name the pointer deletes it
  // again when null is returned.
  auto made = std::make_unique<ListArea>(place);
  if (area.EqualsCString("xBreaks"))
    made->SetContentView(new ABreakListView(made.get()));
  else if (area.EqualsCString("xCatches"))
    made->SetContentView(new ACatchListView(made.get()));
  else
    return nullptr;
  return made.release();
}

bool TRDialBreakList::Loaded() {
  ListProcesses();
  // A stored page may be missing now: page 4 becomes page 2 in a compiled database, which has two
  // tabs.
  const int16_t page = std::min(fPlace.page, static_cast<int16_t>(GetArraySize("fTab")));
  SetLongByName("fTab", page);
  GotoPage(page);
  SetTimer(60);
  UpdateButtons();
  return true;
}

// Without those that only serve the program. When the watched one has ended, the first one takes
// its place.
void TRDialBreakList::ListProcesses() {
  std::vector<ListedProcess> processes;
  for (ProcessNumber process = 1; process <= LastProcessNumber(); ++process) {
    const TaskUser* user = GetTaskUser(process);
    if (user &&
        (user->kind > 0 || process == kApplicationProcessNumber || user->kind == kWebServerProcess))
      processes.push_back({process, user->serial});
  }
  // Without this, each turn of the timer would build the choice again. The serial is compared too,
  // so a new process under an old number counts as a change.
  if (processes == fProcesses) return;
  fProcesses = std::move(processes);
  ResetStringArray("ar_ProcessName");
  int32_t chosen = 1;
  for (size_t i = 0; i < fProcesses.size(); ++i) {
    const TaskUser& user = *GetTaskUser(fProcesses[i].number);
    SetArrayElementPString("ar_ProcessName", -1, user.name);
    // Rows shift when a process goes: if the third one is watched and the second ends, it is found
    // again at row 2. Watch then sees the same process and leaves its values alone.
    if (fProcesses[i] == fWatched) chosen = static_cast<int32_t>(i + 1);
  }
  SetLongByName("ar_ProcessName", chosen);
  Watch(chosen);
}

// The row must be between 1 and the size of fProcesses; ObjectHit tests it before. The area is
// told only when the process is really another one, as SetProcess ends an edit.
void TRDialBreakList::Watch(int32_t row) {
  const ListedProcess process = fProcesses[static_cast<size_t>(row - 1)];
  auto* values = AreaOf<ValuesArea>("xWatches");
  if (std::exchange(fWatched, process) != process && values) values->SetProcess(process.number);
}

void TRDialBreakList::UpdateButtons() {
  if (auto* processes = AreaOf<ProcessesArea>("vZoneScript"))
    for (const ActionButton& button : kActions)
      EnableObject(button.name, CanDoProcessAction(processes->GetSelectedProcess(), button.action));
  const auto enable = [this](ATreeListView* list, std::initializer_list<const char*> buttons,
                             const char* ofAll) {
    // When there is no such list, its buttons stay as they are.
    if (!list) return;
    // These work on the selected entry, while the last button needs no selection, just a list that
    // isn't empty.
    for (const char* button : buttons) EnableObject(button, list->GetSelectedRow() >= 0);
    EnableObject(ofAll, list->Items().GetCount() > 0);
  };
  enable(ListOf<ATreeListView>("xBreaks"), {"bToggleBreak", "bDeleteBreak"}, "bDeleteAllBreak");
  enable(ListOf<ATreeListView>("xCatches"), {"bToggleCatch", "bDeleteCatch"}, "bDeleteAllCatch");
}

// Processes come, go and change without any click in this window, so the buttons can't wait for
// ObjectHit.
void TRDialBreakList::TimerElapsed(int16_t) {
  ListProcesses();
  UpdateButtons();
}

void TRDialBreakList::ObjectHit(const VString& object, int16_t) {
  const auto is = [&](const char* name) { return object.EqualsCString(name); };
  auto* values = AreaOf<ValuesArea>("xWatches");
  auto* processes = AreaOf<ProcessesArea>("vZoneScript");
  auto* breaks = ListOf<ABreakListView>("xBreaks");
  auto* catches = ListOf<ACatchListView>("xCatches");
  if (is("fTab")) GotoPage(static_cast<int16_t>(GetLongByName("fTab")));
  if (is("vRefreshRate") && values) values->SetPeriod(GetLongByName("vRefreshRate"));
  if ((is("bSpeed") || is("thSpeed")) && processes) processes->SetSpeed(GetLongByName("thSpeed"));
  if (is("ar_ProcessName") && values) {
    const int32_t row = GetLongByName("ar_ProcessName");
    // The choice may stand on no row at all, which must not reach the vector.
    const bool exists = row >= 1 && row <= std::ssize(fProcesses);
    // The process may have ended since the last turn of the timer. Listing anew takes it out of
    // the choice and watches what is left.
    if (exists && !GetTaskUser(fProcesses[size_t(row - 1)].number)) {
      Alert(kProcessHasEndedText);
      ListProcesses();
    } else if (exists) {
      Watch(row);
    }
  }
  for (const ActionButton& button : kActions)
    if (is(button.name) && processes)
      DoProcessAction(processes->GetSelectedProcess(), button.action);
  if (breaks && is("bToggleBreak")) breaks->ToggleSelected();
  if (breaks && is("bDeleteBreak")) breaks->DeleteSelected();
  // Goes to the manager itself and so needs no list, unlike the two above.
  if (is("bDeleteAllBreak")) BreakManager().RemoveAllBreakPoints();
  if (catches && is("bAddCatch")) catches->NewEntry();
  if (catches && is("bToggleCatch")) catches->ToggleSelected();
  if (catches && is("bDeleteCatch")) catches->DeleteSelected();
  if (is("bDeleteAllCatch")) BreakManager().RemoveAllCatches();
  UpdateButtons();
}

void TRDialBreakList::BeforeDelete() {
  const VRect& window = StoreWindowRect();
  ByteWriter writer;
  // Edges and page in the order in which ReadPlace takes them. The cast keeps the bits of a
  // negative edge: -10 is written as 65526 and read back as -10 by S16.
  for (const int32_t value : {window.GetY(), window.GetX(), window.GetBottom(), window.GetRight(),
                              static_cast<int32_t>(GetCurrentPage())})
    writer.U16(static_cast<uint16_t>(value));
  const OwnedHandle stored(NewHandleOf(writer.View().data(), writer.View().size()));
  WritePrefResourceHandle(kPlaceType, SettingOfUser(), stored.get(), kStructurePreferences);
  if (!HasCompiledCode()) BreakManager().SaveIfChanged();
}

void ShowExplorer() {
  if (TRDialBreakList::gOpen) return TRDialBreakList::gOpen->Select();
  auto explorer = std::make_unique<TRDialBreakList>();
  // Until the window has opened it belongs to the pointer, which deletes it when opening fails.
  if (explorer->OpenModeless()) explorer.release();  // deletes itself
}

}  // namespace

// Compiled databases have no design environment: there it belongs to the process that asks.
void OpenRuntimeExplorer() {
  if (!IsCurrentUserDesignerOrAdmin()) return;
  HasCompiledCode() ? ShowExplorer() : PostDesignMessage(kOpenMessage);
}

void InstallRuntimeExplorer() {
  // Also when that ends without having been asked, as with a lost server.
  AtProcessEnd(kCloseDocumentsStep, [](ProcessNumber process) {
    // The destructor clears gOpen, so nothing dangles afterwards, and deleting null does nothing
    // when no window is open.
    if (GetProcessKind(process) == kDesignProcess) delete TRDialBreakList::gOpen;
  });
  // The command and the message both end in ShowExplorer; the message is the one that
  // OpenRuntimeExplorer posts.
  RegisterDesignCommand(
      {.command = kRuntimeExplorerDesignCommand, .run = ShowExplorer, .message = kOpenMessage});
  RegisterUserCommand(kRuntimeExplorerCommand, [](int16_t) { OpenRuntimeExplorer(); });
  gProcessHost.OpenRuntimeExplorer = OpenRuntimeExplorer;
}

}  // namespace zv
