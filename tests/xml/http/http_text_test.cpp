#include "xml/http/http_text.h"

#include <gtest/gtest.h>

namespace zv {
namespace {

TEST(HttpText, RequestHeads) {
  HttpRequestHead head;
  ASSERT_TRUE(ParseHttpRequestHead(
      "get  /a/b?c=d?e HTTP/1.0\r\nHost:x.y:80\r\nX-My.Name!:  two words \r\nHOST: other\r\n\r\n",
      head));
  EXPECT_EQ(head.method, "get");
  EXPECT_EQ(head.target, "/a/b?c=d?e");
  EXPECT_EQ(head.version, kHttp10);
  EXPECT_EQ(*FindHttpField(head.fields, "host"), "x.y:80");
  EXPECT_EQ(*FindHttpField(head.fields, "x-my.name!"), "two words ");
  EXPECT_EQ(head.fields.size(), 3u);
  EXPECT_FALSE(FindHttpField(head.fields, "Hos"));
}

TEST(HttpText, RequestsThatOthersCouldReadInAnotherWay) {
  using namespace std::string_view_literals;
  const std::string_view refused[] = {
      "",
      "\r\n\r\n",
      "GET /\r\n\r\n",
      "GET / HTTP/1.1 \r\n\r\n",
      "GET / HTTP/2.0\r\n\r\n",
      "GET / a HTTP/1.1\r\n\r\n",
      "GET\t/ HTTP/1.1\r\n\r\n",
      "GET /\x01 HTTP/1.1\r\n\r\n",
      "GET /\0 HTTP/1.1\r\n\r\n"sv,
      "GET / HTTP/1.1\n\n",
      "GET / HTTP/1.1\r\nA: b\n\r\n",
      "GET / HTTP/1.1\r\nA: b\nC: d\r\n\r\n",
      "GET / HTTP/1.1\r\nA: b\r\n folded\r\n\r\n",
      "GET / HTTP/1.1\r\nA : b\r\n\r\n",
      "GET / HTTP/1.1\r\n: b\r\n\r\n",
      "GET / HTTP/1.1\r\nA\r\n\r\n",
      "GET / HTTP/1.1\r\nA: b\rc\r\n\r\n",
      "GET / HTTP/1.1\r\nA: b\r\n",
  };
  HttpRequestHead head;
  for (const std::string_view text : refused)
    EXPECT_FALSE(ParseHttpRequestHead(text, head)) << text;
}

TEST(HttpText, EndsOfHeads) {
  EXPECT_EQ(FindHttpHeadEnd("a\r\n\r\nbody"), 5u);
  EXPECT_EQ(FindHttpHeadEnd("a\n\nbody"), 3u);
  EXPECT_EQ(FindHttpHeadEnd("a\r\nb\r\n"), std::string_view::npos);
  const std::string_view text = "abc\r\n\r\n";
  for (size_t known = 0; known < text.size(); ++known) {
    EXPECT_EQ(FindHttpHeadEnd(text.substr(0, known)), text.npos);
    EXPECT_EQ(FindHttpHeadEnd(text, known), text.size()) << known;
  }
}

TEST(HttpText, Bodies) {
  const struct {
    HttpFields fields;
    HttpBody::Kind kind;
    int64_t length;
  } cases[] = {
      {{}, HttpBody::kNone, 0},
      {{{"content-length", "12 "}}, HttpBody::kCounted, 12},
      {{{"Content-Length", "0"}}, HttpBody::kNone, 0},
      {{{"Transfer-Encoding", "Chunked"}}, HttpBody::kChunked, 0},
      {{{"Content-Length", "1"}, {"Content-Length", "1"}}, HttpBody::kRefused, 0},
      {{{"Transfer-Encoding", "chunked"}, {"Content-Length", "1"}}, HttpBody::kRefused, 0},
      {{{"Transfer-Encoding", "gzip"}}, HttpBody::kRefused, 0},
      {{{"Content-Length", "-1"}}, HttpBody::kRefused, 0},
      {{{"Content-Length", "+1"}}, HttpBody::kRefused, 0},
      {{{"Content-Length", ""}}, HttpBody::kRefused, 0},
      {{{"Content-Length", "99999999999999999999"}}, HttpBody::kRefused, 0},
  };
  for (const auto& test : cases) {
    const HttpBody body = BodyOfHttpRequest(test.fields);
    EXPECT_EQ(body.kind, test.kind) << (test.fields.empty() ? "" : test.fields[0].value);
    EXPECT_EQ(body.length, test.length);
  }
  EXPECT_EQ(BodyOfHttpReply(200, {}).kind, HttpBody::kUntilEnd);
  EXPECT_EQ(BodyOfHttpReply(304, {{"Content-Length", "5"}}).kind, HttpBody::kNone);
  EXPECT_EQ(BodyOfHttpReply(200, {{"Content-Length", "5"}}).length, 5);
}

TEST(HttpText, ReplyHeads) {
  const struct {
    std::string_view text, body;
    uint16_t version;
    int32_t status;
    size_t fields;
  } cases[] = {
      {"HTTP/1.1 404 Not found\r\nA: b\r\n\r\nbody", "body", kHttp11, 404, 1},
      {"http/1.0 200\r\rbody", "body", kHttp10, 200, 0},
      {"HTTP/3.1 404 x\nA: b\n\nbody: x", "body: x", 0, 0, 1},
      {"HTTP/1.1 4x4\n\n", "", kHttp11, 0, 0},
      {"Location: /x\n\n\nbody", "\nbody", 0, 0, 1},
      {"X-STATUS: 404\rbody", "body", 0, 0, 1},
      {"<html>a:b</html>", "<html>a:b</html>", 0, 0, 0},
      {"\r\nbody", "\r\nbody", 0, 0, 0},
      {"A: b", "", 0, 0, 1},
      {"", "", 0, 0, 0},
  };
  for (const auto& test : cases) {
    HttpReplyHead reply;
    const size_t length = ParseHttpReplyHead(test.text, reply);
    EXPECT_EQ(test.text.substr(length), test.body) << test.text;
    EXPECT_EQ(reply.version, test.version) << test.text;
    EXPECT_EQ(reply.status, test.status) << test.text;
    EXPECT_EQ(reply.fields.size(), test.fields) << test.text;
  }
}

TEST(HttpText, Addresses) {
  ParsedURL url;
  ASSERT_TRUE(ParseURL("/a/b?c=/d?e", url));
  EXPECT_EQ(url.path, "/a/b");
  EXPECT_EQ(url.query, "c=/d?e");
  ASSERT_TRUE(ParseURL("HTTPS://me:secret@host:81/x/", url));
  EXPECT_EQ(url.scheme, "HTTPS");
  EXPECT_EQ(url.user, "me");
  EXPECT_EQ(url.password, "secret");
  EXPECT_EQ(url.host, "host");
  EXPECT_EQ(url.port, "81");
  EXPECT_EQ(url.path, "/x/");
  EXPECT_FALSE(url.hasQuery);
  ASSERT_TRUE(ParseURL("/go?to=http://host", url));
  EXPECT_EQ(url.path, "/go");
  EXPECT_FALSE(ParseURL("http://host", url));
  EXPECT_FALSE(ParseURL("http://host:80?a/b", url));

  EXPECT_EQ(URLDecode("a+b%41%zz%4"), "a bA%zz%4");
  EXPECT_EQ(URLDecode("%25%2541"), "%%41") << "once";
}

TEST(HttpText, PartsOfPaths) {
  int32_t position = -1;
  EXPECT_EQ(NextURLSegment("/a//b", position), "a");
  EXPECT_EQ(position, 2);
  EXPECT_EQ(NextURLSegment("/a//b", position), "");
  EXPECT_EQ(NextURLSegment("/a//b", position), "b");
  EXPECT_EQ(position, 5);
  EXPECT_EQ(NextURLSegment("/a//b", position), "");

  size_t digits = 1;
  EXPECT_EQ(ParseDecimalRun("a12.", digits), 12);
  EXPECT_EQ(digits, 3u);
  EXPECT_FALSE(ParseDecimalRun("a12.", digits));
  digits = 0;
  EXPECT_EQ(ParseDecimalRun("99999999999999999999", digits), INT32_MAX);
}

}  // namespace
}  // namespace zv
