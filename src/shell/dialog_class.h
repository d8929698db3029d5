// The base of the program's dialogs that are classes of their own. Those of the toolbox, which know
// nothing of the language, have VDialZv.
//
//   class MyDialog : public ADialZv {
//     MyDialog() : ADialZv("MyForm") {}
//     void InitObjects() override { SetDialogTextVariable(Context(), "name", "…"); }
//     int32_t HandleHit(DialogHit& hit) override { return IsHitObject("bOK"); }
//   };
//   if (MyDialog().DoModal()) ...
#pragma once

#include <cstdint>

#include "shell/dialogs.h"
#include "toolbox/core/object.h"
#include "toolbox/views/frames/frame_messages.h"

namespace zv {

// What the user did with the dialog.
struct DialogHit {
  int16_t page = 0;  // that shows
  PStr<31> object;   // empty: the dialog itself has ended
  bool cancelled = false;
  bool ended = false;  // clear it, and the dialog stays
};

class ADialZv : public VObject, public MessageTarget {
 public:
  explicit ADialZv(const char* formName);
  ~ADialZv() override;  // closes it
  ADialZv(const ADialZv&) = delete;
  ADialZv& operator=(const ADialZv&) = delete;

  // Runs the dialog until it ends. Answers what HandleHit did last; 0 when the user cancelled, and
  // when there is no such form.
  int32_t DoModal();
  // Goes on by itself, and deletes itself at its end. False: it did not open, and the caller
  // deletes it.
  bool OpenModeless();
  // The same as a palette: in front of all documents, whose commands go on.
  bool OpenFloating();
  void CloseAlone();  // one that goes on by itself: now, or when its event is over

  // Areas of the form that a view of the toolbox serves (area_view.h). Called when one begins; it
  // ends after AfterClose. Null: there is none.
  virtual VPlugIn* NewAreaObject(const VString& /*area*/, const AreaPlace&) { return nullptr; }
  VPlugIn* GetArea(const char* name);  // null: it hasn't begun, or has ended
  // Commands of areas that they don't handle themselves.
  intptr_t HandleMessage(VObject*, int32_t, intptr_t) override { return 0; }
  VCommand* GetCommand(int32_t) override { return nullptr; }

 protected:
  DialogContext& Context() { return *fDialog; }
  void SetWindowType(int16_t type) { fWindowType = type; }  // as methods number them

  // --- What subclasses do ---

  virtual void BeforeOpen() {}
  virtual void InitObjects() {}  // fills them, before the user sees the dialog
  virtual int32_t HandleHit(DialogHit&) { return 0; }
  virtual void AfterClose(bool /*cancelled*/) {}
  virtual void DoCommand(int16_t /*menu*/, int16_t /*item*/, uint16_t /*modifiers*/) {}
  // Each event of the form but the choice of a menu item, while it is under way.
  virtual void HandleDialogEvent(PView /*object*/, int32_t /*event*/) {}
  virtual Rect GetDefaultRect() { return {}; }  // empty: the form's own size, in its usual place

  // --- Helpers for them ---

  bool IsHitObject(PView name) const;  // while HandleHit runs
  // The pass has ended because the window has a new size.
  bool IsPlusHit() const { return fHit && fHit->object == kDialogResized; }
  void EnableVariable(PView name, bool enable) { EnableDialogVariable(*fDialog, name, enable); }
  void EnableObject(PView variable, bool enable) {
    EnableDialogVariableObjects(*fDialog, variable, enable);
  }
  void ShowObject(PView name, ObjectsBy by, bool show);
  // As it is being typed; else what the variable holds, and false.
  bool GetEditedText(PView variable, PStr<255>& text);

  // For dialogs in which items go from one list into another: what an event asks for.
  enum class ListHit {
    kNone,
    kAppend,  // the selected item of the first list to the second one
    kRemove,  // the selected item of the second one
    kInsert,  // as kAppend, but into the row of the drop
    kMove,    // the selected item of the second one, into that row
  };
  ListHit ClassifyHit(PView object, int32_t event, PView firstList, PView secondList) const;
  int32_t GetDropRow() const { return fDialog->form->GetDrop().row; }  // 0: behind the last one

 private:
  bool OpenModal() { return Open(DialogMode::kModal, false); }
  bool Open(DialogMode mode, bool closeBox);
  bool OpenAlone(DialogMode mode);
  int32_t RunModalLoop();
  int32_t TellHit(DialogHit& hit);
  void CallHandleEvent(PView object, int32_t event);
  DialogFormCallback Callback();
  static bool ModelessEventCallback(DialogContext& dialog, const EventRecord& event);

  const PStr<31> fFormName;
  OwnedDialog fDialog;
  int16_t fWindowType;
  const DialogHit* fHit = nullptr;
};

}  // namespace zv
