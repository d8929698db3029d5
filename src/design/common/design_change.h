// One change of the structure by a designer, of however many resources: all of it happens or
// nothing, others hear of it, and it can be taken back.
//
//   DesignChange change("Delete Method");
//   if (!change.Lock(kCodeType, code)) return false;  // the user knows who edits it
//   OSErr error = change.ChangeTable(kMethodsType, 0, [&](std::string& list) {...}, kMethodTable);
//   if (error == 0) error = change.Remove(kCodeType, code);
//   return change.Finish(error);
//
// Write first what others point to, then what points to it; remove in the other order. So the
// structure is sound whenever the program is cut off.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "data/pseudores/edit_lock.h"
#include "data/pseudores/stored_table.h"
#include "data/structure/table_definition.h"
#include "design/common/table_merge.h"
#include "net/protocol/notices.h"
#include "platform/base/undo_steps.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/pstring.h"

namespace zv {

constexpr TableShape kMethodTable{0, 44, 32};                                        // 'TPZv'
constexpr TableShape kFormTable{.head = 6, .entry = 270, .nameRoom = 32, .id = 32};  // 'TFZv'

// What the Explorer, and tools without a history of their own, can take back.
inline UndoSteps gDesignHistory;

class DesignChange {
 public:
  // The name as the Edit menu shows it behind "Undo". Without a history it can't be taken back.
  explicit DesignChange(PView name, UndoSteps* history = &gDesignHistory);
  explicit DesignChange(TextId name) : DesignChange(GetIndexedString(name)) {}
  ~DesignChange();  // without Finish: all is as before
  DesignChange(const DesignChange&) = delete;
  DesignChange& operator=(const DesignChange&) = delete;

  // Takes an object from all others until the end of the change. False: somebody edits it, which
  // the user has been told, or it is gone.
  [[nodiscard]] bool Lock(ResType type, int16_t id);
  // The same, and nobody is told. `error`: the server's, if it doesn't say who edits it.
  [[nodiscard]] bool TryLock(ResType type, int16_t id, OSErr* error = nullptr);
  // The same for what others hold for a moment only. Nobody waits for one that doesn't exist.
  void LockWhenFree(ResType type, int16_t id);

  // These answer 0 or an error, and change nothing then. Bytes are as they are stored, big-endian.
  [[nodiscard]] OSErr ChangeTable(ResType type, int16_t id, const TableChange& change,
                                  TableShape shape = {});
  [[nodiscard]] OSErr Write(ResType type, int16_t id, std::string_view bytes);
  // Under a new id.
  [[nodiscard]] OSErr Add(ResType type, std::string_view bytes, int16_t& id);
  [[nodiscard]] OSErr Remove(ResType type, int16_t id);  // one that doesn't exist is no error
  // What `store` writes there, as SaveMethodCode does.
  [[nodiscard]] OSErr WriteWith(ResType type, int16_t id, const std::function<OSErr()>& store);
  // Of the resource itself. Those that go lose it first, so that it comes back with them.
  [[nodiscard]] OSErr SetName(ResType type, int16_t id, PView name);
  // Something else has just stored it under a new id, as SaveMethodCode does.
  void NoteAdded(ResType type, int16_t id);

  // What isn't in the structure, such as entries of users: it is done with the change, and taken
  // back with it.
  void TakeAlong(std::unique_ptr<UndoStep> step) { fCompanions.push_back(std::move(step)); }
  // The same for what names an object that has another name now.
  using Rename = std::function<void(PView before, PView now)>;
  void TakeAlong(PView before, PView now, Rename rename);

  // True without an error: others are told, and the change is a step of the history. Else the user
  // is told, unless he knows (kErrBusy), and all is as before.
  bool Finish(OSErr error);

 private:
  // One resource, as it was and as it is.
  struct Part {
    ResType type;
    int16_t id;
    TableShape shape;
    std::optional<std::string> before, after;  // nothing: there was none
    bool isName = false;                       // of the resource, in place of its bytes
  };
  using Parts = std::vector<Part>;  // in the order in which they were changed
  using Companions = std::vector<std::unique_ptr<UndoStep>>;
  class Step;

  static bool DefinesTables(const Part& part);
  static void TellOthers(const Parts& parts);
  void TakeBack();

  const PStr<63> fName;
  UndoSteps* const fHistory;
  Parts fParts;
  Companions fCompanions;
  std::vector<std::unique_ptr<EditLock>> fLocks;
};

// --- Who edits what ---

// Tells the user who edits an object that he wants to change. Without a message that of its type.
void ShowAlreadyEditedAlert(ResType type, int16_t id, PView message = {});
void ShowLockHolderAlert(TableDefinition table);
// Whoever holds the right to edit it; empty: nobody, or this program.
PStr<31> GetNameOfEditor(ResType type, int16_t id);
// Nobody edits it, and yet the user may not: it belongs to a group that he isn't in.
bool BelongsToOthers(ResType type, int16_t id);

// --- Telling others ---

void NotifyServerDesignChange(const StructureChangeRecord& change);

}  // namespace zv
