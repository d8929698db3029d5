#include "lang/interp/run/method_runner.h"

namespace zv {

const StatementContext* CurrentStatement() { return nullptr; }

void RunMethod(const Counted<MethodCode>&, const StatementContext&) {}

}  // namespace zv
