// The base of the program's own dialogs and tool windows. Each is a form, which the application
// loads and runs; the class tells what its objects show and hears what the user does with them.
//
//   VMyDialog dialog(frame);     // fills variables in Init or Loaded
//   if (dialog.Open()) ...       // until the user accepts or cancels
//
// Objects and variables have names of up to 80 characters. Changes made while the dialog is open
// show at the end of the event, all at once.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/ui/ui_types.h"
#include "toolbox/controls/dialogs/dialog_mode.h"
#include "toolbox/core/string.h"
#include "toolbox/graphics/geometry/shapes.h"
#include "toolbox/views/frames/command_manager.h"
#include "toolbox/views/frames/key_switch.h"
#include "toolbox/views/frames/window.h"

namespace zv {

class VArrayValue;
class VPlugIn;
class VResourceFile;
struct AreaPlace;
struct DialogCall;

// What the application calls for dialogs: `context` is the dialog's, the name length-prefixed.
using FormEventCallback = void (*)(intptr_t context, const EventRecord* event,
                                   const unsigned char* object, int32_t code);
using ModelessEventCallback = bool (*)(intptr_t context, const EventRecord* event);

class VDialZv : public VObject, public MessageTarget {
 public:
  // The owner, which may be null, is told when the dialog opens and when it has closed. With
  // variables of its own the dialog doesn't share those of the running process.
  VDialZv(VFrame* owner, const char* formName, bool hasOwnVariables = true);
  ~VDialZv() override;
  VDialZv(const VDialZv&) = delete;
  VDialZv& operator=(const VDialZv&) = delete;

  // The dialog that a context belongs to; null: it is gone.
  static VDialZv* FindByContext(intptr_t context);

  // Runs the dialog until it ends. Answers whether the user accepted; false also when it could not
  // open. Windows with the key are left alone meanwhile.
  bool Open(OSType windowKey = 0, DialogMode mode = DialogMode::kModal);
  // Goes on by itself. False: it did not open, and the caller deletes it. Else it deletes itself
  // when it ends, unless it is floating. `value`: kept with its window.
  bool OpenModeless(int32_t value = 0, bool floats = false);
  void SavePositionAndDelete();
  void CloseAndDelete();
  bool IsOpen() const { return fState >= kOpen; }

  void Accept() { End(true); }
  void Cancel() { End(false); }

  // --- The window. Before it opens, these say how it will be. ---

  WindowRef GetWindow() const { return fWindow; }
  // By the numbers of ToolboxWindow; boxes count for documents and floating windows.
  void SetWindowType(ToolboxWindow type, bool grows, bool zooms, bool hasCloseBox = true);
  void SetWindowBounds(const VRect& bounds);         // global
  void ResizeWindow(int32_t width, int32_t height);  // -1: stays; the objects follow
  bool GetWindowSize(int32_t& width, int32_t& height) const;
  const VRect& StoreWindowRect();  // where it is now, or was last
  void SetTitle(const VString& title);
  virtual void Show(bool visible);
  void Select();  // unless it is hidden

  int16_t GetCurrentPage();
  void GotoPage(int16_t page);
  void GetFormName(VString& name);
  void SetTimer(int32_t ticks, uint32_t start = 0);  // calls TimerElapsed again and again
  void StopTimer() { SetTimer(0); }

  // Brackets changes that don't come from an event.
  void BeginUpdate();
  void EndUpdate();

  VCommand* CreateCommand(int32_t number, const VString& name) {
    return fCommands.CreateCommand(number, name);
  }
  void DeleteCommand(int32_t number) { fCommands.DeleteCommand(number); }
  VCommand* FindCommand(int32_t number) const { return fCommands.GetCommand(number); }
  void AddShortcut(std::unique_ptr<VShortcut> shortcut) {
    fShortcuts.push_back(std::move(shortcut));
  }
  VShortcut* FindShortcut(int32_t command) const;  // null: none
  void AddOwnedObject(std::unique_ptr<VObject> object) { fObjects.push_back(std::move(object)); }
  // A variable with a hierarchical list that goes when the dialog can't open.
  void AddOwnedList(const char* name) { fLists.push_back(name); }

  // --- Variables ---

  int32_t GetLongByName(const char* name);
  void SetLongByName(const char* name, int32_t value);
  double GetRealByName(const char* name);
  void SetRealByName(const char* name, double value);
  void GetTextByName(const char* name, VString& text);  // of up to 255 characters
  void SetTextByName(const char* name, const VString& text);
  void SetPStringByName(const char* name, PView text);
  void ClearTextByName(const char* name) { SetPStringByName(name, {}); }
  void GetTextHandleByName(const char* name, VString& text);  // of any length
  void SetTextHandleByName(const char* name, const VString& text);
  void ClearTextHandleByName(const char* name) { SetTextHandleByName(name, VStr<1>()); }
  void SetPictureHandle(const char* name, OwnedHandle picture);  // null: none
  void ClearPictureByName(const char* name) { SetPictureHandle(name, nullptr); }
  void SetPictureFromResource(const char* name, VResourceFile* file, int16_t id);
  void EnableVariable(const char* name, bool enabled);
  bool IsVariableEnabled(const char* name);

  // --- Objects ---

  void EnableObject(const char* name, bool enabled);
  void ShowObject(const char* name, bool visible);  // by its variable or its own name
  void ShowNamedObject(const char* name, bool visible);
  void SetObjectTitle(const char* name, bool isObjectName, const VString& title);
  void SetObjectFormat(const char* name, const VString& format);
  void RedrawObject(const char* name);
  void GotoObject(const char* name);
  void SetTextSelection(const char* name, int32_t start, int32_t end);
  VRect GetObjectRect(const char* name);  // in the window
  bool GetEditedText(VString& text);      // of the object that has the focus; false: none

  // --- Areas: objects of the form that a view of the toolbox serves (area_view.h) ---

  // Called when the area begins; the dialog's form deletes the view. Null: there is none.
  virtual VPlugIn* NewAreaObject(const VString& /*area*/, const AreaPlace&) { return nullptr; }
  VPlugIn* GetArea(const char* name);  // null: it hasn't begun, or has ended

  // --- Arrays. Elements count from 1; setting one outside the array adds it at the end. ---

  int32_t GetArraySize(const char* name);
  void ResetLongArray(const char* name);
  void ResetStringArray(const char* name);
  void ResetTextArray(const char* name);
  void ResetBooleanArray(const char* name);
  void GetArrayElementText(const char* name, int32_t n, VString& text);
  void SetArrayElementText(const char* name, int32_t n, const VString& text);
  PStr<80> GetArrayElementPString(const char* name, int32_t n);
  void SetArrayElementPString(const char* name, int32_t n, PView text);
  int32_t GetArrayElementLong(const char* name, int32_t n);
  void SetArrayElementLong(const char* name, int32_t n, int32_t value);
  bool GetArrayElementBoolean(const char* name, int32_t n);
  void SetArrayElementBoolean(const char* name, int32_t n, bool value);
  void GetTextArrayElementHandle(const char* name, int32_t n, VString& text);
  void SetTextArrayElementHandle(const char* name, int32_t n, const VString& text);
  void DeleteArrayElements(const char* name, int32_t position, int32_t count);
  int32_t FindInArray(const char* name, const VString& text, int32_t start = 1);  // -1: absent
  int32_t FindInArray(const char* name, int32_t value, int32_t start = 1);
  void FillArrayFromResource(const char* name, ResType type, int16_t id);  // 'MENU' or 'STR#'
  void FillStringArray(const char* name, const VArrayValue& values);
  void FillTextArray(const char* name, const VArrayValue& values);
  // The others follow the first one; up to 20.
  void SortArraysByName(bool descending, std::initializer_list<const char*> names);

  intptr_t HandleMessage(VObject*, int32_t, intptr_t) override { return 0; }
  VCommand* GetCommand(int32_t number) override { return FindCommand(number); }

 protected:
  // As calls of the application take it.
  intptr_t GetContext() const { return fContext; }

  // --- What subclasses hear. False of the first two: the dialog doesn't open. ---

  virtual bool Init() { return true; }    // before there is a form
  virtual bool Loaded() { return true; }  // before its window shows
  virtual void Accepted() {}              // after the last event
  virtual void Closing() {}               // before the form goes
  virtual void BeforeDelete() {}          // the same of modeless dialogs

  // By a button that ends the dialog. False: it stays.
  virtual bool DoAccept(const VString& /*object*/, int16_t /*page*/) { return true; }
  virtual bool DoCancel(const VString& /*object*/, int16_t /*page*/) { return true; }

  virtual void ObjectHit(const VString& /*object*/, int16_t /*page*/) {}
  bool IsDataChange() const { return fIsDataChange; }  // in ObjectHit: not a click
  virtual void TimerElapsed(int16_t /*page*/) {}
  virtual void Resized(int16_t /*page*/) {}
  virtual void EditCommandSelected(EditCommand) {}
  virtual void MenuItemSelected(int16_t /*menu*/, int16_t /*item*/) {}

  // Form events by their numbers.
  virtual void OnEvent10() {}                                             // committed
  virtual void OnEvent11() {}                                             // activated
  virtual void OnEvent12() {}                                             // deactivated
  virtual void OnEvent14(const VString& /*object*/, int16_t /*page*/) {}  // loses the focus
  virtual void OnEvent15(const VString& /*object*/, int16_t /*page*/) {}  // got it
  virtual void OnEvent17(const VString& /*object*/, int16_t /*page*/, VKeySwitch&) {}  // a key
  virtual void OnEvent28(const VString& /*object*/, int16_t /*page*/, VKeySwitch&) {}  // after it
  virtual void OnEvent31(const VString& /*object*/, int16_t /*page*/) {}
  // Clicks, from the object's top left corner.
  struct ObjectClick {
    int16_t x = 0, y = 0;
    bool control = false, command = false, option = false;
    bool isByKey = false;  // without a place
  };
  virtual void OnEvent4(const VString& /*object*/, int16_t /*page*/, const ObjectClick&) {}
  virtual void OnEvent13(const VString& /*object*/, int16_t /*page*/, const ObjectClick&) {}
  virtual void OnEvent25(const VString& /*object*/, int16_t /*page*/, const ObjectClick&) {}
  struct Drag {
    VStr<80> target, source;
    int16_t first = 0, second = 0;  // as the form tells them
    int32_t targetValue = 0, sourceValue = 0;
    intptr_t sourceContext = 0;  // 0: not from a dialog
    int16_t sourcePage = 0;
  };
  virtual void OnEvent16(const Drag&, int16_t /*page*/) {}  // dropped
  virtual void OnEvent21(const Drag&, int16_t /*page*/) {}  // over the object

  virtual bool IsFloating() const { return false; }
  virtual OSType GetKind() const { return "DLOG"_4; }

 private:
  enum State : uint8_t { kClosed, kOpening, kOpen, kUpdating };
  struct Pass;

  static void DispatchFormEvent(intptr_t context, const EventRecord* event,
                                const unsigned char* object, int32_t code);
  static bool HandleObjectHit(intptr_t context, const EventRecord* event);

  bool OpenForm(DialogMode mode, bool hidesFirst);
  bool RunPass();
  void FinishPass(const Pass& pass);
  void End(bool accepts);
  void Tear(int16_t selector);
  void TellOwner(int32_t message);
  void FormEvent(const EventRecord& event, const VString& object, int32_t code);
  ObjectClick ClickIn(const VString& object, const EventRecord& event);
  Drag DescribeDrag();
  // A call that changes something.
  void Change(int16_t selector, DialogCall& call);
  void ResetArray(int16_t selector, const char* name);

  FrameRef fOwner;
  std::string fFormName;
  intptr_t fContext = 0;
  VStr<255> fTitle;
  int16_t fWindowKind;
  WindowRef fWindow = nullptr;
  VRect fBounds;
  bool fHasCloseBox = true;
  State fState = kClosed;
  bool fRunning = false, fAccepted = false, fHidden = false, fIsDataChange = false;
  std::vector<std::unique_ptr<VObject>> fObjects;
  std::vector<std::string> fLists;
  std::vector<std::unique_ptr<VShortcut>> fShortcuts;
  VCommandMgr fCommands;
};

}  // namespace zv
