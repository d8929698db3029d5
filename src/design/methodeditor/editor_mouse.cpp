/*
 * Handles clicks, selecting, the cursor and drags in the text of a method. A click goes to the
 * open list of names, then to the margin and the fold arrows, and last to the text, where it
 * starts a drag of the selection or a new selection. A drop is carried out in two steps: the drop
 * target only notes it in fDropped, and TakeDrop changes the document later. Since focus and drags
 * can run other code that removes the view, a FrameRef is tested before members are used again.
 */
#include <algorithm>

#include "design/common/design_drag.h"
#include "design/methodeditor/caret_moves.h"
#include "design/methodeditor/edit_commands.h"
#include "design/methodeditor/editor_menu.h"
#include "design/methodeditor/shared_texts.h"
#include "design/methodeditor/text_geometry.h"
#include "lang/tokens/method_styles.h"
#include "toolbox/controls/bridge/cursor.h"
#include "toolbox/core/keys.h"
#include "toolbox/views/drag/dragger.h"
#include "toolbox/views/frames/held_mouse.h"

namespace zv {
namespace {

constexpr int32_t kOverText = 1, kMovesText = 601, kCopiesText = 602;  // cursors

// The selection of a method, on its way to another place.
class MethodTextDrag final : public DataDrag {
 public:
  // Both forms are made at the start: plain text for any receiver and code for another method.
  // Later changes to the source do not reach the drag.
  explicit MethodTextDrag(const ME_Document& source)
      : DataDrag(VText(PView(CopyForOtherPrograms(source)))),
        fSource(&source),
        fCode(CopySelection(source)) {}
  // Tells a move within one document from text that comes from elsewhere. The address is compared
  // and not followed, so the source need not exist any more.
  static bool IsFrom(const DataDrag& drag, const ME_Document& document) {
    const auto* own = dynamic_cast<const MethodTextDrag*>(&drag);
    return own && own->fSource == &document;
  }
  // Code from a method is written out for the home of the receiving document; any other drag gives
  // its plain text.
  static std::string TextFor(const ME_Document& document, const DataDrag& drag) {
    const auto* own = dynamic_cast<const MethodTextDrag*>(&drag);
    return own ? own->fCode.For(document.Home()) : std::string(ByteView(drag.GetText()));
  }

 private:
  const ME_Document* const fSource;  // only compared
  const CopiedCode fCode;
};

}  // namespace

// --- Clicks ---

bool ME_EditorView::HandleClick(VClic& click) {
  const FrameRef self(this);
  RequestFocus();
  if (!self) return true;
  // The caret is about to move, so the next vertical key must measure its place anew.
  fGoalX.reset();
  // The list lies over the text and gets the click before the text does.
  if (fNames.Click(click)) {
    TakeSelectedName();
    return true;
  }
  fNames.Close();
  const TextPlace place = PlaceAt(click);
  if (!ClickMargin(click, place)) SelectByMouse(click, place);
  return true;
}

bool ME_EditorView::HandleContextClick(VClic& click) {
  const FrameRef self(this);
  RequestFocus();
  if (!self) return true;
  const TextPlace place = PlaceAt(click);
  if (click.GetX() < MarginWidth()) {
    if (fHost) fHost->ClickBreakPoint(place.line, click);
    return true;
  }
  const auto [start, end] = fDocument.GetSelection();
  // A click on the selection keeps it, both ends included, so that the menu can act on it.
  // Elsewhere the caret goes to the click first.
  if (place < start || place > end || start == end) fDocument.SetCaret(place);
  int32_t h, v;
  GetScreenOrigin(h, v);
  if (CommandTarget* commands = fHost ? fHost->Commands() : nullptr)
    PopUpEditorMenu(*commands, {static_cast<int16_t>(v + click.GetY()),
                                static_cast<int16_t>(h + click.GetX())});
  return true;
}

// The arrow of a block lies right in front of its first line.
bool ME_EditorView::IsOnArrow(const VPoint& point, int32_t line) const {
  // With the text starting at 60, the arrow answers from 43 to 57; the last pixels before the text
  // belong to the text.
  constexpr int32_t kArrowArea = 18;
  const int32_t left = TextLeft(line);
  return GetMethodEditorSettings().foldsBlocks && fDocument.OpensBlock(line) &&
         point.GetX() < left - 2 && point.GetX() > left - kArrowArea;
}

bool ME_EditorView::ClickMargin(const VClic& click, TextPlace place) {
  // The arrow is tested before the margin, so where the two overlap a click folds the block and
  // sets no break point. A click in the margin is used up even without a host, so it does not
  // select text.
  const bool isOnArrow = IsOnArrow(click, place.line);
  const bool isInMargin = click.GetX() < MarginWidth();
  if (isOnArrow)
    fDocument.ToggleBlock(place.line, click.HasCommandKey());
  else if (isInMargin && fHost)
    fHost->ClickBreakPoint(place.line, click);
  return isOnArrow || isInMargin;
}

TextRange ME_EditorView::UnitAt(TextPlace place) const {
  switch (fClickUnit) {
    case ClickUnit::kWord: return WordAt(fDocument, place);
    case ClickUnit::kLine: return ShownLineAt(fDocument, place);
    default: return {place, place};
  }
}

// The end of the unit is taken first, then its beginning if the mouse is in front. With the anchor
// at 10 and 10 to 14 selected, moving to 6 in a word from 5 to 8 extends to 8 and then to 5, which
// selects 5 to 10. Moving to 17 in a word from 16 to 20 selects 10 to 20.
void ME_EditorView::ExtendTo(TextPlace place) {
  const TextRange unit = UnitAt(place);
  ME_Selection selection = fDocument.GetWholeSelection();
  const ME_Selection before = selection;
  selection.ExtendTo(unit.end);
  // What lies in front of the anchor is taken up to the beginning of its word or line.
  if (place < before.Get().end && unit.start < selection.Get().start)
    selection.ExtendTo(unit.start);
  fDocument.Select(selection);
}

// Follows the mouse, and scrolls at the edges.
class ME_EditorView::SelectionDragger final : public VDragger {
 public:
  SelectionDragger(ME_EditorView& view, const VClic& click) : VDragger(view, click), fView(view) {
    SetListener(view.fPane, true, true);
  }

 protected:
  void TrackMove(int32_t, int32_t) override {
    fView.ExtendTo(fView.PlaceAt(CurrentPoint()));
    // The drag scrolls by itself at the edges; a further scroll to the selection would work
    // against it.
    fView.fScrollsToSelection = false;
  }

 private:
  ME_EditorView& fView;
};

void ME_EditorView::SelectByMouse(VClic& click, TextPlace place) {
  // Shift leaves fClickUnit alone, so after a double click the selection goes on growing by words.
  if (click.HasShiftKey()) {
    ExtendTo(place);
  } else {
    fClickUnit = click.IsTripleClick()   ? ClickUnit::kLine
                 : click.IsDoubleClick() ? ClickUnit::kWord
                                         : ClickUnit::kCharacter;
    // Must follow the choice of the unit, as only a plain single click may drag the selection.
    if (DragSelection(click, place)) return;
    const TextRange unit = UnitAt(place);
    fDocument.Select(unit.start, unit.end);
    if (click.IsDoubleClick() && click.HasOptionKey() && fHost) return fHost->OpenCalled();
  }
  SelectionDragger(*this, click).Run();
}

int32_t ME_EditorView::GetCursorID(const VPoint& point) const {
  if (point.GetX() < MarginWidth()) return kArrowCursor;
  // PlaceAt is not const, but the cursor is asked for in a const method.
  const TextPlace place = const_cast<ME_EditorView*>(this)->PlaceAt(point);  // only measures
  if (IsOnArrow(point, place.line)) return kArrowCursor;
  const auto [start, end] = fDocument.GetSelection();
  const bool isDragged = GetMethodEditorSettings().dragsText && place > start && place < end;
  // Shift extends the selection and does not drag it, so the text cursor stays. The two ends of
  // the selection do not count as inside.
  if (!isDragged || IsShiftKeyDown()) return kOverText;
  return IsCommandKeyDown() ? kCopiesText : kMovesText;
}

// --- Drags ---

// Global, as far as it shows.
Rect ME_EditorView::OutlineOfSelection() {
  const auto [start, end] = fDocument.GetSelection();
  TextMeasure painter(GetWindowRef());
  const VRect first = CaretRect(*painter, start), last = CaretRect(*painter, end);
  // Within one line the outline runs from caret to caret; over several lines it takes the full
  // width. It is cut to the view and leaves out the margin.
  const bool isInLine = start.line == end.line;
  const int32_t left = std::max(isInLine ? first.GetX() : 0, MarginWidth()),
                right = std::min(isInLine ? last.GetX() : GetWidth(), GetWidth()),
                top = std::max(first.GetY(), 0),
                bottom = std::min(last.GetY() + fLineHeight, GetHeight());
  int32_t h, v;
  GetScreenOrigin(h, v);
  Rect outline;
  VRect(h + left, v + top, right - left, bottom - top).ToQDRect(outline);
  return outline;
}

// False: the press is not on the selection, which then gives way.
bool ME_EditorView::DragSelection(VClic& click, TextPlace place) {
  const auto [start, end] = fDocument.GetSelection();
  const bool isInside = place > start && place < end;
  if (!isInside || fClickUnit != ClickUnit::kCharacter || !GetMethodEditorSettings().dragsText)
    return false;
  const FrameRef self(this);
  const bool hasMoved = HasMovedAway(*this, click);
  if (!self) return true;
  // Pressed and released without moving: this was a click after all, so the selection goes and the
  // caret is set.
  if (!hasMoved) {
    fDocument.SetCaret(place);
    return true;
  }
  MethodTextDrag drag(fDocument);
  const Rect outline = OutlineOfSelection();
  drag.Run(click, nullptr, {outline.top, outline.left}, outline);
  return true;
}

class ME_EditorView::TextDrops final : public DropTarget {
 public:
  explicit TextDrops(ME_EditorView& view) : fView(view) {}

  void DragOver(DataDrag&, Point mouse) override {
    const VPoint place = LocalPoint(mouse);
    fView.ScrollForDrag(place);
    if (VCursor* cursor = GetToolboxCursor())
      cursor->SetCursorID(IsOptionKeyDown() ? kCopiesText : kMovesText);
    Show(fView.PlaceAt(place));
  }
  void DragLeft() override { Show(std::nullopt); }
  void Drop(DataDrag& drag, Point mouse) override {
    const DesignItem* item = fView.fHost ? DesignDrag::ItemOf(drag) : nullptr;
    // Everything that TakeDrop needs is copied now, also the state of the Option key, because the
    // drag and the key may be gone by then.
    fView.fDropped = {MethodTextDrag::TextFor(fView.fDocument, drag),
                      item ? std::optional(*item) : std::nullopt, mouse,
                      MethodTextDrag::IsFrom(drag, fView.fDocument), IsOptionKeyDown()};
  }

 private:
  VPoint LocalPoint(Point global) const {
    int32_t h, v;
    fView.GetScreenOrigin(h, v);
    return {global.h - h, global.v - v};
  }
  void Show(std::optional<TextPlace> place) {
    // The mouse reports more often than the place changes; equal places need no redraw.
    if (place == fView.fDropPlace) return;
    fView.fDropPlace = place;
    fView.Refresh(Redraw::kNow);  // the window's own process may be the one that drags
  }

  ME_EditorView& fView;
};

// Comes again while the mouse rests near an edge.
void ME_EditorView::ScrollForDrag(const VPoint& mouse) {
  constexpr int32_t kEdge = 10, kSmallest = 30;
  const auto beyond = [](int32_t place, int32_t length) {
    if (length <= kSmallest) return 0;
    return std::min(place - kEdge, 0) + std::max(place - length + kEdge, 0);
  };
  const int32_t dh = beyond(mouse.GetX(), GetWidth()), dv = beyond(mouse.GetY(), GetHeight());
  if (dh != 0 || dv != 0) fPane.ScrollBy(dh, dv, Redraw::kNow);
}

DropTarget* ME_EditorView::GetDropTarget(const DataDrag& drag) {
  // A method that cannot be changed, or a drag without text, gets no target and so no mark of a
  // place.
  if (!fDocument.isEditable || !drag.HasText()) return nullptr;
  if (!fDrops) fDrops = std::make_unique<TextDrops>(*this);
  return fDrops.get();
}

void ME_EditorView::TakeDrop() {
  // There must be a noted drop when this is called. The exchange empties fDropped at once, so the
  // same drop cannot be carried out twice.
  const Dropped drop = *std::exchange(fDropped, std::nullopt);
  int32_t h, v;
  GetScreenOrigin(h, v);
  const TextPlace place = PlaceAt({drop.mouse.h - h, drop.mouse.v - v});
  const FrameRef self(this);
  RequestFocus();
  if (!self) return;
  // An item is noted only when there is a host, so fHost is set here.
  if (drop.item) return fHost->InsertItem(place, *drop.item, drop.copies);
  // Within the same document the selection moves or is copied; text from elsewhere is inserted at
  // the empty range of the place.
  drop.isOwn ? MoveSelection(fDocument, place, drop.copies)
             : InsertText(fDocument, {place, place}, drop.text, "Drop");
}

}  // namespace zv
