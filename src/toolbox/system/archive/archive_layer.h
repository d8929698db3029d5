// What the streams of archives have in common. They only go forwards, and each serves one pass.
#pragma once

#include <bit>
#include <optional>
#include <string>
#include <string_view>

#include "toolbox/core/stream.h"

namespace zv {

constexpr int16_t kNotPositionable = -2;

class ArchiveStream : public VStream {
 public:
  int64_t GetSize() const override { return kNotPositionable; }
  int64_t GetPos() const override { return kNotPositionable; }
  int16_t SetSize(int64_t) override { return kNotPositionable; }
  int16_t SetPos(int64_t) override { return kNotPositionable; }

 protected:
  enum Mode : uint8_t { kClosed, kReading, kWriting };
  int16_t CheckMode(Mode wanted) const;  // 0, or why it can't be done
  int64_t Find(const void*, size_t) const override { return 0; }

  Mode fMode = kClosed;
};

// The byte order of a structure that begins with a tag; none: it begins with something else.
std::optional<std::endian> OrderOfTag(std::string_view bytes, OSType tag);

// Keeps its bytes in units of its own format on another stream. Whoever stacks them owns them.
class ArchiveLayer : public ArchiveStream {
 public:
  int16_t DoOpenReading() override { return Open(kReading); }
  int16_t DoOpenWriting() override { return Open(kWriting); }
  // Both close the stream below, too.
  int16_t DoCloseReading() override;
  int16_t DoCloseWriting(bool trim) override;

 protected:
  ArchiveLayer(VStream* inner, size_t unitSize) : fInner(inner), fUnitSize(unitSize) {}

  // At most the unit size, and less only in the last unit, which may be empty.
  virtual int16_t WriteUnit(std::string_view bytes) = 0;
  // Puts what the next unit holds in place of `bytes`.
  virtual int16_t ReadUnit(std::string& bytes) = 0;

  int16_t WriteLastUnit();  // nothing unless the layer is open for writing
  // The next unit, in place of what is left of this one. Answers its size; 0 also on an error.
  size_t ReadNextUnit();
  size_t UnitSize() const { return fUnitSize; }
  size_t ReadSize() const { return fUnit.size(); }  // of the unit that is being read

  // The next bytes of the stream below, all of them or kStreamEnd.
  int16_t ReadInner(std::string& bytes, size_t count);
  int16_t WriteInner(std::string_view bytes) {
    return fInner->PutData(bytes.data(), static_cast<int32_t>(bytes.size()));
  }

  int16_t DoPutData(const void* bytes, int32_t count) override;
  int16_t DoGetData(void* bytes, int32_t& count) override;

 private:
  int16_t Open(Mode mode);

  VStream* fInner;
  size_t fUnitSize;
  std::string fUnit;  // being filled, or being read
  size_t fTaken = 0;  // of the unit being read
};

}  // namespace zv
