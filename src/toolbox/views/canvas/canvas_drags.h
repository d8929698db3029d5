// What follows the mouse on a canvas. Nothing changes before the button comes up.
#pragma once

#include <vector>

#include "toolbox/views/canvas/canvas.h"
#include "toolbox/views/drag/dragger.h"

namespace zv {

enum CanvasEdge : uint8_t { kLeftEdge = 1, kTopEdge = 2, kRightEdge = 4, kBottomEdge = 8 };

// By which an object is sized.
struct CanvasHandle {
  VRect rect;
  int edges;  // that follow it; of lines those of the ends
};
// Long sides have one in the middle, too; lines one at each end.
std::vector<CanvasHandle> HandlesOf(const VRect& inView, bool isLine);

class CanvasMove final : public VDragger {
 public:
  CanvasMove(VCanvas& canvas, const VClic& click);

  bool IsHandedOver() const override;

 private:
  void TrackMove(int32_t dh, int32_t dv) override;
  void EndTracking() override;

  VCanvas& fCanvas;
  const bool fStraight, fSnaps;
  const int64_t fScrollH, fScrollV;  // at the press
  const std::vector<CanvasObject> fObjects;
  std::vector<CanvasObject> fMoving;
  CanvasObject fAll;  // around them
  CanvasChange fChange;
  bool fHasMoved = false;
};

// Also draws new objects, which have no key yet.
class CanvasResize final : public VDragger {
 public:
  CanvasResize(VCanvas& canvas, const VClic& click, const CanvasObject& object, int edges);

  const VRect& Place() const { return fPlace; }

 private:
  void TrackMove(int32_t dh, int32_t dv) override;
  void EndTracking() override;

  VCanvas& fCanvas;
  VRect Squared(const VRect& place) const;
  void PushOthers();

  const CanvasObject fObject;
  const int fEdges;
  const bool fSquare, fSnaps;
  const std::vector<CanvasObject> fObjects;
  VRect fPlace;
  CanvasChange fChange{CanvasAction::kResize, {}};
  bool fHasMoved = false;
};

class CanvasBand final : public VDragger {
 public:
  CanvasBand(VCanvas& canvas, const VClic& click);

  const VRect& OnPage() const { return fOnPage; }

 private:
  void TrackMove(int32_t dh, int32_t dv) override;
  void EndTracking() override { Show({}); }
  void Show(std::optional<VRect> band);

  VCanvas& fCanvas;
  const VPoint fFrom;  // on the page
  VRect fOnPage;
};

class CanvasHand final : public VDragger {
 public:
  CanvasHand(VCanvas& canvas, const VClic& click) : VDragger(canvas, click), fCanvas(canvas) {}

 private:
  void TrackMove(int32_t dh, int32_t dv) override;

  VCanvas& fCanvas;
};

}  // namespace zv
