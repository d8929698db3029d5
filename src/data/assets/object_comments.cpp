/*
 * Loads an object's comment as styled text and packs it again for storing, where an empty text
 * becomes an empty string.
 */
#include "data/assets/object_comments.h"

#include "platform/base/bytes.h"
#include "platform/base/text_memory.h"
#include "toolbox/core/structure_calls.h"

namespace zv {

ObjectComment LoadDesignComment(CommentOf kind, int16_t id) {
  const Handle resource = gStructure.GetResource(static_cast<ResType>(kind), id);
  if (!resource) return {};
  const std::string_view bytes = BytesOfHandle(resource);
  const uint32_t tag = ByteReader(bytes).U32();
  const bool isDrawing = tag >> 24 == 'H' || tag >> 24 == 'O';
  // The content stays empty here, so a caller must look at isReadable before storing anything
  // back.
  if (isDrawing) return {.isReadable = false};
  return {ReadStyledText(bytes).value_or(StyledMacText())};
}

std::string PackDesignComment(const StyledMacText& text) {
  return text.text.empty() ? std::string() : PackStyledText(text);
}

}  // namespace zv
