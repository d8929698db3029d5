// Running methods, and what the commands of a running method work on.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "data/records/table_context.h"
#include "lang/interp/run/method_code.h"
#include "lang/values/value_ops.h"

namespace zv {

class VFormContext;  // of a running form
class VFormObject;

// For those who start a method: slot 0 is the result, slot n the n-th parameter.
struct MethodParameters {
  std::vector<OwnedValue> slots = std::vector<OwnedValue>(1);
};
inline std::span<OwnedValue> SlotsOf(MethodParameters* parameters) {  // null: none
  return parameters ? std::span(parameters->slots) : std::span<OwnedValue>();
}

// What a method runs for. All but the form event may be missing.
struct StatementContext {
  VDBTableContext* records = nullptr;
  int16_t table = 0;
  VFormContext* form = nullptr;
  VFormObject* object = nullptr;     // whose method it is
  uint8_t formEvent = 0;             // 0: none
  std::span<OwnedValue> parameters;  // as MethodParameters has them
  Handle line = nullptr;             // the tokens that are being run, for messages

  // Whose fields need no table.
  TableDefinition Table() const;
  // Null: the method was called with fewer.
  OwnedValue* Parameter(int32_t number) const {
    const bool exists = static_cast<uint32_t>(number) < parameters.size();
    return exists ? &parameters[static_cast<size_t>(number)] : nullptr;
  }
};

// Of the running process; null while it runs no method.
const StatementContext* CurrentStatement();

// Runs the code to its end. The caller has pushed its descriptor, see call_stack.h. Nothing happens
// without code; an error stays in PendingRuntimeError, where it ends the methods that called.
void RunMethod(const Counted<MethodCode>& code, const StatementContext& context);

}  // namespace zv
