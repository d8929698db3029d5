/*
 * Keeps a local copy of the server's resource file and fetches it again when it is out of date.
 * The server's check value is compared with the one stored inside the copy; if they agree, nothing
 * is downloaded. Otherwise the file comes in pieces over a ServerDownload, and then gets the new
 * check value and its access mode. couldStore travels through all steps, to tell trouble with the
 * local disk from trouble with the server.
 */
#include "net/link/structure_cache.h"

#include <algorithm>

#include "net/link/request_link.h"
#include "net/link/server_download.h"
#include "net/link/server_session.h"
#include "resources/net/link.h"
#include "shell/base/locations.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/settings.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/mac_resource_file.h"
#include "toolbox/system/files/safe_file_name.h"

namespace zv {
namespace {

constexpr int32_t kPieceSize = 512;
// Octal: the owner may read and write, others nothing.
constexpr uint16_t kOwnerAlone = 0600;
constexpr OSType kFileType = "res "_4;
constexpr ResType kCheckType = "ZvZv"_4;

VText NameWithExtension(const char* extension) {
  VText name = SafeFileName(VText(gCurrentServer.name));
  name.AppendPString(extension);
  return name;
}

// What the copy was fetched for.
bool HasCheckValue(const VFile& file, int32_t value) {
  FSRef place;
  if (!file.GetFSRef(place)) return false;
  VMacResFile resources(place, kResourcesInDataFork);
  const Handle stored = resources.GetResource(kCheckType, 0);
  if (!stored) return false;
  return ByteReader(*stored, static_cast<size_t>(GetHandleSize(stored))).S32() == value;
}

bool StoreCheckValue(const VFile& file, int32_t value) {
  FSRef place;
  if (!file.GetFSRef(place)) return false;
  VMacResFile resources(place, kResourcesInDataFork);
  // Big-endian in the file, whatever the machine.
  const be32 bytes(value);
  return resources.IsOpen() &&
         resources.AddResource(kCheckType, 0, {}, &bytes, sizeof bytes) != -1 &&
         resources.Update() == 0;
}

bool Receive(ServerDownload& download, VFile& file, int32_t size, bool& couldStore) {
  char piece[kPieceSize];
  // The last piece is the shorter one: 1300 bytes come as 512, 512 and 276.
  for (int32_t left = size; left > 0;) {
    const int32_t count = std::min(left, kPieceSize);
    if (download.ReceiveServerBytes(piece, count) != 0) return false;
    // Only a failed write clears couldStore; a failed receipt above leaves it as it is.
    if (file.PutData(piece, count) != 0) return couldStore = false;
    left -= count;
    gDialogHost.UpdateProgress(size - left, size);
  }
  // Reached only with all bytes taken, as the connection may not go on before that.
  download.Finish();
  return true;
}

bool Download(VFile& file, bool& couldStore) {
  const be16 one(1);
  ServerDownload download;
  const ServerReply reply = download.Begin({req_getindresstruct, BytesOf(one)});
  ByteReader size = reply.Reader();
  // The reply's body starts with the length of all pieces together; a body too short for it ends
  // the download before a file is created.
  const int32_t length = size.S32();
  if (reply.Error() != 0 || !size.Ok()) return false;
  couldStore = file.Create(true) == 0;
  const bool isReceived = couldStore && Receive(download, file, length, couldStore);
  // Closing can fail as well, and then the file counts as not stored even though all bytes came.
  couldStore &= file.Close() == 0;
  return isReceived && couldStore;
}

}  // namespace

VText StructureFileName() { return NameWithExtension(".res"); }
VText ResourceCacheName() { return NameWithExtension(".rex"); }

bool IsStructureFileName(const VString& name) {
  return name.Equals(StructureFileName()) || name.Equals(ResourceCacheName());
}

bool RefreshStructureFile(bool& couldStore) {
  const ServerReply reply = sendxrequest(req_getcheckres, {});
  const int32_t check = reply.Reader().S32();
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(kClientLocalFolder, true);
  couldStore = folder != nullptr;
  if (!folder) return false;
  VFile file(*folder, StructureFileName(), kFileType, gSettings.applicationCreator);
  // Without an answer from the server there is no value to compare, so the copy isn't taken for
  // current.
  if (!gForcesStructureDownload && reply.HasBody() && HasCheckValue(file, check)) return true;

  gDialogHost.OpenProgress({.title = GetIndexedString(kUpdatingFilesText), .canStop = false});
  const bool isReceived = Download(file, couldStore);
  // The check value goes in only after the whole file has come; otherwise a partial copy could
  // pass for current next time.
  const bool isDone = isReceived && StoreCheckValue(file, check) &&
                      VFile_Mac(file.GetItem()).SetAccessMode(kOwnerAlone, false) == 0;
  // Once everything is received, what fails after it is a matter of storing.
  if (isReceived) couldStore = isDone;
  gDialogHost.CloseProgress();
  // Leaves no half-finished copy behind.
  if (!isDone) file.Delete();
  return isDone;
}

}  // namespace zv
