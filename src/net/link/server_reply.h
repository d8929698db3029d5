// What the server answered to a request: an error, a body, both, or neither.
#pragma once

#include <cstdint>
#include <string_view>
#include <utility>

#include "platform/base/bytes.h"
#include "platform/base/memory.h"

namespace zv {

// There is no answer, or it contradicts itself: what a reader reports whose reply is too short.
constexpr int16_t kNoReplyError = -9800;

class [[nodiscard]] ServerReply {
 public:
  ServerReply() = default;
  explicit ServerReply(int16_t error, OwnedHandle body = nullptr)
      : fBody(std::move(body)), fError(error) {}

  int16_t Error() const { return fError; }
  bool HasBody() const { return fBody != nullptr; }

  // Of the request, or kNoReplyError when the body doesn't hold all that the reader wanted.
  int16_t ErrorOf(const ByteReader& reader) const {
    return fError == 0 && !reader.Ok() ? kNoReplyError : fError;
  }

  // Good while the reply lives.
  std::string_view Bytes() const;
  // For bodies that came through a template.
  ByteReader Reader() const { return ByteReader(Bytes()); }
  // For those that came without one, see ServerByteOrder.
  ByteReader Reader(std::endian order) const { return ByteReader(Bytes(), order); }

  // For those who keep the bytes.
  OwnedHandle TakeBody() { return std::move(fBody); }

 private:
  OwnedHandle fBody;
  int16_t fError = 0;
};

}  // namespace zv
