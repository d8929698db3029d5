/*
 * Joins a toolbox view to a form object: input and drawing are handed to the view in its own
 * coordinates, and afterwards the object's methods run. What the view does may leave script
 * contexts in fContexts; ExecuteFrameMethod takes the waiting one, lets it choose the event and
 * the objects inside that take part, and drops it after the run. A method or the view may destroy
 * the object meanwhile, so an ObjectGuard is asked before members are used again.
 */
#include "forms/model/runtime/form_frame.h"

#include <utility>

#include "forms/look/look_context.h"
#include "forms/model/runtime/form_context.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

constexpr int32_t kCallersEvent = VFrameScriptContext::kCallersEvent;

DataDesignation DesignationOf(const VariableRef& variable) {
  DataDesignation data;
  data.kind = DataDesignation::kVariable;
  data.variable = variable;
  return data;
}

}  // namespace

VFormFrame::VFormFrame(VFormContext& context, ListBoxRecord& record, int32_t part)
    : VFormObject(context, record, part), fList(record) {
  // Idle runs the contexts that are still waiting, so the object has to be called then.
  wantsIdle = true;
}

VFormFrame::~VFormFrame() { DestroyFrame(fView.get()); }

// --- What it is ---

bool VFormFrame::MatchesReference(const VFormObjectRef* reference) {
  if (!reference) return false;
  // A name pattern decides alone; the variable is compared only when the reference has none.
  if (reference->HasNamePattern())
    return CompareKeyStrings(fList.name, reference->GetName()) == kTextsEqual;
  VariableRef own;
  own.name = fList.variable;
  own.scope = fList.scope;
  return reference->DesignatesVariable() && reference->GetData() == DesignationOf(own);
}

const VFrameScriptContext* VFormFrame::RunningContext() const {
  // A context with depth 0 is still waiting, and a run stamps its own depth on the one it takes.
  // Null means that the current run took none, even if an outer run has one.
  for (auto context = fContexts.rbegin(); context != fContexts.rend(); ++context)
    if (context->depth == fRunDepth && fRunDepth > 0) return &*context;
  return nullptr;
}

DataDesignation VFormFrame::GetDesignation() {
  // The innermost answer wins: the variable of the inside object whose method runs, then the
  // current object of the context, then the list's own variable.
  if (fRunningObject) return DesignationOf(*fRunningObject);
  const VFrameScriptContext* context = RunningContext();
  if (context && context->currentObject) return DesignationOf(*context->currentObject);
  VariableRef own;
  own.name = fList.variable;
  own.scope = fList.scope;
  return DesignationOf(own);
}

bool VFormFrame::IsEnterableKind() { return View() && View()->IsFocusable(); }

bool VFormFrame::AcceptsFocus(FocusReason) {
  EntryHost* host = GetEntryHost();
  return View() && View()->IsActive() && host && host->MayModify() && !host->IsQueryByForm();
}

// --- Methods ---

EnabledEvent VFormFrame::IsEventEnabled(int32_t event) {
  EnabledEvent enabled = VFormObject::IsEventEnabled(event);
  // The object's own mask goes first; the objects inside are asked only until one of them wants
  // the event.
  for (const VSubObjectScriptRef* subObject : fSubObjects) {
    if (enabled) break;
    enabled = EventInMask(subObject->GetEventMask(), event);
  }
  return enabled;
}

int32_t VFormFrame::RunScriptEvent(int32_t otherwise) {
  // LoseFocus turns the events off while it leaves without validation, and the caller then gets
  // its default back.
  return fEventsEnabled ? ExecuteFrameMethod(kCallersEvent) : otherwise;
}

// Takes the context that was noted last, unless a run around this one has it.
int32_t VFormFrame::ExecuteFrameMethod(int32_t event) {
  const ObjectGuard guard(this);
  ++fRunDepth;
  // Only the last context counts, and only while it waits; any other depth belongs to a run
  // further out.
  const bool hasContext = !fContexts.empty() && fContexts.back().depth == 0;
  const size_t place = fContexts.size();
  if (hasContext) {
    VFrameScriptContext& context = fContexts.back();
    context.depth = fRunDepth;
    // The event of the context goes before the argument, so a call for kEventMouseEnter can run
    // the methods for another event that was noted.
    if (context.event != kCallersEvent) event = context.event;
  }
  for (VSubObjectScriptRef* subObject : fSubObjects) subObject->result = 0;
  // If neither the caller nor the context names an event, no method runs and the result is 0, but
  // the context is still used up.
  const int32_t result = event != kCallersEvent ? CallObjectMethod(event) : 0;
  // The object is gone, so not even the depth may be counted down.
  if (!guard) return result;
  // Also drops contexts that were noted above this one during the run. With three before the run,
  // two remain; the minimum keeps a stack that has become shorter from growing again.
  if (hasContext) fContexts.resize(std::min(place - 1, fContexts.size()));
  --fRunDepth;
  return result;
}

int32_t VFormFrame::RunObjectMethod(int32_t event) {
  const ObjectGuard guard(this);
  RunSubObjects(event);
  return guard ? VFormObject::RunObjectMethod(event) : 0;
}

// A method may take some of them out.
void VFormFrame::RunSubObjects(int32_t event) {
  const ObjectGuard guard(this);
  // The walk goes over a copy, because a method may change fSubObjects; the search in the live
  // list comes before the pointer is used.
  const std::vector<VSubObjectScriptRef*> all = fSubObjects;
  for (VSubObjectScriptRef* subObject : all) {
    if (std::ranges::find(fSubObjects, subObject) == fSubObjects.end()) continue;
    const VFrameScriptContext* context = RunningContext();
    // With a context, its mode chooses: all, the one with the id, or none for other modes such as
    // kFrameOnly. Without a running context all take part, but only if no context is stored at
    // all.
    const bool takesPart = context ? context->mode == VFrameScriptContext::kAllSubObjects ||
                                         (context->mode == VFrameScriptContext::kOneSubObject &&
                                          context->subObject == subObject->GetId())
                                   : fContexts.empty();
    const EnabledEvent enabled = EventInMask(subObject->GetEventMask(), event);
    if (!takesPart || !enabled || !subObject->LoadCode()) continue;
    // The previous value is kept for nested runs, so that GetDesignation answers for the outer
    // object again afterwards.
    const auto before = std::exchange(fRunningObject, subObject->GetVariableRef(enabled.effective));
    const int32_t result =
        RunCode(subObject->LoadCode(), subObject->GetId(), subObject->GetName(), enabled.effective);
    if (!guard) return;
    fRunningObject = before;
    // The method may have taken out its own object, so it is looked up again before the result is
    // stored.
    if (std::ranges::find(fSubObjects, subObject) != fSubObjects.end()) subObject->result = result;
  }
}

// --- The view ---

VClic VFormFrame::InView(VClic click) const {
  // The view counts from the object's top left corner: with the object at 100, 50, a click at 120,
  // 60 becomes 20, 10.
  const Rect own = GetWindowRect();
  click.Offset(-own.left, -own.top);
  return click;
}

VClic VFormFrame::PointInView(Point point) const {
  VClic click;
  click.Set(point.h, point.v);
  return InView(click);
}

void VFormFrame::PlaceView() {
  if (!View()) return;
  const Rect own = GetWindowRect();
  View()->SetPosition(own.left, own.top, Redraw::kNone);
  View()->SetSize(own.right - own.left, own.bottom - own.top, Redraw::kNone);
}

bool VFormFrame::HitTest(Point point) {
  return View() && View()->IsFocusable() && VFormObject::HitTest(point);
}

void VFormFrame::OnMoved(const Rect&, const Rect&) {
  if (IsOnCurrentPage()) PlaceView();
}

void VFormFrame::Draw(VPainter* painter, bool) {
  if (IsHidden() || !View()) return;
  CGrafPtr port;
  GetPort(&port);
  std::optional<VPainter> own;
  // Lives until the end of the method, for callers that bring no painter.
  if (!painter) painter = &own.emplace(port);
  const Rect area = GetWindowRect();
  {
    ClipSaver clip;
    clip.ClipTo(area);
    painter->PushOrigin(area.left, area.top);
    View()->DrawAll(*painter);
    painter->PopOrigin();
  }
  // Stands after the block, so that the clip to the object's area no longer applies to the border.
  DrawBorder();
}

void VFormFrame::DrawBorder() {
  if (GetBorderStyle() == 0) return;
  VIObj border(*this);
  border.style = kStyleBorder;
  border.Draw();
}

// --- Events ---

void VFormFrame::Idle() {
  if (!View()) return;
  const ObjectGuard guard(this);
  View()->PropagateState(false);
  // Without a waiting context, idle time starts no method.
  if (guard && !fContexts.empty()) ExecuteFrameMethod(kCallersEvent);
}

void VFormFrame::Click(VClic& click) {
  if (!View()) return;
  VClic inside = InView(click);
  View()->DispatchClick(inside);
}

void VFormFrame::MouseWheel(const EventRecord& event) {
  if (!View()) return;
  const ObjectGuard guard(this);
  VClic inside = InView(VClic(event, FindFormWindowRef(GetContext())));
  View()->DispatchWheel(inside);
  // The wheel has no event of its own here; a method runs only if a waiting context names one.
  if (guard) ExecuteFrameMethod(kCallersEvent);
}

void VFormFrame::MouseEnter(Point point) {
  if (!View()) return;
  const ObjectGuard guard(this);
  VClic inside = PointInView(point);
  View()->MouseMoved(inside, true);
  if (guard) ExecuteFrameMethod(kEventMouseEnter);
}

void VFormFrame::MouseLeave(Point) {
  if (!View()) return;
  const ObjectGuard guard(this);
  View()->MouseLeave();
  if (guard) ExecuteFrameMethod(kEventMouseLeave);
}

void VFormFrame::MouseMove(Point point) {
  if (!View()) return;
  const ObjectGuard guard(this);
  VClic inside = PointInView(point);
  View()->MouseMoved(inside, false);
  if (guard) ExecuteFrameMethod(kEventMouseMove);
}

void VFormFrame::KeyDown(const EventRecord& event) {
  if (!View()) return;
  VKeySwitch key(event);
  // Keys start at the frame that has the focus, or at the view itself if none has.
  VFrame* focus = View()->GetFocusFrame();
  VFrame::DispatchKeyChain(focus ? *focus : *View(), key);
}

void VFormFrame::GainFocus(FocusReason) {
  if (!View()) return;
  const ObjectGuard guard(this);
  View()->TakeFocus();
  PushScriptContext({.mode = VFrameScriptContext::kFrameOnly});
  if (guard) ExecuteFrameMethod(kEventGainFocus);
  if (guard) InvalidateVisible(false);
}

bool VFormFrame::LoseFocus(bool validated) {
  if (!View()) return true;
  const ObjectGuard guard(this);
  // Off while the view gives up the focus without validation, so RunScriptEvent runs nothing for
  // what it reports. The old value comes back below.
  const bool before = std::exchange(fEventsEnabled, validated);
  View()->LoseFocus(nullptr);
  if (!guard) return true;
  if (validated) {
    // This mode keeps the objects inside out of the run, so only the object's own method is told.
    PushScriptContext({.mode = VFrameScriptContext::kFrameOnly});
    ExecuteFrameMethod(kEventLoseFocus);
    if (!guard) return true;
  }
  fEventsEnabled = before;
  InvalidateVisible(false);
  return true;
}

}  // namespace zv
