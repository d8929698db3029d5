#include "xml/http/message_reader.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>

#include "platform/base/clock.h"

namespace zv {
namespace {

// Sends a text in pieces, then ends or breaks.
class TextSource final : public ByteSource {
 public:
  TextSource(std::string_view text, size_t piece, bool breaks = false)
      : fText(text), fPiece(piece), fBreaks(breaks) {}

  int32_t Receive(char* buffer, int32_t room) override {
    if (fText.empty()) return fBreaks ? -1 : 0;
    const size_t count = std::min({fPiece, fText.size(), static_cast<size_t>(room)});
    std::memcpy(buffer, fText.data(), count);
    fText.remove_prefix(count);
    return static_cast<int32_t>(count);
  }

 private:
  std::string_view fText;
  const size_t fPiece;
  const bool fBreaks;
};

struct Read {
  ReadOutcome outcome;
  std::string body;
};

Read ReadAll(std::string_view text, const HttpBody& body, size_t piece = 3, int64_t limit = 100,
             bool breaks = false) {
  TextSource source(text, piece, breaks);
  MessageReader reader(source, {.body = limit});
  Read read;
  read.outcome = reader.ReadBody(body, [&](std::string_view bytes) {
    read.body += bytes;
    return true;
  });
  return read;
}

TEST(MessageReaderTest, MessagesInARowWhateverThePieces) {
  const std::string_view text =
      "HTTP/1.1 100 x\r\n\r\nHTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\nbodyNext";
  for (const size_t piece : {1, 2, 7, 1000}) {
    TextSource source(text.substr(4), piece);
    MessageReader reader(source, {}, "HTTP");
    std::string head, body;
    ASSERT_EQ(reader.ReadHead(head), ReadOutcome::kDone);
    EXPECT_EQ(head, "HTTP/1.1 100 x\r\n\r\n");
    ASSERT_EQ(reader.ReadHead(head), ReadOutcome::kDone);
    EXPECT_EQ(head, "HTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\n");
    const auto append = [&](std::string_view bytes) {
      body += bytes;
      return true;
    };
    ASSERT_EQ(reader.ReadBody({HttpBody::kCounted, 4}, append), ReadOutcome::kDone);
    ASSERT_EQ(reader.ReadBody({HttpBody::kUntilEnd}, append), ReadOutcome::kDone);
    EXPECT_EQ(body, "bodyNext");
  }
}

TEST(MessageReaderTest, Chunks) {
  const struct {
    std::string_view text;
    ReadOutcome outcome;
    std::string_view body;
  } cases[] = {
      {"4\r\nWiki\r\n5;a=b\r\npedia\r\n0\r\nTrailer: x\r\n\r\n", ReadOutcome::kDone, "Wikipedia"},
      {"00a \r\n0123456789\r\n0\r\n\r\n", ReadOutcome::kDone, "0123456789"},
      {"4\r\nWiki\r\n", ReadOutcome::kBroken, "Wiki"},
      {"4\r\nWikipedia\r\n0\r\n\r\n", ReadOutcome::kMalformed, "Wiki"},
      {"x\r\n", ReadOutcome::kMalformed, ""},
      {"-4\r\nWiki\r\n", ReadOutcome::kMalformed, ""},
      {"ffffffffffffffffffff\r\nWiki\r\n", ReadOutcome::kMalformed, ""},
      {"ffff\r\nWiki", ReadOutcome::kBroken, "Wiki"},
  };
  for (const auto& test : cases) {
    const Read read = ReadAll(test.text, {HttpBody::kChunked});
    EXPECT_EQ(read.outcome, test.outcome) << test.text;
    EXPECT_EQ(read.body, test.body) << test.text;
  }
  const std::string endless = "1\r\nx\r\n0\r\n" + std::string(100000, 'a');
  EXPECT_EQ(ReadAll(endless, {HttpBody::kChunked}, 1000, 1 << 20).outcome, ReadOutcome::kMalformed);
}

TEST(MessageReaderTest, Limits) {
  EXPECT_EQ(ReadAll("abcdef", {HttpBody::kCounted, 101}).outcome, ReadOutcome::kTooLarge);
  EXPECT_EQ(ReadAll(std::string(101, 'a'), {HttpBody::kUntilEnd}).outcome, ReadOutcome::kTooLarge);
  EXPECT_EQ(ReadAll("abc", {HttpBody::kUntilEnd}, 3, 100, true).outcome, ReadOutcome::kBroken);
  EXPECT_EQ(ReadAll("abc", {HttpBody::kCounted, 4}).outcome, ReadOutcome::kBroken);
  EXPECT_EQ(ReadAll("abc", {HttpBody::kRefused}).outcome, ReadOutcome::kMalformed);

  std::string head;
  const std::string endless(70000, 'a');
  TextSource source(endless, 5000);
  EXPECT_EQ(MessageReader(source).ReadHead(head), ReadOutcome::kTooLarge);
}

}  // namespace
}  // namespace zv
