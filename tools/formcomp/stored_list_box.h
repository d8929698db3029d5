#pragma once

// A list box is stored as a run of chunks: its own, its settings, and several for each column.

#include <array>

#include "platform/base/bytes.h"
#include "tools/formcomp/form_description.h"

namespace zv {

void PutListBox(ByteWriter& out, const FormItem& box, int16_t look);

class ListBoxReader {
 public:
  void Begin(ByteReader& chunk, FormItem& box);  // its own chunk, behind the frame
  // False: the chunk is none of a list box.
  bool ReadChunk(uint32_t id, ByteReader& chunk, FormItem& box);

 private:
  void TakeFormat(ByteReader& chunk);

  FormItem fColumn;                          // what has come of the next one
  std::array<uint8_t, 3> fBuiltInFormats{};  // before its type is known
  bool fBoxIsRead = false;                   // fonts and colours are those of columns from then on
};

}  // namespace zv
