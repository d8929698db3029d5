// MD5 digests. They tell whether data changed by accident; they prove nothing about who made it.
#pragma once

#include <array>
#include <cstdint>

#include "toolbox/core/object.h"

namespace zv {

using MD5Digest = std::array<uint8_t, 16>;

class VChecksumMD5 : public VObject {
 public:
  VChecksumMD5() { Reset(); }
  void Reset();
  // Feed long data in pieces of at most 65535 bytes: the length counts modulo 65536, and seals of
  // stored archives were made so.
  void AddData(const void* data, uint32_t length);
  // Ends the message; Reset begins the next.
  MD5Digest GetDigest();

  static MD5Digest Compute(const void* data, uint32_t length);

 private:
  void AddByte(uint8_t byte);
  void Transform();

  uint64_t fBytes;
  std::array<uint32_t, 4> fState;
  std::array<uint8_t, 64> fBlock;
};

}  // namespace zv
