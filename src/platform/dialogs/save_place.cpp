/*
 * Runs the platform's put-file dialog and keeps the chosen folder and name apart, so the path is
 * put together when Path is called.
 */
#include "platform/dialogs/save_place.h"

#include <memory>

#include "platform/dialogs/navigation.h"
#include "platform/files/catalog.h"
#include "platform/files/file_names.h"

namespace zv {

std::string SavePlace::Path() const {
  std::string path, file;
  // Both calls answer 0 on success; if either fails the result is empty instead of half a path.
  return !FSRefMakePath(folder, &path) && !DiskName(name, &file) ? path + "/" + file : "";
}

std::optional<SavePlace> AskForSavePlace(const std::u16string& proposedName) {
  constexpr OSType kNoOwnFormat = "****"_4;
  NavDialogCreationOptions options;
  NavGetDefaultDialogCreationOptions(&options);
  options.saveFileName = proposedName;
  options.preferenceKey = "ZvSv"_4;
  options.optionFlags |= kNavPreserveFileExtension;
  SavePlace place;
  NavDialogRef made;
  if (NavCreatePutFileDialog(options, 0, kNoOwnFormat, nullptr, nullptr, &made)) return {};
  // Disposes of the dialog on each way out below, after its reply has been read.
  const std::unique_ptr<NavDialogObject, void (*)(NavDialogRef)> dialog(made, NavDialogDispose);
  NavReplyRecord reply;
  if (NavDialogRun(made) || NavDialogGetReply(made, &reply) || !reply.validRecord ||
      AEGetNthPtr(reply.selection, 1, "fsrf"_4, &place.folder, sizeof place.folder))
    return {};
  place.name = reply.saveFileName;
  return place;
}

}  // namespace zv
