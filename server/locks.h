#pragma once

// Who has which record in hand.

#include <cstdint>
#include <map>
#include <utility>

namespace zv::server {

class Locks {
 public:
  // False when another process has it.
  bool Take(int16_t process, int table, int32_t record);
  void Release(int16_t process, int table, int32_t record);
  // A record put aside while the process works on another one keeps its lock. The same record may
  // be put aside again meanwhile: its lock lasts until each of them was pulled or released.
  void Push(int16_t process, int table, int32_t record);
  void Pull(int16_t process, int table, int32_t record);
  void ReleasePushed(int16_t process, int table, int32_t record);
  // Until the process's transaction ends.
  void Keep(int16_t process, int table, int32_t record);
  void EndTransaction(int16_t process);

  void ReleaseOthers(int16_t process, int table, int32_t record);
  void ReleaseAll(int16_t process);
  int16_t Holder(int table, int32_t record) const;  // 0: nobody
  int CountHeldBy(int16_t process) const;
  bool IsHeldByOther(int16_t process, int table, int32_t record) const;

 private:
  struct Lock {
    int16_t process = 0;
    bool isCurrent = false, isChanged = false;
    uint32_t pushed = 0;  // how often it was put aside
  };
  using Key = std::pair<int, int32_t>;

  Lock* Find(int16_t process, int table, int32_t record);
  void DropIfFree(int table, int32_t record);
  template <class Change>
  void ForProcess(int16_t process, const Change& change);

  std::map<Key, Lock> fLocks;
};

}  // namespace zv::server
