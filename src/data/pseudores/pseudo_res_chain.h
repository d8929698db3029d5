// The files of structure resources that exist, and the chain of those that are searched.
#pragma once

#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include "data/pseudores/pseudo_res_file.h"
#include "toolbox/core/processes.h"

namespace zv {

constexpr ResType kLibraryFileKind = "ZvLB"_4;

class CPseudoResManager {
 public:
  // Every file enters itself while it exists.
  void RegisterPseudoResFile(CPseudoResFile* file) { fAll.push_back(file); }
  void UnregisterPseudoResFile(CPseudoResFile* file) { std::erase(fAll, file); }
  int16_t NextPseudoResFileNumber();

  // An open file becomes the head of the chain and the current file of the process.
  CPseudoResFile& Link(std::unique_ptr<CPseudoResFile> file);
  void Close(CPseudoResFile& file, bool update);

  CPseudoResFile* Current() const;  // null: there is none
  void Use(const CPseudoResFile& file);
  CPseudoResFile* StructureFile() const {
    CPseudoResFile* lent = *fLent == 0 ? nullptr : GetPseudoResFileObject(*fLent);
    return lent ? lent : fStructure;
  }
  void SetStructurePseudoResFile(CPseudoResFile* file);

  // Which file is the structure for the running process, see lent_structure.h. 0: the database's
  // own. Answers the one before.
  int16_t LendStructure(int16_t file) { return std::exchange(*fLent, file); }
  bool IsStructureLent() const { return *fLent != 0; }

  // The first for which the test holds, of the current file and those opened before it. What can be
  // lent stands alone.
  template <class Test>
  CPseudoResFile* FindFromCurrent(const Test& test) const {
    CPseudoResFile* current = Current();
    if (current && StandsAlone(*current)) return test(*current) ? current : nullptr;
    bool isReached = false;
    for (size_t i = fChain.size(); i-- > 0;) {
      isReached |= fChain[i].get() == current;
      if (isReached && !StandsAlone(*fChain[i]) && test(*fChain[i])) return fChain[i].get();
    }
    return nullptr;
  }
  // The same of all that exist, or of the whole chain, newest first.
  template <class Test>
  CPseudoResFile* FindAmongAll(const Test& test) const {
    for (size_t i = fAll.size(); i-- > 0;)
      if (test(*fAll[i])) return fAll[i];
    return nullptr;
  }
  template <class Test>
  CPseudoResFile* FindInChain(const Test& test) const {
    for (size_t i = fChain.size(); i-- > 0;)
      if (test(*fChain[i])) return fChain[i].get();
    return nullptr;
  }

  CPseudoResFile* GetPseudoResFileObject(int16_t number) const;
  CPseudoResFile* FindPseudoResFileByServerRef(int32_t reference) const;
  CPseudoResFile* FileOf(Handle resource) const;
  CPseudoResFile* FileWith(PseudoResKey key, bool includeProtected = true) const;

 private:
  std::vector<CPseudoResFile*> fAll;                    // oldest first
  std::vector<std::unique_ptr<CPseudoResFile>> fChain;  // the same
  static bool StandsAlone(const CPseudoResFile& file) { return file.Kind() == kLibraryFileKind; }

  CPseudoResFile* fStructure = nullptr;
  int16_t fLastNumber = 0;
  mutable PerProcess<int16_t> fLent;
  mutable PerProcess<int16_t>
      fCurrent;  // 0, or the number of a file that is closed: the structure's
};
// Never destroyed: the platform, which files need to close, may be gone by then.
inline CPseudoResManager& gPseudoResManager = *new CPseudoResManager;

}  // namespace zv
