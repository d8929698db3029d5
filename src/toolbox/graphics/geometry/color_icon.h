// Colour icons as shapes.
#pragma once

#include <cstdint>

#include "toolbox/core/resource_source.h"
#include "toolbox/graphics/geometry/shapes.h"

namespace zv {

class VString;

// At (0, 0) with the size of its image. Stays empty when there is no such icon.
class VIcon : public VShape {
 public:
  static constexpr int32_t kNoIcon = -1;

  // From the application's own resources when the file, which may be null, has none.
  VIcon(ResourceSource* file, int16_t id);
  VIcon(ResourceSource* file, const VString& name);
  ~VIcon() override;
  VIcon(const VIcon&) = delete;
  VIcon& operator=(const VIcon&) = delete;

  CIconHandle GetIcon() const { return fIcon; }          // null: none; stays this object's
  int32_t GetResourceID() const { return fResourceID; }  // kNoIcon: no icon has that name

 private:
  void SetIcon(CIconHandle icon);

  int32_t fResourceID;
  CIconHandle fIcon = nullptr;
};

}  // namespace zv
