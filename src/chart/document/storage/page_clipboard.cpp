/*
 * Puts the selected objects of a page on the clipboard and inserts what the clipboard holds into a
 * page. Copying writes a picture with the objects stored behind it and a mark of the database
 * structure; a single selected text also gets its plain text, styles and values. Pasting tries a
 * selected picture series, then a picture, a table and plain text, until one of them yields
 * something. If the mark differs, links to fields are dropped before values are refreshed.
 * Flavours are added to the current scrap, so a copy has to clear it first.
 */
#include "chart/document/storage/page_clipboard.h"

#include <functional>
#include <utility>

#include "chart/document/chart_change.h"
#include "chart/document/storage/page_picture.h"
#include "chart/document/text/page_text.h"
#include "chart/document/text/reference_values.h"
#include "chart/document/text/tab_table.h"
#include "chart/document/text/table_chart.h"
#include "data/structure/tables.h"
#include "platform/ui/ui_scrap.h"

namespace zv {
namespace {

constexpr OSType kTextWithValues = "ZvTx"_4, kStructure = "ZvSt"_4;

// A missing scrap, a missing flavour and an empty one all give 0.
int32_t SizeOnClipboard(OSType type) {
  ScrapRef scrap;
  int32_t size = 0;
  const bool isThere = GetCurrentScrap(&scrap) == 0 && GetScrapFlavorSize(scrap, type, &size) == 0;
  return isThere ? size : 0;
}

std::string FromClipboard(OSType type) {
  int32_t size = SizeOnClipboard(type);
  ScrapRef scrap;
  if (size <= 0 || GetCurrentScrap(&scrap) != 0) return {};
  std::string data(static_cast<size_t>(size), 0);
  return GetScrapFlavorData(scrap, type, &size, data.data()) == 0 ? data : std::string();
}

// Fields are known by their numbers, which mean other ones in another database: the names of all.
std::string MarkOfStructure() {
  // A table A with fields B and C adds A, CR, B, CR, C, LF. Renaming or reordering tables or
  // fields thus changes the text that is hashed; the mark is that hash in decimal digits.
  std::string names;
  for (int16_t number = 1; number <= CountTables(); ++number) {
    const TableDefinition table = GetTable(number);
    names += GetTableName(number).View();
    for (int16_t field = 1; field <= table.FieldCount(); ++field)
      names += '\r' + std::string(PView(table.Field(field).name));
    names += '\n';
  }
  return std::to_string(std::hash<std::string>()(names));
}

void AddMarkOfStructure() {
  ScrapRef scrap;
  const std::string mark = MarkOfStructure();
  if (GetCurrentScrap(&scrap) == 0)
    PutScrapFlavor(scrap, kStructure, 0, static_cast<int32_t>(mark.size()), mark.data());
}

// Without a mark the answer is false, so data from programs that leave none counts as our own.
bool IsFromOtherDatabase() {
  const std::string mark = FromClipboard(kStructure);
  return !mark.empty() && mark != MarkOfStructure();
}

// It stays as it looks.
bool ForgetFields(ChartObject& object) {
  if (auto* text = object.As<ChartObject::Text>())
    return std::erase_if(text->references, [](const ChartReference& reference) {
             return reference.table > 0 || reference.field != 0;
           }) > 0;
  if (auto* picture = object.As<ChartObject::Picture>())
    return std::exchange(picture->table, int16_t{0}) > 0;
  const ChartRecord* chart = object.GetChart();
  // EditChart comes after this test, so a chart without a source table isn't touched.
  if (!chart || chart->source.table <= 0) return false;
  object.EditChart()->source = {};
  return true;
}

// Of a table. Empty: there is none, or one that no chart can show.
ChartObjectList ChartFromClipboard(const PageSettings& settings) {
  ChartData data;
  if (ReadTabTable(FromClipboard("TEXT"_4), data) != 0) return {};
  ChartObject chart = MakeChartOfTable(std::move(data), settings);
  // The empty list lets PasteOnPage go on to plain text.
  if (!chart.GetChart()) return {};
  return {std::make_shared<const ChartObject>(std::move(chart))};
}

ChartObjectList TextFromClipboard(const PageSettings& settings) {
  constexpr int32_t kWidth = 216 * kUnitsPerPixel;
  std::string text = FromClipboard("TEXT"_4);
  if (text.empty()) return {};
  // The minimum keeps resize from padding a short text with zero bytes.
  text.resize(std::min(text.size(), static_cast<size_t>(kLongestPageText)));
  const TextStyle style{settings.font, settings.fontSize, static_cast<uint8_t>(settings.fontFace),
                        ColourOfPacked(settings.textColour)};
  ChartObject object = MakeText({0, 0, 0, kWidth}, std::move(text), style);
  // Stored values win over the styl flavour: their text, styles and references belong together and
  // are replaced together. With neither, the style from the settings remains.
  if (auto copied = TextWithValuesOnClipboard(settings.showsValues)) {
    auto& shown = *object.As<ChartObject::Text>();
    shown.text = std::move(copied->text);
    shown.styles = std::move(copied->styles);
    shown.references = std::move(copied->references);
    FitTextHeight(object);
  } else if (auto styles = StylesFromStored(FromClipboard("styl"_4), std::endian::big);
             !styles.empty()) {
    object.As<ChartObject::Text>()->styles = std::move(styles);
    FitTextHeight(object);
  }
  return {std::make_shared<const ChartObject>(std::move(object))};
}

bool PasteIntoSeries(ChartDocument& document) {
  const ChartObjectRef object = document.GetSingleSelection();
  const ChartRecord* chart = object ? object->GetChart() : nullptr;
  if (!chart || chart->Kind() != kPictureChart || chart->selected.code != kSeriesPart) return false;
  const std::string data = FromClipboard("PICT"_4);
  if (data.empty()) return false;
  ChartChange change(document, ChartUndoKind::kChart);
  // The chart above is const, so the edit goes through the record that the change hands out, whose
  // own `selected` finds the picture.
  ChartRecord& edited = *change.Edit(ObjectId(object->id))->EditChart();
  auto* picture = edited.PictureOf(edited.selected);
  if (picture) *picture = std::make_shared<const std::string>(StripPicture(data));
  edited.Layout();
  return picture != nullptr;
}

}  // namespace

bool CopySelection(const ChartDocument& document) {
  const ChartObjectList objects = document.GetSelected();
  // Made before the clipboard is cleared, so short memory leaves the old contents in place. The
  // scrap is asked for after clearing, since an earlier ScrapRef is no longer valid then.
  const OwnedHandle picture = objects.empty() ? nullptr : MakeObjectsPicture(objects);
  ScrapRef scrap;
  if (!picture || ClearCurrentScrap() != 0 || GetCurrentScrap(&scrap) != 0) return false;
  const ChartObjectRef single = document.GetSingleSelection();
  if (const auto* text = single ? single->As<ChartObject::Text>() : nullptr) {
    const std::string styles = StoredStyles(*text);
    PutScrapFlavor(scrap, "TEXT"_4, 0, static_cast<int32_t>(text->text.size()), text->text.data());
    PutScrapFlavor(scrap, "styl"_4, 0, static_cast<int32_t>(styles.size()), styles.data());
    AddValuesToClipboard(*text);
  }
  AddMarkOfStructure();
  return PutScrapFlavor(scrap, "PICT"_4, 0, GetHandleSize(picture.get()), *picture) == 0;
}

// Nothing is deleted unless the copy succeeded.
bool CutSelection(ChartDocument& document) {
  return CopySelection(document) && document.DeleteSelection(ChartUndoKind::kCut);
}

bool CanPasteOnPage() { return SizeOnClipboard("PICT"_4) > 0 || SizeOnClipboard("TEXT"_4) > 0; }

std::string TextOnClipboard() { return FromClipboard("TEXT"_4); }

void AddValuesToClipboard(const ChartObject::Text& text) {
  ScrapRef scrap;
  if (text.references.empty() || GetCurrentScrap(&scrap) != 0) return;
  // WriteObjects takes whole objects, so the text travels inside one made just for it.
  ChartObject object = MakeText({}, {}, {});
  *object.As<ChartObject::Text>() = text;
  ByteWriter bytes;
  WriteObjects({std::make_shared<const ChartObject>(std::move(object))}, bytes);
  PutScrapFlavor(scrap, kTextWithValues, 0, static_cast<int32_t>(bytes.Size()),
                 bytes.View().data());
  AddMarkOfStructure();
}

std::optional<ChartObject::Text> TextWithValuesOnClipboard(bool showsValues) {
  const std::string stored = FromClipboard(kTextWithValues);
  ByteReader bytes(stored);
  ChartObjectList objects;
  // The empty PageByteOrder means big-endian and the newest version, as AddValuesToClipboard
  // writes.
  if (stored.empty() || ReadObjects(bytes, {}, objects) != kPageIsSound || objects.size() != 1)
    return {};
  ChartObject object = *objects[0];
  if (object.Kind() != ChartObjectKind::kText) return {};
  // This has to precede the refresh, which would otherwise take the numbers for fields of this
  // database.
  if (IsFromOtherDatabase()) ForgetFields(object);
  RefreshObject(object, showsValues);
  return std::move(*object.As<ChartObject::Text>());
}

bool PasteOnPage(ChartDocument& document) {
  // A formula could release the document elsewhere; this reference keeps it alive until Insert is
  // done.
  const std::shared_ptr<ChartDocument> open = document.shared_from_this();  // formulas run
  if (PasteIntoSeries(document)) return true;
  // A copied text is there both as PICT and as TEXT. The picture comes first because it brings
  // back the stored object, where plain text would only make a new one.
  ChartObjectList objects = ObjectsOfPicture(FromClipboard("PICT"_4), document.GetSize());
  if (objects.empty()) objects = ChartFromClipboard(document.settings);
  if (objects.empty()) objects = TextFromClipboard(document.settings);
  const bool isForeign = IsFromOtherDatabase();
  for (ChartObjectRef& object : objects) {
    if (isForeign) ChangeObject(object, ForgetFields);
    // The listed objects are const, so a copy is refreshed, and it replaces the old one only if
    // RefreshObject returns true.
    auto copy = std::make_shared<ChartObject>(*object);
    if (RefreshObject(*copy, document.settings.showsValues)) object = std::move(copy);
  }
  return document.Insert(std::move(objects));
}

}  // namespace zv
