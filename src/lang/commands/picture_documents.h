#pragma once

namespace zv {

void InstallPictureDocuments();

}  // namespace zv
