/*
 * Paints the objects of a form into the current port and gets them ready for a record or a
 * refresh. DrawInRect narrows the port's visible region step by step and paints what is left
 * offscreen, first the form's look and then the objects. The other drawing calls end in
 * DrawObjectsUpTo, which walks the current chain from back to front. The regions are changed in
 * place, so the order of the steps counts.
 */
#include "forms/look/look_drawing.h"
#include "forms/model/runtime/form_context.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_region.h"
#include "toolbox/graphics/painter/painter_kinds.h"
#include "toolbox/graphics/quickdraw/offscreen.h"

namespace zv {

void VFormContext::DrawInRect(const Rect* area) {
  CGrafPtr port;
  GetPort(&port);
  const OwnedRegion region = MakeRegion();
  GetPortVisibleRegion(port, region.get());
  // Without an area, everything that is visible in the port is drawn.
  if (area) SectRgn(region.get(), MakeRegion(*area).get(), region.get());
  if (EmptyRgn(region.get())) return;

  ClipSaver clip;
  const OwnedRegion covered = MakeRegion();
  for (FormObjectRecord& record : CurrentChain()) {
    const VFormObject* object = ObjectOf(&record);
    if (object && !record.isHidden) object->AddCoveredRect(covered.get());
  }
  // The clip set from this lasts to the end of the method, so it also holds for the scroll bars,
  // which are drawn even when the form itself has nothing to show.
  DiffRgn(region.get(), covered.get(), region.get());
  clip.ClipTo(region.get());

  const OwnedRegion shown = MakeRegion(GetVisibleRect(true));
  SectRgn(region.get(), shown.get(), shown.get());
  if (!EmptyRgn(shown.get())) {
    Rect bounds;
    GetRegionBounds(shown.get(), &bounds);
    BeginOffscreenInPort(bounds);
    DrawLookObject(bounds, fForm ? fForm->look : nullptr);
    DrawContent(shown.get());
    if (EntryHost* host = GetInputContext()) host->DrawControls();
    EndOffscreenDrawing();
  }
  if (fScroller) fScroller->DrawBars();
}

void VFormContext::DrawContent(RgnHandle area) { DrawObjectsInRegion(area, true); }

void VFormContext::DrawObjectsInRect(const Rect& area, bool withValues, int32_t filter) {
  DrawObjectsInRegion(MakeRegion(area).get(), withValues, filter);
}

void VFormContext::DrawObjectsInRegion(RgnHandle area, bool withValues, int32_t filter) {
  DrawObjectsUpTo(nullptr, area, withValues, filter);
}

// The look fills the area first, then come the objects that stand before this one in the chain;
// the object itself and those after it are left out.
void VFormContext::DrawBehind(const VFormObject& object, const Rect& area) {
  DrawLookObject(area, fForm ? fForm->look : nullptr);
  DrawObjectsUpTo(&object, MakeRegion(area).get(), true, kAllObjects);
}

void VFormContext::DrawObjectsUpTo(const VFormObject* end, RgnHandle area, bool withValues,
                                   int32_t filter) {
  ClipSaver clip;
  const FontSaver font;
  clip.ClipTo(area);
  PenNormal();
  CGrafPtr port;
  GetPort(&port);

  // Objects with editors draw their texts with one painter as long as they follow each other.
  std::unique_ptr<VPainter> painter;
  for (FormObjectRecord& record : CurrentChain()) {
    VFormObject* object = ObjectOf(&record);
    // Asked before the hidden test, so an object that is hidden still ends the walk. A null end
    // draws the whole chain.
    if (end && object == end) return;
    if (!object || record.isHidden || !object->MatchesAreaFilter(filter)) continue;
    const Rect place = object->GetDrawRect();
    if (!RectInRgn(&place, area)) continue;
    if (!object->HasTextEditor()) {
      // Ends the shared run: for editor, editor, plain, editor, two painters are made. Objects
      // skipped above don't end it.
      painter.reset();
    } else if (!painter) {
      painter = std::make_unique<VScreenPainter>(port);
    }
    object->Draw(painter.get(), withValues);
  }
}

bool VFormContext::IsDrawingDeferred(bool otherwise) {
  // The question goes up to the outermost context, and only there does the caller's default count.
  return fOwner ? fOwner->IsDrawingDeferred(otherwise) : otherwise;
}

void VFormContext::PrepareObjectsForRecord() {
  const RecordBuffer* buffer = fTableContext ? fTableContext->GetRecordBuffer() : nullptr;
  const bool isNew = !AsFormListContext() && !GetDialogContext() && buffer && buffer->isNew;
  ForEachObject([&](VFormObject& object) {
    object.PrepareForRecord(isNew);
    return false;
  });
}

void VFormContext::RefreshObjects() {
  // Refreshing a list or an object may lead back here; such a call returns at once, and the outer
  // one updates the scroll bars when the objects are done.
  if (fRefreshDepth > 0) return;
  ++fRefreshDepth;
  if (ListHost* list = AsFormListContext()) list->Refresh();
  ForEachObject([](VFormObject& object) {
    object.RefreshIfNeeded();
    return false;
  });
  UpdateScrollBars();
  --fRefreshDepth;
}

}  // namespace zv
