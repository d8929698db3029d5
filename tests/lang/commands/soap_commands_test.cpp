/*
 * Calls web services on a small local HTTP server that gives prepared replies, then checks what
 * the programs read from them and what was sent. Parameters are gathered first, the call sends
 * them, and results, faults and error details are fetched afterwards by further commands. The
 * network components are loaded before each test and unloaded after it. Much of what is tested is
 * that a call leaves nothing behind, neither old answers nor memory.
 */
#include "platform/base/memory_test.h"
#include "tests/lang/commands/commands_fixture.h"
#include "tests/net/tcp/tcp_fixture.h"
#include "tests/xml/http/http_reply_server.h"
#include "xml/soap/soap_types.h"

namespace zv {
namespace {

class SoapCommandsTest : public CommandsFixture {
 protected:
  void SetUp() override {
    TestClock(nullptr);
    HostStart();
    // The TCP component has to be installed before the network components are loaded.
    InstallTcpComponent();
    ASSERT_TRUE(LoadNetworkComponents());
  }
  void TearDown() override { UnloadNetworkComponents(); }

  static std::string Reply(const std::string& body, const std::string& status = "200 OK") {
    const std::string text =
        SoapPrologue(SoapVersion::k11) + std::string(kSoapBody) + body + std::string(kSoapEnd);
    // The length is counted from the finished envelope, so that a reply made here is complete and
    // fails only for what its body or status says.
    return "HTTP/1.1 " + status + "\r\nContent-Length: " + std::to_string(text.size()) +
           "\r\n\r\n" + text;
  }
  static int Call(const HttpReplyServer& server, const std::string& before = "",
                  const std::string& mode = "0") {
    // `before` runs in the same program as the call, which is how the parameters get to it. `mode`
    // goes in without quotes, as a number.
    return ErrorOf(before + "\nCall web service(\"" + server.Address() +
                   "\";\"act\";\"Find\";\"urn:x\";" + mode + ")");
  }
};

TEST_F(SoapCommandsTest, CallAndReadResults) {
  HttpReplyServer server({Reply(
      "<m:FindResponse xmlns:m='urn:x'><Count xsi:type='xsd:int'>3</Count>"
      "<when xsi:type='xsd:date'>2004-03-15</when><data xsi:type='xsd:base64Binary'>YWJj</data>"
      "<names "
      "SOAP-ENC:arrayType='xsd:string[2]'><i>Zo\u00EB</i><i>B</i></names></m:FindResponse>")});
  EXPECT_EQ(Call(server,
                 "name:=\"<Zo\x91>\"\nAppend to array(list;\"a\")\n"
                 "Add SOAP parameter(\"name\";name)\nAdd SOAP parameter(\"list\";list)"),
            0);
  EXPECT_EQ(Number("OK"), 1);
  // Names are found whatever their case: `count` finds `Count`. The reading without a name has to
  // be last, since it clears the results.
  Run("Get SOAP result(n;\"count\")\nGet SOAP result(d;\"when\")\nGet SOAP result(b;\"data\")\n"
      "Get SOAP result(names;\"names\")\nfirst:=names{1}\nGet SOAP result(x)");
  EXPECT_EQ(Number("n"), 3);
  EXPECT_EQ(Variable("d").date, (DateRecord{15, 3, 2004}));
  EXPECT_EQ(Variable("b").type, kZvBlob);
  EXPECT_EQ(Text("first"), "Zo\x91");
  EXPECT_EQ(ErrorOf("Get SOAP result(x)"), 9914);  // reading without a name clears them

  const std::string sent = server.Requests().at(0);
  // The request is searched in its raw form: the Mac Roman letter must have become UTF-8, the
  // angle brackets must be escaped, and the array must tell its size.
  EXPECT_NE(sent.find("\r\nSoapAction: \"act\"\r\n"), std::string::npos);
  EXPECT_NE(sent.find("<name xsi:type=\"xsd:string\">&lt;Zo\u00EB&gt;</name>"), std::string::npos);
  EXPECT_NE(sent.find("SOAP-ENC:arrayType=\"xsd:string[1]\""), std::string::npos);
}

TEST_F(SoapCommandsTest, TellWhatWentWrong) {
  struct Case {
    std::string reply;
    int error;
    const char* info;  // its beginning
  };
  // A fault is read as such even though its status is 500. The broken XML has exactly the four
  // bytes announced, so only its contents are wrong. A redirection is reported with its target and
  // not followed. The last reply announces 40 bytes and brings three, which counts as a service
  // that can't be reached.
  for (const Case& c : std::initializer_list<Case>{
           {Reply("<SOAP-ENV:Fault><faultcode>SOAP-ENV:Client</faultcode><faultstring>no</"
                  "faultstring>"
                  "</SOAP-ENV:Fault>",
                  "500 Error"),
            9910, "no"},
           {"HTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\n<a><", 9911, "What the service sent"},
           {"HTTP/1.1 302 Found\r\nLocation: http://evil/\r\n\r\n", 9912,
            "The service has moved. : http://evil/"},
           {"HTTP/1.1 401 Who\r\nContent-Length: 0\r\n\r\n", 9912,
            "The service gave an unexpected reply. : HTTP/1.1 401 Who"},
           {"HTTP/1.1 200 OK\r\nContent-Length: 40\r\n\r\n<a>", 9913,
            "The service can't be reached."}}) {
    HttpReplyServer server({c.reply});
    EXPECT_EQ(Call(server), c.error);
    Run("t:=SOAP info(1)\nc:=SOAP info(0)");
    EXPECT_TRUE(Text("t").starts_with(c.info)) << Text("t");
    EXPECT_EQ(Text("c"), std::to_string(c.error));
  }
  EXPECT_EQ(ErrorOf("v:=1\nAdd SOAP parameter(\"1a\";v)"), 9914);
  // The answer is 9914 and not the 9913 of a service that can't be reached, so the arguments
  // themselves are refused.
  EXPECT_EQ(ErrorOf("Call web service(\"http://127.0.0.1:1/\";\"\";\"a b\";\"\")"), 9914);
}

TEST_F(SoapCommandsTest, GiveTheBodyAsXml) {
  HttpReplyServer server({Reply("<m:r xmlns:m='u'><x>1</x></m:r>")});
  // A parameter without a name is taken as the whole body. Its XML declaration has to go, because
  // none may stand inside another document.
  EXPECT_EQ(
      Call(server, "own:=\"<?xml version='1.0'?><mine/>\"\nAdd SOAP parameter(\"\";own)", "3"), 0);
  Run("Get SOAP result(body)");
  EXPECT_NE(Text("body").find("<x>1</x></m:r>"), std::string::npos);
  EXPECT_NE(server.Requests().at(0).find("<SOAP-ENV:Body>\n<mine/></SOAP-ENV:Body>"),
            std::string::npos);
}

// Who asks all the same must not take an earlier answer for this one.
TEST_F(SoapCommandsTest, KeepNoAnswerOfAnEarlierCall) {
  // The server gives these in order, one for each call: a result, an empty acceptance and a fault.
  HttpReplyServer server({Reply("<r><x>1</x></r>"),
                          "HTTP/1.1 202 Accepted\r\nContent-Length: 0\r\n\r\n",
                          Reply("<SOAP-ENV:Fault><faultcode>SOAP-ENV:Server</faultcode>"
                                "<faultstring>no</faultstring></SOAP-ENV:Fault>",
                                "500 Error")});
  EXPECT_EQ(Call(server, "", "2"), 0);
  Run("Get SOAP result(v)");
  EXPECT_NE(Text("v"), "");
  // An empty acceptance is no error, so only the empty variable and `OK` tell that there is
  // nothing to read.
  EXPECT_EQ(Call(server, "", "2"), 0);
  Run("Get SOAP result(v)");
  EXPECT_EQ(Text("v"), "");
  EXPECT_EQ(Number("OK"), 0);
  EXPECT_EQ(Call(server), 9910);
  for (const char* reason : {"a fault", "no results"}) {  // which reading the fault clears
    // The old text must go each time: the first reading finds the fault and clears it, the second
    // finds nothing at all.
    Run("v:=\"old\"\nGet SOAP result(v)");
    EXPECT_EQ(Number("OK"), 0) << reason;
    EXPECT_EQ(Text("v"), "") << reason;
  }
  // A failed reading empties the variable but keeps its type: the number becomes 0, and the array
  // below stays a text array with no elements.
  EXPECT_EQ(ErrorOf("price:=12.5\nGet SOAP result(price;\"price\")"), 9914);
  EXPECT_EQ(Variable("price").type, kZvReal);
  EXPECT_EQ(Number("price"), 0);
  EXPECT_EQ(ErrorOf("Declare text array(names;2)\nGet SOAP result(names;\"names\")"), 9914);
  EXPECT_EQ(Variable("names").type, kZvTextArray);
  EXPECT_EQ(Variable("names").array.count, 0);
}

TEST_F(SoapCommandsTest, KeepNothingOfCallsAndDocuments) {
  const std::string reply = Reply("<r><x>1</x></r>");
  // Each round makes a parameter, a call, a result and an XML document, and the server has exactly
  // one reply for it.
  const auto handlesAfter = [&](size_t rounds) {
    HttpReplyServer server(std::vector<std::string>(rounds, reply));
    Run("xml:=\"<a><b>x</b></a>\"\nFor ($i;1;" + std::to_string(rounds) +
        ")\nv:=\"<x>\"\nAdd SOAP parameter(\"v\";v)\nCall web service(\"" + server.Address() +
        "\";\"\";\"Find\";\"urn:x\")\nGet SOAP result(v)\nroot:=Parse XML BLOB(xml)\n"
        "e:=First child element(root;n;t)\nClose XML document(root)\nEnd for");
    EXPECT_EQ(Text("v") + Text("t"), "1x");
    return TestLiveHandlesButResources();
  };
  // Handles that are kept once for good are in both counts. One left behind in each round would
  // make the second count larger by 95.
  EXPECT_EQ(handlesAfter(5), handlesAfter(100));
}

}  // namespace
}  // namespace zv
