/*
 * Keeps a server's address and login in a small file of fixed layout, and checks whether a server
 * can be found. Reading and writing share one record; the server's name isn't in it, but comes
 * from the name of the file. A favourite is such a file with an empty login, written by the same
 * routine as the others.
 */
#include "net/link/connection_file.h"

#include "net/components/component_table.h"
#include "net/components/server_calls.h"
#include "net/link/request_link.h"
#include "platform/base/bytes.h"
#include "platform/files/catalog.h"
#include "shell/base/locations.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/stream_file.h"
#include "toolbox/system/files/safe_file_name.h"

namespace zv {
namespace {

struct StoredConnection {
  PStr<81> address;
  PStr<31> user, password;
  be16 kind;
};
// The file holds this record byte for byte: 82 for the address, 32 each for user and password,
// length bytes included, and 2 for the kind.
static_assert(sizeof(StoredConnection) == 148);

// What stands in place of a password that isn't kept.
constexpr char kNoPassword[] = "**************";

bool IsConnectionFile(const VFile& file) {
  FSRef place;
  FSCatalogInfo info;
  return file.GetFSRef(place) && FSGetCatalogInfo(place, kCatFinderInfo, &info) == 0 &&
         info.finderInfo.fdType == kConnectionFileType;
}

}  // namespace

bool ReadConnectionFile(VFile& file, ConnectionFile& contents) {
  char bytes[sizeof(StoredConnection)];
  int32_t count = sizeof bytes;
  if (!IsConnectionFile(file) || file.Open(StreamFile::kRead) != 0) return false;
  const bool isRead = file.GetData(bytes, count) == 0;
  file.Close();
  if (!isRead) return false;

  // The caller's `contents` is touched only from here on: after a wrong file type or a failed read
  // it is still as it was.
  ByteReader fields(bytes, sizeof bytes);
  contents = {};
  contents.server.addressText = fields.PStringSlot(sizeof(StoredConnection::address));
  contents.login.name = fields.PStringSlot(sizeof(StoredConnection::user));
  const std::string_view password = fields.PStringSlot(sizeof(StoredConnection::password));
  // The mark that the writer puts in for an empty password is turned back into an empty one.
  if (password != kNoPassword) contents.login.password = password;
  contents.server.kind = NetworkComponentKindOrDefault(fields.S16());
  VText name;
  file.GetName(name);
  name.ToPString(contents.server.serverName);
  return fields.Ok();
}

int32_t WriteConnectionFile(VFile& file, const ConnectionFile& contents) {
  StoredConnection stored;
  stored.address = contents.server.addressText;
  stored.user = contents.login.name;
  stored.password = contents.login.password;
  if (stored.password.IsEmpty()) stored.password = kNoPassword;
  stored.kind = contents.server.kind;
  return file.ReplaceData(BytesOf(stored), true);
}

bool WriteFavorite(const ConnectionBlock& server) {
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(kFavoritesFolder, true);
  if (!folder) return false;
  VFile file(*folder, SafeFileName(VText(server.serverName)), kConnectionFileType,
             gSettings.applicationCreator);
  return WriteConnectionFile(file, {server, {}}) == 0;
}

bool ServerExists(const ConnectionBlock& server) {
  const int16_t component = FindNetworkComponent(server.kind);
  intptr_t address;
  if (ResolveServerAddress(server.addressText, address, component) != 0) return false;
  // The lookup alone decides. Its address goes back to the component that made it.
  FreeServerAddress(address, component);
  return true;
}

}  // namespace zv
