#include "data/pseudores/stored_table.h"

#include <map>

#include "data/pseudores/edit_lock.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "data/pseudores/pseudo_res_map.h"
#include "platform/base/text_memory.h"
#include "platform/files/file_types.h"

namespace zv {
namespace {

// The server gives a table to the program as a whole; these give it to one of its processes.
std::map<PseudoResKey, ProcessLock> gTurns;

OSErr ErrorOr(OSErr otherwise) { return PseudoResError() != 0 ? PseudoResError() : otherwise; }

// Only what exists can be locked. Who adds it a moment later than another client changes nothing.
bool MakeSureItExists(PseudoResKey key) {
  return FindPseudoResFileOfResource(key.type, key.id) != 0 ||
         PutPseudoResourceNoReplace(OwnedHandle(NewHandle(0)), key.type, key.id);
}

// The server keeps a resource without bytes as two zeros, and so does a table without entries.
std::string BytesOfTable(Handle table) {
  const std::string_view bytes = BytesOfHandle(table);
  return bytes == std::string_view("\0\0", 2) ? std::string() : std::string(bytes);
}

OSErr ChangeInTurn(PseudoResKey key, const TableChange& change, IfHeld ifHeld) {
  const StPseudoResFile structure(StructurePseudoResFile());
  if (!MakeSureItExists(key)) return ErrorOr(kPseudoResNotFound);
  EditLock lock(key.type, key.id);
  if (!lock.IsHeld() && (ifHeld == IfHeld::kGiveUp || !lock.Wait())) return ErrorOr(kErrBusy);
  const std::string before = BytesOfTable(lock.Resource());
  std::string table = before;
  if (const OSErr error = change(table); error != 0) return error;
  if (table == before || PutPseudoResource(table, key.type, key.id)) return 0;
  return ErrorOr(kErrReadOnly);
}

}  // namespace

OSErr ChangeStoredTable(ResType type, int16_t id, const TableChange& change, IfHeld ifHeld) {
  ProcessLock& turn = gTurns[{type, id}];
  if (!turn.Take(ifHeld == IfHeld::kWait ? kNoLimit : 0)) return kErrBusy;
  const OSErr error = ChangeInTurn({type, id}, change, ifHeld);
  turn.Give();
  return error;
}

}  // namespace zv
