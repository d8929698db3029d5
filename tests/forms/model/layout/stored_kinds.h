// A whole chunk of each kind of object, and the places at which older ones end.
#pragma once

#include <set>
#include <string>
#include <vector>

#include "forms/model/records/form_record.h"
#include "tests/forms/model/test_forms.h"

namespace zv {

// All are named "it", have look 6 with variant 2 and the resize flags 5, and lie on layer 3.
class StoredKind {
 public:
  static constexpr Rect kBounds{10, 20, 90, 300};

  static std::vector<StoredKind> All(std::endian order = std::endian::big) {
    std::vector<StoredKind> all;
    // emplace_back returns the new element, so the chunk is filled in place, after the constructor
    // has written the bounds.
    for (int32_t id : {"RECT"_4, "RRCT"_4, "OVAL"_4, "LINE"_4, "GRUP"_4})
      all.emplace_back(id, order).Shape();
    for (int32_t id : {"TEXT"_4, "GRPB"_4}) all.emplace_back(id, order).Text();
    all.emplace_back("GRID"_4, order).Matrix();
    all.emplace_back("PICT"_4, order).Image();
    all.emplace_back("SPIC"_4, order).LibraryImage();
    all.emplace_back("MULT"_4, order).Subform();
    all.emplace_back("FILD"_4, order).Field();
    all.emplace_back("VAR "_4, order).Variable(kCheckBoxDisplay);
    return all;
  }

  StoredKind(int32_t chunkId, std::endian order) : id(chunkId), w(order) {
    TestFormWriter::Bounds(w, kBounds);
  }

  // Also used for display types other than the one in All. The variable's name may have at most 31
  // characters: with its length byte and the zeros it fills 32 bytes, for "value" 6 and 26.
  void Variable(int32_t displayType, PView variable = "value", PView format = "3;2") {
    EditableHead(format);
    w.U8(32), w.PString(variable), w.Zeros(31 - variable.size());
    w.U32(displayType), w.U32(0), w.U8(1), w.Zeros(5), w.U16(0x1B35), w.U16(0x0100);
    EditableMiddle();
    Bytes({0, 1, 0, 3}), EventMask(), Bytes({0, 1, 0, 1, 1, 0, 9, 0});
  }

  // A view into the writer's buffer, valid as long as this object lives and nothing more is
  // written.
  std::string_view Whole() const { return {reinterpret_cast<const char*>(w.Data()), w.Size()}; }

  int32_t id;
  // Sizes at which a chunk may stop and still be read; any other size below the full one must be
  // refused.
  std::set<size_t> ends;

 private:
  // Comes before the piece it belongs to and notes the size so far, which means that the chunk may
  // lack this piece and all that follows.
  void MayEnd() { ends.insert(w.Size()); }
  // Each byte may be missing by itself, unlike those written directly with w.
  void Bytes(std::initializer_list<uint8_t> bytes) {
    for (uint8_t byte : bytes) MayEnd(), w.U8(byte);
  }
  void Name() { MayEnd(), w.PString("it"); }
  void Look() { MayEnd(), w.U32(6), w.U16(2); }
  void Flags() { Bytes({3, 0, 0, 1}); }
  // The mask may be missing only as a whole: its length of 8 bytes, then the lower and the upper
  // word.
  void EventMask() { MayEnd(), w.U32(8), w.U32(0x10), w.U32(0x20); }

  void Shape() { Name(), Look(), Bytes({5}), Flags(); }
  void Matrix() { w.PString("it"), w.U32(6), w.U16(2), w.U8(5), w.U16(3), w.U16(4), Flags(); }
  void Text() {
    w.U64(0), w.U8(0), w.U32(5), w.Bytes("words");
    Name(), Bytes({5}), MayEnd(), w.U32(0x102030), w.U32(0x405060), Look(), Flags();
  }
  void PictureOptions() { Bytes({5, 1}), Look(), Flags(), Bytes({0}); }
  void Image() {
    // The first 16 counts the bytes of the picture: 2 for its own size, 8 for the bounds and 6 for
    // the rest.
    w.U32(16), w.U16(16), TestFormWriter::Bounds(w, {0, 0, 8, 8});
    w.Bytes(std::string_view("\x11\x01\0\0\0\xFF", 6));
    Name(), Bytes({1}), PictureOptions();
  }
  void LibraryImage() {
    w.U16(700), w.PString("logo"), w.PString("it"), w.U8(1);
    PictureOptions();
  }
  void Subform() {
    w.PString("it"), w.U32(6), w.U16(2), w.U8(0), w.U8(0), w.U16(2);
    w.PString("detail"), w.PString("list");
    Bytes({5, 0, 3, 0}), MayEnd(), w.U8(0), w.U8(0), w.U8(1), Bytes({0, 1});
  }
  void EditableHead(PView format) {
    w.U8(0), w.U8(1), w.U16(0), w.U16(0), w.U16(0), w.PString(format);
    // Keeps the length even: "##" takes 3 bytes with its length byte and gets a zero, "3;2" takes
    // 4 and gets none.
    if (format.size() % 2 == 0) w.U8(0);
  }
  void EditableMiddle() {
    Look(), Name(), MayEnd(), w.U32(0x10), Bytes({3, 5, 0});
    MayEnd(), w.U32(0x23280002), Bytes({0}), MayEnd(), w.U32(0);
  }
  void Field() {
    EditableHead("##");
    w.U16(258), w.U16(0), w.U16(0);
    EditableMiddle();
    Bytes({0, 3}), EventMask(), Bytes({0, 0, 1, 1, 0, 0});
  }

  ByteWriter w;
};

}  // namespace zv
