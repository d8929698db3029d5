/*
 * Keeps tool bars at the four sides of a dock or in floating windows, and gives the content the
 * room that they leave. fBars holds them all, and its order is the one in which the bars of a side
 * are laid out. Loading, showing, moving and dragging meet in Place, which sets a bar's parent,
 * visibility and order but not its position at a side, so Layout has to follow. Floating bars get
 * their windows in ShowFloatingBars, and Idle notes where the user has moved them. Places go to
 * the preferences from MoveToolBar and FollowFloatingBars only.
 */
#include "toolbox/controls/bars/bar_dock.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <utility>

#include "platform/base/bytes.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/controls/bars/bar_choice.h"
#include "toolbox/controls/bars/bar_items.h"
#include "toolbox/controls/bars/bar_window.h"
#include "toolbox/controls/bars/menu_tool_bar.h"
#include "toolbox/controls/bars/status_bar.h"
#include "toolbox/controls/bars/tool_bar.h"
#include "toolbox/controls/bridge/cursor.h"
#include "toolbox/core/preferences.h"
#include "toolbox/views/drag/dragger.h"

namespace zv {
namespace {

// Where the user has left a bar, by its id. Begins as 'XBAR' resources do.
struct StoredBarPlace {
  uint8_t side, flags;
  be32 along, across;
};
// These bytes are stored as they are, two of one byte and two numbers of four, so padding or
// another field would make stored places unreadable.
static_assert(sizeof(StoredBarPlace) == 10);
constexpr ResType kStoredType = "XBAR"_4;
constexpr uint8_t kShownFlag = 0x80;

BarPlace ReadPlace(const VToolBar& bar, const BarPlace& usual) {
  StoredBarPlace stored;
  const OSErr error = ReadPrefResource(kStoredType, static_cast<int16_t>(bar.GetID()), &stored,
                                       sizeof stored, kPreferencesFile);
  // A side above kBottom has no meaning in BarSide, so such a record counts as missing and the bar
  // keeps its usual place.
  if (error != 0 || stored.side > static_cast<uint8_t>(BarSide::kBottom)) return usual;
  return {static_cast<BarSide>(stored.side), (stored.flags & kShownFlag) != 0, stored.along,
          stored.across};
}

void StorePlace(const VToolBar& bar, const BarPlace& place) {
  StoredBarPlace stored{static_cast<uint8_t>(place.side), place.isShown ? kShownFlag : uint8_t{0}};
  stored.along = place.along;
  stored.across = place.across;
  NotePreferenceFailure(WritePrefResource(kStoredType, static_cast<int16_t>(bar.GetID()), &stored,
                                          sizeof stored, kPreferencesFile));
}

// Before the bar gets another window: an editor stays in the one where it was opened.
void EndTypingIn(const VToolBar& bar, VFrame* focus) {
  // Goes up from the focus, so an editor nested deep in the bar is found too. When the way ends at
  // null, the focus is elsewhere and keeps its typing.
  VFrame* frame = focus;
  while (frame && frame != &bar) frame = frame->GetParent();
  if (frame) focus->LoseFocus(nullptr);
}

// The screen may be another one than last time.
void MoveOntoScreen(VFrame& window, BarPlace& place) {
  constexpr int32_t kTitle = 20;
  Rect free;
  GetAvailableWindowPositioningBounds(nullptr, &free);
  // The left and top limits are applied last and so win when the window is larger than the screen.
  // With free space from 0 to 1000, a window 200 wide at 900 goes to 800, one 1200 wide to 0. The
  // result is written back into the place, so that it agrees with where the window was put.
  place.along = std::max<int32_t>(std::min(place.along, free.right - window.GetWidth()), free.left);
  place.across =
      std::max(std::min(place.across, free.bottom - window.GetHeight()), free.top + kTitle);
  window.SetPosition(place.along, place.across, Redraw::kLater);
}

}  // namespace

void VBarDock::MarkDestroying() {
  while (!fBars.empty()) {
    VToolBar* bar = fBars.back();
    // The bar leaves the list before its window is destroyed, so that nothing called on the way
    // finds it there. Bars that are still children of the dock are left to the base class.
    fBars.pop_back();
    VView* const window = bar->GetParent();
    if (window != this) DestroyFrame(window);
  }
  VDockView::MarkDestroying();
}

// --- Which bars there are ---

VToolBar* VBarDock::FindToolBar(int32_t id) const {
  const auto found = std::ranges::find(fBars, id, &VToolBar::GetID);
  return found == fBars.end() ? nullptr : *found;
}

std::vector<VToolBar*> VBarDock::GetToolBars() const {
  std::vector<VToolBar*> bars;
  // One pass for each side keeps the order that the bars of a side have in fBars.
  for (const BarSide side :
       {BarSide::kTop, BarSide::kLeft, BarSide::kRight, BarSide::kBottom, BarSide::kFloating})
    std::ranges::copy_if(fBars, std::back_inserter(bars),
                         [=](const VToolBar* bar) { return bar->GetSide() == side; });
  return bars;
}

void VBarDock::LoadToolBars(VResourceFile& file, int16_t id) {
  // Holds the id of the menu bar, that of the status bar, a count and then the ids of the other
  // bars; an id of 0 for the first two means none. The loop also ends with the data, should the
  // count promise more.
  const std::string stored = ReadBarResource(file, "XDOK"_4, id);
  ByteReader bars(stored);
  const int16_t menus = bars.S16(), status = bars.S16();
  if (menus != 0) LoadToolBar(file, menus, true);
  if (status != 0) fStatusBar = new VStatusBar(this, file, status);
  for (int count = bars.S16(); count > 0 && bars.Left() > 0; --count)
    LoadToolBar(file, bars.S16(), false);
  Layout();
}

void VBarDock::LoadToolBar(VResourceFile& file, int16_t id, bool hasMenus) {
  enum Flag : uint8_t { kHasGrip = 0x20, kIsWide = 0x10 };  // of menus: they can be closed
  constexpr size_t kNameSlot = 32;
  constexpr int32_t kNoPlace = -10000;
  const std::string stored = ReadBarResource(file, hasMenus ? "XMBA"_4 : "XBAR"_4, id);
  ByteReader reader(stored);
  const StoredBarPlace place = reader.Get<StoredBarPlace>();
  const VStr<63> name = ReadBarText(file, reader.PStringSlot(kNameSlot));
  if (hasMenus) reader.Skip(2 * kNameSlot);  // texts that nothing shows
  // Checked before a bar is created, so a record that is cut off leaves nothing half built in the
  // dock.
  if (!reader.Ok() || place.side > static_cast<uint8_t>(BarSide::kBottom)) return;
  const auto side = static_cast<BarSide>(place.side);
  auto* menus = hasMenus ? new VMenuToolBar(*this, id, name, side) : nullptr;
  VToolBar& bar = menus ? *menus : *new VToolBar(*this, id, name, side);
  bar.SetMovable(place.flags & kHasGrip);
  AddBarItems(bar, file, reader,
              [&](ResType kind, int16_t item) { return AddBarItem(bar, kind, item); });
  // One bit with two meanings: a menu bar gets its close button, another bar takes the whole
  // length of its side.
  if (place.flags & kIsWide) menus ? menus->AddCloseButton(file) : bar.SetFillsSide(true);
  bar.fPlace.isShown = place.flags & kShownFlag;
  // Only when both numbers are kNoPlace does the bar keep the place that it was created with.
  if (place.along != kNoPlace || place.across != kNoPlace) {
    bar.fPlace.along = place.along;
    bar.fPlace.across = place.across;
  }
  // Comes last, since the place set above is what counts when the preferences hold none for this
  // bar.
  PlaceAsLeft(bar);
}

void VBarDock::InsertToolBar(VToolBar& bar) {
  PlaceAsLeft(bar);
  Layout();
}

void VBarDock::ShowToolBar(VToolBar& bar, bool shows) {
  BarPlace place = bar.fPlace;
  // Sets the new state and compares the old one in one step; a bar that is already as wanted costs
  // no layout.
  if (std::exchange(place.isShown, shows) == shows) return;
  Place(bar, place);
  Layout();
  Refresh(Redraw::kLater);
}

void VBarDock::MoveToolBar(VToolBar& bar, const BarPlace& place) {
  StorePlace(bar, place);
  // fDocked keeps the last place at a side, so a bar that now floats still has one to return to.
  if (place.side != BarSide::kFloating) bar.fDocked = place;
  Place(bar, place);
  Layout();
  Refresh(Redraw::kLater);
  HandleMessage(&bar, kToolBarsChanged, 0);
}

void VBarDock::ChooseToolBars() {
  std::vector<VToolBar*> bars = GetToolBars();
  std::erase_if(bars, [](const VToolBar* bar) { return !bar->IsListed(); });
  std::vector<BarChoice> choices;
  for (VToolBar* bar : bars) {
    PStr<63> name;
    if (bar->GetName()) bar->GetName()->ToPString(name);
    choices.push_back({name, bar->fPlace.isShown});
  }
  // The references tell after the dialog which bars still exist; the plain pointers can't. An
  // entry of bars is used only when its reference isn't null.
  const std::vector<FrameRef> kept(bars.begin(), bars.end());
  if (!gBarChoice.Run(choices)) return;
  for (size_t i = 0; i < kept.size(); ++i) {
    // Bars and choices are matched by their index, so the dialog must leave number and order of
    // the choices as they are.
    if (!kept[i] || bars[i]->fPlace.isShown == choices[i].isShown) continue;
    BarPlace place = bars[i]->fPlace;
    place.isShown = choices[i].isShown;
    MoveToolBar(*bars[i], place);
  }
}

intptr_t VBarDock::HandleMessage(VObject* sender, int32_t message, intptr_t parameter) {
  if (message != kToolBarsCommand || fBars.empty())
    return VDockView::HandleMessage(sender, message, parameter);
  ChooseToolBars();
  return 1;
}

VCommand* VBarDock::GetCommand(int32_t number) {
  return number == kToolBarsCommand && !fBars.empty() ? fBars.front()->GetCommand(number)
                                                      : VDockView::GetCommand(number);
}

// --- Where they are ---

void VBarDock::PlaceAsLeft(VToolBar& bar) {
  const BarPlace place = ReadPlace(bar, bar.fPlace);
  // Counts up with each bar that comes, which gives bars that nobody has moved their order of
  // arrival.
  bar.fTurn = ++fTurns;
  // The later one wins: a stored place at a side replaces the bar's own, while a stored floating
  // place leaves it. A bar made for the top that was left floating thus still has the top in
  // fDocked.
  for (const BarPlace& docked : {bar.fPlace, place})
    if (docked.side != BarSide::kFloating) bar.fDocked = docked;
  Place(bar, place);
}

void VBarDock::Place(VToolBar& bar, const BarPlace& place) {
  bar.fPlace = place;
  // Only the wish for now, by which PlaceInOrder sorts. LayOutSideOf puts the real distance here,
  // while fPlace keeps the wish.
  bar.fAcross = place.across;
  VView* const window = bar.GetParent();
  // Back from a window of its own. The bar must have the dock as its parent before the window is
  // destroyed, or it would go with it.
  if (!bar.IsFloating() && window != this) {
    EndTypingIn(bar, GetFocusFrame());
    bar.SetParent(this);
    DestroyFrame(window);
  }
  // A floating bar stays hidden as long as it is a child of the dock, since it would otherwise
  // show there without a place. It may have to wait for its window until the dock's own window is
  // in front.
  bar.SetVisible(place.isShown && (!bar.IsFloating() || bar.GetParent() != this));
  PlaceInOrder(bar);
  if (bar.IsFloating()) ShowFloatingBars();
}

// Among those of its side, before the first one that lies farther from the edge. One that nobody
// has moved stands as it came.
void VBarDock::PlaceInOrder(VToolBar& bar) {
  // Taken out first, so that the bar isn't compared with itself and the position found below stays
  // valid.
  std::erase(fBars, &bar);
  const bool isMoved = bar.fPlace.along != BarAtSide::kBehindOthers;
  const auto next = std::ranges::find_if(fBars, [&](const VToolBar* other) {
    return other->GetSide() == bar.GetSide() &&
           (isMoved ? other->fAcross > bar.fAcross : other->fTurn > bar.fTurn);
  });
  // Only a greater distance counts, so equals keep their order. With bars at 0 and 30, one moved
  // to 20 goes between them and one moved to 30 behind both. When none lies farther, it goes to
  // the end of the list.
  fBars.insert(next, &bar);
}

int32_t VBarDock::LayOutSideOf(BarSide side, int32_t from, int32_t to) {
  std::vector<VToolBar*> bars;
  std::vector<BarAtSide> places;
  for (VToolBar* bar : fBars) {
    if (bar->GetSide() != side || !bar->fPlace.isShown) continue;
    // Before the size is asked for, because that depends on whether the bar lies or stands.
    bar->Arrange(side);
    const bool isStretched = bar->FillsSide() && !IsUpright(side);
    if (isStretched) bar->SetSize(to - from, bar->GetHeight(), Redraw::kLater);
    const int32_t width = bar->GetWidth(), height = bar->GetHeight();
    bars.push_back(bar);
    places.push_back({isStretched ? from : bar->fPlace.along, IsUpright(side) ? height : width,
                      IsUpright(side) ? width : height});
  }
  // Works along the side and away from its edge, whichever side it is. It settles the places of
  // the bars together; what it answers is the depth that they take from the dock.
  const int32_t thickness = LayOutSide(places, from, to);
  for (size_t i = 0; i < bars.size(); ++i) {
    const BarAtSide& place = places[i];
    // Distances count from the edge, so at the right and the bottom they are turned into
    // coordinates. In a dock 400 high with a status bar of 20, a bar 30 thick at distance 0 lies
    // at 400 - 20 - 0 - 30 = 350.
    const int32_t outer =
        (IsUpright(side) ? fWidth : fHeight - StatusHeight()) - place.across - place.thickness;
    const bool isFar = side == BarSide::kRight || side == BarSide::kBottom;
    const int32_t across = isFar ? outer : place.across;
    bars[i]->fAcross = place.across;
    bars[i]->SetPosition(IsUpright(side) ? across : place.along,
                         IsUpright(side) ? place.along : across, Redraw::kLater);
  }
  return thickness;
}

int32_t VBarDock::StatusHeight() const {
  return fStatusBar && fStatusBar->IsShown() ? fStatusBar->GetHeight() : 0;
}

VRect VBarDock::LayOutBars() {
  const int32_t status = StatusHeight();
  if (fStatusBar) {
    fStatusBar->SetPosition(0, fHeight - status, Redraw::kLater);
    fStatusBar->SetSize(fWidth, fStatusBar->GetHeight(), Redraw::kLater);
  }
  // Where no status bar lies over it, the window's size box stays free.
  constexpr int32_t kSizeBox = 17;
  // Without a status bar the bottom bars end this much earlier. The right column does so only when
  // nothing lies below it: in a dock 400 high it then ends at 383, the left one at 400.
  const int32_t corner = status == 0 && TouchesGrowBox() ? kSizeBox : 0;
  // Top and bottom come first and take the full width; the columns get only the height between
  // them, so these calls can't change places.
  const int32_t top = LayOutSideOf(BarSide::kTop, 0, fWidth),
                bottom = LayOutSideOf(BarSide::kBottom, 0, fWidth - corner) + status;
  const int32_t left = LayOutSideOf(BarSide::kLeft, top, fHeight - bottom),
                right = LayOutSideOf(BarSide::kRight, top, fHeight - (bottom ? bottom : corner));
  return {left, top, std::max(fWidth - left - right, 0), std::max(fHeight - top - bottom, 0)};
}

void VBarDock::Layout() {
  const bool hasBars = fStatusBar || !fBars.empty();
  const VRect room = hasBars ? LayOutBars() : VRect(0, 0, fWidth, fHeight);
  VFrame* const content = GetContentView();
  if (!content) return;
  content->SetPosition(room.GetX(), room.GetY(), Redraw::kLater);
  content->SetSize(room.GetWidth(), room.GetHeight(), Redraw::kLater);
}

// --- Those that float ---

void VBarDock::ShowFloatingBars() {
  // Hidden bars keep their windows. A window is made the first time that its bar is to show, and
  // from then on only its visibility changes here.
  const bool isSeen = IsVisible() && IsWindowHilited();
  for (VToolBar* bar : fBars) {
    if (!bar->IsFloating()) continue;
    const bool shows = isSeen && bar->fPlace.isShown;
    if (shows && bar->GetParent() == this) {
      EndTypingIn(*bar, GetFocusFrame());
      bar->Arrange(BarSide::kFloating);
      MoveOntoScreen(*new VToolBarWindow(*bar), bar->fPlace);
    }
    if (bar->GetParent() != this) bar->GetParent()->SetVisible(shows);
  }
}

// By their title bars.
void VBarDock::FollowFloatingBars() {
  for (VToolBar* bar : fBars) {
    VView* const window = bar->GetParent();
    if (window == this || !window->IsVisible()) continue;
    BarPlace place = bar->fPlace;
    window->UpdateOrigin(false);
    window->GetPosition(place.along, place.across);
    // Asked at each idle moment, so the preferences are written only after a real move. The window
    // is already where it should be, which is why Place isn't needed.
    if (place == bar->fPlace) continue;
    bar->fPlace = place;
    StorePlace(*bar, place);
  }
}

void VBarDock::Idle(bool busy) {
  VDockView::Idle(busy);
  if (busy) return;
  // In this order, because FollowFloatingBars passes over hidden windows: a move made just before
  // the user went to another window has to be noted before the bars are hidden.
  FollowFloatingBars();
  ShowFloatingBars();
}

void VBarDock::SetSuspended(bool suspended) {
  VDockView::SetSuspended(suspended);
  // Hides the floating bars of an invisible dock at once, without waiting for the next idle
  // moment.
  if (!IsVisible()) ShowFloatingBars();
}

// --- Dragging ---

// The bar shows at each side that the mouse reaches as it will lie there; beside them it floats.
class VBarDock::BarDrag final : public VDragger {
 public:
  BarDrag(VBarDock& dock, VToolBar& bar, const VClic& click)
      : VDragger(dock, click), fDock(dock), fBar(&bar), fBefore(bar.fPlace) {
    int32_t h, v;
    bar.GetPosition(h, v);
    // Where the mouse holds the bar, counted from its corner, so that the bar doesn't jump under
    // the mouse when it moves.
    fGrip.Set(click.GetX() - h, click.GetY() - v);
    FindZones(bar);
  }

 private:
  struct Zone {
    BarSide side;
    VRect area;
  };

  VToolBar& Bar() const { return *static_cast<VToolBar*>(fBar.get()); }

  // Where a bar lies at each side, and where it would.
  void FindZones(VToolBar& bar) {
    const VRect room = fDock.LayOutBars();
    const int32_t width = fDock.GetWidth(), height = fDock.GetHeight();
    // The bar is arranged upright and flat only to be measured, and gets the arrangement of its
    // present side back before the zones are made.
    bar.Arrange(BarSide::kLeft);
    // At most a quarter of the dock: in one 800 wide, a bar that is 300 wide when upright counts
    // as 200, so the zones at left and right leave a middle to float over.
    const int32_t column = std::min(bar.GetWidth(), width / 4);
    fColumnHeight = bar.GetHeight();
    bar.Arrange(BarSide::kTop);
    const int32_t row = bar.GetHeight();
    fRowWidth = bar.GetWidth();
    bar.Arrange(bar.GetSide());
    const int32_t right = width - room.GetRight(), bottom = height - room.GetBottom();
    // Each zone covers what the bars of that side take now and one more row or column. The first
    // that contains the mouse wins, so the corners belong to top and bottom.
    fZones = {{BarSide::kTop, VRect(0, 0, width, room.GetY() + row)},
              {BarSide::kBottom, VRect(0, height - bottom - row, width, bottom + row)},
              {BarSide::kLeft, VRect(0, 0, room.GetX() + column, height)},
              {BarSide::kRight, VRect(width - right - column, 0, right + column, height)}};
  }

  BarPlace PlaceOf(const VPoint& mouse) const {
    const auto zone =
        std::ranges::find_if(fZones, [&](const Zone& each) { return each.area.Contains(mouse); });
    if (zone == fZones.end()) {
      constexpr int32_t kInTitleH = 20, kInTitleV = 8;
      int32_t h, v;
      fDock.GetScreenOrigin(h, v);
      // In screen coordinates, with the mouse in the title bar above the tool bar: at 300, 200 the
      // bar comes to 280, 208.
      return {BarSide::kFloating, true, h + mouse.GetX() - kInTitleH, v + mouse.GetY() + kInTitleV};
    }
    const BarSide side = zone->side;
    const int32_t h = mouse.GetX(), v = mouse.GetY();
    // How far the mouse is from the edge of that side, in the same measure as fAcross.
    const int32_t across = side == BarSide::kTop      ? v
                           : side == BarSide::kLeft   ? h
                           : side == BarSide::kBottom ? fDock.GetHeight() - fDock.StatusHeight() - v
                                                      : fDock.GetWidth() - h;
    // Limited because the bar may be much shorter in its new arrangement than where it was caught.
    const int32_t grip = std::min(IsUpright(side) ? fGrip.GetY() : fGrip.GetX(), kGripRoom);
    const int32_t along = (IsUpright(side) ? v : h) - grip;
    // All of it shows, as far as there is room.
    const int32_t last = IsUpright(side) ? fDock.GetHeight() - fDock.StatusHeight() - fColumnHeight
                                         : fDock.GetWidth() - fRowWidth;
    // The 0 is applied last, so a bar longer than its side begins at the start. In a dock 800
    // wide, a row of 300 wanted at 620 goes to 500. Near the edge the distance becomes negative,
    // which puts the bar before one at 0.
    return {side, true, std::max(std::min(along, last), 0), across - kGripRoom};
  }

  void Show(const BarPlace& place) {
    if (place == Bar().fPlace) return;
    fDock.Place(Bar(), place);
    // Place gives an existing window no new position, so it has to be moved here to follow the
    // mouse.
    if (Bar().GetParent() != &fDock) MoveOntoScreen(*Bar().GetParent(), Bar().fPlace);
    fDock.Layout();
    fDock.Refresh(Redraw::kNow);
    if (place.side == BarSide::kFloating) Bar().Refresh(Redraw::kNow);
  }

  // Those beside it are where they were, too.
  void PutBack() {
    fDock.Place(Bar(), fBefore);
    // Only when the same bars are still there; otherwise the old list could bring back one that
    // has gone or lose one that has come.
    if (std::ranges::is_permutation(fDock.fBars, fOrder)) fDock.fBars = fOrder;
    fDock.Layout();
    fDock.Refresh(Redraw::kNow);
  }

  void BeginTracking() override {
    if (VCursor* cursor = GetToolboxCursor()) cursor->SetCursorID(kGripCursor);
  }
  void TrackMove(int32_t, int32_t) override {
    constexpr int32_t kTremor = 3;
    const VPoint &from = StartPoint(), &to = CurrentPoint();
    // Once set it stays set, so a bar dragged back to its start still follows the mouse. Up to 3
    // in each direction counts as a mere click.
    fHasMoved |=
        std::abs(to.GetX() - from.GetX()) > kTremor || std::abs(to.GetY() - from.GetY()) > kTremor;
    if (fHasMoved && fBar) Show(PlaceOf(to));
  }
  void EndTracking() override {
    if (!fHasMoved || !fBar) return;
    if (IsGivenUp()) return PutBack();
    // The bar already lies there; this call stores the place and tells of the change. It gets a
    // copy, since Place writes to the fPlace that a reference would point to.
    fDock.MoveToolBar(Bar(), BarPlace(Bar().fPlace));
  }

  VBarDock& fDock;
  const FrameRef fBar;
  const BarPlace fBefore;
  // Its initializer reads fDock, so it must stay declared below it. The order is taken before the
  // drag changes anything.
  const std::vector<VToolBar*> fOrder = fDock.fBars;
  VPoint fGrip;
  std::vector<Zone> fZones;
  int32_t fRowWidth = 0, fColumnHeight = 0;
  bool fHasMoved = false;
};

void VBarDock::DragToolBar(VToolBar& bar, const VClic& click) {
  VClic inDock = click;
  ConvertPoint(bar, this, inDock);
  BarDrag(*this, bar, inDock).Run();
}

}  // namespace zv
