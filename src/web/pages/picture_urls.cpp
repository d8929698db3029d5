/*
 * Finds the picture that a web address names and sends it, and writes the IMG tags whose addresses
 * lead back here. WebSendPictureByURL divides the requests: an address under kPrefix names a
 * record and goes to SendPictureOfField, which checks access itself; the others name a kind and a
 * number. For those PublicPicture comes first and needs no session, then PictureOfSession if there
 * is one. Apart from the menu's file and what a plug-in area hands over ready-made, JpegOf makes
 * what is sent. An empty string means that there is no picture.
 */
#include "web/pages/picture_urls.h"

#include <algorithm>
#include <cstdlib>

#include "data/assets/picture_library.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "data/records/current_record.h"
#include "data/structure/tables.h"
#include "forms/model/runtime/plugin_object.h"
#include "lang/interp/process/variable_ref.h"
#include "lang/interp/run/picture_operators.h"
#include "lang/interp/values/field_value.h"
#include "net/protocol/resource_types.h"
#include "platform/dialogs/still_image.h"
#include "platform/files/resources.h"
#include "web/forms/form_page.h"
#include "web/forms/html_pictures.h"
#include "web/forms/input_names.h"
#include "web/handlers/static_files.h"
#include "web/pages/web_login.h"
#include "web/pages/web_session.h"
#include "web/server/web_process.h"
#include "xml/http/http_text.h"

namespace zv {
namespace {

// WebImageTagForFieldPlain writes this prefix, WebSendPictureByURL compares it without regard to
// case, and ReadPlace starts reading right behind its 12 characters.
constexpr std::string_view kPrefix = "/ZvImgField/", kJpegType = "image/jpeg";

// Table and field have passed IsPictureField wherever one is filled in; the record number is
// unchecked until the record is loaded.
struct PicturePlace {
  int16_t table = 0, field = 0;
  int32_t record = 0;
};

// Takes 32-bit numbers so that the range is checked before they are narrowed: 65537 would
// otherwise turn into table 1.
bool IsPictureField(int32_t table, int32_t field) {
  if (table < 1 || table > CountTables()) return false;
  const TableDefinition definition = GetTable(static_cast<int16_t>(table));
  return field >= 1 && field <= definition.FieldCount() &&
         definition.Field(static_cast<int16_t>(field)).type == kPictureField;
}

// "/ZvImgField/3.2.15-7" gives table 3, field 2 and record 15. Reading stops behind the '-', so
// the 7 isn't looked at.
std::optional<PicturePlace> ReadPlace(std::string_view path) {
  size_t position = std::min(kPrefix.size(), path.size());
  int32_t numbers[3];
  for (int32_t& number : numbers) {
    const std::optional<int32_t> read = ParseDecimalRun(path, position);
    const char end = &number == &numbers[2] ? '-' : '.';
    // The increment steps over the mark, so the next turn starts on a digit. Each number needs its
    // mark: "/ZvImgField/3.2.15" gives nothing, as the '-' is missing.
    if (!read || position >= path.size() || path[position++] != end) return {};
    number = *read;
  }
  if (!IsPictureField(numbers[0], numbers[1])) return {};
  return PicturePlace{static_cast<int16_t>(numbers[0]), static_cast<int16_t>(numbers[1]),
                      numbers[2]};
}

// Empty: it can't be shown.
std::string JpegOf(Handle picture) {
  // A JPEG that the picture already holds is sent as it is; drawing it and compressing it again
  // costs time and quality.
  std::string stored = StoredJpegOf(reinterpret_cast<PicHandle>(picture));
  if (!stored.empty()) return stored;
  const OwnedHandle output(NewHandle(0));
  ComponentInstance exporter = OpenDefaultComponent(kGraphicsExporter, "JPEG"_4);
  if (!exporter || !output) return {};
  uint32_t size = 0;
  // Each step runs only if the one before has returned 0, so a failure leaves isExported false and
  // the half-filled handle is ignored.
  const bool isExported =
      GraphicsExportSetInputPicture(exporter, reinterpret_cast<PicHandle>(picture)) == 0 &&
      GraphicsExportSetOutputHandle(exporter, output.get()) == 0 &&
      GraphicsExportDoExport(exporter, &size) == 0;
  CloseComponent(exporter);
  return isExported ? std::string(*output, static_cast<size_t>(GetHandleSize(output.get())))
                    : std::string();
}

// A picture value ends with a PictureTrailer that is no part of the picture itself. JpegOf gets a
// copy without it, and the value stays unchanged. A handle no longer than the trailer counts as no
// picture.
std::string JpegOfValue(const TypedValue& value) {
  if (value.type != kZvPicture || !value.bytes.data) return {};
  const Size size = GetHandleSize(value.bytes.data) - Size{sizeof(PictureTrailer)};
  const OwnedHandle picture(size > 0 ? NewHandleOf(*value.bytes.data, static_cast<size_t>(size))
                                     : nullptr);
  return picture ? JpegOf(picture.get()) : std::string();
}

// Reads from a record buffer of its own, which is freed on return. It doesn't ask whether the
// visitor may read the table: both callers do so with MayAccessRecords before they come here.
std::string PictureOfRecord(const PicturePlace& place) {
  const std::unique_ptr<RecordBuffer> record = LoadRecordCopy(place.record, place.table);
  OwnedValue value;
  if (!record || GetFieldValueAsValue(GetTable(place.table), record.get(), place.field, value) != 0)
    return {};
  return JpegOfValue(value);
}

// Of the subrecord that the form shows.
std::string PictureOfSubrecord(const VFormContext& form, int32_t field) {
  const TableDefinition subtable = form.GetTable();
  const auto number = static_cast<int16_t>(std::min<int32_t>(field, INT16_MAX));
  // A form of a table with a number above 0 gets nothing here. Its fields have to be named with
  // their table, which leads through the access check in PictureOfField.
  if (subtable->number > 0 || !subtable.HasField(number)) return {};
  OwnedValue value;
  GetFieldValueAsValue(subtable, GetCurrentRecordBuffer(subtable), number, value);
  return JpegOfValue(value);
}

// "ZvField-table-field*record"; without a record that of the form. Subtables are table 0.
std::string PictureOfField(std::string_view name, const VFormContext* form) {
  // Stands for a number that is missing or can't be read. As a table or field it fails
  // IsPictureField; as a record it means the current one.
  constexpr int32_t kNoNumber = -1;
  size_t position = name.find_first_of("-.");
  int32_t numbers[3];
  for (int32_t& number : numbers) {
    // Steps over one separator, whichever it is, and stays within the name. In "ZvField-3-2*15"
    // the numbers are read from places 8, 10 and 12. In "ZvField-3-2" the third turn starts at the
    // end, 11, and finds none. Without a separator all three are missing. The name can't be empty,
    // as the caller has compared its first seven characters.
    position = std::min(position, name.size() - 1) + 1;
    number = ParseDecimalRun(name, position).value_or(kNoNumber);
  }
  const auto [table, field, record] = numbers;
  if (table == 0 && record == kNoNumber && form) return PictureOfSubrecord(*form, field);
  if (!IsPictureField(table, field)) return {};
  const auto tableNumber = static_cast<int16_t>(table), fieldNumber = static_cast<int16_t>(field);
  // Comes before both ways of reading, so that neither a numbered record nor the current one is
  // shown to who may not load records of this table.
  if (!MayAccessRecords(tableNumber, RecordAccess::kLoad)) return {};
  if (record != kNoNumber) return PictureOfRecord({tableNumber, fieldNumber, record});
  const TableDefinition definition = GetTable(tableNumber);
  OwnedValue value;
  GetFieldValueAsValue(definition, GetCurrentRecordBuffer(definition), fieldNumber, value);
  return JpegOfValue(value);
}

// "ZvVar.name", or "ZvVar-name" for one of all processes.
std::string PictureOfVariable(std::string_view name) {
  constexpr size_t kLongestName = 31;
  const size_t separator = name.find_first_of("-.");
  // A bare "ZvVar" names no variable.
  if (separator == name.npos) return {};
  const uint8_t scope = name[separator] == '-' ? kInterprocessScope : kProcessScope;
  VariableRef variable{.name = name.substr(separator + 1).substr(0, kLongestName), .scope = scope};
  TypedValue value;
  GetParameterValueOfRef(variable, value);
  return JpegOfValue(value);
}

// A picture as it is sent.
struct WebPicture {
  std::string bytes;  // empty: there is none
  // A view that doesn't keep its text alive, so give it literals or constants only.
  std::string_view type = kJpegType;
};

// Asks the area for its picture; the modifiers of its answer tell the format. A PICT is converted,
// as browsers don't show it. Other answers are sent byte for byte, as GIF if marked so and else as
// JPEG.
WebPicture PictureOfArea(VFormObject_Plugin& area) {
  constexpr int kGif = 1, kPict = 0;
  const ZvEvent answer = area.SendFromBrowser({.what = kZvAreaPicture});
  const auto picture = reinterpret_cast<Handle>(answer.message);
  if (!picture) return {};
  if (answer.modifiers == kPict) return {JpegOf(picture)};
  return {std::string(*picture, static_cast<size_t>(GetHandleSize(picture))),
          answer.modifiers == kGif ? "image/gif" : kJpegType};
}

// The order matters: an object of the form that bears the name is looked for before the variable,
// so a plug-in area draws itself, and the variable's value is read only if no such area is found.
WebPicture PictureOfSession(std::string_view kind, int32_t number, const VFormContext* form) {
  if (EqualIgnoringCase(kind, "Zvlayout")) {
    const PictureRecord* shown = form ? FindWebPicture(*form, number) : nullptr;
    return {shown && shown->picture ? JpegOf(shown->picture.get()) : std::string()};
  }
  if (EqualIgnoringCase(kind.substr(0, 7), "ZvField")) return {PictureOfField(kind, form)};
  VFormObject* object = form ? FindWebObject(*form, kind, kAreaDisplay) : nullptr;
  if (auto* area = dynamic_cast<VFormObject_Plugin*>(object)) return PictureOfArea(*area);
  if (EqualIgnoringCase(kind.substr(0, 5), "ZvVar")) return {PictureOfVariable(kind)};
  return {};
}

// Null: there is none.
Handle PublicPicture(std::string_view kind, int16_t number) {
  if (EqualIgnoringCase(kind, "Zvtrueres")) return GetResource("PICT"_4, number);
  if (EqualIgnoringCase(kind, "Zvstatic")) return GetLibraryPicture(number);
  if (EqualIgnoringCase(kind, "Zvres")) return GetPseudoResource("PICT"_4, number);
  if (EqualIgnoringCase(kind, "Zvmbarpict")) return GetPseudoResource(kMenuBarPictureType, number);
  return nullptr;
}

// Whoever has seen it asks again the next time, as a designer may have changed it.
bool MayChangeAtItsAddress(std::string_view kind) {
  constexpr std::string_view kOfStructure[] = {"Zvstatic", "Zvres", "Zvmbarpict", "Zvlayout"};
  return std::ranges::any_of(kOfStructure,
                             [kind](auto each) { return EqualIgnoringCase(kind, each); });
}

// Answers kErrNotFound for a malformed address, a field that holds no pictures, a process that may
// not use the language, and an empty picture alike.
int32_t SendPictureOfField(std::string_view path) {
  const std::optional<PicturePlace> place = ReadPlace(path);
  if (!place || !gWebProcess->mayUseLanguage) return kErrNotFound;
  if (!WebAuthenticate() || !MayAccessRecords(place->table, RecordAccess::kLoad)) {
    if (CurrentWebSession()) return kErrNotFound;  // its visitor is known
    // Nobody is logged in yet, so the visitor may still prove who he is. No page is sent here, and
    // the 0 is no sign of one: the flag has to be looked at.
    gWebProcess->needsAuthentication = true;
    return 0;
  }
  const std::string picture = PictureOfRecord(*place);
  if (picture.empty()) return kErrNotFound;
  return SendPage({.contentType = kJpegType, .body = picture});
}

}  // namespace

// For field 2 of table 3 with record 15 loaded and image id 7 the address is
// "/ZvImgField/3.2.15-7", the form that ReadPlace takes apart. The id only makes the address
// differ from earlier ones.
std::string WebImageTagForFieldPlain(const ZvFieldReference& field) {
  const TableState* state = StateOfTable(field.table);
  if (!state || !state->isLoaded || state->record < 0) return {};
  return "<IMG SRC=\"" + std::string(kPrefix) + std::to_string(field.table) + '.' +
         std::to_string(field.field) + '.' + std::to_string(state->record) + '-' +
         std::to_string(NewWebImageId()) + "\" alt=\"Image Field\">";
}

// "%23%23" is "##" in encoded form; a bare '#' would start a fragment, which browsers keep to
// themselves, and the session's key and stamp would not arrive.
std::string WebImageTagForVariable(const VariableRef& variable) {
  const WebSession* session = CurrentWebSession();
  if (!session) return {};
  return "<IMG SRC=\"/Zvimg/" +
         WebVariableInputName(variable.name, variable.scope == kInterprocessScope) + '/' +
         std::to_string(NewWebImageId()) + "/%23%23" + session->key + '.' +
         std::to_string(session->stamp) + "\" alt=\"\">";
}

int32_t WebSendPictureByURL(std::string_view path, const VFormContext* form) {
  if (EqualIgnoringCase(path.substr(0, kPrefix.size()), kPrefix)) return SendPictureOfField(path);
  int32_t position = -1;
  // Passes over "Zvimg"; the next call reads the kind. For "/Zvimg/Zvstatic/130" that is
  // "Zvstatic", and the number is 130.
  NextURLSegment(path, position);
  const std::string_view kind = NextURLSegment(path, position);
  if (EqualIgnoringCase(kind, "Zvmenupict")) return WebSendStaticFile("/menu.gif");
  size_t digits = static_cast<size_t>(position) + 1;
  // Limited before it is narrowed to 16 bits, so 70000 becomes 32767 and not some other picture's
  // number. A missing number counts as 0.
  const int32_t number = std::min<int32_t>(ParseDecimalRun(path, digits).value_or(0), INT16_MAX);
  WebPicture picture;
  if (const Handle found = PublicPicture(kind, static_cast<int16_t>(number)))
    picture.bytes = JpegOf(found);
  else if (CurrentWebSession())
    picture = PictureOfSession(kind, number, form);
  // The same address can show another picture after a change of the structure, so these kinds get
  // no promise of a day. The tags of variables carry an id from NewWebImageId instead.
  const bool mayChange = MayChangeAtItsAddress(kind);
  if (mayChange) CurrentWebContext()->reply.SetLastModified(FieldUse::kKeep);
  return SendPage({.contentType = picture.type,
                   .caching = mayChange ? WebCaching::kUntold : WebCaching::kForADay,
                   .body = picture.bytes});
}

}  // namespace zv
