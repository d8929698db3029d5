// Connections to the server. The application's process has one, which processes without a
// connection of their own share. It opens with the first request.
#pragma once

#include <bit>
#include <cstdint>

#include "net/link/link_state.h"
#include "toolbox/core/pstring.h"

namespace zv {

class ConnectionHold;

// The server that the database is on.
struct CurrentServer {
  PStr<255> name;        // as it calls itself
  PStr<255> typedName;   // as the user wrote it, perhaps with the "^" of encrypted connections
  PStr<80> addressText;  // as it was typed or found
  intptr_t address = 0;  // resolved
  std::endian byteOrder = std::endian::big;
  bool reconnects = false;  // by itself, when a connection broke
  bool canEncrypt = false;  // if its settings ask for that
};
inline CurrentServer gCurrentServer;
void NameCurrentServer(PView name);  // its local files go by the name, too

constexpr int16_t kWrongVersionError = -9956, kBuiltClientsOnlyError = -10505;

// Gives the running process a connection of its own. 0, an error of the network, or the one with
// which the server refused the client.
[[nodiscard]] int16_t OpenServerConnection(intptr_t address);
// The one that processes without a connection of their own use, with its owner's user.
[[nodiscard]] int16_t OpenSharedConnection();
// Tells the server which user the running process works for. A refused user is dropped.
[[nodiscard]] bool SendClientIdentity();
// The same for a user who is logging in.
[[nodiscard]] int16_t SendUserIdentity(const UserIdentity& user);
// The running process has changed the user of others, too, and has told the server for itself. The
// connections of the others tell it before their next request, which fails if he is refused.
void NoteNewUser(bool (*hasNewUser)(ProcessNumber));
[[nodiscard]] int16_t SendNewUser(ConnectionHold& connection, const LinkState& owner);
// For a connection that broke. True: it is back.
[[nodiscard]] bool ReconnectToServer(intptr_t address);
void CloseServerSession();

}  // namespace zv
