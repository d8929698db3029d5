// Title and picture of the main window, while the user environment has it.
#include <string>

#include "data/records/selection.h"
#include "data/structure/title_lists.h"
#include "forms/look/look_drawing.h"
#include "forms/runtime/entry/saisierec.h"
#include "forms/runtime/userenv/user_list.h"
#include "forms/runtime/userenv/user_window.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/ui/ui_windows.h"
#include "resources/forms/user/user_environment.h"
#include "resources/users/access.h"
#include "shell/app_window.h"
#include "shell/session.h"
#include "shell/windows_menu.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/screen/colours.h"
#include "toolbox/screen/port_help.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

// Why there is no row to be seen.
struct EmptyState {
  // Says what is missing, with the table's name inserted by UserWindowDrawEmpty.
  TextId text;
  int16_t picture;
};
// kNoList is drawn when the window has no form to show, kNoRecords when there is a list whose
// record count is zero.
constexpr EmptyState kNoList{kNoListFormForText, 1981}, kNoRecords{kNoRecordsSelectedInText, 1982};

struct Title {
  // Being below each possible count, -1 makes TitleOfList ask the server the next time.
  int32_t cachedTotalRecords = -1;  // -1: not known
  // The count at the last title of the list; UserWindowSetTitle compares it with the new one to
  // notice added or deleted rows.
  int32_t listedRecords = 0;
  PStr<255> text;
};
PerProcess<Title> gTitle;

// Draws into the current port with the current clip, so the caller sets up both beforehand.
void UserWindowDrawEmpty(const EmptyState& state) {
  constexpr int kTextAbovePicture = 30;
  const FontSaver font;
  const StPortColors colours;
  Rect bounds;
  DrawLookObject(*GetWindowPortBounds(gMainWindow, &bounds));
  const Rect picture = DrawPictureCentred(state.picture, bounds);

  ResetPenAndColors();
  PStr<255> text;
  AppendPascalString(text, GetIndexedString(state.text), GetTableDisplayName(GetUserTable()));
  SetTextFont(gSettings.interfaceFont);
  TextSize(gSettings.interfaceFontSize);
  TextFace(0);
  // Centred above the picture: in bounds from 0 to 600, a text 200 wide starts at 200.
  MoveTo((bounds.left + bounds.right - StringWidth(text)) / 2, picture.top - kTextAbovePicture);
  DrawString(text);
}

// "Companies: 12 of 120"
PStr<255> TitleOfList(int32_t count, bool refreshCount) {
  // With 120 cached and 12 listed, no question goes to the server. With 130 listed the total must
  // be out of date, so it is asked for; if no number comes back, the title says 130 of 130, as the
  // total is never put below the count.
  if (refreshCount || gTitle->cachedTotalRecords < count)
    gTitle->cachedTotalRecords = std::max(CountRecordsOnServer(GetUserTable()).value_or(0), count);
  std::string title(GetTableDisplayName(GetUserTable()).View());
  title += GetIndexedString(kListColonText).View();
  title += std::to_string(count);
  title += GetIndexedString(kOfRecordsText).View();
  title += std::to_string(gTitle->cachedTotalRecords);
  return PView(title);
}

// Of the record that shows, which may be one of a subform.
PStr<255> TitleOfEntry(const saisierec& entry) {
  // Follows the children down to the innermost record, so table name and lock belong to the record
  // in front.
  if (entry.child) return TitleOfEntry(*entry.child);
  PStr<255> title;
  AppendPascalString(title, GetIndexedString(kEntryForText),
                     GetTableDisplayName(entry.tableNumber));
  if (entry.record.LockedBy().IsEmpty()) return title;
  PStr<255> usedBy;
  ReplaceInPascalString(usedBy, GetIndexedString(kInUseByText), entry.record.LockedBy());
  return std::string(title.View()) + std::string(usedBy.View());
}

}  // namespace

void VUserModeFormContext::DrawInRect(const Rect* area) {
  if (IsShiftKeyDown() && IsOptionKeyDown())
    return;  // the way past a method that fails in each row
  if (CountRecords() > 0) return saisierec_list::DrawInRect(area);
  const WholePortClip clip(*this);
  UserWindowDrawEmpty(kNoRecords);
}

// An open record goes before the list, and without either the title is just the table's name.
void UserWindowSetTitle(bool refreshCount) {
  PStr<255> title = GetTableDisplayName(GetUserTable()).View();
  if (const saisierec* entry = GetUserEntry()) {
    title = TitleOfEntry(*entry);
    gTitle->cachedTotalRecords = -1;  // records may come and go there
  } else if (const VUserModeFormContext* list = GetUserList()) {
    const int32_t count = list->CountRecords();
    // The old count is taken out as the new one goes in. From 3 to 4 rows the total is asked for
    // again; from 0 to 3 the whole window is redrawn as well, since the picture for an empty list
    // must go.
    const int32_t before = std::exchange(gTitle->listedRecords, count);
    title = TitleOfList(count, refreshCount || count != before);  // rows were added or deleted
    // The first record and the last one change more than their rows.
    if ((before > 0) != (count > 0)) InvalWindowBounds(gMainWindow);
  }
  // The exchange stores the new title and compares the old one. An unchanged title ends here,
  // unless a refresh was asked for.
  if (std::exchange(gTitle->text, title).View() == title.View() && !refreshCount) return;
  SetWindowTitleIfChanged(gMainWindow, title);
  UpdateWindowsMenuTitles();
}

void UserWindowDraw() {
  const StPort port(GetWindowPort(gMainWindow));
  BeginWindowUpdate(gMainWindow);
  Rect bounds;
  ClipRect(GetWindowPortBounds(gMainWindow, &bounds));  // it may have been smaller
  // Null means that neither a record nor a list is there. A list without records is not null and
  // draws its own empty state.
  if (saisierec* shown = GetShownUserForm()) {
    shown->DrawInRect(nullptr);
  } else {
    UserWindowDrawEmpty(kNoList);
  }
  EndWindowUpdate(gMainWindow);
}

void UserWindowResize(const EventRecord* event) {
  constexpr Rect kSmallest{0, 0, 70, 50};
  // When the grow box leaves the size as it was, nothing is fitted, redrawn or saved.
  if (event && !ResizeWindowWithGrow(*event, kSmallest)) return;
  if (saisierec* shown = GetShownUserForm()) shown->window.FitWindow();
  InvalWindowBounds(gMainWindow);
  // After a drag the new place is kept and the invalid area waits for its update. Without an event
  // the window is drawn at once and no place is written.
  event ? SaveUserWindowRect() : UserWindowDraw();
}

}  // namespace zv
