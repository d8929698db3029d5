// The resource file that older libraries have beside them: the fork of the document, or "Parts.RSR"
// beside "Parts.ZIL". Their objects name texts and pictures in there.
#pragma once

#include <cstdint>
#include <vector>

#include "design/common/object_parcel.h"
#include "platform/files/catalog.h"

namespace zv {

class CompanionFile {
 public:
  explicit CompanionFile(const FSSpec& document);
  ~CompanionFile();
  CompanionFile(const CompanionFile&) = delete;
  CompanionFile& operator=(const CompanionFile&) = delete;

  bool IsOpen() const { return fFile != -1; }
  // What of it the objects name.
  ObjectAssets Read(const std::vector<ObjectRef>& objects) const;

 private:
  const int16_t fBefore;
  int16_t fFile = -1;
};

}  // namespace zv
