// Walking the entries of one folder.
#pragma once

#include <cstdint>
#include <memory>

#include "platform/files/catalog.h"
#include "toolbox/system/files/path.h"

namespace zv {

class VFile;

enum FolderWalk : uint32_t {
  kWalkFolders = 0x02,
  kWalkFiles = 0x04,
  kWalkInvisible = 0x08,  // those too
  // Aliases are replaced by what they lead to; those that lead nowhere are judged themselves.
  kWalkResolveAliases = 0x10,
};

// Gives the entries as the folder was at First, in the order of their names; null at the end. Those
// deleted since are left out.
class VFileIterator final {
 public:
  // Files may be limited to a type of our own.
  VFileIterator(const VFolder& folder, uint32_t options, OSType type = 0);
  ~VFileIterator();
  VFileIterator(const VFileIterator&) = delete;
  VFileIterator& operator=(const VFileIterator&) = delete;

  std::unique_ptr<VPath> First();
  std::unique_ptr<VPath> Next();  // the first one when the walk hasn't begun
  int32_t GetPosition() const { return fPosition; }
  bool IsAtEnd() const { return fIsAtEnd; }

 private:
  struct Entry;
  std::unique_ptr<VPath> Advance();
  std::unique_ptr<VPath> Accept(Entry entry) const;
  void Close();

  FSRef fFolder;
  VText fFolderPath;
  bool fFolderExists;
  uint32_t fOptions;
  OSType fType;
  FSIterator fIterator = nullptr;
  int32_t fPosition = 0;
  bool fIsAtEnd = false;
};

}  // namespace zv
