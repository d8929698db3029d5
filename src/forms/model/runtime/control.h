// Fields and active objects of a running form: texts to enter or to read, buttons, menus, tabs.
// What an active object is follows from its display type; those that show whole lists have classes
// of their own, which derive from this one.
//
// Texts show in an editor (GetEditFrame), which exists while the object is in a window. In the rows
// of a list only the entered row has editors; the others are drawn from their values.
#pragma once

#include "forms/model/runtime/form_object.h"
#include "toolbox/controls/text/filtered_text_edit.h"

namespace zv {

constexpr uint8_t kGoToPageAction = 15;  // the standard action of what shows the form's page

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

  // --- Kind and focus ---

  bool IsTextEntryKind() override;
  bool IsEnterableKind() override;
  bool IsEnterableInOtherRow(int32_t row) override;
  bool AcceptsFocus(FocusReason reason) override;
  bool AcceptsFocusInOtherRow(FocusReason reason, int32_t row) override;
  bool IsInSameGroup(VFormObject& other) override;

  // --- Place and window (control_install.cpp) ---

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

  // --- Drawing (control_drawing.cpp) ---

  void Draw(VPainter* painter, bool withValue) override;
  bool RefreshValue(bool force) override;

  // --- Mouse and keys (control_actions.cpp) ---

  void Click(VClic& click) override;
  void KeyDown(const EventRecord& event) override;
  void PerformClick(const EventRecord& event) override;

  // --- Entry (control_entry.cpp) ---

  void GainFocus(FocusReason reason) override;
  bool LoseFocus(bool validated) override;
  bool Validate(bool commit) override;
  void Activate(bool active, bool takeFocus) override;
  void Idle() override;
  void AdjustCursor(Point point) override;
  std::bitset<256> GetKeySet() override;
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
  VFrameTextEdit* GetEditFrame() override { return Editor(); }
  bool IsEditFrameLocked() override;

  bool IsModified() const;  // the user has changed the text
  void SetModified(bool modified);
  uint8_t GetStandardAction() const;  // 0: none, or its kind has none

 protected:
  VFilteredTextEdit* Editor() const { return static_cast<VFilteredTextEdit*>(fEditor.get()); }
  void MakeEditor(const Rect& area);
  void DisposeEditor();
  void DrawEditor(VPainter* painter);      // null: in the current port
  virtual void LoadEditor(bool forEntry);  // with the value as it is entered, or as it is shown
  TextAlignment AlignmentOf(int16_t justification) const;
  bool IsHandledByEditor();   // it shows its value as a text that can be selected
  bool IsInIdleRow() const;   // of a list: nothing is installed for it
  bool IsInOtherRow() const;  // it is drawn in a row that isn't entered, without its editor

  uint8_t FieldTypeOf();  // kZvUndefined: it shows no field
  bool IsFieldEnterable();

  // The object's value is final: its events run, and its standard action. False: it was refused, or
  // the object is gone.
  bool RunStandardAction(int32_t event);
  void ResetValue(bool clear);
  void ApplyDefaultValue();
  void DrawBorder(bool showsFocus);
  // In the font and the colours of the object, in the current port.
  void DrawValueText(const VString& text, const Rect& area, int16_t justification);
  void TextKeyDown(const EventRecord& event);

 private:
  template <class Value>
  bool Change(Value& stored, const Value& value);
  void ApplyTextStyle();
  void ApplyEditorColours();
  uint32_t EditorOptions() const;
  bool TakesFocus(FocusReason reason, bool inOtherRow);
  void DrawText(VPainter* painter, bool withValue);
  void DrawControl();
  bool RunEditEvent();
  void ShowChoicesOnEntry();

  ControlRecord& fControl;
  ActiveObjectRecord* const fActive;
  FrameRef fEditor;
  bool fFormatChanged = false;
};

}  // namespace zv
