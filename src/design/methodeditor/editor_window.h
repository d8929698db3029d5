// The windows in which methods are written. They open as the documents of 'CCZv'
// (design_document.h): from the Explorer, after an error, and from whatever has a method.
#pragma once

namespace zv {

void InstallMethodEditor();

}  // namespace zv
