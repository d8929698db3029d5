#include "toolbox/core/indexed_strings.h"

#include "platform/base/bytes.h"
#include "platform/base/unmet_needs.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/scopes.h"
#include "toolbox/core/text_id.h"

namespace zv {
namespace {

// Lists are a count and the texts, each with its length.
std::string_view ItemOf(Handle list, int16_t item) {
  if (!list) return {};
  ByteReader reader(*list, GetHandleSize(list));
  if (item < 1 || item > reader.U16()) return {};
  while (--item > 0) reader.PString();
  return reader.PString();
}

}  // namespace

// Nothing is kept between two calls: the list may be gone with its file.
PStr<255> GetIndexedString(TextId text) {
  const std::string_view found = ItemOf(GetResource("STR#"_4, text.list), text.item);
  if (found.empty())
    NoteUnmetNeed("text", std::to_string(text.list) + '/' + std::to_string(text.item));
  return found;
}

std::string TextOf(TextId text) { return std::string(GetIndexedString(text).View()); }

PStr<80> GetIndexedStringFromFile(int16_t resourceFile, int16_t list, int16_t item) {
  constexpr ResType kThemes = "THM#"_4;
  const StResFile file(resourceFile);
  Handle themes = Get1Resource(kThemes, list);
  if (!themes) themes = GetResourceErr(kThemes, list);
  return ItemOf(themes, item);
}

}  // namespace zv
