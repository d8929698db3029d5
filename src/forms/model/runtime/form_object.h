// An object of a running form: the settings of its record, the form that shows it, and the field or
// variable whose value it has. Every kind of object derives from this class; plain shapes, pictures
// and texts are of this class itself.
//
// An object lives as long as its form is loaded. A method that it runs may end that: hold an
// ObjectGuard across all that may run foreign code, and stop when it is empty.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string_view>

#include "forms/look/look_source.h"
#include "forms/model/records/form_record.h"
#include "forms/model/runtime/entry_host.h"
#include "forms/model/runtime/form_events.h"
#include "forms/model/runtime/form_object_ref.h"
#include "forms/model/runtime/value_cache.h"
#include "lang/interp/process/variable_table.h"
#include "lang/interp/run/method_code.h"
#include "toolbox/core/keys.h"
#include "toolbox/system/intl/text_converter.h"
#include "toolbox/views/frames/click.h"

namespace zv {

class VFormContext;
struct CGImage;
class VFrameTextEdit;
class VPainter;
class VString;

// A weak reference.
class ObjectGuard {
 public:
  ObjectGuard() = default;
  explicit ObjectGuard(VFormObject* object);

  VFormObject* get() const { return fObject ? *fObject : nullptr; }
  VFormObject* operator->() const { return get(); }
  explicit operator bool() const { return get() != nullptr; }

 private:
  std::shared_ptr<VFormObject*> fObject;
};

// Which objects a walk takes, in the bands of a list; see VFormObject::MatchesAreaFilter.
enum AreaFilter : int32_t {
  kHeaderArea = 0x01,
  kRowArea = 0x02,
  kBreakArea = 0x04,
  kFooterArea = 0x08,
  kOutsideAreas = 0x10,
  kReachingInto = 0x20,  // else only what lies wholly in the areas
  kNoPluginAreas = 0x40,
  kAlsoOpaque = 0x80,
  kWithDrawFlags = 0x100,  // all bits of the high half are among the object's draw flags
  kAllObjects = -1,
};

// What of the standard actions an object can do now; see `standard_actions`.
struct EditStatus {
  bool undo = false, redo = false, cut = false, copy = false, paste = false;
  bool clear = false, selectAll = false;
};

class VFormObject : public VObject, public LookSource {
 public:
  // `part`: of the form, 0 for what is on every page. The record keeps the object.
  VFormObject(VFormContext& context, FormObjectRecord& record, int32_t part);
  ~VFormObject() override;
  VFormObject(const VFormObject&) = delete;
  VFormObject& operator=(const VFormObject&) = delete;

  VFormContext& GetContext() const { return fContext; }
  FormObjectRecord& GetRecord() const { return fRecord; }
  int32_t GetPart() const { return fPart; }
  FormObjectKind GetKind() const { return fRecord.kind; }
  // Of a text whose characters in the record are what its references to data stand for; else empty.
  std::string_view GetSourceText() const { return fSourceText; }
  // The context in which a record is entered or a dialog runs. Null: the form is only shown.
  EntryHost* GetEntryHost() const;

  // --- Value (object_value.cpp) ---

  struct FieldInfo {
    TableDefinition definition;
    RecordBuffer* buffer = nullptr;  // null: no record is loaded
    int16_t field = 0;
    explicit operator bool() const { return field != 0; }
  };
  FieldInfo GetFieldInfo();  // none: it shows no field

  // The value stays the object's or the variable's: read it before anything else runs, never clear
  // it. `useCache`: of a row that is drawn again, what it showed before. False: there is none, and
  // the value is undefined.
  bool GetValue(TypedValue& value, bool* isDisabled = nullptr, bool useCache = true);
  // The value turns into the type of the field or variable; a variable that can't take it gets the
  // new type. `followOwnChange`: HasValueChanged doesn't report this one.
  void SetValue(const TypedValue& value, bool followOwnChange);
  void ReplaceValue(OwnedValue value);  // of a variable, whatever type it had
  // Where it is, so that large arrays aren't copied. Nothing happens when it doesn't exist.
  void ChangeVariable(const std::function<void(TypedValue&)>& change, bool followOwnChange);
  uint8_t GetValueType();
  int32_t GetLongValue();
  double GetRealValue();
  bool GetBoolValue();
  void SetLongValue(int32_t number);
  void SetBoolValue(bool value) { SetLongValue(value ? 1 : 0); }
  bool HasValueChanged(bool remember);  // since it was last remembered

  // For an editor, and as the format of the object shows it. False: the value has no text.
  bool GetValueText(VString& text);
  bool FormatValueText(VString& text, int16_t* justification = nullptr, bool useCache = true);
  const VCVCache& GetValueCache() const { return fCache; }

  // Whether it reacts, by its variable. Shapes and texts never do.
  bool IsDisabled();
  void SetDisabled(bool disabled);

  // --- Settings ---
  //
  // Setters mark the object for redrawing. `part` names a column or header of a list box; null: the
  // object itself. What an object doesn't have is ignored.

  virtual int16_t GetMinimumWidth() { return 0; }
  virtual int16_t GetMinimumHeight() { return 0; }
  virtual int16_t GetVerticalScrollBarWidth() { return 0; }
  virtual int16_t GetHorizontalScrollBarHeight() { return 0; }
  virtual void SetHidden(bool hidden, bool silent = false, const VFormObjectRef* part = nullptr);
  bool IsHidden() const { return fRecord.isHidden; }
  virtual void SetJustification(int16_t justification, const VFormObjectRef* part = nullptr);
  virtual int16_t GetJustification(const VFormObjectRef* part = nullptr);
  virtual PStr<255> GetFormatText(const VFormObjectRef* = nullptr) { return {}; }
  virtual void SetFormatText(PView, const VFormObjectRef* = nullptr) {}
  virtual PStr<255> GetFormatTextOfPart(const VFormObjectRef* part) { return GetFormatText(part); }
  virtual void SetFormatTextOfPart(PView text, const VFormObjectRef* part) {
    SetFormatText(text, part);
  }
  virtual void SetFontNumber(int16_t font, const VFormObjectRef* part = nullptr);
  virtual void SetFontSize(int16_t size, const VFormObjectRef* part = nullptr);
  virtual void SetFontStyle(uint8_t face, const VFormObjectRef* part = nullptr);
  // The alternate colours are those of every second row of a list box.
  virtual void SetColours(int32_t fore, int32_t alternateFore, int32_t back, int32_t alternateBack,
                          const VFormObjectRef* part = nullptr);
  virtual bool IsEnterable(const VFormObjectRef* = nullptr) { return false; }
  virtual void SetEnterable(bool, const VFormObjectRef* = nullptr) {}
  virtual void SetEntryFilter(PView, const VFormObjectRef* = nullptr) {}
  virtual void SetChoiceList(int16_t /*id*/, const VFormObjectRef* = nullptr) {}
  virtual void SetScrollBars(bool /*horizontal*/, bool /*vertical*/,
                             const VFormObjectRef* = nullptr) {}
  // Of a list: selects the element, or brings it into view.
  virtual void GoToElement(int32_t, const VFormObjectRef* = nullptr) {}
  virtual void ScrollToElement(int32_t, bool /*onTop*/, const VFormObjectRef* = nullptr) {}

  int32_t GetBorderStyle() const { return fRecord.lookVariant; }
  VI_Handler& GetLookHandler() const;
  // Of fields and active objects. Null for others, or, unless asked to make them, when all is as
  // usual.
  DisplayAttributes* GetOrCreateEditHandle(bool create);
  void SetScript(int32_t script);
  Counted<VIntlMgr> RetainTextConverter() const { return fConverter; }
  int32_t GetTextEncoding() const;
  // Splitters, and buttons that act as one.
  bool IsSplitter(bool* vertical = nullptr) const;

  virtual bool MatchesReference(const VFormObjectRef* reference);
  virtual DataDesignation GetDesignation() { return {}; }  // what the object shows

  // --- Kind ---

  virtual bool IsTextEntryKind() { return false; }  // buttons, tabs and other things to press
  virtual bool CanSplit() const { return false; }   // with the standard action of splitters
  bool IsPluginArea() const;
  bool IsOpaqueKind() const;
  virtual bool IsEnterableKind();
  virtual bool IsEnterableInOtherRow(int32_t /*row*/) { return false; }
  virtual bool AcceptsFocus(FocusReason) { return true; }
  virtual bool AcceptsFocusInOtherRow(FocusReason, int32_t /*row*/) { return false; }
  virtual bool IsInSameGroup(VFormObject& /*other*/) { return false; }  // of radio buttons

  // --- Place (object_geometry.cpp), in the window's coordinates unless something else is said ---

  const Rect& GetStoredRect() const { return fRecord.bounds; }  // in the form
  Rect GetWindowRect(int32_t row = kNoRow) const;
  // All that it paints; with the ring of the focus when it may have that.
  virtual Rect GetDrawRect(bool focusRing = false);
  Rect GetClipRect() const;  // where it may draw
  void OutsetForBorder(Rect& area) const;
  void UpdateWindowRect();
  bool SetRect(const Rect& inForm, bool redraw);  // false: it has this place
  void ScrollIntoView();
  // `own` comes with the object's rectangle. What the object paints joins the region; what it lets
  // through leaves it.
  virtual void AddToOpaqueRegion(RgnHandle covered, RgnHandle own);
  void AddCoveredRect(RgnHandle covered) const;  // what a view inside the object draws
  virtual bool HitTest(Point point);
  virtual bool HitTestVisible(Point point) { return !IsHidden() && HitTest(point); }

  // Bands of a list. Elsewhere no object is in one.
  bool IsInRowBand(bool overlap) const;
  bool IsAboveRowBand(bool useTop) const;
  bool IsInBreakBand(bool overlap) const;
  bool IsInLowerBand(bool useBottom, bool ignoreEnd) const;
  bool MatchesAreaFilter(int32_t filter) const;  // AreaFilter

  // --- Drawing (object_colours.cpp) ---

  // The port is the window's, the clip is set. `painter` draws in the same port, for texts; null:
  // make one. `withValue` false: in the rows of a list below the last record.
  virtual void Draw(VPainter* painter, bool withValue);
  // Where a row shows, in the window; by its text or its number. False: it doesn't.
  virtual bool FindRow(PView /*row*/, Rect& /*bounds*/) { return false; }
  // Where a part with a name of its own shows, and that row of it; without a row its header.
  virtual bool FindPart(PView /*name*/, PView /*row*/, Rect& /*bounds*/) { return false; }
  // Of objects that show several: 0 below the last one. Others: kNoElement.
  virtual int32_t GetElementAt(Point) { return kNoElement; }
  virtual int32_t GetColumnAt(Point) { return kNoElement; }  // of tables
  // While something is dragged over it: what takes it, and what the mouse is near the edge of.
  virtual Rect GetElementRect(int32_t /*element*/) { return GetWindowRect(); }
  virtual void ScrollForDrag(Point /*mouse*/) {}
  // Of what is dragged out of it, and where that stands in the window. Null: its outline will do.
  virtual CGImage* MakeDragImage(int32_t /*element*/, Point& /*corner*/) { return nullptr; }
  void MarkDirty(bool force = false);  // drawn with the next RefreshIfNeeded
  void InvalidateVisible(bool force);  // drawn with the next update of the window
  void InvalidateVisible() override { InvalidateVisible(false); }
  virtual void RefreshIfNeeded();
  // Follows the data. `force`: draws in any case. True: it drew.
  virtual bool RefreshValue(bool force);
  virtual void RefreshOffPage() {}  // while another page is shown

  virtual void ApplyColours(int32_t fore, int32_t back, VI_Handler* look = nullptr);
  void SetDrawingColours(bool withRowColours);  // of the port
  // Of a highlighted row. False: nothing changed.
  bool ComputeDrawColours(RGBColor& fore, RGBColor& back, RGBColor* text = nullptr) const;

  // --- The form's window ---

  virtual void AttachToWindow(int32_t /*reason*/) {}
  virtual void DetachFromWindow(int32_t /*reason*/) {}
  virtual void OnHiddenChanged(bool /*hidden*/) {}
  virtual void OnMoved(const Rect& /*before*/, const Rect& /*now*/) {}
  virtual void OnScriptChanged(int32_t /*script*/) {}
  virtual void PrepareForRecord(bool /*isNew*/) {}  // another record was loaded

  // --- Input. Callers use the wrappers below, which set port and clip. ---

  virtual void MouseDown(VClic& click);
  virtual void Click(VClic&) {}
  virtual void MouseWheel(const EventRecord&) {}
  virtual void MouseEnter(Point point);
  virtual void MouseLeave(Point point);
  virtual void MouseMove(Point point);
  virtual void AdjustCursor(Point point);
  virtual void KeyDown(const EventRecord&) {}
  virtual void PerformClick(const EventRecord&) {}  // from the keyboard
  virtual void Activate(bool /*active*/, bool /*takeFocus*/) {}
  virtual void GainFocus(FocusReason reason);
  virtual bool LoseFocus(bool validated);  // false: it keeps the focus
  virtual bool Validate(bool /*commit*/) { return true; }
  virtual void Idle() {}
  virtual void ShowHelpTip(Point) {}

  void HandleKeyDown(const EventRecord& event);
  void HandleMouseWheel(const EventRecord& event);
  void HandlePerformClick(const EventRecord& event);
  void HandleActivate(bool active, bool takeFocus);
  void HandleMouseEnter(Point point);
  void HandleMouseLeave(Point point);
  void HandleMouseMove(Point point);
  bool HandleValidate(bool commit);
  void GiveFocus(FocusReason reason);
  bool LeaveFocus(bool validate, bool resetScript);
  void IdleIfShown();
  void Attach(int32_t reason);
  void Detach(int32_t reason);

  bool IsOnCurrentPage() const;
  bool IsShownForEntry() const;
  bool IsEnterableAt(int32_t row);  // kNoRow: as it is now
  bool CanTakeFocus(FocusReason reason, int32_t row = kNoRow);
  bool IsFocused() const;
  bool IsCurrentEntryObject() const;

  // Character codes that the object uses itself, although they move the focus elsewhere.
  virtual std::bitset<256> GetKeySet();
  // Before buttons, and the keys that accept and cancel the entry.
  virtual bool TakesKeyFirst(uint8_t /*key*/) { return false; }

  // --- Editing (edit_commands.cpp), in the text editor that the object has now ---

  virtual VFrameTextEdit* GetEditFrame() { return nullptr; }
  virtual bool HasTextEditor() { return GetEditFrame() != nullptr; }
  virtual EditStatus GetEditStatus() { return {}; }
  virtual void Undo();
  virtual void Redo();
  virtual void Cut();
  virtual void Copy();
  virtual void Paste();
  virtual void Clear();
  virtual void SelectAll();
  void SetSelection(int32_t start, int32_t end);
  bool GetEditText(VString& text);  // false: there is no editor
  void SetEditText(const VString& text);

  // --- Methods ---

  virtual int16_t GetMethodId();    // 0: none
  virtual uint64_t GetEventMask();  // 0 without a method
  virtual EnabledEvent IsEventEnabled(int32_t event);
  bool AsksForEvent();  // its method, somewhere: it does nothing at the wrong one
  // The method's own answer. 0: it didn't run, or the event asks for no answer.
  virtual int32_t RunObjectMethod(int32_t event);
  // All that an event means: the object's method, the form's, and redrawing. Answers as above.
  enum class Preparation { kNone, kClearFieldMarks, kResetModifiedFlags };
  int32_t CallObjectMethod(int32_t event, Preparation preparation = Preparation::kNone);

  // --- For the looks ---

  void DescribeLook(VIObj& context) override;
  WindowRef GetLookWindow() override;
  bool IsLookWindowActive() override;
  void DrawUnderObject(const Rect& area) override;
  bool WantsLongClicks() override;
  bool WantsArrowClicks() override;

  uint8_t drawFlags = 0;  // of lists, see `list_drawing`
  bool wantsIdle = false;
  bool coversRect = false;  // a view inside draws all of it

 protected:
  // A press that goes on and moves drags the object, if its settings allow that. The object may be
  // gone afterwards.
  void DragIfAllowed(const VClic& click);
  EditStatus GetStatusOfEditor();
  // One of the operations above has changed it, or tried to.
  virtual void TextWasEdited(VFrameTextEdit&) {}
  // A method of the form; answers what it returned.
  int32_t RunCode(Counted<MethodCode> code, int16_t id, PView name, int32_t event);
  void AddOrTakeAway(RgnHandle covered, RgnHandle own, bool isOpaque) const;

 private:
  friend class ObjectGuard;

  void EditText(void (*edit)(VFrameTextEdit&));
  bool StartDrag(const VClic& click);
  VariableEntry* FindVariable();  // null: it shows none, or it doesn't exist yet
  bool ReadField(TypedValue& value);
  int32_t DrawingRow() const;
  uint64_t CurrentValueStamp();
  template <class Value>
  void ChangeSetting(Value& stored, Value value);
  bool RefreshTextReferences();
  void DescribeControl(VIObj& context, const ControlRecord& control);
  bool IsDrawnByRow() const;
  bool ShowsInRow(int32_t row) const;

  VFormContext& fContext;
  FormObjectRecord& fRecord;
  const int32_t fPart;
  std::shared_ptr<VFormObject*> fSelf;  // made for the first guard

  VCVCache fCache;
  OwnedValue fScratch;                  // the field's value that was read last
  uint64_t fValueStamp = ~uint64_t{0};  // of what it showed last; nothing yet
  bool fNeedsRedraw = false;
  Rect fWindowRect{};       // where it was last
  std::string fSourceText;  // of a text with references to data; the record has what they stand for
  Counted<MethodCode> fMethod;
  Counted<VIntlMgr> fConverter;
};

void ResetKeyboardScript();  // to the default one

// Null: there is no record, or its form doesn't run.
inline VFormObject* ObjectOf(const FormObjectRecord* record) {
  return record ? static_cast<VFormObject*>(record->running.get()) : nullptr;
}

// Makes the object that runs a record. Rooms enter the kinds that they have; what nobody entered is
// a plain VFormObject.
using FormObjectMaker = std::unique_ptr<VFormObject> (*)(VFormContext&, FormObjectRecord&,
                                                         int32_t part);
void RegisterFormObjectKind(FormObjectKind kind, FormObjectMaker make);
void RegisterDisplayType(DisplayType type, FormObjectMaker make);  // of active objects
std::unique_ptr<VFormObject> MakeFormObject(VFormContext& context, FormObjectRecord& record,
                                            int32_t part);

}  // namespace zv
