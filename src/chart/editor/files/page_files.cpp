/*
 * Brings chart pages from files into memory and back, as pages, as pictures with objects in them,
 * or as plain images. The reading and writing functions work on a document and a file and answer a
 * number. Those for the user put the dialogs around them and hand that number to Told, which shows
 * it. A dialog may outlast the area it was opened for, so a reference is taken before it and
 * looked up again after it, or the document is shared. Editions go out after the page itself has
 * been written. Where an area is kept elsewhere, a file has just a copy.
 */
#include "chart/editor/files/page_files.h"

#include "chart/document/chart_change.h"
#include "chart/document/storage/page_picture.h"
#include "chart/document/storage/page_stream.h"
#include "chart/document/text/reference_values.h"
#include "chart/editor/chart_area.h"
#include "chart/editor/files/editions.h"
#include "chart/editor/files/record_pages.h"
#include "lang/interp/process/error_dialogs.h"
#include "platform/files/forks.h"
#include "resources/charts/pages.h"
#include "shell/dialogs.h"
#include "shell/save_question.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/formatted_strings.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/string.h"
#include "toolbox/graphics/pictures/image_transfer.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/system/files/file_types.h"
#include "toolbox/system/files/fork_replacer.h"

namespace zv {
namespace {

constexpr OSType kPageType = "CTDC"_4, kPictureType = "PICT"_4, kCreator = "Zv06"_4;
constexpr size_t kPictureHeader = 512;
// Like the other errors of pages these lie between 1 and 66, where TextOfPageError looks up its
// own texts.
constexpr int16_t kNoPicture = 8, kEmptyPage = 16, kUnknownFormat = 17;

int16_t ReadFile(const FSSpec& file, std::string& bytes) {
  int16_t fork = 0;
  if (const OSErr error = FSpOpenDF(file, kPermRead, &fork)) return error;
  // The fork is closed before the error is answered, so a failed read leaves no open file behind.
  const OSErr error = ReadWholeFork(fork, &bytes);
  FSClose(fork);
  return error;
}

int16_t WriteFile(const ChosenDocument& file, OSType type, std::string_view bytes) {
  return ReplaceFork({.path = file.path, .type = type, .creator = kCreator}, bytes);
}

// Looks at the first four bytes alone. A damaged page still counts as one, and it is LoadPage or
// ReadPage that answers its error, instead of an attempt to read it as an image.
bool IsPage(std::string_view bytes) {
  return bytes.starts_with("CTDC") || bytes.starts_with("CDTC");
}

// The view points into the block of the handle: it must be used while the handle lives and its
// block stays where it is. The handle must not be null.
std::string_view BytesOf(const OwnedHandle& data) {
  return {*data, static_cast<size_t>(GetHandleSize(data.get()))};
}

// Of a page, or any image that the program can read.
int16_t ReadPictureFile(const ChosenDocument& file, const ChartDocument& page,
                        ChartObjectList& objects) {
  // `objects` has to come in empty, since what it holds afterwards decides the answer: a file that
  // can't be imported and one that gives no objects both end as kNoPage.
  if (const OwnedHandle picture = ImportPictureFromFile(file.file))
    objects = ObjectsOfPicture(BytesOf(picture), page.GetSize());
  return objects.empty() ? int16_t{kNoPage} : int16_t{0};
}

// Whoever writes ".png" wants what every mail program shows.
constexpr struct {
  OSType extension, format;  // 0: nobody here can write it
} kImages[] = {{"PNG "_4, "PNGf"_4}, {"JPG "_4, "JPEG"_4}, {"JPEG"_4, "JPEG"_4},
               {"GIF "_4, "GIFf"_4}, {"TIF "_4, "TIFF"_4}, {"TIFF"_4, "TIFF"_4},
               {"BMP "_4, "BMPf"_4}, {"SVG "_4, 0},        {"PDF "_4, 0},
               {"WEBP"_4, 0},        {"EPS "_4, 0}};

// Nothing: the name is that of a picture with objects in it.
std::optional<OSType> ImageFormatOf(const ChosenDocument& file) {
  VText name;
  name.FromPString(PView(file.file.name));
  // "Plan.png" gives 'PNGf'. "Plan.svg" is found with 0, so that the export is refused rather than
  // written as a picture under a wrong name. "Plan.pict" matches nothing here.
  const OSType extension = GetExtensionCodeOfName(name);
  for (const auto& image : kImages)
    if (extension == NormalizeExtensionCode(image.extension)) return image.format;
  return std::nullopt;
}

// In "Disk:Charts:Plan" the last colon is at 11, so the name begins at 12: "Plan". A path without
// a colon is the name itself.
PStr<255> NameOfPath(PView path) {
  const size_t colon = path.rfind(':');
  return path.substr(colon == path.npos ? 0 : colon + 1);
}

// Cancelling is no success either, but the user knows of it: callers stop as they do after an
// error, without an alert.
bool Told(int16_t error) {
  if (error != 0 && error != kPageCancelled) ShowPageError(error);
  return error == 0;
}

// Proposes a name and asks for the file. A page from "Disk:Plan.ZCT" is exported as "Plan.pict"; a
// new page titled "A/B" is offered as "A-B.ZCT"; a page that has a file keeps its name. A name
// that is nothing but the suffix isn't cut, or nothing would be left of it.
std::optional<ChosenDocument> AskForFile(const ChartArea& area, OSType type) {
  // Names are parts of paths.
  constexpr std::string_view kPageSuffix = ".ZCT", kPictureSuffix = ".pict";
  const bool isNew = area.file.path.IsEmpty(), isPicture = type == kPictureType;
  std::string name(isNew ? area.GetTitle().View() : NameOfPath(area.file.path).View());
  if (isPicture && name.size() > kPageSuffix.size() && name.ends_with(kPageSuffix))
    name.resize(name.size() - kPageSuffix.size());
  if (isPicture) name += kPictureSuffix;
  if (isNew && !isPicture) name += kPageSuffix;
  for (char& character : name)
    if (character == ':' || character == '/') character = '-';
  return SelectDocumentToSave(
      {.defaultName = name, .alwaysAsk = true, .type = type, .setDocument = false});
}

}  // namespace

bool IsPageFile(const ChosenDocument& file) {
  std::string bytes;
  return ReadFile(file.file, bytes) == 0 && IsPage(bytes);
}

void TakePageFile(ChartArea& area, const ChosenDocument& file, bool isToBeStored) {
  if (area.IsKeptElsewhere()) {
    // WritePageFile has marked the document as saved, though just a copy was written. Without
    // this, changes still to be stored where the page is kept would be lost from sight.
    if (isToBeStored) area.GetDocument().MarkChanged();
    return;
  }
  area.file = file;
  area.SetTitle(NameOfPath(file.path));
}

int16_t ReadPageFile(ChartDocument& document, const ChosenDocument& file) {
  std::string bytes;
  if (const int16_t error = ReadFile(file.file, bytes)) return error;
  if (IsPage(bytes)) {
    if (const PageError error = LoadPage(bytes, document)) return error;
  } else {
    ChartObjectList objects;
    // The picture is read into a page of its own first, so an error leaves the document untouched.
    const auto fresh = ChartDocument::Make();
    if (const int16_t error = ReadPictureFile(file, *fresh, objects)) return error;
    const DocRect& page = fresh->GetSize().extent;
    fresh->Insert(std::move(objects), DocPoint{page.top, page.left});
    document.Replace({fresh->GetObjects(), fresh->GetSize(), {}}, fresh->settings,
                     fresh->GetLastId());
    // The file holds a picture, not this page, so there is something to save and AskToKeepPage
    // will ask.
    document.MarkChanged();
  }
  // Remembers what the file held when it was read; SavePage asks this before it replaces the file.
  document.fileVersion.Take(bytes);
  RefreshReferences(document);
  RefreshEditions(document);
  return 0;
}

int16_t InsertPageFile(ChartDocument& document, const ChosenDocument& file) {
  std::string bytes;
  if (const int16_t error = ReadFile(file.file, bytes)) return error;
  ChartObjectList objects;
  if (IsPage(bytes)) {
    StoredPage page;
    if (const PageError error = ReadPage(bytes, page)) return error;
    // Of the other page just the objects are taken. Its size and settings stay behind, as the
    // document keeps its own.
    objects = std::move(page.contents.objects);
  } else if (const int16_t error = ReadPictureFile(file, document, objects)) {
    return error;
  }
  document.Insert(std::move(objects));
  return 0;
}

int16_t WritePageFile(ChartDocument& document, const ChosenDocument& file) {
  const std::string bytes = WritePage(document);
  if (const int16_t error = WriteFile(file, kPageType, bytes)) return error;
  // Both steps wait for the write to succeed. After an error the document still counts as changed,
  // and the version is that of the file as it was.
  document.fileVersion.Take(bytes);
  document.MarkSaved();
  return 0;
}

int16_t SaveInPageFile(ChartArea& area, const ChosenDocument& file) {
  ChartDocument& page = area.GetDocument();
  // Must be asked before the write, which marks the page as saved.
  const bool isToBeStored = page.IsChanged();
  // A page from "Disk:A.ZCT" saved as "Disk:B.ZCT" is a copy. Saved to its own path, or for the
  // first time, it is not, and keeps its publisher.
  const bool isCopy =
      area.IsKeptElsewhere() || !(area.file.path.IsEmpty() || area.file.path == file.path);
  // The publisher is cleared before the page is turned into bytes, so that the file of a copy has
  // 0 in it. The old one is held for the case that it must come back.
  const uint32_t publisher =
      std::exchange(page.settings.publisher, isCopy ? 0 : page.settings.publisher);
  const int16_t error = WritePageFile(page, file);
  // After an error nothing may have changed, and a page kept elsewhere remains the original.
  // Otherwise the area goes over to the new file and keeps the 0.
  if (error != 0 || area.IsKeptElsewhere()) page.settings.publisher = publisher;
  if (error == 0) TakePageFile(area, file, isToBeStored);
  return error;
}

int16_t WritePictureFile(const ChartObjectList& objects, const ChosenDocument& file) {
  if (objects.empty()) return kEmptyPage;
  const OwnedHandle picture = MakeObjectsPicture(objects);
  if (!picture) return kNoPicture;
  // Files of pictures begin with 512 bytes that aren't part of the picture; they are left zero.
  std::string bytes(kPictureHeader, 0);
  bytes += BytesOf(picture);
  return WriteFile(file, kPictureType, bytes);
}

int16_t WriteImageFile(const ChartObjectList& objects, const ChosenDocument& file, OSType format) {
  if (format == 0) return kUnknownFormat;
  if (objects.empty()) return kEmptyPage;
  const OwnedHandle picture = DrawPagePicture(objects);
  if (!picture) return kNoPicture;
  const OwnedHandle image =
      ExportPictureToFormat(reinterpret_cast<PicHandle>(picture.get()), format);
  return image ? WriteFile(file, format, BytesOf(image)) : int16_t{kMemoryFull};
}

// --- What the user asks for ---

PStr<255> TextOfPageError(int16_t error) {
  constexpr int16_t kLastText = 66;
  constexpr int16_t kNoAccess = -5000, kNoRight = -54, kFirstServerError = -9000;
  // The order is that of the texts, which begin at 2: -37 is first and gets text 2, -43 has index
  // 6 and gets text 8, -102 has index 19 and gets text 21. A code put in between shifts all that
  // follow it.
  constexpr int16_t kCodes[] = {-37, -33, -34, -48, -39, -45, -43, -38, -59,  -36,
                                -57, -54, -42, -46, -47, -61, -44, -49, -108, -102};
  if (error >= 1 && error <= kLastText) return GetIndexedString(kPageErrorTexts[error]);
  if (error == kNoAccess) return TextOfPageError(kNoRight);
  if (error <= kFirstServerError) return ErrorCodeToText(error);
  const auto code = std::ranges::find(kCodes, error);
  if (code != std::end(kCodes)) return GetIndexedString(kPageSystemErrorTexts[code - kCodes + 2]);
  PStr<255> text;
  // What has no text of its own, such as -50 or 67, is shown by its number.
  AppendPascalString(text, GetIndexedString(kNumberedPageErrorText), std::to_string(error));
  return text;
}

void ShowPageError(int16_t error) { Alert(TextOfPageError(error)); }

bool OpenPage(ChartArea& area) {
  const int32_t reference = area.GetReference();
  const auto file = SelectDocumentToOpen({.kind = kPageType, .setDocument = false});
  ChartArea* found = ChartArea::Find(reference);
  if (!file || !found) return false;
  found->EndDrawing();
  if (found->IsKeptElsewhere()) {
    // Read into a document apart and then taken over as one change, so that a bad file changes
    // nothing and Undo brings the former page back.
    const auto opened = ChartDocument::Make();
    if (!Told(ReadPageFile(*opened, *file))) return false;
    found->GetDocument().ReplaceByCopy(*opened);
    return true;
  }
  if (!AskToKeepPage(*found)) return false;
  // The question may have saved the page or let other things happen, so the area is looked up once
  // more before its document is replaced.
  found = ChartArea::Find(reference);
  if (!found || !Told(ReadPageFile(found->GetDocument(), *file))) return false;
  TakePageFile(*found, *file, true);
  return true;
}

void EmptyPage(ChartArea& area) {
  area.EndDrawing();
  if (area.IsKeptElsewhere()) {
    ChartChange(area.GetDocument(), ChartUndoKind::kClear).EditList().clear();
    return;
  }
  const int32_t reference = area.GetReference();
  if (!AskToKeepPage(area)) return;
  ChartArea* found = ChartArea::Find(reference);
  if (!found) return;
  found->BeginAnew();
  // With an empty path the next SavePage asks for a file, instead of writing the new page over the
  // old one.
  found->file = {};
  found->SetTitle(ChartArea::MakeTitle());
}

bool InsertIntoPage(ChartArea& area) {
  const int32_t reference = area.GetReference();
  const auto file = SelectDocumentToOpen({.kind = kPagesAndImages, .setDocument = false});
  ChartArea* found = ChartArea::Find(reference);
  if (!file || !found) return false;
  found->EndDrawing();
  return Told(InsertPageFile(found->GetDocument(), *file));
}

bool SavePage(ChartArea& area) {
  // An area with an owner shows a page that the owner keeps, so it is the owner that decides where
  // it goes.
  ChartArea* const owner = area.GetOwner();
  ChartArea& keeper = owner ? *owner : area;
  if (keeper.IsKeptElsewhere()) {
    area.EndDrawing();
    if (keeper.IsForAllRecords())
      AskToStoreAreaPage(keeper);
    else if (keeper.GetDocument().IsChanged())
      KeepPageOfRecord(keeper);
    return true;
  }
  if (area.file.path.IsEmpty()) return SavePageAs(area);
  area.EndDrawing();
  // The document is shared and the file copied because alerts may come up below, and the area may
  // be gone when they close.
  const std::shared_ptr<ChartDocument> page = area.ShareDocument();
  const ChosenDocument file = area.file;
  if (!page->fileVersion.MayReplace(file.file) || !Told(WritePageFile(*page, file))) return false;
  ShareEditions(*page);
  return true;
}

bool SavePageAs(ChartArea& area) {
  const int32_t reference = area.GetReference();
  area.EndDrawing();
  const auto file = AskForFile(area, kPageType);
  ChartArea* found = ChartArea::Find(reference);
  if (!file || !found) return false;
  const std::shared_ptr<ChartDocument> page = found->ShareDocument();
  if (!Told(SaveInPageFile(*found, *file))) return false;
  ShareEditions(*page);
  return true;
}

void ShareEditions(ChartDocument& document) {
  std::string refused;
  // The page is already saved here. An error is told with the name of the edition, but doesn't
  // make the saving fail.
  const int16_t error = WriteEditions(document, &refused);
  if (error == 0) return;
  Alert(FormatIndexedString(kEditionNotReplacedText,
                            {PView(refused), PView(TextOfPageError(error))}));
}

bool ExportPage(ChartArea& area, bool onlySelection) {
  const std::shared_ptr<ChartDocument> document = area.ShareDocument();
  area.EndDrawing();
  const auto file = AskForFile(area, kPictureType);
  if (!file) return false;
  // Taken after the dialog from the shared document, so the area needn't be there any more.
  const ChartObjectList objects = onlySelection ? document->GetSelected() : document->GetObjects();
  const std::optional<OSType> format = ImageFormatOf(*file);
  return Told(format ? WriteImageFile(objects, *file, *format) : WritePictureFile(objects, *file));
}

namespace {

std::optional<SaveAnswer> AskOnce(ChartArea& area, PageWindow window) {
  std::string question = TextOf(kAskSavePageText);
  question += " \xD2" + std::string(area.GetTitle().View()) + "\xD3?";
  const auto fill = [&](DialogContext& dialog) {
    ShowDialogVariableObjects(dialog, "vCancel", window == PageWindow::kMayStay);
    SetDialogTextVariable(dialog, "vMessage", question);
  };
  return AskWhetherToSave(area.GetWindowRef(), {"ct_SaveChanges", "vDiscard", fill});
}

}  // namespace

// Where the window closes in any case, he is asked until the page is saved or given up.
bool AskToKeepPage(ChartArea& area, PageWindow window) {
  const ChartDocument& page = area.GetDocument();
  // Nothing would be lost, or nobody wants to be asked: the caller may go on at once.
  if (area.IsOfRecord() || !page.IsChanged() || !page.settings.asksToSave) return true;
  const int32_t reference = area.GetReference();
  WaitingQuit quit;
  bool isSettled = false;
  for (ChartArea* found = &area; found && !isSettled; found = ChartArea::Find(reference)) {
    quit.Take();
    const std::optional<SaveAnswer> answer = AskOnce(*found, window);
    found = ChartArea::Find(reference);
    // Giving up the page settles it even if the area is gone by now; saving needs the area.
    // SavePage answers true for pages kept elsewhere whatever came of it, so those for all records
    // go to SaveAreaPage, whose answer counts.
    isSettled = answer == SaveAnswer::kDontSave ||
                (answer == SaveAnswer::kSave && found &&
                 (found->IsForAllRecords() ? SaveAreaPage(*found) : SavePage(*found)));
    // When the window closes in any case, a save that failed or was cancelled leads to the
    // question again. No answer, or dialogs that must end, stops the loop too.
    if (!answer || window == PageWindow::kMayStay || MustDialogsEnd()) break;
  }
  if (isSettled || window == PageWindow::kCloses) quit.GoOn();
  return isSettled;
}

}  // namespace zv
