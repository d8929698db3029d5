#pragma once

namespace zv {

void InstallGrids();  // enters list boxes among the objects of forms

}  // namespace zv
