// Structure resources on the server. What was fetched is kept in a file on this machine too, so
// that the next connection need not fetch it again.
#pragma once

#include <memory>

#include "data/pseudores/pseudo_res_file.h"
#include "data/pseudores/pseudo_res_store.h"
#include "net/link/server_connection.h"

namespace zv {

// The structure's file, which becomes the current one. 0: it can't be had.
int16_t OpenServerPseudoResFile(const FSSpec& cache);

class ServerPseudoResStore final : public PseudoResStore {
 public:
  ServerPseudoResStore(PseudoResMap& map, int32_t file) : PseudoResStore(map), fFile(file) {}
  ~ServerPseudoResStore() override;

  [[nodiscard]] OSErr LoadServerMap();
  // `fileType` is for a new one.
  void OpenCache(const FSSpec& spec, OSType fileType);
  void CloseCache(bool update);

  bool IsLocal() const override { return false; }
  [[nodiscard]] OSErr Load(PseudoResKey key) override;
  [[nodiscard]] OSErr Add(PseudoResKey key, OwnedHandle& data, bool isOurs) override;
  [[nodiscard]] OSErr Write(PseudoResKey key) override;
  [[nodiscard]] OSErr Remove(PseudoResKey key) override;
  [[nodiscard]] OSErr SetName(PseudoResKey key, PView name) override;
  int16_t GetIDByName(ResType type, PView name) override;
  int16_t UniqueID(ResType type) override;

  // The first ones of a type, in one exchange.
  std::vector<IndexedPseudoResource> LoadSeveral(ResType type, int32_t count, OSErr& error);
  void LoadTogether(bool (*isWanted)(const PseudoResMap::TypeList&),
                    std::vector<ServerRequest> others);
  [[nodiscard]] OSErr LoadForEdit(PseudoResKey key, bool& lockedByOther);
  int16_t WhoLocked(PseudoResKey key, OSErr& error);
  [[nodiscard]] OSErr GiveLockBack(PseudoResKey key);
  void TakeNotice(PseudoResKey key, int16_t kind);

 private:
  [[nodiscard]] OSErr Fetch(PseudoResKey key, bool forEdit, bool& lockedByOther);
  [[nodiscard]] OSErr Take(PseudoResKey key, OwnedHandle data, uint32_t date);
  bool TakeFromCache(PseudoResEntry& entry);
  void ForgetInCache(PseudoResKey key);
  [[nodiscard]] OSErr Send(int16_t request, PseudoResKey key, std::string_view data, bool isOurs);

  const int32_t fFile;  // the server's reference
  std::unique_ptr<CPseudoResFile> fCache;
};

// A sign of life, so that the server can tell what others changed: before whatever may be answered
// from memory again and again.
void KeepPseudoResFresh();

}  // namespace zv
