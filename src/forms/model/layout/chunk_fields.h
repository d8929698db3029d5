// The fields of a stored chunk in their order. A kind names its fields once, in a template that
// gets the object and one of these: a FieldSource fills the object, a FieldSink writes it.
//
//   template <class Object, class Chunk>
//   void Fields(Object& object, Chunk& chunk) {
//     chunk.Word(object.rows);
//     if (chunk.More()) chunk.Byte(object.layer);  // older chunks end before it
//   }
#pragma once

#include <algorithm>
#include <cstdint>
#include <string>

#include "platform/base/bytes.h"
#include "platform/draw/draw_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Text in 16-bit characters, behind their number. What is longer than the result is cut.
PStr<255> ReadUniText(ByteReader& chunk);
void WriteUniText(ByteWriter& chunk, PView text);

constexpr uint32_t kEventMaskSize = 8;

class FieldSource {
 public:
  static constexpr bool kIsReading = true;
  explicit FieldSource(ByteReader& chunk) : fChunk(chunk) {}

  bool More() const { return fChunk.Left() != 0; }

  template <class Field>
  void Byte(Field& field) {
    field = static_cast<Field>(fChunk.U8());
  }
  void Byte(bool& field) { field = fChunk.U8() != 0; }
  template <class Field>
  void LaterByte(Field& field) {  // of later versions
    if (More()) Byte(field);
  }
  template <class Field>
  void Word(Field& field) {
    field = static_cast<Field>(fChunk.S16());
  }
  template <class Field>
  void Long(Field& field) {
    field = static_cast<Field>(fChunk.S32());
  }
  template <int kLongest>
  void Text(PStr<kLongest>& field) {
    field = fChunk.PString();
  }
  template <int kLongest>
  void UniText(PStr<kLongest>& field) {
    field = ReadUniText(fChunk);
  }
  void LongText(std::string& field) { field = fChunk.Bytes(fChunk.U32()); }
  void Bounds(Rect& field) {
    Word(field.top), Word(field.left), Word(field.bottom), Word(field.right);
  }
  void Bits(Pattern& field) { std::ranges::copy(fChunk.Bytes(sizeof field.pat), field.pat); }
  // What isn't known is the current one of the database.
  void Look(int16_t& field) { field = KnownLook(fChunk.S32()); }
  void ShortLook(int16_t& field) { field = KnownLook(fChunk.S16()); }  // of list boxes
  // Which events a method gets: the first 32 alone, or all with the length in front.
  void FirstEvents(uint64_t& field) { field = fChunk.U32(); }
  void EventMask(uint64_t& field) {
    ByteReader mask = fChunk.Block(fChunk.U32());
    const uint64_t low = mask.U32();
    field = low | uint64_t{mask.U32()} << 32;
  }
  void Gap(size_t bytes, uint8_t /*written*/ = 0) { fChunk.Skip(bytes); }

 private:
  static int16_t KnownLook(int32_t stored) {
    constexpr int32_t kFirstLook = -3, kLastLook = 7;
    return stored < kFirstLook || stored > kLastLook ? int16_t{-1} : static_cast<int16_t>(stored);
  }

  ByteReader& fChunk;
};

class FieldSink {
 public:
  static constexpr bool kIsReading = false;
  explicit FieldSink(ByteWriter& chunk) : fChunk(chunk) {}

  static constexpr bool More() { return true; }

  void Byte(auto field) { fChunk.U8(static_cast<uint8_t>(field)); }
  void LaterByte(auto field) { Byte(field); }
  void Word(auto field) { fChunk.U16(static_cast<uint16_t>(field)); }
  void Long(auto field) { fChunk.U32(static_cast<uint32_t>(field)); }
  void Text(PView field) { fChunk.PString(field); }
  void UniText(PView field) { WriteUniText(fChunk, field); }
  void LongText(std::string_view field) {
    fChunk.U32(static_cast<uint32_t>(field.size()));
    fChunk.Bytes(field);
  }
  void Bounds(const Rect& field) {
    for (const int16_t edge : {field.top, field.left, field.bottom, field.right}) Word(edge);
  }
  void Bits(const Pattern& field) { fChunk.Bytes(field.pat, sizeof field.pat); }
  void Look(int16_t field) { Long(field); }
  void ShortLook(int16_t field) { Word(field); }
  void FirstEvents(uint64_t field) { Long(field); }
  void EventMask(uint64_t field) { Long(kEventMaskSize), Long(field), Long(field >> 32); }
  void Gap(size_t bytes, uint8_t written = 0) {
    while (bytes-- > 0) fChunk.U8(written);
  }

 private:
  ByteWriter& fChunk;
};

}  // namespace zv
