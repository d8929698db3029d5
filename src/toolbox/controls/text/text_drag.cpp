/*
 * Carries the selected text of an editor into a drag, and answers drags over an editor.
 * DragSelectedText puts the selection into a TextDrag, which remembers its source, and runs the
 * drag. Over an editor, TextDropTarget turns the mouse into an offset in the text and shows a
 * caret there. A drop becomes a TextDrop for the owner; the text itself is not changed here.
 */
#include "toolbox/controls/text/text_drag.h"

#include <cstdlib>

#include "platform/draw/cg_image.h"
#include "toolbox/controls/text/frame_text_edit.h"
#include "toolbox/core/keys.h"
#include "toolbox/views/frames/held_mouse.h"

namespace zv {
namespace {

class TextDrag final : public DataDrag {
 public:
  TextDrag(VFrameTextEdit& source, const VString& text) : DataDrag(text), fSource(&source) {}
  bool IsFrom(const VFrameTextEdit& editor) const { return fSource == &editor; }

 private:
  FrameRef fSource;
};

// A drag of another class fails the cast and counts as foreign.
bool IsFromItself(const DataDrag& drag, const VFrameTextEdit& editor) {
  const auto* text = dynamic_cast<const TextDrag*>(&drag);
  return text && text->IsFrom(editor);
}

VPoint LocalPoint(const VFrame& frame, Point global) {
  int32_t h, v;
  frame.GetScreenOrigin(h, v);
  return {global.h - h, global.v - v};
}

// Both ends count as inside: moving the selection 3 to 7 to offset 3 or 7 would leave the text as
// it is.
bool IsInSelection(const VFrameTextEdit& editor, int32_t offset) {
  int32_t start, end;
  editor.GetSelection(start, end);
  return offset >= start && offset <= end;
}

}  // namespace

bool TextDropTarget::Takes(const DataDrag& drag) const {
  return drag.HasText() && fEditor.GetOption(kTextDragAndDrop) &&
         fEditor.GetOption(kTextEnterable) && !fEditor.GetOption(kTextReadOnly) &&
         !fEditor.GetOption(kTextPassword) && fOwner.TakesDroppedText();
}

void TextDropTarget::DragOver(DataDrag& drag, Point mouse) {
  const VPoint place = LocalPoint(fEditor, mouse);
  fEditor.ScrollForDrag(place);
  const int32_t offset = fEditor.OffsetAtPoint(place.GetX(), place.GetY());
  // No caret where a drop would do nothing: the test is the same as in Drop.
  fEditor.ShowDropCaret(IsFromItself(drag, fEditor) && IsInSelection(fEditor, offset) ? -1
                                                                                      : offset);
}

void TextDropTarget::DragLeft() { fEditor.ShowDropCaret(-1); }

void TextDropTarget::Drop(DataDrag& drag, Point mouse) {
  const bool isFromItself = IsFromItself(drag, fEditor);
  const VPoint place = LocalPoint(fEditor, mouse);
  const int32_t offset = fEditor.OffsetAtPoint(place.GetX(), place.GetY());
  if (isFromItself && IsInSelection(fEditor, offset)) return;
  TextDrop drop;
  drop.text = drag.GetText();
  drop.mouse = mouse;
  // With the Option key a text dropped on its own editor is inserted once more instead of moved.
  drop.moves = isFromItself && !IsOptionKeyDown();
  fOwner.TextDropped(drop);
}

bool DragSelectedText(VFrameTextEdit& editor, const VClic& click) {
  EventRecord press{};
  click.GetEventRecord(press);
  if (!HasMovedAway(editor, LocalPoint(editor, press.where))) return false;
  int32_t start, end, h, v;
  editor.GetSelection(start, end);
  VText text;
  editor.GetText(text, start, end);
  editor.GetScreenOrigin(h, v);
  TextDrag drag(editor, text);
  const CGImageRef image = editor.MakeDragImage();
  Rect outline;
  VRect(h, v, editor.GetWidth(), editor.GetHeight()).ToQDRect(outline);
  drag.Run(click, image, {outline.top, outline.left}, outline);
  // The image must outlive Run, which is given it; after that it is released here.
  CGImageRelease(image);
  return true;
}

}  // namespace zv
