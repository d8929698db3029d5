// What a canvas (canvas.h) shows: a page with objects, which are known by keys. Forms, charts and
// labels answer here for theirs.
//
// All places are in the units of the page, which are pixels at 100 %. The canvas changes nothing
// itself. What the user drags it lets the model draw in its new place; when he lets go, the model
// gets one CanvasChange, which it makes one step of undo.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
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
  bool isSelected = false;
  bool isReachable = true;  // by clicks and the rubber band
  // A part of the object behind it in the list: only Ctrl+click gets there. Once it is selected, it
  // is dragged as others are.
  bool isInside = false;
  bool isMovable = true, isSizable = true;
  bool staysInColumn = false;       // it moves up and down alone
  bool attracts = true;             // others snap to its edges while they are dragged
  std::optional<int32_t> baseline;  // of its first line of text, from the top of the page
  std::string sign = {};  // beside its top in the ruler, by which it can be dragged; empty: none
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
  // From the back to the front.
  virtual std::vector<CanvasObject> GetObjects() = 0;
  virtual bool HitTest(CanvasKey key, const VPoint& point) = 0;
  // `dragged`: drawn in these places in place of their own; null: nothing is dragged. The painter
  // counts from the corner of the page; its port may record a picture, which shows in another size.
  virtual void DrawPage(VPainter& painter, const VRect& area, const CanvasChange* dragged) = 0;

  // --- What the user does ---

  virtual void Select(std::vector<CanvasKey> keys) = 0;
  // The nearest place that the object accepts; its top left corner stays.
  virtual VRect FitBounds(CanvasKey /*key*/, const VRect& wanted) { return wanted; }
  // Where they really go, as on a grid: there they are drawn while they are dragged.
  virtual void FitDrag(CanvasChange& /*change*/) {}
  virtual void Apply(const CanvasChange& change) = 0;
  virtual bool IsEditable() { return true; }
  // Before the canvas does anything: a tool may use the press. True: it did.
  virtual bool Press(VClic& /*click*/, const VPoint& /*onPage*/) { return false; }
  virtual void DoubleClick(CanvasKey /*key*/, VClic&) {}
  // The selection was moved out of the window, over another one of the program: something else
  // follows the mouse from there on, and the objects stay where they are.
  virtual bool MayLeave() { return false; }
  virtual void DragOut(VClic& /*click*/, const VPoint& /*pressedOnPage*/) {}
  // On a sign in the ruler. The click counts from the canvas.
  virtual void PressSign(CanvasKey /*key*/, VClic&) {}
  // Of the tool in hand; see VCursor. Nothing: it is the canvas's, which shows what can be sized.
  virtual std::optional<int32_t> GetCursor(const VPoint& /*onPage*/) { return {}; }
  // By the other mouse button, the control key with the first one, or a key. What the menu is about
  // is selected by then.
  virtual void ShowContextMenu(const VPoint& /*onPage*/, Point /*onScreen*/) {}
  // By a key: the tool in hand makes an object of the usual size around this place. False: it draws
  // none.
  virtual bool DrawAround(const VPoint& /*onPage*/) { return false; }
};

}  // namespace zv
