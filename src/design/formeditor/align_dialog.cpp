/*
 * Runs a modal dialog that lines up or spreads the selected objects, with a drawn preview and a
 * way to try the result on the canvas. Each hit goes through Take, which updates the two
 * directions' orders, and then Show, which writes them back to the dialog and redraws the preview.
 * A trial is an edit held open in the dialog; it has to be given up before another trial, before
 * the final arrangement and on cancelling. The orders are static and outlive the dialog, while the
 * reference choice doesn't.
 */
#include "design/formeditor/align_dialog.h"

#include <optional>
#include <string>
#include <utility>

#include "lang/values/array_value.h"
#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "shell/dialog_class.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr int16_t kPreviewSide = 200;

// What the orders make of four boxes; the second one is the reference.
OwnedHandle PreviewOf(const CanvasOrder& across, const CanvasOrder& down, bool hasReference) {
  constexpr RGBColor kBox{0xB000, 0xC800, 0xE800}, kReference{0xFC00, 0xC000, 0x6000};
  // Bounds are left, top, width and height, so the second box reaches from 60 to 100 both ways and
  // the fourth ends at 190, inside the preview's 200.
  std::vector<CanvasObject> boxes = {{.key = 1, .bounds = {10, 10, 59, 20}},
                                     {.key = 2, .bounds = {60, 60, 40, 40}},
                                     {.key = 3, .bounds = {110, 120, 20, 40}},
                                     {.key = 4, .bounds = {150, 130, 40, 60}}};
  const CanvasChange change =
      ArrangeObjects(boxes, across, down, hasReference ? &boxes[1].bounds : nullptr);
  // The drawing is recorded in a picture, not kept as pixels, so a world of one pixel is enough to
  // give it a port. It is declared before inWorld and so outlives it.
  const OwnedWorld world = MakeWorld({0, 0, 1, 1});
  const Rect frame{0, 0, kPreviewSide, kPreviewSide};
  if (!world) return nullptr;
  const StPort inWorld(world.get());
  PicHandle picture = OpenPicture(&frame);
  if (!picture) return nullptr;
  ClipRect(&frame);
  EraseRect(&frame);
  PenNormal();
  for (const CanvasObject& box : boxes) {
    // Boxes that the change doesn't mention stay where they are.
    const VRect* place = change.Find(box.key);
    Rect shown;
    (place ? *place : box.bounds).ToQDRect(shown);
    {
      // The inner block ends these colours before the frame is drawn.
      const StPortColors ground(hasReference && box.key == 2 ? kReference : kBox, kWhiteRGB);
      PaintRect(&shown);
    }
    FrameRect(&shown);
  }
  ClosePicture();
  // The caller owns the picture from here on.
  return OwnedHandle(reinterpret_cast<Handle>(picture));
}

// One direction. The dialog begins as it was left.
struct Direction {
  // The letter and the number of an edge together make the name of a dialog object.
  char letter;
  const char* spreads;
  CanvasOrder order = {};
};

class AlignDialog final : public ADialZv {
 public:
  explicit AlignDialog(EditorArea& area) : ADialZv("Align"), fArea(area) {
    for (const ObjectRef& object : area.GetEditor().GetSelectedObjects())
      fNames.emplace_back(object->name.View());
  }

  void Apply() {
    TakeBack();
    Arrange();
  }
  void TakeBack() {
    // Cancel has to come before reset: an edit that merely goes out of scope keeps its changes, as
    // in ChangeOrder.
    if (!fTrial) return;
    fTrial->Cancel();
    fTrial.reset();
    fArea.GetCanvas().ModelChanged();
  }

 private:
  static inline Direction gAcross{'h', "chkHDist"}, gDown{'v', "chkVDist"};
  static constexpr char kReference[] = "chkObj", kNames[] = "ObjList", kPreview[] = "vDisplay";

  // What is only tried is an edit that stays open: all steps are as they were when it is given up.
  void Try() {
    // Every trial starts from the original places, so pressing the button twice doesn't add one
    // arrangement to the other.
    TakeBack();
    fTrial.emplace(fArea.GetEditor(), UndoKind::kMove);
    Arrange();
    fArea.GetCanvas().ModelChanged();
  }

  void Arrange() {
    const VRect reference = ReferenceBounds();
    fArea.Arrange(gAcross.order, gDown.order, fHasReference ? &reference : nullptr);
  }
  // Spreading needs an object between the two outer ones.
  bool CanSpread() const { return fNames.size() >= 3; }
  VRect ReferenceBounds() {
    const auto chosen = static_cast<size_t>(GetDialogNumVariable(Context(), kNames));
    const std::vector<ObjectRef> selected = fArea.GetEditor().GetSelectedObjects();
    // The list counts from 1 in the order of the selection, the vector from 0. Without a valid
    // choice the bounds are empty.
    if (chosen < 1 || chosen > selected.size()) return {};
    const Rect bounds = selected[chosen - 1]->bounds;
    return {bounds.left, bounds.top, bounds.right - bounds.left, bounds.bottom - bounds.top};
  }

  void BeforeOpen() override {
    OwnedValue names;
    InitTextArrayValue(names);
    for (const std::string& name : fNames) AppendTextArrayElement(names, name);
    names.array.current = 1;
    DefineDialogVariable(Context(), kNames, std::move(names), true);
    // An order left from a larger selection may ask for spreading that this one can't do. Testing
    // isSpread covers kGaps too, since Take never leaves kGaps without it.
    for (Direction* direction : {&gAcross, &gDown})
      if (!CanSpread() && direction->order.isSpread) direction->order = {};
  }
  void InitObjects() override { Show(); }

  void Show() {
    bool isPossible = false, isSpread = false;
    for (const Direction* direction : {&gAcross, &gDown}) {
      for (int edge = CanvasOrder::kStays; edge <= CanvasOrder::kGaps; ++edge)
        SetDialogNumVariable(Context(), direction->letter + std::to_string(edge),
                             direction->order.edge == edge);
      SetDialogNumVariable(Context(), direction->spreads, direction->order.isSpread);
      EnableObject(direction->spreads, CanSpread());
      EnableObject(direction->letter + std::to_string(CanvasOrder::kGaps), CanSpread());
      isPossible |= direction->order.edge != CanvasOrder::kStays;
      isSpread |= direction->order.isSpread;
    }
    // A reference makes sense only if some direction lines up and none spreads; otherwise its tick
    // is dropped, not just disabled.
    const bool canRefer = isPossible && !isSpread;
    fHasReference &= canRefer;
    SetDialogNumVariable(Context(), kReference, fHasReference);
    EnableObject(kReference, canRefer);
    EnableObject(kNames, fHasReference);
    SetDialogPictureVariable(Context(), kPreview,
                             PreviewOf(gAcross.order, gDown.order, fHasReference));
  }

  // Keeps the rule that kGaps implies isSpread: choosing kGaps turns spreading on, and turning
  // spreading off takes kGaps back to kStays. Other edges leave isSpread as it was.
  void Take(Direction& direction) {
    CanvasOrder& order = direction.order;
    for (int edge = CanvasOrder::kStays; edge <= CanvasOrder::kGaps; ++edge) {
      if (!IsHitObject(direction.letter + std::to_string(edge))) continue;
      order.edge = static_cast<CanvasOrder::Edge>(edge);
      order.isSpread |= edge == CanvasOrder::kGaps;
    }
    if (!IsHitObject(direction.spreads)) return;
    order.isSpread = GetDialogNumVariable(Context(), direction.spreads) != 0;
    if (!order.isSpread && order.edge == CanvasOrder::kGaps) order.edge = CanvasOrder::kStays;
  }

  int32_t HandleHit(DialogHit& hit) override {
    // Gives 1 for a confirmed end and 0 for a cancelled one; the 0 further down goes with hits
    // that don't end the dialog.
    if (hit.ended) return !hit.cancelled;
    Take(gAcross);
    Take(gDown);
    // Read before Show, which writes this variable anew and may drop the tick.
    if (IsHitObject(kReference)) fHasReference = GetDialogNumVariable(Context(), kReference) != 0;
    Show();
    if (IsHitObject("bApply")) Try();
    return 0;
  }

  EditorArea& fArea;
  std::vector<std::string> fNames;
  bool fHasReference = false;
  std::optional<FormEdit> fTrial;
};

}  // namespace

// What was tried isn't a step of its own.
void AskAndAlign(EditorArea& area) {
  AlignDialog dialog(area);
  // Either way out gives up an open trial; Apply then arranges once more from the original places.
  if (dialog.DoModal()) {
    dialog.Apply();
  } else {
    dialog.TakeBack();
  }
}

}  // namespace zv
