#include "chart/editor/files/record_pages.h"

#include <algorithm>

#include "chart/document/storage/page_picture.h"
#include "chart/document/text/reference_values.h"
#include "data/records/table_state.h"
#include "data/structure/tables.h"
#include "lang/interp/values/field_value.h"
#include "platform/draw/draw_picture.h"

namespace zv {
namespace {

// Behind each picture in a record: how its field shows it.
constexpr size_t kTrailer = 6;

std::string StoredPicture(int16_t table, int16_t field) {
  OwnedValue value;
  const TableDefinition definition = GetTable(table);
  if (!definition) return {};
  ReadFieldReference(MakeFieldReference(definition, field), value);
  const bool hasBytes = value.type == kZvPicture || value.type == kZvBlob;
  const Handle data = hasBytes && value.bytes.size > 0 ? value.bytes.data : nullptr;
  return data ? std::string(*data, static_cast<size_t>(value.bytes.size)) : std::string();
}

bool IsRecordWritable(int16_t table) {
  const TableState* state = StateOfTable(table);
  return state && state->buffer && !state->lockedByOther && !state->withoutLock;
}

StoredPage PageOfPicture(std::string_view data) {
  StoredPage page;
  const auto fresh = ChartDocument::Make();
  page.contents.size = fresh->GetSize();
  page.settings = fresh->settings;
  const std::string_view alone = StripPicture(data);
  OwnedHandle picture(NewHandleOf(alone.data(), alone.size()));
  Rect frame{};
  if (picture) QDGetPictureBounds(reinterpret_cast<PicHandle>(picture.get()), &frame);
  if (frame.right <= frame.left || frame.bottom <= frame.top) return page;
  const DocRect& extent = page.contents.size.extent;
  const DocRect bounds{extent.top, extent.left,
                       AddUnits(extent.top, -int64_t{UnitsOfPixels(frame.bottom - frame.top)}),
                       AddUnits(extent.left, UnitsOfPixels(frame.right - frame.left))};
  ChartObject object = MakePicture(bounds, std::move(picture));
  object.id = page.lastId = 1;
  page.contents.objects.push_back(std::make_shared<const ChartObject>(std::move(object)));
  return page;
}

}  // namespace

int16_t FindPageField(int16_t table, PView area) {
  const TableDefinition definition = table > 0 ? GetTable(table) : TableDefinition();
  const std::string wanted = std::string(area) + "_";
  for (int16_t field = 1; definition && field <= definition.FieldCount(); ++field) {
    const FieldRecord& record = definition.Field(field);
    if (PStr<31>(record.name).View() != wanted) continue;
    return record.type == kPictureField || record.type == kBlobField ? field : int16_t{0};
  }
  return 0;
}

void LoadPageOfRecord(ChartDocument& document, int16_t table, int16_t field) {
  std::string data = StoredPicture(table, field);
  data.resize(data.size() - std::min(data.size(), kTrailer));
  PictureContents read = ReadPicture(data);
  const bool isPage = !read.error && (read.isWholePage || read.hasObjects);
  StoredPage page = isPage ? std::move(read.page) : PageOfPicture(data);
  document.Replace(std::move(page.contents), std::move(page.settings), page.lastId);
  document.SetEditable(!read.error && IsRecordWritable(table));
  RefreshReferences(document);
}

bool StorePageInRecord(ChartDocument& document, int16_t table, int16_t field) {
  const TableDefinition definition = GetTable(table);
  if (!definition || !IsRecordWritable(table)) return false;
  const std::string before = StoredPicture(table, field);
  OwnedHandle picture = MakePagePicture(document);
  if (!picture) return false;
  const Size size = GetHandleSize(picture.get());
  SetHandleSize(picture.get(), size + static_cast<Size>(kTrailer));
  if (GetHandleSize(picture.get()) == size) return false;
  std::fill_n(*picture + size, kTrailer, 0);
  if (before.size() > kTrailer + 10)
    std::ranges::copy(before.substr(before.size() - kTrailer), *picture + size);
  const uint8_t type = definition.Field(field).type == kBlobField ? kZvBlob : kZvPicture;
  TypedValue value{};
  value.type = type;
  value.bytes = {GetHandleSize(picture.get()), picture.get()};
  const RecordField place = ResolveFieldReference(MakeFieldReference(definition, field));
  if (!place || !StoreValueInField(place.definition, place.buffer, field, value)) return false;
  document.MarkSaved();
  return true;
}

}  // namespace zv
