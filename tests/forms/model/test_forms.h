// Stored forms for tests, chunk by chunk.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "iff/iff_chunks.h"
#include "platform/base/bytes.h"

namespace zv {

// What objects have by default: those of the program's own dialogs.
struct TestVariable {
  // This and title are views, not copies, so the texts behind them must live until Variable has
  // written them. The name goes into the chunk twice, once in a padded block and once plain.
  std::string_view name;
  Rect bounds{};
  int32_t displayType = 0;
  std::string_view title = "";
  int32_t action = 0;
  uint16_t objectMethod = 0;
  uint64_t events = 0x009801F0;
  uint8_t focus = 3;
  uint8_t resizeFlags = 0;
  int16_t lookVariant = 0;
  uint16_t keyCode = 0, keyModifiers = 0;
};

// Builds a stored form in memory, chunk by chunk, in the order of the calls. The constructor
// writes the head, the callers add objects and end each page with EndPage, and Finish gives the
// result away. Chunks go to the group that fGroup points at, so the same methods serve the form
// itself and the members of an object group.
class TestFormWriter {
 public:
  // `lastPage`: without the part that is on every page.
  explicit TestFormWriter(int16_t lastPage = 1, std::string_view title = "") {
    // The stream writes into a handle it only borrows. fHandle is declared before fStream and so
    // outlives it when the writer goes.
    fStream = IFFOpenHandleStream(fHandle.get());
    IFFOpenWriteContext(*fStream, fDocument, kIFFSizeUnknown);
    IFFBeginGroup(fDocument, "FORM"_4, kIFFSizeUnknown, "LAYO"_4, fForm);
    fGroup = &fForm;
    Chunk("Vers"_4, [](ByteWriter& w) { w.U16(3), w.U32(0); });
    Drawing(-1, -2);
    Font(0, 13);
    Chunk("FLAG"_4, [&](ByteWriter& w) {
      w.U8(1), w.U32(0x1EBD3FFF);
      // The ints wrap to 16 bits: -20 is written as 65516, or 0xFFEC.
      for (uint16_t value : {0, 32767, 0, 32767, -20, -20}) w.U16(value);
      w.U8(0), w.U8(1), w.U8(1);
      w.PString(""), w.PString(title);
      w.U32(6), w.U16(0), w.PString("");
      w.U32(8), w.U32(0x1EBD3FFF), w.U32(0xFFFFF9C0), w.U8(0);
    });
    Chunk("PAG#"_4, [&](ByteWriter& w) { w.U16(static_cast<uint16_t>(lastPage)); });
  }

  template <class Write>
  void Chunk(int32_t id, Write write) {
    // The content is collected first because the size must be known when the chunk is written.
    ByteWriter data;
    write(data);
    IFFWriteChunk(*fGroup, id, static_cast<int32_t>(data.Size()), data.Data());
  }

  void Drawing(int32_t fore, int32_t back, uint8_t fillIndex = 0, uint8_t penIndex = 1) {
    Chunk("DRAW"_4, [&](ByteWriter& w) {
      w.U64(~uint64_t{0}), w.U64(~uint64_t{0});
      w.U16(1), w.U16(1), w.U32(fore), w.U32(back);
      w.U8(fillIndex), w.U8(penIndex), w.U8(0), w.U8(0);
    });
  }
  void Font(uint16_t font, uint16_t size, uint16_t alignment = 0, uint16_t face = 0,
            uint16_t styleSheet = 0xFFFF) {
    Chunk("FONT"_4, [&](ByteWriter& w) {
      w.U16(font), w.U16(size), w.U16(alignment), w.U16(face), w.U16(styleSheet), w.U16(0);
    });
  }

  void Variable(const TestVariable& v) {
    Chunk("VAR "_4, [&](ByteWriter& w) {
      Bounds(w, v.bounds);
      w.U8(0), w.U8(1), w.U16(0), w.U16(0), w.U16(v.objectMethod);
      w.PString(v.title);
      // Keeps the title an even number of bytes with its length byte: "Paid" takes 1 + 4 and gets
      // one zero, "abc" takes 4 and gets none.
      if (v.title.size() % 2 == 0) w.U8(0);
      // The block counts the length byte and has at least 8 bytes: "vSum" needs 5 and gets 3
      // zeros, a name of 10 letters fills its 11 exactly.
      const size_t block = std::max<size_t>(8, v.name.size() + 1);
      w.U8(static_cast<uint8_t>(block)), w.PString(v.name), w.Zeros(block - v.name.size() - 1);
      w.U32(v.displayType), w.U32(v.action), w.U32(0), w.U16(0);
      w.U16(v.keyCode), w.U16(v.keyModifiers);
      w.U32(6), w.U16(v.lookVariant), w.PString(v.name);
      w.U32(static_cast<uint32_t>(v.events)), w.U8(v.focus), w.U8(v.resizeFlags), w.U8(0);
      w.U32(0), w.U8(0), w.U32(0), w.U8(0), w.U8(1), w.U8(0), w.U8(0);
      // The low half of the events goes first, then the high half, which is 0 for the default.
      w.U32(8), w.U32(static_cast<uint32_t>(v.events)), w.U32(v.events >> 32);
      w.Zeros(6), w.U8(9), w.U8(0);
    });
  }
  void Text(std::string_view text, const Rect& bounds) {
    Chunk("TEXT"_4, [&](ByteWriter& w) {
      Bounds(w, bounds);
      w.U64(~uint64_t{0}), w.U8(0);
      w.U32(static_cast<uint32_t>(text.size())), w.Bytes(text);
    });
  }
  // Groups do not nest: there is one context for members, and it is begun in the form, not in the
  // current group.
  void Group(std::string_view name, const Rect& bounds) {  // until EndGroup
    Chunk("GRUP"_4, [&](ByteWriter& w) { Bounds(w, bounds), w.PString(name); });
    IFFBeginGroup(fForm, "FORM"_4, kIFFSizeUnknown, "OBJG"_4, fMembers);
    fGroup = &fMembers;
  }
  // Must come before Finish, which ends the form's own group only.
  void EndGroup() {
    IFFEndGroup(fMembers);
    fGroup = &fForm;
  }
  void EndPage() {
    // The count starts at 0, so the second call writes page 1.
    Chunk("PAGE"_4, [&](ByteWriter& w) { w.U16(fPage++); });
  }

  // Ends the group before the stream closes, and then gives up the handle, so the writer can't be
  // used afterwards.
  OwnedHandle Finish() {
    IFFEndGroup(fForm);
    IFFCloseStream(std::move(fStream));
    return std::move(fHandle);
  }

  static void Bounds(ByteWriter& w, const Rect& r) {
    for (int16_t edge : {r.top, r.left, r.bottom, r.right}) w.U16(static_cast<uint16_t>(edge));
  }

 private:
  OwnedHandle fHandle{NewHandle(0)};
  std::unique_ptr<IFFStream> fStream;
  IFFContext fDocument, fForm, fMembers;
  // Points into this same object, at fForm or fMembers, so the writer must stay where it was
  // built.
  IFFContext* fGroup = nullptr;
  uint16_t fPage = 0;
};

}  // namespace zv
