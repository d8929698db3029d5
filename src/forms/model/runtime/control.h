// Fields and active objects of a running form. What an active object is follows from its display
// type; each kind has a class, entered with RegisterDisplayType, which says here what it has of
// what they share: focus, alignment, a standard action, a value that is on for a moment only.
#pragma once

#include "forms/model/records/standard_action.h"
#include "forms/model/runtime/form_object.h"

namespace zv {

class VFormObject_Control : public VFormObject {
 public:
  VFormObject_Control(VFormContext& context, ControlRecord& record, int32_t part);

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

  uint8_t FieldTypeOf();  // kZvUndefined: no field

  virtual bool IsMomentary() const { return false; }  // on only while its methods run
  uint8_t GetStandardAction() const;                  // 0: none, or its kind has none

  bool IsEnterableKind() override;
  bool IsEnterableInOtherRow(int32_t row) override;
  bool AcceptsFocus(FocusReason reason) override;
  bool AcceptsFocusInOtherRow(FocusReason reason, int32_t row) override;

  // --- Place, window and records (control_install.cpp) ---

  int16_t GetMinimumWidth() override;
  int16_t GetMinimumHeight() override;
  int16_t GetVerticalScrollBarWidth() override;
  int16_t GetHorizontalScrollBarHeight() override;
  Rect GetDrawRect(bool focusRing = false) override;
  bool HitTest(Point point) override;
  void AttachToWindow(int32_t reason) override;
  void PrepareForRecord(bool isNew) override;

  // --- Drawing (control_drawing.cpp), in the current port ---

  void Draw(VPainter* painter, bool withValue) override;
  bool RefreshValue(bool force) override;
  bool ShowsFocus() const;  // it has the focus, in the row that is drawn, in an active window

  // In the object's font, laid out as its editor would. `alignment` is a LookJustification.
  void DrawValueText(const VString& text, const Rect& area, int16_t alignment);
  // `wraps`: also where the area has room for one line only.
  void MeasureValueText(const VString& text, const Rect& area, bool wraps, int32_t& width,
                        int32_t& height);
  int16_t MapAlignment(int16_t alignment);  // to a TextJustification

  bool IsInDialog() const;  // one of the program's

  // --- Mouse, keys and actions (control_actions.cpp) ---

  void Click(VClic& click) override;
  void MouseMove(Point point) override;
  void AdjustCursor(Point point) override;
  void PerformClick(const EventRecord& event) override;
  // The object's value is final: its events run, and its standard action. False: it was refused, or
  // the object is gone.
  bool RunStandardAction(int32_t event);
  void GainFocus(FocusReason reason) override;
  bool LoseFocus(bool validated) override;

  // --- Editing ---

  virtual bool IsModified() const { return fControl.isModified; }  // by the user
  virtual void SetModified(bool modified) { fControl.isModified = modified; }
  EditStatus GetEditStatus() override { return GetStatusOfEditor(); }
  void Activate(bool active, bool takeFocus) override;

  // On paper nothing is reset, but choices that no method has made show as in a window.
  void PrepareForPaper() {
    if (GetValueType() == kZvUndefined) PrepareChoices();
  }

 protected:
  // --- What each kind answers for itself ---

  enum class Focus { kNever, kIfAsked, kAlways };  // asked: by the setting `takesFocus`
  virtual Focus TakesFocus() { return Focus::kNever; }
  virtual bool HasStandardAction() const { return false; }
  virtual bool HasAlignment() const { return false; }
  virtual bool HasSeveralLines(const Rect&) { return false; }  // in an area of this size
  // The value that it begins with in a window; `forRecord`: whatever was there before.
  virtual void ResetValue(bool /*forRecord*/) {}
  virtual void PrepareChoices() {}  // the array or list that its variable begins with
  virtual void StyleChanged() {}    // font, alignment or colours

  // `painter` as for Draw; the border comes afterwards.
  virtual void DrawValue(VPainter* /*painter*/, bool /*withValue*/) {}
  virtual bool HasBorder() const { return true; }
  virtual void DescribeBorder(VIObj&) {}
  virtual void ShowNewValue();

  // Each follows the user and changes the value. True: the press counts, and the object is there.
  virtual bool Track(VClic&) { return false; }
  virtual bool Press() { return false; }  // by a key, or a method

  // --- What the kinds share ---

  bool IsInIdleRow() const;   // of a list: nothing is installed for it
  bool IsInOtherRow() const;  // it is drawn in a row that isn't entered, without its text frame
  void FollowPage();          // what shows the form's page chooses that
  void DrawByLook();
  void DrawBorder(bool withFocus);
  Rect WithBorder(const Rect& own, bool focusRing) const;
  // What is pressed or dragged holds a number.
  void ResetNumber(bool forRecord, bool mayBeBoolean);
  bool TakesFocusFor(FocusReason reason);
  void TextWasEdited(VFrameTextEdit& editor) override;

 private:
  template <class Value>
  bool Change(Value& stored, const Value& value);
  void ApplyDefaultValue();

  ControlRecord& fControl;
  ActiveObjectRecord* const fActive;
};

// In the coordinates of the window.
inline Point PointOf(const VClic& click) {
  return {static_cast<int16_t>(click.GetY()), static_cast<int16_t>(click.GetX())};
}
inline char KeyOf(const EventRecord& event) { return static_cast<char>(event.message & 0xFF); }

}  // namespace zv
