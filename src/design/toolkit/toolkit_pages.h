// The pages of the toolkit, for InstallToolKit.
#pragma once

#include <memory>

#include "design/toolkit/toolkit_window.h"

namespace zv {

std::unique_ptr<ToolKitWindow> MakeUsersPage();
std::unique_ptr<ToolKitWindow> MakeGroupsPage();
std::unique_ptr<ToolKitWindow> MakeMenusPage();
std::unique_ptr<ToolKitWindow> MakePicturesPage();
std::unique_ptr<ToolKitWindow> MakeTipsPage();
std::unique_ptr<ToolKitWindow> MakeListsPage();
std::unique_ptr<ToolKitWindow> MakeListEditor();  // the same lists in a window of their own
std::unique_ptr<ToolKitWindow> MakeStylesPage();
std::unique_ptr<ToolKitWindow> MakeFormatsPage();

}  // namespace zv
