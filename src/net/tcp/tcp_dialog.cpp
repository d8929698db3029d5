/*
 * Runs a modal dialog around a ServerChoice, which holds the two texts and the selected rows.
 * TakeTexts brings typed text into it, and ShowChoice puts its state on the screen. Filter sees
 * events before the Dialog Manager does: it asks the network for servers and handles the keys and
 * clicks that concern the lists. What comes out as an item number goes through Run to Act. The
 * callbacks are static and find the object through gShown.
 */
#include "net/tcp/tcp_dialog.h"

#include <memory>

#include "net/tcp/server_choice.h"
#include "platform/base/clock.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/fonts.h"
#include "platform/ui/sound.h"
#include "platform/ui/ui_appearance.h"
#include "platform/ui/ui_controls.h"
#include "platform/ui/ui_dialogs.h"
#include "platform/ui/ui_lists.h"
#include "platform/ui/ui_windows.h"
#include "resources/net/tcp.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

constexpr int16_t kDialogId = 2012;  // also of the list with font and size

enum Item : int16_t {
  kOK = 1,
  kCancel = 2,
  kOther = 3,
  kAdd = 4,
  kRemove = 5,
  kFavourites = 6,
  kName = 7,
  kAddress = 8,
  kServers = 15,
  kDisclosure = 16,
  kDisclosureText = 17,
};

constexpr int16_t kBarWidth = 16, kRingWidth = 3;
constexpr int16_t kDialogBrush = 1;
constexpr int16_t kWideWindow = 500, kNarrowWindow = 244, kWindowHeight = 240;
constexpr int16_t kServerColumnWidth = 130;

struct ListDisposer {
  void operator()(ListRef list) const { LDispose(list); }
};
using OwnedList = std::unique_ptr<ListObject, ListDisposer>;

class ConnectionDialog {
 public:
  ConnectionDialog(const TcpSettings& settings, PView title, bool hasOtherButton);
  ~ConnectionDialog();
  ConnectionDialog(const ConnectionDialog&) = delete;
  ConnectionDialog& operator=(const ConnectionDialog&) = delete;

  bool IsOpen() const { return fDialog != nullptr; }
  Item Run();
  ServerChoice& Choice() { return fChoice; }

 private:
  static Boolean Filter(DialogRef dialog, EventRecord* event, int16_t* item);
  static void Draw(DialogRef dialog, int16_t item);

  OwnedList MakeList(Item item, int16_t columns, int16_t columnWidth) const;
  void SetFont() const;
  int16_t HandleKey(uint8_t character);
  int16_t HandleClick(Point global, uint16_t modifiers);
  void TypeInList(uint8_t character);
  void MoveFocus();
  void SetFocus(Item item);
  void Act(Item item);
  void AskServers();
  void ToggleServers();

  void FillFavourites();
  void AddServerRow(int row);
  void TakeTexts();
  void ShowChoice();
  void ShowSelection(ListRef list, int row) const;
  void Enable(Item item, bool enabled) const;
  void SetText(Item item, PView text) const;
  PStr<255> GetText(Item item) const;
  Rect BoundsOf(Item item) const;
  CGrafPtr Port() const { return GetWindowPort(GetDialogWindow(fDialog)); }

  static inline ConnectionDialog* gShown = nullptr;  // there is one at most

  ServerChoice fChoice;
  TypeAhead fTypeAhead;
  std::unique_ptr<ServerBrowser> fBrowser;  // null: servers aren't looked for
  uint32_t fLastQuestion = 0;
  DialogRef fDialog;
  OwnedList fFavourites, fServers;
  Item fFocus = kName;
  bool fIsWide = true;
};

ConnectionDialog::ConnectionDialog(const TcpSettings& settings, PView title, bool hasOtherButton) {
  // The title fills ^0 in the dialog's static texts, so it is set before the dialog is made.
  ParamText(PStr<255>(title), nullptr, nullptr, nullptr);
  fDialog = GetNewDialog(kDialogId, nullptr, kInFrontOfAll);
  if (!fDialog) return;
  // From here on the callbacks can reach this object; Draw and Filter use gShown without a check.
  gShown = this;
  const StPort port(Port());
  // The List Manager takes the row height from the font of the current port, so the font is set
  // before the lists are made.
  SetFont();
  SetDialogDefaultItem(fDialog, kOK);
  SetDialogCancelItem(fDialog, kCancel);
  if (!hasOtherButton) HideDialogItem(fDialog, kOther);
  for (const Item item : {kFavourites, kServers, kDisclosure}) {
    Rect bounds = BoundsOf(item);
    SetDialogItem(fDialog, item, kUserItem, reinterpret_cast<DialogItemRef>(Draw), &bounds);
  }
  fFavourites = MakeList(kFavourites, 1, 0);
  fServers = MakeList(kServers, 3, kServerColumnWidth);
  FillFavourites();

  if (settings.broadcasts)
    fBrowser = std::make_unique<ServerBrowser>(settings.searchedService, settings.port);
  // fIsWide starts out true, so one toggle hides the list of servers, which would stay empty
  // without a browser.
  if (!fBrowser) ToggleServers();
  ShowChoice();
  SetFocus(kName);
  ShowWindow(GetDialogWindow(fDialog));
}

ConnectionDialog::~ConnectionDialog() {
  // The lists live in the dialog's window and must go before it. Left to the member destructors,
  // they would be disposed of after it.
  fFavourites.reset();
  fServers.reset();
  if (fDialog) DisposeDialog(fDialog);
  gShown = nullptr;
}

void ConnectionDialog::SetFont() const {
  constexpr int kUsualSize = 9;
  FMFontFamily font = 0;
  GetFNum(GetIndexedString(kConnectionFontText), &font);
  const int size = std::atoi(TextOf(kConnectionFontSizeText).c_str());
  TextFont(font);
  TextSize(size > 0 ? size : kUsualSize);
}

OwnedList ConnectionDialog::MakeList(Item item, int16_t columns, int16_t columnWidth) const {
  // The List Manager puts scroll bars outside the view, so their 16 pixels are taken off first: an
  // item 200 wide leaves 184 for the cells. Only a list with several columns scrolls sideways.
  Rect view = BoundsOf(item);
  view.right -= kBarWidth;
  if (columns > 1) view.bottom -= kBarWidth;
  const Rect cells{0, 0, 0, columns};
  OwnedList list(LNew(&view, &cells, {0, columnWidth}, nullptr, GetDialogWindow(fDialog), true,
                      false, columns > 1, true));
  LSetSelectionFlags(kListOnlyOne, list.get());
  return list;
}

Item ConnectionDialog::Run() {
  for (;;) {
    int16_t hit;
    ModalDialog(Filter, &hit);
    const auto item = static_cast<Item>(hit);
    if (hit == 0 || item == kCancel || item == kOther) return hit == 0 ? kCancel : item;
    const StPort port(Port());
    TakeTexts();
    // The state of the button isn't enough: Return, Enter and a double-click yield kOK too, even
    // while it is disabled. If the choice can't be accepted, the dialog just stays open.
    if (item == kOK && fChoice.CanAccept()) return kOK;
    Act(item);
    ShowChoice();
  }
}

void ConnectionDialog::Act(Item item) {
  switch (item) {
    case kAdd:
      if (!fChoice.AddFavourite()) SysBeep(30);
      FillFavourites();
      break;
    case kRemove:
      fChoice.RemoveFavourite();
      FillFavourites();
      break;
    case kName:
    case kAddress: fFocus = item; break;
    case kDisclosure:
    case kDisclosureText: ToggleServers(); break;
    default: break;
  }
}

// ModalDialog calls this for idle events too, which keeps AskServers going while the user does
// nothing. True makes ModalDialog return with the item; false leaves the event to the Dialog
// Manager.
Boolean ConnectionDialog::Filter(DialogRef, EventRecord* event, int16_t* item) {
  const StPort port(gShown->Port());
  gShown->AskServers();
  if (event->what == kKeyDown || event->what == kAutoKey)
    *item = gShown->HandleKey(static_cast<uint8_t>(event->message));
  else if (event->what == kMouseDown)
    *item = gShown->HandleClick(event->where, event->modifiers);
  else
    *item = 0;
  return *item != 0;
}

// 0: the key is for the text that has the focus.
int16_t ConnectionDialog::HandleKey(uint8_t character) {
  switch (character) {
    case kEnterCharacter:
    case kReturnCharacter: return kOK;
    // Returning an item uses up the key, so no tab gets into the text.
    case kTabCharacter: MoveFocus(); return fFocus;
    case kEscapeCharacter: return 0;
    default: break;
  }
  if (fFocus != kFavourites && fFocus != kServers) return 0;
  // The typed texts have to be taken over first, or ShowChoice would put the older ones back.
  TakeTexts();
  TypeInList(character);
  ShowChoice();
  return fFocus;
}

void ConnectionDialog::TypeInList(uint8_t character) {
  const uint32_t now = TickCount();
  if (fFocus == kFavourites) {
    const std::vector<StoredServer>& rows = fChoice.Favourites();
    fChoice.SelectFavourite(
        FindRowByKey(fTypeAhead, character, now, fChoice.favourite, static_cast<int>(rows.size()),
                     [&](int row) { return rows[static_cast<size_t>(row)].name.View(); }));
  } else {
    const std::vector<FoundServer>& rows = fChoice.Servers();
    fChoice.SelectServer(FindRowByKey(
        fTypeAhead, character, now, fChoice.server, static_cast<int>(rows.size()),
        [&](int row) { return std::string_view(rows[static_cast<size_t>(row)].database); }));
  }
}

// 0: the dialog sees to the click itself.
int16_t ConnectionDialog::HandleClick(Point global, uint16_t modifiers) {
  Point local = global;
  GlobalToLocal(&local);
  // FindDialogItem counts from 0 and gives -1 for no item. A click on the favourites gives 5 and
  // so 6, and one beside the items gives 0.
  const auto item = static_cast<Item>(FindDialogItem(fDialog, local) + 1);
  if (item != kFavourites && item != kServers) return 0;
  SetFocus(item);
  const ListRef list = item == kFavourites ? fFavourites.get() : fServers.get();
  // LClick follows the mouse until the button is up and has changed the selection by then. So the
  // row is read back from the list afterwards, with -1 for none.
  const bool isDouble = LClick(local, static_cast<int16_t>(modifiers), list);
  ListCell cell{0, 0};
  const int row = LGetSelect(true, &cell, list) ? cell.v : -1;
  if (item == kFavourites)
    fChoice.SelectFavourite(row);
  else
    fChoice.SelectServer(row);
  ShowChoice();
  return isDouble && row >= 0 ? kOK : item;
}

void ConnectionDialog::MoveFocus() {
  // Tab goes from name to address, servers, favourites and back to name. The servers are left out
  // if there is no browser or the window is narrow.
  const bool hasServers = fBrowser && fIsWide;
  switch (fFocus) {
    case kFavourites: return SetFocus(kName);
    case kName: return SetFocus(kAddress);
    case kAddress: return SetFocus(hasServers ? kServers : kFavourites);
    default: return SetFocus(kFavourites);
  }
}

void ConnectionDialog::SetFocus(Item item) {
  const Item before = std::exchange(fFocus, item);
  const bool isText = item == kName || item == kAddress;
  SelectDialogItemText(fDialog, isText ? static_cast<int16_t>(item) : int16_t{0}, 0, INT16_MAX);
  for (const Item changed : {before, item}) {
    Rect ring = BoundsOf(changed);
    InsetRect(&ring, -kRingWidth, -kRingWidth);
    InvalWindowRect(GetDialogWindow(fDialog), &ring);
  }
}

void ConnectionDialog::AskServers() {
  constexpr uint32_t kInterval = 15 * kTicksPerSecond;
  if (!fBrowser || !fIsWide) return;
  // The first question goes out at once, later ones after more than 15 seconds. The choice and the
  // list are emptied together, because a row number has to mean the same server in both. For
  // LDelRow a count of 0 means all rows.
  if (fLastQuestion == 0 || TickCount() - fLastQuestion > kInterval) {
    fLastQuestion = TickCount();
    fChoice.ForgetServers();
    LDelRow(0, 0, fServers.get());
    fBrowser->Ask(GetMachineName().View());
  }
  for (FoundServer found; fBrowser->NextAnswer(found);) {
    // Answers can come while the user types, so the texts are taken before ShowChoice. A negative
    // row means that there is no row to add.
    TakeTexts();
    const int row = fChoice.AddServer(found);
    if (row < 0) continue;
    AddServerRow(row);
    ShowChoice();
  }
}

void ConnectionDialog::ToggleServers() {
  // Half of 500 - 244, so 128: the window gets 256 narrower and moves 128 to the right, which
  // keeps its middle in place. With its left edge at 100 it goes to 228, and the middle stays at
  // 350.
  constexpr int16_t kMove = (kWideWindow - kNarrowWindow) / 2;
  fIsWide = !fIsWide;
  const WindowRef window = GetDialogWindow(fDialog);
  Rect content;
  GetWindowBounds(window, kWindowContentRgn, &content);
  MoveWindow(window, static_cast<int16_t>(content.left + (fIsWide ? -kMove : kMove)), content.top,
             false);
  SizeWindow(window, fIsWide ? kWideWindow : kNarrowWindow, kWindowHeight, true);
  if (!fIsWide && fFocus == kServers) SetFocus(kFavourites);
  Draw(fDialog, kDisclosure);
}

void ConnectionDialog::FillFavourites() {
  const ListRef list = fFavourites.get();
  LDelRow(0, 0, list);
  LAddRow(static_cast<int16_t>(fChoice.Favourites().size()), 0, list);
  ListCell cell{0, 0};
  for (const StoredServer& server : fChoice.Favourites()) {
    LSetCell(server.name.bytes + 1, static_cast<int16_t>(server.name.Length()), cell, list);
    ++cell.v;
  }
}

void ConnectionDialog::AddServerRow(int row) {
  const FoundServer& server = fChoice.Servers()[static_cast<size_t>(row)];
  // The row goes in at the index it has in the choice, which pushes later rows down. ShowChoice
  // has to follow to put the selection right.
  ListCell cell{LAddRow(1, static_cast<int16_t>(row), fServers.get()), 0};
  for (const std::string& text : {server.database, server.machine, FormatIPv4(server.ip)}) {
    LSetCell(text.data(), static_cast<int16_t>(text.size()), cell, fServers.get());
    ++cell.h;
  }
}

void ConnectionDialog::TakeTexts() {
  fChoice.name = GetText(kName);
  fChoice.address = GetText(kAddress);
}

void ConnectionDialog::ShowChoice() {
  SetText(kName, fChoice.name);
  SetText(kAddress, fChoice.address);
  ShowSelection(fFavourites.get(), fChoice.favourite);
  ShowSelection(fServers.get(), fChoice.server);
  Enable(kOK, fChoice.CanAccept());
  Enable(kAdd, fChoice.CanAdd());
  Enable(kRemove, fChoice.CanRemove());
}

void ConnectionDialog::ShowSelection(ListRef list, int row) const {
  ListCell cell{0, 0};
  const bool hasOne = LGetSelect(true, &cell, list);
  // Nothing happens if the row is selected already, so the list doesn't scroll back at each
  // keystroke. From row 2 to row 4, 2 is cleared, then 4 is set and scrolled into view. A row of
  // -1 just clears.
  if ((hasOne ? cell.v : -1) == row) return;
  if (hasOne) LSetSelect(false, cell, list);
  if (row < 0) return;
  LSetSelect(true, {static_cast<int16_t>(row), 0}, list);
  LAutoScroll(list);
}

void ConnectionDialog::Enable(Item item, bool enabled) const {
  DialogItemRef control;
  GetDialogItem(fDialog, item, nullptr, &control, nullptr);
  HiliteControl(static_cast<ControlRef>(control), enabled ? 0 : kInactivePart);
}

PStr<255> ConnectionDialog::GetText(Item item) const {
  DialogItemRef content;
  PStr<255> text;
  GetDialogItem(fDialog, item, nullptr, &content, nullptr);
  GetDialogItemText(content, text.bytes);
  return text;
}

void ConnectionDialog::SetText(Item item, PView text) const {
  // ShowChoice also runs while the user types. Setting the same text again would disturb the caret
  // and redraw the field for nothing.
  if (GetText(item) == text) return;
  DialogItemRef content;
  GetDialogItem(fDialog, item, nullptr, &content, nullptr);
  SetDialogItemText(content, PStr<255>(text));
}

Rect ConnectionDialog::BoundsOf(Item item) const {
  Rect bounds;
  GetDialogItem(fDialog, item, nullptr, nullptr, &bounds);
  return bounds;
}

// The ring of the focus, which lies around an item.
void EraseRing(const Rect& item) {
  Rect ring = item;
  InsetRect(&ring, -kRingWidth, -kRingWidth);
  ThemeDrawingState before;
  GetThemeDrawingState(&before);
  SetThemeBackground(kDialogBrush, 32, true);
  // Four strips around the item, instead of the whole rectangle, leave its contents alone. For an
  // item of {10, 10, 50, 110} the ring is {7, 7, 53, 113} and the upper strip {7, 7, 10, 113}.
  for (const Rect& strip : {Rect{ring.top, ring.left, item.top, ring.right},
                            Rect{item.bottom, ring.left, ring.bottom, ring.right},
                            Rect{item.top, ring.left, item.bottom, item.left},
                            Rect{item.top, item.right, item.bottom, ring.right}})
    EraseRect(&strip);
  SetThemeDrawingState(before, true);
}

void ConnectionDialog::Draw(DialogRef, int16_t number) {
  const auto item = static_cast<Item>(number);
  const StPort port(gShown->Port());
  Rect bounds = gShown->BoundsOf(item);
  if (item == kDisclosure) {
    const ThemeButtonDrawInfo info{.value = gShown->fIsWide};
    DrawThemeButton(&bounds, kThemeDisclosure, &info, nullptr, nullptr, nullptr, 0);
    return;
  }
  const ListRef list = item == kFavourites ? gShown->fFavourites.get() : gShown->fServers.get();
  if (!list) return;
  // Erasing comes first, as the frame and the focus ring are drawn around the item afterwards and
  // would be wiped out.
  EraseRing(bounds);
  DrawThemeListBoxFrame(&bounds, kThemeStateActive);
  if (gShown->fFocus == item) DrawThemeFocusRect(&bounds, true);
  LUpdate(nullptr, list);
}

}  // namespace

int32_t TcpConnectionDialog(const TcpSettings& settings, PView title, bool hasOtherButton,
                            ConnectionChoice& choice) {
  ConnectionDialog dialog(settings, title, hasOtherButton);
  const Item item = dialog.IsOpen() ? dialog.Run() : kCancel;
  // `choice` is left as it was unless the user chose OK. A dialog that couldn't be opened counts
  // as cancelled.
  if (item != kOK) return item == kOther ? kOtherButtonChosen : int32_t{kZvNetDialogCancelled};
  dialog.Choice().Accept();
  choice = {dialog.Choice().name, dialog.Choice().address};
  return 0;
}

}  // namespace zv
