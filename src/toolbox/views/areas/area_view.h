// What a design tool shows inside a form, a dialog or a window of its own. Whoever serves the area
// hands its events to the view, which answers them as plug-ins do (zvplugin.h): so it takes part in
// the focus, the Edit menu, pages and printing like any object of a form.
//
//   class MyTool : public VPlugIn {
//    public:
//     MyTool(const AreaPlace& place, VDialZv* dialog) : VPlugIn(place, dialog) {
//       LoadCommands(kMyCommands);
//       SetContentView(new MyList(this));
//       SetActive(true);  // the user can come here with the tab key
//     }
//   };
//   VPlugIn* MyDialog::NewAreaObject(const VString& area, const AreaPlace& place) {
//     return new MyTool(place, this);
//   }
//
// Frames inside send commands (positive messages) to the view. It has a focus of its own: while the
// area isn't the one that the user works in, the last frame with the focus is only remembered.
#pragma once

#include <memory>
#include <vector>

#include "toolbox/controls/bars/dock_view.h"
#include "toolbox/core/pstring.h"
#include "toolbox/views/frames/area_place.h"
#include "toolbox/views/frames/command_manager.h"
#include "toolbox/views/frames/focus_manager.h"
#include "toolbox/views/frames/key_switch.h"
#include "zvplugin.h"

namespace zv {

class VPlugIn : public VDockView {
 public:
  // The dialog, which may be null, gets the commands that the view doesn't handle. Whoever makes
  // the view deletes it after its last event.
  explicit VPlugIn(const AreaPlace& place, MessageTarget* dialog = nullptr);
  ~VPlugIn() override;

  // By the name of its variable; null: the window has no such area.
  static VPlugIn* Find(WindowRef window, const VString& name);

  // The port is the window's, or a page that is printed. The view may be gone afterwards.
  ZvEvent HandleAreaEvent(const AreaPlace& place, ZvEvent event);

  void LoadCommands(int16_t id);  // 'XCOM' and 'XKEY'
  VCommand* CreateCommand(int32_t number, const VString& name) {
    return fCommands.CreateCommand(number, name);
  }
  VCommand* GetCommand(int32_t number) override { return fCommands.GetCommand(number); }
  VShortcut* GetShortcut(int32_t command) override;

  // For scripts: the place of a control by the name of its command, or of one of its rows. False:
  // there is none.
  virtual bool FindPart(PView name, PView row, Rect& inWindow);

  int32_t GetKindCode() const override { return "PLUG"_4; }
  bool IsView() const override { return true; }
  void SetActive(bool active) override { fActive = active; }  // no stop of the window's own focus
  void GetVisibleRegion(VRegion& region) override;
  bool DispatchClick(VClic& click) override;
  bool CanResignFocus() override { return fFocusMgr.CanLoseFocus(); }
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override;

 protected:
  // False: its dialog gets it, as a message.
  virtual bool HandleCommand(VObject* /*sender*/, int32_t /*command*/, intptr_t /*parameter*/) {
    return false;
  }
  // A key whose command is disabled does nothing, unless the area leaves it to its dialog. Asked
  // only where the database's own menus show.
  virtual bool HandleUnboundShortcut(int32_t /*command*/) { return false; }
  virtual bool CanCloseArea() { return true; }  // only windows ask
  virtual void CloseArea() {}                   // its dialog is still whole
  // Something that the user drags here from an object of a form, which must be one that can be
  // dragged, as this area must be one that takes drops. The place is in the view. False: it isn't
  // for this area. Nothing changes until it is dropped.
  virtual bool TakeObject(const ZvDragged& /*object*/, const VPoint& /*place*/,
                          bool /*isDropped*/) {
    return false;
  }
  // The user works in the area, or in something else.
  virtual void ActivateArea();
  virtual void DeactivateArea();

  MessageTarget* GetDialog() const { return fDialog; }

 private:
  void Place(const AreaPlace& place);
  void ShowOnPage(int32_t page);
  void DrawArea();
  intptr_t Press(const EventRecord& event);
  intptr_t TakeKey(const EventRecord& event);
  KeyResult TakeShortcut(const VKeySwitch& key);
  void TurnWheel(const EventRecord& event);
  void FollowMouse(const EventRecord& event);
  void LeaveMouse();
  void BeIdle();
  void ShowTip();
  VFrame* EditTarget(EditCommand command);
  void Edit(EditCommand command);
  void UpdateEditMenu();
  intptr_t SendCommand(VObject* sender, int32_t command, intptr_t parameter);

  MessageTarget* const fDialog;
  VFocusMgr fFocusMgr{this};
  VCommandMgr fCommands;
  std::vector<std::unique_ptr<VShortcut>> fShortcuts;
  VKeySwitch fKey;  // also the first half of a character
  VRect fShown;     // what the form shows of the area, in the window
  int32_t fPage = 0;
  bool fWindowIsActive = false, fPassesEdit = false;

  FrameRef fHover;
  VPoint fMouse{-1, -1};
  uint32_t fMouseCame = 0;  // ticks, at where it rests
  bool fTipIsDone = false;
};

}  // namespace zv
