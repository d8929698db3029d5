/*
 * Turns one posted name and its text into a value of a variable or field. The name is read as an
 * expression that is looked up and not run, and its kind decides which of the two passes takes it.
 * The text is converted to the type that the place holds already, so variables should be declared
 * before. True also covers what was ignored; false means that the text didn't fit the type or was
 * cut.
 */
#include "web/handlers/posted_values.h"

#include "data/records/record_host.h"
#include "data/structure/tables.h"
#include "lang/interp/process/language_services.h"
#include "lang/interp/process/variable_ref.h"
#include "lang/interp/values/field_value.h"
#include "lang/values/value_kinds.h"
#include "net/link/process_status.h"
#include "web/pages/tag_values.h"
#include "web/pages/web_session.h"
#include "web/server/web_process.h"
#include "web/server/web_text.h"

namespace zv {
namespace {

// Short strings, and fields with a length, keep the beginning.
bool HasAll(const TypedValue& kept, std::string_view text) {
  return !IsTextType(kept.type) || ValueText(kept).size() >= text.size();
}

bool AssignVariable(VariableRef variable, std::string_view text) {
  TypedValue current;
  GetParameterValueOfRef(variable, current);
  const bool isArray = IsArrayType(current.type);
  std::optional<OwnedValue> value;
  if (!isArray) value = WebTextToValue(text, current);
  ResetValueForRef(variable, current);
  // An array is left alone and reported as fine; any other variable keeps its value and is
  // reported.
  if (!value) return isArray;
  // Measured before the value is moved away.
  const bool hasAll = HasAll(*value, text);
  SetParameterValueOfRef(variable, *std::move(value));
  return hasAll;
}

// Its tables are marked from its first event to its last, also while their methods show pages.
bool IsFormOpen() {
  const WebSession* session = CurrentWebSession();
  return (session && session->hasOpenForm) || gRecordHost.Current().tablesLeftAlone != TableSet();
}

// A form that is open stores its records, with fields that it may hide or only show.
bool AssignField(const ZvFieldReference& field, std::string_view text) {
  // Ignored without a report while a form is open.
  if (IsFormOpen()) return true;
  OwnedValue before;
  if (!MayAccessRecords(field.table, RecordAccess::kModify) ||
      ReadFieldReference(field, before, {}, FieldRead::kKeepType) != 0)
    return true;
  const std::optional<OwnedValue> value = WebTextToValue(text, before);
  if (!value) return false;
  AssignFieldReference(field, *value);
  // Read again after storing, since the field may cut: "Johnson" in a field for five keeps
  // "Johns", 5 of 7, and gives false.
  return ReadFieldReference(field, before) != 0 || HasAll(before, text);
}

}  // namespace

bool WebAssignPostedValue(const PostedPart& part, PostedTo places) {
  constexpr size_t kLongestName = 80;
  if (part.name.size() > kLongestName) return true;
  const WebExpression target = ReadWebExpression(part.name);
  const bool isOfProcess =
      target.kind == WebExpressionKind::kVariable && target.variable.scope == kProcessScope;
  // Callers offer the same parts once for each kind of place; a part for the other pass is no
  // failure.
  if (isOfProcess != (places == PostedTo::kProcess)) return true;
  if (isOfProcess && target.variable.name == "OK") {
    // Any text counts, even "0"; only an empty one gives 0.
    ProcessOK() = !part.value.empty();
    SetOKVariable();
  } else if (target.kind == WebExpressionKind::kVariable) {
    const bool mayChange = isOfProcess || !gWebProcess->credentials.user.IsEmpty();
    return !mayChange || AssignVariable(target.variable, part.value);
  } else if (target.kind == WebExpressionKind::kField) {
    return AssignField(target.field, part.value);
  }
  return true;
}

}  // namespace zv
