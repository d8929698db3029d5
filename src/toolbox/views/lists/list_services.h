// What hierarchical lists need of the form that shows them and of the shell.
#pragma once

#include <cstdint>

#include "platform/draw/draw_types.h"
#include "platform/ui/ui_types.h"
#include "toolbox/screen/colours.h"

namespace zv {

class VFrameTextEdit;

// The form object that shows a list. A list without one can't be edited in place.
class ListOwner {
 public:
  virtual int16_t GetScript() { return 0; }
  virtual bool IsRightToLeft() { return false; }
  virtual bool DrawsInTheme() { return false; }  // texts in one line, shortened with "…"
  // One of the program's own: rows have room around their text, and are selected in their whole
  // width.
  virtual bool HasRoomyRows() { return false; }
  // The editor gets the keys and clicks of the form; null: there is none any more.
  virtual void SetActiveEditor(VFrameTextEdit* editor) = 0;
  virtual void Invalidate() = 0;

 protected:
  ~ListOwner() = default;
};

// Filled by the shell. Default: plain lists, black on white.
struct ListServices {
  // Of the application's lists.
  int16_t (*Font)() = []() -> int16_t { return 1; };
  int16_t (*FontSize)() = []() -> int16_t { return 12; };
  // The port draws rows in these colour numbers, those below 0 in the look's.
  void (*SetColors)(int32_t text, int32_t background) = [](int32_t, int32_t) {
    SetPortColors({kWhiteRGB, kBlackRGB});
  };
  // A picture of the structure; null: there is none. It stays the structure's.
  PicHandle (*StructurePicture)(int16_t number) = [](int16_t) -> PicHandle { return nullptr; };
  // Makes the file with the structure's resources the current one.
  void (*UseStructureResources)() = [] {};
  void (*Invalidate)(WindowRef window, const Rect& local) = [](WindowRef, const Rect&) {};
  void (*DrawDisabled)(const Rect&) = [](const Rect&) {};  // makes what is there look so
};
inline constinit ListServices gListServices;

}  // namespace zv
