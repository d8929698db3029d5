/*
 * Turns the fields of label elements into texts and pictures. The constructor settles for each
 * field whether its value comes in a column, fetched for many records at once, or from the current
 * record. MoveTo then chooses the row and fetches a new block when the position lies outside the
 * last one, so it must succeed before GetText is called. When NeedsRecords is true, the caller
 * must have loaded the record, too. The functions for formatting and joining keep no state and
 * work without a selection.
 */
#include "labels/label_values.h"

#include <algorithm>

#include "data/records/form_settings.h"
#include "data/records/record_buffer.h"
#include "data/structure/chooser_names.h"
#include "data/structure/relation_paths.h"
#include "data/structure/tables.h"
#include "data/structure/title_lists.h"
#include "lang/interp/process/array_element.h"
#include "net/link/process_status.h"
#include "resources/forms/labels/labels.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/int64.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

constexpr char kLineEnd = '\r';

// 8-byte integers would come as reals.
bool ComesInColumns(int16_t type) {
  const auto fieldType = static_cast<uint8_t>(type);
  return fieldType == kTextField || (IsIndexableType(fieldType) && fieldType != kInteger64Field);
}

constexpr int32_t kLastDateFormat = 6, kLastTimeFormat = 5;

// A line has one format for all its values. The digit that says how its date looks would print in
// the place of the number.
std::string PatternText(PStr<255> number, PView format, double value) {
  // A single digit from 1 to 6 counts as a date format and leaves the number in its plain form;
  // "7" or "##0" is used as a pattern.
  const bool isOfDates =
      format.size() == 1 && format[0] >= '1' && format[0] <= '0' + kLastDateFormat;
  if (!format.empty() && !isOfDates) FormatWithPattern(number, format, value);
  return std::string(number.View());
}

// The number of a format; one that there isn't stands for the usual one.
int32_t FormatNumber(PView format, int32_t last, int32_t usual) {
  // "9" for a date is beyond 6 and gives the usual format, 4.
  const int32_t number = PStringToLong(format);
  return number < 1 || number > last ? usual : number;
}

// What he may not read shows as a text.
bool IsVisiblePicture(const LabelFieldRef& field) {
  // A picture that the user may not load fails here, so GetText keeps the field, and TextOf gives
  // its question mark.
  return TypeOfLabelField(field) == kPictureField &&
         MayAccessRecords(field.table, RecordAccess::kLoad);
}

}  // namespace

bool IsLabelField(const LabelFieldRef& field) {
  // The table is tested before its fields are asked for, since it may be gone as well.
  const TableDefinition table = GetTable(field.table);
  return table && table.HasField(field.field) && !table.Field(field.field).IsSubtable();
}

int16_t TypeOfLabelField(const LabelFieldRef& field) {
  // Tests nothing: the field must have passed IsLabelField.
  return GetTable(field.table).Field(field.field).type;
}

bool IsRelatedLabelField(const LabelFieldRef& field, int16_t table) {
  return field.table == table || !FindRelationPath(table, field.table).empty();
}

std::string NameLabelFields(const std::vector<LabelFieldRef>& fields) {
  std::string text;
  for (const LabelFieldRef& field : fields) {
    if (!text.empty()) text += field.startsLine ? kLineEnd : '+';
    const TableDefinition table = GetTable(field.table);
    // A field that is gone keeps its place in the text, with question marks for both names.
    const bool isThere = table && table.HasField(field.field);
    text += InTableMarks(isThere ? PView(GetTableDisplayName(table)) : PView("?")).View();
    text += isThere ? GetFieldDisplayName(table, field.field).View() : "?";
  }
  return text;
}

std::string FormatLabelValue(const TypedValue& value, PView format) {
  constexpr int32_t kUsualDateFormat = 4, kUsualTimeFormat = 1;
  PStr<255> text;
  switch (value.type) {
    case kZvAlpha:
    case kZvString:
    case kZvText: return std::string(ValueText(value));
    case kZvReal: FormatReal(value.real, text); return PatternText(text, format, value.real);
    case kZvInteger:
    case kZvLongint:
      NumToPString(ValueToLongint(value), text);
      return PatternText(text, format, ValueToReal(value));
    case kZvInteger64:
      // The plain text is made from the integer itself; only a pattern works with it as a real.
      return PatternText(int64::ToText(value.integer64), format, ValueToReal(value));
    case kZvDate:
      FormatDate(value.date, text, FormatNumber(format, kLastDateFormat, kUsualDateFormat));
      break;
    case kZvTime:
      FormatTime(value.time, text, FormatNumber(format, kLastTimeFormat, kUsualTimeFormat));
      break;
    case kZvBoolean: BooleanToText(value.boolean != 0, text); break;
    default: break;
  }
  return std::string(text.View());
}

// A line end is held back until something follows it. "Ann", an empty value that starts a line,
// then "12" in that same line give "Ann", one line end and "12". Nothing is put before the first
// text that isn't empty.
std::string JoinLabelValues(const std::vector<LabelFieldRef>& fields,
                            const std::vector<std::string>& texts) {
  const PStr<255> separator = GetIndexedString(kBetweenLabelValuesText);
  std::string joined;
  bool breaksLine = false;
  for (size_t i = 0; i < fields.size() && i < texts.size(); ++i) {
    if (i == 0) {
      joined = texts[i];
      continue;
    }
    const bool isNewLine = fields[i].startsLine || breaksLine;
    if (!texts[i].empty()) {
      if (!joined.empty()) joined += isNewLine ? std::string(1, kLineEnd) : separator.View();
      joined += texts[i];
      breaksLine = false;
    } else if (!joined.empty() && !fields[i].startsLine) {
      // An empty value inside a line still gets its separator: "A", "" and "B" in one line have
      // two separators between A and B.
      joined += isNewLine ? std::string(1, kLineEnd) : separator.View();
      breaksLine = false;
    } else {
      breaksLine = true;
    }
  }
  return joined;
}

// --- Values of records ---

// Columns follow all relations, records only those that are followed by themselves. Methods may
// have loaded others.
LabelValues::LabelValues(const Label& label, int16_t table) : fTable(table) {
  const bool runsMethods = !label.methodName.IsEmpty() || label.PrintsForm();
  fNeedsRecords = runsMethods;
  for (const LabelElement& element : label.elements) {
    if (element.kind != LabelKind::kFields) continue;
    for (const LabelFieldRef& field : element.fields) {
      const auto isSame = [&](const Column& known) {
        return known.table == field.table && known.field == field.field;
      };
      // A field used by several elements gets one source, so it is fetched once.
      if (!IsLabelField(field) || std::ranges::any_of(fSources, isSame)) continue;
      if (!MayAccessRecords(field.table, RecordAccess::kLoad)) continue;
      const bool isRelated = IsRelatedLabelField(field, table),
                 isPlain = ComesInColumns(TypeOfLabelField(field));
      // One related field that can't come in a column, such as a picture, is enough to make the
      // caller load records.
      fNeedsRecords |= isRelated && !isPlain;
      // 0 only marks a field that can come in a column; its real number follows below.
      fSources.push_back({field.table, field.field, isRelated && isPlain && !runsMethods ? 0 : -1});
    }
  }
  int32_t entries = 0;
  for (Column& source : fSources) {
    // A second pass, because fNeedsRecords is known only after all fields. If records are loaded
    // anyway, fields of the label's own table are read from them. With a name and a picture of
    // that table and a related text, only the text becomes a column, number 0.
    const bool isOfRecord = source.entry < 0 || (fNeedsRecords && source.table == table);
    source.entry = isOfRecord ? -1 : entries++;
  }
}

bool LabelValues::MoveTo(int32_t position, int32_t count) {
  // At the start fCount is 0, so the first call fetches.
  const bool isThere = position >= fFirst && position - fFirst < fCount;
  if (!isThere && !Fetch(position, count)) return false;
  // Rows of a block count from 1: position 103 in a block from 100 is row 4.
  fRow = position - fFirst + 1;
  return !fColumns || !fColumns->IsGone(fRow);
}

bool LabelValues::Fetch(int32_t first, int32_t count) {
  constexpr int32_t kRowsAtOnce = 4096;
  fFirst = first;
  fCount = std::min(kRowsAtOnce, count - first);
  const auto isAskedFor = [](const Column& source) { return source.entry >= 0; };
  // Without columns there is nothing to ask the server for, and the block only marks a range of
  // positions.
  if (fCount <= 0 || std::ranges::none_of(fSources, isAskedFor)) return fCount > 0;
  fColumns = std::make_unique<ACVCritArray>(fTable, ACVCritArray::kOnlyReads);
  // The entries must be added in the order in which the constructor numbered them, as TextOf finds
  // them by number.
  for (const Column& source : fSources)
    if (isAskedFor(source)) fColumns->AddValueEntry({}, source.table, source.field);
  fColumns->SelectionToArrays(first, first + fCount - 1);
  // An empty block makes the next MoveTo fetch again instead of reading columns that didn't come.
  if (DatabaseErrorValue() != 0) fCount = 0;
  return fCount > 0;
}

std::string LabelValues::TextOf(const LabelFieldRef& field, PView format) const {
  const auto source = std::ranges::find_if(fSources, [&](const Column& known) {
    return known.table == field.table && known.field == field.field;
  });
  if (!IsLabelField(field)) return {};
  // The field exists but got no source, because the user may not load records of its table.
  if (source == fSources.end()) return "?";  // as in reports
  const TableDefinition table = GetTable(field.table);
  TypedValue value;
  if (source->entry < 0) {
    GetRecordFieldValue(table, GetCurrentRecordBuffer(table), field.field, value);
    return FormatLabelValue(value, format);
  }
  const TypedValue* column = fColumns->GetEntryValue(source->entry);
  if (!column) return {};
  GetArrayElementValue(*column, fRow, kNoElement, value);
  std::string text;
  // In a column a time comes as a number, so the type of the field decides. It is made a time
  // again, or it would print as a bare number.
  if (table.Field(field.field).type == kTimeField) {
    TypedValue time{};
    time.type = kZvTime;
    time.time = ValueToLongint(value);
    text = FormatLabelValue(time, format);
  } else {
    text = FormatLabelValue(value, format);
  }
  // Only now, when the text has been made from the value.
  ReleaseElementValue(value);
  return text;
}

// The first field decides: if it is gone, the element has no text at all. Later ones that are gone
// just drop out, and so do pictures.
std::string LabelValues::GetText(const LabelElement& element) const {
  if (element.fields.empty() || !IsLabelField(element.fields.front())) return {};
  std::vector<LabelFieldRef> fields;
  std::vector<std::string> texts;
  for (const LabelFieldRef& field : element.fields) {
    if (!IsLabelField(field) || IsVisiblePicture(field)) continue;
    // Both lists grow together, since JoinLabelValues matches them by index.
    fields.push_back(field);
    texts.push_back(TextOf(field, element.format));
  }
  return JoinLabelValues(fields, texts);
}

bool LabelValues::ShowsPicture(const LabelElement& element) {
  if (element.fields.empty() || !IsLabelField(element.fields.front())) return false;
  return IsVisiblePicture(element.fields.front());
}

LabelPicture LabelValues::GetPicture(const LabelElement& element) const {
  if (!ShowsPicture(element)) return nullptr;
  const LabelFieldRef& field = element.fields.front();
  const TableDefinition table = GetTable(field.table);
  TypedValue value;
  // Pictures are never put in columns, so this reads the record that is loaded now, not the row of
  // MoveTo.
  GetRecordFieldValue(table, GetCurrentRecordBuffer(table), field.field, value);
  if (value.type != kZvPicture || !value.bytes.data || value.bytes.size <= 0) return nullptr;
  // The result has a handle of its own, which HandleDisposer frees.
  return LabelPicture(NewHandleOf(*value.bytes.data, static_cast<size_t>(value.bytes.size)),
                      HandleDisposer());
}

}  // namespace zv
