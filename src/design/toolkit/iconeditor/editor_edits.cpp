// Keys, and what the Edit menu does.
#include <algorithm>

#include "design/toolkit/iconeditor/editor_steps.h"
#include "platform/ui/sound.h"
#include "resources/design/toolkit.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/system/files/clipboard.h"
#include "toolbox/views/frames/frame_messages.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {

// Command with an arrow goes to the next cell while one cell is edited. After that come the keys
// for a selection, and what is left may choose a tool, provided that the command key is up.
KeyResult PictureEditorView::HandleKey(VKeySwitch& key) {
  if (!fPicture) return kKeyNotUsed;
  if (key.HasCommandKey() && fPicture->cell != kWholePicture) {
    switch (key.GetKey()) {
      case kLeftKey: return GoToCell(-1, 0), kKeyUsed;
      case kRightKey: return GoToCell(1, 0), kKeyUsed;
      case kUpKey: return GoToCell(0, -1), kKeyUsed;
      case kDownKey: return GoToCell(0, 1), kKeyUsed;
      default: break;
    }
  }
  // Those that mean the selection go on to the window when there is none.
  switch (fPicture->selection ? key.GetKey() : 0) {
    case kLeftKey: MoveSelection(-1, 0); break;
    case kRightKey: MoveSelection(1, 0); break;
    case kUpKey: MoveSelection(0, -1); break;
    case kDownKey: MoveSelection(0, 1); break;
    case kDeleteKey:
    case kForwardDeleteKey: Clear(); break;
    case kReturnKey:
    // With Shift a copy goes into the picture and the selection goes on floating; without it the
    // selection is put down.
    case kEnterKey: key.HasShiftKey() ? StampSelection() : PutDownSelection(); break;
    default: return !key.HasCommandKey() && ChooseByKey(key) ? kKeyUsed : kKeyNotUsed;
  }
  return kKeyUsed;
}

// Answers false for a character that means nothing here, so that HandleKey can pass the key on.
bool PictureEditorView::ChooseByKey(const VKeySwitch& key) {
  static constexpr struct {
    char16_t character;
    PictureTool tool, withShift;
  } kKeys[] = {{u'p', PictureTool::kPencil, PictureTool::kPencil},
               {u'e', PictureTool::kEraser, PictureTool::kEraser},
               {u'l', PictureTool::kLine, PictureTool::kLine},
               {u'r', PictureTool::kRectangle, PictureTool::kFilledRectangle},
               {u'o', PictureTool::kOval, PictureTool::kFilledOval},
               {u'b', PictureTool::kBucket, PictureTool::kBucket},
               {u't', PictureTool::kText, PictureTool::kText},
               {u'm', PictureTool::kSelectRectangle, PictureTool::kSelectOval},
               {u'k', PictureTool::kLasso, PictureTool::kLasso},
               {u'i', PictureTool::kPenColour, PictureTool::kFillColour},
               {u'z', PictureTool::kZoom, PictureTool::kZoom}};
  const char16_t typed = key.GetCharacter();
  if (typed == u'+' || typed == u'-') {
    SetZoom(fZoom + (typed == u'+' ? 1 : -1));
  } else if (typed == u'g' || typed == u'G') {
    ShowGrid(!fShowsGrid);
  } else {
    const char16_t small = typed >= u'A' && typed <= u'Z' ? char16_t(typed + 32) : typed;
    const auto* found =
        std::ranges::find(kKeys, small, [](const auto& each) { return each.character; });
    if (found == std::end(kKeys)) return false;
    // A capital counts like Shift, even when it comes from Caps Lock: both "R" and Shift with "r"
    // choose the filled rectangle.
    SetTool(typed != small || key.HasShiftKey() ? found->withShift : found->tool);
  }
  fHost.InkChanged();
  return true;
}

void PictureEditorView::GoToCell(int columns, int lines) {
  const CellGrid grid = fPicture->grid;
  const int column = fPicture->cell % grid.columns + columns,
            line = fPicture->cell / grid.columns + lines;
  if (fPlays || column < 0 || column >= grid.columns || line < 0 || line >= grid.lines) return;
  // Before the cell changes, because GetArea follows the cell and the selection belongs to the old
  // one.
  PutDownSelection();
  fPicture->cell = line * grid.columns + column;
  EndChange();
}

// Never over the edge that it moves to.
void PictureEditorView::MoveSelection(int dx, int dy) {
  const DotRect frame = fPicture->selection->Frame(), area = fPicture->GetArea();
  // Only the edge in the direction of the move counts, so a selection that hangs over the right
  // edge can still go left.
  const bool isAtEdge = (dx < 0 && frame.left <= area.left) || (dy < 0 && frame.top <= area.top) ||
                        (dx > 0 && frame.right >= area.right) ||
                        (dy > 0 && frame.bottom >= area.bottom);
  if (isAtEdge || !Begin()) return;
  {
    // The block ends the edit, and so adds its step, before EndChange tells the others. The edits
    // below do it in the same way.
    PictureEdit edit(*fPicture, TextOf(kMoveStepText));
    fPicture->selection->left += dx;
    fPicture->selection->top += dy;
  }
  EndChange();
}

// --- The Edit menu ---

void PictureEditorView::Undo() {
  // Whether there is a step is asked before Begin, so the host is not troubled for nothing.
  if (fPicture && fPicture->steps.CanUndo() && Begin() && fPicture->steps.Undo()) EndChange();
}
void PictureEditorView::Redo() {
  if (fPicture && fPicture->steps.CanRedo() && Begin() && fPicture->steps.Redo()) EndChange();
}

bool PictureEditorView::Copy() {
  if (!fPicture || !fPicture->selection) return false;
  const bool isCopied = CopySelection(*fPicture->selection);
  if (!isCopied) SysBeep(1);
  return isCopied;
}

void PictureEditorView::Cut() {
  // Copying comes last of the tests: if it fails, the selection stays. The picture's dots do not
  // contain the selection, so dropping it is enough to cut it.
  if (!fPicture || !fPicture->selection || !Begin() || !Copy()) return;
  {
    PictureEdit edit(*fPicture, TextOf(kCutStepText));
    fPicture->selection.reset();
  }
  EndChange();
}

// What floats already is put down first by the user, where he wants it.
void PictureEditorView::Paste() {
  if (fPicture && fPicture->selection) return SysBeep(1);
  if (!Begin()) return;
  std::optional<PictureSelection> pasted = PastedSelection();
  if (!pasted) return SysBeep(1);
  {
    PictureEdit edit(*fPicture, TextOf(kPasteStepText));
    // It lands at the top left of the cell being edited, or of the whole picture.
    pasted->left = fPicture->GetArea().left;
    pasted->top = fPicture->GetArea().top;
    fPicture->selection = std::move(pasted);
  }
  // The tool follows the shape of what has come: a whole mask suits the rectangle, one with gaps
  // the lasso.
  ink.tool =
      fPicture->selection->mask.IsWhole() ? PictureTool::kSelectRectangle : PictureTool::kLasso;
  fHost.InkChanged();
  EndChange();
}

// Removes the selection if there is one; otherwise the edited area is filled with the white of a
// default DotFill, and other cells stay as they are.
void PictureEditorView::Clear() {
  if (!Begin()) return;
  {
    PictureEdit edit(*fPicture, TextOf(kClearStepText));
    if (fPicture->selection)
      fPicture->selection.reset();
    else
      FillShape(fPicture->dots, fPicture->GetArea(), DotShape::kRectangle, fPicture->GetArea(), {});
  }
  EndChange();
}

void PictureEditorView::SelectAll() {
  // Begin has to come first, as it also finds out whether there is a picture.
  if (!Begin() || fPicture->selection) return;
  {
    PictureEdit edit(*fPicture, TextOf(kSelectStepText));
    const DotRect area = fPicture->GetArea();
    fPicture->selection = LiftSelection(
        fPicture->dots, area.left, area.top,
        MaskOfShape(DotShape::kRectangle, area.right - area.left, area.bottom - area.top));
  }
  ink.tool = PictureTool::kSelectRectangle;
  fHost.InkChanged();
  EndChange();
}

// The selection keeps floating at its place, so it can be moved on and stamped again.
void PictureEditorView::StampSelection() {
  if (!fPicture || !fPicture->selection || !Begin()) return;
  {
    PictureEdit edit(*fPicture, TextOf(kStampStepText));
    PutSelection(*fPicture->selection, fPicture->dots, fPicture->GetArea());
  }
  EndChange();
}

void PictureEditorView::FillSelectionWithInk() {
  if (!fPicture || !fPicture->selection || !Begin()) return;
  {
    PictureEdit edit(*fPicture, TextOf(kFillStepText));
    // Changes only the floating dots. Set bits of the pattern take the fill colour and the others
    // the pen colour, whereas the bucket puts white there.
    FillSelection(*fPicture->selection, {ink.fillColour, ink.penColour, ink.pattern});
  }
  EndChange();
}

intptr_t PictureEditorView::HandleMessage(VObject* sender, int32_t message, intptr_t parameter) {
  // Relies on the edit commands being numbered without others between them. While the picture
  // plays they are swallowed here and do not reach the base class.
  const bool isEdit = message >= kEditUndo && message <= kEditSelectAll;
  if (isEdit && fPlays) return 1;
  switch (message) {
    case kEditUndo: Undo(); return 1;
    case kEditRedo: Redo(); return 1;
    case kEditCut: Cut(); return 1;
    case kEditCopy: Copy(); return 1;
    case kEditPaste: Paste(); return 1;
    case kEditClear: Clear(); return 1;
    case kEditSelectAll: SelectAll(); return 1;
    default: return VScrolledView::HandleMessage(sender, message, parameter);
  }
}

int32_t PictureEditorView::GetEditState() {
  if (!fPicture || fPlays) return 0;
  int32_t state = EditBit(kEditClear);
  if (fPicture->steps.CanUndo()) state |= EditBit(kEditUndo);
  if (fPicture->steps.CanRedo()) state |= EditBit(kEditRedo);
  // Cut and Copy need a selection and Select All needs there to be none, so they are never offered
  // together.
  state |= fPicture->selection ? EditBit(kEditCut) | EditBit(kEditCopy) : EditBit(kEditSelectAll);
  if (MayPaste({"PICT"_4})) state |= EditBit(kEditPaste);
  return state;
}

}  // namespace zv
