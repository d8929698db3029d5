// From the start of the program to an open database: which server, found how.
#pragma once

#include "net/link/connection_file.h"

namespace zv {

// The file that the program was opened with, or named on its command line; empty: none.
inline VText gStartupConnectionFile;
// The login that came with the server whose database is being opened, once.
inline UserIdentity gStartupLogin;

// Asks the user until a database is open. False: the user gave up.
bool OpenDatabaseInteractive();
// While a database is open: it closes, and the one on the chosen server opens.
void ChooseOtherServer(bool startsWithServers);
// What the user has dropped on the program: its dialog proposes that server, until it is withdrawn.
bool ProposeServer(VFile& file);    // false: it names none, and the user is told
void ProposeServer(PView address);  // of a page, or anything else on the same machine
void WithdrawProposedServer();
// Whether the server answers. Then its database is the one that opens when the session begins anew.
bool ChooseCurrentServerAgain();

// The dialog. False: the user gave up. The answer is a server that exists. The login that `server`
// brings along stays only if the user chooses the same one.
bool RunConnectDialog(ConnectionFile& server, bool startsWithServers);
// Without the user: for clients that were built for one server. False: it can't be found.
bool ConnectAutomatically(ConnectionFile& found);

// The dialog's window, which a higher room brings along. False: the user gave up.
class ServerChooser;
inline bool (*gShowServerChooser)(ServerChooser&) = [](ServerChooser&) { return false; };

}  // namespace zv
