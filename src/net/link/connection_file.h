// Which server to connect to, and the small files that remember one.
#pragma once

#include <cstdint>

#include "net/link/link_state.h"
#include "toolbox/core/pstring.h"
#include "toolbox/system/files/file.h"

namespace zv {

struct ConnectionBlock {
  PStr<255> serverName;
  PStr<255> addressText;  // as it was typed or found
  int16_t kind = 0;       // of the network component
};

constexpr OSType kConnectionFileType = "paTH"_4;

// The name of the file is that of the server.
struct ConnectionFile {
  ConnectionBlock server;
  UserIdentity login;  // no name: the user is asked
};
[[nodiscard]] bool ReadConnectionFile(VFile& file, ConnectionFile& contents);
// Without a password the user will be asked for it. 0 or a file error. An existing file is
// replaced, and only its owner can read it.
[[nodiscard]] int32_t WriteConnectionFile(VFile& file, const ConnectionFile& contents);
// In the folder of favourites, in place of one for the same server.
[[nodiscard]] bool WriteFavorite(const ConnectionBlock& server);

// Whether the component of its kind finds the server.
bool ServerExists(const ConnectionBlock& server);

}  // namespace zv
