/*
 * Replaces references in angle brackets with values of fields, titles of tables and fields, or
 * variables. SubstituteTextReferences finds each reference and has Substitution resolve it: the
 * database comes first if one is open, and a name that is no field there is tried as a variable.
 * The value then passes through the formatting functions by its type. Default values use another
 * sign, '#', which InsertDefaultValueStamp handles alone.
 */
#include "lang/tokens/text_references.h"

#include <optional>

#include "data/records/form_settings.h"
#include "data/records/record_request.h"
#include "data/structure/tables.h"
#include "data/structure/title_lists.h"
#include "lang/interp/process/variable_table.h"
#include "lang/tokens/vocabulary.h"
#include "platform/files/date_time.h"
#include "toolbox/core/int64.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

constexpr size_t kNone = std::string_view::npos;

struct ReferencePlace {
  size_t start, length;
};

// Brackets nest; one that is never closed is an ordinary character.
std::optional<ReferencePlace> FindReference(std::string_view text) {
  // In "<<>total>" the depth goes 1, 2, 1, 0, so the reference is the whole text and "<>total" is
  // left inside it. In "a < b <c>" the first bracket never gets back to 0, and the search goes on
  // to "<c>".
  for (size_t start = text.find('<'); start != kNone; start = text.find('<', start + 1)) {
    int depth = 0;
    for (size_t i = start; i < text.size(); ++i) {
      if (text[i] == '<') ++depth;
      if (text[i] == '>' && --depth == 0) return ReferencePlace{start, i - start + 1};
    }
  }
  return std::nullopt;
}

// The number that the text writes in full; 0: it is none between 1 and the highest one.
int16_t ExactNumber(std::string_view text, int16_t highest) {
  const int32_t number = text.size() > 5 ? 0 : PStringToLong(text);
  // Writing the number back and comparing turns away "07" and "7a", which would otherwise pass for
  // 7. Five digits are enough for an int16_t.
  return number >= 1 && number <= highest && std::to_string(number) == text
             ? static_cast<int16_t>(number)
             : int16_t{0};
}

// Names go before numbers: a field that is called "3" is found by that name, even if it isn't the
// third.
template <class NameAt>
int16_t FindByNameOrNumber(std::string_view text, int16_t count, NameAt nameAt) {
  for (int16_t i = 1; i <= count; ++i)
    if (!text.empty() && CompareKeyStrings(nameAt(i), text) == kTextsEqual) return i;
  return ExactNumber(text, count);
}

std::string NumberText(PStr<80> text, std::string_view format,
                       std::optional<double> value = std::nullopt) {
  if (!format.empty()) FormatWithPattern(text, format, value);
  return std::string(text.View());
}

std::string FormattedText(std::string_view value, std::string_view format) {
  if (format.empty()) return std::string(value);
  // Only formatted text is shortened; without a format the full length is kept.
  PStr<255> text(value.substr(0, kFormattedLength));
  ApplyTextFormat(text, format);
  return std::string(text.View());
}

std::string ValueAsText(const TypedValue& value, std::string_view format) {
  // Dates and times take the number of a format, numbers and texts a pattern. Types without a case
  // below, such as kZvBoolean and kZvBlob, give an empty text.
  const int32_t formatNumber = PStringToLong(format);
  PStr<80> text;
  switch (value.type) {
    case kZvAlpha:
    case kZvString:
    case kZvText: return FormattedText(ValueText(value), format);
    case kZvReal: FormatReal(value.real, text); return NumberText(text, format, value.real);
    case kZvInteger:
    case kZvLongint: NumToPString(ValueToLongint(value), text); return NumberText(text, format);
    case kZvInteger64: return NumberText(int64::ToText(value.integer64), format);
    case kZvDate: FormatDate(value.date, text, formatNumber); break;
    case kZvTime: FormatTime(value.time, text, formatNumber); break;
    default: break;
  }
  return std::string(text.View());
}

std::string VariableAsText(std::string_view name, std::string_view format) {
  const std::string_view prefix = SymbolText(kInterprocessSymbol);
  uint8_t scope = kProcessScope;
  for (const std::string_view start : {std::string_view("<>"), prefix}) {
    // Every name starts with an empty text, so an empty symbol would make all variables
    // interprocess ones. The break sees to it that just one prefix is removed.
    if (start.empty() || !name.starts_with(start)) continue;
    scope = kInterprocessScope;
    name.remove_prefix(start.size());
    break;
  }
  TypedValue value;
  GetVariableByName(scope, name.substr(0, 31), value);
  return ValueAsText(value, format);
}

class Substitution {
 public:
  Substitution(TableDefinition definition, RecordBuffer* record)
      : fDefinition(definition), fRecord(record) {}

  std::string Resolve(std::string_view reference) const {
    // "Total;###" is the name "Total" with the format "###". Only the first semicolon separates;
    // later ones belong to the format. Without one, min leaves the limit of the length.
    const size_t end = reference.find(';');
    std::string_view name = reference.substr(0, std::min(end, kLongestName));
    const std::string_view format = end == kNone ? std::string_view() : reference.substr(end + 1);
    if (name.empty()) return {};
    return gStructure.IsOpen() ? FromDatabase(name, format) : VariableAsText(name, format);
  }

 private:
  static constexpr size_t kLongestName = 80;

  std::string FromDatabase(std::string_view name, std::string_view format) const {
    const size_t question = name.find('?');
    // A question mark asks for the title instead of the value; it goes, along with what is in
    // front of it.
    if (question != kNone) name.remove_prefix(question + 1);
    // Kept before TakeTable shortens the name, so that a variable is searched by the whole text.
    const std::string_view variable = name;

    TableDefinition definition = fDefinition;
    RecordBuffer* record = fRecord;
    if (const std::optional<int16_t> table = TakeTable(name)) {
      // A table in brackets that doesn't exist ends the search; without brackets the caller's
      // table and record are used.
      if (*table == 0) return {};
      definition = GetTable(*table);
      // A table named in the reference is read from its current record, not from the caller's.
      record = GetCurrentRecordBuffer(definition);
    }
    const int16_t field = FindByNameOrNumber(
        name, definition.FieldCount(), [&](int16_t i) { return definition.Field(i).name.View(); });
    if (question != kNone) return TitleOf(definition, field);
    if (field == 0 || !record) return VariableAsText(variable, format);
    TypedValue value;
    GetRecordFieldValue(definition, record, field, value);
    // Text fields come out whole, even if a format was given.
    return value.type == kZvText ? std::string(ValueText(value)) : ValueAsText(value, format);
  }

  // "[Table]" in front of the name is taken away. 0: there is no such table.
  static std::optional<int16_t> TakeTable(std::string_view& name) {
    const std::string_view open = SymbolText(kOpenTableSymbol),
                           close = SymbolText(kCloseTableSymbol);
    const size_t end = name.find(close);
    // `name` stays as it is unless both symbols are there. "[Companies]Name" yields the table
    // "Companies" and leaves "Name".
    if (open.empty() || !name.starts_with(open) || end == kNone) return std::nullopt;
    const std::string_view table = name.substr(open.size(), end - open.size());
    name.remove_prefix(end + close.size());
    return FindByNameOrNumber(table, CountTables(), [](int16_t i) { return GetTableName(i); });
  }

  static std::string TitleOf(TableDefinition definition, int16_t field) {
    if (!definition) return {};
    return std::string(field != 0 ? GetFieldDisplayName(definition, field).View()
                                  : GetTableDisplayName(definition).View());
  }

  const TableDefinition fDefinition;
  // Belongs to the caller and may be null; fields can't be read then, and names are tried as
  // variables.
  RecordBuffer* const fRecord;
};

StampedText StampOf(char letter, TableDefinition definition) {
  DateTimeRec now;
  GetTime(&now);
  PStr<80> text;
  switch (UpperChar(static_cast<uint8_t>(letter))) {
    case 'D':
      FormatDate({now.day, now.month, now.year}, text, 4);
      return {std::string(text.View()), kZvDate};
    case 'H':
      // Seconds since midnight: 01:02:03 is 3600 + 120 + 3 = 3723.
      FormatTime(now.hour * 3600 + now.minute * 60 + now.second, text, 1);
      return {std::string(text.View()), kZvTime};
    case 'N': {
      const TableDefinition table = FindOwningTable(definition);
      const std::optional<int32_t> number =
          table ? NextSequenceNumber(table->number) : std::nullopt;
      // Without an owning table or a number the type is kZvUndefined, by which callers can tell
      // this from a stamp that worked.
      return number ? StampedText{std::to_string(*number)} : StampedText{{}, kZvUndefined};
    }
    default: return {};
  }
}

}  // namespace

std::string SubstituteTextReferences(std::string_view text, TableDefinition definition,
                                     RecordBuffer* record) {
  constexpr size_t kLongestReference = 255;
  const Substitution substitution(definition, record);
  std::string shown;
  // Continues behind each reference, so a value that itself holds brackets is inserted as it is
  // and not resolved again. In "Dear <Name>!" start is 5 and length 6; "Name" is resolved and "!"
  // remains.
  while (const std::optional<ReferencePlace> place = FindReference(text)) {
    const std::string_view reference = text.substr(place->start + 1, place->length - 2);
    shown += text.substr(0, place->start);
    shown += substitution.Resolve(reference.substr(0, kLongestReference));
    text.remove_prefix(place->start + place->length);
  }
  return shown += text;
}

void SubstituteInPString(PBuffer text, int32_t maxLength, TableDefinition definition,
                         RecordBuffer* record, ListReferences lists) {
  const PView before = text;
  const bool namesItem =
      lists == ListReferences::kResolved && before.size() > 1 && before[0] == ':';
  // A copy, made before `text` is overwritten, since `before` looks into that same buffer. A colon
  // with something after it refers to an item of a string list, whose text may hold references
  // too.
  const PStr<255> whole =
      namesItem ? gStructure.ResolveStringListReference(before) : PStr<255>(before);
  text.Assign(SubstituteTextReferences(whole.View(), definition, record));
  TruncatePString(text, maxLength);
}

// Needs no count of the depth: if a '>' follows a '<', the last '<' before the first such '>'
// forms a closed pair that FindReference would find.
bool HasTextReference(std::string_view text) {
  const size_t start = text.find('<');
  return start != kNone && text.find('>', start) != kNone;
}

StampedText InsertDefaultValueStamp(std::string_view text, TableDefinition definition) {
  const size_t sign = text.find('#');
  if (sign == kNone || sign + 1 == text.size()) return {std::string(text)};
  StampedText stamp = StampOf(text[sign + 1], definition);
  // With the number 42, "No. #N/7" becomes "No. 42/7". Only the first sign is replaced, and an
  // unknown letter disappears with it. The type stays that of the stamp, whatever text surrounds
  // it.
  stamp.text = std::string(text.substr(0, sign)) + stamp.text + std::string(text.substr(sign + 2));
  return stamp;
}

}  // namespace zv
