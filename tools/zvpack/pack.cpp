/*
 * Writes a folder's archive under a temporary name, the wanted one plus ".new", and renames it
 * only when the writer returns 0, so an archive already there stays as it was until then.
 */
#include "tools/zvpack/pack.h"

#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "platform/files/catalog.h"
#include "toolbox/system/archive/folder_archive_writer.h"

namespace zv {
namespace {

FSRef ReferenceTo(const std::filesystem::path& path) {
  FSRef reference;
  if (FSPathMakeRef(path.string(), &reference) != 0)
    throw std::runtime_error(path.string() + ": can't be found");
  return reference;
}

}  // namespace

void PackBundle(const std::string& bundle, const std::string& archive) {
  namespace fs = std::filesystem;
  // Without a slash at its end, which would be an empty name.
  const fs::path folder = fs::weakly_canonical(bundle);
  if (!fs::is_directory(folder)) throw std::runtime_error(bundle + ": is no folder");
  const std::string unfinished = archive + ".new";
  // Creates the file empty, because ReferenceTo below throws for a path that FSPathMakeRef can't
  // resolve.
  if (!std::ofstream(unfinished)) throw std::runtime_error(archive + ": can't be written");
  int32_t error;
  {
    VFile file(ReferenceTo(fs::absolute(unfinished)));
    error = WriteFolderArchive(VFolder(ReferenceTo(folder)), file, {.compressed = true}, 0,
                               ArchivedFolder::kWithFolder);
  }
  // The block above has ended, so the VFile is destroyed before its file is renamed or removed.
  if (error == 0) return fs::rename(unfinished, archive);
  fs::remove(unfinished);
  throw std::runtime_error(bundle + ": can't be packed, error " + std::to_string(error));
}

}  // namespace zv
