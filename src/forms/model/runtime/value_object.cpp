/*
 * Shows and edits fields and variables: Active() leads to the variable's settings, and where it is
 * null the record's field decides. Text is edited in a text frame; pictures and Boolean fields
 * have none and are changed as a whole. Mouse, keys and edit commands ask first whether a frame
 * exists, then whether the value may be changed. Changes of whole values meet in
 * ReplaceWholeValue, which keeps the earlier value for undo until the focus leaves. Drawing uses
 * the frame in the window and plain drawing elsewhere.
 */
#include "forms/model/runtime/value_object.h"

#include <algorithm>
#include <utility>

#include "data/records/formula_records.h"
#include "data/records/related_records.h"
#include "data/records/table_state.h"
#include "data/structure/structure_prefs.h"
#include "data/structure/tables.h"
#include "forms/look/look_context.h"
#include "forms/model/records/text_metrics.h"
#include "forms/model/runtime/boolean_field.h"
#include "forms/model/runtime/cut_number.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/picture_drag.h"
#include "forms/model/runtime/picture_value.h"
#include "forms/model/runtime/stored_drawing.h"
#include "forms/model/runtime/wheel_lines.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "toolbox/core/keys.h"
#include "toolbox/graphics/quickdraw/hilite.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/system/files/clipboard.h"

namespace zv {
namespace {

// Collects the fields that many-to-one relations lead to from the one table, and looks for one
// that belongs to the other.
bool IsRelatedTo(TableDefinition table, TableDefinition from) {
  FormulaNeeds related;
  FormulaRecords::AddRelated(from->number, {.manyToOne = true}, related);
  return std::ranges::count(related.fields, table->number, &TableField::table) > 0;
}

// The new record of the form, or of the row, doesn't lead to it yet. It is still there from the one
// before, and others relate to it.
bool IsLeftOver(const TableState& related, TableDefinition form) {
  const TableState* state = form ? StateOfTable(form->number) : nullptr;
  // A related record that was changed and has a field that led to it counts as work in progress,
  // not as left over.
  const bool isInHand = related.isModified && related.ledFrom != 0;  // maybe its key is typed now
  return state && state->record == kNewRecord && related.record >= 0 && !isInHand &&
         IsRelatedTo(GetTable(related.table), form) &&
         !IsReachedFromForms(form->number, related.table);
}

bool IsRecordLocked(EntryHost& host, TableDefinition table, TableDefinition shownWith) {
  const TableState* state = StateOfTable(table->number);
  if (state && state->isReadOnly && state->withoutLock) return true;  // nobody would store it
  const StructurePrefs* prefs = GetStructurePrefs();
  // The preference lifts the lock of the form's own record, but not the read-only state that was
  // tested before it.
  if (host.IsLocked() && !(prefs && prefs->entersLockedRecords)) return true;
  const TableDefinition own = host.Context().GetTable();
  if (table == own || !state) return false;
  // The form couldn't be saved any more. Rows of its lists have rules of their own.
  const bool isNew = state->record == kNewRecord;
  // A new related record needs the right to create, an existing one the right to modify. Lacking
  // it locks the fields if the form's table relates to that table.
  const bool mayStore =
      MayAccessRecords(table->number, isNew ? RecordAccess::kCreate : RecordAccess::kModify);
  return state->lockedByOther || (!mayStore && IsRelatedTo(table, own)) ||
         IsLeftOver(*state, shownWith);
}

}  // namespace

// --- Who may change it ---

bool VFormObject_Value::IsEnterable(const VFormObjectRef*) {
  return !IsShownOnly() && VFormObject_TextEntry::IsEnterable();
}

void VFormObject_Value::SetEnterable(bool enterable, const VFormObjectRef* part) {
  // IsEnterable asks the display type as well as the base class, so both must change. Otherwise a
  // variable that is shown only would stay so after it was made enterable.
  if (Active()) Active()->displayType = enterable ? kEntryDisplay : kShownTextDisplay;
  VFormObject_TextEntry::SetEnterable(enterable, part);
}

bool VFormObject_Value::IsFieldEnterable() {
  EntryHost* host = GetEntryHost();
  const FieldInfo info = GetFieldInfo();
  if (!host || !info.definition.HasField(info.field)) return false;
  const FieldRecord& field = info.definition.Field(info.field);
  // A query has no record to protect, so locks and the field's attributes don't count here. Fields
  // of the form's own table take part, except pictures, subtables and BLOBs.
  if (host->IsQueryByForm())
    return info.definition == host->Context().GetTable() && field.type != kPictureField &&
           field.type != kSubtableField && field.type != kBlobField;
  // Without a record nobody would keep what is typed.
  if (!info.buffer || !host->MayModify() || !(field.attributes & kFieldEnterable) ||
      IsRecordLocked(*host, info.definition, GetContext().GetTable()))
    return false;
  // Some fields can only be filled in while the record is new.
  const bool mayChange = field.attributes & kFieldModifiable ||
                         info.definition != host->Context().GetTable() || info.buffer->isNew;
  return mayChange && IsEnterable();
}

bool VFormObject_Value::MayChangeValue() {
  return Active() ? VFormObject_TextEntry::MayChangeValue() : IsFieldEnterable();
}

bool VFormObject_Value::IsEnterableKind() {
  return !Active() || IsShownOnly() || VFormObject_TextEntry::IsEnterableKind();
}

bool VFormObject_Value::IsEnterableInOtherRow(int32_t) {
  if (Active()) return !IsShownOnly();
  if (!IsEnterable()) return false;
  // Both attributes are needed: the exception that IsFieldEnterable makes for new records depends
  // on the current record's buffer, which says nothing about another row.
  constexpr uint8_t kNeeded = kFieldEnterable | kFieldModifiable;
  const FieldInfo info = GetFieldInfo();
  return !info.definition.HasField(info.field) ||
         (info.definition.Field(info.field).attributes & kNeeded) == kNeeded;
}

bool VFormObject_Value::AcceptsFocus(FocusReason reason) {
  if (Active()) return VFormObject_TextEntry::AcceptsFocus(reason);
  EntryHost* host = GetEntryHost();
  return host && host->MayModify() && IsFieldEnterable() && AcceptsFocusInOtherRow(reason, kNoRow);
}

VFormObject_Control::Focus VFormObject_Value::TakesFocus() {
  // Variables take the focus unless they are shown only. Fields go by their type instead, and a
  // Boolean field waits until it is asked for.
  if (Active()) return IsShownOnly() ? Focus::kNever : Focus::kAlways;
  switch (FieldTypeOf()) {
    case kSubtableField:
    case kBlobField: return Focus::kNever;
    case kBooleanField: return Focus::kIfAsked;
    default: return Focus::kAlways;
  }
}

// --- Place ---

// They stand outside the object.
Rect VFormObject_Value::WithScrollBars(Rect area) {
  // The sums are ints, while the coordinates of a Rect have 16 bits. Clamping keeps an object near
  // the limit from wrapping round to the other side.
  area.right = ClampToWord(area.right + GetVerticalScrollBarWidth());
  area.bottom = ClampToWord(area.bottom + GetHorizontalScrollBarHeight());
  return area;
}

Rect VFormObject_Value::GetDrawRect(bool focusRing) {
  return WithBorder(WithScrollBars(GetWindowRect()), focusRing);
}

bool VFormObject_Value::HitTest(Point point) {
  return VFormObject_TextEntry::HitTest(point) || HitsScrollBar(point);
}

bool VFormObject_Value::HitsScrollBar(Point point) {
  if (!TextFrame()) return false;
  // The bars lie in the frame's area but outside the object's own, so a point must miss the one
  // and hit the other. Margins of the text thus don't count as bars.
  const Rect own = GetWindowRect(), withBars = TextFrameRect();
  return !PtInRect(point, &own) && PtInRect(point, &withBars);
}

// A single line that has room to spare keeps off the border.
Rect VFormObject_Value::TextAreaIn(Rect area) {
  constexpr int kWidestMargin = 3;
  if (GetBorderStyle() == 0 || HasSeveralLines(area)) return area;
  // With a line height of 20 and an area 28 high, the margin is 4: the text moves in by 4 above
  // and below, but by 3 at the sides. An area lower than its line gets 0 instead of a negative
  // margin, which would enlarge it.
  const int margin = std::max((area.bottom - area.top - LineHeight(Settings().text)) / 2, 0);
  InsetRect(&area, ClampToWord(std::min(margin, kWidestMargin)), ClampToWord(margin));
  return area;
}

// Areas that are too low for one and a half lines have one line, which doesn't wrap.
bool VFormObject_Value::HasSeveralLines(const Rect& area) {
  return GetVerticalScrollBarWidth() > 0 || GetHorizontalScrollBarHeight() > 0 ||
         area.bottom - area.top >= LineHeight(Settings().text) * 3 / 2;
}

// Which is drawn in several lines: an area with scroll bars may be too low for that.
bool VFormObject_Value::DividesIntoLines(const Rect& area) {
  // Exactly one and a half lines isn't enough here, though it is for HasSeveralLines: with a line
  // height of 12 and an area 18 high, 36 > 36 fails while 18 >= 18 holds.
  return 2 * (area.bottom - area.top) > 3 * LineHeight(Settings().text);
}

// --- The text frame ---

bool VFormObject_Value::UsesTextFrame() {
  // A Boolean variable is edited as text, but a Boolean field has no frame and is drawn and
  // clicked by its own rules.
  if (Active()) return GetValueType() != kZvPicture;
  const uint8_t type = FieldTypeOf();
  return type != kPictureField && type != kBooleanField && type != kSubtableField;
}

Rect VFormObject_Value::TextFrameRect() { return WithScrollBars(TextAreaIn(GetWindowRect())); }

uint32_t VFormObject_Value::TextFrameOptions() {
  const uint32_t options = VFormObject_TextEntry::TextFrameOptions();
  return Settings().wrapsOnBackground ? options | kTextTransparent : options;
}

int16_t VFormObject_Value::GetFrameText(bool forEntry, VString& text) {
  int16_t alignment = GetJustification();
  // The editor gets the plain value, without its display format. For display the format may change
  // the alignment too, and a value that is kept from the user leaves the text as it came.
  if (forEntry) {
    GetValueText(text);
  } else if (!IsKeptFromUser()) {
    FormatValueText(text, &alignment);
  }
  return alignment;
}

bool VFormObject_Value::HasChoiceList() {
  const FieldInfo info = GetFieldInfo();
  return (Settings().entry && Settings().entry->choiceList != DisplayAttributes::kNoList) ||
         (info.definition.HasField(info.field) &&
          info.definition.Field(info.field).attributes & kFieldHasChoiceList);
}

void VFormObject_Value::ShowChoiceListOnEntry() {
  // Holding the option key lets the user enter the object without the list.
  if (!TextFrame() || !IsFocused() || IsOptionKeyDown()) return;
  if (HasChoiceList()) GetEntryHost()->ChooseFromList(*this);
}

// --- Drawing ---

void VFormObject_Value::AddToOpaqueRegion(RgnHandle covered, RgnHandle own) {
  AddOrTakeAway(covered, own, !Settings().wrapsOnBackground);
}

// What others may read alone is empty here: 0 would pass for its value. A new record is the user's.
bool VFormObject_Value::IsKeptFromUser() {
  const TableDefinition table =
      Active() ? TableDefinition() : FindOwningTable(GetFieldInfo().definition);
  // Tables are compared by their owners, so a subtable of the form's table counts as the form's
  // own and isn't hidden.
  if (!table || table == FindOwningTable(GetContext().GetTable())) return false;
  const TableState* state = StateOfTable(table->number);
  return !MayAccessRecords(table->number, RecordAccess::kLoad) &&
         !(state && state->record == kNewRecord);
}

void VFormObject_Value::DrawValue(VPainter* painter, bool withValue) {
  // The frame serves the current row in the window. Other rows, paper and numbers that would be
  // cut are drawn without it; only that path needs the access test here, since GetFrameText makes
  // it for the frame.
  if (!TextFrame() || IsInOtherRow() || IsDrawingOnPaper() || (withValue && CutsNumber())) {
    DrawWithoutFrame(withValue && !IsKeptFromUser());
  } else {
    EraseAroundTextFrame();
    DrawTextFrame(painter);
  }
  // Marking inverts what is already drawn, so it must come last.
  if (Active() && Active()->isMarked) InvertRectHilite(GetWindowRect());
}

void VFormObject_Value::DrawWithoutFrame(bool withValue) {
  Rect area = GetWindowRect();
  FitRectToOneLine(area, Settings().text);
  SetDrawingColours(true);
  TypedValue value;
  // A value that is withheld isn't even fetched. The area is still erased below unless the object
  // is transparent, so nothing of an earlier value remains.
  const bool hasValue = withValue && GetValue(value);
  if (hasValue && value.type == kZvPicture)
    return DrawPictureValue(value, area, GetFormatText(), ShowsFocus());

  if (!Settings().wrapsOnBackground) EraseRect(&area);
  if (!hasValue) return;
  if (FieldTypeOf() == kBooleanField) {
    ClipSaver clip;
    clip.ClipTo(area);
    return DrawByLook();
  }
  VText text;
  int16_t alignment = kJustOfSystem;
  if (!FormatValueText(text, &alignment)) return;
  Rect place = TextAreaIn(area);
  if (MisleadsWhenCut(value, text)) {
    // The place now ends where the paper does, and the old right edge tells whether that shortened
    // it. If it ended at 500 and the paper allows 480, the number is on the edge and is treated as
    // cut even in an area of several lines.
    const int16_t end = std::exchange(place.right, EndOnPaper(place));
    const bool isOnEdge = place.right < end;
    // Of a whole column marks alone would show.
    if (isOnEdge && place.right - place.left <= LineHeight(Settings().text)) return;
    // It isn't divided into lines for the paper's sake.
    if (isOnEdge || !DividesIntoLines(place)) HideCutNumber(text, place);
  }
  DrawValueText(text, place, alignment);
}

// The editor keeps it whole, for who types or copies there.
bool VFormObject_Value::CutsNumber() {
  EntryHost* host = GetEntryHost();
  const Rect place = TextAreaIn(GetWindowRect());
  TypedValue value;
  VText text;
  // The order matters: GetValue fills the value that the later tests read, and FormatValueText the
  // text. An object with focus or in a query keeps its editor, whatever the width.
  if (IsFocused() || (host && host->IsQueryByForm()) || DividesIntoLines(place) ||
      !GetValue(value) || !FormatValueText(text) || !MisleadsWhenCut(value, text))
    return false;
  // The editor cuts these at both ends.
  const bool isCentred = Settings().wrapsOnBackground && GetJustification() == kJustCentre;
  // The text is reduced to what counts before it is measured, so that a number isn't called cut
  // for the sake of digits that could be left out. Centred text on a transparent object is
  // measured whole.
  if (!isCentred) KeepWhatCounts(text, value.type == kZvReal && GetFormatText().View().empty());
  const int32_t behind = HasSeveralLines(place) ? 0 : kBehindText;  // else it begins another line
  return WidthInOneLine(text, place) - behind > place.right - place.left;
}

void VFormObject_Value::EraseAroundTextFrame() {
  const Rect area = GetWindowRect();
  // The frame paints its own area. Just the margin around it is left to erase, and there is none
  // when the text fills the object.
  if (Settings().wrapsOnBackground || TextAreaIn(area) == area) return;
  RGBColor fore{}, back{};
  VIObj(*this).GetColours(fore, back);
  const StPortColors colours(fore, back);
  EraseRect(&area);
}

void VFormObject_Value::DescribeBorder(VIObj& border) {
  if (border.style == kStyleBooleanField) {
    border.kind = kKindCheckBox;
  } else if (!Active() && !IsEnterable()) {
    border.kind = kKindText;
  }
  border.bounds = WithScrollBars(border.bounds);
  // This can disable a border but not enable one: an object that was disabled before stays so even
  // if it could be entered.
  border.enabled = border.enterable = border.enabled && IsEnterable();
}

// --- Mouse and keys ---

void VFormObject_Value::Click(VClic& click) {
  // Handling the click may remove this object, so the guard is asked before its members are used
  // again.
  const ObjectGuard guard(this);
  VFormObject_TextEntry::Click(click);
  if (guard && MayChangeValue()) ShowChoiceListOnEntry();
}

bool VFormObject_Value::Track(VClic& click) {
  if (!Active()) return TrackField(click);
  // Text that is shown only doesn't react to clicks, but its scroll bars do. Other clicks there go
  // on to dragging.
  const bool isInText = !IsShownOnly() || HitsScrollBar(PointOf(click));
  if (TextFrame() && isInText) {
    TextFrame()->Click(click);
    return false;
  }
  const ObjectGuard guard(this);
  DragIfAllowed(click);
  // The guard is asked between the steps because a drag can end with this object gone. The event
  // follows only if the drag changed the picture.
  if (guard && MayChangeValue() && TrackPictureDrag(*this, click) && guard)
    CallObjectMethod(kEventDataChange, Preparation::kResetModifiedFlags);
  return guard && IsShownOnly();
}

// A field's events come with its changes.
bool VFormObject_Value::TrackField(VClic& click) {
  const bool isEnterable = IsFieldEnterable();
  if (TextFrame()) {
    // Scroll bars work in fields that can't be entered too, so that long texts can be read.
    if (isEnterable || HitsScrollBar(PointOf(click))) TextFrame()->Click(click);
  } else if (isEnterable && FieldTypeOf() == kBooleanField) {
    ClickBooleanField(*this, PointOf(click),
                      click.IsDoubleClick() ? kEventDoubleClick : kEventClick);
  } else if (isEnterable) {
    const ObjectGuard guard(this);
    DragIfAllowed(click);
    if (guard && TrackPictureDrag(*this, click) && guard)
      CallObjectMethod(kEventDataChange, Preparation::kResetModifiedFlags);
  }
  return false;
}

void VFormObject_Value::MouseWheel(const EventRecord& event) {
  if (TextFrame() && GetVerticalScrollBarWidth() > 0) TextFrame()->ScrollLines(-WheelLines(event));
}

void VFormObject_Value::KeyDown(const EventRecord& event) {
  ScrollIntoView();
  const char key = KeyOf(event);
  if (TextFrame()) return TextKeyDown(event);
  if (FieldTypeOf() == kBooleanField) {
    // Repeats of a held key are ignored; one press gives one change.
    if (IsFieldEnterable() && event.what != kAutoKey) TypeInBooleanField(*this, key);
  } else if (key == kBackspaceCharacter || key == kForwardDeleteCharacter) {
    Clear();
  }
}

// --- Values that are changed as a whole ---

EditStatus VFormObject_Value::GetEditStatus() {
  if (GetEditFrame()) return VFormObject_TextEntry::GetEditStatus();
  const bool isPicture = GetValueType() == kZvPicture, mayChange = MayChangeValue();
  // Undo and redo exclude each other, since one change is kept and it is either done or taken
  // back.
  return {.undo = mayChange && fChange == Change::kDone,
          .redo = mayChange && fChange == Change::kTakenBack,
          .cut = isPicture && mayChange,
          .copy = isPicture,
          .paste = isPicture && mayChange && MayPaste({"PICT"_4}),
          .clear = mayChange,
          .selectAll = true};
}

void VFormObject_Value::ReplaceWholeValue(const TypedValue& value) {
  const ObjectGuard guard(this);
  TypedValue before;
  // The old value must be copied before SetValue overwrites it. If there was none, an empty value
  // stands for it, so an undo can still be carried out.
  fOtherValue = GetValue(before) ? OwnedValue::CopyOf(before) : OwnedValue();
  fChange = Change::kDone;
  SetValue(value, false);
  SetModified(true);
  InvalidateVisible(false);
  CallObjectMethod(kEventDataChange, Preparation::kResetModifiedFlags);
  if (guard) CallObjectMethod(kEventTextChange);
}

void VFormObject_Value::ExchangeWholeValue() {
  // ReplaceWholeValue sets the state to done, so the next state is worked out first. After picture
  // A became B, undo shows A and keeps B; redo shows B and keeps A.
  const Change next = fChange == Change::kDone ? Change::kTakenBack : Change::kDone;
  const ObjectGuard guard(this);
  // The value is moved out because ReplaceWholeValue overwrites fOtherValue while it still reads
  // its argument.
  const OwnedValue other = std::move(fOtherValue);
  ReplaceWholeValue(other);
  // If an event's method made the focus leave, LoseFocus has ended the undo, which mustn't come
  // back to life.
  if (guard && fChange != Change::kNone) fChange = next;
}

void VFormObject_Value::Undo() {
  if (GetEditFrame()) return VFormObject_TextEntry::Undo();
  if (GetEditStatus().undo) ExchangeWholeValue();
}

void VFormObject_Value::Redo() {
  if (GetEditFrame()) return VFormObject_TextEntry::Redo();
  if (GetEditStatus().redo) ExchangeWholeValue();
}

bool VFormObject_Value::LoseFocus(bool validated) {
  // A change that was taken back isn't reported, nor one that wasn't validated.
  if (fChange == Change::kDone && validated)
    TellOfEntry({.text = {}, .whole = std::move(fOtherValue)});
  fChange = Change::kNone;
  fOtherValue = OwnedValue();
  return VFormObject_TextEntry::LoseFocus(validated);
}

void VFormObject_Value::ExchangeEntered(EnteredValue& other) {
  if (GetEditFrame()) return VFormObject_TextEntry::ExchangeEntered(other);
  const ObjectGuard guard(this);
  const OwnedValue value = std::move(other.whole);
  ReplaceWholeValue(value);
  if (!guard) return;
  // The replaced value goes back to the caller, so a second exchange restores it. The state
  // returns to none, else LoseFocus would report this exchange as a new entry.
  other.whole = std::move(fOtherValue);
  fChange = Change::kNone;
}

void VFormObject_Value::Cut() {
  if (GetEditFrame()) return VFormObject_TextEntry::Cut();
  Copy();
  Clear();
}

void VFormObject_Value::Copy() {
  if (GetEditFrame()) return VFormObject_TextEntry::Copy();
  TypedValue value;
  if (GetValue(value) && value.type == kZvPicture) CopyPictureToClipboard(value);
}

void VFormObject_Value::Paste() {
  if (GetEditFrame()) return VFormObject_TextEntry::Paste();
  if (!GetEditStatus().paste) return;
  // The question about compression comes before the change, and the object may be gone when it is
  // answered. A clipboard that yields no picture data leaves the old value alone.
  const ObjectGuard guard(this);
  std::optional<ImageCompression> compression;
  if (IsOptionKeyDown()) compression = AskImageCompression();
  const OwnedValue picture = PastePictureFromClipboard(compression);
  if (guard && picture.bytes.data) ReplaceWholeValue(picture);
}

void VFormObject_Value::Clear() {
  if (GetEditFrame()) return VFormObject_TextEntry::Clear();
  const uint8_t type = GetValueType();
  if (!MayChangeValue() || (type != kZvPicture && type != kZvBoolean)) return;
  // The empty value keeps the type, so a picture stays a picture and a Boolean a Boolean.
  TypedValue empty{};
  empty.type = type;
  ReplaceWholeValue(empty);
}

}  // namespace zv
