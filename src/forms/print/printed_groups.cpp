/*
 * Tells whether two values keep their records in one group, comparing texts by a key and giving
 * reals a second chance when they differ.
 */
#include "forms/print/printed_groups.h"

#include "lang/interp/process/variable_table.h"
#include "lang/values/value_ops.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/text_keys.h"

namespace zv {

bool IsSameGroup(const TypedValue& a, const TypedValue& b) {
  // Values of different types never match, not even an integer 1 and a real 1.
  if (a.type != b.type) return false;
  switch (a.type) {
    case kZvAlpha:
    case kZvString:
    case kZvText: return TextGroupKey(ValueText(a)) == TextGroupKey(ValueText(b));
    case kZvReal: return !ValuesDiffer(a, b) || MeantNumber(a.real) == MeantNumber(b.real);
    case kZvUndefined: return true;  // the user may not read them
    default: return !ValuesDiffer(a, b);
  }
}

}  // namespace zv
