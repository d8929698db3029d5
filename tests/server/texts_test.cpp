// Queries, sorts and unique fields compare texts as the language does.

#include "platform/base/bytes.h"
#include "server/record_stream.h"
#include "tests/server/test_server.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/text_keys.h"

namespace zv::server {
namespace {

// Søren, Straße, Ärger, élan, ≠ and the like.
const std::vector<std::string> kTexts = {"S\xBFren",
                                         "soren",
                                         "Stra\xA7"
                                         "e",
                                         "strasse",
                                         "STRASE",
                                         "\x80rger",
                                         "arger",
                                         "\x8Elan",
                                         "Elan",
                                         "=",
                                         "\xAD",
                                         "a",
                                         "@",
                                         "a@b",
                                         "axb",
                                         "",
                                         "\xCA",
                                         " ",
                                         "zebra",
                                         "\x8Cgir"};
// The texts are saved in their order, so text i is in record 3 + i: "strasse", at index 3, is
// record 6.
constexpr int32_t kFirst = 3;  // behind the firms that are there

// Takes the size of the selection from bytes 4 to 7 of the first answer and asks for exactly so
// many record numbers. Asked for more, the server would fill up with FFFFFFFF, which would count
// as records here.
std::vector<int32_t> Selected(TestClient& client) {
  const std::string counts = client.Ask(23, Bytes("0001")).body;
  ByteWriter body;
  body.U16(1);
  body.U32(0);
  body.U32(ByteReader(std::string_view(counts).substr(4)).U32());
  const std::string numbers = client.Ask(37, body.View()).body;
  std::vector<int32_t> records;
  for (ByteReader reader(numbers); reader.Left() > 0;) records.push_back(reader.S32());
  return records;
}

// By the name that the firms have; a sort when `comparison` is one.
std::vector<int32_t> Ask(TestClient& client, int16_t code, uint8_t comparison,
                         std::string_view text) {
  // The words point to field 2 of table 1, the name. The text has a fixed slot of 84 bytes, which
  // makes 100 in all.
  ByteWriter query;
  for (const uint16_t word : {1, 1, 2, 1}) query.U16(word);
  query.U8(comparison);
  query.Zeros(3);
  query.PStringSlot(text, 84);
  query.Zeros(4);
  EXPECT_EQ(0, client.AskPatiently(code, query.View()).status);
  // A query sends 16 more bytes after its exchange, a sort doesn't. Unread, they would be mistaken
  // for the answer to the next request.
  if (code == 35) client.Receive(16);
  return Selected(client);
}

const std::string& TextOf(int32_t record) { return kTexts[size_t(record - kFirst)]; }

// Works out in this process what the language would find and expects the same of the server, for
// every text with three comparisons and then for a sort. The settings of this process must match
// those of the database beforehand.
void Compare(TestClient& client) {
  for (const std::string& wanted : kTexts) {
    for (const auto& [comparison, order] :
         {std::pair(1, kTextsEqual), std::pair(3, kFirstTextAfter),
          std::pair(5, kFirstTextBefore)}) {
      // The record's text comes first, so comparison 3 wants the records whose text is after the
      // one asked for, and 5 those before it.
      const auto compare = order == kTextsEqual ? CompareTextRuns : OrderTexts;
      std::vector<int32_t> expected;
      for (int32_t record = kFirst; record < kFirst + std::ssize(kTexts); ++record)
        if (compare(TextOf(record), wanted) == order) expected.push_back(record);
      std::vector<int32_t> found = Ask(client, 35, uint8_t(comparison), wanted);
      // The firms from the file have no entry in kTexts; TextOf would reach in front of its
      // beginning.
      std::erase_if(found, [](int32_t record) { return record < kFirst; });
      EXPECT_EQ(expected, found) << Hex(wanted) << " by " << comparison;
    }
  }
  // The last query has left only its own finds selected, so the whole table is selected again
  // before the sort.
  client.Ask(17, Bytes("0001"));
  std::vector<int32_t> sorted = Ask(client, 36, 3, {});
  std::erase_if(sorted, [](int32_t record) { return record < kFirst; });
  // Looks at neighbours only, and accepts equal texts in either order.
  for (size_t i = 1; i < sorted.size(); ++i)
    EXPECT_NE(kFirstTextAfter, CompareTextBytes(TextOf(sorted[i - 1]), TextOf(sorted[i]), false))
        << Hex(TextOf(sorted[i - 1])) << " before " << Hex(TextOf(sorted[i]));
}

TEST(Texts, CompareInQueriesAndSortsAsInTheLanguage) {
  const TestServer server;
  TestClient client(server);
  // Record number FFFFFFFD, which is -3, asks for a new record. The IDs begin at 10 because the
  // field is unique and 1 to 3 are taken.
  for (size_t i = 0; i < kTexts.size(); ++i)
    EXPECT_EQ(0, client.Ask(4, Bytes("FFFFFFFD 0001") + Firm(int32_t(10 + i), kTexts[i])).status);
  Compare(client);

  // Straße is Strasse when the database says so; the index follows.
  EXPECT_EQ(std::vector<int32_t>{kFirst + 3}, Ask(client, 35, 1, "strasse"));
  EXPECT_EQ(0, client.Ask(25, Bytes("00000001 'DICS' FFFF 0082")).status);
  // The server is another process and learns of the change from the resource alone; this line
  // makes the same change for the expected results.
  gSettings.sortMode = kSortGerman;
  EXPECT_EQ((std::vector{kFirst + 2, kFirst + 3}), Ask(client, 35, 1, "strasse"));
  Compare(client);
  gSettings.sortMode = kSortByScript;
  EXPECT_EQ(0, client.Ask(26, Bytes("00000001 'DICS' FFFF 0080")).status);
  Compare(client);
  // A search for either finds that one alone.
  client.AskPatiently(166, Bytes("0001 FFFE 00 12 0000"));
  // The answer comes in two messages: four bytes with the length, then so many bytes of values.
  const std::string distinct = client.Receive(ByteReader(client.Receive(4)).U32());
  for (const int32_t street : {kFirst + 2, kFirst + 3})
    EXPECT_NE(distinct.find(TextOf(street)), distinct.npos) << Hex(distinct);

  // Ärger stands behind zebra in a Swedish database.
  EXPECT_EQ(0, client.Ask(25, Bytes("00000001 'TRI2' FFFD 5356")).status);
  // The same number as in the resource above, so that both sides sort alike.
  UseTextLanguage(0x5356);
  Compare(client);
}

}  // namespace
}  // namespace zv::server
