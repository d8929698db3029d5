// A walk over the operations of a picture, without drawing it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/base/bytes.h"

namespace zv {

class PictureScan {
 public:
  explicit PictureScan(std::string_view picture);  // as pictures lie in memory

  // The next operation. False: as below.
  bool Next(uint16_t& operation);
  // The next operation of this kind. False: there is none before the end, or before something that
  // tells no length.
  bool Find(uint16_t operation);
  size_t GetPlace() const { return fPlace; }  // of its number, in the picture

 private:
  bool SkipData(uint16_t operation);
  void SkipPattern();
  void SkipPackedBits();
  bool SkipDirectBits();
  void SkipRows(uint32_t rowBytes, int32_t rows);

  ByteReader fData;
  size_t fPlace = 0;
};

// Photographs and the like, which only some programs can show.
bool HasCompressedImage(std::string_view picture);

// The picture is dots: it draws images in their own size, and nothing else.
bool IsPictureOfImages(std::string_view picture);

// Some programs write colours of 16 bits as if each part had more than 8, which others can't read.
// Answers whether anything was changed.
bool LimitPictureComponents(std::string& picture);

}  // namespace zv
