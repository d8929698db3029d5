// Objects that are dragged onto others, also of other forms and processes.
#pragma once

#include <memory>
#include <optional>

#include "forms/model/runtime/form_object.h"
#include "platform/files/file_types.h"
#include "toolbox/core/processes.h"
#include "toolbox/views/drag/data_drag.h"

namespace zv {

class saisierec;

// What is dragged, and what is under the mouse. Elements are those of arrays and lists, from 1; 0:
// below the last one; kNoElement: the object has none.
struct ObjectDrop {
  ObjectGuard source, target;
  int32_t sourceElement = kNoElement, targetElement = kNoElement;
  int32_t targetColumn = kNoElement;  // of a table
  Point mouse{};                      // in the target's window
  ProcessNumber sourceProcess = 0;
  // That of the source when the drag began, for objects that give it away without a method.
  std::shared_ptr<const OwnedValue> value;
};

// Which one kEventDragOver or kEventDrop of the running process is about. Null: neither runs.
const ObjectDrop* CurrentObjectDrop();

// What rooms above carry out of lists of the program's own dialogs, such as a field of the
// database. Null: the element itself is dragged.
struct DialogDrags {
  std::unique_ptr<DataDrag> (*Make)(VFormObject& object, int32_t element) =
      [](VFormObject&, int32_t) { return std::unique_ptr<DataDrag>(); };
  // What is not an element of another object, over an object of a dialog. Null: it isn't taken.
  DropTarget* (*FindTarget)(VFormObject& object, const DataDrag& drag, Point local) =
      [](VFormObject&, const DataDrag&, Point) -> DropTarget* { return nullptr; };
};
inline constinit DialogDrags gDialogDrags;

// Follows the mouse. False: the object isn't dragged, or the mouse didn't move.
bool DragFormObject(VFormObject& object, const VClic& click);

// The objects of an entry that take others. Each is asked when the mouse reaches it, by
// kEventDragOver: any answer but 0 refuses. Pictures take image files, too. The drop waits until
// the entry has its turn.
class ObjectDropTarget final : public DropTarget {
 public:
  explicit ObjectDropTarget(saisierec& entry) : fEntry(entry) {}

  bool Takes(const DataDrag& drag, Point local) const;
  void TakeDrop();  // what has been dropped, if anything was

  void DragOver(DataDrag& drag, Point mouse) override;
  void DragLeft() override;
  void Drop(DataDrag& drag, Point mouse) override;

 private:
  struct ImageFile {
    ObjectGuard target;
    FSSpec file;
  };
  VFormObject* FindPictureAt(Point local) const;
  void TakeFile(const ImageFile& image);
  bool Ask(const ObjectDrop& drop);
  void ShowTarget(bool isTarget);

  saisierec& fEntry;
  ObjectDrop fPlace;   // where the mouse was last
  uint32_t fDrag = 0;  // its number
  bool fIsAccepted = false, fIsShown = false;
  std::optional<ObjectDrop> fDropped;
  std::optional<ImageFile> fDroppedFile;
  bool fWasAsked = false;  // for what was dropped: the drag ran in the process of the entry
};

}  // namespace zv
