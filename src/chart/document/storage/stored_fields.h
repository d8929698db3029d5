// Records of pages as rows of fields, which are read and written by the same function:
//
//   template <class Fields>
//   void LineFields(Fields& fields, ChartObject::Line& line) {
//     fields.Line(line.line);
//     fields(line.arrowhead, line.ends, line.from, line.to);
//   }
//
// Pages of other machines have the other byte order. Colours and patterns keep theirs.
#pragma once

#include <algorithm>
#include <string>

#include "chart/document/chart_units.h"
#include "chart/drawing/chart_settings.h"
#include "platform/base/bytes.h"

namespace zv {

class FieldReader {
 public:
  explicit FieldReader(ByteReader& bytes) : fBytes(bytes) {}

  template <class... Values>
  void operator()(Values&... values) {
    (Read(values), ...);
  }
  void Skip(size_t count) { fBytes.Skip(count); }
  void Keep(size_t count) { fBytes.Skip(count); }
  void Colour(uint32_t& packed) { packed = ByteReader(fBytes.Bytes(4)).U32(); }
  void Bytes(void* place, size_t count) {
    const std::string_view bytes = fBytes.Bytes(count);
    std::ranges::copy(bytes, static_cast<char*>(place));
  }
  void Fill(FillRecord& fill) {
    Read(fill.kind);
    Read(fill.spare);
    Colour(fill.colour);
    Bytes(fill.pattern.pat, sizeof fill.pattern.pat);
    if (fill.kind != kPlainStyle) return;
    // Those who draw look whether there is a flag, not which one.
    if (fill.pattern.pat[0] == 0 && fill.pattern.pat[1] == 0) return;
    if (fIsSwapped) std::swap(fill.pattern.pat[0], fill.pattern.pat[1]);
  }
  void Line(LineStyle& line) {
    Fill(line);
    Read(line.width);
  }
  void SetSwapped(bool isSwapped) { fIsSwapped = isSwapped; }

 private:
  void Read(uint8_t& value) { value = fBytes.U8(); }
  void Read(int8_t& value) { value = static_cast<int8_t>(fBytes.U8()); }
  void Read(bool& value) { value = fBytes.U8() != 0; }
  void Read(int16_t& value) { value = fBytes.S16(); }
  void Read(int32_t& value) { value = fBytes.S32(); }
  void Read(uint32_t& value) { value = fBytes.U32(); }
  void Read(DocPoint& point) { (*this)(point.v, point.h); }
  void Read(DocRect& rect) { (*this)(rect.top, rect.left, rect.bottom, rect.right); }
  void Read(Rect& rect) { (*this)(rect.top, rect.left, rect.bottom, rect.right); }

  ByteReader& fBytes;
  bool fIsSwapped = false;
};

// The values are constant in fact; the functions that name the fields don't know.
class FieldWriter {
 public:
  // `before`: the record as it was read, for what has no name here.
  explicit FieldWriter(ByteWriter& bytes, std::string_view before = {})
      : fBytes(bytes), fStart(bytes.Size()), fBefore(before) {}

  template <class... Values>
  void operator()(const Values&... values) {
    (Write(values), ...);
  }
  void Skip(size_t count) { fBytes.Zeros(count); }  // of no meaning outside memory
  void Keep(size_t count) {
    const size_t place = fBytes.Size() - fStart;
    const std::string_view kept = fBefore.substr(std::min(place, fBefore.size()), count);
    fBytes.Bytes(kept);
    fBytes.Zeros(count - kept.size());
  }
  void Colour(const uint32_t& packed) { fBytes.U32(packed); }
  void Bytes(const void* place, size_t count) { fBytes.Bytes(place, count); }
  void Fill(const FillRecord& fill) {
    (*this)(fill.kind, fill.spare);
    Colour(fill.colour);
    Bytes(fill.pattern.pat, sizeof fill.pattern.pat);
  }
  void Line(const LineStyle& line) {
    Fill(line);
    Write(line.width);
  }

 private:
  void Write(uint8_t value) { fBytes.U8(value); }
  void Write(int8_t value) { fBytes.U8(static_cast<uint8_t>(value)); }
  void Write(bool value) { fBytes.U8(value); }
  void Write(int16_t value) { fBytes.U16(static_cast<uint16_t>(value)); }
  void Write(int32_t value) { fBytes.U32(static_cast<uint32_t>(value)); }
  void Write(uint32_t value) { fBytes.U32(value); }
  void Write(const DocPoint& point) { (*this)(point.v, point.h); }
  void Write(const DocRect& rect) { (*this)(rect.top, rect.left, rect.bottom, rect.right); }
  void Write(const Rect& rect) { (*this)(rect.top, rect.left, rect.bottom, rect.right); }

  ByteWriter& fBytes;
  const size_t fStart;
  const std::string_view fBefore;
};

}  // namespace zv
