// Small images of library pictures, as lists show them. Each is made when it first shows.
#pragma once

#include <cstdint>
#include <map>

#include "platform/draw/draw_bits.h"

namespace zv {

class Thumbnails {
 public:
  explicit Thumbnails(int size) : fSize(size) {}

  // In the current port, in the middle of the square. One that is missing draws nothing.
  void Draw(int16_t picture, Point topLeft);
  void Forget() { fKnown.clear(); }
  int GetSize() const { return fSize; }
  void SetSize(int size);

 private:
  OwnedWorld Make(int16_t picture) const;  // null: there is no such picture

  int fSize;
  std::map<int16_t, OwnedWorld> fKnown;
};

}  // namespace zv
