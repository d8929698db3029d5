/*
 * Asks how a connection is to be saved and writes the server's address, the kind of network
 * component and the login to a file. The password is left empty unless the user picks the button
 * that includes it.
 */
#include "users/save_connection.h"

#include <memory>

#include "lang/interp/process/document_choice.h"
#include "net/components/component_table.h"
#include "net/link/connection_file.h"
#include "net/link/language_host.h"
#include "net/link/server_session.h"
#include "resources/users/access.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

constexpr char kWithPassword[] = "bWithPass", kWithoutPassword[] = "bNoPass";

void SaveConnectionFile(const UserIdentity& login) {
  const PStr<255> prompt = GetIndexedString(kSaveConnectionPromptText);
  const std::optional<ChosenDocument> document =
      SelectDocumentToSave({.type = kConnectionFileType, .setDocument = false, .prompt = prompt});
  // Nothing was chosen, so nothing is written and no error is shown.
  if (!document) return;
  VFile file(document->file, kConnectionFileType, gSettings.applicationCreator);
  const ConnectionFile contents{{.addressText = gCurrentServer.addressText,
                                 .kind = GetNetworkComponent(DefaultNetworkComponent())->kind},
                                login};
  constexpr int16_t kCantBeSaved = 85;
  if (const int32_t error = WriteConnectionFile(file, contents); error != 0)
    gLanguageHost.ShowErrorText(kCantBeSaved, static_cast<int16_t>(error));
}

}  // namespace

void PasswordSaveDialog(const UserIdentity& user, bool mayHoldPassword) {
  const std::unique_ptr<Dialog> dialog = gDialogHost.Open("PassbootAsk", nullptr);
  if (!dialog) return;
  dialog->Show(kWithPassword, mayHoldPassword);
  PStr<31> hit;
  // Other hits keep the dialog open. If it ends in another way than by the two buttons, hit
  // matches neither and no file is written.
  while (!gProcesses.MustStop() && dialog->Step(hit) && hit != kWithPassword &&
         hit != kWithoutPassword) {
  }
  if (hit == kWithPassword) SaveConnectionFile(user);
  // With an empty password, UseSavedLogin later fills in the name and asks for the rest without
  // calling the login wrong.
  if (hit == kWithoutPassword) SaveConnectionFile({user.name, {}});
}

}  // namespace zv
