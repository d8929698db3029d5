// What a canvas (canvas.h) shows: a page with objects, which are known by keys. Forms, charts and
// labels answer here for theirs.
//
// All places are in the units of the page, which are pixels at 100 %. The canvas changes nothing
// itself. What the user drags it lets the model draw in its new place; when he lets go, the model
// gets one CanvasChange, which it makes one step of undo.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <utility>
#include <vector>

#include "toolbox/graphics/geometry/shapes.h"

namespace zv {

class VClic;
class VPainter;

using CanvasKey = uint32_t;  // 0: none

struct CanvasObject {
  CanvasKey key = 0;
  // Of a line from its first end to the second: width and height may be below 0 then.
  VRect bounds;
  bool isLine = false;
  bool isSelected = false;  // a member of a group may be, too
  bool isReachable = true;  // by clicks and the rubber band
  bool isMovable = true, isSizable = true;
  bool attracts = true;             // others snap to its edges while they are dragged
  std::optional<int32_t> baseline;  // of its first line of text, from the top of the page
};

enum class CanvasAction : uint8_t { kMove, kResize, kNudge, kNudgeSize, kAlign, kDistribute };

// Where objects go. Those that aren't named stay.
struct CanvasChange {
  CanvasAction action = CanvasAction::kMove;
  std::vector<std::pair<CanvasKey, VRect>> places;

  const VRect* Find(CanvasKey key) const;  // null: it stays
};

class CanvasModel {
 public:
  virtual ~CanvasModel() = default;

  // --- What there is ---

  virtual VRect GetPage() = 0;
  // From the back to the front, groups before their members.
  virtual std::vector<CanvasObject> GetObjects() = 0;
  virtual bool HitTest(CanvasKey key, const VPoint& point) = 0;
  // `dragged`: drawn in these places in place of their own; null: nothing is dragged. The painter's
  // origin is that of the page, its scale that of the canvas.
  virtual void DrawPage(VPainter& painter, const VRect& area, const CanvasChange* dragged) = 0;
  // Over the page, the selection's handles and the guides, in pixels of the canvas.
  virtual void DrawMarks(VPainter& /*painter*/) {}

  // --- What the user does ---

  virtual void Select(std::vector<CanvasKey> keys) = 0;
  // The nearest place of this size or less that the object accepts; its top left corner stays.
  virtual VRect FitBounds(CanvasKey /*key*/, const VRect& wanted) { return wanted; }
  virtual void Apply(const CanvasChange& change) = 0;
  virtual bool IsEditable() { return true; }
  // Before the canvas does anything: a tool may use the press. True: it did.
  virtual bool Press(VClic& /*click*/, const VPoint& /*onPage*/) { return false; }
  virtual void DoubleClick(CanvasKey /*key*/, VClic&) {}
  // With the other button, or the control key. What is under the mouse is selected by then.
  virtual void ShowContextMenu(VClic&) {}
  // A second press on a selected object that has something to enter, such as a table.
  virtual bool Enter(CanvasKey /*key*/, VClic&) { return false; }
  // The selection has left the canvas while it was dragged. True: it travels on to other windows.
  virtual bool DragOut(VClic&) { return false; }
  virtual int32_t GetCursor(const VPoint& /*onPage*/) {
    return 0;
  }  // of a tool; 0: the canvas's own
};

}  // namespace zv
