// The mouse cursor as frames name it.
#pragma once

#include <cstdint>

#include "platform/draw/draw_types.h"
#include "toolbox/core/object.h"

namespace zv {

// 1 to 4 are the system's, see CursorID; others are 'CURS' resources.
enum CursorNumber : int32_t {
  kArrowCursor = 0,
  kKeepCursor = -1,    // shows no other one
  kWatchCursor = -2,   // becomes 4
  kGripCursor = 9001,  // over what can be dragged
};

class VCursor : public VObject {
 public:
  VCursor() { Load(); }  // the watch

  void SetCursorID(int32_t id);
  int32_t GetCursorID() const { return fID; }

 private:
  void Load();

  int32_t fID = kWatchCursor;
  CursHandle fCursor = nullptr;  // null: the arrow
};

// The cursor of the program; null while the toolbox isn't running.
VCursor* GetToolboxCursor();

}  // namespace zv
