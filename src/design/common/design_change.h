// One change of the structure by a designer, of however many resources: all of it happens or
// nothing, others hear of it, and it can be taken back.
//
//   DesignChange change("Delete Method");
//   if (!change.Lock("CCZv"_4, code)) return false;  // the user knows who edits it
//   OSErr error = change.ChangeTable("TPZv"_4, 0, [&](std::string& methods) {...}, kMethodTable);
//   if (error == 0) error = change.Remove("CCZv"_4, code);
//   return change.Finish(error);
//
// Write first what others point to, then what points to it; remove in the other order. So the
// structure is sound whenever the program is cut off.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "data/pseudores/edit_lock.h"
#include "data/pseudores/stored_table.h"
#include "data/structure/table_definition.h"
#include "design/common/design_history.h"
#include "net/protocol/notices.h"
#include "toolbox/core/pstring.h"

namespace zv {

constexpr TableShape kMethodTable{0, 44};  // 'TPZv'
constexpr TableShape kFormTable{6, 270};   // 'TFZv'

class DesignChange {
 public:
  // The name as the Edit menu shows it behind "Undo". Without a history it can't be taken back.
  explicit DesignChange(PView name, DesignHistory* history = &gDesignHistory);
  ~DesignChange();  // without Finish: all is as before
  DesignChange(const DesignChange&) = delete;
  DesignChange& operator=(const DesignChange&) = delete;

  // Takes an object from all others until the end of the change. False: somebody edits it, which
  // the user has been told, or it is gone.
  [[nodiscard]] bool Lock(ResType type, int16_t id);

  // These answer 0 or an error, and change nothing then. Bytes are as they are stored, big-endian.
  [[nodiscard]] OSErr ChangeTable(ResType type, int16_t id, const TableChange& change,
                                  TableShape shape = {});
  [[nodiscard]] OSErr Write(ResType type, int16_t id, std::string_view bytes);
  // Under a new id.
  [[nodiscard]] OSErr Add(ResType type, std::string_view bytes, int16_t& id);
  [[nodiscard]] OSErr Remove(ResType type, int16_t id);  // one that doesn't exist is no error
  // Something else has just stored it under a new id, as SaveMethodCode does.
  void NoteAdded(ResType type, int16_t id);

  // True without an error: others are told, and the change is a step of the history. Else the user
  // is told, unless he knows (kErrBusy), and all is as before.
  bool Finish(OSErr error);

 private:
  friend std::optional<DesignStep> TakeBackStep(const DesignStep& step);
  void TakeBack();

  DesignHistory* const fHistory;
  DesignStep fStep;
  std::vector<std::unique_ptr<EditLock>> fLocks;
};

// The step that does it again. Nothing: somebody has changed it since, or edits it now, which the
// user has been told.
std::optional<DesignStep> TakeBackStep(const DesignStep& step);

// --- Who edits what ---

// Tells the user who edits an object that he wants to change. Without a message that of its type.
void ShowAlreadyEditedAlert(ResType type, int16_t id, PView message = {});
void ShowLockHolderAlert(TableDefinition table);
// Whoever holds the right to edit it; empty: nobody, or this program.
PStr<31> GetNameOfEditor(ResType type, int16_t id);

// --- Telling others ---

// Whoever keeps something that was made of the structure looks again when this has grown.
void IncrementDesignStamp();
void NotifyServerDesignChange(const StructureChangeRecord& change);

}  // namespace zv
