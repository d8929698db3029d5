// The area of a plug-in in a form. All that happens to it becomes an event for the plug-in, which
// draws it and answers; see zvplugin.h. The format of the object names the command that serves it,
// and its variable holds the plug-in's reference.
#pragma once

#include "forms/model/runtime/control.h"
#include "plugins/plugin_area.h"

namespace zv {

class VFormObject_Plugin final : public VFormObject_Control {
 public:
  VFormObject_Plugin(VFormContext& context, ControlRecord& record, int32_t part);
  ~VFormObject_Plugin() override;

  // The first one comes before the form's methods, so that they can use the area.
  void InitArea();
  void DeinitArea();
  bool TakeKey(const EventRecord& event);
  ZvEvent SendFromBrowser(const ZvEvent& event) { return Send(event); }
  bool TakesDrag(const ZvEvent& event) { return Send(event).modifiers != kZvRefusesDrop; }
  void SendEntryEvent70(bool isCancelled);  // the record is about to be saved or dropped
  void SendMenuCommand(int32_t command);    // of a menu that the plug-in has made
  void TellOfRecord();                      // unless it shows the current one already

  // On paper, for each record. Areas may want more room than their frames have, and then print as
  // much of it as these are high at the moment.
  void BeginPrinting();
  bool GrowsOnPaper() const { return fGrowsOnPaper; }
  int32_t HeightToPrint();

  void PrepareForRecord(bool isNew) override;
  void AttachToWindow(int32_t pageBefore) override;
  void DetachFromWindow(int32_t nextPage) override;
  void OnHiddenChanged(bool) override {}
  void OnMoved(const Rect& before, const Rect& now) override;
  bool RefreshValue(bool force) override;
  void RefreshOffPage() override;

  bool IsEnterableKind() override { return fIsReady; }
  bool AcceptsFocus(FocusReason reason) override;
  void Activate(bool active, bool takeFocus) override;
  void GainFocus(FocusReason reason) override;
  bool Validate(bool leaves) override;
  bool LoseFocus(bool validated) override;

  void Click(VClic& click) override;
  void MouseWheel(const EventRecord& event) override;
  void MouseMove(Point point) override;
  void AdjustCursor(Point) override {}
  bool FindRow(PView row, Rect& bounds) override;
  void Idle() override;

  EditStatus GetEditStatus() override;
  void Undo() override { Send(kZvAreaUndo); }
  void Redo() override { Send(kZvAreaRedo); }
  void Cut() override { Send(kZvAreaCut); }
  void Copy() override { Send(kZvAreaCopy); }
  void Paste() override { Send(kZvAreaPaste); }
  void Clear() override { Send(kZvAreaClear); }
  void SelectAll() override { Send(kZvAreaSelectAll); }

 protected:
  Focus TakesFocus() override { return Focus::kIfAsked; }  // by the plug-in
  void DrawValue(VPainter* painter, bool withValue) override;
  void DescribeBorder(VIObj& border) override { border.kind = kKindScrollArea; }  // with a ring

 private:
  // The object may be gone afterwards.
  ZvEvent Send(const ZvEvent& event);
  ZvEvent Send(uint16_t what, intptr_t message = 0) {
    return Send({.what = what, .message = message});
  }
  ZvEvent SendInput(const ZvEvent& event);
  void RunMethodIfAsked(const ZvEvent& answer);
  void PlaceArea();
  bool SendDescription();
  void Print();
  void UpdateOnScreen();
  uint32_t RecordSerial() const;

  const Counted<PluginArea> fArea = MakeCounted<PluginArea>();
  bool fIsReady = false;  // between the first and the last event
  bool fShowsOldRecord = false;
  bool fGrowsOnPaper = false;
  uint32_t fSeenRecord = 0;  // the serial that the plug-in knows of
  int32_t fInputDepth = 0;   // above 0: what it draws now answers the user
};

// The area that has the focus gets keys before buttons, and before those that accept and cancel the
// entry. False: the key is for them, or the object is no area.
bool OfferKeyToPluginArea(VFormObject* focus, const EventRecord& event);
// A list has one area for all its rows. It is told before each of them, and before their methods
// run.
void TellPluginAreasOfRow(VFormContext& list);
// A menu that a plug-in has made. False: the focus is not in an area.
bool SendMenuToPluginArea(VFormObject* focus, int32_t command);
// kZvAreaDragOver or kZvAreaDrop. False: the plug-in refuses it.
bool OfferDragToPluginArea(VFormObject* target, uint16_t what, ZvDragged dragged, Point mouse);
void LetPluginAreaStore(VFormObject* focus);  // before anybody asks whether the record has changed
void TellPluginAreasOfEnd(VFormContext& form, bool isCancelled);
void BeginPluginAreas(VFormContext& form);  // where no record is prepared for its objects
void EndPluginAreas(VFormContext& form);    // after the last event of its methods

}  // namespace zv
