/*
 * Records changes to a picture as steps and lays the floating selection into its dots. A
 * PictureEdit copies the state when it begins; when it ends it compares, and hands the copy to a
 * Step if something differs. A Step holds the state that is not in the picture at the moment and
 * swaps the two, so one Exchange serves both for undoing and for redoing.
 */
#include "design/toolkit/iconeditor/edited_picture.h"

#include <algorithm>
#include <utility>

namespace zv {
namespace {

// Where two images of one size differ.
DotRect DifferenceOf(const Dots& a, const Dots& b) {
  // Begins with crossed sides, so the first row that differs sets them all and an untouched
  // rectangle shows that no row did.
  DotRect changed{a.width, a.height, 0, 0};
  for (int y = 0; y < a.height; ++y) {
    const uint32_t *const from = a.Row(y), *const to = from + a.width, *const other = b.Row(y);
    const auto first = std::mismatch(from, to, other).first;
    if (first == to) continue;
    // Ends at the latest at the dot that mismatch has found. With dots 2 and 5 different the row
    // gives 2 to 6.
    int last = a.width;
    while (from[last - 1] == other[last - 1]) --last;
    changed = {std::min(changed.left, static_cast<int>(first - from)), std::min(changed.top, y),
               std::max(changed.right, last), y + 1};
  }
  return changed.IsEmpty() ? DotRect() : changed;
}

}  // namespace

DotRect EditedPicture::GetArea() const {
  return ToDots(cell == kWholePicture ? dots.Frame() : CellFrame(dots, grid, cell));
}

Dots EditedPicture::GetSeen() const {
  Dots seen = dots;
  if (selection) PutSelection(*selection, seen, GetArea());
  return seen;
}

void EditedPicture::DropSelection() {
  if (selection) PutSelection(*selection, dots, GetArea());
  selection.reset();
}

// --- Steps ---

struct PictureEdit::State {
  Dots dots;
  CellGrid grid;
  int cell;
  std::optional<PictureSelection> selection;
};

// Holds only the rectangle of the image that differs, unless its size has changed.
class PictureEdit::Step final : public UndoStep {
 public:
  // Made after the change: the picture holds the new state, and the old one is cut down to the
  // place where they differ.
  Step(EditedPicture& picture, State before) : fPicture(picture), fOther(std::move(before)) {
    const Dots& now = picture.dots;
    fIsWhole = now.width != fOther.dots.width || now.height != fOther.dots.height;
    if (fIsWhole) return;
    fPlace = DifferenceOf(fOther.dots, now);
    fOther.dots = CutDots(fOther.dots, ToRect(fPlace));
  }

  Outcome Exchange() override {
    if (fIsWhole) {
      std::swap(fPicture.dots, fOther.dots);
    } else {
      // Taken out before the copy below writes over it. The place fits only the image as this step
      // left it, so steps have to be exchanged in their order.
      Dots part = CutDots(fPicture.dots, ToRect(fPlace));
      CopyDots(fOther.dots, fOther.dots.Frame(), fPicture.dots, fPlace.left, fPlace.top);
      fOther.dots = std::move(part);
    }
    std::swap(fPicture.grid, fOther.grid);
    std::swap(fPicture.cell, fOther.cell);
    std::swap(fPicture.selection, fOther.selection);
    return kDone;
  }

  size_t GetSize() const override {
    const size_t lifted = fOther.selection ? fOther.selection->dots.colours.size() : 0;
    return sizeof *this + (fOther.dots.colours.size() + lifted) * sizeof(uint32_t);
  }

 private:
  EditedPicture& fPicture;
  State fOther;
  DotRect fPlace;
  bool fIsWhole = false;
};

PictureEdit::PictureEdit(EditedPicture& picture, std::string_view name, UndoSeries series)
    : fPicture(picture),
      fName(name),
      fSeries(series),
      fBefore(std::make_unique<State>(
          State{picture.dots, picture.grid, picture.cell, picture.selection})) {}

// A change of the cell alone makes no step, though a step does bring back the cell it began with.
// The dots are compared last, as that takes longest.
PictureEdit::~PictureEdit() {
  if (!fBefore) return;
  const bool isSame = fBefore->grid == fPicture.grid && fBefore->selection == fPicture.selection &&
                      fBefore->dots == fPicture.dots;
  if (isSame) return;
  fPicture.steps.Add(fName, std::make_unique<Step>(fPicture, std::move(*fBefore)), fSeries);
}

void PictureEdit::Cancel() {
  if (!fBefore) return;
  fPicture.dots = std::move(fBefore->dots);
  fPicture.grid = fBefore->grid;
  fPicture.cell = fBefore->cell;
  fPicture.selection = std::move(fBefore->selection);
  // Without the old state the destructor adds no step, and a second call does nothing.
  fBefore.reset();
}

}  // namespace zv
