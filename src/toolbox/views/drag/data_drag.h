// Something that is carried, perhaps into another window: a text, or what a derived class says.
// Texts from other programs arrive the same way.
//
// A drag runs in the process where it began; the window under the mouse may belong to another one.
// So a target only notes what was dropped, and takes it when its own process has its turn.
#pragma once

#include <optional>

#include "platform/draw/draw_types.h"
#include "platform/ui/ui_types.h"
#include "toolbox/core/string.h"
#include "toolbox/views/frames/click.h"

namespace zv {

class DataDrag;
struct CGImage;

// Windows are asked for theirs at each move (VWindow::FindDropTarget). It may go at any time.
class DropTarget {
 public:
  DropTarget() = default;
  virtual ~DropTarget();
  DropTarget(const DropTarget&) = delete;
  DropTarget& operator=(const DropTarget&) = delete;

  // Points are global.
  virtual void DragOver(DataDrag&, Point /*mouse*/) {}
  virtual void DragLeft() {}  // also right before the drop
  virtual void Drop(DataDrag& drag, Point mouse) = 0;
};

class DataDrag : public VObject {
 public:
  DataDrag() = default;
  explicit DataDrag(const VString& text) { fText.emplace(text); }
  ~DataDrag() override;
  DataDrag(const DataDrag&) = delete;
  DataDrag& operator=(const DataDrag&) = delete;

  static DataDrag* Running();  // null: nothing is dragged inside the program

  bool HasText() const { return fText.has_value(); }
  const VString& GetText() const { return *fText; }  // only when it has one

  // Follows the mouse until its release, with the image or, without one, the outline (global).
  // Other processes run meanwhile, and may take away whoever began. True: somebody took it.
  bool Run(const VClic& click, CGImage* image, Point imageCorner, const Rect& outline);

 private:
  std::optional<VText> fText;
};

// Lets drags reach the targets of all windows. At start-up.
void InstallDataDrags();

}  // namespace zv
