// What comes from the server, cut short and with wrong bytes: an error or nothing, and the link
// goes on with the next request.

#include <gtest/gtest.h>

#include <random>
#include <tuple>

#include "net/link/connection_file.h"
#include "net/link/progress_request.h"
#include "net/link/request_link.h"
#include "net/link/server_catalogue.h"
#include "net/link/server_session.h"
#include "platform/files/resources.h"
#include "tests/net/link/scripted_server.h"
#include "toolbox/core/swap_templates.h"

namespace zv {
namespace {

constexpr int kRounds = 300;

class DamageTest : public testing::TestWithParam<std::endian> {
 protected:
  void SetUp() override {
    ASSERT_NE(OpenProgramResources(), -1);
    ASSERT_EQ(LoadByteSwapTemplates(), 0);
    ASSERT_EQ(OpenServerConnection(1), 0);
  }
  void TearDown() override { CloseServerSession(); }

  // Other bytes each time, the same in each run.
  std::string Damaged(std::string bytes) {
    // The input must not be empty, since its size is the divisor. Up to three bytes change; about
    // one time in four the end is also cut, leaving from 1 byte to the full length.
    for (int i = 0; i < 3; ++i) bytes[fRandom() % bytes.size()] = static_cast<char>(fRandom());
    if (fRandom() % 4 == 0) bytes.resize(1 + fRandom() % bytes.size());
    return bytes;
  }

  // As a member it exists before SetUp connects and until TearDown has closed the session.
  ScriptedServer server{GetParam()};

 private:
  std::minstd_rand fRandom{1};
};

INSTANTIATE_TEST_SUITE_P(ByteOrders, DamageTest,
                         testing::Values(std::endian::big, std::endian::little));

TEST_P(DamageTest, PushedBlocksAndCatalogues) {
  // The undamaged body has 2 + 64 bytes and two entries of 32 + 32 + 5 * 4 = 84, together 234.
  ByteWriter catalogue(GetParam());
  catalogue.U16(2);
  catalogue.PStringSlot("Sample", 64);
  for (int i = 0; i < 2; ++i) {
    catalogue.PStringSlot("Name", 32);
    catalogue.Zeros(32);
    for (int number = 0; number < 5; ++number) catalogue.U32(7);
  }
  for (int round = 0; round < kRounds; ++round) {
    const std::string notices = Damaged(std::string(60, '\5'));
    const std::string changes = Damaged(std::string(100, '\7'));
    const std::string body = Damaged(std::string(catalogue.View()));
    // The headers are written after the damage and give the true sizes, so the contents are wrong
    // but the link can still find where each block ends. That is why the plain request after the
    // loop must succeed.
    server.AnswerWith(req_GetZvXCatInfo,
                      {server.Header(3, static_cast<int32_t>(notices.size())), notices,
                       server.Header(5, static_cast<int32_t>(changes.size())), changes,
                       server.Header(0, static_cast<int32_t>(body.size())), body});
    const ServerReply reply = sendxrequest(req_GetZvXCatInfo);
    const std::optional<Catalogue> read = ReadCatalogue(reply);
    // 234 / 84 allows two entries. A damaged count must not yield more entries than the bytes
    // could hold; a catalogue that is refused counts as none.
    EXPECT_LE(read ? read->entries.size() : 0, body.size() / 84);
  }
  server.Answer(req_hello, "next");
  EXPECT_EQ(sendxrequest(req_hello).Bytes(), "next");
}

TEST_P(DamageTest, HeadersOfProgress) {
  for (int round = 0; round < kRounds; ++round) {
    // Here a header itself is damaged, so the link may lose its place among the blocks. The
    // outcome is ignored, and a new connection starts each round afresh.
    server.AnswerWith(req_distinct,
                      {server.Header(0, 4), server.Longs({9}), Damaged(server.Header(0, 3)),
                       server.Header(0, -1), server.Longs({4}), "1234"});
    std::ignore = ProgressRequest().Run(req_distinct, "body");
    // Whatever was believed, the connection can be closed and opened again.
    CloseServerSession();
    ASSERT_EQ(OpenServerConnection(1), 0);
  }
}

}  // namespace
}  // namespace zv
