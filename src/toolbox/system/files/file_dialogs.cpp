/*
 * Puts up the platform's dialogs for opening, saving and choosing a folder, and turns their
 * replies into VFile and VFolder objects. Each of the three functions at the end makes a
 * SystemDialogScope, then a DialogRun, asks it one question and reads the answer from it. While
 * NavDialogRun is at work, control comes back through OnEvent and IsShown, which receive the
 * DialogRun as an untyped pointer, so it has to outlive the dialog. The picked filter and the
 * clicked button are written to the caller's filter object and can be read there after the run is
 * gone.
 */
#include "toolbox/system/files/file_dialogs.h"

#include <algorithm>

#include "platform/base/bytes.h"
#include "platform/dialogs/navigation.h"
#include "platform/draw/draw_port.h"
#include "platform/files/catalog.h"
#include "platform/ui/theme_text.h"
#include "platform/ui/ui_controls.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/processes.h"
#include "toolbox/system/files/file_types.h"
#include "toolbox/system/files/system_dialog.h"

namespace zv {
namespace {

// Stands in for the filter's creator when a save dialog gets a format menu of its own, see
// AskForName.
constexpr OSType kNoPlatformItem = "****"_4;

std::u16string TextOf(const VString& text) {
  const UniView view(text);
  return std::u16string(view);
}

// What a file of the filter is saved as.
FileKind KindOf(const VFileFilter* filter) {
  // Only the first type of a filter counts here. It is turned into the platform's type because
  // that is what the dialog deals in.
  if (!filter || filter->GetTypes().empty()) return {};
  const auto& [type, creator] = filter->GetTypes().front();
  return {gFileTypes.PlatformTypeOf(type), creator};
}

// A unique_ptr doesn't call its deleter for null, so a dialog that could not be created needs no
// check of its own.
struct DialogDisposer {
  void operator()(NavDialogRef dialog) const { NavDialogDispose(dialog); }
};
using OwnedDialog = std::unique_ptr<NavDialogObject, DialogDisposer>;

// One dialog while it is up, also what its callbacks work on.
class DialogRun {
 public:
  // Results of an earlier dialog are cleared first, since the same filter object can be used again
  // and 0 means that nothing was picked or clicked.
  explicit DialogRun(VFileDialogFilter& filter) : fFilter(filter) {
    fFilter.SetPickedFilter(0);
    fFilter.SetClickedButton(0);
    // If the user never touches the format menu, this stays the kind of the saved file.
    fKind = KindOf(fFilter.GetFilter(fFilter.GetCurrentFilter()));
  }

  bool AskForFile();
  bool AskForName(const VString& defaultName);
  bool AskForFolder();

  const NavReplyRecord& Reply() const { return fReply; }
  const FileKind& Kind() const { return fKind; }
  std::vector<FSRef> Chosen() const;

 private:
  static constexpr int32_t kButtons = 2;
  static constexpr int16_t kMargin = 12, kButtonWidth = 100, kButtonHeight = 20;

  NavDialogCreationOptions Options(bool isSaving) const;
  bool Run(OSStatus creationResult, NavDialogRef dialog);

  static void OnEvent(NavCallbackMessage message, NavCBRec* record, void* run);
  static Boolean IsShown(const AEDesc& item, const NavFileOrFolderInfo& info, void* run);
  void MakeRoom(NavCBRec& record) const;
  void Start(const NavCBRec& record);
  void PlaceButtons(const NavCBRec& record);
  void Handle(const NavCBRec& record);
  void Pick(const NavMenuItemSpec& item);

  VFileDialogFilter& fFilter;
  // Follows the format menu: each pick replaces it.
  FileKind fKind;
  // Null where the filter has no text for a button. Index 0 holds button number 1.
  ControlRef fControls[kButtons] = {};
  // Filled by Run once the dialog has ended. Chosen reads the selection from it.
  NavReplyRecord fReply;
};

NavDialogCreationOptions DialogRun::Options(bool isSaving) const {
  NavDialogCreationOptions options;
  NavGetDefaultDialogCreationOptions(&options);
  const FileDialogOptions& wanted = fFilter.options;
  const auto set = [&](uint32_t flag, bool on) {
    // Each flag named below is both set and cleared explicitly, so the platform's default survives
    // only for flags that aren't named.
    options.optionFlags = on ? options.optionFlags | flag : options.optionFlags & ~flag;
  };
  set(kNavAllowPreviews, wanted.allowPreviews);
  set(kNavDontResolveAliases, wanted.dontResolveAliases);
  set(kNavAllowOpenPackages, wanted.allowOpenPackages);
  set(kNavSelectAllReadableItem, wanted.selectAllReadable);
  set(kNavAllowMultipleFiles, wanted.allowMultipleFiles);
  set(kNavSupportPackages, wanted.supportPackages);
  set(kNavDontAddTranslateItems, !wanted.translation);
  if (isSaving) {
    set(kNavAllowStationery, wanted.translation);
    set(kNavPreserveFileExtension, true);
  } else {
    set(kNavDontAutoTranslate, !wanted.translation);
  }
  // The menu texts further down are added only for two or more filters. Their order is that of the
  // filters, so an entry's index is the filter's number less one; Start and Pick depend on this.
  const auto& filters = fFilter.GetFilters();
  set(kNavNoTypePopup, wanted.noMenuForOneFilter && filters.size() == 1);

  fFilter.GetPosition(&options.location.h, &options.location.v);
  options.windowTitle = TextOf(fFilter.GetWindowTitle());
  options.message = TextOf(fFilter.GetMessage());
  options.preferenceKey = fFilter.GetPreferenceKey();
  options.parentWindow = fFilter.GetParentWindow();
  // With a parent the dialog blocks only that window, without one the whole application.
  options.modality = options.parentWindow ? kNavWindowModal : kNavAppModal;
  if (filters.size() > 1)
    for (const auto& filter : filters)
      options.popupExtension.push_back(TextOf(filter->GetDescription()));
  return options;
}

bool DialogRun::AskForFile() {
  const auto& filters = fFilter.GetFilters();
  const bool isFiltered =
      filters.size() > 1 || (filters.size() == 1 && !filters[0]->GetTypes().empty());
  NavDialogRef dialog = nullptr;
  const OSStatus error = NavCreateGetFileDialog(Options(false), {}, OnEvent,
                                                isFiltered ? IsShown : nullptr, this, &dialog);
  return Run(error, dialog);
}

bool DialogRun::AskForName(const VString& defaultName) {
  NavDialogCreationOptions options = Options(true);
  options.saveFileName = TextOf(defaultName);
  // The menu texts are there only with several filters. The type still goes along, but the creator
  // gives way to the marker.
  const OSType creator = options.popupExtension.empty() ? fKind.creator : kNoPlatformItem;
  NavDialogRef dialog = nullptr;
  const OSStatus error =
      NavCreatePutFileDialog(options, fKind.type, creator, OnEvent, this, &dialog);
  return Run(error, dialog);
}

bool DialogRun::AskForFolder() {
  NavDialogRef dialog = nullptr;
  const OSStatus error =
      NavCreateChooseFolderDialog(Options(false), OnEvent, nullptr, this, &dialog);
  return Run(error, dialog);
}

bool DialogRun::Run(OSStatus creationResult, NavDialogRef dialog) {
  // Ownership is taken before the result is looked at, so the dialog is disposed of on every way
  // out. The reply is fetched into fReply before that happens.
  const OwnedDialog owner(dialog);
  // The chain stops at the first failure. A cancelled dialog ends without a valid record and so
  // gives false as well.
  return creationResult == 0 && NavDialogRun(dialog) == 0 &&
         NavDialogGetReply(dialog, &fReply) == 0 && fReply.validRecord;
}

std::vector<FSRef> DialogRun::Chosen() const {
  std::vector<FSRef> chosen;
  int32_t count = 0;
  AECountItems(fReply.selection, &count);
  // Apple event lists count from 1. An item that can't be had as an FSRef is left out, so the
  // result may be shorter than the selection, or empty; callers must check for that.
  for (int32_t i = 1; i <= count; ++i) {
    FSRef item;
    if (AEGetNthPtr(fReply.selection, i, "fsrf"_4, &item, sizeof item) == 0) chosen.push_back(item);
  }
  return chosen;
}

Boolean DialogRun::IsShown(const AEDesc& item, const NavFileOrFolderInfo& info, void* run) {
  const VFileDialogFilter& dialog = static_cast<DialogRun*>(run)->fFilter;
  FSRef ref;
  // True means shown. Folders stay visible so that the user can walk through them, and items that
  // aren't file references are not judged.
  if (info.isFolder || AEGetDescData(item, "fsrf"_4, &ref, sizeof ref) != 0) return true;
  if (const VFileFilter* picked = dialog.GetFilter(dialog.GetPickedFilter()))
    return picked->AcceptsItem(ref, &dialog);
  // With no picked filter, one filter that takes the file is enough. The list isn't empty here,
  // because AskForFile installs this callback only when there are filters.
  return std::ranges::any_of(dialog.GetFilters(),
                             [&](const auto& filter) { return filter->AcceptsItem(ref, &dialog); });
}

void DialogRun::OnEvent(NavCallbackMessage message, NavCBRec* record, void* run) {
  // The pointer is the `this` given when the dialog was created. Messages without a case below are
  // ignored.
  DialogRun& self = *static_cast<DialogRun*>(run);
  switch (message) {
    case kNavCBCustomize: return self.MakeRoom(*record);
    case kNavCBStart: return self.Start(*record);
    case kNavCBAdjustRect: return self.PlaceButtons(*record);
    case kNavCBEvent: return self.Handle(*record);
    case kNavCBPopupMenuSelect: return self.Pick(*record->menuItem);
    case kNavCBTerminate: return;
  }
}

void DialogRun::MakeRoom(NavCBRec& record) const {
  VStr<80> text;
  // Without button texts the rectangle stays as it came, and the dialog gets no extra area.
  if (!fFilter.GetButtonText(1, text) && !fFilter.GetButtonText(2, text)) return;
  // Room for two buttons side by side with margins around and between them: 12 * 3 + 100 * 2 = 236
  // wide, 12 * 2 + 20 = 44 high.
  constexpr int16_t kWidth = kMargin * 3 + kButtonWidth * kButtons;
  constexpr int16_t kHeight = kMargin * 2 + kButtonHeight;
  Rect& room = record.customRect;
  // The area only grows. With left at 0, a right edge of 200 becomes 236 and one of 300 stays.
  room.right = std::max<int16_t>(room.right, room.left + kWidth);
  room.bottom = std::max<int16_t>(room.bottom, room.top + kHeight);
}

void DialogRun::Start(const NavCBRec& record) {
  for (int32_t i = 0; i < kButtons; ++i) {
    VMacStr<80> text;
    if (!fFilter.GetButtonText(i + 1, text)) continue;
    Point size{};
    GetThemeTextDimensions(text.CreateCFString().get(), kThemePushButtonFont, 0, false, &size,
                           nullptr);
    // Long texts widen the button: 90 pixels of text give 90 + 24 = 114, while 60 would give 84
    // and so get the minimum of 100.
    const int16_t width = std::max<int16_t>(kButtonWidth, size.h + 2 * kMargin);
    // The order is top, left, bottom, right. The position is provisional until PlaceButtons moves
    // the control.
    const Rect bounds = {0, 0, kButtonHeight, width};
    fControls[i] = NewControl(record.window, &bounds, text, true, 0, 0, 0, kPushButtonProc, i + 1);
    NavCustomControl(record.context, kNavCtlAddControl, fControls[i]);
  }
  PlaceButtons(record);

  FSRef folder;
  // A default folder that no longer exists is passed over, and the dialog opens where the platform
  // chooses.
  if (fFilter.GetDefaultFolder() && fFilter.GetDefaultFolder()->GetFSRef(folder)) {
    AEDesc location;
    AECreateDesc("fsrf"_4, &folder, sizeof folder, &location);
    NavCustomControl(record.context, kNavCtlShowLocation, &location);
  }
  const int16_t current = fFilter.GetCurrentFilter();
  if (const VFileFilter* filter = fFilter.GetFilter(current)) {
    // Filters count from 1, menu entries from 0: filter 3 is sent as type 2. Pick adds the one
    // again.
    const NavMenuItemSpec item = {kNavExtensionItem, static_cast<OSType>(current - 1),
                                  TextOf(filter->GetDescription())};
    NavCustomControl(record.context, kNavCtlSelectCustomType, &item);
  }
}

void DialogRun::PlaceButtons(const NavCBRec& record) {
  int16_t left = record.customRect.left + kMargin;
  for (const ControlRef button : fControls) {
    // A missing button takes no space, so the second moves to the left margin when there is no
    // first. From a left edge of 0, a button 100 wide lies at 12 to 112 and the next begins at
    // 124. This runs again whenever the platform adjusts the rectangle.
    if (!button) continue;
    MoveControl(button, left, record.customRect.top + kMargin);
    Rect bounds;
    left = GetControlBounds(button, &bounds)->right + kMargin;
  }
}

void DialogRun::Handle(const NavCBRec& record) {
  const EventRecord& event = *record.event;
  if (event.what == kNullEvent) {
    // The dialog ends with its process.
    if (gProcesses.MustStop()) NavCustomControl(record.context, kNavCtlCancel);
    gProcesses.Delay(gProcesses.Current(), 1);  // it isn't at work
    gProcesses.Yield();
    return;
  }
  if (event.what == kUpdateEvent) {
    // The pair clears the window's update region. Without it the same update event would be
    // reported over and over.
    BeginUpdate(reinterpret_cast<WindowRef>(event.message));
    EndUpdate(reinterpret_cast<WindowRef>(event.message));
    return;
  }
  if (event.what != kMouseDown) return;
  // GlobalToLocal goes by the current port, so the dialog's port must be set before the point is
  // converted.
  const StPort port(GetWindowPort(record.window));
  Point local = event.where;
  GlobalToLocal(&local);
  ControlRef control = nullptr;
  FindControl(local, record.window, &control);
  const auto button = std::ranges::find(fControls, control);
  // The null test matters: a click beside all controls gives null, which would match an empty slot
  // of fControls. TrackControl gives 0 when the mouse is released outside the button, and then
  // nothing happens.
  if (!control || button == std::end(fControls) || !TrackControl(control, local, nullptr)) return;
  // The number is stored before the dialog is cancelled. The caller gets null as for any cancel
  // and tells the two apart by the clicked button.
  fFilter.SetClickedButton(static_cast<int16_t>(button - fControls + 1));
  NavCustomControl(record.context, kNavCtlCancel);
}

void DialogRun::Pick(const NavMenuItemSpec& item) {
  // Entries of the platform's own carry a real type and creator, which are taken as they are, and
  // no filter counts as picked.
  const bool isOurs = item.creator == kNavExtensionItem;
  fFilter.SetPickedFilter(isOurs ? static_cast<int16_t>(item.type + 1) : int16_t{0});
  fKind = isOurs ? KindOf(fFilter.GetFilter(fFilter.GetPickedFilter()))
                 : FileKind{item.type, item.creator};
}

}  // namespace

std::unique_ptr<VFile> NavGetFile(VGetFileDialogFilter& filter,
                                  std::vector<std::unique_ptr<VFile>>* all) {
  const SystemDialogScope scope;
  DialogRun run(filter);
  // The run is constructed before this test, so the filter's picks are reset even when no dialog
  // can be shown.
  if (!scope.HasRoom() || !run.AskForFile()) return nullptr;
  const std::vector<FSRef> chosen = run.Chosen();
  if (chosen.empty()) return nullptr;
  for (const FSRef& item : chosen)
    if (all) all->push_back(std::make_unique<VFile>(item));
  return std::make_unique<VFile>(chosen.front());
}

std::unique_ptr<VFile> NavPutFile(const VString& defaultName, VPutFileDialogFilter& filter) {
  const SystemDialogScope scope;
  DialogRun run(filter);
  if (!scope.HasRoom() || !run.AskForName(defaultName)) return nullptr;
  // In a save dialog the selection holds the folder, while the name comes separately in the reply.
  const std::vector<FSRef> folders = run.Chosen();
  if (folders.empty()) return nullptr;
  return std::make_unique<VFile>(VFolder(folders.front()), VText(run.Reply().saveFileName),
                                 run.Kind().type, run.Kind().creator);
}

std::unique_ptr<VFolder> NavChooseFolder(VGetFolderDialogFilter& filter) {
  const SystemDialogScope scope;
  DialogRun run(filter);
  if (!scope.HasRoom() || !run.AskForFolder()) return nullptr;
  const std::vector<FSRef> chosen = run.Chosen();
  return chosen.empty() ? nullptr : std::make_unique<VFolder>(chosen.front());
}

}  // namespace zv
