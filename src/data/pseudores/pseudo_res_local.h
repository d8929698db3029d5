// Structure resources in a file on this machine.
#pragma once

#include <memory>

#include "data/pseudores/pseudo_res_blocks.h"
#include "data/pseudores/pseudo_res_names.h"
#include "data/pseudores/pseudo_res_store.h"

namespace zv {

// Something waits to be written.
inline bool gLocalPseudoResChanged = false;

class LocalPseudoResStore final : public PseudoResStore {
 public:
  LocalPseudoResStore(PseudoResMap& map, std::unique_ptr<PseudoResBlocks> blocks)
      : PseudoResStore(map), fBlocks(std::move(blocks)) {}

  [[nodiscard]] OSErr ReadMap();

  bool IsLocal() const override { return true; }
  [[nodiscard]] OSErr Load(PseudoResKey key) override;
  [[nodiscard]] OSErr Add(PseudoResKey key, OwnedHandle& data, bool isOurs) override;
  [[nodiscard]] OSErr Write(PseudoResKey key) override;
  [[nodiscard]] OSErr Remove(PseudoResKey key) override;
  [[nodiscard]] OSErr SetName(PseudoResKey key, PView name) override;
  int16_t GetIDByName(ResType type, PView name) override;
  int16_t UniqueID(ResType type) override;

  // On disk at once, and not kept in memory.
  [[nodiscard]] OSErr AddData(PseudoResKey key, std::string_view data, uint32_t date);
  // As it lies in the file, but for its byte order.
  OwnedHandle ReadCopy(const PseudoResEntry& entry, OSErr& error) const;
  void Forget(PseudoResKey key);

  [[nodiscard]] OSErr WriteChangedData();
  [[nodiscard]] OSErr Update();
  [[nodiscard]] OSErr Close();  // gives up the mark that the file is in use

  PseudoResBlocks& Blocks() { return *fBlocks; }

 private:
  [[nodiscard]] OSErr LoadEntry(PseudoResEntry& entry);
  [[nodiscard]] OSErr Fit(PseudoResEntry& entry, int64_t dataSize);
  [[nodiscard]] OSErr WriteBlock(const PseudoResEntry& entry, std::string data);
  [[nodiscard]] OSErr WriteMap();
  PseudoResNames Names();
  void Drop(PseudoResEntry& entry);
  void NoteMapChange() { fMapChanged = gLocalPseudoResChanged = true; }

  const std::unique_ptr<PseudoResBlocks> fBlocks;
  bool fMapChanged = false;
  bool fIsWhole = true;  // the last update reached the disk
};

}  // namespace zv
