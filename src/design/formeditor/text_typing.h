// A static text or the title of a group box, typed where it stands: an editor lies over the object
// until the typing ends. All that was typed is one step.
#pragma once

#include "design/formeditor/layout_editor.h"
#include "toolbox/controls/text/edit_frame.h"
#include "toolbox/views/canvas/canvas.h"

namespace zv {

class TextTyping {
 public:
  TextTyping(VCanvas& canvas, LayoutEditor& editor) : fCanvas(canvas), fEditor(editor) {}

  // Only where IsTypedText. What was typed before has ended then.
  void Begin(ObjectKey key, bool selectsAll);
  void End();
  ObjectKey GetObject() const { return fFrame ? fObject : 0; }  // 0: nothing is typed
  // Null: nothing is typed. It gets keys and clicks as a part of the canvas.
  VNatifEditFrame* GetFrame() const { return static_cast<VNatifEditFrame*>(fFrame.get()); }
  // A menu of fields, of the form's table or of all. The chosen one's name comes before what is
  // selected, in the brackets that stand for its value.
  void OfferFields(bool ofAllTables);
  void Place();  // over the object, after the page has moved or changed its size

 private:
  VRect PlaceInCanvas(const LayoutObject& object) const;
  void UseLook(const LayoutObject& object);
  void Store(const std::string& typed, int32_t height);

  VCanvas& fCanvas;
  LayoutEditor& fEditor;
  ObjectKey fObject = 0;
  FrameRef fFrame;
  double fZoom = 1;  // that its font is made for
};

// Texts that are typed in the form, and where in the object.
bool IsTypedText(const LayoutObject& object);
Rect TypedArea(const LayoutObject& object);

}  // namespace zv
