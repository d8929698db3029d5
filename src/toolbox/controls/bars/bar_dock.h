// A dock view with tool bars at its sides. It fills an area (area_view.h) or a window, whose
// commands the bars show.
#pragma once

#include <cstdint>
#include <vector>

#include "toolbox/controls/bars/dock_view.h"

namespace zv {

class VResourceFile;
class VToolBar;
struct BarPlace;

enum class BarSide : uint8_t { kFloating = 0, kLeft = 1, kTop = 2, kRight = 3, kBottom = 4 };
constexpr bool IsUpright(BarSide side) { return side == BarSide::kLeft || side == BarSide::kRight; }

class VBarDock : public VDockView {
 public:
  explicit VBarDock(VView* parent, const VRect* bounds = nullptr) : VDockView(parent, bounds) {}

  // --- Tool bars (tool_bar.h), which belong to the view ---

  // Those of an 'XDOK', with its status bar; `dock` of rescomp writes it.
  void LoadToolBars(VResourceFile& file, int16_t id);
  void InsertToolBar(VToolBar& bar);           // where the user has left it, else behind the others
  VToolBar* FindToolBar(int32_t id) const;     // null: there is none
  std::vector<VToolBar*> GetToolBars() const;  // side by side, those that float last
  void ShowToolBar(VToolBar& bar, bool shows);  // by the program: not remembered

  // By the user, who finds it so the next time.
  void MoveToolBar(VToolBar& bar, const BarPlace& place);
  void DragToolBar(VToolBar& bar, const VClic& click);  // which is in the bar's coordinates
  void ChooseToolBars();                                // in a dialog

  void Layout() override;
  void Idle(bool busy) override;
  void SetSuspended(bool suspended) override;
  // kToolBarsCommand, so that a menu of the tool can bring back the last hidden bar.
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override;
  VCommand* GetCommand(int32_t number) override;
  void MarkDestroying() override;

 protected:
  // A control that only this tool has, into the bar. False: it doesn't know the kind.
  virtual bool AddBarItem(VToolBar& /*bar*/, int32_t /*kind*/, int16_t /*id*/) { return false; }

 private:
  friend class VToolBar;
  class BarDrag;

  void LoadToolBar(VResourceFile& file, int16_t id, bool hasMenus);
  void PlaceAsLeft(VToolBar& bar);  // by the user, the last time
  void Place(VToolBar& bar, const BarPlace& place);
  void PlaceInOrder(VToolBar& bar);
  int32_t StatusHeight() const;
  VRect LayOutBars();  // answers what they leave
  int32_t LayOutSideOf(BarSide side, int32_t from, int32_t to);
  void ShowFloatingBars();  // only while the user works in this window
  void FollowFloatingBars();

  FrameRef fStatusBar;           // null: there is none
  std::vector<VToolBar*> fBars;  // those of one side in their order
  int32_t fTurns = 0;
};

}  // namespace zv
