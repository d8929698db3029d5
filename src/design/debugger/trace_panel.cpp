/*
 * Lays out and drives the inside of the debugger window: a bar of buttons, watched values in
 * groups, the call chain, expressions, and the code with its break marks. Stop takes the frame at
 * which execution has halted, and ShowContext may then turn to another frame of the chain. So
 * fRunning is where the process stands and fShown is what the panes look at; both are null after
 * Forget, until the next Stop. Clicks on buttons and keys end in DoTraceCommand of the window.
 * Pane sizes are kept as percentages in fLayout, from which Layout reckons the places.
 */
#include "design/debugger/trace_panel.h"

#include <algorithm>

#include "design/debugger/breaks/break_dialog.h"
#include "design/debugger/breaks/break_manager.h"
#include "lang/interp/run/line_watch.h"
#include "resources/design/debugger/debugger.h"
#include "resources/design/debugger/menus.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/keys.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

// The least pane also limits how far the sliders take effect in Layout.
constexpr int32_t kBarHeight = 35, kPadding = 4, kLeastPane = 40;

// The name is an index into kTraceButtonTexts. A key or letter of 0 means that there is none.
struct ButtonOfBar {
  int32_t command;
  int16_t icon, name;
  int16_t key;
  char letter;  // the same with the command key
  bool endsGroup = false;
};
// The order is that on the bar, and fButtons has the same indexes. The first four are those that
// get names in a wide window, so moving an entry changes which ones do.
constexpr ButtonOfBar kButtons[] = {
    {kTraceContinue, 856, 4, kF1Key + 4, 'R'},   {kTraceStepOver, 855, 7, kF1Key + 9, 'S'},
    {kTraceStepInto, 854, 5, kF1Key + 7, 'T'},   {kTraceStepOut, 863, 8, kF1Key + 6, 'U'},
    {kTraceStepIntoProcesses, 876, 6, 0, 0},     {kTraceAbort, 853, 1, kF1Key + 5, 'K', true},
    {kTraceEdit, 862, 2, kF1Key + 1, 'E'},       {kTraceAbortAndEdit, 857, 3, 0, 0, true},
    {kTraceSaveSettings, 850, 9, kF1Key + 2, 0},
};
struct OtherKey {
  int32_t command;
  int16_t key;
  char letter;
};
// Further keys, for commands that have no button or already have a key there: stepping over
// listens to F10 and also to F4.
constexpr OtherKey kOtherKeys[] = {
    {kTraceStepOver, kF1Key + 3, 0},
    {kTraceEvaluateAll, kF1Key + 8, '*'},
    {kTraceWatchSelection, 0, 'D'},
};

int32_t CommandOfKey(const VKeySwitch& key) {
  // Without the command key the key itself counts, with it the letter. The tests for 0 keep
  // missing entries from fitting.
  const auto fits = [&](const auto& entry) {
    if (!key.HasCommandKey()) return entry.key != 0 && key.GetKey() == entry.key;
    // Clearing this bit makes 'r' (0x72) equal to 'R' (0x52). Both sides are masked, as '*' has
    // the bit too and would otherwise never fit.
    return entry.letter != 0 && (key.GetKey() & ~0x20) == (entry.letter & ~0x20);
  };
  for (const ButtonOfBar& button : kButtons)
    if (fits(button)) return button.command;
  for (const OtherKey& other : kOtherKeys)
    if (fits(other)) return other.command;
  return 0;
}

}  // namespace

TracePanel::TracePanel(const AreaPlace& place, ADebugWindow& window)
    : VPlugIn(place), fWindow(window) {
  AddButtons();
  fMethod = new AStaticTextView(this, true);
  fReason = new AStaticTextView(this, false);
  fGroups =
      new AWatchView(this, AWatchView::Kind::kGroups, TextOf(kNameColumnText), HostOfWatches());
  // The callbacks name fExpressions, which is made after this list and after fGroups. They read
  // the member when they are called, so they mustn't be called before the constructor is through.
  fCalls = new AStackView(
      this,
      {.show = [this](MethodFrame& frame) { ShowContext(frame); },
       .watch = [this](const std::shared_ptr<AWatch>& watch) { fExpressions->AddWatch(watch); },
       .changed = [this] { RefreshValues(); }});
  fExpressions = new AWatchView(this, AWatchView::Kind::kExpressions, TextOf(kExpressionColumnText),
                                HostOfWatches());
  fCode = new CodePane(this, *this);
  // A slider just changes its percentage; the new places then follow from Layout, as they do for a
  // resized panel.
  const auto slider = [this](bool isHorizontal, auto move) {
    return new ASliderView(this, isHorizontal, [this, move](int32_t way) {
      move(way);
      Layout();
      Refresh(Redraw::kLater);
    });
  };
  const auto moved = [](int16_t& percent, int32_t at, int32_t whole) {
    // Position 200 of 400 gives 50, and 10 of 400 gives 2, which is raised to 5, so no pane can be
    // dragged away altogether. The divisor is at least 1 for a panel without any height or width.
    percent = static_cast<int16_t>(std::clamp(at * 100 / std::max(whole, 1), 5, 95));
  };
  fMainSlider = slider(true, [this, moved](int32_t way) {
    int32_t h, v;
    fMainSlider->GetPosition(h, v);
    // The bar is taken off on both sides, because Layout shares out only the room below it: in a
    // panel 635 high, 335 gives 300 of 600, or 50.
    moved(fLayout.mainSplit, v + way - kBarHeight, GetHeight() - kBarHeight);
  });
  fLeftSlider = slider(false, [this, moved](int32_t way) {
    int32_t h, v;
    fLeftSlider->GetPosition(h, v);
    moved(fLayout.leftSplit, h + way, GetWidth());
  });
  fRightSlider = slider(true, [this, moved](int32_t way) {
    int32_t h, v, mainH, mainV;
    fRightSlider->GetPosition(h, v);
    fMainSlider->GetPosition(mainH, mainV);
    // This share is one of the upper part, which ends at the main slider, and not of the whole
    // panel.
    moved(fLayout.rightSplit, v + way - kBarHeight, mainV - kBarHeight);
  });
  // Makes the panel the next handler after the panes, so HandleKey gets to see the trace keys
  // while one of them has the focus.
  for (VFrame* pane :
       std::initializer_list<VFrame*>{fGroups, fCalls, fExpressions, &fCode->GetCode()})
    pane->SetNextKeyHandler(this);
  fCode->GetCode().MakeDefaultFocus();
  SetActive(true);
  Layout();
}

void TracePanel::AddButtons() {
  for (const ButtonOfBar& button : kButtons) {
    CreateCommand(button.command, VText(PView(TextOf(kTraceButtonTexts[button.name]))));
    // Made without a title; LayOutButtons gives names to the first ones when there is room.
    auto* made =
        new VPushButton(this, button.command, VStr<1>(), {.normal = GetDebuggerIcon(button.icon)});
    made->SetRollover(true);
    made->SetSmallTitle(true);
    fButtons.push_back(made);
  }
}

// --- Places ---

int32_t TracePanel::LayOutButtons() {
  constexpr int32_t kNamed = 4, kGroupGap = 14, kWidthForNames = 900;
  const bool hasNames = GetWidth() >= kWidthForNames;
  // The names change only when the width crosses the limit, not at each resize. This comes before
  // measuring, as a name makes its button wider.
  if (std::exchange(fHasNames, hasNames) != hasNames) {
    for (size_t i = 0; i < kNamed; ++i)
      fButtons[i]->SetName(hasNames ? VText(PView(TextOf(kTraceButtonTexts[kButtons[i].name])))
                                    : VText(PView()));
  }
  int32_t h = kPadding;
  for (size_t i = 0; i < fButtons.size(); ++i) {
    const VPoint size = fButtons[i]->Measure();
    // A button of the least width at 4 puts the next one at 4 + 26 + 2 = 32, or at 44 after the
    // end of a group.
    const int32_t width = std::max(size.GetX(), 26), height = 26;
    fButtons[i]->SetSize(width, height, Redraw::kNone);
    fButtons[i]->SetPosition(h, (kBarHeight - height) / 2, Redraw::kLater);
    h += width + (kButtons[i].endsGroup ? kGroupGap : 2);
  }
  // Where the texts beside the buttons may start.
  return h + kGroupGap / 2;
}

void TracePanel::Layout() {
  // The right slider is the last thing that the constructor makes, so once it is there the other
  // panes are too.
  if (!fRightSlider) return;
  constexpr int32_t kBar = ASliderView::kThickness;
  const auto place = [](VFrame& frame, int32_t h, int32_t v, int32_t width, int32_t height) {
    frame.SetPosition(h, v, Redraw::kNone);
    // In a very small window the differences below can be negative.
    frame.SetSize(std::max(width, 0), std::max(height, 0), Redraw::kLater);
  };
  const int32_t width = GetWidth(), height = GetHeight(), room = height - kBarHeight;
  const int32_t names = LayOutButtons();
  place(*fMethod, names, 3, width - names - kPadding, 15);
  place(*fReason, names, 18, width - names - kPadding, 14);

  // With 600 of room and 50 percent the slider comes to 35 + 300 = 335. The upper limit is never
  // below the lower one, which std::clamp requires: a room of 60 gives 40 for both. The percentage
  // itself isn't touched, so a window made small and large again gets its old proportions back.
  const int32_t main = kBarHeight + std::clamp(room * fLayout.mainSplit / 100, kLeastPane,
                                               std::max(room - kLeastPane, kLeastPane));
  const int32_t left = std::clamp(width * fLayout.leftSplit / 100, kLeastPane,
                                  std::max(width - kLeastPane, kLeastPane));
  const int32_t upper = main - kBarHeight;
  // Two panes share this height, so each is held to half the least size.
  const int32_t right = kBarHeight + std::clamp(upper * fLayout.rightSplit / 100, kLeastPane / 2,
                                                std::max(upper - kLeastPane / 2, kLeastPane / 2));
  place(*fGroups, 0, kBarHeight, left, upper);
  place(*fLeftSlider, left, kBarHeight, kBar, upper);
  place(*fCalls, left + kBar, kBarHeight, width - left - kBar, right - kBarHeight);
  place(*fRightSlider, left + kBar, right, width - left - kBar, kBar);
  place(*fExpressions, left + kBar, right + kBar, width - left - kBar, main - right - kBar);
  place(*fMainSlider, 0, main, width, kBar);
  place(*fCode, 0, main + kBar, width, height - main - kBar);
}

void TracePanel::Draw(VPainter& painter) {
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColorIndex(kFaceRole);
  painter.PaintRectCoords(0, 0, GetWidth(), GetHeight());
  painter.SetLineWidth(1);
  painter.SetLinePattern(kPatternSolid);
  painter.SetLineColorIndex(kShadowEdgeRole);
  painter.DrawLine(0, kBarHeight - 1, GetWidth(), kBarHeight - 1);
}

TraceLayout TracePanel::GetLayout() const {
  // The splits are kept up to date by the sliders. Options and name shares live in the lists and
  // have to be fetched.
  TraceLayout layout = fLayout;
  layout.expressionOptions = fExpressions->GetOptions();
  layout.groupOptions = fGroups->GetOptions();
  for (size_t i = 0; i < layout.nameShares.size(); ++i)
    layout.nameShares[i] = static_cast<int16_t>(Lists()[i]->GetNameShare());
  return layout;
}

// The counterpart of GetLayout, with the same order of Lists(). Zero options or shares mean that
// nothing was stored, and the lists keep what they have.
void TracePanel::SetLayout(const TraceLayout& layout) {
  fLayout = layout;
  if (layout.expressionOptions) fExpressions->SetOptions(layout.expressionOptions);
  if (layout.groupOptions) fGroups->SetOptions(layout.groupOptions);
  for (size_t i = 0; i < layout.nameShares.size(); ++i)
    if (layout.nameShares[i] > 0) Lists()[i]->SetNameShare(layout.nameShares[i]);
  Layout();
}

// --- What is looked at ---

void TracePanel::Stop(MethodFrame& frame, int32_t, PView reason) {
  // Set before anything is built, since the watches ask for fShown through their host and would
  // find no frame otherwise.
  fRunning = fShown = &frame;
  fReason->SetText(std::string(reason));
  // The categories are built at the first stop only, so later stops keep what the user has opened
  // or closed.
  const bool isNew = fGroups->Items().GetCount() == 0;
  if (isNew) {
    fGroups->BuildCategories({kLineObjects});
    for (const int32_t category : {kLineObjects, kVariables, kLocalVariables})
      fGroups->OpenCategory(category);
  }
  fCalls->Rebuild(&frame);
  // ShowContext returns at once for the frame that is already shown. Here the same frame may have
  // moved on to another line, so it has to be taken as new.
  fShown = nullptr;
  ShowContext(frame);
}

void TracePanel::ShowContext(MethodFrame& frame) {
  if (fShown == &frame) return;
  fShown = &frame;
  // Stays zero unless the method belongs to a table; the code view is given it as context.
  ZvFieldReference home{};
  for (const CalledMethod& method : GetCallChain()) {
    if (method.frame != &frame) continue;
    fMethod->SetText(std::string(method.code->GetName().View()));
    if (const auto* ofTable = dynamic_cast<const ATableCodeDesc*>(method.code))
      home = ofTable->Table();
    break;
  }
  // The last argument tells the view whether this is the halted frame or one of its callers.
  fCode->GetCode().SetContext(frame.code, home, LineOfFrame(frame), &frame == fRunning);
  RefreshValues();
}

// Needs a stopped process, as fRunning is used untested. Lines count from 1: in a method of 10
// lines, 10 takes the last one and 11 stands for the end, with no statement left.
void TracePanel::MoveArrow(int32_t line) {
  const std::vector<OwnedHandle>& lines = fRunning->code->lines;
  const bool isEnd = line > std::ssize(lines);
  fRunning->statement.line = isEnd ? nullptr : lines[size_t(line - 1)].get();
  fWindow.MoveArrow(line);
  fCalls->Rebuild(fRunning);
  RefreshValues();
}

void TracePanel::Forget() {
  // Edits are dropped, not taken, and this happens before the frames are cleared.
  fGroups->EndEdit(false);
  fExpressions->EndEdit(false);
  fRunning = fShown = nullptr;
}

bool TracePanel::TakeTypedValue() {
  // Stops at the first list that doesn't accept its text, so the edits in the lists after it
  // remain open.
  return std::ranges::all_of(Lists(), [](ATreeListView* list) { return list->EndEdit(true); });
}

// Both watch lists share this host. It reads fShown at each call, so they follow the chosen frame
// without being told, and nothing is looked at while there is none.
AWatchView::Host TracePanel::HostOfWatches() {
  return {.place = [this] { return WatchPlace{.frame = fShown}; },
          .inProcess =
              [this](const std::function<void()>& look) {
                if (fShown) look();
                return fShown != nullptr;
              },
          .watch = [this](const std::shared_ptr<AWatch>& watch) { fExpressions->AddWatch(watch); },
          .changed = [this] { RefreshValues(); }};
}

void TracePanel::RefreshValues(bool runsAll) {
  fGroups->RefreshValues();
  // Only the expressions learn whether all are to be run; the groups are refreshed the same way in
  // both cases.
  fExpressions->RefreshValues(runsAll);
}

void TracePanel::EvaluateAll() { RefreshValues(true); }

void TracePanel::WatchSelection() { WatchExpression(fCode->GetCode().GetSelectedText()); }

void TracePanel::WatchExpression(const std::string& text) {
  if (!text.empty()) fExpressions->AddExpressionText(text, true);
}

// Gives text such as "x = 5", or an empty one when no frame is shown, no watch can be made of the
// text, or there is no value. A dimmed value is left out for expression watches alone.
std::string TracePanel::DescribeValue(const std::string& expression) {
  const std::shared_ptr<AWatch> watch = fShown ? MakeWatchFromText(expression, false) : nullptr;
  if (!watch) return {};
  const WatchPlace place{.frame = fShown};
  const WatchValue value = watch->GetValueText(place);
  if (watch->GetKind() == kExpressionWatch && value.isDimmed) return {};
  return value.text.empty() ? std::string() : watch->GetName(place) + " = " + value.text;
}

// --- Break points ---

void TracePanel::MarkClicked(int32_t line, const VClic& click) {
  ABreakManager& breaks = BreakManager();
  const MethodCode* code = fShown ? fShown->code : nullptr;
  AStack* stack = CurrentTaskUser()->callStack.get();
  // A break point needs the descriptor of the method, which is found through the stack entry of
  // the shown frame. Without that entry the click does nothing.
  const StackEntry* entry = code && stack ? stack->FindEntry(fShown) : nullptr;
  if (!entry) return;
  const auto stored = static_cast<int16_t>(breaks.StoredLine(*code, line));
  const auto add = [&] {
    // A line for which StoredLine gives 0 can only have a passing break point, and shift with
    // option asks for one on any line. That kind takes the clicked line, the other one the stored
    // line.
    if (stored == 0 || (click.HasShiftKey() && click.HasOptionKey()))
      return breaks.AddPassingBreakPoint(*entry->descriptor, *code, static_cast<int16_t>(line));
    return breaks.AddBreakPoint(*entry->descriptor, stored);
  };
  ClickBreakMark(click, breaks.MarkOfLine(*code, line), false, add);
  // Shows the new mark at once instead of at the next idle time.
  FollowChanges();
}

void TracePanel::FollowChanges() {
  // Compares a count of changes, so break points changed in another window are noticed as well,
  // and the marks are redrawn only when there was a change.
  if (std::exchange(fSeenBreaks, BreakManager().Changes()) != BreakManager().Changes())
    fCode->GetCode().MarksChanged();
}

void TracePanel::Idle(bool busy) {
  VPlugIn::Idle(busy);
  if (!busy) FollowChanges();
}

// --- Commands ---

bool TracePanel::HandleCommand(VObject*, int32_t command, intptr_t) {
  return fWindow.DoTraceCommand(command);
}

// The tab key goes round the panes.
void TracePanel::MoveFocus(bool backward) {
  VFrame* const panes[] = {fGroups, fCalls, fExpressions, &fCode->GetCode()};
  const size_t count = std::size(panes);
  const auto now = std::ranges::find_if(panes, [](VFrame* pane) { return pane->HasFocus(); });
  // Without a focus the last pane counts as the present one, so going forward starts at the first.
  const size_t place = now == std::end(panes) ? count - 1 : size_t(now - panes);
  // Going back adds 3 of 4 instead of taking off 1, which would underflow at the first pane: (0 +
  // 3) % 4 is 3, the last one.
  panes[(place + (backward ? count - 1 : 1)) % count]->RequestFocus();
}

KeyResult TracePanel::HandleKey(VKeySwitch& key) {
  if (key.GetKey() == kTabKey && !key.HasCommandKey()) {
    MoveFocus(key.HasShiftKey());
    return kKeyUsed;
  }
  const int32_t command = CommandOfKey(key);
  // A key whose command the window doesn't carry out counts as unused.
  return command != 0 && fWindow.DoTraceCommand(command) ? kKeyUsed : kKeyNotUsed;
}

VShortcut* TracePanel::GetShortcut(int32_t command) {
  const auto button = std::ranges::find(kButtons, command, &ButtonOfBar::command);
  if (button == std::end(kButtons) || button->key == 0) return nullptr;
  // The panel owns the shortcut, and the next call replaces it, so the returned pointer is good
  // only until then. Letters and the keys of kOtherKeys aren't reported.
  fShortcut = std::make_unique<VShortcut>(command, button->key, false, false, false, false);
  return fShortcut.get();
}

// "code" has lines, by their numbers; "marks" is the margin beside them.
bool TracePanel::FindPart(PView name, PView row, Rect& inWindow) {
  const std::pair<PView, ATreeListView*> lists[] = {
      {"values", fGroups}, {"calls", fCalls}, {"expressions", fExpressions}};
  for (const auto& [own, list] : lists)
    if (name == own) return list->FindRow(row, inWindow);
  if (name == "marks" || name == "code") {
    // No row means the line that is shown now. Text that isn't a number becomes 0.
    const int32_t line = row.empty() ? GetShownLine() : std::atoi(std::string(row).c_str());
    if (!fCode->GetCode().FindLine(line, inWindow)) return false;
    // Widened up to the width of the panel, while "marks" keeps the rectangle as it was found.
    if (name == "code") inWindow.right = static_cast<int16_t>(fWidth);
    return true;
  }
  return VPlugIn::FindPart(name, row, inWindow);
}

}  // namespace zv
