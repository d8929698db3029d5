// A picture as a shape, which a painter draws.
#pragma once

#include <memory>

#include "toolbox/core/resource_source.h"
#include "toolbox/graphics/geometry/shapes.h"
#include "toolbox/graphics/pictures/image_data.h"

namespace zv {

class VString;

// Where the picture stands in the rectangle of its shape. Stored with forms and reports.
enum PictureFormat : int16_t {
  kPictureInCorner = 1,  // in its own size, cut at the right and the bottom
  kPictureInCentre = 2,  // in its own size, cut around
  kPictureAsTiles = 3,
  kPictureFittedToCorner = 4,  // as large as it fits without being distorted
  kPictureStretched = 5,
  kPictureFittedToCentre = 6,
};

class VPicture : public VShape {
 public:
  // At (0, 0) with the size of the picture.
  explicit VPicture(std::unique_ptr<VImageData> data = nullptr);
  // The 'PICT' resource of the name, or of the id when there is no name. Stays empty without one.
  VPicture(ResourceSource& file, int16_t id, const VString* name = nullptr);

  VImageData* GetData() const { return fData.get(); }  // null: none
  void SetData(std::unique_ptr<VImageData> data);      // the shape keeps its size

  int16_t format = kPictureInCorner;  // unknown ones are as this
  bool isTransparent = false;         // white lets through what lies under it

 private:
  std::unique_ptr<VImageData> fData;
};

}  // namespace zv
