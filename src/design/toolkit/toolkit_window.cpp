/*
 * Opens, switches and closes the pages of the toolkit, either as a window of the design
 * environment or as a modal dialog. InstallToolKit fills gMakers and registers the commands;
 * OpenToolKitPage and OpenToolKitDialog then make a page from that table and record it in
 * gOpenPage, with its process in gOwner. A button for another page ends in a pending command in
 * the first case and in fNextPage in the second. The list editor is kept apart in gListEditor and
 * can stand beside a page.
 */
#include "design/toolkit/toolkit_window.h"

#include <array>
#include <string>
#include <utility>

#include "design/common/design_commands.h"
#include "design/common/design_document.h"
#include "design/toolkit/objectlib/library_window.h"
#include "design/toolkit/pictures/picture_editor_dialog.h"
#include "design/toolkit/style_kit.h"
#include "design/toolkit/toolkit_pages.h"
#include "design/toolkit/unsaved_pages.h"
#include "forms/model/runtime/form_events.h"
#include "lang/interp/scheduler/window_table.h"
#include "net/link/database_steps.h"
#include "platform/base/clock.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_windows.h"
#include "resources/design/toolkit.h"
#include "shell/design_host.h"
#include "shell/design_windows.h"
#include "shell/preferences/preference_pages.h"
#include "shell/windows_menu.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/processes.h"
#include "toolbox/screen/alerts.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

constexpr OSType kToolKitKind = "TlKt"_4;
constexpr int16_t kPages = 8;

using MakeToolKitPage = std::unique_ptr<ToolKitWindow> (*)();
// Indexed by page number, so slot 0 stays empty. A null slot is a page that can't be opened.
std::array<MakeToolKitPage, kPages + 1> gMakers{};
// Points without owning. A page in the design environment deletes itself, and a dialog belongs to
// OpenToolKitDialog.
ToolKitWindow* gOpenPage = nullptr;
ToolKitWindow* gListEditor = nullptr;  // beside it
ProcessNumber gOwner = 0;              // the process that shows it
int16_t gShownLast = kUsersPage;

// The range is tested first, as it guards the index: kNoPage is -1 and kListEditor is 20.
bool IsPage(int16_t page) { return page >= kUsersPage && page <= kPages && gMakers[page]; }

// Whoever works with the database may look after himself and his groups.
bool MayOpen(int16_t page) { return page <= kGroupsPage || HasDesignAccess(); }

// The character is in the low byte of a key event's message; the cast drops the key code above it.
bool IsEscape(const EventRecord* event) {
  return event && (event->what == kKeyDown || event->what == kAutoKey) &&
         static_cast<uint8_t>(event->message) == kEscapeCharacter;
}

std::string ButtonOf(int16_t page) { return "bat_bEditor" + std::to_string(page); }

// A process that ends in the middle of an event, as when the server is lost, closes the windows and
// leaves their objects behind.
void ForgetClosedWindows() {
  for (ToolKitWindow** window : {&gOpenPage, &gListEditor})
    if (*window && !(*window)->GetWindow()) *window = nullptr;
}

// True: the page is open elsewhere, which the user is told.
bool IsOpenElsewhere() {
  // Pages whose window is gone must be forgotten first, or one left by an ended process would
  // count as open elsewhere.
  ForgetClosedWindows();
  const bool isElsewhere = gOpenPage && gOwner != gProcesses.Current();
  if (isElsewhere) Alert(kToolkitIsOpenText);
  return isElsewhere;
}

}  // namespace

// How the design environment closes the page, with the others or alone.
class ToolKitWindow::Document final : public DesignDocument {
 public:
  explicit Document(ToolKitWindow& window)
      : DesignDocument(kToolKitKind, window.page), fWindow(window) {}

  WindowRef GetWindow() override { return fWindow.GetWindow(); }
  bool IsChanged() override { return false; }
  bool Save() override { return fWindow.FinishTyping(); }
  bool Close(bool saves) override {
    // Without saving, the page closes even when what is typed can't be stored.
    if (saves && !fWindow.FinishTyping()) return false;
    // The window owns this document, so no member is used after this.
    fWindow.CloseAlone();
    return true;
  }
  std::optional<CommandState> GetCommandState(int32_t command) override {
    return fWindow.GetCommandState(command);
  }
  bool DoCommand(int32_t command) override { return fWindow.DoPageCommand(command); }
  std::string GetUnsavedText() override { return fWindow.GetUnsavedText(); }
  void KeepUnsaved() override { KeepUnsavedPage(fWindow); }

 private:
  ToolKitWindow& fWindow;
};

ToolKitWindow::ToolKitWindow(int16_t itsPage, const char* form) : ADialZv(form), page(itsPage) {}

// Compares with this, because OpenToolKitPage has already set gOpenPage to the new page when the
// old one goes.
ToolKitWindow::~ToolKitWindow() {
  if (gOpenPage == this) gOpenPage = nullptr;
  if (gListEditor == this) gListEditor = nullptr;
}

void ToolKitWindow::InitObjects() {
  constexpr int32_t kFollowInterval = 10;  // ticks
  for (int16_t other = kUsersPage; other <= kPages; ++other) {
    const PStr<31> button(ButtonOf(other));
    SetDialogNumVariable(Context(), button, other == page);
    EnableObject(button, IsPage(other) && MayOpen(other));
  }
  // Starts the timer event on which HandleDialogEvent calls Follow, about six times a second.
  Context().form->SetTimer(kFollowInterval, TickCount());
}

int32_t ToolKitWindow::HandleHit(DialogHit& hit) {
  // Escape takes back what is being typed, and closes nothing but a dialog.
  if (hit.ended && IsEscape(Context().event) && (GiveUpTyping() || fDocument)) {
    hit.ended = false;
    return 0;
  }
  if (hit.ended || IsHitObject("bCancel")) {
    hit.ended = FinishTyping();
    return 0;
  }
  for (int16_t other = kUsersPage; other <= kPages; ++other) {
    if (!IsHitObject(PStr<31>(ButtonOf(other)))) continue;
    // The click may have changed the buttons. The one of this page stays on, since the page stays
    // until another really opens.
    SetDialogNumVariable(Context(), PStr<31>(ButtonOf(other)), other == page);
    SetDialogNumVariable(Context(), PStr<31>(ButtonOf(page)), 1);
    if (other == page || !FinishTyping()) continue;
    if (fDocument) {
      // Opening the page here would close this window in the middle of its own event. The commands
      // count from 0: tips, page 5, are kFirstToolkitPageCommand + 4.
      PendingDesignCommand() = kFirstToolkitPageCommand + other - 1;
    } else {
      fNextPage = other;
      hit.ended = true;
    }
  }
  return 0;
}

// Not while the user answers a question, or draws: that is about what the page shows.
void ToolKitWindow::HandleDialogEvent(PView object, int32_t event) {
  const bool isBusy = Context().eventNesting > 1 || Context().updateNesting > 0;
  if (event == kEventTimer && object.empty() && !isBusy) Follow();
}

void ToolKitWindow::DoCommand(int16_t menu, int16_t item, uint16_t) {
  if (fDocument) DesignMenuCommand(MenuCommand(menu, item));
}

bool ToolKitWindow::OpenAsDocument() {
  constexpr int16_t kMovableDocument = 8;
  SetWindowType(kMovableDocument);
  if (!OpenModeless()) return false;
  // Set only now that the window is open. HandleHit and DoCommand tell by it that this is a design
  // window and not a dialog.
  fDocument = std::make_unique<Document>(*this);
  SetWindowDesignKind(GetWindow(), kToolKitKind);
  return true;
}

int16_t OpenToolKitPage(int16_t page, int16_t selected) {
  if (page == kLastPage) page = gShownLast;
  // IsOpenElsewhere comes last because it shows an alert, which makes sense only for a page that
  // could open.
  if (!IsPage(page) || !MayOpen(page) || IsOpenElsewhere()) return kNoPage;
  ToolKitWindow* const before = gOpenPage;
  if (!before || before->page != page) {
    // The old page stays open until the new one is there. If its typing can't be stored or the new
    // window doesn't open, the user still has it.
    if (before && !before->FinishTyping()) return kNoPage;
    std::unique_ptr<ToolKitWindow> window = gMakers[static_cast<size_t>(page)]();
    if (before) GetWindowBounds(before->GetWindow(), kWindowContentRgn, &window->fPlace);
    if (!window->OpenAsDocument()) return kNoPage;
    gOpenPage = window.release();  // deletes itself
    if (before) before->CloseAlone();
    gOwner = gProcesses.Current();
    gShownLast = page;
    RebuildWindowsMenu();
  }
  SelectWindowEntry(gOpenPage->GetWindow());
  if (selected != 0) gOpenPage->SelectObject(selected);
  return page;
}

void MakeOnToolKitPage(int16_t page) {
  if (OpenToolKitPage(page) != kNoPage) gOpenPage->MakeNew();
}

void OpenToolKitDialog(int16_t page) {
  // One page per round. fNextPage stays kNoPage unless a page button was hit, and -1 fails IsPage,
  // which ends the loop.
  while (IsPage(page) && MayOpen(page) && !IsOpenElsewhere()) {
    std::unique_ptr<ToolKitWindow> window = gMakers[static_cast<size_t>(page)]();
    // A page may already be open behind the dialog. The tests above made sure that it belongs to
    // this process, so gOwner holds for both.
    ToolKitWindow* const behind = std::exchange(gOpenPage, window.get());
    gOwner = gProcesses.Current();
    window->DoModal();
    page = window->fNextPage;
    // The destructor sets gOpenPage to null, so the page behind can be put back only after it.
    window.reset();
    gOpenPage = behind;
  }
}

void OpenChoiceListEditor(int16_t list) {
  ForgetClosedWindows();
  if (!gListEditor) {
    std::unique_ptr<ToolKitWindow> window = MakeListEditor();
    if (!window->OpenAsDocument()) return;
    gListEditor = window.release();  // deletes itself
    RebuildWindowsMenu();
  }
  SelectWindowEntry(gListEditor->GetWindow());
  if (list > 0) gListEditor->SelectObject(list);
}

ToolKitWindow* FindToolKitWindow(int16_t page) {
  // Tested first, as the list editor isn't kept in gOpenPage.
  if (page == kListEditor) return gListEditor;
  return gOpenPage && gOpenPage->page == page ? gOpenPage : nullptr;
}

namespace {

// On the page of fonts.
constexpr char kStylesButton[] = "bEditStyle", kFormatsButton[] = "bEditFormats";

void LoadPreferences(DialogContext& dialog) {
  for (const char* button : {kStylesButton, kFormatsButton})
    EnableDialogVariableObjects(dialog, button, HasDesignAccess());
}

void HitPreferences(DialogContext&, PView object) {
  if (DialogNameEquals(object, kStylesButton)) OpenToolKitDialog(kStylesPage);
  if (DialogNameEquals(object, kFormatsButton)) OpenToolKitDialog(kFormatsPage);
}

}  // namespace

// The menu has an item for each.
template <int32_t... page>
void RegisterPageCommands(std::integer_sequence<int32_t, page...>) {
  (void(gMakers[page + 1] && (RegisterDesignCommand({.command = kFirstToolkitPageCommand + page,
                                                     .run = [] { OpenToolKitPage(page + 1); }}),
                              true)),
   ...);
}

void InstallToolKit() {
  constexpr struct {
    int16_t page;
    MakeToolKitPage make;
  } kBuilt[] = {{kUsersPage, MakeUsersPage},   {kGroupsPage, MakeGroupsPage},
                {kMenusPage, MakeMenusPage},   {kPicturesPage, MakePicturesPage},
                {kTipsPage, MakeTipsPage},     {kListsPage, MakeListsPage},
                {kStylesPage, MakeStylesPage}, {kFormatsPage, MakeFormatsPage}};
  // RegisterPageCommands skips pages without a maker, so the table has to be full before it runs.
  for (const auto& [page, make] : kBuilt) gMakers[static_cast<size_t>(page)] = make;
  InstallObjectLibraries();
  InstallPictureServices();
  InstallUnsavedPages();
  AtDatabaseOpen(kReadDatabaseSettings, [] {
    TakeStyleKit();
    return true;
  });
  RegisterPageCommands(std::make_integer_sequence<int32_t, kPages>());
  RegisterDesignCommand(
      {.command = kToolkitCommand,
       .run =
           [] {
             constexpr int32_t kForDevelopers = kOptionModifier | kCommandModifier;
             // Both keys must be down; either alone opens the page shown last.
             const bool isForDevelopers =
                 (GetCurrentKeyModifiers() & kForDevelopers) == kForDevelopers;
             isForDevelopers ? gToolKitHost.OpenCodePages() : void(OpenToolKitPage(kLastPage));
           },
       .message = "TOOL"_4});
  RegisterDesignCommand({.command = kListEditorCommand, .run = [] { OpenChoiceListEditor(0); }});
  RegisterPreferencePage({.formPage = kFontPreferences,
                          .Load = LoadPreferences,
                          .Hit = HitPreferences,
                          .Store = [](DialogContext&) {}});
  gDesignHost.EditUsers = [] { OpenToolKitDialog(kUsersPage); };
  gDesignHost.OpenToolKitPage = [](int16_t page, int16_t selected) {
    OpenToolKitPage(page, selected);
  };
}

}  // namespace zv
