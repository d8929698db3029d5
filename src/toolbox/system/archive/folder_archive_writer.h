// Makes archives of whole folders; see folder_archive.h.
#pragma once

#include "toolbox/system/archive/folder_archive_format.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/folder.h"

namespace zv {

// 0 or a FileError. All files below the folder, in the order of their names; empty folders are left
// out. For the segment size see VFileStreamCutter.
int32_t WriteFolderArchive(const VFolder& folder, VFile& archive,
                           const FolderArchiveLayers& layers = {}, uint32_t segmentSize = 0);

}  // namespace zv
