#include "data/assets/object_comments.h"

#include "data/pseudores/pseudo_res_store.h"
#include "platform/base/bytes.h"
#include "toolbox/core/structure_calls.h"

namespace zv {
namespace {

constexpr uint32_t kTextTag = "TEXT"_4;
constexpr int32_t kHeadOfStyles = 20;

// Each part has its length before it, and begins at an even place.
std::string_view ReadPart(ByteReader& bytes) {
  const int32_t length = bytes.S32();
  if (!bytes.Expect(length, 1)) return {};
  const std::string_view part = bytes.Bytes(static_cast<size_t>(length));
  if (length % 2 != 0 && bytes.Left() > 0) bytes.Skip(1);
  return part;
}

}  // namespace

ObjectComment LoadDesignComment(CommentOf kind, int16_t id) {
  const Handle resource = gStructure.GetResource(static_cast<ResType>(kind), id);
  if (!resource) return {};
  ByteReader bytes(BytesOfHandle(resource));
  const uint32_t tag = bytes.U32();
  const bool isDrawing = tag >> 24 == 'H' || tag >> 24 == 'O';
  if (isDrawing) return {.hasStyles = true};
  ObjectComment comment{std::string(ReadPart(bytes))};
  if (!bytes.Ok()) return {};
  ByteReader styles(ReadPart(bytes));
  comment.hasStyles = styles.S16() > 0;
  return comment;
}

std::string PackDesignComment(std::string_view text) {
  if (text.empty()) return {};
  ByteWriter bytes;
  bytes.U32(kTextTag);
  bytes.U32(static_cast<uint32_t>(text.size()));
  bytes.Bytes(text);
  if (text.size() % 2 != 0) bytes.U8(0);
  bytes.U32(kHeadOfStyles);
  bytes.Bytes(std::string(kHeadOfStyles, '\0'));  // none, and no run of them
  bytes.U32(0);
  return std::string(bytes.View());
}

}  // namespace zv
