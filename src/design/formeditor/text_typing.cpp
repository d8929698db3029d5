/*
 * Edits a text of the form in place, with an edit frame laid over the object on the canvas. Begin
 * creates the frame with the object's look and text, Place lets it follow the page, and End
 * removes it and passes changed text to Store, which alone writes to the object. fFrame tells
 * whether typing goes on; fObject keeps its last key even afterwards, since Store still needs it.
 */
#include "design/formeditor/text_typing.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "data/structure/field_picker.h"
#include "data/structure/tables.h"
#include "design/formeditor/properties/more_properties.h"
#include "forms/look/look_context.h"
#include "forms/model/layout/object_places.h"
#include "forms/model/layout/text_styles.h"
#include "forms/model/records/text_metrics.h"
#include "lang/tokens/token_text.h"
#include "toolbox/core/keys.h"
#include "toolbox/screen/colours.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

// Only for objects that pass IsTypedText: the cast isn't checked.
const StaticTextObject& AsText(const LayoutObject& object) {
  return static_cast<const StaticTextObject&>(object);
}

TextAlignment AlignmentOf(int16_t justification) {
  switch (justification) {
    case kJustCentre: return TextAlignment::kCenter;
    case kJustRight: return TextAlignment::kRight;
    case kJustLeft: return TextAlignment::kLeft;
    default: return TextAlignment::kDefault;
  }
}

// Where only one line has room, Return ends the typing, and with Shift begins another one.
class LabelFrame final : public VNatifEditFrame {
 public:
  LabelFrame(VView* canvas, const VRect& place, bool hasLines, int32_t lineHeight)
      : VNatifEditFrame(canvas, &place, hasLines), fLineHeight(lineHeight) {}

 private:
  KeyResult HandleKey(VKeySwitch& key) override {
    // Low means less than one and a half lines, compared without fractions: with lines of 20, a
    // height of 29 is low (58 < 60) and 30 isn't.
    const bool isLow = 2 * GetHeight() < 3 * fLineHeight;
    if (isLow && key.GetKey() == kReturnKey && !key.HasShiftKey()) return kKeyNotUsed;
    return VNatifEditFrame::HandleKey(key);
  }

  const int32_t fLineHeight;
};

}  // namespace

bool IsTypedText(const LayoutObject& object) {
  return object.GetRecordKind() == kTextObject || object.GetRecordKind() == kGroupBoxObject;
}

// The title of a box stands in its upper edge.
Rect TypedArea(const LayoutObject& object) {
  Rect area = NormalisedBounds(object);
  if (object.GetRecordKind() != kGroupBoxObject) return area;
  // Taken off at both sides: a box from 10 to 110 has its title from 17 to 103. The area is one
  // line high, whatever the height of the box.
  constexpr int16_t kBeside = 7;
  InsetRect(&area, kBeside, 0);
  area.bottom = static_cast<int16_t>(area.top + LineHeight(*ShownTextLook(object)));
  return area;
}

VRect TextTyping::PlaceInCanvas(const LayoutObject& object) const {
  const Rect area = TypedArea(object);
  // Rect holds edges, but VRect wants a width and a height.
  return fCanvas.ToView(VRect(area.left, area.top, area.right - area.left, area.bottom - area.top));
}

void TextTyping::UseLook(const LayoutObject& object) {
  const TextLook look = *ShownTextLook(object);
  VNatifEditFrame& frame = *GetFrame();
  // Kept for two later uses: Place sees from it that the font is out of date, and Store turns the
  // measured height back into units of the form.
  fZoom = fCanvas.GetZoom();
  frame.SetFont(look.font);
  // A size of 12 at a zoom of 0.05 would be cut to 0, so 1 is the least.
  frame.SetFontSize(std::max(static_cast<int32_t>(look.size * fZoom), 1));
  frame.SetBold(look.face & kFaceBold);
  frame.SetItalic(look.face & kFaceItalic);
  frame.SetUnderline(look.face & kFaceUnderline);
  // A negative colour is the automatic one, and the frame then keeps its own.
  if (look.foreColour >= 0) frame.SetTextColor(LongToRGB(look.foreColour));
  frame.SetAlignment(AlignmentOf(look.justification));
}

void TextTyping::Begin(ObjectKey key, bool selectsAll) {
  // Must come before fObject changes, because End stores the earlier text under the old key. That
  // happens even if the new object is then refused.
  End();
  const ObjectRef object = fEditor.FindObject(key);
  if (!object || !IsTypedText(*object) || !fEditor.IsEditable()) return;
  if (fEditor.IsForUsers() && !MayUsersChange(*object, kTextsForUsersProperty)) return;
  fEditor.Select({key});
  fObject = key;
  const VRect place = PlaceInCanvas(*object);
  // Only text objects may have several lines; the title of a box has one.
  const bool hasLines = object->GetRecordKind() == kTextObject;
  const double line = LineHeight(*ShownTextLook(*object)) * fCanvas.GetZoom();
  fFrame = new LabelFrame(&fCanvas, place, hasLines, static_cast<int32_t>(line));
  VNatifEditFrame& frame = *GetFrame();
  {
    const VNoDrawFrameTextEdit quiet(&frame);
    UseLook(*object);
    frame.SetTextFromBytes(AsText(*object).text);
    // Filling the frame is no change by the user. End stores only what is marked as modified, so
    // the mark is cleared after the text is set.
    frame.SetModified(false);
    selectsAll ? frame.SelectAll() : frame.SetSelection(frame.GetLength(), frame.GetLength());
  }
  frame.SetActive(true);
  frame.RequestFocus();
  fCanvas.Refresh(Redraw::kLater);
}

void TextTyping::OfferFields(bool ofAllTables) {
  const TableDefinition own = fEditor.GetTable();
  if (!fFrame || (!ofAllTables && !own)) return;
  // Typing may end or move to another object while the menu is open. The key is compared
  // afterwards, and only then is the frame fetched, as it may be another one or gone.
  const ObjectKey typed = fObject;
  const PickedField chosen = PickFieldForText(ofAllTables ? TableDefinition() : own);
  if (!chosen || GetObject() != typed) return;
  // A field of the form's own table goes by its name alone; for other tables GetFieldNameText
  // makes the text.
  const bool isOwn = own && chosen.table == own->number;
  const std::string name = isOwn ? std::string(own.Field(chosen.field).name.View())
                                 : GetFieldNameText(GetTable(chosen.table), chosen.field);
  VNatifEditFrame& frame = *GetFrame();
  const VText reference(PView("<" + name + ">"));
  int32_t start = 0, end = 0;
  frame.GetSelection(start, end);
  // The empty range inserts without replacing. The selection then moves along: 3 to 5 becomes 9 to
  // 11 after a reference of 6 characters.
  frame.ReplaceText(reference, start, start);
  frame.SetSelection(start + reference.GetLength(), end + reference.GetLength());
}

void TextTyping::Place() {
  const ObjectRef object = fFrame ? fEditor.FindObject(fObject) : nullptr;
  if (!object) return;
  VNatifEditFrame& frame = *GetFrame();
  const VRect place = PlaceInCanvas(*object);
  int32_t h = 0, v = 0;
  frame.GetPosition(h, v);
  // Position and size are set only when they differ, and the look only after a change of zoom.
  if (h != place.GetX() || v != place.GetY())
    frame.SetPosition(place.GetX(), place.GetY(), Redraw::kNone);
  if (frame.GetWidth() != place.GetWidth() || frame.GetHeight() != place.GetHeight())
    frame.SetSize(place.GetWidth(), place.GetHeight(), Redraw::kNone);
  if (fZoom != fCanvas.GetZoom()) UseLook(*object);
}

void TextTyping::End() {
  if (!fFrame) return;
  const FrameRef ended = std::exchange(fFrame, {});  // what follows may ask whether it goes on
  auto& frame = static_cast<VNatifEditFrame&>(*ended.get());
  VText text;
  // Text, height and the modified mark must be read before DestroyFrame.
  frame.GetText(text);
  int32_t width = 0, height = 0;
  frame.MeasureText(width, height);
  const bool hasChanged = frame.IsModified();
  DestroyFrame(ended.get());
  fCanvas.Refresh(Redraw::kLater);
  if (hasChanged) Store(std::string(ByteView(text)), height);
}

// Lines for which there is no room make the object higher.
void TextTyping::Store(const std::string& typed, int32_t height) {
  // The height was measured at the zoom of the font: 45 at a zoom of 2 gives 22.5, rounded up to
  // 23.
  const auto needed = static_cast<int>(std::ceil(height / fZoom));
  FormEdit edit(fEditor, UndoKind::kType);
  edit.Change(fObject, [&](LayoutObject& object) {
    auto& text = static_cast<StaticTextObject&>(object);
    if (text.text == typed) return;
    text.text = typed;
    if (object.GetRecordKind() != kTextObject) return;
    Rect bounds = NormalisedBounds(object);
    // Rounds to the nearest number of lines: with lines of 12, a needed height of 38 gives (38 +
    // 6) / 12 = 3. The object only grows, downwards from its upper edge, and never shrinks.
    const int line = LineHeight(*ShownTextLook(text)), lines = (needed + line / 2) / line;
    if (lines * line <= bounds.bottom - bounds.top) return;
    bounds.bottom = ClampToPort(bounds.top + lines * line);
    PlaceObject(object, bounds);
  });
}

}  // namespace zv
