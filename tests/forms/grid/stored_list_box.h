// List boxes as they are stored, for tests.
#pragma once

#include "tests/forms/model/test_forms.h"

namespace zv {

// Each public method appends its chunks to the writer at once, so the order of the calls is the
// order in the stored form. The writer is only referred to and must outlive this object.
class StoredListBox {
 public:
  explicit StoredListBox(TestFormWriter& writer) : fWriter(writer) {}

  // `length` cuts the chunk, as older ones end earlier.
  void Head(size_t length = SIZE_MAX) {
    Cut("GDTL"_4, length, [](ByteWriter& w) {
      TestFormWriter::Bounds(w, {10, 20, 110, 320});
      w.PString("list"), w.U16(6), w.U16(6), w.U8(5), w.U8(0);
      Text(w, "chosen"), w.U8(2), w.U8(1), w.U8(0);
      w.U8(0), w.U32(8), w.U32(0x10), w.U32(4), w.U16(1000);
      w.U8(1), w.U32(0);
    });
  }
  // `columns` is written as given and not checked against the calls of Column, so a test can store
  // a count that doesn't match.
  void Settings(int32_t columns, size_t length = SIZE_MAX) {
    Cut("GRID"_4, length, [&](ByteWriter& w) {
      w.U32(static_cast<uint32_t>(columns)), w.U16(20), w.U16(30);
      for (const uint8_t flag : {1, 0, 1, 0, 1}) w.U8(flag);
      w.U16(1), w.U8(1), w.U8(0), w.U32(0x112233), w.U32(~0u);
      w.U8(1);
      Text(w, "styles"), Text(w, ""),
          Text(w,
               u"\u25CA"
               "backs");
      w.U32(1), w.U8(1);
    });
    // Settings with a given length end here, without the font and colours that follow a whole
    // chunk.
    if (length < SIZE_MAX) return;
    Font(10), Colours(1, 2);
  }
  void Column(std::string_view name, size_t length = SIZE_MAX) {
    // Both GFON chunks of a column look alike but for the size; only their place, before GHDR or
    // after it, tells them apart.
    Font(14);
    fWriter.Chunk("GHDR"_4, [&](ByteWriter& w) {
      Text(w, "h"), Text(w, "hv"), w.U8(1), Text(w, "Title"), w.U8(0), w.U8(2);
      w.U8(1), Text(w, "picture"), w.U8(2);
      w.U16(7), w.U16(8), w.U16(9);
    });
    Font(12);
    fWriter.Chunk("GFOR"_4, [&](ByteWriter& w) {
      Text(w, "&9"), Text(w, "##0"), w.U8(2), w.U8(3), w.U8(4), w.U8(1);
      Text(w, "yes"), Text(w, "no"), Text(w, "box");
    });
    Colours(3, 4);
    fWriter.Chunk("GVDT"_4, [&](ByteWriter& w) { Text(w, name), w.U8(1), w.U8(3); });
    // Only this last chunk is cut; those before it stay whole.
    Cut("GCLM"_4, length, [&](ByteWriter& w) {
      Text(w, name), w.U8(1), w.U16(80), w.U16(10), w.U16(200), w.U8(0), w.U8(0);
      Text(w, "~a"), w.U16(5), w.U16(6), w.U16(7);
      w.U32(8), w.U32(0x20), w.U32(0), w.U16(1001), w.U8(2);
    });
  }

 private:
  // The count leaves out the closing zero, and an empty text has none: "no" takes 4 + 3 * 2 = 10
  // bytes, "" takes 4.
  static void Text(ByteWriter& w, std::u16string_view text) {
    w.U32(static_cast<uint32_t>(text.size()));
    for (const char16_t unit : text) w.U16(unit);
    if (!text.empty()) w.U16(0);
  }
  // Widens each char to one unit, which holds for ASCII only.
  static void Text(ByteWriter& w, std::string_view text) {
    Text(w, std::u16string(text.begin(), text.end()));
  }
  void Font(uint16_t size) {
    fWriter.Chunk("GFON"_4, [&](ByteWriter& w) {
      w.U16(0xFFFF), w.U16(4), w.U16(size), w.U8(1), w.U8(2), w.U32(0);
    });
  }
  void Colours(uint32_t even, uint32_t odd) {
    fWriter.Chunk("GCLR"_4, [&](ByteWriter& w) { w.U32(even), w.U32(odd); });
  }
  // The chunk is first written whole to a buffer of its own, then its start is copied. `substr`
  // stops at the end, so SIZE_MAX keeps everything.
  template <class Write>
  void Cut(int32_t id, size_t length, Write write) {
    ByteWriter whole;
    write(whole);
    fWriter.Chunk(id, [&](ByteWriter& w) { w.Bytes(whole.View().substr(0, length)); });
  }

  TestFormWriter& fWriter;
};

}  // namespace zv
