/*
 * Shows the library's pictures as a list and lets the selected one be drawn in, cell by cell if it
 * has cells. The base page drives the list and calls back here for its objects; LoadPicture turns
 * the stored bytes into fPicture, which the editor draws in and reports on through the PictureHost
 * calls. A change must first pass MayChange, which takes a lock, and StoreDrawing writes the dots
 * back and lets the lock go. fStored keeps the bytes last read or stored, so that a change made
 * elsewhere can be told from the user's own. ShowState derives the buttons from all this after
 * each change.
 */
#include <algorithm>
#include <memory>
#include <string>

#include "data/assets/picture_library.h"
#include "data/pseudores/edit_lock.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "design/common/design_commands.h"
#include "design/toolkit/iconeditor/editor_area.h"
#include "design/toolkit/named_objects_page.h"
#include "design/toolkit/pictures/picture_dialogs.h"
#include "design/toolkit/pictures/picture_edits.h"
#include "design/toolkit/pictures/picture_tools.h"
#include "design/toolkit/pictures/thumbnails.h"
#include "design/toolkit/toolkit_changes.h"
#include "design/toolkit/toolkit_pages.h"
#include "forms/model/runtime/form_events.h"
#include "lang/interp/process/document_choice.h"
#include "lang/interp/process/error_dialogs.h"
#include "net/protocol/resource_types.h"
#include "platform/base/bytes.h"
#include "platform/base/text_memory.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/ui/sound.h"
#include "resources/design/toolkit.h"
#include "shell/save_question.h"
#include "toolbox/controls/look/row_colours.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/graphics/pictures/image_transfer.h"
#include "toolbox/graphics/pictures/picture_scan.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/screen/port_help.h"
#include "toolbox/system/files/clipboard.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

constexpr ResType kPictureType = "PICT"_4;
constexpr char kList[] = "ext_ListImage", kArea[] = "r_edit", kSort[] = "bat_pl_mode_tri",
               kDisplay[] = "bat_pl_mode_affichage", kImport[] = "bat_bOpen", kInfo[] = "bat_bInfo",
               kFillNow[] = "bFillNow", kCells[] = "chkCells", kPrevious[] = "bPrevious",
               kNext[] = "bNext", kPlay[] = "bPlay", kInsert[] = "bInsert", kRemove[] = "bRemove",
               kSize[] = "bSize", kPlace[] = "vPlace", kSizeText[] = "vSize";

// Display 1 gives 48 dots; any other value, such as the 2 that Load sets, gives 16.
int ThumbnailSize(int32_t display) {
  constexpr int kLarge = 48, kSmall = 16;
  return display == 1 ? kLarge : kSmall;
}

// How each user has left the list.
struct PageSettings {
  // In display, 1 stands for large thumbnails and 2 for small ones; in sort, 1 is by name and 2 by
  // number.
  int32_t display = 1, sort = 1;  // items of their menus

  int32_t unknown[2] = {};  // of other programs, and kept

  static constexpr ResType kType = "plpr"_4;
  static constexpr uint32_t kVersion = "0002"_4, kWithoutSort = "0001"_4;

  // The fields are assigned only after Ok has confirmed the whole read, so a record that is
  // absent, too short or of another version leaves the defaults as they are.
  void Load() {
    const StPseudoResFile structure(StructurePseudoResFile());
    const Handle stored = GetPseudoResource(kType, GetCurrentUserId());
    if (!stored) return;
    ByteReader bytes(BytesOfHandle(stored));
    const uint32_t version = bytes.U32();
    if (version != kVersion && version != kWithoutSort) return;
    const int16_t isList = bytes.S16();
    bytes.Skip(2);
    const int32_t first = bytes.S32(), second = bytes.S32();
    // A record of the older version has no such field; reading it there would run past the end and
    // make Ok fail. Zero means sorted by name.
    const int32_t byNumber = version == kVersion ? bytes.S32() : 0;
    if (!bytes.Ok()) return;
    unknown[0] = first;
    unknown[1] = second;
    display = isList ? 2 : 1;
    sort = byNumber ? 2 : 1;
  }
  // Writes the fields in the order in which Load reads them. Display 2 becomes a 1 in the first
  // half word, which Load turns into 2 again; the second half word is one that Load skips.
  void Store() const {
    ByteWriter bytes;
    bytes.U32(kVersion);
    bytes.U16(display == 2);
    bytes.U16(1);
    for (const int32_t value : unknown) bytes.U32(static_cast<uint32_t>(value));
    bytes.U32(sort == 2);
    const StPseudoResFile structure(StructurePseudoResFile());
    std::ignore = PutPseudoResource(bytes.View(), kType, GetCurrentUserId());
  }
};

// The editor area gets this page as its PictureHost, through a private base, so nobody else can
// make those calls on the page.
class PicturesPage final : public NamedObjectsPage, private PictureHost {
 public:
  PicturesPage()
      : NamedObjectsPage({.page = kPicturesPage,
                          .form = "BAT_Dialog_4",
                          .list = kList,
                          .name = "bat_pict_name",
                          .longestName = 31,
                          .nameOfNew = kNewPictureNameText,
                          .opensName = false,
                          .kind = DesignKind::kPicture}) {
    fSettings.Load();
    fThumbnails.SetSize(ThumbnailSize(fSettings.display));
    // DrawRow is a static function without a page of its own, and finds the thumbnails through
    // this pointer.
    gShown = this;
  }
  ~PicturesPage() override {
    EndDialogAreas(Context());  // they show the picture that is here
    // A newer page may have set the pointer to itself by now, and that one has to stay.
    if (gShown == this) gShown = nullptr;
  }

  // The drawing goes first: if the user cancels there, the base page isn't asked and the caller
  // must stay on the page.
  bool FinishTyping() override { return LeaveDrawing() && NamedObjectsPage::FinishTyping(); }

  ShowAgain TakeUnsaved() override {
    if (!HasDrawn()) return NamedObjectsPage::TakeUnsaved();
    // The editor has a plain pointer to the picture, so it lets go before the picture is moved out
    // of the page.
    if (Editor()) Editor()->SetPicture(nullptr);
    // The unique pointer is wrapped in a shared one so that the function returned can be copied.
    // Its call moves the picture out, so it serves for one call.
    const auto drawn = std::make_shared<std::unique_ptr<EditedPicture>>(std::move(fPicture));
    return [id = fEdited, name = fName, before = fStored, drawn](ToolKitWindow& page) {
      static_cast<PicturesPage&>(page).DrawAgain(id, name, before, std::move(*drawn));
    };
  }

  VPlugIn* NewAreaObject(const VString&, const AreaPlace& place) override {
    return new IconEditorArea(place, *this, this);
  }

 private:
  IconEditorArea* Area() { return static_cast<IconEditorArea*>(GetArea(kArea)); }
  // Null while the dialog has no drawing area; code that can run at such a time has to test it.
  PictureEditorView* Editor() { return Area() ? &Area()->GetEditor() : nullptr; }

  // --- The list ---

  std::vector<PageObject> ListObjects() override {
    std::vector<PageObject> objects = ListTableObjects(kPictureTable);
    // The sort is stable, so pictures with equal names keep the order in which the table lists
    // them.
    std::ranges::stable_sort(objects, [this](const PageObject& a, const PageObject& b) {
      return fSettings.sort == 2 ? a.id < b.id
                                 : CompareKeyStrings(a.name, b.name) == kFirstTextBefore;
    });
    return objects;
  }

  // Rows are 4 dots higher than the thumbnail: 52 or 20. The size must therefore be set before the
  // list is built.
  void PrepareList(HList& list) override {
    constexpr int kGap = 4;
    list.options.minimumRowHeight = static_cast<int16_t>(fThumbnails.GetSize() + kGap);
  }
  void PrepareRow(HListItem& row) override { row.draw = DrawRow; }

  static void DrawRow(const HListRowDrawing& row) {
    if (!gShown) return;
    Thumbnails& thumbnails = gShown->fThumbnails;
    const int size = thumbnails.GetSize(), left = row.textArea.left + 2;
    const int height = row.textArea.bottom - row.textArea.top;
    DrawRowGround(row.textArea, row.isSelected ? RowState::kSelected : RowState::kPlain);
    const auto id = static_cast<int16_t>(row.item.id);
    thumbnails.Draw(id, {static_cast<int16_t>(row.textArea.top + (height - size) / 2),
                         static_cast<int16_t>(left)});
    const std::string number = std::to_string(id);
    const PStr<31> shown(number);
    // The number stands at the right and the name is clipped before it. With a text area from 0 to
    // 200, thumbnails of 48 and a number 20 wide, numberLeft is 176; the name starts at 56 and may
    // be 114 wide, so it ends 6 dots before the number.
    const int numberLeft = row.textArea.right - StringWidth(shown) - 4;
    MoveTo(left + size + 6, row.pen.v);
    DrawStringClipped(row.item.text, numberLeft - left - size - 12);
    MoveTo(numberLeft, row.pen.v);
    DrawString(shown);
  }

  // The picture starts as new dots of the size the user has chosen. The id is set only when the
  // library has taken it.
  bool MakeObject(PView name, const PageObject*, int32_t& id) override {
    PictureProperties picture;
    picture.entry.name = name;
    picture.entry.id = ProposePictureId();
    if (!AskForPicture(picture, true)) return false;
    return AddPicture(picture, PictureOfDots(Dots(picture.width, picture.height)), id);
  }
  bool AddPicture(PictureProperties& picture, const OwnedHandle& bytes, int32_t& id) {
    constexpr int16_t kNoMemory = -108, kNotMade = 44;
    // A null handle is taken as lack of memory and reported here, so callers can pass the result
    // of PictureOfDots without a test.
    if (!bytes) return ShowErrorText(kNotMade, kNoMemory), false;
    if (!AddPictureToLibrary(picture.entry, BytesOfHandle(bytes.get()))) return false;
    id = picture.entry.id;
    return true;
  }
  bool RenameObject(const PageObject& object, PView name, int32_t&) override {
    return RenameTableObject(kPictureTable, kRenamePictureStepText, object, name);
  }
  bool DeleteObject(const PageObject& object) override {
    if (!AlertDelete(GetWindow(), kAskDeletePictureText, {PView(object.name)})) return false;
    // Editor, steps and lock let go before the library is asked, so nothing is left pointing to a
    // deleted picture. If the deletion fails, the picture is loaded as it is stored; steps that
    // weren't stored are gone by then.
    ForgetDrawing();
    const auto id = static_cast<int16_t>(object.id);
    if (DeletePictureFromLibrary(id, object.name)) return true;
    LoadPicture(id);
    return false;
  }

  // --- The picture that is edited ---

  void ShowDetails(const PageObject* object) override {
    // Pictures may have changed since their thumbnails were made, so each is made again when its
    // row next draws.
    fThumbnails.Forget();
    const auto id = static_cast<int16_t>(object ? object->id : 0);
    const bool isDrawn = HasDrawn();
    // Another row was chosen while something drawn isn't stored. If it can be neither stored nor
    // dropped, the selection goes back to the picture that is edited.
    if (id != fEdited && isDrawn && !KeepDrawing()) return ReturnTo(fEdited);
    // The same picture keeps its steps while it has unsaved ones or while the stored bytes and
    // cells are still the same. Only a change from elsewhere leads to a new load, which drops the
    // steps.
    if (id == fEdited && (isDrawn || !HasChangedElsewhere())) return ShowState();
    LoadPicture(id);
  }

  // Of what was drawn in a picture that has gone, or can't be stored, another one can be made.
  bool KeepDrawing() {
    // While the picture is still in the library this is the usual way of leaving it; the rest is
    // for one that has been deleted meanwhile.
    const bool isThere = GetLibraryPicture(fEdited) != nullptr;
    if (isThere) return LeaveDrawing();
    PictureProperties picture;
    picture.entry = {PStr<31>(fName.View()), 0, fPicture->grid};
    int32_t id = 0;
    if (AlertFormat(GetWindow(), kAskKeepDrawingText, {PView(fName)})) {
      // If the new picture can't be added, the drawing is kept and the caller stays. A user who
      // declines the question loses it below.
      if (!AddPicture(picture, PictureOfDots(fPicture->GetSeen()), id)) return false;
    }
    ForgetDrawing();
    return true;
  }

  // With its steps. Of one that is another now, or gone, a new one can be made.
  void DrawAgain(int16_t id, PView name, std::string_view before,
                 std::unique_ptr<EditedPicture> drawn) {
    SelectObject(id);
    // The steps fit only the bytes they were made on, and going on with them needs the lock that
    // MayChange takes. In all other cases the dots are offered as a new picture, without their
    // steps.
    if (fEdited != id || fStored != before || !MayChange())
      return TakePicture(PictureOfDots(drawn->GetSeen()), name, drawn->grid, true);
    fPicture = std::move(drawn);
    if (Editor()) Editor()->SetPicture(fPicture.get());
    ShowState();
    ShowReason(TextOf(kNotStoredWhenLostText));
  }

  // Whoever can't store what he has drawn may leave without it.
  bool LeaveDrawing() {
    // The first attempt is made without a question, unless the last one was refused. After that
    // the question comes back until the drawing is stored, dropped or the user cancels.
    if (!fIsRefused && StoreDrawing()) return true;
    for (;;) {
      switch (AskSaveRecord(GetWindow(), "ice_SavePicture")) {
        case SaveAnswer::kCancel: return false;
        // Loading the stored picture again is what throws away the drawing and its lock.
        case SaveAnswer::kDontSave: return LoadPicture(fEdited), true;
        case SaveAnswer::kSave:
          if (StoreDrawing()) return true;
      }
    }
  }

  // The cells are compared as well, because they are stored apart from the picture's bytes and can
  // change alone.
  bool HasChangedElsewhere() const {
    return BytesOfStored(fEdited) != fStored ||
           (fPicture && ReadPictureGrid(fEdited) != fPicture->grid);
  }
  // Number 0 and a picture that isn't there both give an empty text, so one that is deleted
  // elsewhere shows up as a difference from fStored.
  static std::string BytesOfStored(int16_t id) {
    const Handle stored = id == 0 ? nullptr : GetLibraryPicture(id);
    return std::string(stored ? BytesOfHandle(stored) : std::string_view());
  }

  // The number is passed by value because callers hand in fEdited, which ForgetDrawing sets to 0.
  // The name comes from the selected row, so the selection must already be on this picture.
  void LoadPicture(int16_t id) {
    ForgetDrawing();
    fEdited = id;
    fStored = BytesOfStored(id);
    fName = GetSelected() ? GetSelected()->name : PStr<80>();
    // Without dots, for number 0 or a picture that can't be turned into them, fPicture stays null
    // and ShowState turns off the buttons that need one.
    if (std::optional<Dots> dots = DotsOfPicture(id == 0 ? nullptr : GetLibraryPicture(id))) {
      CellGrid grid = ReadPictureGrid(id);
      // Stored cells that don't fit the size of the picture are replaced by the default grid,
      // since the cell buttons reckon with the grid.
      if (!IsGridPossible(dots->width, dots->height, grid)) grid = {};
      fPicture = std::make_unique<EditedPicture>(std::move(*dots), grid);
    }
    if (Editor()) Editor()->SetPicture(fPicture.get());
    ShowState();
  }

  // The editor is detached before the picture it points to is freed.
  void ForgetDrawing() {
    if (Editor()) Editor()->SetPicture(nullptr);
    fPicture.reset();
    fLock.reset();
    fEdited = 0;
    fIsRefused = false;
  }

  bool StoreDrawing() {
    // The outcome is remembered, so that after a refusal LeaveDrawing asks the user at once and
    // doesn't first repeat the same attempt.
    fIsRefused = !TryToStoreDrawing();
    return !fIsRefused;
  }
  bool TryToStoreDrawing() {
    constexpr int16_t kNoMemory = -108, kNotStored = 44;
    // With nothing to store this succeeds and still gives up a lock that MayChange took for a
    // change that never came.
    if (!HasDrawn()) return fLock.reset(), true;
    const OwnedHandle picture = PictureOfDots(fPicture->GetSeen());
    if (!picture) return ShowErrorText(kNotStored, kNoMemory), false;
    // On failure the steps and the lock stay, so the user can go on drawing or try again.
    if (!StoreDrawnPicture(fEdited, BytesOfHandle(picture.get()), fPicture->grid)) return false;
    fPicture->steps.MarkSaved();
    // Without this, HasChangedElsewhere would take the user's own stored drawing for somebody
    // else's change.
    fStored = BytesOfHandle(picture.get());
    fLock.reset();
    return true;
  }

  // --- What the editor asks and tells ---

  bool AsksFirst() override {
    // The question comes only before the first change, while no lock is held, and only for a
    // picture that is neither marked as made of dots nor made of images.
    return !fLock && !IsPictureOfDots(fEdited) && !IsPictureOfImages(fStored);
  }
  // From the first dot on nobody else changes it.
  bool MayChange() override {
    // A lock that is held answers for the rights and the question too, so neither is repeated with
    // each dot.
    if (fLock) return true;
    if (!HasRight()) return false;
    if (AsksFirst() && !AlertFormat(GetWindow(), kAskDrawInPictureText, {PView(fName)}))
      return false;
    const StPseudoResFile structure(StructurePseudoResFile());
    // The lock is local until every test has passed; an early return frees it. The stored bytes
    // are compared only once it is held, because before that somebody could still change them
    // after the comparison.
    auto lock = std::make_unique<EditLock>(kPictureType, fEdited);
    if (!lock->IsHeld()) {
      ShowAlreadyEditedAlert(kPictureType, fEdited);
      return false;
    }
    // Somebody has just changed it, which is shown before it is drawn in.
    if (BytesOfStored(fEdited) != fStored) return LoadPicture(fEdited), false;
    fLock = std::move(lock);
    return true;
  }
  void PictureChanged() override {
    Update([this] { ShowState(); });
  }
  void InkChanged() override {
    Update([this] { ShowState(); });
    if (Area()) Area()->ShowInk();
  }
  void ShowPlace(std::optional<DotRect> shape) override {
    std::string text;
    // A shape from 3, 5 to 11, 9 gives "3, 5   8 x 4"; a single dot gives its place alone, and no
    // shape gives an empty text.
    if (shape) {
      text = std::to_string(shape->left) + ", " + std::to_string(shape->top);
      const int width = shape->right - shape->left, height = shape->bottom - shape->top;
      if (width > 1 || height > 1)
        text += "   " + std::to_string(width) + " x " + std::to_string(height);
    }
    // The exchange keeps the new text and compares the old one, so the dialog is touched only when
    // the text differs.
    if (std::exchange(fShownPlace, text) != text)
      Update([&] { SetDialogTextVariable(Context(), kPlace, text); });
  }
  bool AskForText(EditedText& text) override { return zv::AskForText(text); }

  template <class Change>
  void Update(const Change& change) {
    BeginDialogUpdate(Context());
    change();
    EndDialogUpdate(Context());
  }

  void ShowState() {
    PictureEditorView* editor = Editor();
    if (!editor) return;
    ShowPictureTools(Context(), *editor);
    const bool hasCells = fPicture && fPicture->HasCells();
    // Previous and next need one cell to start from. While the cells play, what would change the
    // cell or the size is off, but the play button stays on, as it also stops them.
    const bool isInCell = hasCells && fPicture->cell != kWholePicture;
    SetDialogNumVariable(Context(), kCells, isInCell);
    const bool plays = editor->IsPlaying();
    EnableObject(kPlay, hasCells);
    for (const char* part : {kPrevious, kNext}) EnableObject(part, isInCell && !plays);
    for (const char* part : {kCells, kRemove}) EnableObject(part, hasCells && !plays);
    for (const char* part : {kInsert, kSize}) EnableObject(part, fPicture && !plays);
    for (const char* part : {kInfo, kArea}) EnableObject(part, fPicture != nullptr);
    EnableObject(kFillNow, fPicture && fPicture->selection);
    SetDialogTextVariable(Context(), kSizeText, DescribeSize());
  }

  std::string DescribeSize() const {
    if (!fPicture) return {};
    std::string text =
        std::to_string(fPicture->dots.width) + " x " + std::to_string(fPicture->dots.height);
    const CellGrid grid = fPicture->grid;
    if (fPicture->HasCells())
      text += "  (" + std::to_string(grid.columns) + " x " + std::to_string(grid.lines) + ")";
    // Cells count from 0 inside and from 1 for the user: 96 x 32 dots in 3 by 1 cells with cell 1
    // shown give "96 x 32  (3 x 1)  2".
    if (fPicture->cell != kWholePicture) text += "  " + std::to_string(fPicture->cell + 1);
    return text;
  }

  // --- Buttons ---

  int32_t HandleHit(DialogHit& hit) override {
    // The page's own objects are handled first, but the hit goes on to the base page in each case,
    // also when one of them was hit.
    if (!hit.ended && Editor()) {
      const struct {
        const char* button;
        void (PicturesPage::*run)();
      } buttons[] = {{kImport, &PicturesPage::Import},      {kInfo, &PicturesPage::ChangeSettings},
                     {kFillNow, &PicturesPage::FillNow},    {kCells, &PicturesPage::SwitchCells},
                     {kPrevious, &PicturesPage::Previous},  {kNext, &PicturesPage::Next},
                     {kPlay, &PicturesPage::Play},          {kInsert, &PicturesPage::InsertCells},
                     {kRemove, &PicturesPage::RemoveCells}, {kSize, &PicturesPage::ChangeSize}};
      for (const auto& [button, run] : buttons)
        if (IsHitObject(button)) (this->*run)();
      TakePictureTool(Context(), hit.object, *Editor());
      if (IsHitObject(kSort) || IsHitObject(kDisplay)) TakeSettings();
    }
    return NamedObjectsPage::HandleHit(hit);
  }

  void TakeSettings() {
    fSettings.sort = GetDialogNumVariable(Context(), kSort);
    fSettings.display = GetDialogNumVariable(Context(), kDisplay);
    fSettings.Store();
    // The size is set before the list is built anew, because PrepareList takes the row height from
    // the thumbnails.
    fThumbnails.SetSize(ThumbnailSize(fSettings.display));
    ShowListAnew();
  }

  void InitObjects() override {
    SetDialogNumVariable(Context(), kSort, fSettings.sort);
    SetDialogNumVariable(Context(), kDisplay, fSettings.display);
    PreparePictureTools(Context());
    NamedObjectsPage::InitObjects();
  }

  void Import() {
    constexpr int16_t kNotRead = 79;
    // What is drawn or typed must be settled before another picture is made and selected.
    if (!FinishTyping()) return;
    const std::optional<ChosenDocument> chosen =
        SelectDocumentToOpen({.kind = kPictureType, .setDocument = false});
    if (!chosen) return;
    int32_t error = 0;
    OwnedHandle picture = ImportPictureFromFile(chosen->file, &error);
    if (!picture) return ShowErrorText(kNotRead, static_cast<int16_t>(error));
    std::string_view name = PView(chosen->file.name);
    // The name is proposed without its ending: "Logo.pict" becomes "Logo". Without a dot, rfind
    // gives npos and substr keeps the whole name.
    TakePicture(std::move(picture), name.substr(0, name.rfind('.')), {}, true);
  }

  // The user may change what is proposed, or do without it. The picture stays as it came unless
  // its size changes.
  void TakePicture(OwnedHandle picture, PView name, CellGrid grid, bool isDots) {
    const std::optional<Dots> dots = DotsOfPicture(picture.get());
    // A picture that gives no dots is refused here, before the user is asked for anything.
    if (!dots) return SysBeep(1), ShowReason(TextOf(kPictureTooLargeText));
    if (!IsGridPossible(dots->width, dots->height, grid)) grid = {};
    PictureProperties entry{
        {PStr<31>(name), ProposePictureId(), grid, isDots}, dots->width, dots->height};
    int32_t id = 0;
    if (!AskForPicture(entry, true)) return;
    // At another size the dots are copied to the top left corner and not scaled. The bytes are
    // then made from these dots, so the entry is marked as being of dots.
    if (entry.width != dots->width || entry.height != dots->height) {
      Dots sized(entry.width, entry.height);
      CopyDots(*dots, dots->Frame(), sized, 0, 0);
      picture = PictureOfDots(sized);
      entry.entry.isDots = true;
    }
    if (!AddPicture(entry, picture, id)) return;
    // The list is filled again before the selection, since the new number isn't in it yet.
    Refill();
    SelectObject(id);
  }

  // --- Whole pictures on the clipboard, with their cells ---

  void CopyPicture() {
    // The bytes are read back from the library, so the drawing is stored first. If that is
    // refused, the picture goes to the clipboard as it was last stored.
    std::ignore = StoreDrawing();
    const std::string picture = BytesOfStored(fEdited),
                      settings = PackGrid(fPicture->grid, IsPictureOfDots(fEdited));
    ClearClipboard();
    PutClipboardData(static_cast<int32_t>(picture.size()), kPictureType, picture.data());
    PutClipboardData(static_cast<int32_t>(settings.size()), kPictureSettingsType, settings.data());
  }
  void PastePicture() {
    if (!FinishTyping()) return;
    OwnedHandle picture(NewHandle(0));
    const OwnedHandle settings(NewHandle(0));
    if (!picture || !settings || GetClipboardData(picture.get(), kPictureType) <= 0) return;
    // The result isn't tested, because a picture from another program comes without these
    // settings; the handle then stays empty and so does the text given to GridOfSettings.
    GetClipboardData(settings.get(), kPictureSettingsType);
    const std::string_view stored = BytesOfHandle(settings.get());
    TakePicture(std::move(picture), TextOf(kFromClipboardText), GridOfSettings(stored),
                IsOfDots(stored));
  }

  void ChangeSettings() {
    // The drawing is stored first, since the grid below may be stored directly and the picture
    // then loaded again, which would drop unsaved steps.
    if (!fPicture || !GetSelected() || !StoreDrawing()) return;
    Editor()->SetPlaying(false);
    PictureProperties settings{{PStr<31>(GetSelected()->name.View()), fEdited, fPicture->grid},
                               fPicture->dots.width,
                               fPicture->dots.height};
    if (!AskForPicture(settings, false)) return;
    if (!TypeName(settings.entry.name)) return;
    const CellGrid grid = settings.entry.grid;
    // With the size unchanged no dots are touched: new cells are stored without a step and read
    // back.
    if (settings.width == fPicture->dots.width && settings.height == fPicture->dots.height) {
      if (grid != fPicture->grid && StorePictureGrid(fEdited, grid)) LoadPicture(fEdited);
      return Refill();
    }
    Change(kChangePictureStepText, [&] { SetSize(settings.width, settings.height, grid); });
    std::ignore = StoreDrawing();
    Refill();
  }

  // What the cells show stays in their middle; a picture without cells is scaled.
  void SetSize(int width, int height, CellGrid grid) {
    const Dots& dots = fPicture->dots;
    // The new grid is also used to cut up the old picture if it is possible there; otherwise the
    // picture counts as one cell. From 96 x 32 to 120 x 40 with 3 by 1 cells, each cell becomes 40
    // by 40 and what it shows is centred.
    const CellGrid kept = IsGridPossible(dots.width, dots.height, grid) ? grid : CellGrid();
    std::optional<Dots> sized =
        ArrangeCells(dots, kept, SameCells(kept), width / kept.columns, height / kept.lines,
                     kept.Count() > 1 ? CellFit::kCentred : CellFit::kScaled);
    if (!sized) return;
    fPicture->dots = std::move(*sized);
    fPicture->grid = grid;
    // The cell that was shown may not exist in the new grid.
    fPicture->cell = kWholePicture;
  }

  template <class Edit>
  void Change(TextId name, const Edit& change) {
    if (!fPicture || !MayChange()) return;
    {
      // The inner block ends the edit before the editor is told and the buttons are set, so both
      // see the finished picture. The selection is dropped before the change, as its place may no
      // longer fit.
      PictureEdit edit(*fPicture, GetIndexedString(name).View());
      fPicture->DropSelection();
      change();
    }
    Editor()->PictureHasChanged();
    ShowState();
  }

  void Arranged() {
    // MayChange took the lock before the user was asked. If the dialog was cancelled and nothing
    // else is unsaved, it is given up here, or others would stay shut out.
    if (!HasDrawn()) fLock.reset();
    Editor()->PictureHasChanged();
    ShowState();
  }

  void ChangeCells(bool inserts) {
    // Rights and lock come before the question, so the cells that the user is asked about can't
    // change elsewhere meanwhile.
    if (!fPicture || !MayChange()) return;
    if (const auto plan = AskForCells(fPicture->grid, fPicture->cell, inserts))
      ArrangePicture(*fPicture, *plan, SizeOfCells(*fPicture));
    Arranged();
  }
  void InsertCells() { ChangeCells(true); }
  void RemoveCells() { ChangeCells(false); }

  void ChangeSize() {
    if (!fPicture || !MayChange()) return;
    PictureSize size = SizeOfCells(*fPicture);
    if (AskForSize(size)) ArrangePicture(*fPicture, SameCells(fPicture->grid), size);
    Arranged();
  }

  void FillNow() { Editor()->FillSelectionWithInk(); }
  void Play() {
    Editor()->SetPlaying(!Editor()->IsPlaying());
    ShowState();
  }
  void SwitchCells() {
    // From the whole picture this goes to the first cell, and from any cell back to the whole.
    if (fPicture) ShowCell(fPicture->cell == kWholePicture ? 0 : kWholePicture);
  }
  void Previous() { ShowCell(std::max(fPicture->cell - 1, 0)); }
  // The last cell is the end: of 3 cells, 2 stays 2. Previous stops at 0 in the same way.
  void Next() { ShowCell(std::min(fPicture->cell + 1, fPicture->grid.Count() - 1)); }
  void ShowCell(int cell) {
    // The selection belongs to the cell that was shown, so it is put down before the cell changes.
    Editor()->PutDownSelection();
    fPicture->cell = cell;
    Editor()->PictureHasChanged();
    ShowState();
  }

  // Copy and paste mean whole pictures only while neither the drawing nor a text field has the
  // focus.
  bool IsInList() { return !fDraws && Context().form->GetEditedVariable().IsEmpty(); }

  bool HasDrawn() const { return fPicture && !fPicture->steps.IsSaved(); }

  std::optional<CommandState> GetCommandState(int32_t command) override {
    if (command == kRevertCommand) return CommandState{HasDrawn()};
    const EditCommand edit = EditCommandOf(command);
    if (IsInList() && edit == kEditCopy) return CommandState{fPicture != nullptr};
    if (IsInList() && edit == kEditPaste) return CommandState{MayPaste({kPictureType})};
    // An empty result says that the command isn't this page's. The editor answers while it has the
    // focus, and also without it as long as a lock is held.
    if (edit == 0 || !Editor() || (!fDraws && !fLock)) return {};
    return CommandState{(Editor()->GetEditState() & EditBit(edit)) != 0};
  }
  bool DoPageCommand(int32_t command) override {
    const auto state = GetCommandState(command);
    // A command that the page knows but can't run now returns true as well, so it counts as taken.
    if (!state || !state->isPossible) return state.has_value();
    if (command == kRevertCommand) return LoadPicture(fEdited), true;
    const EditCommand edit = EditCommandOf(command);
    if (IsInList() && edit == kEditCopy) return CopyPicture(), true;
    if (IsInList() && edit == kEditPaste) return PastePicture(), true;
    Editor()->HandleMessage(nullptr, edit, 0);
    return true;
  }

  void HandleDialogEvent(PView object, int32_t event) override {
    if (DialogNameEquals(object, kArea)) {
      // Gaining the focus sets the flag and losing it clears it; other events leave it as it was.
      fDraws = event == kEventGainFocus || (fDraws && event != kEventLoseFocus);
      // Leaving the area stores the drawing. A refusal isn't lost: fIsRefused keeps it for
      // LeaveDrawing.
      if (event == kEventLoseFocus) std::ignore = StoreDrawing();
      return;
    }
    if (DialogNameEquals(object, kList) && event == kEventDoubleClick) return ChangeSettings();
    if (fPicture && Editor() && event == kEventActivate) Editor()->SetPicture(fPicture.get());
    NamedObjectsPage::HandleDialogEvent(object, event);
  }

  static inline PicturesPage* gShown = nullptr;

  PageSettings fSettings;
  Thumbnails fThumbnails{48};
  // Null without a picture or when it gives no dots. The editor holds a plain pointer to it, so it
  // must be detached before this is reset.
  std::unique_ptr<EditedPicture> fPicture;
  bool fDraws = false;      // the editor has the focus
  bool fIsRefused = false;  // the server didn't store what is drawn
  // Held from the first change until the drawing is stored or forgotten.
  std::unique_ptr<EditLock> fLock;
  int16_t fEdited = 0;  // the picture's number; 0: none
  PStr<80> fName;
  std::string fStored;  // as it was read, or stored last
  std::string fShownPlace;
};

}  // namespace

std::unique_ptr<ToolKitWindow> MakePicturesPage() { return std::make_unique<PicturesPage>(); }

}  // namespace zv
