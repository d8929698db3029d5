// 12 any ()
#include "calls.h"

void Trouble(int32_t index, ZvAddress* values, int32_t count) { vError.as.real = ERROR.as.real; }
