/*
 * Checks the bytes in which queries and sorts travel to the server and what their answers do to
 * the process. AddQueryLine gathers lines, and SendQuery or SendSort sends them and uses them up,
 * even when the server reports an error. The scripted server keeps the request body, which the
 * tests read back field by field in both byte orders.
 */
#include "net/link/query_lines.h"

#include <tuple>

#include <gtest/gtest.h>

#include "net/link/link_host.h"
#include "net/link/process_status.h"
#include "net/link/server_session.h"
#include "platform/files/resources.h"
#include "tests/net/link/scripted_server.h"
#include "toolbox/core/swap_templates.h"

namespace zv {
namespace {

TypedValue Longint(int32_t number) {
  TypedValue value{};
  value.type = kZvLongint;
  value.longint = number;
  return value;
}

class QueryLinesTest : public testing::TestWithParam<std::endian> {
 protected:
  void SetUp() override {
    ASSERT_NE(OpenProgramResources(), -1);
    ASSERT_EQ(LoadByteSwapTemplates(), 0);
    ASSERT_EQ(OpenServerConnection(1), 0);
  }
  void TearDown() override { CloseServerSession(); }
  // Scripts an answer with progress: one number first, then a header with size -1, then the
  // result. Found(3, 9, 77) makes SendQuery return 3, while the host receives 9 as the count of
  // the selection and 77 as its stamp.
  std::vector<std::string> Found(int32_t count, int32_t size, int32_t stamp) const {
    return {server.Header(0, 4), server.Longs({1}), server.Header(0, -1),
            server.Longs({count, size, 0, stamp})};
  }

  ScriptedServer server{GetParam()};
};

INSTANTIATE_TEST_SUITE_P(ByteOrders, QueryLinesTest,
                         testing::Values(std::endian::big, std::endian::little));

TEST_P(QueryLinesTest, LinesTravelInTheServersOrder) {
  static int32_t selection = 0, stamp = 0;
  gLinkHost.TakeSelection = [](int16_t, int32_t count, int32_t, int32_t newStamp) {
    selection = count;
    stamp = newStamp;
  };
  TypedValue name{};
  name.type = kZvAlpha;
  PBuffer(name.alpha).Assign(std::string(100, 'x'));
  const TypedValue number = Longint(70000);
  // The second argument is the table of the line itself; 0 stands for the table of the query, so
  // this line is sent with table 4 and the next with 5.
  AddQueryLine(4, 0, 2, kIsGreater, &number);
  AddQueryLine(4, 5, 3, kIsEqual, &name, kOrLine);
  server.AnswerWith(req_search, Found(3, 9, 77));
  EXPECT_EQ(SendQuery(4, true), 3);
  EXPECT_EQ(ProcessOK(), 1);
  EXPECT_EQ(selection, 9);
  EXPECT_EQ(stamp, 77);

  ByteReader body(server.Calls().back().body, GetParam());
  // Four bytes of count and table, two lines of 96, then 6 + 100 for the long text: 302 bytes.
  ASSERT_EQ(body.Left(), 4u + 2 * 96 + 6 + 100);
  EXPECT_EQ(body.S16(), 2);
  EXPECT_EQ(body.S16(), 4);
  EXPECT_EQ(body.S16(), 2);
  EXPECT_EQ(body.S16(), 4);
  EXPECT_EQ(body.U8(), kIsGreater);
  body.Skip(1);
  EXPECT_EQ(body.U8(), kZvLongint);
  body.Skip(1);
  EXPECT_EQ(body.S32(), 70000);
  // Skips to the second line's table, after the four leading bytes, the first line and the field
  // number.
  body.Seek(4 + 96 + 2);
  EXPECT_EQ(body.S16(), 5);
  body.Skip(4);
  // The slot of 81 bytes has a length byte and room for 80 characters, so the text of 100 is cut
  // here and follows whole after the lines.
  EXPECT_EQ(body.PStringSlot(81), std::string(80, 'x'));
  body.Skip(3);
  EXPECT_EQ(body.U8(), kOrLine);
  body.Skip(3);
  // Lines are counted from 0 here, so 1 means the second.
  EXPECT_EQ(body.U16(), 1) << "the line whose text is longer";
  EXPECT_EQ(body.U32(), 100u);
  EXPECT_EQ(body.Rest(), std::string(100, 'x'));

  EXPECT_EQ(SendQuery(4, true), 0) << "the lines were used up";
}

TEST_P(QueryLinesTest, PathsFollowTheLinesAndAreCounted) {
  const TypedValue number = Longint(1);
  QueryCriterion inSubtable{.path = {be16(1), {be16(6)}}};
  inSubtable.line.field = -2;
  inSubtable.SetValue(number);
  AddQueryLine(4, inSubtable);
  AddQueryLine(4, 0, 1, kIsEqual, &number);
  server.AnswerWith(req_searchinsel, Found(0, 0, 1));
  std::ignore = SendQuery(4, false, QueryRange::kSelection);
  ByteReader body(server.Calls().back().body, GetParam());
  ASSERT_EQ(body.Left(), 220u);
  // Both numbers are negative, where the test above had 2 and 4: this query has a path and
  // searches within the selection.
  EXPECT_EQ(body.S16(), -2);
  EXPECT_EQ(body.S16(), -4);
  // The path starts right behind the two lines, at byte 196, with its length 1 and then its number
  // 6.
  body.Seek(4 + 2 * 96);
  EXPECT_EQ(body.S16(), 1);
  EXPECT_EQ(body.S16(), 6);
}

TEST_P(QueryLinesTest, FailureLeavesOKAtZeroAndNoLines) {
  static int refreshed = 0;
  gLinkHost.RefreshTableCounts = [](int16_t table) { refreshed = table; };
  AddQueryLine(4, 0, 1, kSortDown);
  server.Answer(req_sort, {}, -10603);
  std::ignore = SendSort(4);
  EXPECT_EQ(ProcessOK(), 0);
  EXPECT_EQ(refreshed, 4);
  // The failed sort has used up its line. The second one has nothing to send, so it sets OK to 1
  // without a request to the server.
  const size_t calls = server.Calls().size();
  std::ignore = SendSort(4);
  EXPECT_EQ(ProcessOK(), 1);
  EXPECT_EQ(server.Calls().size(), calls);
}

}  // namespace
}  // namespace zv
