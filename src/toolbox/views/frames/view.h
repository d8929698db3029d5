// Frames with frames inside.
#pragma once

#include <vector>

#include "toolbox/views/frames/frame.h"

namespace zv {

class VView : public VFrame {
 public:
  explicit VView(VView* parent, const VRect* bounds = nullptr) : VFrame(parent, bounds) {}
  ~VView() override;  // with all children

  // Back to front: the last one is drawn on top, and gets clicks first.
  const std::vector<VFrame*>& GetChildren() const { return fChildren; }
  // In front. Called while the child is being made: only its address may be used.
  virtual void AddChild(VFrame* child);
  virtual void RemoveChild(VFrame* child);  // it lives on

  // The front-most frame under the point, however deep.
  VFrame* FindTarget(const VPoint& point, bool focusableOnly);
  // Takes away what covers the child.
  void SubtractFrontSiblings(const VFrame& child, VRegion& region) const;

  VFrame* Clone(VView* parent, VPainter* measure) const override;
  void CopyFrom(VView* parent, const VFrame& source, VPainter* measure) override;
  bool IsView() const override { return true; }
  void UpdateOrigin(bool parentScrolls) override;
  void MarkDestroying() override;
  void SetSuspended(bool suspended) override;
  void SetEnabled(bool enabled) override;
  void DrawAll(VPainter& painter) override;
  bool DispatchClick(VClic& click) override;
  void DispatchWheel(VClic& click) override;
  VFrame* HitTest(const VPoint& point) override;
  VFrame* GetFocusTarget(const VPoint& point, bool focusableOnly) override {
    return FindTarget(point, focusableOnly);
  }
  void PropagateWindowActivated(bool active) override;
  void PropagateState(bool busy) override;

 protected:
  // The children from the back or from the front, as they are now. One that went away meanwhile is
  // null.
  std::vector<FrameRef> BackToFront() const;
  std::vector<FrameRef> FrontToBack() const;

 private:
  std::vector<VFrame*> fChildren;
};

}  // namespace zv
