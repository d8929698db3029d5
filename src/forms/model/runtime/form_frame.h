// An object that shows a view of the toolbox, which draws itself, follows the mouse and takes keys.
// The object passes all that on, and runs the methods. List boxes derive from it.
#pragma once

#include "forms/model/runtime/form_object.h"
#include "forms/model/runtime/script_context.h"
#include "toolbox/views/frames/view.h"

namespace zv {

class VFormFrame : public VFormObject, public IFrameOwner {
 public:
  VFormFrame(VFormContext& context, ListBoxRecord& record, int32_t part);
  ~VFormFrame() override;

  bool MatchesReference(const VFormObjectRef* reference) override;
  // While a method of an object inside runs, what that shows.
  DataDesignation GetDesignation() override;

  int16_t GetMethodId() override { return fList.objectMethod; }
  uint64_t GetEventMask() override { return fList.objectMethod ? fList.eventMask : 0; }
  EnabledEvent IsEventEnabled(int32_t event) override;
  int32_t RunObjectMethod(int32_t event) override;  // those of the objects inside come first
  int32_t RunScriptEvent(int32_t otherwise) override;

  bool HasTextEditor() override { return true; }
  bool IsEnterableKind() override;
  bool AcceptsFocus(FocusReason reason) override;
  bool HitTest(Point point) override;
  void OnMoved(const Rect& before, const Rect& now) override;

  void Draw(VPainter* painter, bool withValue) override;
  void Idle() override;
  void Click(VClic& click) override;
  void MouseWheel(const EventRecord& event) override;
  void MouseEnter(Point point) override;
  void MouseLeave(Point point) override;
  void MouseMove(Point point) override;
  void AdjustCursor(Point) override {}  // the view does
  void KeyDown(const EventRecord& event) override;
  void GainFocus(FocusReason reason) override;
  bool LoseFocus(bool validated) override;

 protected:
  VView* View() const { return static_cast<VView*>(fView.get()); }  // null: none yet
  void SetView(VView* view) { fView = view; }  // it belongs to the object from now on
  void PlaceView();
  void DrawBorder();

 private:
  int32_t ExecuteFrameMethod(int32_t event);
  void RunSubObjects(int32_t event);
  VClic InView(VClic click) const;
  VClic PointInView(Point point) const;
  const VFrameScriptContext* RunningContext() const;

  ListBoxRecord& fList;
  FrameRef fView;
  int32_t fRunDepth = 0;
  bool fEventsEnabled = true;
  std::optional<VariableRef> fRunningObject;  // whose method runs
};

}  // namespace zv
