/*
 * Prints the detail band of the current record and, through subforms, the bands of records nested
 * in it. Print repeats a pass of measuring and printing until no subform has rows left over. A
 * pass runs the load event, adds up the grown height, breaks the page if needed, then goes down
 * the band, with fixed strips and growing objects in turn. The stack fPages.forms is shared state:
 * its last entry is the form being printed, and PrintSubform pushes one for its rows and pops it
 * afterwards. The rows come back into Print or PrintMeasured, so fContinued has to be set aside at
 * each nesting.
 */
#include "forms/print/detail_printer.h"

#include <algorithm>
#include <optional>
#include <tuple>
#include <utility>

#include "data/records/current_record.h"
#include "data/records/lists_behind.h"
#include "data/records/related_records.h"
#include "data/records/selection.h"
#include "data/structure/tables.h"
#include "forms/grid/form_grid.h"
#include "forms/model/records/form_lookup.h"
#include "forms/model/records/text_metrics.h"
#include "forms/model/runtime/picture_value.h"
#include "forms/model/runtime/plugin_object.h"
#include "forms/model/runtime/value_object.h"
#include "forms/print/form_printer.h"
#include "forms/runtime/list/row_iterator.h"
#include "net/link/process_status.h"
#include "platform/draw/draw_picture.h"
#include "shell/printing/print_job.h"
#include "shell/printing/print_progress.h"
#include "toolbox/core/string.h"

namespace zv {

// Stands outside the unnamed namespace because the header declares it for PrintInParts.
struct GrownContent {
  int32_t height = 0;
  int16_t step = 1;  // of the lines and frames beside it
  bool isPicture = false;
  bool isCutAnywhere = false;  // else between the steps
};

namespace {

// Pictures and plug-in areas have no lines, so what stands beside them is repeated in strips of
// this height.
constexpr int16_t kPictureStep = 16;

// How the records of a subform are printed.
constexpr uint8_t kExpands = 0x40, kContinues = 0x20;

// Decides who prints an object: growing ones get their own turn in PrintMeasured, the others are
// drawn with the strips around them. A value that is already multiLine counts as not growing,
// which matters while StGrownObject has set that flag.
bool IsGrowing(VFormObject& object) {
  if (const SubformRecord* subform = AsSubformRecord(&object.GetRecord()))
    return !subform->isHidden && subform->options & kExpands;
  if (auto* list = dynamic_cast<VFormGrid*>(&object)) {
    const auto [count, height, headerHeight] = list->GetPaperRows();
    const Rect place = list->GetStoredRect();
    // A list box grows when its rows need more than its frame: 10 rows of 16 below a header of 20
    // make 180, too much for a frame of 120. The product is taken in 64 bits, as many rows could
    // overflow 32.
    return !list->IsHidden() && headerHeight + int64_t{count} * height > place.bottom - place.top;
  }
  if (auto* area = dynamic_cast<VFormObject_Plugin*>(&object))
    return !area->IsHidden() && area->GrowsOnPaper();
  auto* value = dynamic_cast<VFormObject_Value*>(&object);
  if (!value || value->IsHidden() || value->Settings().multiLine) return false;
  const uint8_t type = value->FieldTypeOf();
  return value->Active() || type == kTextField || type == kPictureField;
}

bool IsInBand(const FormObjectRecord& record, PrintBand band) {
  return record.bounds.top >= band.top && record.bounds.bottom <= band.bottom;
}

// Those above and below the record show the same on each page.
void BeginPrintingAreas(VPrintingFormContext& form, PrintBand detail) {
  for (FormObjectRecord& record : form.CurrentChain()) {
    auto* area = dynamic_cast<VFormObject_Plugin*>(ObjectOf(&record));
    if (area && IsInBand(record, detail)) area->BeginPrinting();
  }
}

// Subforms are neither fixed nor drawn by this filter, whether they grow or not, because their
// rows are printed by PrintSubform.
bool IsFixed(VFormObject& object) {
  return object.GetKind() != kSubformObject && !IsGrowing(object);
}

bool ShowsNoValue(VFormObject& object) {
  const FormObjectKind kind = object.GetKind();
  return kind != kFieldObject && kind != kActiveObject && kind != kSubformObject;
}

// They reach as far down as what stands beside them, and go on where others begin anew.
bool IsLineOrFrame(VFormObject& object) {
  switch (object.GetKind()) {
    case kRectangleObject:
    case kRoundRectObject:
    case kOvalObject:
    case kLineObject:
    case kGroupObject:
    case kMatrixObject:
    case kGroupBoxObject: return true;
    default: return false;
  }
}

// Measures at the stored width, so only the height can differ from the form. Without a value the
// result is height 0 and step 1; an empty text has height 0, too, and takes no room unless
// something stands beside it.
GrownContent MeasureContent(VFormObject_Value& object) {
  TypedValue value;
  if (!object.GetValue(value)) return {};
  if (value.type == kZvPicture) {
    Rect frame{};
    if (value.bytes.size > 0)
      QDGetPictureBounds(reinterpret_cast<PicHandle>(value.bytes.data), &frame);
    // One that the user can drag stays where he has put it.
    const int moved =
        StandsOnBackground(object.GetFormatText()) ? GetPicturePlacement(value).offset.v : 0;
    // A picture 300 high that was moved down by 20 needs 320. One moved up counts with its full
    // height, since a negative offset is taken as 0.
    return {frame.bottom - frame.top + std::max(moved, 0), kPictureStep, true};
  }
  VText text;
  // PrintInParts divides by the step and advances by it, so 0 would break both.
  const int16_t step = std::max<int16_t>(LineHeight(object.Settings().text), 1);
  if (!object.FormatValueText(text) || text.IsEmpty()) return {0, step};
  int32_t width = 0, height = 0;
  object.MeasureValueText(text, object.GetStoredRect(), true, width, height);
  return {height, step};
}

// How far below the top of the object others reach that stand beside it and are printed once.
int32_t HeightBeside(VPrintingFormContext& form, VFormObject& growing) {
  // Counts no further than the bottom of the growing object, because the strip below prints the
  // rest. With the object at 100 to 120 and a neighbour at 90 to 140 the answer is 20. Lines and
  // frames are left out, as they stretch with the content.
  const Rect place = growing.GetStoredRect();
  int32_t height = 0;
  for (FormObjectRecord& record : form.CurrentChain()) {
    VFormObject* object = ObjectOf(&record);
    const Rect& other = record.bounds;
    if (!object || record.isHidden || IsLineOrFrame(*object) || !IsFixed(*object)) continue;
    if (other.top < place.bottom && other.bottom > place.top)
      height = std::max<int32_t>(height, std::min(other.bottom, place.bottom) - place.top);
  }
  return height;
}

// False: others have deleted it, or it can't be read, which ends the printing.
bool LoadRow(VDBTableContext& records, int32_t row, FollowRelations follow) {
  // Cleared first, so that an error found after loading comes from this record and not from
  // earlier work.
  DatabaseErrorValue() = 0;
  const bool isThere = records.LoadRecordAt(row, follow);
  if (DatabaseErrorValue() != 0) StopPrinting();
  return isThere && (records.AreSubrecords() || !IsStandIn(*StateOfTable(records.OwnerTable())));
}

bool HasObjects(VPrintingFormContext& form, PrintBand band) {
  for (const FormObjectRecord& record : form.CurrentChain())
    if (!record.isHidden && record.bounds.top < band.bottom && record.bounds.bottom > band.top)
      return true;
  return false;
}

// Where the next page takes over when there is no room for the whole band: above the first object
// that would be cut. Frames are cut if they go on below the band or are higher than a page.
int16_t EndOfPart(VPrintingFormContext& form, PrintBand band, int room, int largestRoom) {
  // Hidden and growing objects don't hold up a cut, nor do frames that go on below the band or
  // exceed a page. Texts, buttons and the like do, even where no page can hold them; PrintFixed
  // then forces the cut.
  const auto mayBeCut = [&](FormObjectRecord& record) {
    VFormObject* object = ObjectOf(&record);
    if (!object || record.isHidden || IsGrowing(*object)) return true;
    const Rect& place = record.bounds;
    const bool goesOn = place.bottom > band.bottom || place.bottom - place.top > largestRoom;
    return goesOn && IsLineOrFrame(*object);
  };
  // Moving the end up to spare one object may cut another, so the search runs until nothing
  // changes. With 100 as the first end, an object at 90 to 110 moves it to 90, and one at 80 to 95
  // then to 80. It can't rise above the top of the band, and it stops there when the first object
  // has no room.
  int16_t end = ClampToWord(band.top + room), before;
  do {
    before = end;
    for (FormObjectRecord& record : form.CurrentChain()) {
      const Rect& place = record.bounds;
      if (place.top >= band.top && place.top < end && place.bottom > end && !mayBeCut(record))
        end = place.top;
    }
  } while (end != before);
  return end;
}

// While it lives, the object reaches down to a place in the form, and pictures keep their size.
class StGrownObject {
 public:
  // Changes the settings in place, so drawing sees the tall frame. The old bounds and format are
  // copied by the initializers before the body overwrites them.
  StGrownObject(VFormObject_Value& object, int32_t bottom, bool isPicture)
      : fSettings(object.Settings()), fBounds(fSettings.bounds), fFormat(fSettings.format) {
    fSettings.bounds.bottom = ClampToWord(bottom);
    if (isPicture && !StandsOnBackground(fFormat)) fSettings.format = "\4";  // at the top left
    fSettings.multiLine = true;
  }
  // The flag can be set back to false without having been saved, because objects that were
  // multiLine before are not growing and don't get here.
  ~StGrownObject() {
    fSettings.bounds = fBounds;
    fSettings.format = fFormat;
    fSettings.multiLine = false;
  }
  StGrownObject(const StGrownObject&) = delete;
  StGrownObject& operator=(const StGrownObject&) = delete;

 private:
  // Must stay the first member: the two copies below are initialized from it.
  ControlRecord& fSettings;
  const Rect fBounds;
  const PStr<255> fFormat;
};

}  // namespace

bool DetailPrinter::Print() {
  // Rows of a subform come back here through PrintAllRows, and their subforms are numbered by
  // places in another form. Without the exchange they would mix with those of the form around.
  const std::map<int, Continuation> outer = std::exchange(fContinued, {});
  const auto isOpen = [](const auto& subform) { return subform.second.isOpen; };
  bool fits = true;
  // A further pass prints the whole band again with the next rows in its subforms, and runs the
  // load and print events once more. One pass that is too high for a page makes the answer false.
  do {
    fits &= PrintOnce();
  } while (std::ranges::any_of(fContinued, isOpen) && !fPages.IsStopped());
  fContinued = outer;
  return fits;
}

bool DetailPrinter::PrintOnce() {
  VPrintingFormContext& form = *fPages.forms.back().form;
  form.ResetObjects();
  const StRecordLooks looks(form);
  const int32_t height = MeasureDetail(form);
  // On a page that has nothing below its heads a break would gain no room, so the record is
  // printed there whatever its height.
  if (height > fPages.Room() && fPages.Position() > fPages.forms.back().headerHeight)
    fPages.BreakPage();
  const bool fits = height <= fPages.LargestRoom();
  PrintMeasured(form, Pages::kMayBreak);
  return fits;
}

// Turns the page if the beginning of the list or the neighbours lack room: with 40 and 60 needed
// and 50 left, it turns. The neighbours are drawn first, then the list from the same position.
template <class PrintList>
void DetailPrinter::PrintWithOthersBeside(VFormObject& list, int32_t leastHeight, Pages pages,
                                          PrintList print) {
  const PrintedForm& on = fPages.forms.back();
  const int32_t beside = HeightBeside(*on.form, list);
  // Starting as turned makes TurnPage refuse, which keeps rows inside a fixed frame on their page.
  bool isTurned = pages == Pages::kStays;
  if (std::max(leastHeight, beside) > fPages.Room()) TurnPage(isTurned);
  const Rect& place = list.GetStoredRect();
  fPages.DrawBand(on, {place.top, place.bottom}, IsFixed);
  const auto page = GetPrintProgress().page;
  const int32_t end = fPages.Position() + beside;
  print();
  // What follows must clear the taller of list and neighbours. If the list has gone on to another
  // page, the end noted before means nothing there.
  if (GetPrintProgress().page == page) fPages.MoveTo(std::max<int32_t>(fPages.Position(), end));
}

// Works through the band from the top: the strip above a growing object, the object, then the
// strip below it. MeasureDetail adds up heights in the same order, so the two have to be changed
// together.
void DetailPrinter::PrintMeasured(VPrintingFormContext& form, Pages pages) {
  if (fPages.IsStopped() || !fPages.RunEvent(form, kEventPrintRow, form.markers.Detail())) return;
  // Rows of subforms have more than one form on the stack and don't report themselves.
  if (fPages.forms.size() == 1) fPages.drawsRecord();
  const PrintBand detail = form.markers.Detail();
  int16_t printed = detail.top;
  for (const Growing& next : ListGrowing(form)) {
    PrintFixed({printed, next.top}, pages);
    if (fPages.IsStopped() || !next.object) break;
    if (const SubformRecord* subform = AsSubformRecord(&next.object->GetRecord())) {
      PrintWithOthersBeside(*next.object.get(), HeightOfRows(*subform, 1), pages, [&] {
        fPages.PrintListBesideRecord([&] {
          PrintSubform(*subform, nullptr,
                       [this](VPrintingFormContext& rows) { PrintAllRows(rows); });
        });
      });
    } else if (auto* list = dynamic_cast<VFormGrid*>(next.object.get())) {
      const auto [count, height, headerHeight] = list->GetPaperRows();
      PrintWithOthersBeside(*list, headerHeight + height, pages, [&] { PrintListBox(*list); });
    } else if (auto* area = dynamic_cast<VFormObject_Plugin*>(next.object.get())) {
      PrintArea(*area);
    } else {
      // The cast holds because IsGrowing accepts nothing besides subforms, list boxes, plug-in
      // areas and values, and the first three are handled above.
      PrintGrowing(static_cast<VFormObject_Value&>(*next.object.get()));
    }
    // Growing objects may stand side by side. After one that ends at 120, another that ends at 110
    // must not bring the strip back up. A strip of negative height prints nothing.
    printed = std::max(printed, next.bottom);
  }
  PrintFixed({printed, detail.bottom}, pages);
}

// In a band from 0 to 200, a text at 50 to 70 that needs 90 gives 50 + 90 + 130 = 270. Where
// neighbours reach further down than the content, they count instead.
int32_t DetailPrinter::MeasureDetail(VPrintingFormContext& form) {
  if (!fPages.RunEvent(form, kEventLoad, form.markers.Detail())) return 0;
  const PrintBand detail = form.markers.Detail();
  BeginPrintingAreas(form, detail);
  int32_t height = 0;
  int16_t measured = detail.top;
  for (const Growing& next : ListGrowing(form)) {
    height += std::max(0, next.top - measured);
    // List boxes begin here and break pages themselves.
    if (auto* value = dynamic_cast<VFormObject_Value*>(next.object.get()))
      height += std::max(MeasureContent(*value).height, HeightBeside(form, *value));
    else if (auto* area = dynamic_cast<VFormObject_Plugin*>(next.object.get()))
      height += std::max(area->HeightToPrint(), HeightBeside(form, *area));
    else if (const SubformRecord* subform = AsSubformRecord(&next.object->GetRecord()))
      height += std::max(HeightOfRows(*subform, INT32_MAX), HeightBeside(form, *next.object.get()));
    measured = std::max(measured, next.bottom);
  }
  return height + std::max(0, detail.bottom - measured);
}

// Keeps guards instead of bare pointers, so that PrintMeasured can tell when an object has gone
// before its turn. The stable sort leaves objects with the same top in the order of the form.
std::vector<DetailPrinter::Growing> DetailPrinter::ListGrowing(VPrintingFormContext& form) const {
  const PrintBand detail = form.markers.Detail();
  std::vector<Growing> list;
  for (FormObjectRecord& record : form.CurrentChain()) {
    VFormObject* object = ObjectOf(&record);
    const Rect& place = record.bounds;
    if (object && IsInBand(record, detail) && IsGrowing(*object))
      list.push_back({place.top, place.bottom, ObjectGuard(object)});
  }
  std::ranges::stable_sort(list, {}, &Growing::top);
  return list;
}

bool DetailPrinter::TurnPage(bool& isTurned) {
  if (isTurned || fPages.Position() <= fPages.forms.back().headerHeight) return false;
  fPages.BreakPage();
  return isTurned = true;
}

// Prints a strip in parts that don't cut objects. Take a strip from 0 to 300 with room for 120 and
// an object at 100 to 150: the first part ends at 100, the next has height 0 there, so the page
// turns and the object starts on the new one.
void DetailPrinter::PrintFixed(PrintBand band, Pages pages) {
  bool isTurned = false;
  while (band.Height() > 0 && !fPages.IsStopped()) {
    const PrintedForm& on = fPages.forms.back();
    int room = std::max<int>(fPages.Room(), 0);
    // Empty space at the end of a strip uses up the page but doesn't start another.
    if (band.Height() > room && !HasObjects(*on.form, band))  // the page may end here
      return fPages.MoveTo(fPages.Position() + room);
    PrintBand part = band;
    if (band.Height() > room) part.bottom = EndOfPart(*on.form, band, room, fPages.LargestRoom());
    if (part.Height() == 0 && pages == Pages::kMayBreak && TurnPage(isTurned)) continue;
    if (part.Height() == 0) {  // no page has room for what comes first
      // When the room is used up, even what is held back down to the limit of the page is taken.
      // If that is gone, too, a frame gives up, while a page that may break goes on to the next.
      if (room == 0) room = fPages.Limit() - fPages.Position();
      if (room == 0 && pages == Pages::kStays) return;
      if (room == 0) {
        fPages.NextPage();
        continue;
      }
      part.bottom = static_cast<int16_t>(band.top + std::min<int>(band.Height(), room));
    }
    PrintPart(part, pages);
    fPages.MoveTo(fPages.Position() + part.Height());
    band.top = part.bottom;
    // Reset after something was printed, so at most one page is turned in vain for the same
    // object.
    isTurned = false;
  }
  PrintIdleStep();
}

// In the order of the form: what comes behind a subform may show what its rows have worked out.
void DetailPrinter::PrintPart(PrintBand band, Pages pages) {
  // Handles subforms with fixed frames. They are printed between two runs of DrawBand, the first
  // with the objects before them in the form, the next with those behind.
  const int16_t top = fPages.Position();
  int drawn = 0, number = 0;  // of the form's objects
  const auto drawUpTo = [&](int last) {
    const PrintedForm& on = fPages.forms.back();
    fPages.DrawBand(on, band, [&](VFormObject& object) {
      const int place = on.form->CurrentChain().IndexOf(&object.GetRecord());
      return place >= drawn && place < last && IsFixed(object);
    });
    drawn = last;
  };
  for (FormObjectRecord& record : fPages.forms.back().form->CurrentChain()) {
    ++number;
    const SubformRecord* subform = AsSubformRecord(&record);
    const Rect& place = record.bounds;
    if (!subform || record.isHidden || subform->options & kExpands) continue;
    // A subform belongs to the part that holds its top, so it isn't started twice when the strip
    // is split.
    if (place.top < band.top || place.top >= band.bottom) continue;
    drawUpTo(number);
    // For a part that starts at 100 in the form and at 250 on the page, a subform at 130 begins at
    // 280.
    fPages.MoveTo(top + place.top - band.top);
    const int room = fPages.Room() > 0 ? fPages.Room() : fPages.Limit() - fPages.Position();
    const auto bottom =
        static_cast<int16_t>(fPages.Position() + std::min<int>(place.bottom - place.top, room));
    const bool continues = pages == Pages::kMayBreak && subform->options & kContinues;
    // Worked on as a copy and stored afterwards: PrintFittingRows swaps fContinued out and assigns
    // it back, which a reference into the map might not survive.
    Continuation from = continues ? fContinued[number] : Continuation();
    fPages.PrintListBesideRecord([&] {
      PrintSubform(*subform, &bottom,
                   [&](VPrintingFormContext& rows) { PrintFittingRows(rows, from); });
    });
    if (continues) fContinued[number] = from;
    // Later objects and subforms are placed from the top of the part, too. PrintFixed moves below
    // it at the end.
    fPages.MoveTo(top);
  }
  drawUpTo(INT32_MAX);
}

// Refusing tables that are already on the stack also ends the nesting of forms that list each
// other.
TableDefinition DetailPrinter::TableOfRows(const SubformRecord& subform) const {
  const TableDefinition table = GetSubformTable(subform, fPages.forms.back().form->GetTable());
  const auto isOfTable = [table](const PrintedForm& on) { return on.form->GetTable() == table; };
  return std::ranges::any_of(fPages.forms, isOfTable) ? TableDefinition() : table;
}

TableSet DetailPrinter::ListTablesInRows() const {
  TableSet tables;
  for (FormObjectRecord& record : fPages.forms.back().form->CurrentChain()) {
    const SubformRecord* list = AsSubformRecord(&record);
    if (const TableDefinition table = list ? TableOfRows(*list) : TableDefinition())
      tables.Add(static_cast<int16_t>(table->number));
  }
  return tables;
}

// Works from the markers, without loading rows. A head of 20, 30 rows of 14 and an end of 16 make
// 456; with `most` at 1 it is 50, the least a list needs to begin. The product is 64 bits wide and
// the result is capped at 32767.
int32_t DetailPrinter::HeightOfRows(const SubformRecord& subform, int32_t most) const {
  const TableDefinition table = TableOfRows(subform);
  const int16_t form = table ? FormReferenceIndex(GetSubformForm(subform, table)) : int16_t{0};
  if (form == 0) return 0;
  const PrintMarkers markers(table.Form(form));
  const int64_t rows = std::min(VDBTableContext::Make(table)->GetRecordsInSelection(), most);
  const int64_t height = markers.PageHeader().Height() + rows * markers.Detail().Height() +
                         markers.BreakArea(1).Height();
  return static_cast<int32_t>(std::min<int64_t>(height, INT16_MAX));
}

// Prints the head, the rows and the end of the list as a form of its own on the stack. The returns
// before the push leave the stack as it was.
template <class PrintRows>
void DetailPrinter::PrintSubform(const SubformRecord& subform, const int16_t* bottom,
                                 PrintRows print) {
  const PrintedForm outer = fPages.forms.back();
  const TableDefinition table = TableOfRows(subform);
  if (!table) return;
  const FormReference form = GetSubformForm(subform, table);
  if (FormReferenceIndex(form) == 0) return;
  VPrintingFormContext rows(table);
  if (!rows.LoadForm(form)) {
    if (!rows.IsFormLoaded()) StopPrinting();
    return;
  }
  // Kept free below the rows for the end of the list. With a limit of 800, a frame down to 500 and
  // an end of 20, the reserve is 320, so rows stop at 480.
  const int16_t lowest = rows.markers.BreakArea(1).Height();
  fPages.forms.push_back(
      {.form = &rows,
       .left = ClampToWord(outer.left + subform.bounds.left),
       .right = ClampToWord(outer.left + subform.bounds.right),
       .headerHeight = ClampToWord(outer.headerHeight + rows.markers.PageHeader().Height()),
       .reserve =
           ClampToWord(bottom ? fPages.Limit() - *bottom + lowest : outer.reserve + lowest)});
  fPages.PrintArea(fPages.forms.back(), kEventHeader,
                   [](const PrintMarkers& m) { return m.PageHeader(); });
  {
    VDBTableContext& records = *rows.GetTableContext();
    // Has to come after the push, because the tables are those listed by the form on top of the
    // stack.
    const RowsOfOpenRecord others(ListTablesInRows());  // the form around may list them, too
    const StPrintedTable printed(records.OwnerTable());
    const int32_t before = records.GetPosition();
    {
      std::optional<WalkedSelection> selection;
      if (!records.AreSubrecords() && MayUseRelatedRecords(rows))
        selection.emplace(*StateOfTable(records.OwnerTable()));
      // Lets the record be loaded again after others have been current. The number is compared
      // first, since after a deletion the position belongs to a different record.
      if (selection)
        fPages.forms.back().returnsTo = [&](int32_t record) {
          KeepPrintedSelection(*selection);
          records.UnloadRecord(false);
          const int32_t row = selection->Position();  // of the one before where it has been deleted
          if (GetSelectedRecordNumber(row, records.OwnerTable()) == record)
            LoadRow(records, row, {.manyToOne = true});
        };
      fPages.forms.back().rows = selection ? &*selection : nullptr;
      print(rows);
      // Both entries refer to `selection`, which ends with this block, so they are emptied first.
      fPages.forms.back().returnsTo = {};
      fPages.forms.back().rows = nullptr;
    }
    records.UnloadRecord(false);
    // Puts the table back to the record it stood on, after the walked selection has gone.
    records.GoToPosition(before);
  }
  if (bottom) FillFrame(rows);
  fPages.PrintArea(fPages.forms.back(), kEventPrintBreak,
                   [](const PrintMarkers& m) { return m.BreakArea(1); });
  // The entry points to `rows`, a local, and must not outlast it.
  fPages.forms.pop_back();
}

bool DetailPrinter::LoadRowWithItsLists(VPrintingFormContext& rows, int32_t row) {
  VDBTableContext& records = *rows.GetTableContext();
  if (WalkedSelection* selected = fPages.forms.back().rows) std::ignore = selected->Take(row);
  if (!LoadRow(records, row, {.manyToOne = MayUseRelatedRecords(rows)})) return false;
  if (records.AreSubrecords()) return true;  // nothing names subrecords
  const TableSet lists = ListTablesInRows();
  LoadContext context;
  // Marking the other tables as visited leaves just the listed ones to be selected. With 5 tables
  // of which the form lists 3, the marks are on 1, 2, 4 and 5.
  for (int16_t table = 1; table <= CountTables(); ++table)
    if (!lists.Has(table)) context.visited.Add(table);
  LoadOneToMany(records.OwnerTable(), context);
  if (context.hasFailed) StopPrinting();
  return !context.hasFailed;
}

// Methods run for a row may delete records. If row 4 has gone, the position is 3 and the answer 4,
// where the following record now stands; a plain count would skip it.
int32_t DetailPrinter::RowBehind(int32_t row) const {
  WalkedSelection* const selected = fPages.forms.back().rows;
  if (!selected) return row + 1;
  KeepPrintedSelection(*selected);
  return selected->Position() + 1;
}

void DetailPrinter::PrintAllRows(VPrintingFormContext& rows) {
  VDBTableContext& records = *rows.GetTableContext();
  // The number of records is asked for again at each step, since it may shrink while rows are
  // printed.
  for (int32_t row = 0; row < records.GetRecordsInSelection() && !fPages.IsStopped();
       row = RowBehind(row))
    if (LoadRowWithItsLists(rows, row)) Print();
}

// Prints rows while they fit whole, and notes in `from` where the next pass goes on. A row that
// doesn't fit at the start of a continued frame is printed cut, so a pass can't end without
// getting further.
void DetailPrinter::PrintFittingRows(VPrintingFormContext& rows, Continuation& from) {
  VDBTableContext& records = *rows.GetTableContext();
  const int32_t first = from.row;
  const bool isContinued = std::exchange(from.isOpen, false);
  WalkedSelection* const selected = fPages.forms.back().rows;
  // The walked selection is new for each pass, so the rows that were printed earlier must be taken
  // again before going on.
  for (int32_t row = 0; selected && row < first; ++row)
    std::ignore = selected->Take(row);  // on the pages before
  for (; from.row < records.GetRecordsInSelection() && !fPages.IsStopped();
       from.row = RowBehind(from.row)) {
    if (!LoadRowWithItsLists(rows, from.row)) continue;
    rows.ResetObjects();
    const StRecordLooks looks(rows);
    if (MeasureDetail(rows) <= fPages.Room()) {
      const auto outer = std::exchange(fContinued, {});
      PrintMeasured(rows, Pages::kStays);
      fContinued = outer;
    } else if (!isContinued || from.row > first) {
      // The row has been taken but not printed, so it is given back and comes first next time:
      // without a walked selection, 7 leads to RowBehind(6), which is 7 again. Its load event has
      // run already and runs again then.
      if (selected) selected->PutBack();
      from.row = RowBehind(from.row - 1);
      from.isOpen = from.row < records.GetRecordsInSelection();
      return;
    } else {  // no frame has room for its whole texts
      PrintWithoutGrowing(rows);
    }
  }
}

// As high as in the form, as far as the frame has room.
void DetailPrinter::PrintWithoutGrowing(VPrintingFormContext& rows) {
  PrintBand detail = rows.markers.Detail();
  if (fPages.IsStopped() || !fPages.RunEvent(rows, kEventPrintRow, detail)) return;
  // A band of 60 with 40 left is drawn and counted as 40, which ends exactly at the bottom of the
  // room.
  detail.bottom = ClampToWord(detail.top + std::clamp<int>(fPages.Room(), 0, detail.Height()));
  fPages.DrawBand(fPages.forms.back(), detail,
                  [](VFormObject& object) { return object.GetKind() != kSubformObject; });
  fPages.MoveTo(fPages.Position() + detail.Height());
}

// What each row has of its own stands below the last record, too.
void DetailPrinter::FillFrame(const VPrintingFormContext& rows) {
  // Repeats the band without values down to the end of the frame, the last time cut: 50 left and a
  // band of 20 give 20, 20 and 10.
  const PrintBand detail = rows.markers.Detail();
  while (detail.Height() > 0 && fPages.Room() > 0 && !fPages.IsStopped()) {
    const int16_t height = std::min(detail.Height(), fPages.Room());
    fPages.DrawBand(fPages.forms.back(), {detail.top, static_cast<int16_t>(detail.top + height)},
                    ShowsNoValue);
    fPages.MoveTo(fPages.Position() + height);
  }
  // Matters when the band has no height and the loop didn't run: the end of the list still goes to
  // the bottom of the frame.
  fPages.MoveTo(fPages.Position() + std::max<int>(fPages.Room(), 0));
}

// As many rows as a page has room for, each time below the headers.
void DetailPrinter::PrintListBox(VFormGrid& list) {
  const auto [count, height, headerHeight] = list.GetPaperRows();
  bool isTurned = false;
  for (int32_t done = 0; done < count && !fPages.IsStopped();) {
    // With 200 left, a header of 20 and rows of 16, 11 rows fit.
    const int32_t fitting = (fPages.Room() - headerHeight) / height;
    if (fitting < 1 && TurnPage(isTurned)) continue;
    isTurned = false;
    // At least one row is printed even without room, or the loop would not end. The loop condition
    // keeps the upper bound at 1 or more.
    const int32_t part = std::clamp(fitting, 1, count - done);
    {
      // Has to live until the band is drawn; the rectangle is read after it, so that it is the one
      // for this part.
      const VFormGrid::StPaperPart shown(list, done + 1, part);
      const Rect grown = list.GetStoredRect();
      fPages.DrawBand(fPages.forms.back(), {grown.top, grown.bottom},
                      [&list](VFormObject& other) { return &other == &list; });
    }
    fPages.MoveTo(fPages.Position() + headerHeight + part * height);
    done += part;
    PrintIdleStep();
  }
}

void DetailPrinter::PrintGrowing(VFormObject_Value& object) {
  GrownContent content = MeasureContent(object);
  const int16_t top = object.GetStoredRect().top;
  PrintInParts(object, content, [&](int32_t from, int32_t height) {
    // Made anew for each part, because between parts PrintInParts draws the fixed objects, and
    // this one would count as fixed while multiLine is set. The band slides down the tall frame:
    // with the top at 100, a part from 48 with height 96 covers 148 to 244.
    const StGrownObject grown(object, top + content.height, content.isPicture);
    fPages.DrawBand(fPages.forms.back(),
                    {ClampToWord(top + from), ClampToWord(top + from + height)},
                    [&object](VFormObject& other) { return &other == &object; });
  });
}

// It draws what comes next into its frame.
void DetailPrinter::PrintArea(VFormObject_Plugin& area) {
  GrownContent content{area.HeightToPrint(), kPictureStep, false, true};
  const ObjectGuard guard(&area);
  Rect& frame = area.Settings().bounds;
  const Rect before = frame;
  PrintInParts(area, content, [&](int32_t from, int32_t height) {
    // The object may have gone while a part was drawn. The guard is asked before its settings are
    // touched, and again after drawing.
    if (!guard) return;
    frame.bottom = ClampToWord(frame.top + height);
    fPages.DrawBand(fPages.forms.back(), {frame.top, frame.bottom},
                    [&area](VFormObject& other) { return &other == &area; });
    if (!guard) return;
    frame = before;
    // The area tells what is left, so the total grows as it goes: 300 printed and 120 to come make
    // 420. When nothing is left, the total equals what is done and the loop ends.
    content.height = from + height + area.HeightToPrint();
  });
}

void DetailPrinter::PrintInParts(VFormObject& object, GrownContent& content,
                                 const std::function<void(int32_t from, int32_t height)>& print) {
  constexpr int kMargin = 4;
  const Rect place = object.GetStoredRect();
  // From the second line on, lines and frames are drawn from one step further down, so the top
  // edge of a frame isn't repeated. With a step of 12 and the top at 100, that is the strip from
  // 112 to 124. Objects too low for this repeat their first strip.
  const bool repeats = place.bottom - place.top >= content.step + kMargin;
  const int32_t beside = HeightBeside(*fPages.forms.back().form, object);
  // Asked again each time, because `print` may change the height of the content.
  const auto height = [&] { return std::max(content.height, beside); };
  int32_t done = 0;
  bool isTurned = false;
  while (done < height() && !fPages.IsStopped()) {
    // Whole lines; one of them even where there is no room.
    const int32_t room = std::max<int32_t>(fPages.Room(), 0);
    int32_t part = std::min(height() - done, room);
    // With 100 left and lines of 12, the part is 96, so no line is cut. The last part is not
    // rounded.
    if (part < height() - done && !content.isCutAnywhere) part -= part % content.step;
    if (part == 0 && TurnPage(isTurned)) continue;
    isTurned = false;
    part = std::max<int32_t>(part, std::min<int32_t>(content.step, height() - done));

    const PrintedForm& on = fPages.forms.back();
    const int16_t top = fPages.Position();
    // The share of the neighbours that is still to come. If they reach 60 down and the part is 96,
    // 60 are drawn once and the strips cover the remaining 36; on the next page the share is 0.
    const int32_t once = std::clamp(beside - done, 0, part);
    const int32_t from = place.top + done;
    fPages.DrawBand(on, {ClampToWord(from), ClampToWord(from + once)}, IsFixed);
    for (int32_t line = once; line < part; line += content.step) {
      const int again = place.top + (repeats && done + line > 0 ? content.step : 0);
      const int lineHeight = std::min<int32_t>(content.step, part - line);
      fPages.MoveTo(top + line);
      fPages.DrawBand(on, {ClampToWord(again), ClampToWord(again + lineHeight)}, IsLineOrFrame);
    }
    // The strips have moved the position down, and the content starts beside the first of them.
    fPages.MoveTo(top);
    print(done, part);
    fPages.MoveTo(top + part);
    done += part;
    PrintIdleStep();
    // After the last part the page stays, so that the strip below can follow directly.
    if (done < height()) fPages.BreakPage();
  }
}

}  // namespace zv
