/*
 * Loads and stores chart pages in three places: a field of the current record, a file on the
 * server, or a file on disk. Loading reads the bytes, fills the given ChartDocument and then
 * refreshes its references and editions. Storing goes the other way, and StorePageInRecord and
 * StoreAreaPage mark the page as saved only once the write has succeeded. Alerts and dialogs run
 * in the middle of storing, so the code notes the area's reference first and finds the area again
 * afterwards, while a shared pointer keeps the document alive.
 */
#include "chart/editor/files/record_pages.h"

#include <algorithm>
#include <array>
#include <set>
#include <utility>

#include "chart/document/storage/page_picture.h"
#include "chart/document/storage/page_stream.h"
#include "chart/document/text/reference_values.h"
#include "chart/editor/chart_area.h"
#include "chart/editor/files/editions.h"
#include "chart/editor/files/page_files.h"
#include "data/assets/server_files.h"
#include "data/records/current_record.h"
#include "data/records/table_state.h"
#include "data/structure/tables.h"
#include "lang/interp/values/field_value.h"
#include "resources/charts/pages.h"
#include "shell/dialog_class.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

// Behind each picture in a record: how its field shows it.
constexpr size_t kTrailer = 6;

// Gives the stored bytes with the trailer still on them. A missing table, a field of another type
// and an empty value all give an empty string. The string is a copy, so it outlives the OwnedValue
// that it was read into.
std::string StoredPicture(int16_t table, int16_t field) {
  OwnedValue value;
  const TableDefinition definition = GetTable(table);
  if (!definition) return {};
  ReadFieldReference(MakeFieldReference(definition, field), value);
  const bool hasBytes = value.type == kZvPicture || value.type == kZvBlob;
  const Handle data = hasBytes && value.bytes.size > 0 ? value.bytes.data : nullptr;
  return data ? std::string(*data, static_cast<size_t>(value.bytes.size)) : std::string();
}

// Without a loaded record buffer there is nothing to write into, so that counts as not writable
// too.
bool IsRecordWritable(int16_t table) {
  const TableState* state = StateOfTable(table);
  return state && state->buffer && IsOurs(*state);
}

// On a new page, so far from its top left corner.
StoredPage PageOfObjects(ChartObjectList objects, int32_t margin) {
  const auto fresh = ChartDocument::Make();
  const DocRect& page = fresh->GetSize().extent;
  // Vertical coordinates grow upwards, so the margin is taken from the top but added to the left.
  // A margin of 0 puts the objects right at the corner.
  fresh->Insert(std::move(objects),
                DocPoint{AddUnits(page.top, -margin), AddUnits(page.left, margin)});
  return {{fresh->GetObjects(), fresh->GetSize(), {}}, fresh->settings, fresh->GetLastId()};
}

StoredPage PageOfPicture(std::string_view data) {
  return PageOfObjects(ObjectsOfPicture(StripPicture(data)), 0);
}

}  // namespace

// Compares names with an underscore added: the area "Sales" looks for the field "Sales_". The
// first field of that name ends the search whatever its type, and canKeepIt then tells whether it
// is a picture or a BLOB. Without a match canKeepIt stays untouched, so callers set it beforehand.
int16_t FindFieldOfPage(int16_t table, PView area, bool& canKeepIt) {
  const TableDefinition definition = table > 0 ? GetTable(table) : TableDefinition();
  const std::string wanted = std::string(area) + "_";
  for (int16_t field = 1; definition && field <= definition.FieldCount(); ++field) {
    const FieldRecord& record = definition.Field(field);
    if (PStr<31>(record.name).View() != wanted) continue;
    canKeepIt = record.type == kPictureField || record.type == kBlobField;
    return field;
  }
  return 0;
}

int16_t FindPageField(int16_t table, PView area) {
  bool canKeepIt = false;
  const int16_t field = FindFieldOfPage(table, area, canKeepIt);
  return canKeepIt ? field : int16_t{0};
}

// Takes one of three ways: a whole page replaces the document as it is, loose objects go on a new
// page with a margin, and anything else is shown as a plain picture. A page whose settings say
// kPictureAlone goes the last way even if its objects could be read.
int16_t LoadPageOfRecord(ChartDocument& document, int16_t table, int16_t field) {
  const std::string data = PictureOfRecord(table, field);
  PictureContents read = ReadPicture(data);
  const bool isPage = !read.error && (read.isWholePage || read.hasObjects) &&
                      read.page.settings.storing != kPictureAlone;
  constexpr int32_t kMargin = 20 * kUnitsPerPixel;
  StoredPage page = !isPage ? PageOfPicture(data)
                    : read.isWholePage
                        ? std::move(read.page)
                        : PageOfObjects(std::move(read.page.contents.objects), kMargin);
  document.Replace(std::move(page.contents), std::move(page.settings), page.lastId);
  // Locking the page after a read error keeps the plain picture shown here from overwriting the
  // stored data.
  document.SetCanBeStored(!read.error && IsRecordWritable(table));
  RefreshReferences(document);
  RefreshEditions(document);
  return static_cast<int16_t>(read.error);
}

void TellUnreadPage(int16_t error) {
  const std::string number = std::to_string(error);
  AlertFormat(nullptr, kPageUnreadableText, {PView(number)});
}

int16_t StorePageInRecord(ChartDocument& document, int16_t table, int16_t field) {
  // This 0 doesn't mean stored: the document isn't marked as saved, and KeepPageOfRecord tells the
  // two cases apart by IsChanged.
  if (!GetTable(table) || !IsRecordWritable(table)) return 0;
  OwnedHandle picture = MakePagePicture(document);
  if (!picture) return kMemoryFull;
  const int16_t error = StorePictureInRecord(std::move(picture), table, field);
  if (error == 0) document.MarkSaved();
  return error;
}

std::string PictureOfRecord(int16_t table, int16_t field) {
  std::string data = StoredPicture(table, field);
  // The minimum keeps the unsigned subtraction from wrapping: 100 bytes become 94, while 4 bytes
  // become none.
  data.resize(data.size() - std::min(data.size(), kTrailer));
  return data;
}

// Adds a trailer to the picture and puts both in the field. The trailer of the value that was
// there before is carried over, so a new picture is shown the way the old one was.
int16_t StorePictureInRecord(OwnedHandle picture, int16_t table, int16_t field) {
  constexpr int16_t kNoPicture = 8, kCantBeChanged = 65;
  const TableDefinition definition = GetTable(table);
  if (!definition || !IsRecordWritable(table)) return kCantBeChanged;
  if (!picture) return kNoPicture;
  // Has to be read before the new value goes into the field, as the old trailer would be gone
  // afterwards.
  const std::string before = StoredPicture(table, field);
  const Size size = GetHandleSize(picture.get());
  SetHandleSize(picture.get(), size + static_cast<Size>(kTrailer));
  // SetHandleSize returns no result, so an unchanged size is the sign that the handle couldn't
  // grow.
  if (GetHandleSize(picture.get()) == size) return kMemoryFull;
  std::fill_n(*picture + size, kTrailer, 0);
  // Shorter values leave the trailer zero. A value of 17 bytes hands on its last 6, from offset
  // 11, while one of 16 bytes hands on nothing.
  if (before.size() > kTrailer + 10)
    std::ranges::copy(before.substr(before.size() - kTrailer), *picture + size);
  const uint8_t type = definition.Field(field).type == kBlobField ? kZvBlob : kZvPicture;
  TypedValue value{};
  value.type = type;
  value.bytes = {GetHandleSize(picture.get()), picture.get()};
  const RecordField place = ResolveFieldReference(MakeFieldReference(definition, field));
  return place && StoreValueInField(place.definition, place.buffer, field, value)
             ? int16_t{0}
             : int16_t{kMemoryFull};
}

namespace {

enum class OtherPlace : uint8_t { kNone, kPicture, kPage, kFile };

// Shows why storing failed and lets the user pick another form. The two flags enable the forms
// that are still open to him, and the choice is read from the buttons when he confirms.
class KeepDialog final : public ADialZv {
 public:
  KeepDialog(bool picture, bool page, std::string reason)
      : ADialZv("ct_AutoSaveError"), fPicture(picture), fPage(page), fReason(std::move(reason)) {}

  OtherPlace GetChoice() const { return fChoice; }

 private:
  void InitObjects() override {
    SetDialogTextVariable(Context(), "vMessage", fReason);
    EnableVariable("vPict", fPicture);
    EnableVariable("vData", fPage);
    // Preselects the first form that can still be tried, and the file when neither can.
    SetDialogNumVariable(Context(), fPicture ? "vPict" : fPage ? "vData" : "vFile", 1);
  }
  int32_t HandleHit(DialogHit& hit) override {
    // Leaves fChoice at kNone, since the buttons hold a preselection even when the user cancels.
    if (hit.cancelled) return 0;
    const auto isOn = [&](const char* button) {
      return GetDialogNumVariable(Context(), button) != 0;
    };
    fChoice = isOn("vPict")   ? OtherPlace::kPicture
              : isOn("vData") ? OtherPlace::kPage
                              : OtherPlace::kFile;
    return 1;
  }

  const bool fPicture, fPage;  // may still be tried
  const std::string fReason;
  OtherPlace fChoice = OtherPlace::kNone;
};

// The area "Sales" gets "Sales_.ZCT". Longer names are cut to 26 characters, which makes 31 with
// the ending.
ServerFile FileOfArea(PView area) {
  constexpr size_t kLongest = 26;  // names of such files have at most 32 characters
  return {std::string(area.substr(0, kLongest)) + "_.ZCT", "CTDC"_4, "Zv06"_4};
}

// Windows that come and go while a page is stored make the form store its areas again.
class StStoring {
 public:
  // Only the guard that really inserted the page keeps its address. A nested one for the same page
  // holds null and tests as false.
  explicit StStoring(const ChartDocument& page)
      : fPage(gStored.insert(&page).second ? &page : nullptr) {}
  // For a nested guard this erases null, which is never in the set, so the entry of the outer
  // guard stays until that one ends.
  ~StStoring() { gStored.erase(fPage); }
  StStoring(const StStoring&) = delete;
  StStoring& operator=(const StStoring&) = delete;

  explicit operator bool() const { return fPage; }  // false: it is being stored already

 private:
  static inline std::set<const ChartDocument*> gStored;
  const ChartDocument* const fPage;
};

}  // namespace

// Tries to store until it works or the user settles for something else. Each failure asks him
// again with the forms that are left. The table, field and reference are copied at the start
// because the area may be gone after a dialog.
void KeepPageOfRecord(ChartArea& area) {
  const std::shared_ptr<ChartDocument> page = area.ShareDocument();
  const StStoring turn(*page);
  if (!turn) return;
  const int32_t reference = area.GetReference();
  const int16_t table = area.GetTable(), field = area.GetField();
  const uint8_t storing = page->settings.storing;
  // A page already limited to one form has just failed in it, so that form isn't offered again.
  bool picture = storing != kPictureAlone, data = storing != kPageAlone;
  while (const int16_t error = StorePageInRecord(*page, table, field)) {
    KeepDialog dialog(picture, data, std::string(TextOfPageError(error).View()));
    const bool givesUp = dialog.DoModal() == 0;
    const OtherPlace choice = dialog.GetChoice();
    ChartArea* open = ChartArea::Find(reference);
    // When the page wasn't saved as a file, the loop goes round: it tries the record again and
    // asks again if that still fails.
    if (!givesUp && choice == OtherPlace::kFile && open && !SavePageAs(*open)) continue;
    if (givesUp || choice == OtherPlace::kFile) {
      // The form tried last didn't work either, so the page gets back the setting it came with.
      page->settings.storing = storing;
      page->MarkSaved();
      return;
    }
    (choice == OtherPlace::kPicture ? picture : data) = false;
    // The chosen form is crossed off before it is tried. After picking the picture, a second
    // failure offers only the page or a file; after picking the page as well, only the file is
    // left.
    page->settings.storing = choice == OtherPlace::kPicture ? kPictureAlone : kPageAlone;
  }
  if (!page->IsChanged()) ShareEditions(*page);  // else the record is another user's
}

namespace {

// Where the documents of methods are that have no folder in their names.
std::optional<ChosenDocument> FindOwnFile(const PStr<255>& name) {
  return SelectDocumentToOpen({.path = name, .setDocument = false});
}

// As pages are saved, and as authors may have named them.
std::array<ServerFile, 2> FilesOfArea(PView area) {
  // Gives "Sales_.ZCT" and then "Sales_". Cutting at the last dot leaves dots within the area's
  // name alone.
  const ServerFile file = FileOfArea(area);
  ServerFile plain = file;
  plain.name = file.name.View().substr(0, file.name.View().rfind('.'));
  return {file, plain};
}

// Tries both names and stops at the first page that loads. An error is noted but doesn't end the
// search, so stored.error can be set although the second name worked.
bool LoadFromServer(ChartDocument& document, PView area, StoredAreaPage& stored) {
  const std::array<ServerFile, 2> files = FilesOfArea(area);
  return std::ranges::any_of(files, [&](const ServerFile& file) {
    if (!ServerFileExists(file)) return false;
    const ServerReply reply = ReadServerFile(file);
    const auto error =
        reply.Error() != 0 ? reply.Error() : int16_t{LoadPage(reply.Bytes(), document)};
    // Only the first name is the one that StoreAreaPage writes and IsAsItWasRead compares. The
    // bytes of the plain name would be compared with the wrong file.
    if (error == 0 && &file == &files.front()) stored.bytes = reply.Bytes();
    if (error != 0) stored.error = error;
    return error == 0;
  });
}
bool LoadFromDisk(ChartDocument& document, PView area) {
  return std::ranges::any_of(FilesOfArea(area), [&](const ServerFile& named) {
    const auto file = FindOwnFile(named.name);
    return file && IsPageFile(*file) && ReadPageFile(document, *file) == 0;
  });
}

}  // namespace

// The second place is tried only if the first gave no page, whether its file was missing or
// unreadable.
bool LoadAreaPage(ChartDocument& document, PView area, bool serverComesFirst,
                  StoredAreaPage& stored) {
  if (area.empty()) return false;
  const bool isLoaded =
      serverComesFirst ? LoadFromServer(document, area, stored) || LoadFromDisk(document, area)
                       : LoadFromDisk(document, area) || LoadFromServer(document, area, stored);
  if (!isLoaded) return false;
  RefreshReferences(document);
  RefreshEditions(document);
  return true;
}

namespace {

// None: it lies on the server.
std::optional<ChosenDocument> OwnFileOf(const ChartArea& area) {
  // StoreAreaPage takes an empty answer as the server, so a page without a file on disk goes there
  // as well.
  return area.usesServerFiles[0] ? std::nullopt : FindOwnFile(FileOfArea(area.GetAreaName()).name);
}

bool StoreAreaPage(ChartArea& area) {
  area.EndDrawing();
  const int32_t reference = area.GetReference();
  const std::shared_ptr<ChartDocument> page = area.ShareDocument();
  const auto own = OwnFileOf(area);
  // Stays empty for a file on disk; IsAsItWasRead doesn't compare bytes for such an area.
  const std::string bytes = own ? std::string() : WritePage(*page);
  const int16_t error =
      own ? WritePageFile(*page, *own) : WriteServerFile(FileOfArea(area.GetAreaName()), bytes);
  if (error != 0) {
    ShowPageError(error);
    return false;
  }
  page->MarkSaved();
  if (ChartArea* open = ChartArea::Find(reference)) {
    open->chartsFollow = true;
    open->storedForAll.bytes = bytes;
  }
  ShareEditions(*page);
  return true;
}

// Tells whether the server still holds the bytes that this area read or stored last. A missing
// file has nothing to lose and counts as unchanged, while one that can't be read counts as
// changed, so SaveAreaPage asks first.
bool IsAsItWasRead(const ChartArea& area) {
  const ServerFile file = FileOfArea(area.GetAreaName());
  if (!area.usesServerFiles[0] || !ServerFileExists(file)) return true;
  const ServerReply reply = ReadServerFile(file);
  return reply.Error() == 0 && reply.Bytes() == area.storedForAll.bytes;
}

}  // namespace

void AskToStoreAreaPage(ChartArea& area) {
  const int32_t reference = area.GetReference();
  const auto own = OwnFileOf(area);
  const bool exists = own ? IsPageFile(*own) : ServerFileExists(FileOfArea(area.GetAreaName()));
  if (exists && !AlertFormat(area.GetWindowRef(), kAskReplaceDocumentText)) return;
  // The area may have closed while the alert was open, so the old reference to it isn't used
  // again.
  if (ChartArea* open = ChartArea::Find(reference)) StoreAreaPage(*open);
}

bool SaveAreaPage(ChartArea& area) {
  const int32_t reference = area.GetReference();
  if (!IsAsItWasRead(area) && !AlertFormat(area.GetWindowRef(), kAskReplaceDocumentText))
    return false;
  ChartArea* open = ChartArea::Find(reference);
  return open && StoreAreaPage(*open);
}

}  // namespace zv
