// Methods that call web services, as they are generated, against servers whose replies are known.
#include "xml/wsdl/proxy_method.h"

#include <algorithm>
#include <regex>

#include "lang/tokens/line_check.h"
#include "lang/tokens/line_tokenizer.h"
#include "lang/tokens/token_stream.h"
#include "tests/lang/commands/commands_fixture.h"
#include "tests/net/tcp/tcp_fixture.h"
#include "tests/xml/http/http_reply_server.h"
#include "xml/soap/soap_types.h"

namespace zv {
namespace {

class ProxyMethodTest : public CommandsFixture {
 protected:
  // TCP is installed before the network components are loaded. TearDown unloads them, so each test
  // loads its own.
  void SetUp() override {
    TestClock(nullptr);
    HostStart();
    InstallTcpComponent();
    ASSERT_TRUE(LoadNetworkComponents());
  }
  void TearDown() override { UnloadNetworkComponents(); }

  static std::string Reply(const std::string& body) {
    // The length in the header is counted from the finished text, as the client reads just that
    // many bytes.
    const std::string text =
        SoapPrologue(SoapVersion::k11) + std::string(kSoapBody) + body + std::string(kSoapEnd);
    return "HTTP/1.1 200 OK\r\nContent-Length: " + std::to_string(text.size()) + "\r\n\r\n" + text;
  }

  // As the editor would store it.
  static std::string Generated(const ProxyMethod& method) {
    // Generated lines end with a carriage return, while the tests compare and run text with line
    // feeds.
    std::string text = GenerateProxy(method);
    std::ranges::replace(text, '\r', '\n');
    BlockCheck blocks;
    // Steps to the start of the next line. For a last line without an end find gives npos, so min
    // takes the last character and the loop stops behind it.
    for (size_t at = 0; at < text.size(); at = std::min(text.find('\n', at), text.size() - 1) + 1) {
      const OwnedHandle line = NewTokenStream();
      TokenizeLine({}, line.get(), text.substr(at, text.find('\n', at) - at), TextEscapes::kRead);
      // Every line must pass the syntax check, and the blocks must all be closed at the end. So
      // each test that asks for generated code checks this as well.
      const LineFault fault = CCurrentCommand::Locate(line.get());
      EXPECT_FALSE(fault) << fault.Text() << "\n" << text;
      EXPECT_FALSE(blocks.Take(line.get())) << text;
    }
    EXPECT_FALSE(blocks.End()) << text;
    return text;
  }
  // Leaves out the head of the method, which ends at the first empty line, so tests compare just
  // the code below it.
  static std::string CodeOf(const ProxyMethod& method) {
    const std::string text = Generated(method);
    return text.substr(text.find("\n\n") + 2);
  }
  static std::string BodyOf(const std::string& request) {
    // 15 is the length of the opening tag. Line breaks and blanks between tags are dropped
    // afterwards, so the layout of a request doesn't matter, but blanks within a text do.
    const size_t start = request.find("<SOAP-ENV:Body>") + 15;
    std::string body = request.substr(start, request.find("</SOAP-ENV:Body>") - start);
    std::erase_if(body, [](char c) { return c == '\r' || c == '\n'; });
    return std::regex_replace(body, std::regex(">\\s+<"), "><");
  }
};

TEST_F(ProxyMethodTest, CallsWithResults) {
  // The action of 80 characters doesn't fit into one literal: 79 go into the first, and the last
  // is added to it.
  ProxyMethod method{.name = "proxy_add",
                     .address = "http://a/",
                     .soapAction = std::string(80, 'x'),
                     .nameSpace = "urn:x",
                     .operation = "add",
                     .prefix = "proxy_"};
  // Parameters are numbered from $1, and a single result is $0. A list can't be passed itself, so
  // $2 is a pointer that the call follows.
  method.parameters = {{{.name = "a", .type = "int"}},
                       {{.name = "b", .type = "ArrayOfInt"}},
                       {{.name = "return", .type = "int"}, true}};
  const std::string xs(79, 'x');
  EXPECT_EQ(CodeOf(method),
            "Declare integer($1)\nDeclare pointer($2)\nDeclare integer($0)\n\n"
            "Add SOAP parameter(\"a\";$1)\nAdd SOAP parameter(\"b\";$2->)\n\n"
            "$soapAction:=\"" +
                xs +
                "\"+\"x\"\n"
                "Call web service(\"http://a/\";$soapAction;\"add\";\"urn:x\";0)\n\n"
                "If (OK=1)\nGet SOAP result($0;\"return\";*)  ` the last one\nEnd if\n");
  // A list is left in a variable, to which the result points.
  method.soapAction = "";
  // The variable's name is the prefix with "ret" and the result's number. It is declared with no
  // elements, so nothing of an earlier call is left in it.
  method.parameters = {{{.name = "r", .type = "ArrayOfDate"}, true}};
  EXPECT_EQ(CodeOf(method),
            "Declare pointer($0)\nDeclare date array(proxy_ret1;0)\n\n\n"
            "Call web service(\"http://a/\";\"\";\"add\";\"urn:x\";0)\n\n"
            "If (OK=1)\nGet SOAP result(proxy_ret1;\"r\";*)  ` the last one\nEnd if\n"
            "$0:=->proxy_ret1\n");
  // Without results there is nothing to fetch, and so no test of OK either.
  method.parameters.clear();
  EXPECT_EQ(CodeOf(method).find("OK"), std::string::npos);
}

// Whatever strangers write into their descriptions stays text.
TEST_F(ProxyMethodTest, RunsNothingOfAStranger) {
  // Each text tries to leave its place: a carriage return would begin a new line of code, a quote
  // would end the literal. Every assignment gives Evil another number, which shows the place that
  // let it through.
  ProxyMethod method{.name = "p\rEvil:=1\r",
                     .description = "http://me:secret@h/a\rEvil:=2\r",
                     .address = "\";Evil:=3;\"",
                     .soapAction = "\"\rEvil:=4\r`\\",
                     .nameSpace = "\"+Evil(5)+\"",
                     .operation = "o\"",
                     .prefix = "proxy_"};
  method.parameters = {{{.name = "a\")\rEvil:=6\r", .type = "x\rEvil"}}};
  const std::string text = Generated(method);
  // The name and password before the host are dropped from the description, while the rest of the
  // address stays readable.
  EXPECT_EQ(text.find("secret"), std::string::npos);
  EXPECT_NE(text.find("http://h/a"), std::string::npos);
  // The call itself may fail, so its error isn't looked at. What counts is that Evil is still 0.
  ErrorOf("Evil:=0\n" + text);
  EXPECT_EQ(Number("Evil"), 0);
  // Signs such as the hyphen, point and bracket become underscores, and the name is cut to 30
  // characters with its prefix.
  EXPECT_EQ(NameOfProxy("proxy_", "get-user.of(a very long name of it)"),
            "proxy_get_user_of_a very long ");
}

TEST_F(ProxyMethodTest, SendsAndReadsDocuments) {
  // The second "who" has no name, and nothing called "none" is in the reply.
  HttpReplyServer server(
      {Reply("<m:DoResponse "
             "xmlns:m='urn:x'><sum>5</sum><data>YWJj</data><who><name>Anna</name></who><who/>"
             "<who><name>Bert</name></who></m:DoResponse>")});
  ProxyMethod method{.name = "proxy_Do",
                     .address = server.Address(),
                     .nameSpace = "urn:x",
                     .operation = "Do",
                     .isDocument = true,
                     .element = "Do",
                     .prefix = "proxy_"};
  // One name space for each step of the path: in "/Do/in/a" the first two steps are in urn:x and
  // the last in urn:y.
  const std::vector<std::string> plain = {"urn:x", ""}, deep = {"urn:x", "urn:x", "urn:y"};
  // Those marked true are results, kept in proxy_ret1 to proxy_ret4 in this order. The others are
  // the arguments of the call.
  method.parameters = {
      {{"/Do/text", "string", plain}},
      {{"/Do/day", "date", plain}},
      {{"/Do/at", "time", plain}},
      {{"/Do/yes", "boolean", plain}},
      {{"/Do/in/a", "float", deep}},
      {{"/Do/in/b", "base64Binary", deep}},
      {{"/Do/n", "ArrayOfInt", plain, 1}},
      {{"/DoResponse/sum", "int"}, true},
      {{"/DoResponse/none", "string"}, true},
      {{"/DoResponse/data", "base64Binary"}, true},
      {{"/DoResponse/who/name", "ArrayOfString", {}, 1}, true},
  };
  AddMethod("proxy_Do", Generated(method));
  // proxy_ret2 is filled beforehand to show that a result missing from the reply is emptied. The
  // byte 0x91 is an e with two dots in the Mac's character set.
  EXPECT_EQ(ErrorOf("Declare longint array(list;2)\nlist{1}:=7\nlist{2}:=8\nDeclare BLOB(b)\n"
                    "Text to BLOB(\"abc\";b;3)\nproxy_ret2:=\"of an earlier call\"\n"
                    "proxy_Do(\"Zo\x91 & <x>\";!12/31/2004!;?18:30:00?;1=1;1.5;b;->list)\n"
                    "who:=proxy_ret4{1}+\",\"+proxy_ret4{2}+\",\"+proxy_ret4{3}\n"
                    "size:=BLOB size(proxy_ret3)"),
            0);
  // A name space is written only where it differs from that of the element around, so "in" has
  // none. The list becomes one element for each number.
  EXPECT_EQ(BodyOf(server.Requests().at(0)),
            "<Do xmlns=\"urn:x\"><text xmlns=\"\">Zo\u00EB &amp; &lt;x&gt;</text>"
            "<day xmlns=\"\">2004-12-31</day><at xmlns=\"\">18:30:00</at><yes xmlns=\"\">true</yes>"
            "<in><a xmlns=\"urn:y\">1.5</a><b xmlns=\"urn:y\">YWJj</b></in>"
            "<n xmlns=\"\">7</n><n xmlns=\"\">8</n></Do>");
  EXPECT_EQ(Number("proxy_ret1"), 5);
  EXPECT_EQ(Text("proxy_ret2"), "");
  EXPECT_EQ(Number("size"), 3);
  // The empty "who" keeps its place in the array, so the names still match the elements they came
  // from.
  EXPECT_EQ(Text("who"), "Anna,,Bert");

  AddMethod("Go on", "failed:=ERROR");
  // The only reply is used up, so this call fails. The 5 of the call before must not pass for its
  // result.
  Run("Set error method(\"Go on\")\n"
      "proxy_Do(\"x\";!12/31/2004!;?18:30:00?;1=1;1.5;b;->list)");  // the server has ended
  EXPECT_EQ(Number("OK"), 0);
  EXPECT_EQ(Number("proxy_ret1"), 0);
}

}  // namespace
}  // namespace zv
