/*
 * Measures, places and makes the subform of a form, and builds the list form shown in it when the
 * choice asks for a new one. PlaceSubform has to come first: it takes room from the pages and
 * gives back a page number with bounds that start at the corner of the field area. MakeSubform
 * then moves these bounds to the real area and makes the objects. Both work out the strip of
 * buttons from the same sample, so the width added for it in one is the width taken off in the
 * other.
 */
#include "design/wizard/subform_builder.h"

#include <algorithm>

#include "data/pseudores/pseudo_res_manager.h"
#include "design/wizard/bar_builder.h"
#include "design/wizard/sample_store.h"
#include "forms/model/layout/form_preview.h"
#include "forms/model/records/form_lookup.h"
#include "forms/model/records/standard_action.h"
#include "net/protocol/resource_types.h"
#include "toolbox/graphics/geometry/shapes.h"

namespace zv {
namespace {

constexpr int32_t kScrollBar = 16, kLowest = 80, kBesideButtons = 10;

TableDefinition TableOfSubform(const SubformChoice& choice, TableDefinition formTable) {
  SubformRecord subform;
  subform.source = choice.table;
  return choice.table != 0 ? GetSubformTable(subform, formTable) : TableDefinition();
}

// Of five rows, without its scroll bars.
FormExtent NaturalSize(const SubformChoice& choice, TableDefinition formTable) {
  // Stands in when there is no table, no form of that name or no readable layout. Its height is
  // also the least that a known form gets; its width is not.
  constexpr FormExtent kUnknown{400, 122};
  constexpr int kRows = 5;
  const auto sizeOf = [=](const FormLayout& form, const FormRecord& entry) -> FormExtent {
    // With the header ending at 20, the detail at 40, the break at 45 and the footer at 60, a row
    // is 20 high and the whole is 20 + 5 * 20 + 60 - 45 = 135.
    const int row = entry.detailEnd - entry.headerEnd;
    const int height = entry.headerEnd + kRows * row + entry.footerEnd - entry.breakEnd;
    return {ComputeFormSize(form).width, std::max(height, kUnknown.height)};
  };
  // A new list form is built here just to be measured, and dropped again.
  if (const auto list = BuildListOfSubform(choice, formTable))
    return sizeOf(list->built.form, list->built.entry);
  const TableDefinition table = TableOfSubform(choice, formTable);
  const int16_t position = table ? FindTableFormByName(table, choice.listForm) : int16_t{0};
  if (position == 0) return kUnknown;
  const FormRecord& entry = table.Form(position);
  const Handle stored = GetPseudoResource(kFormType, entry.id);
  FormLayout form;
  if (!stored || FormLayout::Read(stored, form) != FormError::kNone) return kUnknown;
  return sizeOf(form, entry);
}

ButtonBar ButtonsOfSubform(const AFormSample& sample) {
  constexpr int16_t kLeftFromTop = 12;
  // With an empty bar RoomOfButtons gives 0, so the list takes the whole width.
  if (sample.IsOnPaper() || !(sample.subform.options & SubformChoice::kWithButtons)) return {};
  return {.family = sample.buttons.family,
          .position = kLeftFromTop,
          .buttons = {{.action = kNewRecordButton}, {.action = kDeleteHighlightedButton}}};
}

// What they take from the width of the list.
int32_t RoomOfButtons(const BarBuilder& bar) {
  return bar.IsEmpty() ? 0 : bar.Extent().bounds.right + kBesideButtons;
}

}  // namespace

// Gives nothing when the table is not found or the choice has no new form. The chosen fields all
// go into one group, in their order.
std::optional<ListOfSubform> BuildListOfSubform(const SubformChoice& choice,
                                                TableDefinition formTable) {
  const TableDefinition table = TableOfSubform(choice, formTable);
  if (!table || !choice.newForm) return {};
  AFieldGroup fields;
  for (const int16_t field : choice.newForm->fields) fields.fields.push_back({0, field});
  ListOfSubform list{.table = table, .fields = {fields}, .built = {}};
  list.built =
      BuildForm(LoadSampleOrPlain(FormKind::kList, choice.newForm->recipe), table, list.fields);
  return list;
}

PlacedSubform PlaceSubform(FormMaker& maker, const StyleNumbers& numbers, const FieldRoom& room,
                           std::vector<PlacedPage>& pages) {
  const AFormSample& sample = maker.Sample();
  if (sample.subform.table == 0) return {};
  // The gap is kept from fields that are there; an empty page starts at 0. Height 210 and a row
  // gap of 6 give 222.
  const auto topOf = [&](const PlacedPage& page) {
    return page.height > 0 ? page.height + 2 * numbers.rowGap : 0;
  };
  // In a room of 300, a top of 222 leaves less than 80, so a new page is needed. A sample that
  // allows none and is not for paper gets no subform, which page 0 tells the caller.
  if (topOf(pages.back()) + kLowest > room.height) {
    if (!sample.Has(kSeveralPages) && !sample.IsOnPaper()) return {};
    pages.emplace_back();
  }
  // Taken after emplace_back, which may move the pages and would leave an earlier reference
  // dangling.
  PlacedPage& page = pages.back();
  const FormExtent size = NaturalSize(sample.subform, maker.Table());
  const int32_t top = topOf(page);
  const int32_t buttons = RoomOfButtons({maker, ButtonsOfSubform(sample), false});
  // As wide as the list needs, or as the fields above if they are wider, but never beyond the
  // room: 496 needed beside fields of 520 in a room of 500 gives 500.
  const int32_t width =
      std::min(std::max(buttons + size.width + kScrollBar, page.width), room.width);
  const int32_t height = std::min(size.height + kScrollBar, room.height - top);
  page.width = std::max(page.width, width);
  page.height = top + height;
  // Pages count from 1 here, since 0 means that there is none.
  return {static_cast<int32_t>(pages.size()),
          {ClampToPort(top), 0, ClampToPort(top + height), ClampToPort(width)}};
}

// Does not look at the page number, so the caller must leave out a subform that was not placed and
// pass the area of the right page.
NewObjects MakeSubform(FormMaker& maker, const PlacedSubform& placed, const Rect& area) {
  constexpr int kSystemBorder = 6;
  const SubformChoice& choice = maker.Sample().subform;
  Rect bounds = placed.bounds;
  OffsetRect(&bounds, area.left, area.top);

  NewObjects objects;
  BarBuilder bar(maker, ButtonsOfSubform(maker.Sample()), false);
  if (!bar.IsEmpty()) {
    int16_t missing = 0;
    objects = bar.Place(bounds, {}, missing);
    // The list starts where the buttons and their gap end, by the same sum that PlaceSubform added
    // to the width.
    bounds.left = ClampToPort(bounds.left + RoomOfButtons(bar));
  }

  auto subform = std::make_unique<SubFormObject>();
  subform->name = "Subform";
  subform->bounds = bounds;
  subform->lookVariant = kSystemBorder;
  // PlaceSubform added kScrollBar to both sizes, so it comes off again here. On paper the object
  // keeps the whole place.
  if (!maker.Sample().IsOnPaper()) {  // the scroll bars lie outside
    subform->bounds.right = ClampToPort(bounds.right - kScrollBar);
    subform->bounds.bottom = ClampToPort(bounds.bottom - kScrollBar);
  }
  subform->source = choice.table;
  subform->listForm = choice.listForm;
  const auto has = [&](SubformChoice::Option option) { return (choice.options & option) != 0; };
  constexpr uint8_t kPrintsAgain = 0x20, kPrintsAll = 0x40, kPrintsCut = 0x80;
  subform->options =
      static_cast<uint8_t>(SubformSettings::kVerticalScrollBar |
                           SubformSettings::kHorizontalScrollBar | SubformSettings::kTakesFocus |
                           (has(SubformChoice::kEntersInList) ? SubformSettings::kEnterable : 0) |
                           (has(SubformChoice::kVariableFrame) ? kPrintsAll : 0) |
                           (has(SubformChoice::kFixedMultiple) ? kPrintsAgain : 0) |
                           (has(SubformChoice::kFixedTruncated) ? kPrintsCut : 0));
  subform->selection = has(SubformChoice::kSelectsSeveral) ? SubformSettings::kSeveralRows
                                                           : SubformSettings::kOneRow;
  subform->rowAction = kOpenRecordAction;
  subform->resizeFlags = kGrowsHorizontally | kGrowsVertically;
  objects.push_back(std::move(subform));
  return objects;
}

}  // namespace zv
