// The web folder, and finding files in it. What visitors ask for never leads out of it, whatever
// they write and whatever links it holds.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

#include "platform/files/file_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

// One that is open to be read.
class WebFile {
 public:
  WebFile() = default;
  ~WebFile() { Close(); }
  WebFile(const WebFile&) = delete;
  WebFile& operator=(const WebFile&) = delete;

  const std::string& Path() const { return fPath; }  // on disk, without links
  std::string_view Name() const;
  int64_t Size() const { return fSize; }
  int64_t Modified() const { return fModified; }  // universal seconds since 1970

  // What is left, at most so many bytes. False: it can't be read.
  bool Read(std::string& bytes, size_t most);
  void Close();

 private:
  friend OSErr WebFindFile(const FSRef& start, std::string_view url, WebFile& file);
  friend class RecentlyFound;
  bool Open(const std::string& path);

  std::string fPath;
  int fDescriptor = -1;
  std::pair<uint64_t, uint64_t> fIdentity;  // while the file is on its disk
  int64_t fSize = 0, fModified = 0;
};

// By the path of an address, from a folder on. 0, or kErrNotFound for all that visitors may not
// see.
OSErr WebFindFile(const FSRef& start, std::string_view url, WebFile& file);
bool WebHasFile(const FSRef& start, std::string_view url);  // or had it a moment ago

// The root of the web server, by the settings. A single folder that is missing is made, with a
// first page in it, when asked. False: there is none, and no file is found.
bool WebResolveRootFolder(bool create);
const FSRef& WebRootFolder();

// A path of the language's methods, with "/" between its folders: from a volume when it begins with
// "/", else from the default folder or, when there is one, from `current`.
OSErr WebFolderFromPath(std::string_view path, const FSRef* current, FSRef& folder);
std::string FolderPathText(const FSRef& folder);  // with ":" at the end

}  // namespace zv
