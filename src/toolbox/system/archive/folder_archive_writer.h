// Makes archives of whole folders; see folder_archive.h.
#pragma once

#include "toolbox/system/archive/folder_archive_format.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/folder.h"

namespace zv {

enum class ArchivedFolder : bool {
  kContents,    // unpacked, its files lie in the folder that receives them
  kWithFolder,  // they lie in one of its name there
};

// 0 or a FileError. All files below the folder, in the order of their names; empty folders are left
// out. For the segment size see VFileStreamCutter.
int32_t WriteFolderArchive(const VFolder& folder, VFile& archive,
                           const FolderArchiveLayers& layers = {}, uint32_t segmentSize = 0,
                           ArchivedFolder what = ArchivedFolder::kContents);

}  // namespace zv
