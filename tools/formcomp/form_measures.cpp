/*
 * Compares the objects of a modal dialog with fixed measures and warns of what differs.
 * CheckMeasures walks the pages from 1 on, each together with the objects of page 0, and
 * MeasureCheck looks at single fields and labels first, then at the last row of buttons. The
 * findings collect in one list through AddWarning, and the form stays unchanged.
 */
#include "tools/formcomp/form_measures.h"

#include <algorithm>
#include <cstdlib>

#include "tools/formcomp/form_checks.h"

namespace zv {
namespace {

constexpr int kEdge = 20, kBetweenButtons = 12, kLeastButton = 80, kFieldHeight = 22;

bool IsButton(const FormItem& item) {
  return item.kind->word == "button" || item.kind->word == "default";
}

// Those that the dialog ends with, or that Return presses.
bool IsClosing(const FormItem& item) {
  constexpr uint8_t kCancelAction = 1, kAcceptAction = 2;
  return IsButton(item) && (item.kind->word == "default" || item.action == kCancelAction ||
                            item.action == kAcceptAction);
}

bool IsField(const FormItem& item) {
  const std::string_view word = item.kind->word;
  return word == "entry" || word == "combo" || word == "popup" || word == "droplist";
}

int MiddleOf(const FormItem& item) { return item.frame.top + item.frame.height / 2; }

// What stands next at the right, in the same line.
const FormItem* NextInLine(const FormItem& item, const ItemList& items) {
  // Middles are compared because labels and fields differ in height: a label at top 12, 16 high,
  // has its middle at 20, a field at top 10, 22 high, at 21. Null means that no field follows.
  constexpr int kAlike = 5;
  const FormItem* next = nullptr;
  for (const FormItem* other : items) {
    if (other->frame.left < item.frame.Right() || !IsField(*other) ||
        std::abs(MiddleOf(*other) - MiddleOf(item)) > kAlike)
      continue;
    if (!next || other->frame.left < next->frame.left) next = other;
  }
  return next;
}

class MeasureCheck {
 public:
  MeasureCheck(const FormDescription& form, std::vector<std::string>& warnings)
      : fForm(form), fWarnings(warnings) {}

  void CheckPage(const ItemList& items) {
    for (const FormItem* item : items) {
      CheckField(*item);
      CheckLabel(*item, items);
    }
    CheckLastButtons(items);
  }

 private:
  void Warn(const FormItem& item, const std::string& what) {
    AddWarning(fWarnings, item.place, item.name + " " + what);
  }

  void CheckField(const FormItem& item) {
    constexpr int kTwoLines = 34, kUsualText = 13;
    // Higher entries may have any height, and so may those with another text size.
    const bool hasOneLine = item.kind->word == "entry" && item.frame.height < kTwoLines;
    if (hasOneLine && item.font.size == kUsualText && item.frame.height != kFieldHeight)
      Warn(item, "should be 22 high");
  }

  void CheckLabel(const FormItem& item, const ItemList& items) {
    constexpr int16_t kRight = 9;
    constexpr int kNearest = 4, kFarthest = 10, kNoLabel = 24;
    if (item.kind->word != "text" || !item.text.ends_with(':')) return;
    const FormItem* field = NextInLine(item, items);
    if (!field) return;
    // Not negative, as NextInLine leaves out fields that begin before the label's right edge. If
    // the label ends at 110, a field at 117 leaves 7, which is right; one at 125 leaves 15 and
    // brings a warning; one at 140 leaves 30 and counts as unrelated.
    const int room = field->frame.left - item.frame.Right();
    if (room > kNoLabel) return;
    if (item.alignment != kRight || room < kNearest || room > kFarthest)
      Warn(item, "should stand at the right, beside " + field->name);
  }

  // The row that the dialog ends with.
  void CheckLastButtons(const ItemList& items) {
    // The lowest closing button sets the row; other buttons join it only if they end at exactly
    // the same height.
    int bottom = 0;
    for (const FormItem* item : items)
      if (IsClosing(*item)) bottom = std::max(bottom, item->frame.Bottom());
    ItemList row;
    for (const FormItem* item : items)
      if (IsButton(*item) && item->frame.Bottom() == bottom) row.push_back(item);
    if (row.empty()) return;
    // Each button is compared with its left neighbour, and the last must be the rightmost.
    std::ranges::sort(row, {}, [](const FormItem* item) { return item->frame.left; });
    for (size_t i = 0; i < row.size(); ++i) {
      if (IsClosing(*row[i]) && row[i]->frame.width < kLeastButton)
        Warn(*row[i], "should be 80 wide");
      if (i > 0) CheckRoomBetween(*row[i - 1], *row[i]);
    }
    CheckEdges(*row.back());
  }

  // Those that are farther apart belong to two groups.
  void CheckRoomBetween(const FormItem& left, const FormItem& right) {
    const int room = right.frame.left - left.frame.Right();
    // A room of 15 brings a warning, and so does an overlap, where the room is negative; 40
    // passes.
    if ((IsClosing(left) || IsClosing(right)) && room <= kEdge && room != kBetweenButtons)
      Warn(right, "should stand 12 points behind " + left.name);
  }

  void CheckEdges(const FormItem& last) {
    const FormSize& size = fForm.size;
    // A width of 480 with the button ending at 460 leaves 20. A negative size is the room beyond
    // the extent, so -20 gives 20 without a look at the button.
    const int right = size.width > 0 ? size.width - last.frame.Right() : -size.width;
    const int below = size.height > 0 ? size.height - last.frame.Bottom() : -size.height;
    if (right != kEdge || below != kEdge) Warn(last, "should stand 20 points from both edges");
  }

  const FormDescription& fForm;
  std::vector<std::string>& fWarnings;
};

}  // namespace

std::vector<std::string> CheckMeasures(const FormDescription& form) {
  std::vector<std::string> warnings;
  if (!form.isModal || !form.reasonForOwnMeasures.empty()) return warnings;
  MeasureCheck check(form, warnings);
  for (size_t page = 1; page < form.pages.size(); ++page) check.CheckPage(ItemsOfPage(form, page));
  return warnings;
}

}  // namespace zv
