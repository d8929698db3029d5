// A strip of buttons, one for each item of the menus on the screen that has a picture. They do what
// choosing the item does. The pictures are those of the database's menus; the program's own menus
// have a resource 'Micn' of their id.
#pragma once

#include <cstdint>
#include <vector>

#include "forms/look/look_context.h"
#include "platform/ui/ui_dialogs.h"
#include "toolbox/core/object.h"

namespace zv {

class OldZvToolBar final : public VObject {
 public:
  void SetWindow(WindowRef window);  // that it fills; null: none

  // What of the menus and the mouse has changed since the last time.
  void Idle();
  void HandleWindowMessage(int16_t message, const EventRecord* event);  // see design_windows.h

 private:
  struct Button {
    int16_t left, right;
    int16_t menu, item;
    int16_t picture;
    bool isFromProgram;  // the picture
    bool isEnabled;
    bool operator==(const Button&) const = default;
  };
  static constexpr int kNone = -1;

  static std::vector<Button> BuildButtons();
  Rect PlaceOf(const Button& button) const;
  void Draw() const;
  void DrawButton(const Button& button, LookState state) const;
  int HitTest(Point global) const;  // kNone: no button that can be pressed
  void TrackClick(const EventRecord& event);
  static OSStatus GetHelpContent(WindowRef window, Point global, int16_t request, int16_t* answer,
                                 HMHelpContentRec* content);

  WindowRef fWindow = nullptr;
  std::vector<Button> fButtons;
  int fHovered = kNone;
};

}  // namespace zv
