/*
 * Finds records through the index of a field, makes and drops indexes, and tells the server which
 * log file to use. The two searches first resolve their field with ArgIndexedField, which reports
 * a field without an index, and then check that the given value or array suits the type of the
 * field. SetIndex and SelectLogFile pass the work to the server; when an index is dropped, the
 * client's own definition is changed only after the server has agreed.
 */
#include "lang/commands/index_commands.h"

#include <algorithm>
#include <optional>
#include <tuple>

#include "data/records/current_record.h"
#include "data/records/field_conversion.h"
#include "data/records/field_index.h"
#include "data/records/record_errors.h"
#include "data/records/relations.h"
#include "data/structure/tables.h"
#include "lang/commands/table_args.h"
#include "lang/interp/process/array_element.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/interp/values/field_value.h"
#include "lang/values/value_ops.h"
#include "net/link/keep_alive.h"
#include "net/link/request_link.h"
#include "resources/lang/index_commands.h"

namespace zv {
namespace {

constexpr int16_t kWrongValueError = 18, kNotIndexedError = 19;

// The field and its index. None: it has no usable one, which has been reported.
struct IndexedField {
  // The place is kept even when the index is not usable, so test the whole and not the place.
  FieldPlace place;
  int16_t index = 0;
  explicit operator bool() const { return index > 0; }
};
// Callers need not report anything themselves: when the result tests false, the error has already
// been raised.
IndexedField ArgIndexedField(const CommandParams& params) {
  const FieldPlace place = ResolveFieldToken(params.args[0].field, StatementTable(params));
  const int16_t index = place ? GetFieldIndexRef(place.definition, place.field) : int16_t{0};
  if (index <= 0) RaiseError(params, kNotIndexedError);
  return {place, index};
}

void FindKey(CommandParams& params) {
  // Set first, so that the early returns below answer "no record" without further care.
  SetResultNumber(params, kNoRecord);
  const IndexedField field = ArgIndexedField(params);
  if (!field) return;
  const uint8_t type = field.place.definition.Field(field.place.field).type;
  const OwnedValue wanted = GetArgumentValue(params, 2);
  TypedValue key{};
  key.type = GetValueTypeOfField(type);
  // An alpha field takes text and nothing else: a number is refused here and not turned into text.
  // For the other types ConvertValue decides.
  if (type == kAlphaField) {
    if (wanted.type != kZvText && wanted.type != kZvString && wanted.type != kZvAlpha)
      return RaiseError(params, kWrongValueError);
    PBuffer(key.alpha).Assign(ValueText(wanted));
  } else if (!ConvertValue(wanted, key, BooleanNumbers::kConverted)) {
    return RaiseError(params, kWrongValueError);
  } else if (type != kBooleanField && IsPureNumber(wanted.type) && !ValueForField(wanted, type)) {
    return;  // the field has no room for it, so no record has it
  }
  // Whatever is not 0 counts as true, so a 5 is looked up as 1.
  if (type == kBooleanField) key.boolean = key.boolean != 0;
  const int16_t table = FindOwningTable(field.place.definition)->number;
  const std::optional<int32_t> record = FindRecordByKey(key, field.index, table, Wildcards::kAsSet);
  // No value means that the search itself failed, which is not the same as finding nothing. That
  // is why the answer set at the start is cleared again.
  if (!record) {
    ClearValue(params.result);  // for "there is none" methods create a record
    return FailRecord(kSelectionNotMade, GetLastRequestError(), table);
  }
  // With wildcards the text asked for can differ from that of the record, so the method gets the
  // key's text back in its second argument.
  if (*record >= 0 && type == kAlphaField) {  // as it is stored
    OwnedValue stored;
    SetValueFromText(PView(key.alpha), stored);
    SetArgumentValue(params, 2, std::move(stored));
  }
  SetResultNumber(params, *record);
}

// The types must correspond, as nothing is converted: an integer field refuses a longint array.
// Times are matched by longint arrays, and alpha fields by text or string arrays.
bool FitsArray(uint8_t field, uint8_t array) {
  switch (field) {
    case kRealField: return array == kZvRealArray;
    case kIntegerField: return array == kZvIntegerArray;
    case kLongintField:
    case kTimeField: return array == kZvLongintArray;
    case kDateField: return array == kZvDateArray;
    case kAlphaField: return array == kZvTextArray || array == kZvStringArray;
    case kBooleanField: return array == kZvBooleanArray;
    case kInteger64Field: return array == kZvInteger64Array;
    default: return false;
  }
}

// Each way out before the query ends in FindNone, which is also registered as the refusal of this
// command, so a bad argument and a refused call end alike.
void QueryByArray(CommandParams& params) {
  const IndexedField field = ArgIndexedField(params);
  if (!field) return FindNone(params);
  OwnedValue values = GetArgumentValue(params, 2);
  if (!FitsArray(field.place.definition.Field(field.place.field).type, values.type)) {
    RaiseError(params, kElementTypeError);
    return FindNone(params);
  }
  const ZvFieldReference reference = MakeFieldReference(field.place.definition, field.place.field);
  SetOK(QueryWithArray(reference, values));
}

// Making and dropping. With a star the server does it while others work; without, their numbers are
// told apart by that. The client's copy of the structure follows what the server did.

int16_t AtOnce(int16_t number) { return static_cast<int16_t>(-number - 10); }

void SetIndex(CommandParams& params) {
  PollServer();  // the number of an index comes with the definition
  const FieldPlace place = ResolveFieldToken(params.args[0].field, StatementTable(params));
  if (!place || !IsIndexableType(place.definition.Field(place.field).type)) return;
  const bool isIndexed = place.definition.Field(place.field).IsIndexed();
  // Asking for the state that the field already has does nothing, and sends nothing to the server.
  if (ArgBoolean(params, 2) == isIndexed) return;
  // The third argument can be the filling or the star, so the star is looked for in the fourth
  // place too.
  const bool hasStar = HasStar(params, 3) || HasStar(params, 4);
  if (!isIndexed) {
    // Stays without a value unless a number was given, which differs from a filling of 0. Numbers
    // are brought into 0 to 100, so 150 becomes 100.
    std::optional<int16_t> filling;
    if (HasArg(params, 3) && !HasStar(params, 3))
      filling = static_cast<int16_t>(std::clamp(ArgLongint(params, 3), 0, 100));
    // Without a star, field 5 goes out as -15. From 0 upwards AtOnce gives -10 or less, so its
    // numbers can't be mistaken for plain ones.
    std::ignore =
        CreateFieldIndex(place.definition, hasStar ? place.field : AtOnce(place.field), 0, filling);
    return;
  }
  const int16_t index = place.definition.Field(place.field).index;
  // Number 0 names no index, so there is nothing to drop even though the field is marked as
  // indexed.
  if (index == 0) return;
  // On a refusal the field keeps its mark, in step with the server, which still has the index.
  if (const int16_t error = DropIndex(hasStar ? index : AtOnce(index))) return ReportRefusal(error);
  uint8_t& attributes = place.definition.Field(place.field).attributes;
  attributes = static_cast<uint8_t>(attributes & ~kFieldIndexed);
}

void SelectLogFile(CommandParams& params) {
  constexpr int16_t kLogFileNotChosen = 91, kKeptAsItIs = 3;
  const std::string_view path = ArgText(params, 1);
  // Closing can be asked for by the star itself or by a text that holds just "*". An empty path
  // without either is ignored and leaves OK as it was.
  const bool closes = HasStar(params, 1) || path == "*";
  if (path.empty() && !closes) return;
  ByteWriter body;
  // An empty path tells the server to close the log. A path is cut to 255 characters, the most
  // that the length byte of a Pascal string can give.
  body.PString(closes ? std::string_view() : path.substr(0, 255));
  const int16_t error = sendxrequest(req_setlogfile, body.View()).Error();
  SetOK(error == 0);
  // kKeptAsItIs clears OK like any other error but brings up no message.
  if (error != 0 && error != kKeptAsItIs) ReportError(kLogFileNotChosen, error);
}

}  // namespace

void InstallIndexCommands() {
  RegisterCommand(kFindKeyCommand, FindKey);
  // What answers in place of FindKey when the call is refused.
  RegisterRefusal(kFindKeyCommand, AnswerNone);
  RegisterCommand(kQueryByArrayCommand, QueryByArray);
  RegisterRefusal(kQueryByArrayCommand, FindNone);
  RegisterCommand(kSetIndexCommand, SetIndex);
  RegisterCommand(kSelectLogFileCommand, SelectLogFile);
}

}  // namespace zv
