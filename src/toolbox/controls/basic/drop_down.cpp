/*
 * Joins a field with a drop-down list of its command's choices. Clicks and keys lead to OpenList,
 * which fills a DropListRows with callbacks and lets gDropLists run the list; the row taken goes
 * through Choose into the command. With fTakesText the base class's editor handles the text and
 * only the arrow opens the list; without it the whole control opens it and no editor exists. Rows
 * count from 1, and 0 means none throughout.
 */
#include "toolbox/controls/basic/drop_down.h"

#include "toolbox/controls/look/look_roles.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/value_array.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/views/frames/drop_lists.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

constexpr int32_t kArrowWidth = 18;

}  // namespace

VTextDropDown::VTextDropDown(VView* parent, int32_t command, bool takesText, const VRect* bounds)
    : VEditBox(parent, command, bounds), fTakesText(takesText) {
  if (!takesText) SetCursorID(0);
}

// The arrow's 18 pixels are taken off the right end, so text never runs beneath it; a very narrow
// field gets width 0.
VRect VTextDropDown::TextRect() const {
  const VRect whole = VEditBox::TextRect();
  return {whole.GetX(), whole.GetY(), std::max(whole.GetWidth() - kArrowWidth, 0),
          whole.GetHeight()};
}

// --- The list ---

int32_t VTextDropDown::CountChoices() const {
  const VValueMultiple* choices = GetCommand() ? GetCommand()->GetChoices() : nullptr;
  return choices && choices->IsArray() ? static_cast<const VArrayValue*>(choices)->GetCount() : 0;
}

bool VTextDropDown::GetChoice(int32_t row, VString& text) const {
  // Without a command or a list of choices the count is 0 and every row fails here, so the next
  // line needs no check of its own.
  if (row < 1 || row > CountChoices()) return false;
  GetCommand()->GetChoices()->CopyTo(text, row);
  return true;
}

int32_t VTextDropDown::FindTyped() const {
  VText typed, choice;
  if (GetEditor()) GetEditor()->GetText(typed);
  if (typed.IsEmpty()) return 0;
  const int32_t length = typed.GetLength();
  for (int32_t row = 1; GetChoice(row, choice); ++row) {
    // Each choice is cut to the typed length before the comparison: "Bo" finds "Bold" in row 2
    // after "Plain". The loop ends when GetChoice runs out of rows.
    choice.KeepSubString(1, length);
    if (choice.CompareNoWildcard(typed, false) == 0) return row;
  }
  return 0;
}

void VTextDropDown::OpenList(char typed) {
  if (CountChoices() == 0) return;
  const FrameRef self(this);
  VText before;
  const bool hadTyped = HasTyped();
  // Moving through the list writes choices into the editor, so text typed but not yet committed is
  // kept here for the case that nothing is chosen.
  if (hadTyped) GetEditor()->GetText(before);
  DropListRows rows;
  rows.count = CountChoices();
  rows.chosen = GetCommand()->FindValueInChoices();
  // When the command's value isn't among the choices, the list starts at the one that fits the
  // typed text.
  if (rows.chosen == 0) rows.chosen = FindTyped();
  rows.shown = fVisibleRows;
  rows.typed = typed;
  rows.showsFonts = fShowsFonts;
  rows.getText = [=, this](int32_t row, VString& text) { return self && GetChoice(row, text); };
  rows.choiceMoves = [=, this](int32_t row) {
    if (!self) return;
    fShownRow = row;
    VText text;
    if (GetEditor() && GetChoice(row, text)) GetEditor()->SetText(text);
    DrawNow();
  };
  int32_t taken = 0;
  // This callback holds taken and self by reference, so it must not be called after OpenList has
  // returned.
  rows.rowTaken = [&, this](int32_t row) {
    taken = row;
    if (self) Choose(row);
  };
  Rect field;
  VRect(fOriginH, fOriginV, fWidth, fHeight).ToQDRect(field);
  const int32_t chosen = gDropLists.Run(GetWindowRef(), field, rows);
  if (!self) return;
  // From here on Draw shows the command's value again instead of the row last passed in the list.
  fShownRow = 0;
  if (chosen == 0) {
    RestoreText();
    // RestoreText first undoes what the list showed; then the typed text goes back on top, unless
    // a row was taken meanwhile.
    if (hadTyped && taken == 0) ShowText(before);
    ValueChanged(Redraw::kLater);
  } else if (chosen != taken) {
    Choose(chosen);
  }
}

void VTextDropDown::Choose(int32_t row) {
  VText text, before;
  // GetValue is asked here so that there is a value to read the old text from below.
  if (!GetChoice(row, text) || !GetValue()) return;
  if (GetEditor()) {
    ShowText(text);
    CommitText();
    return;
  }
  GetValue()->GetString(before);
  const FrameRef self(this);
  GetCommand()->CopyValueFrom(nullptr, text, Redraw::kLater);
  // The receiver sees the new value during Send; an answer of 0 means it refused, and the old text
  // goes back. Send may have removed the control or its command, hence both tests.
  if (Send() == 0 && self && GetCommand())
    GetCommand()->CopyValueFrom(nullptr, before, Redraw::kLater);
}

// --- Input ---

// Without typing there is no editor.
void VTextDropDown::TakeFocus() { fTakesText ? VEditBox::TakeFocus() : VControl::TakeFocus(); }

bool VTextDropDown::HandleClick(VClic& click) {
  if (!IsUsable()) return true;
  const FrameRef self(this);
  if (fTakesText && click.GetX() < fWidth - kArrowWidth) {
    // Read before the base class handles the click, as that may bring the focus here.
    const bool hadFocus = HasFocus();
    VEditBox::HandleClick(click);
    int32_t start = 0, end = 0;
    if (self && GetEditor()) GetEditor()->GetSelection(start, end);
    // The first press chooses the whole value, as another one is typed or taken from the list.
    if (self && GetEditor() && !hadFocus && start == end && !click.IsSecondary())
      GetEditor()->SelectAll();
    return true;
  }
  if (!HasFocus()) RequestFocus();
  // RequestFocus can end with this control gone, so self is asked before the list opens.
  if (self) OpenList();
  return true;
}

// Only its text has a menu of its own; elsewhere it is that of the bar.
bool VTextDropDown::HandleContextClick(VClic& click) {
  return fTakesText && click.GetX() < fWidth - kArrowWidth && VEditBox::HandleContextClick(click);
}

KeyResult VTextDropDown::HandleKey(VKeySwitch& key) {
  const int16_t code = key.GetKey();
  const bool isForText = code == kSpaceKey || code == kHomeKey || code == kEndKey;
  // Space, Home and End belong to the text while typing is allowed; without an editor they open
  // the list.
  const bool opens = code == kUpKey || code == kDownKey || code == kPageUpKey ||
                     code == kPageDownKey || (isForText && !fTakesText);
  if (opens && !key.HasCommandKey() && IsUsable()) {
    OpenList();
    return kKeyUsed;
  }
  const char character = key.GetCharCode();
  // The cast keeps characters above 127 in: with a signed char, 0x8A would be -118 and fail the
  // test. The character goes along to the list as the first one typed.
  if (!fTakesText && static_cast<uint8_t>(character) > ' ' && !key.HasCommandKey() && IsUsable()) {
    OpenList(character);
    return kKeyUsed;
  }
  return VEditBox::HandleKey(key);
}

// --- Drawing ---

void VTextDropDown::Draw(VPainter& painter) {
  if (fTakesText) {
    DrawField(painter);
    painter.DrawLabelBox(kPopUpArrowElement, IsUsable() ? kElementNormal : kElementDisabled,
                         fWidth - kArrowWidth, 1, kArrowWidth - 1, fHeight - 2, nullptr, nullptr);
    DrawFocus(painter);
    return;
  }
  painter.DrawLabelBox(kPopUpElement, IsUsable() ? kElementNormal : kElementDisabled, 0, 0, fWidth,
                       fHeight, nullptr, nullptr);
  VText text;
  const VValue* value = GetCommand() ? GetCommand()->GetValue() : nullptr;
  // Row 0 is out of range, so with the list closed GetChoice fails and the command's value is
  // shown; while it is open, the row under way shows.
  if (!GetChoice(fShownRow, text) && value) value->GetString(text);
  painter.SetFontByIndex(kButtonFont);
  painter.SetTextColorIndex(IsUsable() ? kTextRole : kDisabledTextRole);
  const VRect place = TextRect();
  DrawTextInRect(painter, text, kAlignStart, kAlignCenter, &place);
  DrawFocus(painter);
}

}  // namespace zv
