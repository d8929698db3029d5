// Pages in files, fields and pictures, on the clipboard and on paper.

#include <algorithm>

#include "chart/commands/chart_commands.h"
#include "chart/dialogs/field_dialogs.h"
#include "chart/document/storage/page_picture.h"
#include "chart/editor/chart_call.h"
#include "chart/editor/files/editions.h"
#include "chart/editor/files/page_files.h"
#include "chart/editor/files/record_pages.h"
#include "chart/printing/page_printer.h"
#include "data/records/kept_records.h"
#include "data/structure/tables.h"
#include "forms/runtime/userenv/user_list.h"
#include "platform/ui/ui_scrap.h"
#include "resources/lang/chart_commands.h"

namespace zv {
namespace {

constexpr int16_t kUnknownFile = 17;
constexpr OSType kPageType = "CTDC"_4, kPictureType = "PICT"_4;

// --- Files ---

int16_t CtOpenDocument(ChartCall& call) {
  const std::string path = call.Text(2);
  const auto file = SelectDocumentToOpen({.path = path, .kind = kPageType, .setDocument = false});
  // Asked for only after the dialog, since the area may be gone by the time the user has chosen.
  // That counts as cancelled, just like no choice.
  ChartArea* area = call.FindArea();
  if (!file || !area) return kPageCancelled;
  area->EndDrawing();
  const bool isPage = IsPageFile(*file);
  // Parameter 3 matters only for files that aren't page files: they are then added to what is
  // there. A page file always replaces the page.
  if (!isPage && call.Long(3) != 0) return InsertPageFile(call.Page(), *file);
  // Both are noted before ReadPageFile, which writes into the same page. They are put back even if
  // reading fails.
  const uint32_t publisher = call.Page().settings.publisher;
  const DocumentVersion version = call.Page().fileVersion;
  const int16_t error = ReadPageFile(call.Page(), *file);
  if (!isPage) call.Page().fileVersion = version;  // its own file stays that of the page
  if (area->IsKeptElsewhere()) call.Page().settings.publisher = publisher;
  // The area takes the file as its own only after a clean read of a page file, so a failed or
  // foreign file doesn't become the one it is tied to.
  if (error == 0 && isPage) TakePageFile(*area, *file, true);
  return error;
}

int16_t CtSaveDocument(ChartCall& call) {
  const std::string path = call.Text(2), named = call.Text(3);
  const bool isPicture = named == "PICT";
  // Only names of exactly four bytes are refused as unknown types: "TEXT" is, while an empty or
  // longer name is saved as a page.
  if (!isPicture && named.size() == 4 && named != "CTDC") return kUnknownFile;
  const OSType type = isPicture ? kPictureType : kPageType;
  // The selection counts only together with a path; with an empty path all objects are taken,
  // whatever parameter 4 says. It affects pictures alone, as SaveInPageFile isn't given the
  // objects.
  const bool onlySelection = !path.empty() && call.Long(4) != 0;
  const ChartObjectList objects =
      onlySelection ? call.Page().GetSelected() : call.Page().GetObjects();
  // Tested before the dialog, so nobody has to choose a file for a picture with nothing in it.
  if (isPicture && objects.empty()) return onlySelection ? kNothingSelected : kPageIsEmpty;
  call.Area().EndDrawing();
  const auto file = SelectDocumentToSave(
      {.path = path, .defaultName = call.Area().GetTitle(), .type = type, .setDocument = false});
  ChartArea* area = call.FindArea();
  if (!file || !area) return kPageCancelled;
  // If the caller gave no path, the one chosen in the dialog is handed back in the same parameter.
  if (path.empty()) call.PutText(2, file->path.View());
  if (isPicture) return WritePictureFile(objects, *file);
  if (const int16_t error = SaveInPageFile(*area, *file)) return error;
  return WriteEditions(call.Page());
}

// --- Pictures ---

// Where new objects go, as for what is pasted.
int16_t AddPicture(ChartCall& call, std::string_view data) {
  PictureContents read = ReadPicture(data);
  if (read.error != kPageIsSound) return static_cast<int16_t>(read.error);
  // A picture that carries a whole page replaces contents, settings and last id together. The
  // first two are moved out of read, so it can't be used for them afterwards. Any other picture
  // only adds its objects.
  if (read.isWholePage) {
    call.Page().Replace(std::move(read.page.contents), std::move(read.page.settings),
                        read.page.lastId);
    call.Page().MarkChanged();
    return 0;
  }
  return call.Page().Insert(ObjectsOfPicture(data)) ? int16_t{0} : int16_t{kNoPicture};
}

int16_t CtAddPicture(ChartCall& call) {
  const OwnedHandle picture = call.Picture(2);
  if (!picture) return kNoPicture;
  // The view points into the handle's memory, so picture has to stay in scope until AddPicture
  // returns.
  return AddPicture(call, {*picture, static_cast<size_t>(GetHandleSize(picture.get()))});
}

int16_t CtGetPicture(ChartCall& call) {
  enum Reference : int32_t { kWholePage = -2, kPlainPicture = -3 };
  const int32_t reference = call.Long(2);
  // Answered before the search, as the whole page is no reference that FindObjects is given. -3 is
  // likewise swapped for kFirstOrAllObjects below.
  if (reference == kWholePage) return call.AnswerPicture(MakePagePicture(call.Page()));
  ChartObjectList objects;
  const int16_t error = call.FindObjects(
      reference == kPlainPicture ? kFirstOrAllObjects : reference, SearchIn::kGroups, objects);
  if (error != 0) return error;
  return call.AnswerPicture(reference == kPlainPicture ? DrawPagePicture(objects)
                                                       : MakeObjectsPicture(objects));
}

// --- Fields of the current record ---

int16_t CheckPictureField(const ChartCall& call) {
  const int32_t table = call.Long(2), field = call.Long(3);
  // The range is checked before the cast, because 65537 cut to 16 bits would pass as table 1. A
  // number out of range leaves an empty definition and ends as kNoSuchTable.
  const bool isTable = table > 0 && table <= INT16_MAX;
  const TableDefinition definition =
      isTable ? GetTable(static_cast<int16_t>(table)) : TableDefinition();
  if (!definition) return kNoSuchTable;
  if (field < 1 || field > definition.FieldCount()) return kNoSuchField;
  const uint8_t type = definition.Field(static_cast<int16_t>(field)).type;
  return type == kPictureField || type == kBlobField ? int16_t{0} : int16_t{kNoPictureField};
}

int16_t CtPictureFromField(ChartCall& call) {
  if (const int16_t error = CheckPictureField(call)) return error;
  const std::string picture =
      PictureOfRecord(static_cast<int16_t>(call.Long(2)), static_cast<int16_t>(call.Long(3)));
  // An empty field is no error and leaves the page as it is.
  return picture.empty() ? int16_t{0} : AddPicture(call, picture);
}

int16_t CtPictureToField(ChartCall& call) {
  enum Content : int32_t { kPictureAlone = 1, kDataAlone = 2 };
  constexpr int32_t kWholePage = -2;
  if (const int16_t error = CheckPictureField(call)) return error;
  const int32_t reference = call.Long(5);
  const bool isWhole = reference == kWholePage, isPlain = call.Long(4) == kPictureAlone;
  ChartObjectList objects;
  const int16_t error =
      call.FindObjects(isWhole ? kFirstOrAllObjects : reference, SearchIn::kGroups, objects);
  if (error != 0) return error;
  // MakePagePicture gets only the page, so the wish for data alone is passed through the page's
  // own setting. It is put back right after the picture is made; a return placed in between would
  // leave the page changed for good.
  uint8_t& storing = call.Page().settings.storing;
  const uint8_t before = storing;
  if (isWhole && call.Long(4) == kDataAlone) storing = kPageAlone;
  OwnedHandle picture = isPlain   ? DrawPagePicture(objects)
                        : isWhole ? MakePagePicture(call.Page())
                                  : MakeObjectsPicture(objects);
  storing = before;
  return StorePictureInRecord(std::move(picture), static_cast<int16_t>(call.Long(2)),
                              static_cast<int16_t>(call.Long(3)));
}

// --- The clipboard ---

int16_t CtPutClipboardPicture(ChartCall& call) {
  ScrapRef scrap;
  // Clearing comes first, because a scrap reference taken before it would no longer be valid. The
  // clipboard is therefore emptied even if parameter 1 holds no picture.
  if (ClearCurrentScrap() != 0 || GetCurrentScrap(&scrap) != 0) return 0;
  if (const OwnedHandle picture = call.Picture(1))
    PutScrapFlavor(scrap, kPictureType, 0, GetHandleSize(picture.get()), *picture);
  return 0;
}

int16_t CtGetClipboardPicture(ChartCall& call) {
  constexpr int16_t kNothingCopied = 44;
  ScrapRef scrap;
  int32_t size = 0;
  // A missing picture and one without bytes get the same answer, before any memory is asked for.
  if (GetCurrentScrap(&scrap) != 0 || GetScrapFlavorSize(scrap, kPictureType, &size) != 0 ||
      size <= 0)
    return kNothingCopied;
  OwnedHandle picture(NewHandle(size));
  if (!picture) return call.AnswerPicture(nullptr);
  const OSStatus error = GetScrapFlavorData(scrap, kPictureType, &size, *picture);
  return error == 0 ? call.AnswerPicture(std::move(picture)) : int16_t{kNothingCopied};
}

// --- Paper ---

int16_t CtPrintArea(ChartCall& call) {
  call.Area().EndDrawing();
  return PrintPages(call.Page(), {.asks = call.Long(3) != 0, .isQuiet = call.Long(2) == 0});
}

int16_t CtPrintRecords(ChartCall& call) {
  call.Area().EndDrawing();
  const KeptRecords kept;  // the user may search and sort in the dialog
  const int32_t wanted = call.Long(2);
  // 0 lets the user choose the table, and a 0 from the dialog then means cancelled. A number from
  // the caller is cut to 16 bits here and checked below.
  const int16_t table =
      wanted == 0 ? RunRecordsDialog(GetUserTable()) : static_cast<int16_t>(wanted);
  if (wanted == 0 && table == 0) return kPageCancelled;
  // Comparing with wanted catches what the cast has cut: 65537 becomes 1, which differs. The
  // comparison is skipped after the dialog, where wanted is 0 and would never match.
  if (table < 1 || (wanted != 0 && table != wanted) || !GetTable(table)) return kNoSuchTable;
  return PrintPages(call.Page(),
                    {.table = table, .asks = call.Long(4) != 0, .isQuiet = call.Long(3) == 0});
}

constexpr ChartCommand kCommands[] = {
    {kOpenChartPageCommand, CtOpenDocument},
    {kSaveChartPageCommand, CtSaveDocument},
    {kFieldToChartPageCommand, CtPictureFromField},
    {kPictureToChartPageCommand, CtAddPicture},
    {kChartPageToFieldCommand, CtPictureToField},
    {kChartPictureCommand, CtGetPicture},
    {kChartPictureToClipboardCommand, CtPutClipboardPicture, 0, false},
    {kChartPictureFromClipboardCommand, CtGetClipboardPicture, 0, false},
    {kPrintChartPageCommand, CtPrintArea},
    {kPrintChartPageForRecordsCommand, CtPrintRecords},
};

}  // namespace

std::span<const ChartCommand> PageFileCommands() { return kCommands; }

}  // namespace zv
