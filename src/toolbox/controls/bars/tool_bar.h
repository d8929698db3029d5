// A row of controls at a side of a dock view. The user drags it to another side or out of the
// window, hides it, and finds it so the next time.
//
//   auto* text = new VToolBar(dock, kTextBar, VStr<31>("Text"));
//   new VPushButton(text, kBold, ...);
//   new VSpace(text);
//   new VColorChooser(text, kColour, &bounds);
//   dock.InsertToolBar(*text);
#pragma once

#include <cstdint>
#include <vector>

#include "toolbox/controls/bars/bar_dock.h"
#include "toolbox/controls/bars/bar_layout.h"

namespace zv {

// What its menu sends to a bar.
enum BarCommand : int32_t {
  kHideBarCommand = 31,
  kDockBarCommand = 32,  // one that floats
  kToolBarsCommand = 33,
};

// Goes up from a menu button of a bar before its menu opens, which shows what can be done then.
constexpr int32_t kBarMenuOpens = -969;  // beside FrameMessage

struct BarPlace {
  BarSide side = BarSide::kTop;
  bool isShown = true;
  // From the corner where the side begins, and from the side; on the screen for one that floats.
  int32_t along = BarAtSide::kBehindOthers, across = 0;

  bool operator==(const BarPlace&) const = default;
};

// Parts two groups of controls.
class VSpace final : public VFrame {
 public:
  explicit VSpace(VView* parent, bool hasLine = false) : VFrame(parent), fHasLine(hasLine) {}

  int32_t GetKindCode() const override { return "XSPC"_4; }
  void Draw(VPainter& painter) override;

 private:
  const bool fHasLine;
};

// By which a bar is dragged.
class VDragArea final : public VFrame {
 public:
  explicit VDragArea(VView* parent) : VFrame(parent) {}

  void Draw(VPainter& painter) override;
  bool HandleClick(VClic& click) override;
  int32_t GetCursorID(const VPoint&) const override;
};

class VToolBar : public VView {
 public:
  // By its id the user's place of the bar is known, in all windows of the tool.
  VToolBar(VBarDock& dock, int32_t id, const VString& name, BarSide side = BarSide::kTop);
  ~VToolBar() override;

  VBarDock* GetDock() const { return static_cast<VBarDock*>(fDock.get()); }  // null: it is gone
  BarSide GetSide() const { return fPlace.side; }
  bool IsInUse() const { return fPlace.isShown; }  // also while its window is hidden
  bool IsFloating() const { return fPlace.side == BarSide::kFloating; }
  // Off: it neither moves nor stands in the dialog of tool bars.
  void SetMovable(bool on) { fIsMovable = on; }
  bool IsListed() const { return fIsMovable; }
  // At the top and the bottom it is as wide as its dock.
  void SetFillsSide(bool on) { fFillsSide = on; }
  bool FillsSide() const { return fFillsSide; }

  // Its size at a side, and the places of its controls.
  virtual void Arrange(BarSide side);

  void Draw(VPainter& painter) override;
  bool HandleContextClick(VClic& click) override;
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override;
  VCommand* GetCommand(int32_t number) override;

 private:
  friend class VBarDock;

  std::vector<VFrame*> GetItems() const;  // that show

  const FrameRef fDock;
  VDragArea* const fGrip;
  BarPlace fPlace;
  BarPlace fDocked;     // where it goes back to when it floats
  int32_t fAcross = 0;  // where it is now
  int32_t fTurn = 0;    // among the bars of its dock, as they came
  bool fIsMovable = true, fFillsSide = false;
};

}  // namespace zv
