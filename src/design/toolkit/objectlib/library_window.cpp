/*
 * Shows each open library in a window of its own and carries out the commands on its objects. Menu
 * commands, a double click and the area's requests to delete end up in DoCommand, which asks
 * GetCommandState first; dropped objects go straight to TakeParcel. Changes go to the library, and
 * Finish then shows its error, the objects that are there now and the texts. Opening looks through
 * the list of open windows, so that a library isn't shown twice.
 */
#include "design/toolkit/objectlib/library_window.h"

#include <algorithm>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "design/common/design_commands.h"
#include "design/common/design_document.h"
#include "design/toolkit/objectlib/library_choice.h"
#include "design/toolkit/objectlib/library_chooser.h"
#include "lang/interp/process/document_choice.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/scheduler/click_host.h"
#include "platform/draw/draw_screen.h"
#include "platform/ui/sound.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_windows.h"
#include "resources/design/toolkit.h"
#include "shell/design_windows.h"
#include "shell/dialog_class.h"
#include "shell/windows_menu.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

constexpr OSType kWindowKind = "ObjL"_4, kDocumentType = "ZvLB"_4;
constexpr char kArea[] = "vPlugArea", kCount[] = "vCount", kName[] = "vObjectName";

void TellError(TextId text, OSErr error) { ShowErrorDialog(TextOf(text), {}, {}, error); }

class CObjectLibWindow;
// Owns nothing: a window enters itself when it is made and leaves when it is destroyed.
std::vector<CObjectLibWindow*> gOpenLibraries;

class CObjectLibWindow final : public ADialZv,
                               public DesignDocument,
                               private CObjectLibPlugIn::Host {
 public:
  explicit CObjectLibWindow(std::unique_ptr<CObjectLibDoc> itsLibrary)
      : ADialZv("ObjectLibrary"),
        DesignDocument(kWindowKind, NextNumber()),
        fLibrary(std::move(itsLibrary)) {
    SetWindowType(kZoomableDocument);
    gOpenLibraries.push_back(this);
  }
  // The areas have references to fLibrary and to this window as their host, so they must end in
  // the body, before the members are destroyed.
  ~CObjectLibWindow() override {
    EndDialogAreas(Context());  // they show the objects that are here
    std::erase(gOpenLibraries, this);
  }

  const CObjectLibDoc& GetLibrary() const { return *fLibrary; }

  // --- The document. Each change is stored at once. ---

  WindowRef GetWindow() override { return Context().form ? Context().form->GetWindow() : nullptr; }
  bool IsChanged() override { return false; }
  bool Save() override { return true; }
  bool Close(bool) override {
    CloseAlone();
    return true;
  }

  std::optional<CommandState> GetCommandState(int32_t command) override {
    const bool hasObject = Selected() != nullptr, isWritable = fLibrary->IsWritable();
    switch (command) {
      case kCloseCommand: return CommandState{};
      case kUndoDesignCommand: return GetUndoState(fLibrary->GetSteps());
      case kRedoDesignCommand: return GetRedoState(fLibrary->GetSteps());
      case kCopyDesignCommand: return CommandState{hasObject};
      case kPasteDesignCommand: return CommandState{isWritable && ClipboardHasObjects()};
      case kCutDesignCommand:
      case kClearDesignCommand:
      case kRenameLibraryObjectCommand: return CommandState{isWritable && hasObject};
      default: return {};
    }
  }

  bool DoCommand(int32_t command) override {
    // No state means that the command isn't one of this window, and false lets the caller know.
    // One that is known but not possible now beeps and counts as done. Copy, Remove and Rename
    // rely on this test: they use Selected() without looking for null.
    const auto state = GetCommandState(command);
    if (!state) return false;
    if (!state->isPossible) return SysBeep(1), true;
    switch (command) {
      case kCloseCommand: return Close(true);
      case kUndoDesignCommand: Finish(fLibrary->Undo(), Chooser()->GetSelectedIndex()); break;
      case kRedoDesignCommand: Finish(fLibrary->Redo(), Chooser()->GetSelectedIndex()); break;
      case kCopyDesignCommand: Copy(); break;
      case kPasteDesignCommand:
        if (const auto parcel = GetObjectsOfClipboard()) TakeParcel(*parcel);
        break;
      // Copies first, as the object is gone after Remove.
      case kCutDesignCommand: Copy(); [[fallthrough]];
      case kClearDesignCommand: Remove(); break;
      default: Rename(); break;
    }
    return true;
  }

  // --- The dialog ---

  VPlugIn* NewAreaObject(const VString&, const AreaPlace& place) override {
    return new CObjectLibPlugIn(place, *this, *this, fLibrary);
  }
  intptr_t HandleMessage(VObject*, int32_t message, intptr_t) override {
    if (message == kLibrarySelectMessage) Update();
    // Goes through the command, so a library that is only read beeps instead of asking for a name.
    if (message == kLibraryOpenMessage) DoCommand(kRenameLibraryObjectCommand);
    return 0;
  }

 private:
  static constexpr int16_t kZoomableDocument = 8;
  static int16_t NextNumber() {
    static int16_t last = 0;
    return ++last;
  }

  CObjectLibChooser* Chooser() {
    auto* area = static_cast<CObjectLibPlugIn*>(GetArea(kArea));
    return area ? &area->GetChooser() : nullptr;
  }
  const LibraryObject* Selected() { return Chooser() ? Chooser()->GetSelected() : nullptr; }

  void InitObjects() override { ShowState(); }
  int32_t HandleHit(DialogHit&) override { return 0; }
  void DoCommand(int16_t menu, int16_t item, uint16_t) override {
    DesignMenuCommand(MenuCommand(menu, item));
  }

  void Update() {
    BeginDialogUpdate(Context());
    ShowState();
    EndDialogUpdate(Context());
  }

  void ShowState() {
    const size_t count = fLibrary->GetObjects().size();
    VText number(PView(TextOf(count == 1 ? kOneLibraryObjectText : kCountLibraryObjectsText)));
    number.SubstituteArgs({static_cast<int32_t>(count)});
    PStr<255> text;
    number.ToPString(text);
    const bool isWritable = fLibrary->IsWritable();
    SetDialogTextVariable(Context(), kCount,
                          isWritable ? text : PStr<255>(TextOf(kOnlyToTakeOutText)));
    const LibraryObject* object = Selected();
    const std::string hint = count == 0 && isWritable
                                 ? TextOf(kLibraryIsEmptyText)
                                 : std::string(PView(fLibrary->GetDocument().name));
    SetDialogTextVariable(Context(), kName, object ? std::string(object->name.View()) : hint);
  }

  // At the right of the screen, where a form beside it stays in view.
  Rect GetDefaultRect() override {
    // With available bounds from 25 to 1050 down and a right edge at 1680, the window gets top 49,
    // left 1479, bottom 609 and right 1676. If the screen ended at 500, the bottom would be 496
    // instead.
    constexpr int16_t kWidth = 197, kTop = 24, kHeight = 560, kGap = 4;
    Rect screen{};
    if (GetAvailableWindowPositioningBounds(GetMainDevice(), &screen) != 0) return {};
    return {ClampToPort(screen.top + kTop), ClampToPort(screen.right - kWidth - kGap),
            std::min(ClampToPort(screen.top + kTop + kHeight), ClampToPort(screen.bottom - kGap)),
            ClampToPort(screen.right - kGap)};
  }

  // Shows what there is afterwards. `selected`: its place.
  void Finish(OSErr error, int32_t selected) {
    // Goes on after an error as well, since the library may have taken up another document by then
    // and its objects have to be shown.
    if (error != 0) TellError(kLibraryNotChangedText, error);
    const auto count = static_cast<int32_t>(fLibrary->GetObjects().size());
    // A place beyond the end moves to the last object: after the third of three is deleted, 3
    // becomes 2. After the last remaining one it becomes 0, which selects none.
    if (Chooser()) Chooser()->ShowObjects(std::min(selected, count));
    Update();
  }

  void Copy() {
    PutOnClipboard(fLibrary->Pack(*Selected()), fLibrary->DrawPreview(*Selected()).get());
  }
  void TakeParcel(const ObjectParcel& parcel) override {
    // Must come before the count is read: the new object is the last one, so the count is its
    // place.
    const OSErr error = fLibrary->Add(parcel);
    Finish(error, static_cast<int32_t>(fLibrary->GetObjects().size()));
  }
  void DeleteSelected() override {
    // This comes from the area and not through a command, so it is tested here, before the
    // question is asked. DoCommand tests again.
    const LibraryObject* object = Selected();
    if (object && fLibrary->IsWritable() &&
        AlertDelete(GetWindow(), kAskDeleteLibraryObjectText, {PView(object->name)}))
      DoCommand(kClearDesignCommand);
  }
  void Remove() {
    const int32_t place = Chooser()->GetSelectedIndex();
    const OSErr error = fLibrary->Remove(Selected()->id);
    Finish(error, place);
  }
  void Rename() {
    const int32_t place = Chooser()->GetSelectedIndex();
    PStr<255> name(Selected()->name.View());
    // Name and id are copied before the dialog, and the change goes by id, so nothing depends on
    // the object's address afterwards. Cancelling or an empty name changes nothing.
    const int16_t object = Selected()->id;
    if (!AskTextDialog(TextOf(kLibraryNamePromptText), name, GetWindow()) || name.IsEmpty()) return;
    Finish(fLibrary->Rename(object, name), place);
  }
  void ShowMenu() override {
    constexpr int16_t kMenu = 600;
    const OwnedMenu menu = LoadCommandMenu(kMenu);
    if (!menu) return;
    Point mouse;
    GetGlobalMouse(&mouse);
    PopUpCommandMenu(menu.get(), mouse, *this);
  }

  std::unique_ptr<CObjectLibDoc> fLibrary;  // never null
};

bool ShowIfOpen(const std::function<bool(const CObjectLibDoc&)>& isIt) {
  const auto open = std::ranges::find_if(
      gOpenLibraries, [&](CObjectLibWindow* window) { return isIt(window->GetLibrary()); });
  if (open != gOpenLibraries.end()) SelectWindowEntry((*open)->GetWindow());
  return open != gOpenLibraries.end();
}

}  // namespace

void OpenObjectLibrary(const FSSpec& document) {
  // Compared before opening, because a second hold on a document that is open for changes here
  // would be refused, and the library would come up as only read.
  if (ShowIfOpen([&](const CObjectLibDoc& open) { return open.GetDocument() == document; })) return;
  OSErr error = 0;
  auto library = CObjectLibDoc::Open(document, error);
  if (!library) return TellError(kIsNoLibraryText, error);
  // Finds a copy of an open library under another name. Libraries without an identity are left
  // out, or any two of them would count as the same one.
  const bool isOpen = !library->GetIdentity().empty() &&
                      ShowIfOpen([identity = library->GetIdentity()](const CObjectLibDoc& open) {
                        return open.GetIdentity() == identity;
                      });
  if (isOpen) return;
  // Asked now, as the window takes the library over in the next line.
  const bool isWritable = library->IsWritable();
  auto window = std::make_unique<CObjectLibWindow>(std::move(library));
  // When the window doesn't open, the pointer still owns it and destroys it together with the
  // library, which gives up its hold.
  if (!window->OpenModeless()) return;
  const WindowRef shown = window.release()->GetWindow();  // deletes itself
  const PStr<255> title(TextOf(kLibraryTitleText) + ": " + std::string(PView(document.name)));
  SetWTitle(shown, title);
  if (isWritable) SetWindowDesignKind(shown, kWindowKind);
  RebuildWindowsMenu();
}

void NewObjectLibrary() {
  const std::string name = TextOf(kNewLibraryNameText) + ".ZIL";
  const auto chosen =
      SelectDocumentToSave({.defaultName = name, .type = kDocumentType, .setDocument = false});
  if (!chosen) return;
  // Create refuses documents that are held, but a window that only reads has no hold. So the
  // windows are asked as well, before the file is replaced under one of them.
  const bool isOpen = std::ranges::any_of(gOpenLibraries, [&](CObjectLibWindow* window) {
    return window->GetLibrary().GetDocument() == chosen->file;
  });
  const OSErr error = isOpen ? kErrBusy : CObjectLibDoc::Create(chosen->file);
  if (error != 0) return TellError(kLibraryNotMadeText, error);
  OpenObjectLibrary(chosen->file);
}

void OpenObjectLibraryDialog() {
  const auto chosen = SelectDocumentToOpen({.kind = kDocumentType, .setDocument = false});
  if (chosen) OpenObjectLibrary(chosen->file);
}

void InstallObjectLibraries() {
  gClickHost.TakesFirstPress = [](WindowRef pressed) {
    // Looks through the list at each press, so windows that are opened later count without being
    // registered here.
    return std::ranges::any_of(gOpenLibraries, [pressed](CObjectLibWindow* library) {
      return library->GetWindow() == pressed;
    });
  };
  InstallUserLibraries();
  RegisterDesignCommand({.command = kNewObjectLibraryCommand, .run = NewObjectLibrary});
  RegisterDesignCommand({.command = kOpenObjectLibraryCommand, .run = OpenObjectLibraryDialog});
}

}  // namespace zv
