// A file dialog from inside. Only the dialogs' own sources use it.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/dialogs/nav_items.h"
#include "platform/ui/ui_controls.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_focus.h"
#include "platform/ui/ui_menus.h"

namespace zv {

// Where everything stands in the window, in its coordinates. What a dialog doesn't have is empty.
struct NavLayout {
  Rect message, nameLabel, name, places, path, up, header, list, preview;
  Rect formatLabel, format, custom, newFolder, cancel, accept;
};

constexpr int16_t kNavRowHeight = 18;

struct NavDialogObject {
 public:
  NavDialogObject(const NavDialogCreationOptions& options, const NavRules& rules,
                  std::vector<NavMenuItemSpec> formats, NavEventUPP callback);
  ~NavDialogObject();
  NavDialogObject(const NavDialogObject&) = delete;
  NavDialogObject& operator=(const NavDialogObject&) = delete;

  OSStatus Run();
  NavUserAction Action() const { return fAction; }
  const NavReplyRecord& Reply() const { return fReply; }
  WindowRef Window() const { return fWindow; }

  // What callbacks ask for.
  void AddControl(ControlRef control) { fCustomControls.push_back(control); }
  bool ShowLocation(const AEDesc& location);
  bool SelectFormat(OSType creator, OSType type);
  void Cancel() { fAction = kNavUserActionCancel; }

 private:
  NavLayout LayOut() const;
  void MakeControls();
  void PlaceControls();
  ControlRef MakePopup(const Rect& bounds, MenuRef menu, uint32_t command) const;

  void OpenFolder(const FSRef& folder);
  void DrawControl(ControlRef control) const;
  void ListAgain();
  std::vector<const NavItem*> SelectedItems() const;
  void FollowPlace();      // opens the one that is selected
  void FollowSelection();  // with the buttons and the preview

  void PlayAnswer(const std::string& answer);
  void PressCustomControl(size_t index);
  void RunInWindow();
  void ShowPlaced();

  static OSStatus HandleEvent(EventHandlerCallRef call, EventRef event, void* dialog);
  bool HandleCommand(uint32_t command);
  bool HandleKey(EventRef event);
  bool HandlePress(EventRef event);
  void TypeToSelect(const std::u16string& text);
  std::vector<FocusStop> Stops() const;  // of the tab key
  void FocusName(bool focus);
  void Call(NavCallbackMessage message, EventRecord* event = nullptr,
            const NavMenuItemSpec* menuItem = nullptr);

  void Accept();
  void EnterOrAccept();
  bool FollowTypedPath();
  void AcceptName();
  void MakeFolder();
  void Finish(const std::vector<FSRef>& selection);

  void Draw() const;
  static void DrawRow(int16_t message, Boolean selected, const Rect* cell, ListCell at,
                      const void* data, int16_t size, ListRef list);

  const NavDialogCreationOptions fOptions;
  const NavRules fRules;
  const std::vector<NavMenuItemSpec> fFormats;
  const NavEventUPP fCallback;

  WindowRef fWindow = nullptr;
  ControlRef fPlacesBox = nullptr, fListBox = nullptr, fPathPopup = nullptr, fFormatPopup = nullptr;
  ControlRef fUpButton = nullptr, fNewFolderButton = nullptr;
  ControlRef fCancelButton = nullptr, fAcceptButton = nullptr;
  MenuRef fPathMenu = nullptr, fFormatMenu = nullptr;
  std::unique_ptr<LineField> fName;  // for saving
  std::vector<ControlRef> fCustomControls;
  Point fCustomSize{};

  FSRef fFolder;
  std::vector<NavItem> fItems, fPath;
  const std::vector<NavItem> fPlaces = NavPlaces();
  const NavItem* fShown = nullptr;  // the item that buttons and preview go by
  PicHandle fPreview = nullptr;
  std::u16string fTyped;  // to select by, as long as the user goes on typing
  uint32_t fTypedTime = 0;

  NavUserAction fAction = kNavUserActionNone;
  NavReplyRecord fReply;
};

// Asks for a name in a small window of its own; empty: cancelled.
std::u16string AskForFolderName();

}  // namespace zv
