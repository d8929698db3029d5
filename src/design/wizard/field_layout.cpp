/*
 * Gives each field of a form a rectangle for its value and one for its label if it has one, and
 * sorts them into groups and pages. PlaceFields measures the fields and gathers them into blocks;
 * a FieldPlacer then cuts blocks that are too high and places them in columns or rows. Both ways
 * go through PlaceOne, which sets the rectangles, and Add, which widens the bounds of group and
 * page. The last entry of fPages is the page being filled, so a new page is appended before
 * anything is placed on it.
 */
#include "design/wizard/field_layout.h"

#include <algorithm>
#include <iterator>

#include "design/wizard/field_sizes.h"
#include "toolbox/graphics/geometry/shapes.h"

namespace zv {
namespace {

// Rect holds top, left, bottom, right, while the arguments come as left, top, width, height.
Rect RectAt(int32_t left, int32_t top, int32_t width, int32_t height) {
  return {ClampToPort(top), ClampToPort(left), ClampToPort(top + height),
          ClampToPort(left + width)};
}

// DivideHighBlocks may lower the height in here, and the later steps rely on the lowered one, so
// don't measure again.
struct Measured {
  ChosenField field;
  FieldSize size;
};

// What stays together: a named group, or one loose field.
struct Block {
  PView name;
  std::vector<Measured> fields;
};

class FieldPlacer {
 public:
  FieldPlacer(const FormMaker& maker, const AFormDecorator& style, const FieldRoom& room)
      : fSample(maker.Sample()), fNumbers(style.Numbers()), fRoom(room) {}

  // Call it once for each placer, since it moves the blocks and pages out. High blocks have to be
  // cut first, because PlaceColumns never splits one.
  std::vector<PlacedPage> Place(std::vector<Block> blocks, std::vector<ChosenField>& missing) {
    fBlocks = std::move(blocks);
    DivideHighBlocks();
    fSample.Has(kOneFieldPerRow) ? PlaceColumns() : PlaceRows();
    // Placing goes on past the first page even if only one is allowed, which is how the fields
    // without room are found. They have to be collected before resize drops their pages.
    for (size_t page = 1; !fSample.Has(kSeveralPages) && page < fPages.size(); ++page)
      for (const PlacedGroup& group : fPages[page].groups)
        for (const PlacedField& field : group.fields) missing.push_back(field.field);
    if (!fSample.Has(kSeveralPages) && fPages.size() > 1) fPages.resize(1);
    return std::move(fPages);
  }

 private:
  bool HasLabelAbove() const { return fSample.Has(kLabelsAbove); }
  // The 2 is the space between a label and the field below it. PlaceOne uses the same number, so
  // both have to change together.
  int32_t HeightOf(const Measured& field) const {
    const bool isAbove = HasLabelAbove() && field.size.label.width > 0;
    return field.size.field.height + (isAbove ? field.size.label.height + 2 : 0);
  }
  // Needs at least one field, because the gap after the last one is taken off again: fields of 20,
  // 20 and 30 with a gap of 6 make 82.
  int32_t HeightOf(const Block& block) const {
    int32_t height = 0;
    for (const Measured& field : block.fields) height += HeightOf(field) + fNumbers.rowGap;
    height -= fNumbers.rowGap;
    return block.name.empty() ? height
                              : height + fNumbers.groupMargins.top + fNumbers.groupMargins.bottom;
  }

  // No block is higher than a page.
  void DivideHighBlocks() {
    std::vector<Block> all;
    for (Block& block : fBlocks) {
      for (Measured& field : block.fields) {
        // Each field is first cut to fit a page alone, with its label and margins. In a room of
        // 300, with 18 for the label and margins of 20 and 10, it gets at most 252.
        const int32_t above = HeightOf(field) - field.size.field.height;
        const Rect margins = block.name.empty() ? Rect{} : fNumbers.groupMargins;
        const int32_t room = fRoom.height - above - margins.top - margins.bottom;
        field.size.field.height = std::min(field.size.field.height, std::max(room, 1));
      }
      while (HeightOf(block) > fRoom.height && block.fields.size() > 1) {
        Block part{.name = block.name};
        do {
          part.fields.push_back(block.fields.front());
          block.fields.erase(block.fields.begin());
          // Tries the next field and takes it back, to learn whether the part would overflow. In a
          // room of 100 with a gap of 6, three fields of 40 make 86 for two and 132 for three, so
          // two move to the part and the third stays in the block.
          part.fields.push_back(block.fields.front());
          const bool isFull = HeightOf(part) > fRoom.height;
          part.fields.pop_back();
          if (isFull) break;
        } while (block.fields.size() > 1);
        all.push_back(std::move(part));
      }
      all.push_back(std::move(block));
    }
    fBlocks = std::move(all);
  }

  // --- One field below the other ---

  struct Column {
    size_t first = 0, last = 0;  // blocks; the last one isn't in it
    int32_t labels = 0, width = 0;
  };

  // A block opens a column even if it is higher than the limit, so the small heights that Balance
  // tries still place each block.
  std::vector<Column> DivideIntoColumns(size_t first, size_t last, int32_t height) const {
    std::vector<Column> columns;
    int32_t used = 0;
    for (size_t i = first; i < last; ++i) {
      const int32_t own = HeightOf(fBlocks[i]);
      if (columns.empty() || used + fNumbers.rowGap + own > height) {
        columns.push_back({.first = i});
        used = own;
      } else {
        used += fNumbers.rowGap + own;
      }
      columns.back().last = i + 1;
    }
    for (Column& column : columns) MeasureColumn(column);
    return columns;
  }

  // The label side is as wide as the widest label, so that all fields of a column begin at the
  // same x. The left margin of a named group counts to the label side, the right one to the field
  // side.
  void MeasureColumn(Column& column) const {
    const bool isBeside = !HasLabelAbove();
    int32_t fields = 0, labels = 0;
    bool hasLabels = false;
    for (size_t i = column.first; i < column.last; ++i) {
      const Rect margins = fBlocks[i].name.empty() ? Rect{} : fNumbers.groupMargins;
      for (const Measured& field : fBlocks[i].fields) {
        hasLabels |= field.size.label.width > 0;
        const int32_t label = isBeside ? field.size.label.width : 0;
        labels = std::max(labels, label + margins.left);
        const int32_t width = isBeside ? field.size.field.width
                                       : std::max(field.size.field.width, field.size.label.width);
        fields = std::max(fields, width + margins.right);
      }
    }
    column.labels = labels + (isBeside && hasLabels ? fNumbers.labelGap : 0);
    column.width = std::min(column.labels + fields, fWidestColumn);
  }

  // As many columns as a page is wide, and then the next page.
  void PlaceColumns() {
    size_t first = 0;
    while (first < fBlocks.size()) {
      std::vector<Column> columns = DivideIntoColumns(first, fBlocks.size(), fRoom.height);
      if (!fSample.Has(kSeveralPages)) MakeColumnsFit(columns);
      const size_t count = CountFittingColumns(columns);
      const size_t last = columns[count - 1].last;
      columns.resize(count);
      // Only the page that takes the last blocks is balanced. Other pages keep their columns
      // filled to the height of the room.
      if (last == fBlocks.size() && count > 1) columns = Balance(first, last, count);
      fPages.emplace_back();
      int32_t left = 0;
      for (size_t i = 0; i < columns.size(); ++i) {
        PlaceColumn(columns[i], left, i + 1 == columns.size());
        left += columns[i].width + fNumbers.fieldGap;
      }
      first = last;
    }
  }

  // Where there is no further page, wide fields make room for the others.
  void MakeColumnsFit(std::vector<Column>& columns) {
    constexpr int32_t kNarrowestFields = 100;
    if (CountFittingColumns(columns) == columns.size()) return;
    const auto count = static_cast<int32_t>(columns.size());
    // A room of 500 with two columns and a gap of 20 gives 240 for each. If a column can't keep
    // 100 beside its labels, none is narrowed, and what doesn't fit lands on pages that Place
    // drops.
    const int32_t share = (fRoom.width - (count - 1) * fNumbers.fieldGap) / count;
    const auto fits = [share](const Column& column) {
      return column.labels + kNarrowestFields <= share;
    };
    if (!std::ranges::all_of(columns, fits)) return;
    fWidestColumn = share;
    for (Column& column : columns) MeasureColumn(column);
  }

  // The last column may get less than it wants, down to 160 for its fields, as PlaceColumn cuts
  // them at the edge of the room. After a column of 300 and a gap of 10, one with labels of 50 and
  // fields of 200 needs 310 + 50 + 160 = 520. The first column counts in any case, so PlaceColumns
  // always moves on.
  size_t CountFittingColumns(const std::vector<Column>& columns) const {
    constexpr int32_t kNarrowestFields = 160;
    int32_t left = 0;
    for (size_t i = 0; i < columns.size(); ++i) {
      const int32_t fields = columns[i].width - columns[i].labels;
      const int32_t least = columns[i].labels + std::min(fields, kNarrowestFields);
      if (i > 0 && left + least > fRoom.width) return i;
      left += columns[i].width + fNumbers.fieldGap;
    }
    return columns.size();
  }

  // The lowest columns that hold the same blocks.
  std::vector<Column> Balance(size_t first, size_t last, size_t count) const {
    // Searches by halves for a lower limit. The height of the room is known to work, since the
    // caller got its columns with it. Four blocks of 40 with a gap of 10 in a room of 140 stand as
    // three and one; a limit of 90 makes them two and two.
    int32_t lowest = 0, highest = fRoom.height;
    while (lowest < highest) {
      const int32_t middle = (lowest + highest) / 2;
      const std::vector<Column> columns = DivideIntoColumns(first, last, middle);
      const bool fits = columns.size() <= count && CountFittingColumns(columns) == columns.size();
      (fits ? highest : lowest) = fits ? middle : middle + 1;
    }
    return DivideIntoColumns(first, last, highest);
  }

  void PlaceColumn(const Column& column, int32_t left, bool isLastColumn) {
    int32_t top = 0;
    for (size_t i = column.first; i < column.last; ++i) {
      const Block& block = fBlocks[i];
      const Rect margins = block.name.empty() ? Rect{} : fNumbers.groupMargins;
      PlacedGroup& group = GroupFor(block);
      int32_t y = top + margins.top;
      const int32_t fieldsAt = left + column.labels;
      const int32_t end = isLastColumn ? fRoom.width : std::min(left + column.width, fRoom.width);
      const int32_t room = end - fieldsAt - margins.right;
      for (const Measured& field : block.fields) {
        PlacedField placed{.field = field.field, .mayGrow = isLastColumn && field.size.isLong};
        PlaceOne(field, left + margins.left, fieldsAt, y, room, placed);
        y += HeightOf(field) + fNumbers.rowGap;
        Add(group, placed, margins);
      }
      if (!block.name.empty()) {  // all boxes of a column begin and end alike
        const int32_t right = std::min(left + column.width, fRoom.width) - margins.right;
        group.bounds.left = ClampToPort(left + margins.left);
        group.bounds.right = std::max(group.bounds.right, ClampToPort(right));
      }
      top += HeightOf(block) + fNumbers.rowGap;
    }
  }

  void PlaceOne(const Measured& field, int32_t labelsAt, int32_t fieldsAt, int32_t top,
                int32_t room, PlacedField& placed) const {
    const TextExtent &label = field.size.label, &value = field.size.field;
    // Paper doesn't grow with its texts.
    const bool fillsLine = fSample.IsOnPaper() && placed.mayGrow;
    const int32_t width = fillsLine ? room : std::min(value.width, room);
    const auto place = [&](int32_t y) {
      // The inset moves the top left corner but not the right and bottom edges: a width of 100
      // with an inset of 3 covers 3 to 100. The minimum of 1 matters because Add skips empty
      // rectangles.
      const int32_t inset = field.size.inset;
      return RectAt(fieldsAt + inset, y + inset, std::max(width - inset, 1),
                    std::max(value.height - inset, 1));
    };
    if (label.width == 0) {
      placed.bounds = place(top);
    } else if (HasLabelAbove()) {
      placed.label = RectAt(fieldsAt, top, std::min(label.width, room), label.height);
      placed.bounds = place(top + label.height + 2);
    } else {
      const int32_t end = fieldsAt - fNumbers.labelGap;
      const int32_t start = fNumbers.hasLabelColumn ? end - label.width : labelsAt;
      placed.label = RectAt(start, top + LabelShift(field), label.width, label.height);
      placed.bounds = place(top);
    }
  }

  // So that both texts stand on one line. Printed values begin a point higher than other texts.
  int32_t LabelShift(const Measured& field) const {
    if (fSample.IsOnPaper()) return -1;
    // Half of the difference, rounded up: a line of 21 and a label of 16 give 3. It goes by one
    // line and not by the whole field, so the label of a long text stands at its first line.
    return std::max((field.size.lineHeight - field.size.label.height + 1) / 2, 0);
  }

  // --- Several fields beside each other ---

  void PlaceRows() {
    int32_t top = 0;
    // This page exists even without blocks, whereas PlaceColumns makes none then.
    fPages.emplace_back();
    for (size_t i = 0; i < fBlocks.size();) {
      // Loose fields run on as one block.
      Block block = fBlocks[i++];
      while (block.name.empty() && i < fBlocks.size() && fBlocks[i].name.empty())
        std::ranges::copy(fBlocks[i++].fields, std::back_inserter(block.fields));
      PlaceInRows(block, top);
    }
  }

  // Fields wait in `placed` until their part of the block is complete, so that a named group can
  // be taken back and begun again on the next page. `top` is where the block begins, and is moved
  // on for the next one.
  void PlaceInRows(const Block& block, int32_t& top) {
    const Rect margins = block.name.empty() ? Rect{} : fNumbers.groupMargins;
    const int32_t right = fRoom.width - margins.right;
    std::vector<PlacedField> placed;
    int32_t x = margins.left, y = top + margins.top, rowHeight = 0;
    const auto finishPart = [&] {
      if (placed.empty()) return;
      PlacedGroup& group = GroupFor(block);
      for (const PlacedField& field : placed) Add(group, field, margins);
      placed.clear();
    };
    for (size_t i = 0; i < block.fields.size();) {
      const Measured& field = block.fields[i];
      const bool isBeside = !HasLabelAbove() && field.size.label.width > 0;
      const int32_t label = isBeside ? field.size.label.width + fNumbers.labelGap : 0;
      const int32_t width = isBeside ? label + field.size.field.width
                                     : std::max(field.size.label.width, field.size.field.width);
      if (x > margins.left && x + width > right) {
        x = margins.left;
        y += rowHeight + fNumbers.rowGap;
        rowHeight = 0;
      }
      // The test of y lets a field through when nothing stands above it on the page. Without it, a
      // field too high for an empty page would open new pages forever.
      if (y + HeightOf(field) + margins.bottom > fRoom.height && y > margins.top) {
        // A named group goes to the next page as a whole, if that isn't where it begins.
        if (!block.name.empty() && top > 0) {
          // On the new page top is 0, so a group is taken back only once and is split if it
          // doesn't fit there either.
          placed.clear();
          i = 0;
        } else {
          // Has to come before the new page is appended, because GroupFor and Add work on the last
          // one.
          finishPart();
        }
        fPages.emplace_back();
        top = 0;
        x = margins.left;
        y = margins.top;
        rowHeight = 0;
        continue;
      }
      PlacedField one{.field = field.field};
      PlaceOne(field, x, x + label, y, right - x - label, one);
      placed.push_back(one);
      x += width + fNumbers.fieldGap;
      rowHeight = std::max(rowHeight, HeightOf(field));
      ++i;
    }
    finishPart();
    top = y + rowHeight + margins.bottom + fNumbers.rowGap;
  }

  // --- The page ---

  PlacedGroup& GroupFor(const Block& block) {
    std::vector<PlacedGroup>& groups = fPages.back().groups;
    const bool goesOn = !groups.empty() && groups.back().name.empty() && block.name.empty();
    if (!goesOn) groups.push_back({.name = block.name});
    return groups.back();
  }

  // A right edge of 0 marks bounds that aren't set yet. Empty labels are left out, as they would
  // pull the bounds to the corner.
  void Add(PlacedGroup& group, const PlacedField& field, const Rect& margins) {
    const auto join = [&](const Rect& rect) {
      if (rect.right <= rect.left) return;
      Rect& all = group.bounds;
      all = all.right == 0
                ? rect
                : Rect{std::min(all.top, rect.top), std::min(all.left, rect.left),
                       std::max(all.bottom, rect.bottom), std::max(all.right, rect.right)};
      PlacedPage& page = fPages.back();
      page.width = std::max<int32_t>(page.width, rect.right + margins.right);
      page.height = std::max<int32_t>(page.height, rect.bottom + margins.bottom);
    };
    join(field.label);
    join(field.bounds);
    group.fields.push_back(field);
  }

  const AFormSample& fSample;
  const StyleNumbers& fNumbers;
  const FieldRoom fRoom;
  std::vector<Block> fBlocks;
  std::vector<PlacedPage> fPages;
  // No limit until MakeColumnsFit sets one; it then holds for later measurements too, such as
  // those in Balance.
  int32_t fWidestColumn = INT32_MAX;
};

}  // namespace

std::vector<PlacedPage> PlaceFields(const FormMaker& maker, const AFormDecorator& style,
                                    std::span<const AFieldGroup> groups, const FieldRoom& room,
                                    std::vector<ChosenField>& missing) {
  std::vector<Block> blocks;
  for (const AFieldGroup& group : groups) {
    if (group.IsNamed()) blocks.push_back({.name = group.name});
    for (const ChosenField& field : group.fields) {
      if (!PlaceOfChosenField(maker.Table(), field)) continue;  // somebody has removed it
      // Each loose field is a block of its own, so a column can end between any two of them.
      if (!group.IsNamed()) blocks.emplace_back();
      blocks.back().fields.push_back({field, SizeOfField(maker, field)});
    }
    // HeightOf counts on at least one field in a block, so a group that lost all of its fields has
    // to go.
    if (group.IsNamed() && blocks.back().fields.empty()) blocks.pop_back();
  }
  // Without room all fields are reported as missing, even if the form may have several pages.
  if (room.width <= 0 || room.height <= 0) {
    for (const Block& block : blocks)
      for (const Measured& field : block.fields) missing.push_back(field.field);
    return {};
  }
  return FieldPlacer(maker, style, room).Place(std::move(blocks), missing);
}

}  // namespace zv
