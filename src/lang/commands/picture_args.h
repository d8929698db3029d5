// Pictures as commands take and give them: without the six bytes that end them in fields and
// variables.
#pragma once

#include "lang/interp/run/dispatcher.h"
#include "lang/interp/run/picture_operators.h"
#include "platform/draw/draw_types.h"

namespace zv {

// Null: the argument holds no picture.
OwnedHandle PictureOf(const CommandParams& params, int n);
// Zeros: the argument holds no picture.
PictureTrailer TrailerOf(const CommandParams& params, int n);
// False: there is none, or no memory for it.
bool AssignPicture(const CommandParams& params, int n, OwnedHandle picture,
                   const PictureTrailer& trailer = {});

inline PicHandle AsPicture(const OwnedHandle& picture) {
  return reinterpret_cast<PicHandle>(picture.get());
}

// What the pixels of the current port show there. Null: no memory.
OwnedHandle RecordPixels(const Rect& box);

// Of the first four characters; "jpeg" is the format 'JPEG'. 0: there are fewer.
OSType FormatOf(std::string_view code);
// The same for compressors, where it is the other way round.
OSType CompressorOf(std::string_view code);

}  // namespace zv
