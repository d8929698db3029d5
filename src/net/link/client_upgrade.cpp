/*
 * Replaces the running client with one from the server. It refreshes the client archive in the
 * temporary folder, expands it, reads the new client's name from a description, renames the bundle
 * and takes the upgrade script out of it. A shell is then launched on that script, after the
 * server session is closed and before the program quits. If any step of the preparation fails,
 * there is no launcher: the user is told of the failure, and the program quits all the same.
 */
#include "net/link/client_upgrade.h"

#include <unistd.h>

#include <memory>
#include <string>

#include "net/link/link_host.h"
#include "net/link/server_catalogue.h"
#include "net/link/server_code.h"
#include "net/link/server_session.h"
#include "resources/net/link.h"
#include "shell/base/locations.h"
#include "shell/base/xml_prefs.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/system/files/folder_iterator.h"
#include "toolbox/system/files/safe_file_name.h"
#include "toolbox/system/host/process_launcher.h"

namespace zv {
namespace {

constexpr char kArchive[] = "archive.mac", kDescription[] = "info.xml", kScript[] = "upgclnt.sh";
constexpr char kNewClients[] = "Client MAC", kTemporary[] = "$TempoZvClient", kTrash[] = "$TrashZv";
constexpr char kBundleExtension[] = ".app";

struct NewClient {
  VText name, scriptFolder;
};

// The build name is required; the script folder has a default. A BuildName of "Shop" makes the
// client "Shop Client". Both results become parts of paths, which is why they pass through
// SafeFileName.
bool ReadDescription(const VFolder& folder, NewClient& client) {
  VFile file(folder, VText(kDescription));
  VXmlPrefsFile document(file);
  VText name;
  if (!document.Load() || !document.GetString("/BuildInfo/BuildName", name)) return false;
  name.AppendPString(" Client");
  client.name = SafeFileName(name);
  VText scripts;
  if (!document.GetString("/BuildInfo/BuildExtentionFolder", scripts))
    scripts = VText("Zv Extensions");
  client.scriptFolder = SafeFileName(scripts);
  return true;
}

// The archive holds one bundle, under the name that all new clients have.
std::unique_ptr<VFolder> NameBundle(const VFolder& folder, const NewClient& client) {
  VText name(client.name);
  name.AppendPString(kBundleExtension);
  VFileIterator bundles(folder, kWalkFolders);
  const std::unique_ptr<VPath> bundle = bundles.First();
  if (!bundle) return nullptr;
  VFolder_Mac item = static_cast<const VFolder&>(*bundle).GetItem();
  if (item.Rename(name) != 0) return nullptr;
  // Built from the new name, because the folder that the iterator found was made with the old one.
  return std::make_unique<VFolder>(folder, name);
}

// Into a folder that nobody else can write to, for the bundles are about to change places. Answers
// the script's path; empty: there is none, or it can't be copied.
VText TakeOutScript(const VFolder& bundle, const NewClient& client) {
  const VFolder contents(bundle, VText("Contents"));
  VFile script(VFolder(contents, client.scriptFolder), VText(kScript));
  // mkdtemp replaces the six X in this very string and creates the folder with access for its
  // owner only. It runs after the check for the script, so no folder is made when there is nothing
  // to copy.
  std::string folder = "/tmp/zvclient-XXXXXX";
  FSRef place;
  if (!script.Exists() || !mkdtemp(folder.data()) || FSPathMakeRef(folder, &place) != 0) return {};
  VFile copy(VFolder{place}, VText(kScript));
  // A script that can't be deleted from the bundle is a failure too, just like one that can't be
  // copied.
  if (script.CopyTo(copy, true) != 0 || script.Delete() != 0) return {};
  VText path;
  copy.GetPosixPath(path);
  return path;
}

// Of the bundle that runs, without its extension.
VText ApplicationName() {
  VText name;
  // The executable lies in Contents/MacOS of its bundle, so the bundle is two parents up.
  const std::unique_ptr<VFolder> executables = GetSpecialLocation(kExecutableFolder, false);
  const std::unique_ptr<VFolder> contents = executables ? executables->GetParentFolder() : nullptr;
  const std::unique_ptr<VFolder> bundle = contents ? contents->GetParentFolder() : nullptr;
  if (bundle) bundle->GetName(name);
  if (name.EndsWith(VText(kBundleExtension)))
    name.Remove(name.GetLength() - int32_t{sizeof kBundleExtension} + 2,
                sizeof kBundleExtension - 1);
  return name;
}

// The launcher that will put the new client in place; null after a failure.
std::unique_ptr<VProcessLauncher> PrepareUpgrade() {
  RefreshServerResourceCache(kClientArchives, true);
  const std::unique_ptr<VFolder> application = GetSpecialLocation(kApplicationFolder, false);
  const std::unique_ptr<VFolder> temporary = GetSpecialLocation(kTemporaryFolder, false);
  if (!application || !temporary) return nullptr;
  VFile archive(*temporary, VText(kArchive));
  VFolder clients(*temporary, VText(kNewClients));
  // Leftovers of an earlier try have to go, since NameBundle takes the first folder it finds.
  if (clients.Exists()) clients.DeleteContents(true);
  NewClient client;
  // The order matters: the folder must exist before the archive is expanded into it. The
  // description is read from the temporary folder itself, beside the archive, not from what it
  // expands to.
  if (!archive.Exists() || clients.Create() != 0 ||
      !ExpandServerArchive(archive, clients, GetIndexedString(kPreparingVersionText)) ||
      !ReadDescription(*temporary, client))
    return nullptr;
  const std::unique_ptr<VFolder> bundle = NameBundle(clients, client);
  const VText script = bundle ? TakeOutScript(*bundle, client) : VText();
  if (script.IsEmpty()) return nullptr;

  auto launcher = std::make_unique<VProcessLauncher>();
  launcher->SetProgramPath("/bin/sh");
  launcher->SetDirectory(application->GetPathText());
  VText folder;
  application->GetPosixPath(folder);
  // The script knows its arguments by position, so this order must match it. After the shell's own
  // name and the script's path, the program's folder is $1, the process number $7 and the name of
  // the running bundle $8.
  for (const VText& argument :
       {VText("sh"), script, folder, client.name, VText(kNewClients), VText(kTemporary),
        VText(kTrash), VText(kScript), VText(std::to_string(getpid())), ApplicationName()})
    launcher->AddArgument(argument);
  launcher->SetPipeInput(false);
  launcher->SetPipeOutput(false);
  // Waiting would keep this program from quitting, and the script does its work only after that.
  launcher->SetWaitForExit(false);
  return launcher;
}

}  // namespace

void RunClientUpgrade() {
  const std::unique_ptr<VProcessLauncher> launcher = PrepareUpgrade();
  Alert(launcher ? kNewVersionIsReadyText : kNewVersionFailedText);
  CloseServerSession();
  if (launcher) launcher->Launch();
  gLinkHost.QuitWithoutServer();
}

}  // namespace zv
