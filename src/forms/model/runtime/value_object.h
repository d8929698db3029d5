// Fields, and variables that are entered or shown: texts, pictures and Boolean values.
#pragma once

#include "forms/model/runtime/text_entry.h"

namespace zv {

class VFormObject_Value final : public VFormObject_TextEntry {
 public:
  using VFormObject_TextEntry::VFormObject_TextEntry;

  bool IsEnterable(const VFormObjectRef* part = nullptr) override;
  void SetEnterable(bool enterable, const VFormObjectRef* part = nullptr) override;
  bool IsEnterableKind() override;
  bool IsEnterableInOtherRow(int32_t row) override;
  bool AcceptsFocus(FocusReason reason) override;

  Rect GetDrawRect(bool focusRing = false) override;
  void AddToOpaqueRegion(RgnHandle covered, RgnHandle own) override;
  bool HitTest(Point point) override;
  Rect TextAreaIn(Rect area);  // where the text stands in the object's area
  bool HasChoiceList();        // of its own, or of its field

  void Click(VClic& click) override;
  void KeyDown(const EventRecord& event) override;
  void MouseWheel(const EventRecord& event) override;

  bool LoseFocus(bool validated) override;
  EditStatus GetEditStatus() override;
  void Undo() override;
  void Redo() override;
  void Cut() override;
  void Copy() override;
  void Paste() override;
  void Clear() override;
  bool MayChangeValue() override;
  void ExchangeEntered(EnteredValue& other) override;

 protected:
  Focus TakesFocus() override;
  bool HasSeveralLines(const Rect& area) override;
  void DrawValue(VPainter* painter, bool withValue) override;
  void DescribeBorder(VIObj& border) override;
  bool Track(VClic& click) override;

  bool UsesTextFrame() override;
  Rect TextFrameRect() override;
  uint32_t TextFrameOptions() override;
  int16_t GetFrameText(bool forEntry, VString& text) override;
  bool StoreTypedText(EntryHost& host) override { return host.StoreTypedText(*this); }
  void ShowChoiceListOnEntry() override;

 private:
  bool IsKeptFromUser();
  bool IsShownOnly() const { return Active() && Active()->displayType == kShownTextDisplay; }
  bool IsFieldEnterable();  // by the user, now
  Rect WithScrollBars(Rect area);
  bool HitsScrollBar(Point point);  // beside the object
  void DrawWithoutFrame(bool withValue);
  bool DividesIntoLines(const Rect& area);
  bool CutsNumber();  // in the window, while nobody types there
  void EraseAroundTextFrame();
  bool TrackField(VClic& click);
  void ReplaceWholeValue(const TypedValue& value);
  void ExchangeWholeValue();

  // What has no editor, as pictures, can be taken back once until the focus leaves.
  enum class Change { kNone, kDone, kTakenBack } fChange = Change::kNone;
  OwnedValue fOtherValue;  // before the change, or after the one that was taken back
};

}  // namespace zv
