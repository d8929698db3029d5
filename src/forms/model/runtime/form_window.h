// The window of a form, as its views see it. Subforms have none: all calls below find that of the
// form around them.
#pragma once

#include "platform/draw/draw_port.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/views/frames/window.h"

namespace zv {

class VFormContext;
class VFormObject;

class VFormWindow final : public VWindow {
 public:
  explicit VFormWindow(WindowRef window) : VWindow(nullptr, window) {}

  void SetContext(VFormContext* context) { fContext = context; }
  void GetVisibleRegion(VRegion& region) override;  // without what the form has for itself
  void DrawForm();                                  // all of it, at once
  DropTarget* FindDropTarget(const DataDrag& drag, Point local) override;

 private:
  VFormContext* fContext = nullptr;
};

VFormWindow* FindFormWindow(VFormContext& context);  // null: the form has none yet
WindowRef FindFormWindowRef(VFormContext& context);

// Whether its controls are drawn active. True for forms without a window.
bool IsFormWindowActive(VFormContext& context);
bool IsFormWindowFrontTarget(VFormContext& context);
bool IsMouseOverFormWindow(VFormContext& context);

bool DrawFormFrameNow(VFormContext& context);  // the whole window; false: there is none
void FormFrameInvalRect(VFormContext& context, const Rect& area);
void FormFrameInvalRgn(VFormContext& context, RgnHandle area);

// While it lives, drawing goes to the object's window, only where the object may draw.
class ObjectClip {
 public:
  explicit ObjectClip(VFormObject& object);

 private:
  StPort fPort;
  ClipSaver fClip;
};

// The same for all of the form's window.
class WholePortClip {
 public:
  explicit WholePortClip(VFormContext& context);

 private:
  StPort fPort;
  ClipSaver fClip;
};

// While it lives, the window counts as being drawn.
class FormDrawingScope {
 public:
  explicit FormDrawingScope(VFormContext& context);
  ~FormDrawingScope();
  FormDrawingScope(const FormDrawingScope&) = delete;
  FormDrawingScope& operator=(const FormDrawingScope&) = delete;

 private:
  WindowRef fWindow;
};

}  // namespace zv
