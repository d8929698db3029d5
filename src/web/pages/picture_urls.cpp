#include "web/pages/picture_urls.h"

#include <algorithm>
#include <cstdlib>

#include "data/records/current_record.h"
#include "data/structure/tables.h"
#include "lang/interp/values/field_value.h"
#include "platform/dialogs/still_image.h"
#include "web/forms/input_names.h"
#include "web/pages/web_login.h"
#include "web/server/web_process.h"
#include "xml/http/http_text.h"

namespace zv {
namespace {

constexpr std::string_view kPrefix = "/ZvImgField/";

struct PicturePlace {
  int16_t table = 0, field = 0;
  int32_t record = 0;
};

std::optional<PicturePlace> ReadPlace(std::string_view path) {
  size_t position = std::min(kPrefix.size(), path.size());
  int32_t numbers[3];
  for (int32_t& number : numbers) {
    const std::optional<int32_t> read = ParseDecimalRun(path, position);
    const char end = &number == &numbers[2] ? '-' : '.';
    if (!read || position >= path.size() || path[position++] != end) return {};
    number = *read;
  }
  if (numbers[0] < 1 || numbers[0] > CountTables()) return {};
  const auto table = static_cast<int16_t>(numbers[0]);
  const TableDefinition definition = GetTable(table);
  if (numbers[1] < 1 || numbers[1] > definition.FieldCount()) return {};
  const auto field = static_cast<int16_t>(numbers[1]);
  if (definition.Field(field).type != kPictureField) return {};
  return PicturePlace{table, field, numbers[2]};
}

// Empty: it can't be shown.
std::string JpegOf(Handle picture) {
  const OwnedHandle output(NewHandle(0));
  ComponentInstance exporter = OpenDefaultComponent(kGraphicsExporter, "JPEG"_4);
  if (!exporter || !output) return {};
  uint32_t size = 0;
  const bool isExported =
      GraphicsExportSetInputPicture(exporter, reinterpret_cast<PicHandle>(picture)) == 0 &&
      GraphicsExportSetOutputHandle(exporter, output.get()) == 0 &&
      GraphicsExportDoExport(exporter, &size) == 0;
  CloseComponent(exporter);
  return isExported ? std::string(*output, static_cast<size_t>(GetHandleSize(output.get())))
                    : std::string();
}

}  // namespace

std::string WebImageTagForFieldPlain(const ZvFieldReference& field) {
  const TableState* state = StateOfTable(field.table);
  if (!state || !state->isLoaded || state->record < 0) return {};
  return "<IMG SRC=\"" + std::string(kPrefix) + std::to_string(field.table) + '.' +
         std::to_string(field.field) + '.' + std::to_string(state->record) + '-' +
         std::to_string(NewWebImageId()) + "\" alt=\"Image Field\">";
}

int32_t WebSendPictureField(std::string_view path) {
  const std::optional<PicturePlace> place = ReadPlace(path);
  if (!place || !gWebProcess->mayUseLanguage) return kErrNotFound;
  if (!WebAuthenticate() || !MayAccessRecords(place->table, RecordAccess::kLoad)) {
    gWebProcess->needsAuthentication = true;
    return 0;
  }
  const std::unique_ptr<RecordBuffer> record = LoadRecordCopy(place->record, place->table);
  OwnedValue value;
  if (!record ||
      GetFieldValueAsValue(GetTable(place->table), record.get(), place->field, value) != 0 ||
      value.type != kZvPicture || !value.bytes.data)
    return kErrNotFound;
  const std::string picture = JpegOf(value.bytes.data);
  if (picture.empty()) return kErrNotFound;
  return SendPage({.contentType = "image/jpeg", .body = picture});
}

}  // namespace zv
