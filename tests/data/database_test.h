/*
 * Gives tests a server with a small database and a client connected to it. The server is a member,
 * so it is made before SetUp, which brings up the network, finds the server's address and loads
 * the tables through FetchResource. TearDown takes this apart, with the network components last.
 * Tests can pass a database text of their own to the constructor.
 */
#pragma once

#include <gtest/gtest.h>

#include <fstream>
#include <map>
#include <string>

#include "data/structure/design_process.h"
#include "data/structure/tables.h"
#include "data/structure/title_lists.h"
#include "net/components/component_table.h"
#include "net/components/server_calls.h"
#include "net/link/language_host.h"
#include "net/link/network_alert.h"
#include "net/link/request_link.h"
#include "net/link/server_session.h"
#include "net/link/user_host.h"
#include "net/tcp/tcp_entry.h"
#include "platform/base/clock.h"
#include "platform/ui/ui_host.h"
#include "tests/support/server_process.h"
#include "tests/support/test_places.h"
#include "toolbox/core/structure_calls.h"

namespace zv {

// A database on a server of its own, and this client with its structure.
class DatabaseTest : public testing::Test {
 protected:
  // These must match the table numbers in kDatabase.
  enum Table : int16_t { kFirms = 1, kPeople = 2 };

  static constexpr char kDatabase[] = R"(
database "Test"
table 1 "Firms"
  field 1 "ID" longint unique
  field 2 "Name" alpha 20 indexed
  field 3 "Since" date
  field 4 "Turnover" real
  field 5 "Notes" text
  field 6 "Active" boolean
  field 7 "Size" integer
table 2 "People"
  field 1 "ID" longint unique
  field 2 "Firm" longint -> 1.1 auto-one auto-many
  field 3 "Name" alpha 20
  field 4 "Phones" subtable { field 1 "Kind" alpha 10; field 2 "Number" alpha 20 }
user 1 "Designer"
user 2 "Administrator"
data 1 from firms.csv
data 2 from people.csv
)";

  // Records 0, 1 and 2.
  static constexpr char kFirmsData[] =
      "ID,Name,Since,Turnover,Notes,Active,Size\n"
      "1,Rio,2001-02-03,100.5,ab,yes,7\n"
      "2,Avila,1999-12-31,20,,no,0\n"
      "3,Oslo,2001-02-03,3000,cold and far away,yes,300\n";
  // Covers the cases of a relation: firm 1 has two people, firm 2 none and firm 3 one, while Dan's
  // 0 matches no firm.
  static constexpr char kPeopleData[] = "ID,Firm,Name\n1,1,Ann\n2,1,Bob\n3,3,Cid\n4,0,Dan\n";

  DatabaseTest() = default;
  // This takes the place of the member's default initializer, so WithData does not run and the
  // data files are not written.
  explicit DatabaseTest(std::string_view text) : fServer(text) {}

  void SetUp() override {
    // The hosts are cleared first; clearing gUserHost later would wipe out the Identity set below.
    gUserHost = {};
    gLanguageHost = {};
    gStructureHost = {};
    TestClock(nullptr);
    HostStart();
    InstallTcpComponent();
    ASSERT_TRUE(LoadNetworkComponents());
    UseNetworkComponent(kZvNetTcpKind);
    InstallRequestLink();
    gUserHost.Identity = [](ProcessNumber) { return UserIdentity{"Designer", ""}; };
    ASSERT_EQ(
        ResolveServerAddress(fServer.Address(), gCurrentServer.address, DefaultNetworkComponent()),
        0);
    // Has to be set before LoadTables, which reads the structure through it.
    gStructure.GetResource = FetchResource;
    ASSERT_TRUE(LoadTables());
  }
  void TearDown() override {
    // Tables go before gResources, which owns the handles they were given. The session is closed
    // while its address and component still exist.
    DisposeTitleLists();
    CloseTables();
    gResources.clear();
    CloseServerSession();
    FreeServerAddress(std::exchange(gCurrentServer.address, 0), DefaultNetworkComponent());
    UnloadNetworkComponents();
  }

  // Of the structure on the server.
  static Handle FetchResource(ResType type, int16_t id) {
    // The map keeps ownership, so callers must not dispose of the handle. A failed request leaves
    // the entry empty and is sent again next time.
    OwnedHandle& resource = gResources[{type, id}];
    if (!resource) {
      ByteWriter body;
      body.U32(1);
      body.U32(type);
      body.U16(static_cast<uint16_t>(id));
      body.U16(0);
      const ServerReply reply = sendxrequest(req_getres, body.View());
      // The last four bytes are not part of the resource: a reply of 104 bytes gives 100, and one
      // of four or fewer counts as missing.
      if (reply.Error() != 0 || reply.Bytes().size() <= 4) return nullptr;
      resource.reset(NewHandleOf(reply.Bytes().data(), reply.Bytes().size() - 4));
    }
    return resource.get();
  }

  static inline std::map<std::pair<ResType, int16_t>, OwnedHandle> gResources;

 private:
  // Runs while fServer is being initialised, so the files are there before the server starts. Each
  // stream is a temporary and is closed at the end of its statement.
  static const char* WithData() {
    std::ofstream(TestHomeFolder() + "/firms.csv") << kFirmsData;
    std::ofstream(TestHomeFolder() + "/people.csv") << kPeopleData;
    return kDatabase;
  }

 protected:
  ServerProcess fServer{WithData()};
};

}  // namespace zv
