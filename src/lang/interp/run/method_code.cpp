#include "lang/interp/run/method_code.h"

namespace zv {

LoadedMethod LoadMethodCode(int16_t, LoadMethodTo) { return {}; }

}  // namespace zv
