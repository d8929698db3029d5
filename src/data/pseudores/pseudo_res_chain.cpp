/*
 * Keeps track of the resource files that exist and of which one a process is using. Each file
 * registers itself on construction, while Link gives the chain ownership of it and makes it
 * current. Lookups by number, server reference or handle go through all files, those by key only
 * through what can be searched from the current one.
 */
#include "data/pseudores/pseudo_res_chain.h"

#include <algorithm>

#include "data/pseudores/lent_structure.h"

namespace zv {

StLentStructure::StLentStructure(int16_t file) : fBefore(gPseudoResManager.LendStructure(file)) {}
// Puts back the file that was lent before, so loans may be nested if they end in reverse order, in
// the process that began them.
StLentStructure::~StLentStructure() { gPseudoResManager.LendStructure(fBefore); }
bool IsStructureLent() { return gPseudoResManager.IsStructureLent(); }

int16_t CPseudoResManager::NextPseudoResFileNumber() {
  do {
    // Runs from 1 to 32767 and then starts at 1 again, so 0 stays free to mean no file. Numbers of
    // files that still exist are skipped.
    fLastNumber = static_cast<int16_t>(fLastNumber % INT16_MAX + 1);
  } while (GetPseudoResFileObject(fLastNumber));
  return fLastNumber;
}

CPseudoResFile& CPseudoResManager::Link(std::unique_ptr<CPseudoResFile> file) {
  CPseudoResFile& linked = *fChain.emplace_back(std::move(file));
  Use(linked);
  return linked;
}

void CPseudoResManager::Close(CPseudoResFile& file, bool update) {
  file.Close(update);
  if (&file == fStructure) fStructure = nullptr;
  // This destroys a file of the chain, so the caller's reference is dead afterwards.
  std::erase_if(fChain, [&](const auto& linked) { return linked.get() == &file; });
}

CPseudoResFile* CPseudoResManager::Current() const {
  const int16_t number = *fCurrent;
  const auto used =
      std::ranges::find_if(fChain, [&](const auto& file) { return file->Number() == number; });
  return used == fChain.end() ? StructureFile() : used->get();
}

void CPseudoResManager::Use(const CPseudoResFile& file) {
  const auto isIt = [&](const auto& linked) { return linked.get() == &file; };
  // A file outside the chain, such as a custom file, is silently not made current.
  if (std::ranges::any_of(fChain, isIt)) *fCurrent = file.Number();
}

void CPseudoResManager::SetStructurePseudoResFile(CPseudoResFile* file) {
  fStructure = file;
  if (file) file->SetKind("BAS5"_4);
}

CPseudoResFile* CPseudoResManager::GetPseudoResFileObject(int16_t number) const {
  return FindAmongAll([&](const CPseudoResFile& file) { return file.Number() == number; });
}

CPseudoResFile* CPseudoResManager::FindPseudoResFileByServerRef(int32_t reference) const {
  return FindAmongAll([&](const CPseudoResFile& file) {
    return file.IsOpen() && !file.IsLocal() && file.ServerReference() == reference;
  });
}

CPseudoResFile* CPseudoResManager::FileOf(Handle resource) const {
  return FindAmongAll(
      [&](const CPseudoResFile& file) { return file.FindHandle(resource) != nullptr; });
}

CPseudoResFile* CPseudoResManager::FileWith(PseudoResKey key, bool includeProtected) const {
  return FindFromCurrent(
      [&](const CPseudoResFile& file) { return file.FindEntry(key, includeProtected) != nullptr; });
}

}  // namespace zv
