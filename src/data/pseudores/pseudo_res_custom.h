// The file beside the structure that holds what users make of its forms.
#pragma once

#include <memory>

#include "data/pseudores/pseudo_res_file.h"
#include "data/pseudores/stored_table.h"

namespace zv {

// Belongs to the structure's file and is in no chain: searches by type and id don't find what it
// has, searches by handle do. Until something is written there may be no such file; it is then made
// on this machine.
class CPseudoCustResFile final : public CPseudoResFile {
 public:
  CPseudoCustResFile(const FSSpec& spec, OSType creator)
      : CPseudoResFile(spec, false), fCreator(creator) {}

  OSType GetFileType() const override { return "BASA"_4; }

  // The server's, if it has one. When it couldn't be opened before, this tries again. False: nobody
  // knows what it holds.
  [[nodiscard]] bool OpenIfOnServer();

  // As ChangeStoredTable, of a table in this file.
  [[nodiscard]] OSErr ChangeTable(PseudoResKey key, const TableChange& change);

  [[nodiscard]] bool AddResource(OwnedHandle&& data, PseudoResKey key, bool isOurs = true) override;
  [[nodiscard]] bool AddResourceData(std::string_view data, PseudoResKey key,
                                     uint32_t date = 0) override;

 private:
  [[nodiscard]] bool EnsureCreated();
  [[nodiscard]] OSErr Lock(PseudoResKey key);  // waits for other clients
  [[nodiscard]] OSErr ChangeLocked(PseudoResKey key, const TableChange& change);

  const OSType fCreator;
  ProcessLock fOpening, fChanging;
};

// That of the structure; made when the owner has none yet.
CPseudoCustResFile& OpenCustomPseudoResFile(CPseudoResFile& owner, OSType creator);

}  // namespace zv
