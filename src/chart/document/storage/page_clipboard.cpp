#include "chart/document/storage/page_clipboard.h"

#include "chart/document/chart_change.h"
#include "chart/document/storage/page_picture.h"
#include "chart/document/text/page_text.h"
#include "chart/document/text/reference_values.h"
#include "chart/document/text/tab_table.h"
#include "chart/document/text/table_chart.h"
#include "platform/ui/ui_scrap.h"

namespace zv {
namespace {

constexpr OSType kTextWithValues = "ZvTx"_4;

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

// Of a table. Empty: there is none, or one that no chart can show.
ChartObjectList ChartFromClipboard(const PageSettings& settings) {
  ChartData data;
  if (ReadTabTable(FromClipboard("TEXT"_4), data) != 0) return {};
  ChartObject chart = MakeChartOfTable(std::move(data), settings);
  if (!chart.GetChart()) return {};
  return {std::make_shared<const ChartObject>(std::move(chart))};
}

ChartObjectList TextFromClipboard(const PageSettings& settings) {
  constexpr int32_t kWidth = 216 * kUnitsPerPixel;
  std::string text = FromClipboard("TEXT"_4);
  if (text.empty()) return {};
  text.resize(std::min(text.size(), static_cast<size_t>(kLongestPageText)));
  const TextStyle style{settings.font, settings.fontSize, static_cast<uint8_t>(settings.fontFace),
                        ColourOfPacked(settings.textColour)};
  ChartObject object = MakeText({0, 0, 0, kWidth}, std::move(text), style);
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
  ChartRecord& edited = *change.Edit(ObjectId(object->id))->EditChart();
  auto* picture = edited.PictureOf(edited.selected);
  if (picture) *picture = std::make_shared<const std::string>(StripPicture(data));
  edited.Layout();
  return picture != nullptr;
}

}  // namespace

bool CopySelection(const ChartDocument& document) {
  const ChartObjectList objects = document.GetSelected();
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
  return PutScrapFlavor(scrap, "PICT"_4, 0, GetHandleSize(picture.get()), *picture) == 0;
}

bool CutSelection(ChartDocument& document) {
  return CopySelection(document) && document.DeleteSelection(ChartUndoKind::kCut);
}

bool CanPasteOnPage() { return SizeOnClipboard("PICT"_4) > 0 || SizeOnClipboard("TEXT"_4) > 0; }

std::string TextOnClipboard() { return FromClipboard("TEXT"_4); }

void AddValuesToClipboard(const ChartObject::Text& text) {
  ScrapRef scrap;
  if (text.references.empty() || GetCurrentScrap(&scrap) != 0) return;
  ChartObject object = MakeText({}, {}, {});
  *object.As<ChartObject::Text>() = text;
  ByteWriter bytes;
  WriteObjects({std::make_shared<const ChartObject>(std::move(object))}, bytes);
  PutScrapFlavor(scrap, kTextWithValues, 0, static_cast<int32_t>(bytes.Size()),
                 bytes.View().data());
}

std::optional<ChartObject::Text> TextWithValuesOnClipboard(bool showsValues) {
  const std::string stored = FromClipboard(kTextWithValues);
  ByteReader bytes(stored);
  ChartObjectList objects;
  if (stored.empty() || ReadObjects(bytes, {}, objects) != kPageIsSound || objects.size() != 1)
    return {};
  ChartObject object = *objects[0];
  if (object.Kind() != ChartObjectKind::kText) return {};
  RefreshObject(object, showsValues);
  return std::move(*object.As<ChartObject::Text>());
}

bool PasteOnPage(ChartDocument& document) {
  const std::shared_ptr<ChartDocument> open = document.shared_from_this();  // formulas run
  if (PasteIntoSeries(document)) return true;
  ChartObjectList objects = ObjectsOfPicture(FromClipboard("PICT"_4));
  if (objects.empty()) objects = ChartFromClipboard(document.settings);
  if (objects.empty()) objects = TextFromClipboard(document.settings);
  for (ChartObjectRef& object : objects) {
    auto copy = std::make_shared<ChartObject>(*object);
    if (RefreshObject(*copy, document.settings.showsValues)) object = std::move(copy);
  }
  return document.Insert(std::move(objects));
}

}  // namespace zv
