// Whatever a stranger sends or a disk has left: every reader comes to its end.

#include <gtest/gtest.h>

#include <fstream>

#include "lang/tokens/published_arguments.h"
#include "tests/support/damage.h"
#include "tests/support/test_places.h"
#include "tests/toolbox/core/test_resources.h"
#include "xml/dom/dom_parse.h"
#include "xml/http/http_client.h"
#include "xml/http/http_text.h"
#include "xml/sax/sax_reader.h"
#include "xml/soap/base64.h"
#include "xml/soap/xsd_values.h"

namespace zv {
namespace {

constexpr int kRounds = 400;

constexpr char kDocument[] =
    "<?xml version='1.0' encoding='UTF-8' standalone='yes'?><!DOCTYPE a [<!ENTITY e 'x'>"
    "<!ATTLIST a b CDATA 'c'>]><a xmlns:n='u' n:b='1&#10;&e;'><!--c--><?p i?>t&e;<![CDATA[<]]>"
    "<n:d/></a>";

TEST(DamageTest, DocumentsEnd) {
  OpenTestResources();
  std::mt19937 random(1);
  const std::string path = TestHomeFolder() + "/a.xml";
  for (int round = 0; round < kRounds; ++round) {
    const std::string bytes = Damaged(kDocument, random);
    ParseXMLDocument({.source = {bytes}, .validates = round % 2 == 0});
    std::ofstream(path) << bytes;
    XMLZvSaxReader reader(path);
    int events = 0;
    while (reader.Next() != SaxEventKind::kEndDocument) ASSERT_LT(++events, 100) << bytes;
  }
}

TEST(DamageTest, RepliesAndAddressesEnd) {
  const std::string reply =
      "HTTP/1.1 200 OK\r\nContent-Length: 12\r\nTransfer-Encoding: chunked\r\nA: b\r\n\r\nbody";
  std::mt19937 random(1);
  for (int round = 0; round < kRounds; ++round) {
    const std::string bytes = Damaged(reply, random);
    HttpReplyHead head;
    EXPECT_LE(ParseHttpReplyHead(bytes, head), bytes.size());
    EXPECT_GE(BodyOfHttpReply(head.status, head.fields).length, 0);
    const auto address = ParseHttpAddress(Damaged("http://a:b@c.d:80/e?f#g", random));
    EXPECT_EQ(FormatHttpAddress(address.value_or(HttpAddress())).find('\n'), std::string::npos);
  }
}

TEST(DamageTest, ValuesAndStoredListsEnd) {
  const std::string list = SavePublishedArguments(
      {{.name = "firm", .variable = "vFirm", .number = 1, .type = kZvLongint}, {.isOutput = true}});
  std::mt19937 random(1);
  for (int round = 0; round < kRounds; ++round) {
    const PublishedArguments read = LoadPublishedArguments(Damaged(list, random));
    EXPECT_LE(read.size(), list.size());
    DecodeBase64(Damaged("QW5uYTpwOnc=\r\nQW5u", random));
    for (const char* text : {"2004-03-15T10:11:12.5+01:00", "-1.5E10", "PT10H11M12S", "true"})
      for (const uint8_t type : {kZvReal, kZvLongint, kZvDate, kZvTime, kZvBoolean, kZvText})
        NewXsdValue(Damaged(text, random), type);
  }
}

}  // namespace
}  // namespace zv
