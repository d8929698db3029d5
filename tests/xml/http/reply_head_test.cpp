#include "xml/http/reply_head.h"

#include <gtest/gtest.h>

#include "platform/base/clock.h"
#include "xml/http/http_date.h"

namespace zv {
namespace {

std::string Written(const ReplyHead& head) {
  HBuf buffer;
  HBufInit(buffer, false);
  WriteReplyHead(buffer, head);
  return {HBufLockedData(buffer), static_cast<size_t>(HBufLength(buffer))};
}

class ReplyHeadTest : public testing::Test {
 protected:
  void SetUp() override {
    setenv("TZ", "UTC-1", 1);  // one hour east
    tzset();
    TestClock("1994-11-06 09:05:07");
  }
};

TEST_F(ReplyHeadTest, DatesAreThoseOfGreenwich) {
  EXPECT_EQ(GetGMTOffsetSeconds(), 3600);
  EXPECT_EQ(FormatHttpDate(), "Sun, 06 Nov 1994 08:05:07 GMT");
  EXPECT_EQ(FormatHttpDate(86400), "Mon, 07 Nov 1994 08:05:07 GMT");
  EXPECT_EQ(FormatHttpDate(-7 * 86400), "Sun, 30 Oct 1994 08:05:07 GMT");
}

TEST_F(ReplyHeadTest, HoldsWhatTheCallerDidNotGive) {
  EXPECT_EQ(Written({.contentLength = 12}),
            "HTTP/1.1 200 OK\r\n"
            "Server: Zv_Karnix_D/2004\r\n"
            "Date: Sun, 06 Nov 1994 08:05:07 GMT\r\n"
            "Content-Length: 12\r\n"
            "Content-type: text/xml; charset=utf-8\r\n\r\n");
  const HttpField fields[] = {{"date", "today"}, {"SERVER", "me"}, {"", "gone"}, {"X", "1"}};
  EXPECT_EQ(Written({.version = kHttp10, .status = 418, .fields = fields}),
            "HTTP/1.0 418 Arg.\r\ndate: today\r\nSERVER: me\r\nX: 1\r\n\r\n");
}

TEST_F(ReplyHeadTest, NothingFromOutsideBeginsALineOfItsOwn) {
  const HttpField fields[] = {
      {"Date", "d"}, {"Server", "s"}, {"Location", "/a\r\nSet-Cookie: b=1\r\n\r\n<html>"}};
  EXPECT_EQ(
      Written({.version = kHttp09, .status = 401, .realm = "My \"office\"", .fields = fields}),
      "HTTP/0.9 401 Authorization Required.\r\n"
      "WWW-Authenticate: Basic realm=\"My \\\"office\\\"\"\r\n"
      "Date: d\r\nServer: s\r\nLocation: /a  Set-Cookie: b=1    <html>\r\n\r\n");
}

}  // namespace
}  // namespace zv
