/*
 * Keeps the list of resource files that methods have opened, and chooses the one in which
 * resources are looked for. Each entry holds one opener for each time the file was opened, so
 * openings and closings are counted per opener. CurrentFile searches the list from its end and
 * falls back on the structure file, which comes and goes with the database. Closing goes through
 * CloseOnce, both for a method's own call and at the end of a process; closing the database
 * empties the whole list.
 */
#include "lang/interp/process/resource_files.h"

#include <algorithm>
#include <vector>

#include "lang/interp/process/task_user.h"
#include "net/link/database_steps.h"
#include "net/link/structure_cache.h"
#include "shell/base/locations.h"
#include "toolbox/core/run_state.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/spec_files.h"

namespace zv {
namespace {

constexpr int16_t kNone = -1;

constexpr ProcessNumber kProgram = 0;

struct OpenFile {
  int16_t number;
  bool wasOpen;
  std::vector<ProcessNumber> openers;  // one for each time: kProgram, or the process of a visitor

  bool IsOpenFor(ProcessNumber opener) const {
    return std::ranges::find(openers, opener) != openers.end();
  }
};
std::vector<OpenFile> gFiles;  // of methods, in the order in which they were opened
int16_t gStructureFile = kNone;

// Files that one visitor's methods have opened answer nobody else.
ProcessNumber Opener() { return gServesVisitor() ? gProcesses.Current() : kProgram; }

// Searches backwards, so the file added last wins. A visitor also finds files opened for the
// program, but none of another visitor.
int16_t CurrentFile() {
  const auto last = std::ranges::find_if(gFiles.rbegin(), gFiles.rend(), [](const OpenFile& file) {
    return file.IsOpenFor(kProgram) || file.IsOpenFor(Opener());
  });
  return last == gFiles.rend() ? gStructureFile : last->number;
}

auto Find(int32_t number) { return std::ranges::find(gFiles, number, &OpenFile::number); }

void Close(const OpenFile& file) {
  UpdateResFile(file.number);
  if (!file.wasOpen) CloseResFile(file.number);
}

// Takes back one opening. Openers {0, 0} become {0}, and the file is merely written; the next call
// removes the entry and closes it. An opener that isn't in the list changes nothing.
void CloseOnce(int32_t number, ProcessNumber opener) {
  const auto found = Find(number);
  if (found == gFiles.end()) return;
  const auto opening = std::ranges::find(found->openers, opener);
  if (opening == found->openers.end()) return;
  found->openers.erase(opening);
  if (!found->openers.empty()) return UpdateResFile(found->number);
  // Copied first, because erasing the entry makes `found` invalid.
  const OpenFile file = *found;
  gFiles.erase(found);
  Close(file);
}

void CloseFilesOf(ProcessNumber process) {
  // Goes through a copy, as CloseOnce changes gFiles. A process that opened a file twice is in
  // `openers` twice and so closes it twice.
  for (const OpenFile& file : std::vector(gFiles))
    for (const ProcessNumber opener : file.openers)
      if (opener == process) CloseOnce(file.number, process);
}

int64_t CountOpenings(int16_t number) {
  const auto found = Find(number);
  return found == gFiles.end() ? 0 : std::ranges::count(found->openers, Opener());
}

// A server needs to have none.
bool OpenStructureResFile() {
  // Opening a resource file can change the current one; this puts the earlier one back.
  const StResFile before(CurResFile());
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(kClientLocalFolder, false);
  FSSpec file;
  if (folder && VFile(*folder, StructureFileName()).GetFSSpec(file) == 0)
    gStructureFile = OpenResourceForkOfFile(file, kPermRead);
  return true;
}

void CloseFiles(bool) {
  // The list is emptied before the files are closed, whatever the number of openers left.
  for (const OpenFile& file : std::exchange(gFiles, {})) Close(file);
  if (gStructureFile != kNone) CloseResFile(std::exchange(gStructureFile, kNone));
}

}  // namespace

void UseStructureResFile() {
  const TaskUser* user = CurrentTaskUser();
  // The program's own dialogs keep their current file; those of forms use the database's.
  if (user && user->inDialog && !user->formDialog) return;
  if (const int16_t file = CurrentFile(); file != kNone) UseResFile(file);
}

OSErr OpenLanguageResFile(const FSSpec& file, int16_t& number) {
  const StResFile before(CurResFile());
  FSRef item;
  if (const OSErr error = FSpMakeFSRef(file, &item)) return error;
  const bool wasOpen = FSResourceFileAlreadyOpen(item, &number);
  if (!wasOpen) number = OpenResourceForkOfFile(file, kPermReadWrite);
  // A file that can't be opened for writing may still be read.
  if (number == kNone) number = OpenResourceForkOfFile(file, kPermRead);
  if (number == kNone) return ResError() ? ResError() : OSErr{kNone};
  // Counted before this opening is added: with 1 earlier and 2 now, the lambda closes one and
  // stops.
  PutBackAfterRun(nullptr, [number, before = CountOpenings(number)] {
    while (CountOpenings(number) > before) CloseLanguageResFile(number);
  });
  // A file opened again keeps its first entry. By then it is found open because of that entry, and
  // taking over the new `wasOpen` would leave it open for good.
  if (Find(number) == gFiles.end()) gFiles.push_back({number, wasOpen, {}});
  Find(number)->openers.push_back(Opener());
  return 0;
}

bool IsLanguageResFile(int32_t number) { return Find(number) != gFiles.end(); }

void CloseLanguageResFile(int32_t number) { CloseOnce(number, Opener()); }

void InstallLanguageResFiles() {
  AtDatabaseOpen(kOpenStructureFile, OpenStructureResFile);
  AtDatabaseClose(kCloseLanguageFiles, CloseFiles);
  AtProcessEnd(kCloseDocumentsStep, CloseFilesOf);
}

}  // namespace zv
