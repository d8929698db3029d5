#include "toolbox/core/formatted_strings.h"

#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/string.h"

namespace zv {

PStr<255> FormatIndexedString(TextId text, std::initializer_list<FormatArgument> arguments) {
  VText formatted(GetIndexedString(text));
  formatted.SubstituteArgs(arguments);
  PStr<255> result;
  formatted.ToPString(result);
  return result;
}

}  // namespace zv
