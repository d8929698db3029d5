// The line to the server breaks again and again while somebody works.

#include <netinet/in.h>
#include <sys/socket.h>

#include <string>

#include "data/records/current_record.h"
#include "data/records/record_buffer.h"
#include "data/records/record_save.h"
#include "data/records/selection.h"
#include "data/structure/tables.h"
#include "net/link/link_host.h"
#include "tests/app/program_fixture.h"
#include "tests/app/sample_server.h"

namespace zv {
namespace {

constexpr int16_t kCompanies = 1, kName = 2;
// Set once the server listens, and read by BreakLines to tell its connections from others.
uint16_t gPort;

// As when a cable is pulled: neither side has said anything.
int BreakLines() {
  int broken = 0;
  // Starts behind the three standard streams. Descriptors that aren't connected sockets make
  // getpeername fail and are passed over.
  for (int descriptor = 3; descriptor < 256; ++descriptor) {
    sockaddr_in peer{};
    socklen_t size = sizeof peer;
    if (getpeername(descriptor, reinterpret_cast<sockaddr*>(&peer), &size) != 0 ||
        ntohs(peer.sin_port) != gPort)
      continue;
    // Shut down and not closed: the descriptor still belongs to the client, which can close it
    // itself without hitting another one that got the same number.
    shutdown(descriptor, SHUT_RDWR);
    ++broken;
  }
  return broken;
}

using BrokenLineTest = ProgramTest;

TEST_F(BrokenLineTest, NobodyNotices) {
  std::string dump;
  {
    ServerProcess server(PrepareSample() + "\nresource 'AUre' -1 hex 00000001\n");
    gPort = server.Port();
    RunApplication(server, [] {
      SelectAllRecords(kCompanies);
      TableState& state = *StateOfTable(kCompanies);
      for (int32_t i = 0; i < 20; ++i) {
        // Exactly one connection each time shows that the client has made a new one since the last
        // break, and no second one beside it.
        EXPECT_EQ(BreakLines(), 1);
        LoadRecord(GetSelectedRecordNumber(i, kCompanies), kCompanies);
        // The record must come with its lock, though the request met a broken line.
        ASSERT_TRUE(state.isLoaded && !state.withoutLock) << i;
        TypedValue name{};
        name.type = kZvAlpha;
        PBuffer(name.alpha).Assign("After break " + std::to_string(i));
        SetRecordFieldValue(GetTable(kCompanies), *state.buffer, kName, name);
        state.isModified = true;
        // In every second round the line also breaks between loading and saving, while the record
        // is locked. Saving must succeed all the same.
        if (i % 2 == 0) BreakLines();
        EXPECT_TRUE(SaveCurrentRecord(kCompanies)) << i;
      }
    });
    server.Stop();
    dump = server.Dump();
  }
  for (int i = 0; i < 20; ++i)
    EXPECT_NE(dump.find("After break " + std::to_string(i)), dump.npos) << i;
}

}  // namespace
}  // namespace zv
