#include "forms/grid/install_grids.h"

#include "forms/grid/list_box_object.h"

namespace zv {

void InstallGrids() {
  RegisterObjectChunk(
      "GDTL"_4, []() -> std::unique_ptr<LayoutObject> { return std::make_unique<VLayoutGrid>(); });
}

}  // namespace zv
