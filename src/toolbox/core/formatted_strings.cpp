#include "toolbox/core/formatted_strings.h"

#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/string.h"

namespace zv {

PStr<255> FormatIndexedString(int16_t list, int16_t item,
                              std::initializer_list<FormatArgument> arguments) {
  VText text(GetIndexedString(list, item));
  text.SubstituteArgs(arguments);
  PStr<255> result;
  text.ToPString(result);
  return result;
}

}  // namespace zv
