#pragma once

namespace zv {

void InstallTypedResources();

}  // namespace zv
