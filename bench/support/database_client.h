/*
 * Builds and serves a database from its text, then brings this process to the point where records
 * of table 1 can be loaded. The constructor installs the parts, connects to the server's port,
 * opens the structure and its tables, and only then sets up record states and the selection. The
 * destructor undoes this from the tables back to the network.
 */
#pragma once

// A client without a screen that has opened a database and selected all records of its first table.

#include "bench/support/servers.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "data/records/current_record.h"
#include "data/records/form_settings.h"
#include "data/records/record_host.h"
#include "data/records/selection.h"
#include "data/structure/tables.h"
#include "net/components/component_table.h"
#include "net/link/database_open.h"
#include "net/link/database_steps.h"
#include "net/link/network_alert.h"
#include "net/link/server_session.h"
#include "net/link/user_host.h"
#include "net/tcp/tcp_entry.h"
#include "platform/ui/ui_host.h"

namespace zv {

// Works through state of the whole process, such as gUserHost and gRecordHost, so two of these at
// once would share it.
class DatabaseClient {
 public:
  explicit DatabaseClient(std::string_view source, const char* formcomp = nullptr)
      : fServer(source, formcomp) {
    HostStart({.headless = true});
    InstallTcpComponent();
    InstallRequestLink();
    InstallPseudoResources();
    Require(LoadNetworkComponents(), "the network");
    gUserHost.Identity = [](ProcessNumber) { return UserIdentity{"Designer", ""}; };
    // The port is known by now, as fServer is initialized before this body runs. It follows the
    // address after a comma.
    Require(ConnectToServer({"", "127.0.0.1," + std::to_string(fServer.Port()), kZvNetTcpKind}),
            "connecting");
    Require(RunDatabaseOpenStep(kOpenStructureFile) && LoadTables(), "opening");
    InstallRecords();
    InitTableStates(gRecordHost.Current());
    RefreshAllTableCounts();
    SelectAllRecords(1);
  }
  ~DatabaseClient() {
    // The server still runs during all these steps, because fServer is destroyed only after this
    // body.
    gRecordHost.Current().tables.clear();
    CloseTables();
    RunDatabaseCloseSteps(kCloseStructureFiles, kUnloadNetwork, false);
    CloseServerSession();
    UnloadNetworkComponents();
  }
  DatabaseClient(const DatabaseClient&) = delete;

 private:
  const ZvServer fServer;
};

}  // namespace zv
