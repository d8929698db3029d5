// Asking the user for files and folders. Other processes run meanwhile. Null: the user cancelled,
// or the dialog could not be shown.
#pragma once

#include <memory>
#include <vector>

#include "toolbox/system/files/dialog_filter.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/folder.h"

namespace zv {

// `all` receives every file chosen, where several may be.
std::unique_ptr<VFile> NavGetFile(VGetFileDialogFilter& filter,
                                  std::vector<std::unique_ptr<VFile>>* all = nullptr);
// The file isn't made yet. Its type is that of the format chosen.
std::unique_ptr<VFile> NavPutFile(const VString& defaultName, VPutFileDialogFilter& filter);
std::unique_ptr<VFolder> NavChooseFolder(VGetFolderDialogFilter& filter);

}  // namespace zv
