/*
 * Builds a list form: it turns the chosen fields into columns side by side, gives them widths that
 * suit the window or paper, and puts headings, fields, decoration and buttons into one form. The
 * builder's constructor measures the columns, then Build does the rest. Widths are settled first,
 * because that step may drop columns or turn the page, and the extent handed to the style depends
 * on both. The style answers with a frame, whose positions place the headings, rows and buttons.
 * Fields that find no room go to the missing ones of the built form.
 */
#include "design/wizard/list_builder.h"

#include <algorithm>
#include <numeric>

#include "design/wizard/bar_builder.h"
#include "design/wizard/field_sizes.h"
#include "design/wizard/form_parts.h"
#include "design/wizard/page_builder.h"
#include "toolbox/graphics/geometry/shapes.h"

namespace zv {
namespace {

// A chosen field with the sizes measured for it; `width` stays 0 until ShareWidth sets it.
struct Column {
  ChosenField field;
  ColumnSize size;
  int32_t width = 0;
};

int64_t SumOf(const std::vector<Column>& columns, int32_t ColumnSize::*width) {
  return std::accumulate(
      columns.begin(), columns.end(), int64_t{0},
      [width](int64_t sum, const Column& column) { return sum + column.size.*width; });
}

// All columns give or take the same part of what they can.
void ShareWidth(std::vector<Column>& columns, int64_t room) {
  const int64_t preferred = SumOf(columns, &ColumnSize::preferred);
  const bool isNarrow = room < preferred;
  const auto limit = isNarrow ? &ColumnSize::minimum : &ColumnSize::maximum;
  const int64_t possible = SumOf(columns, limit) - preferred;
  // Capped at what the columns can give or take together, so the sum of the widths may miss
  // `room`. In the narrow case both numbers are negative, hence the max.
  const int64_t wanted =
      isNarrow ? std::max(room - preferred, possible) : std::min(room - preferred, possible);
  int64_t given = 0, before = 0;  // up to the column; so that roundings don't add up
  for (Column& column : columns) {
    before += column.size.*limit - column.size.preferred;
    // With preferred widths 100 and 50, minimums 40 and 30 and a room of 120, wanted is -30 and
    // possible -80. The shares up to each column are then -22 and -30, and the widths 78 and 42
    // make exactly 120. Where the columns can't change, possible is 0 and must not divide.
    const int64_t share = possible == 0 ? 0 : wanted * before / possible;
    column.width = static_cast<int32_t>(column.size.preferred + share - given);
    given = share;
  }
}

bool StandsAtRight(uint8_t type) {
  return type == kRealField || type == kIntegerField || type == kLongintField ||
         type == kInteger64Field;
}

int16_t AlignmentOf(uint8_t type) {
  if (type == kBooleanField || type == kPictureField) return kJustCentre;
  return StandsAtRight(type) ? kJustRight : kJustLeft;
}

class ListFormBuilder {
 public:
  ListFormBuilder(FormMaker& maker, std::span<const AFieldGroup> groups, BuiltForm& built)
      : fMaker(maker),
        fSample(maker.Sample()),
        fStyle(NewFormDecorator(fSample)),
        fBar(maker, false),
        fBuilt(built) {
    // Fields without a place in the structure are left out here. PlaceColumns and MakeColumns rely
    // on that, as they use the places, labels and fields of columns without testing them.
    for (const AFieldGroup& group : groups)
      for (const ChosenField& field : group.fields)
        if (PlaceOfChosenField(maker.Table(), field))
          fColumns.push_back({field, SizeOfColumn(maker, field)});
  }

  void Build() {
    // Has to come first: Overhead counts the columns that are left, and PaperWidth needs to know
    // whether the page is turned.
    ChooseWidths();
    const StyleNumbers& numbers = fStyle->Numbers();
    ListExtent list{.width = Overhead(), .bar = fBar.Extent()};
    for (const Column& column : fColumns) {
      list.width += column.width;
      list.labelHeight = std::max(list.labelHeight, column.size.headingHeight);
      list.rowHeight = std::max(list.rowHeight, column.size.height);
    }
    const int32_t buttons = fBar.Extent().bounds.right;
    // A few narrow columns must still leave room for the buttons: a bar that ends at 400 needs 440
    // with margins of 20.
    if (buttons > 0)
      list.width = std::max(list.width, buttons + numbers.leftMargin + numbers.rightMargin);
    if (fSample.IsOnPaper()) list.width = std::max(list.width, PaperWidth());

    ListFrame frame = fStyle->FrameList(fMaker, list);
    const std::vector<ListColumn> places = PlaceColumns(frame);
    // Objects are listed from back to front, so the style's own come first and the buttons last.
    // The positions in `frame` are still read after its objects have moved out.
    NewObjects objects = std::move(frame.objects);
    NewObjects extras = fStyle->DecorateRow(fMaker, frame, places);
    AppendObjects(objects, std::move(extras));
    AppendObjects(objects, MakeColumns(places));
    AppendObjects(objects, fBar.Place(frame.bar, frame.band, fBuilt.missingButtons));

    PartsOfForm parts{.lines = {frame.headerEnd, frame.detailEnd, frame.breakEnd, frame.footerEnd},
                      .isLandscape = fIsLandscape};
    parts.pages.emplace_back();
    parts.pages.push_back(std::move(objects));
    PutIntoForm(fMaker, std::move(parts), fBuilt);
  }

 private:
  int32_t Overhead() const {
    const StyleNumbers& numbers = fStyle->Numbers();
    // The cast comes before the subtraction, so that no columns give -1, raised to 0, instead of a
    // huge unsigned number.
    const auto gaps = std::max<int32_t>(static_cast<int32_t>(fColumns.size()) - 1, 0);
    return numbers.leftMargin + numbers.rightMargin + gaps * numbers.columnGap;
  }

  int32_t PaperWidth() const {
    const PageArea page = GetPageArea(fSample);
    return fIsLandscape ? page.height : page.width;
  }

  void ChooseWidths() {
    if (fSample.IsOnPaper()) {
      // Turned, when not even the narrowest columns have room.
      const PageArea page = GetPageArea(fSample);
      // A page of 550 by 800 is turned when the narrowest columns and the overhead need 600; the
      // limit below is then 800.
      fIsLandscape = page.height > page.width &&
                     SumOf(fColumns, &ColumnSize::minimum) + Overhead() > page.width;
    }
    const bool isLimited = fSample.IsOnPaper() || fSample.Has(kLimitsWidth);
    const int32_t limit = fSample.IsOnPaper()        ? PaperWidth()
                          : fSample.window.width > 0 ? fSample.window.width
                                                     : GetUsualWindow().width;
    constexpr int64_t kWidestForm = 30000;
    // Without kStrictWidth a list may pass its limit: the columns then stay at their minimum and
    // none is dropped for it. The fixed bound still holds, and keeps the form within the 16-bit
    // coordinates of a Rect.
    const int64_t widest = isLimited && fSample.Has(kStrictWidth) ? limit : kWidestForm;
    // Columns go from the end, and each is put in front of those already missing, which keeps
    // their order: D goes, then C, and the list reads C, D. Overhead shrinks by a gap each time.
    while (!fColumns.empty() && SumOf(fColumns, &ColumnSize::minimum) + Overhead() > widest) {
      fBuilt.missing.insert(fBuilt.missing.begin(), fColumns.back().field);
      fColumns.pop_back();
    }
    // With a limit the columns fill the room as far as their maximums allow; without one they
    // don't grow past their preferred widths.
    ShareWidth(fColumns, isLimited ? int64_t{limit} - Overhead()
                                   : std::min(SumOf(fColumns, &ColumnSize::preferred),
                                              kWidestForm - Overhead()));
  }

  std::vector<ListColumn> PlaceColumns(const ListFrame& frame) const {
    constexpr int kBox = 18;
    std::vector<ListColumn> places;
    int left = fStyle->Numbers().leftMargin;
    // Yields one place per column in the same order, since MakeColumns uses one index for both.
    // Margin and gaps are those that Overhead counted.
    for (const Column& column : fColumns) {
      const FieldPlace place = PlaceOfChosenField(fMaker.Table(), column.field);
      const auto type = static_cast<FieldType>(place.definition.Field(place.field).type);
      const auto rect = [](int x, int y, int width, int height) {
        return Rect{ClampToPort(y), ClampToPort(x), ClampToPort(y + height),
                    ClampToPort(x + width)};
      };
      const int width = column.width;
      const bool isBox = type == kBooleanField;
      // A check box is centred in its column: in one that starts at 20 and is 60 wide it begins at
      // 20 + (60 - 18) / 2 = 41.
      ListColumn list{.field = rect(isBox ? left + (width - kBox) / 2 : left, frame.fieldTop,
                                    isBox ? kBox : width, column.size.height),
                      .type = type};
      // Without a heading the rectangle stays all 0, which MakeColumns recognises by its bottom.
      if (column.size.headingHeight > 0)
        list.label = rect(left, frame.labelTop, width, column.size.headingHeight);
      places.push_back(list);
      left += width + fStyle->Numbers().columnGap;
    }
    return places;
  }

  // What has no alignment of its own stands as its values do.
  NewObjects MakeColumns(const std::vector<ListColumn>& places) const {
    NewObjects labels, fields;
    std::vector<ChosenField> shown;
    for (size_t i = 0; i < places.size(); ++i) {
      // Heading and field share one alignment, so that a heading stands over its values.
      const int16_t alignment = AlignmentOf(places[i].type);
      const auto align = [alignment](TextLook& text) {
        if (text.justification == kJustOfSystem) text.justification = alignment;
      };
      if (places[i].label.bottom > 0) {
        auto label = fMaker.MakeLabel(fColumns[i].field, true);
        label->bounds = places[i].label;
        align(label->textLook);
        label->resizeFlags = FlagsOfColumn(i);
        labels.push_back(std::move(label));
      }
      auto field = fMaker.MakeField(fColumns[i].field, places[i].field);
      align(field->text);
      field->resizeFlags = FlagsOfColumn(i);
      fields.push_back(std::move(field));
      shown.push_back(fColumns[i].field);
    }
    // Only what lies in the rows is filled with them.
    const int16_t top = places.empty() ? int16_t{0} : places[0].field.top;
    // The fields shown are passed along so that a numbering field among them isn't added a second
    // time.
    AppendObjects(labels, fMaker.MakeHiddenNumbers(shown, top));
    AppendObjects(labels, std::move(fields));
    return labels;
  }

  // Columns get wider when users drag their edges, which the last one doesn't have.
  uint8_t FlagsOfColumn(size_t column) const {
    const bool hasEdge = !fSample.IsOnPaper() && column + 1 < fColumns.size();
    return hasEdge ? uint8_t{kGrowsHorizontally} : uint8_t{0};
  }

  FormMaker& fMaker;
  const AFormSample& fSample;
  const std::unique_ptr<AFormDecorator> fStyle;
  BarBuilder fBar;
  BuiltForm& fBuilt;
  std::vector<Column> fColumns;
  // Set by ChooseWidths, and false for forms on the screen.
  bool fIsLandscape = false;
};

}  // namespace

void BuildListForm(FormMaker& maker, std::span<const AFieldGroup> groups, BuiltForm& built) {
  ListFormBuilder(maker, groups, built).Build();
}

}  // namespace zv
