/*
 * Turns document records into paths of the host and back, and moves whole files between disk and
 * memory. A library is read at once, worked on in a private file and put back as a whole, while an
 * open, locked descriptor marks it as being changed.
 */
#include "design/toolkit/objectlib/library_files.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "toolbox/system/files/fork_replacer.h"

namespace zv {

std::string PathOf(const FSSpec& document) {
  FSRef item;
  std::string path;
  return FSpMakeFSRef(document, &item) == 0 && FSRefMakePath(item, &path) == 0 ? path : "";
}

FSSpec SpecOf(const std::string& path) {
  FSRef item;
  FSSpec spec;
  if (FSPathMakeRef(path, &item) == 0) FSGetCatalogInfo(item, kCatNone, nullptr, nullptr, &spec);
  return spec;
}

std::optional<std::string> ReadDocument(const std::string& path) {
  std::error_code error;
  if (!std::filesystem::is_regular_file(path, error)) return {};
  const uintmax_t size = std::filesystem::file_size(path, error);
  if (error || size > INT32_MAX) return {};
  std::string bytes(size, '\0');
  std::ifstream file(path, std::ios::binary);
  if (!file.read(bytes.data(), static_cast<std::streamsize>(size))) return {};
  return bytes;
}

std::string MakePrivateFile(std::string_view bytes) {
  std::error_code none;
  std::string path = (std::filesystem::temp_directory_path(none) / "library-XXXXXX").string();
  // Puts the real name into `path` and makes the file with rights for its owner alone, which the
  // stream below keeps.
  const int file = mkstemp(path.data());
  if (file < 0) return {};
  close(file);
  std::ofstream written(path, std::ios::binary | std::ios::trunc);
  written.write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
  written.close();
  // Tested after closing, since buffered bytes may fail to be written only then.
  if (written) return path;
  unlink(path.c_str());
  return {};
}

int HoldDocument(const FSSpec& document) {
  const std::string path = PathOf(document);
  // Asked separately, because the file is opened just for reading; the lock needs no more.
  if (access(path.c_str(), W_OK) != 0) return -1;
  const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  // Doesn't wait. A second open of the same document is refused within this program, too.
  if (file < 0 || flock(file, LOCK_EX | LOCK_NB) == 0) return file;
  close(file);
  return -1;
}

OSErr ReplaceDocument(const FSSpec& document, std::string_view bytes) {
  const PStr<63> name = PView(document.name);
  return ReplaceFork({.volume = document.vRefNum,
                      .folder = document.parID,
                      .path = name,
                      .type = kLibraryType,
                      .creator = kLibraryCreator},
                     bytes);
}

}  // namespace zv
