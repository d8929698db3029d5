// Texts that are dragged out of an editor, and dropped into one.
#pragma once

#include <cstdint>
#include <optional>

#include "toolbox/core/string.h"
#include "toolbox/views/drag/data_drag.h"
#include "toolbox/views/frames/frame.h"

namespace zv {

class VFrameTextEdit;

// A text that was dropped on an editor, which has not changed yet.
struct TextDrop {
  VText text;
  Point mouse{};       // global
  bool moves = false;  // the selection of this editor goes there; else it is inserted
};

// Who decides what becomes of a drop; an editor without one takes none.
class TextDropOwner {
 public:
  virtual bool TakesDroppedText() = 0;
  // Comes while another process may be running: only notes the drop.
  virtual void TextDropped(const TextDrop& drop) = 0;

 protected:
  ~TextDropOwner() = default;
};

class TextDropTarget final : public DropTarget {
 public:
  TextDropTarget(VFrameTextEdit& editor, TextDropOwner& owner) : fEditor(editor), fOwner(owner) {}

  bool Takes(const DataDrag& drag) const;

  void DragOver(DataDrag& drag, Point mouse) override;
  void DragLeft() override;
  void Drop(DataDrag& drag, Point mouse) override;

 private:
  VFrameTextEdit& fEditor;
  TextDropOwner& fOwner;
};

// The press is on the selection. False: the button went up before the mouse had moved, or the
// editor is gone.
bool DragSelectedText(VFrameTextEdit& editor, const VClic& click);

}  // namespace zv
