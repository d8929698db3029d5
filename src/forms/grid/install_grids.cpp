#include "forms/grid/install_grids.h"

#include "forms/grid/form_grid.h"
#include "forms/grid/list_box_object.h"

namespace zv {

void InstallGrids() {
  RegisterFormObjectKind(kListBoxObject,
                         [](VFormContext& form, FormObjectRecord& record,
                            int32_t part) -> std::unique_ptr<VFormObject> {
                           return std::make_unique<VFormGrid>(form, *AsListBoxRecord(&record),
                                                              part);
                         });
  RegisterObjectChunk(
      "GDTL"_4, []() -> std::unique_ptr<LayoutObject> { return std::make_unique<VLayoutGrid>(); });
}

}  // namespace zv
