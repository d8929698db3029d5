#include "lang/interp/process/resource_files.h"

#include <algorithm>
#include <vector>

#include "lang/interp/process/task_user.h"
#include "net/link/database_steps.h"
#include "net/link/structure_cache.h"
#include "shell/base/locations.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/spec_files.h"

namespace zv {
namespace {

constexpr int16_t kNone = -1;

struct OpenFile {
  int16_t number;
  bool wasOpen;
  int openings = 1;
};
std::vector<OpenFile> gFiles;  // of methods, in the order in which they were opened
int16_t gStructureFile = kNone;

auto Find(int32_t number) { return std::ranges::find(gFiles, number, &OpenFile::number); }

void Close(const OpenFile& file) {
  UpdateResFile(file.number);
  if (!file.wasOpen) CloseResFile(file.number);
}

// A server needs to have none.
bool OpenStructureResFile() {
  const StResFile before(CurResFile());
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(kClientLocalFolder, false);
  FSSpec file;
  if (folder && VFile(*folder, StructureFileName()).GetFSSpec(file) == 0)
    gStructureFile = OpenResourceForkOfFile(file, kPermRead);
  return true;
}

void CloseFiles(bool) {
  for (const OpenFile& file : std::exchange(gFiles, {})) Close(file);
  if (gStructureFile != kNone) CloseResFile(std::exchange(gStructureFile, kNone));
}

}  // namespace

void UseStructureResFile() {
  const TaskUser* user = CurrentTaskUser();
  if (user && user->inDialog && !user->formDialog) return;
  const int16_t file = gFiles.empty() ? gStructureFile : gFiles.back().number;
  if (file != kNone) UseResFile(file);
}

OSErr OpenLanguageResFile(const FSSpec& file, int16_t& number) {
  const StResFile before(CurResFile());
  FSRef item;
  if (const OSErr error = FSpMakeFSRef(file, &item)) return error;
  const bool wasOpen = FSResourceFileAlreadyOpen(item, &number);
  if (!wasOpen) number = OpenResourceForkOfFile(file, kPermReadWrite);
  if (number == kNone) number = OpenResourceForkOfFile(file, kPermRead);
  if (number == kNone) return ResError() ? ResError() : OSErr{kNone};
  const auto known = Find(number);
  known == gFiles.end() ? gFiles.push_back({number, wasOpen}) : void(++known->openings);
  return 0;
}

bool IsLanguageResFile(int32_t number) { return Find(number) != gFiles.end(); }

void CloseLanguageResFile(int32_t number) {
  const auto found = Find(number);
  if (found == gFiles.end()) return;
  if (--found->openings > 0) return UpdateResFile(found->number);
  const OpenFile file = *found;
  gFiles.erase(found);
  Close(file);
}

void InstallLanguageResFiles() {
  AtDatabaseOpen(kOpenStructureFile, OpenStructureResFile);
  AtDatabaseClose(kCloseLanguageFiles, CloseFiles);
}

}  // namespace zv
