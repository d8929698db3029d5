/*
 * Feeds envelopes to SoapParseEnvelope and checks the version, method, parts, fault and problem it
 * returns. Some come from BuildSoapEnvelope, so that writer and reader are held against each
 * other; most are put together by Envelope from the writer's own prologue and end. The later tests
 * give the reader malformed, altered and oversized messages, which must end in a result too.
 */
#include "xml/soap/envelope_reader.h"

#include <gtest/gtest.h>

#include "xml/soap/envelope_writer.h"

namespace zv {
namespace {

// The body may use the prefixes SOAP-ENV, SOAP-ENC, xsi and xsd without declaring them, because
// the prologue does.
std::string Envelope(const std::string& body, SoapVersion version = SoapVersion::k11) {
  return SoapPrologue(version) + std::string(kSoapBody) + body + std::string(kSoapEnd);
}

TEST(EnvelopeReaderTest, ReadsWhatTheClientWrites) {
  SoapRequest request{.method = "Find", .nameSpace = "urn:a&b"};
  request.parameters = {{"name", kZvText, "", false, {"Zo\x91 & <x>"}},
                        {"n", kZvLongint, "", false, {"7"}},
                        {"blob", kZvBlob, "", false, {"abc"}},
                        {"list", kZvTextArray, "", true, {"a", "", "c"}}};
  // Request version 0 is sent as SOAP 1.1, while 1 and 2 are both sent as 1.2.
  for (const int32_t version : {0, 1, 2}) {
    request.version = version;
    bool hasTypes;
    const SoapEnvelope read = SoapParseEnvelope(BuildSoapEnvelope(request, hasTypes));
    EXPECT_TRUE(hasTypes);
    EXPECT_EQ(read.problem, SoapEnvelope::kNone) << read.message;
    EXPECT_EQ(read.version, version == 0 ? SoapVersion::k11 : SoapVersion::k12);
    EXPECT_EQ(read.method + " " + read.nameSpace, "Find urn:a&b");
    ASSERT_EQ(read.parts.size(), 4u);
    EXPECT_EQ(read.parts[0].text, "Zo\x91 & <x>");
    EXPECT_EQ(read.parts[1].type, kZvLongint);
    // The reader hands a blob on as Base64, here that of "abc"; decoding is left to whoever takes
    // the value.
    EXPECT_EQ(read.parts[2].text, "YWJj");
    EXPECT_EQ(read.parts[3].type, kZvTextArray);
    EXPECT_EQ(read.parts[3].items, (std::vector<std::string>{"a", "", "c"}));
  }
}

// In XML 1.1 a text can hold the mark of page fragments.
TEST(EnvelopeReaderTest, TakesTextsAsValues) {
  // Line ends come out as a single \r, be it a plain line feed or the pair &#13;&#10;. The
  // character &#1; is dropped, so that the text of b stays a value.
  const SoapEnvelope envelope = SoapParseEnvelope(
      "<?xml version='1.1'?><s:Envelope xmlns:s='http://schemas.xmlsoap.org/soap/envelope/'>"
      "<s:Body><m:Add xmlns:m='urn:x'><a>one\ntwo&#13;&#10;</a><b> &#1;&lt;b></b></m:Add></s:Body>"
      "</s:Envelope>");
  ASSERT_EQ(envelope.parts.size(), 2U) << envelope.message;
  EXPECT_EQ(envelope.parts[0].text, "one\rtwo\r");
  EXPECT_EQ(envelope.parts[1].text, " <b>");
}

TEST(EnvelopeReaderTest, ResolvesReferencesAndSkipsTheNameOfTheResult) {
  // The array stands beside the method's element and is found by its id. Its declared length of 2
  // cuts off the third item, and the empty href still makes a part.
  const SoapEnvelope read = SoapParseEnvelope(
      Envelope("<m:r xmlns:m='u'><return href='#1'/><empty href=''/></m:r>"
               "<SOAP-ENC:Array id='1' SOAP-ENC:arrayType='xsd:int[2]'><i>4</i><i>5</i><i>6</i>"
               "</SOAP-ENC:Array>"));
  ASSERT_EQ(read.parts.size(), 2u);
  EXPECT_EQ(read.parts[0].type, kZvLongintArray);
  EXPECT_EQ(read.parts[0].items, (std::vector<std::string>{"4", "5"}));

  const SoapEnvelope single =
      SoapParseEnvelope(Envelope("<m:r xmlns:m='u'><name>Ann</name><amount href='#id0'/></m:r>"
                                 "<multiRef id='id0' xsi:type='xsd:double'>5.5</multiRef>"));
  ASSERT_EQ(single.parts.size(), 2u);
  EXPECT_EQ(single.parts[1].type, kZvReal);
  EXPECT_EQ(single.parts[1].text, "5.5");

  // Two parts may refer to one element: each takes its value and type but keeps its own name.
  const SoapEnvelope same = SoapParseEnvelope(Envelope(
      "<m:r xmlns:m='u'><article href='#id0'/><name>Ann</name><quantity href='#id0'/></m:r>"
      "<multiRef id='id0' xsi:type='xsd:int'>3</multiRef>"));
  ASSERT_EQ(same.parts.size(), 3u);
  EXPECT_EQ(same.parts[0].text + same.parts[1].text + same.parts[2].text, "3Ann3");
  EXPECT_EQ(same.parts[2].name, "quantity");
  EXPECT_EQ(same.parts[2].type, kZvLongint);

  // In SOAP 1.2 rpc:result holds the name of the element with the result, so it must not count as
  // a part itself.
  const SoapEnvelope rpc = SoapParseEnvelope(
      Envelope("<m:r xmlns:m='u'><rpc:result xmlns:rpc='http://www.w3.org/2003/05/soap-rpc'>x"
               "</rpc:result><x>7</x></m:r>",
               SoapVersion::k12));
  ASSERT_EQ(rpc.parts.size(), 1u);
  EXPECT_EQ(rpc.parts[0].text, "7");
}

TEST(EnvelopeReaderTest, TakesArraysWhoseLengthNobodyTells) {
  // Completes the start tag of p that both texts leave open, so that they differ just in how they
  // leave the length out.
  const std::string items = "><i>4</i><i>5</i></p></m>";
  for (const std::string& text :
       {Envelope("<m><p SOAP-ENC:arrayType='xsd:int[]'" + items),
        Envelope("<m><p SOAP-ENC:itemType='xsd:int' SOAP-ENC:arraySize='*'" + items,
                 SoapVersion::k12)}) {
    const SoapEnvelope read = SoapParseEnvelope(text);
    ASSERT_EQ(read.parts.size(), 1u);
    EXPECT_EQ(read.parts[0].items, (std::vector<std::string>{"4", "5"}));
  }
}

TEST(EnvelopeReaderTest, ReadsFaultsOfBothVersions) {
  // Markup within faultstring is dropped and its text kept. The word "server" within detail must
  // not change the kind of fault, which comes from faultcode.
  const SoapEnvelope old = SoapParseEnvelope(
      Envelope("<SOAP-ENV:Fault><faultcode>SOAP-ENV:Client</faultcode><faultstring>Zo\u00EB "
               "<b>!</b></faultstring><detail><code>server</code></detail></SOAP-ENV:Fault>"));
  EXPECT_TRUE(old.hasFault);
  EXPECT_EQ(old.fault, SoapFault::kClient);
  EXPECT_EQ(old.faultText, "Zo\x91 !");
  const SoapEnvelope fault = SoapParseEnvelope(
      Envelope("<SOAP-ENV:Fault><SOAP-ENV:Code><SOAP-ENV:Value>SOAP-ENV:Receiver</SOAP-ENV:Value>"
               "</SOAP-ENV:Code><SOAP-ENV:Reason><SOAP-ENV:Text xml:lang='en'>why</SOAP-ENV:Text>"
               "</SOAP-ENV:Reason></SOAP-ENV:Fault>",
               SoapVersion::k12));
  EXPECT_EQ(fault.fault, SoapFault::kServer);
  EXPECT_EQ(fault.faultText, "why");
}

TEST(EnvelopeReaderTest, RefusesWhatItCantUse) {
  // A part with elements of its own is unsupported, and so is an array that claims 2000000000
  // items but brings one. A root that is no envelope is not counted as a problem.
  for (const auto& [text, problem] :
       std::initializer_list<std::pair<std::string, SoapEnvelope::Problem>>{
           {"", SoapEnvelope::kMalformed},
           {"<a", SoapEnvelope::kMalformed},
           {"<!DOCTYPE a><a/>", SoapEnvelope::kMalformed},
           {Envelope("<m><p><x>1</x></p></m>"), SoapEnvelope::kUnsupported},
           {Envelope("<m><p SOAP-ENC:arrayType='xsd:int[2000000000]'><i>1</i></p></m>"),
            SoapEnvelope::kUnsupported},
           {"<other/>", SoapEnvelope::kNone}}) {
    const SoapEnvelope read = SoapParseEnvelope(text);
    EXPECT_EQ(read.problem, problem) << text;
    EXPECT_EQ(read.message.empty(), problem == SoapEnvelope::kNone);
  }
  std::string parts;
  for (int i = 0; i < 150; ++i) parts += "<p>1</p>";
  // Parts beyond the hundredth are left out.
  EXPECT_EQ(SoapParseEnvelope(Envelope("<m>" + parts + "</m>")).parts.size(), 100u);
}

// Cut and altered messages end in an envelope, whatever it says.
TEST(EnvelopeReaderTest, SurvivesDamage) {
  const std::string whole = Envelope(
      "<m:r xmlns:m='u'><a xsi:type='xsd:int'>1</a><b href='#1'/></m:r>"
      "<SOAP-ENC:Array id='1' SOAP-ENC:arrayType='xsd:int[2]'><i>4</i></SOAP-ENC:Array>");
  uint32_t seed = 1;
  for (size_t i = 0; i < whole.size(); i += 3) {
    SoapParseEnvelope(whole.substr(0, i));
    std::string altered = whole;
    // The product wraps at 32 bits and the seed is fixed, so every run alters the same places.
    // Results are not compared: it is enough that the reader returns.
    seed = seed * 1103515245 + 12345;
    altered[seed % whole.size()] = static_cast<char>(seed >> 16);
    SoapParseEnvelope(altered);
  }
}

// Whoever sends a long list once and refers to it a hundred times would fill the memory.
TEST(EnvelopeReaderTest, SharesNoMoreThanAMessageMayHold) {
  // All parts refer to the same list, so the message grows by their sum while the result would
  // grow by their product: 3 * 20000 = 60000 items pass, 99 * 250000 = 24750000 do not. 99 parts
  // stay below the hundred that are kept, so their number is not what is refused.
  const auto read = [](int parts, int items) {
    std::string text = "<m:r xmlns:m='u'>", list;
    for (int i = 0; i < parts; ++i) text += "<a href='#i'/>";
    for (int i = 0; i < items; ++i) list += "<i/>";
    return SoapParseEnvelope(
        Envelope(text + "</m:r><v id='i' SOAP-ENC:arrayType='xsd:int[]'>" + list + "</v>"));
  };
  const SoapEnvelope few = read(3, 20000);
  EXPECT_EQ(few.problem, SoapEnvelope::kNone);
  EXPECT_EQ(few.parts.at(2).items.size(), 20000u);
  EXPECT_EQ(read(99, 250000).problem, SoapEnvelope::kUnsupported);
}

}  // namespace
}  // namespace zv
