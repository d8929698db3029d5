// Fields and active objects of a running form: texts to enter or to read, buttons, menus, tabs.
// What an active object is follows from its display type; those that show whole lists have classes
// of their own, which derive from this one.
//
// Texts show in an editor, their text frame, which exists while the object is in a window. In the
// rows of a list only the entered row has editors; the others are drawn from their values.
#pragma once

#include <initializer_list>

#include "forms/model/records/standard_action.h"
#include "forms/model/runtime/form_object.h"
#include "forms/model/runtime/type_ahead.h"
#include "toolbox/controls/text/filtered_text_edit.h"

namespace zv {

class VFormObject_Control : public VFormObject {
 public:
  VFormObject_Control(VFormContext& context, ControlRecord& record, int32_t part);
  ~VFormObject_Control() override;

  ControlRecord& Settings() const { return fControl; }
  ActiveObjectRecord* Active() const { return fActive; }  // null: a field

  // --- Settings ---

  void SetJustification(int16_t justification, const VFormObjectRef* part = nullptr) override;
  int16_t GetJustification(const VFormObjectRef* part = nullptr) override;
  PStr<255> GetFormatText(const VFormObjectRef* part = nullptr) override;
  void SetFormatText(PView format, const VFormObjectRef* part = nullptr) override;
  void SetFontNumber(int16_t font, const VFormObjectRef* part = nullptr) override;
  void SetFontSize(int16_t size, const VFormObjectRef* part = nullptr) override;
  void SetFontStyle(uint8_t face, const VFormObjectRef* part = nullptr) override;
  void SetColours(int32_t fore, int32_t alternateFore, int32_t back, int32_t alternateBack,
                  const VFormObjectRef* part = nullptr) override;
  bool IsEnterable(const VFormObjectRef* part = nullptr) override;
  void SetEnterable(bool enterable, const VFormObjectRef* part = nullptr) override;
  void SetEntryFilter(PView filter, const VFormObjectRef* part = nullptr) override;
  void SetChoiceList(int16_t id, const VFormObjectRef* part = nullptr) override;
  DataDesignation GetDesignation() override;
  void ShowHelpTip(Point point) override;

  // --- Kind and focus ---

  bool HasDisplayType(std::initializer_list<DisplayType> types) const;  // false for fields
  uint8_t FieldTypeOf();                                                // kZvUndefined: no field
  bool IsFieldEnterable();                                              // by the user, now

  bool IsTextEntryKind() override;
  bool IsEnterableKind() override;
  bool IsEnterableInOtherRow(int32_t row) override;
  bool AcceptsFocus(FocusReason reason) override;
  bool AcceptsFocusInOtherRow(FocusReason reason, int32_t row) override;
  bool IsInSameGroup(VFormObject& other) override;

  // --- Place, window and records (control_install.cpp) ---

  int16_t GetMinimumWidth() override;
  int16_t GetMinimumHeight() override;
  int16_t GetVerticalScrollBarWidth() override;
  int16_t GetHorizontalScrollBarHeight() override;
  Rect GetDrawRect(bool focusRing = false) override;
  bool HitTest(Point point) override;
  void AttachToWindow(int32_t reason) override;
  void DetachFromWindow(int32_t reason) override;
  void OnHiddenChanged(bool hidden) override;
  void OnMoved(const Rect& before, const Rect& now) override;
  void PrepareForRecord(bool isNew) override;

  // --- Drawing (control_drawing.cpp), in the current port ---

  void Draw(VPainter* painter, bool withValue) override;
  bool RefreshValue(bool force) override;
  bool ShowsFocus() const;  // it has the focus, in the row that is drawn, in an active window

  // Where the text stands in the object's area.
  Rect TextAreaIn(Rect area);
  // In the object's font, laid out as its editor would. `alignment` is a LookJustification.
  void DrawValueText(const VString& text, const Rect& area, int16_t alignment);
  // `wraps`: also where the area has room for one line only.
  void MeasureValueText(const VString& text, const Rect& area, bool wraps, int32_t& width,
                        int32_t& height);
  int16_t MapAlignment(int16_t alignment);  // to a TextJustification

  // --- Mouse (control_click.cpp) ---

  void Click(VClic& click) override;
  void MouseWheel(const EventRecord& event) override;
  void MouseMove(Point point) override;
  void AdjustCursor(Point point) override;

  // --- Keys and actions (control_actions.cpp) ---

  void KeyDown(const EventRecord& event) override;
  void PerformClick(const EventRecord& event) override;
  uint8_t GetStandardAction() const;  // 0: none, or its kind has none

  // --- Entry (control_entry.cpp) ---

  void GainFocus(FocusReason reason) override;
  bool LoseFocus(bool validated) override;
  bool Validate(bool commit) override;
  void Activate(bool active, bool takeFocus) override;
  void Idle() override;
  std::bitset<256> GetKeySet() override;
  bool IsModified() const;  // the user has changed the text
  void SetModified(bool modified);

  // --- Editing (edit_commands.cpp) ---

  EditStatus GetEditStatus() override;
  void Undo() override;
  void Redo() override;
  void Cut() override;
  void Copy() override;
  void Paste() override;
  void Clear() override;
  void SelectAll() override;
  void SetSelection(int32_t start, int32_t end) override;
  bool GetEditText(VString& text) override;
  void SetEditText(const VString& text) override;
  VFrameTextEdit* GetEditFrame() override { return TextFrame(); }
  bool IsEditFrameLocked() override;

 protected:
  // --- The text frame (text_frame.cpp) ---

  VFilteredTextEdit* TextFrame() const { return static_cast<VFilteredTextEdit*>(fTextFrame.get()); }
  virtual bool UsesTextFrame();
  virtual Rect TextFrameRect();  // with its scroll bars
  // The value as it is entered, or as it is shown. Answers its alignment.
  virtual int16_t GetFrameText(bool forEntry, VString& text);
  void LoadFrameText(bool forEntry);
  void DrawTextFrame(VPainter* painter);  // null: in the current port

  // --- What the kinds share ---

  bool IsInIdleRow() const;   // of a list: nothing is installed for it
  bool IsInOtherRow() const;  // it is drawn in a row that isn't entered, without its text frame
  bool IsInDialog() const;    // one of the program's
  void FollowPage();          // what shows the form's page chooses that
  void DrawBorder(bool withFocus);
  void TextKeyDown(const EventRecord& event);
  virtual bool StoreTypedText(EntryHost& host);  // false: it is no valid value
  // The object's value is final: its events run, and its standard action. False: it was refused, or
  // the object is gone.
  bool RunStandardAction(int32_t event);

  TypeAhead fTypeAhead;  // while its list is closed

 private:
  template <class Value>
  bool Change(Value& stored, const Value& value);
  bool TakesFocus(FocusReason reason, bool inOtherRow);
  bool MayChangeValue();
  bool IsText() const { return !fActive || fActive->displayType <= kShownTextDisplay; }

  void InstallTextFrame();  // unless it has one, or none is wanted now
  VFilteredTextEdit& CreateTextFrame(VView& window);
  void DisposeTextFrame() { DestroyFrame(fTextFrame.get()); }
  uint32_t TextFrameOptions();
  bool HasSeveralLines(const Rect& area);
  void ApplyTextStyle();
  void AlignTextFrame(int16_t alignment);
  void UpdateTextFrameEnterable();
  void RefreshTextFrame();
  void EraseAroundTextFrame();
  bool HitsTextFrame(Point point);  // beside the object, in a scroll bar

  Rect WithScrollBars(Rect area);
  void ResetControlValue(bool clear);
  void ApplyDefaultValue();
  bool TakeFormatChanged();

  void ClickField(VClic& click, int32_t event);
  void ClickActiveObject(VClic& click, int32_t event);
  bool TrackActiveObject(VClic& click);
  void ClickButtonGrid(Point press, bool isDouble);
  void RadioKeyDown(char key);

  void LoadEditText(bool selectAll);
  void ShowChoiceListOnEntry();
  KeyResult ApplyKey(const EventRecord& event, uint8_t key);
  bool StoreCriterion(EntryHost& host);
  bool StoreAndAnnounce(EntryHost& host);

  void EditText(void (*edit)(VFrameTextEdit&));
  void ReplaceWholeValue(const TypedValue& value);

  ControlRecord& fControl;
  ActiveObjectRecord* const fActive;
  FrameRef fTextFrame;
  bool fFormatChanged = false;  // since the text frame was loaded
};

// In the coordinates of the window.
inline Point PointOf(const VClic& click) {
  return {static_cast<int16_t>(click.GetY()), static_cast<int16_t>(click.GetX())};
}
inline char KeyOf(const EventRecord& event) { return static_cast<char>(event.message & 0xFF); }

}  // namespace zv
