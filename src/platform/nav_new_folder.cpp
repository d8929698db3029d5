/*
 * Runs a small modal dialog that asks for a folder's name. The constructor builds the window, the
 * name field and two buttons, and sends mouse, key, command and draw events to one static handler.
 * Button commands and the Return, Enter and Escape keys all end up in fCommand, and the modal loop
 * runs until that is no longer 0. Run then reads the field before the dialog is torn down.
 */
#include "platform/draw_core.h"
#include "platform/nav_dialog.h"
#include "platform/theme_paint.h"
#include "platform/ui_labels.h"
#include "platform/ui_modal.h"
#include "platform/ui_windows.h"

namespace zv {
namespace {

constexpr uint32_t kCreateCommand = "crea"_4, kCancelCommand = "cncl"_4;

class FolderNameDialog {
 public:
  FolderNameDialog() {
    const Rect content = RectOf(0, 0, 340, 116);
    CreateNewWindow(kMovableModalWindow, kWindowStandardHandler, &content, &fWindow);
    SetThemeWindowBackground(fWindow, 1, false);
    SetWTitle(fWindow, "New Folder"_p);
    fName = std::make_unique<NameField>(fWindow, RectOf(20, 40, 320, 62));
    constexpr std::u16string_view kProposal = u"untitled folder";
    // Selected to its full length, so that the first key typed replaces the proposal.
    fName->SetText(kProposal, kProposal.size());
    fName->Focus(true);
    fCancel = AddButton(RectOf(148, 80, 228, 100), "Cancel"_p, kCancelCommand);
    fCreate = AddButton(RectOf(240, 80, 320, 100), "Create"_p, kCreateCommand);
    SetWindowDefaultButton(fWindow, fCreate);
    SetWindowCancelButton(fWindow, fCancel);
    constexpr EventTypeSpec kTypes[] = {{kMouseEvents, kMouseEventDown},
                                        {kTextEvents, kTextEventUnicodeForKey},
                                        {kCommandEvents, kCommandProcess},
                                        {kWindowEvents, kWindowDrawContent}};
    InstallEventHandler(GetWindowEventTarget(fWindow), HandleEvent, kTypes, this);
  }
  ~FolderNameDialog() {
    // The field holds the window and deletes its text object when it goes, so it must go while the
    // window still exists.
    fName.reset();
    DisposeWindow(fWindow);
  }
  FolderNameDialog(const FolderNameDialog&) = delete;
  FolderNameDialog& operator=(const FolderNameDialog&) = delete;

  std::u16string Run() {
    RepositionWindow(fWindow, nullptr, kAlertPositionOnMainScreen);
    ShowWindow(fWindow);
    SelectWindow(fWindow);
    UiRunModal(
        fWindow, [this] { return fCommand != 0; }, [this](EventRecord&) { fName->Idle(); });
    // Any command but Create counts as cancelling and gives an empty name.
    return fCommand == kCreateCommand ? fName->Text() : std::u16string();
  }

 private:
  ControlRef AddButton(const Rect& bounds, ConstStr255Param title, uint32_t command) const {
    const ControlRef button =
        NewControl(fWindow, &bounds, title, true, 0, 0, 1, kThemePushButtonProc, 0);
    SetControlCommandID(button, command);
    return button;
  }

  static OSStatus HandleEvent(EventHandlerCallRef, EventRef event, void* dialog) {
    auto& self = *static_cast<FolderNameDialog*>(dialog);
    EventRecord record;
    HICommand command;
    switch (GetEventClass(event)) {
      case kMouseEvents:
        // A press beside the field is reported as not handled, so that it can still reach the
        // buttons.
        return ConvertEventRefToEventRecord(event, &record) && self.fName->Press(record)
                   ? 0
                   : int32_t{kEventNotHandledErr};
      case kTextEvents:
        return ConvertEventRefToEventRecord(event, &record) && self.HandleKey(record)
                   ? 0
                   : int32_t{kEventNotHandledErr};
      case kCommandEvents:
        if (GetEventValue(event, kParamDirect, "hcmd"_4, command))
          self.fCommand = command.commandID;
        return 0;
      default:
        // Of the types installed above only the drawing of the content is left here. It is
        // reported as not handled, so that other handlers get their turn after the label and the
        // field are drawn.
        DrawLabel(DrawCurrentPort(), u"Name of the new folder:", {}, RectOf(20, 14, 320, 32));
        self.fName->Draw();
        return kEventNotHandledErr;
    }
  }

  // Return and Escape are for the buttons, not for the text.
  bool HandleKey(const EventRecord& key) {
    // The low byte of the message holds the character. Other keys return false and so stay
    // available to the text.
    const auto character = static_cast<uint8_t>(key.message);
    const bool creates = character == kReturnCharacter || character == kEnterCharacter;
    if (!creates && character != kEscapeCharacter) return false;
    // Passes the key to the button it stands for; the command is then set here directly, so the
    // loop ends without waiting for an event from the button.
    HandleControlKey(creates ? fCreate : fCancel, 0, character, 0);
    fCommand = creates ? kCreateCommand : kCancelCommand;
    return true;
  }

  WindowRef fWindow = nullptr;
  std::unique_ptr<NameField> fName;
  ControlRef fCancel = nullptr, fCreate = nullptr;
  uint32_t fCommand = 0;  // of the button that was pressed
};

}  // namespace

// The dialog is a temporary that lives until the name has been returned.
std::u16string AskForFolderName() { return FolderNameDialog().Run(); }

}  // namespace zv
