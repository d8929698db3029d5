// The place of a control, what it has in its window, and what it holds when a record comes.
#include <algorithm>

#include "data/records/auto_relations.h"
#include "data/records/current_record.h"
#include "forms/look/edges.h"
#include "forms/look/look_context.h"
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/entry_text.h"
#include "forms/model/runtime/form_context.h"
#include "lang/tokens/text_references.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/typed_values.h"
#include "toolbox/core/value_text.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

constexpr int16_t kMinimumSize = 10;  // of active objects

bool LooksLikeNumber(std::string_view text) {
  return text.find_first_not_of("0123456789+- .,") == text.npos;
}

// As forms keep dates.
bool IsDay(std::string_view text) {
  DateRecord date;
  int32_t seconds = 0;
  return ParseIsoDateTime(std::string(text) + "T00:00:00", date, seconds);
}

// In the words of designers, also where people write others.
bool MeansYes(std::string_view text) {
  constexpr std::string_view kWords[] = {"Yes", "True", "1"};
  return std::ranges::any_of(kWords, [&](PView word) { return AreTextsEqual(word, text); }) ||
         ReadTypedBoolean(text).value_or(false);
}

bool CanBeWrittenAsText(uint8_t type) {
  switch (type) {
    case kZvAlpha:
    case kZvText:
    case kZvString:
    case kZvReal:
    case kZvInteger:
    case kZvLongint:
    case kZvInteger64:
    case kZvDate:
    case kZvTime:
    case kZvBoolean: return true;
    default: return false;
  }
}

}  // namespace

// --- Place ---

int16_t VFormObject_Control::GetMinimumWidth() { return fActive ? kMinimumSize : int16_t{0}; }

int16_t VFormObject_Control::GetMinimumHeight() { return fActive ? kMinimumSize : int16_t{0}; }

int16_t VFormObject_Control::GetVerticalScrollBarWidth() {
  return fControl.entry && fControl.entry->verticalScrollBar ? GetScrollBarWidth() : int16_t{0};
}

int16_t VFormObject_Control::GetHorizontalScrollBarHeight() {
  return fControl.entry && fControl.entry->horizontalScrollBar ? GetScrollBarWidth() : int16_t{0};
}

Rect VFormObject_Control::WithBorder(const Rect& own, bool focusRing) const {
  constexpr int kRing = 5;
  Rect area = own;
  OutsetForBorder(area);
  if (focusRing || IsFocused()) {
    const Rect ring = InsetBy(own, -kRing);
    UnionRect(&area, &ring, &area);
  }
  return area;
}

Rect VFormObject_Control::GetDrawRect(bool focusRing) {
  Rect area = WithBorder(GetWindowRect(), focusRing);
  VIObj look(*this);
  look.focused = true;  // the room for the look's own ring
  look.AdoptBounds();
  UnionRect(&area, &look.bounds, &area);
  return area;
}

bool VFormObject_Control::HitTest(Point point) {
  constexpr int kGrip = 2;  // beside thin splitters
  Rect area = GetWindowRect();
  if (bool isVertical = false; IsSplitter(&isVertical))
    InsetRect(&area, isVertical ? -kGrip : 0, isVertical ? 0 : -kGrip);
  return PtInRect(point, &area);
}

// --- Window and records ---

void VFormObject_Control::AttachToWindow(int32_t) {
  ResetValue(false);
  if (!IsInIdleRow()) FollowPage();
}

void VFormObject_Control::FollowPage() {
  if (fActive && fActive->standardAction == kTabPageAction)
    ChooseElement(*this, GetContext().GetCurrentPage());
}

void VFormObject_Control::PrepareForRecord(bool isNew) {
  const TaskUser* process = GetContext().GetProcess();
  if (!process || !process->isWeb) ResetValue(!IsInDialog());
  PrepareChoices();
  if (isNew) ApplyDefaultValue();
}

void VFormObject_Control::ResetNumber(bool forRecord, bool mayBeBoolean) {
  const uint8_t type = GetValueType();
  const bool fits = type == kZvReal || type == kZvLongint || type == kZvInteger64 ||
                    (type == kZvBoolean && mayBeBoolean);
  if (forRecord || !fits) SetLongValue(0);
  if (forRecord) SetDisabled(false);
}

void VFormObject_Control::ApplyDefaultValue() {
  if (!fControl.entry || fControl.entry->defaultValue.IsEmpty()) return;
  const FieldInfo info = GetFieldInfo();
  // A related record that shows beside the new one keeps its fields.
  if (!fActive && !(info.definition.HasField(info.field) && info.buffer &&
                    info.buffer->changed.test(static_cast<size_t>(info.field))))
    return;
  StampedText stamped = InsertDefaultValueStamp(
      fControl.entry->defaultValue.View(), fActive ? GetContext().GetTable() : info.definition);
  // The server has refused the record's number, and the user knows. Rows aren't made then.
  if (stamped.type == kZvUndefined) {
    EntryHost* host = IsInRowBand(false) ? nullptr : GetEntryHost();
    if (host) host->EndEntry(false);
    return;
  }

  TypedValue shown;
  if (fActive) {
    GetValue(shown, nullptr, false);
  } else {
    MakeUndefined(shown);
  }
  if (IsChoiceArray(shown)) {
    if (const int32_t element = FindElement(*this, shown, stamped.text))
      ChooseElement(*this, element);
    return;
  }
  uint8_t type = fActive ? GetValueType() : GetValueTypeOfField(FieldTypeOf());
  if (type == kZvUndefined) {
    type = stamped.type;
    if (type == kZvText && LooksLikeNumber(stamped.text))
      type = IsDay(stamped.text) ? kZvDate : kZvReal;
  }
  if (!CanBeWrittenAsText(type)) return;
  const bool isWhole = type == kZvInteger || type == kZvLongint || type == kZvInteger64;
  const bool isYes = MeansYes(stamped.text);
  if ((isWhole || type == kZvReal) && stamped.type == kZvText)
    stamped.text = isYes ? "1" : StoredNumberForUser(stamped.text, isWhole).View();
  OwnedValue value;
  if (type != kZvAlpha && type != kZvString && type != kZvText) value.type = type;
  if (type == kZvBoolean)
    value.boolean = isYes;
  else if (!ConvertEntryToValue(stamped.text, value, nullptr, EntryMessages::kNone))
    return;
  SetValue(value, false);

  // The records that name the new one were selected while its field was still empty.
  const int16_t table = fActive ? int16_t{0} : int16_t{info.definition->number};
  if (table > 0 && IsOneToManyTarget(table, info.field))
    LoadRelatedRecords(table, {.oneToMany = true}, info.definition, info.buffer, info.field);
}

}  // namespace zv
