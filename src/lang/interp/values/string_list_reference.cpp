/*
 * Turns references such as ":15000,3" into the text they name. Both parts pass through
 * NumberFromTextOrVariable, so either may be digits or an interprocess variable, and the numbers
 * then pick an item from a string list. Code below reaches this through the function installed in
 * gStructure.
 */
#include "lang/interp/values/string_list_reference.h"

#include "lang/interp/process/resource_files.h"
#include "lang/interp/process/variable_table.h"
#include "platform/base/bytes.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

// Without its mark; empty: the text names no interprocess variable.
std::string_view InterprocessName(std::string_view text) {
  const std::string_view prefix = gSettings.interprocessPrefix.View();
  for (std::string_view mark : {std::string_view("\xD7"), std::string_view("<>"), prefix}) {
    // An empty prefix setting must be skipped: every text starts with it, and plain digits would
    // be taken for a variable's name.
    if (!mark.empty() && text.starts_with(mark)) return text.substr(mark.size());
  }
  return {};
}

PStr<255> GetStructureString(int16_t list, int16_t item) {
  Handle texts = gStructure.GetResource("STR#"_4, list);
  // Only a list that the structure lacks is looked up in the other file; a missing item in a list
  // that exists gives an empty text.
  if (!texts) {
    const StStructureResFile classic;
    return GetIndexedString(list, item);
  }
  ByteReader reader(*texts, GetHandleSize(texts));
  if (item < 1 || item > reader.S16()) return {};
  // The strings have varying lengths, so item 3 is reached by reading past two.
  for (int16_t n = 1; n < item; ++n) reader.PString();
  return reader.PString();
}

}  // namespace

PStr<255> ResolveStringListReference(PView text) {
  const size_t comma = text.find(',');
  // A comma at 1 means that nothing stands before it, so ":,3" stays plain text. In ":15000,3" it
  // is at 6 and the list number is the five characters from 1 on.
  if (!text.starts_with(':') || comma == text.npos || comma < 2) return text;
  const int16_t list = NumberFromTextOrVariable(text.substr(1, comma - 1));
  const int16_t item = NumberFromTextOrVariable(text.substr(comma + 1));
  // A part that comes to 0 makes the text no reference, and it is returned unchanged.
  return list && item ? GetStructureString(list, item) : PStr<255>(text);
}

int16_t NumberFromTextOrVariable(PView text) {
  const std::string_view name = InterprocessName(text);
  if (name.empty()) return static_cast<int16_t>(PStringToLong(text));
  TypedValue value;
  if (!GetVariableByName(kInterprocessScope, name, value)) return 0;
  return static_cast<int16_t>(ValueToLongint(value));
}

void InstallStringListReferences() {
  gStructure.ResolveStringListReference = ResolveStringListReference;
}

}  // namespace zv
