#include "web/handlers/posted_values.h"

#include "data/structure/tables.h"
#include "lang/interp/process/language_services.h"
#include "lang/interp/process/variable_ref.h"
#include "lang/interp/values/field_value.h"
#include "net/link/process_status.h"
#include "web/pages/tag_values.h"
#include "web/server/web_text.h"

namespace zv {
namespace {

void AssignVariable(VariableRef variable, std::string_view text) {
  TypedValue current;
  GetParameterValueOfRef(variable, current);
  const bool isArray = IsArrayType(current.type);
  OwnedValue value = isArray ? OwnedValue() : WebTextToValue(text, current);
  ResetValueForRef(variable, current);
  if (!isArray) SetParameterValueOfRef(variable, std::move(value));
}

void AssignField(const ZvFieldReference& field, std::string_view text) {
  if (!MayAccessRecords(field.table, RecordAccess::kModify)) return;
  OwnedValue value;
  if (ReadFieldReference(field, value, {}, FieldRead::kKeepType) != 0) return;
  AssignFieldReference(field, WebTextToValue(text, value));
}

}  // namespace

void WebAssignPostedValue(const PostedPart& part, PostedTo places) {
  constexpr size_t kLongestName = 80;
  if (part.name.size() > kLongestName) return;
  const WebExpression target = ReadWebExpression(part.name);
  const bool isOfProcess =
      target.kind == WebExpressionKind::kVariable && target.variable.scope == kProcessScope;
  if (isOfProcess != (places == PostedTo::kProcess)) return;
  if (isOfProcess && target.variable.name == "OK") {
    ProcessOK() = !part.value.empty();
    SetOKVariable();
  } else if (target.kind == WebExpressionKind::kVariable) {
    AssignVariable(target.variable, part.value);
  } else if (target.kind == WebExpressionKind::kField) {
    AssignField(target.field, part.value);
  }
}

}  // namespace zv
