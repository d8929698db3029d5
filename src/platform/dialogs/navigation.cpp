/*
 * Implements the calls by which a program makes, runs, questions and disposes of a file dialog.
 * The three creating calls differ in the rules and the format menu that they put together; the
 * work itself is done by the NavDialogObject that they allocate. The caller owns that object until
 * NavDialogDispose. The other calls check their arguments and pass them on.
 */
#include "platform/dialogs/navigation.h"

#include "platform/dialogs/nav_dialog.h"
#include "platform/files/catalog.h"

namespace zv {
namespace {

// The index is counted apart from the size of the list, since an item of the platform's own may
// stand before these. The first name has type 0 in any case.
void AddNames(const NavDialogCreationOptions& options, std::vector<NavMenuItemSpec>* formats) {
  OSType index = 0;
  for (const std::u16string& name : options.popupExtension)
    formats->push_back({kNavExtensionItem, index++, name});
}

// What the user calls files of a type.
std::u16string KindOf(OSType type) {
  // Read byte by byte in big-endian order, with spaces and control characters left out: 'TEXT'
  // gives "TEXT document", 'PDF ' gives "PDF document".
  const beu32 code(type);
  std::u16string name;
  for (const unsigned char character : code.b)
    if (character > ' ') name += character;
  return name + u" document";
}

}  // namespace

OSStatus NavGetDefaultDialogCreationOptions(NavDialogCreationOptions* options) {
  *options = {};
  return 0;
}

OSStatus NavCreateGetFileDialog(const NavDialogCreationOptions& options,
                                std::span<const OSType> types, NavEventUPP callback,
                                NavObjectFilterUPP filter, void* userData, NavDialogRef* dialog) {
  std::vector<NavMenuItemSpec> formats;
  // This item stands for no single format, hence its zeros. Without names from the caller the menu
  // stays empty.
  if (!options.popupExtension.empty()) formats.push_back({0, 0, u"All Readable Documents"});
  AddNames(options, &formats);
  const NavRules rules = {
      NavKind::kOpen, options.optionFlags, {types.begin(), types.end()}, filter, userData};
  *dialog = new NavDialogObject(options, rules, std::move(formats), callback);
  return 0;
}

OSStatus NavCreatePutFileDialog(const NavDialogCreationOptions& options, OSType type,
                                OSType creator, NavEventUPP callback, void* userData,
                                NavDialogRef* dialog) {
  std::vector<NavMenuItemSpec> formats;
  // Comes before the caller's names, so it is the first item of the menu.
  if (creator != "****"_4) formats.push_back({creator, type, KindOf(type)});
  AddNames(options, &formats);
  const NavRules rules = {NavKind::kSave, options.optionFlags, {}, nullptr, userData};
  *dialog = new NavDialogObject(options, rules, std::move(formats), callback);
  return 0;
}

OSStatus NavCreateChooseFolderDialog(const NavDialogCreationOptions& options, NavEventUPP callback,
                                     NavObjectFilterUPP filter, void* userData,
                                     NavDialogRef* dialog) {
  const NavRules rules = {NavKind::kChooseFolder, options.optionFlags, {}, filter, userData};
  *dialog = new NavDialogObject(options, rules, {}, callback);
  return 0;
}

OSStatus NavDialogRun(NavDialogRef dialog) { return dialog ? dialog->Run() : kErrParameter; }

WindowRef NavDialogGetWindow(NavDialogRef dialog) { return dialog ? dialog->Window() : nullptr; }

void NavDialogDispose(NavDialogRef dialog) { delete dialog; }

// The reply is filled in after a cancelled dialog as well; the result tells the two cases apart.
OSStatus NavDialogGetReply(NavDialogRef dialog, NavReplyRecord* reply) {
  if (!dialog) return kErrParameter;
  *reply = dialog->Reply();
  return dialog->Action() == kNavUserActionCancel ? kErrCancelled : 0;
}

OSStatus NavCustomControl(NavDialogRef dialog, NavControlMessage message, const void* parameter) {
  // The pointer is cast below by the message alone, so it must point to what the header lists for
  // that message. Cancelling is the one message that needs none.
  if (!dialog || (!parameter && message != kNavCtlCancel)) return kErrParameter;
  switch (message) {
    case kNavCtlAddControl:
      dialog->AddControl(static_cast<ControlRef>(const_cast<void*>(parameter)));
      return 0;
    case kNavCtlShowLocation:
      return dialog->ShowLocation(*static_cast<const AEDesc*>(parameter)) ? 0 : kErrNotFound;
    case kNavCtlSelectCustomType: {
      const auto& item = *static_cast<const NavMenuItemSpec*>(parameter);
      return dialog->SelectFormat(item.creator, item.type) ? 0 : kErrParameter;
    }
    case kNavCtlCancel: dialog->Cancel(); return 0;
  }
  // Reached by a number that is none of the messages above.
  return kErrParameter;
}

}  // namespace zv
