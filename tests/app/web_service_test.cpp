// Methods of the sample as web services, called by programs of others and by the program itself.

#include <fstream>
#include <optional>

#include "tests/app/web_server_fixture.h"
#include "tests/app/web_visitor.h"
#include "tests/support/child_process.h"
#include "tests/support/command_output.h"
#include "tests/support/free_port.h"

namespace zv {
namespace {

// Takes a visitor, and then says nothing.
class SilentServer {
 public:
  // Binding to port 0 lets the system pick a free port, so tests that run side by side don't
  // collide. getsockname() has to come after bind(), as the number is known only then, and ntohs()
  // turns it from network order into the number that goes into an address.
  SilentServer() : fListener(socket(AF_INET, SOCK_STREAM, 0)) {
    sockaddr_in address{.sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    EXPECT_EQ(bind(fListener, reinterpret_cast<sockaddr*>(&address), size), 0);
    EXPECT_EQ(listen(fListener, 1), 0);
    getsockname(fListener, reinterpret_cast<sockaddr*>(&address), &size);
    fPort = ntohs(address.sin_port);
  }
  ~SilentServer() { close(fListener); }
  SilentServer(const SilentServer&) = delete;
  uint16_t Port() const { return fPort; }
  // Waits until somebody has connected. The new descriptor is neither kept nor closed here, so the
  // connection stays open and the caller gets neither an answer nor an end.
  void Accept() const { EXPECT_GE(accept(fListener, nullptr, nullptr), 0); }

 private:
  int fListener;
  uint16_t fPort = 0;
};

class WebServiceTest : public WebServerTest {
 protected:
  // Standard error goes into the same text as the output, and || true makes the command end well
  // even if the script fails. A script's complaint thus shows up in the comparison with the
  // expected lines.
  std::string Client(const std::string& program, const std::string& script) const {
    return OutputOf(program + " '" + TestSourceFolder() + "/tests/app/" + script + "' " +
                    std::to_string(fPort) + " 2>&1 || true");
  }
  // The stream is a temporary, so the file is written and closed when the statement ends. Each
  // test calls this before it starts the server whose database text names the file.
  static void Method(const std::string& name, const std::string& text) {
    std::ofstream(TestHomeFolder() + "/" + name) << text;
  }
};

TEST_F(WebServiceTest, OtherProgramsCallMethods) {
  // Here the result is set before the line that fails, and in the next method after the fault is
  // set. Both have a value that could be returned, and the callers must get the fault all the
  // same. The <you> shows whether markup in a message survives its way through XML.
  Method("fails.txt", "Declare longint($1)\n$0:=1\n$x:=\"a\"+1\n");
  Method("refuses.txt", "Declare longint($0)\nSet SOAP fault(1;\"not <you>\")\n$0:=1\nStop method\n");
  const ServerProcess server(
      Sample("method \"Fails\" service from fails.txt\nmethod \"Refuses\" service wsdl from "
             "refuses.txt\n"));
  const ClientRun run = Play(server, [&](pid_t) {
    const std::string answers = "5550007 Anna 007,Bert 007\n";
    // The two rounds of faults differ in their names: SOAP 1.1 says Server and Client where 1.2
    // says Receiver and Sender.
    EXPECT_EQ(Client("php", "service_client.php"),
              answers + answers +
                  "Fails: SOAP-ENV:Server Values of these types can't be combined.\n"
                  "Refuses: SOAP-ENV:Client not <you>\n"
                  "Report: SOAP-ENV:Client No such function is published on this server.\n" +
                  answers +
                  "Fails: SOAP-ENV:Receiver Values of these types can't be combined.\n"
                  "Refuses: SOAP-ENV:Sender not <you>\n"
                  "Report: SOAP-ENV:Sender No such function is published on this server.\n");
    EXPECT_EQ(Client("/usr/bin/python3", "service_client.py"),
              answers + "SOAP-ENV:Client not <you>\n");
  });
  EXPECT_TRUE(run.errors.starts_with("/ZvSOAP/: Fails: $x:=\"a\"+1: Values of these types"))
      << run.errors;
}

// The designer has said who may call it.
TEST_F(WebServiceTest, StrangersCallNoMethodOfAGroup) {
  Method("payroll.txt", "Declare longint($0)\n$0:=4711\n");
  std::string text = Sample(
      "method \"Payroll\" service from payroll.txt\ngroup \"Office\"\n"
      "resource 'dusr' -1 hex 00000002\n");
  constexpr std::string_view kDesigner = "user 1 \"Designer\"";
  text.insert(text.find(kDesigner) + kDesigner.size(), " password \"secret\"");
  const ServerProcess server(text);
  const auto call = [&] {
    return Post(fPort, "/ZvSOAP/RPC",
                "<s:Envelope xmlns:s='http://schemas.xmlsoap.org/soap/envelope/'><s:Body>"
                "<m:Payroll xmlns:m='urn:x'/></s:Body></s:Envelope>")
        .body;
  };
  // Without this first run, a service that answers nobody would pass the check below as well.
  Serve(server, [&](pid_t) { EXPECT_NE(call().find("4711"), std::string::npos) << call(); });
  // The same server goes on, and the script gives the right to the method to Office. The same
  // call, which names no user, must then no longer bring the number.
  ExpectCleanRun(Play(
      server, [&](pid_t) { EXPECT_EQ(call().find("4711"), std::string::npos) << call(); },
      R"(wait "Companies"
menu 1702 1
wait "Explorer"
click obj "explo_pages" "Methods"
click obj "explo_lh_list" "Payroll"
click obj "explo_properties"
click obj "tPrivileges102"
popup "Office"
click obj "bOK"
menu 1501 2
)"));
}

// What the database can't hold isn't stored in another form behind the caller's back.
TEST_F(WebServiceTest, RefusesTextsThatItCantTakeWhole) {
  // Keep returns its argument as it is, so the reply shows what has really arrived.
  Method("keep.txt",
         "Declare text($0;$1)\nDeclare SOAP argument($1;2;1;\"note\")\nDeclare SOAP "
         "argument($0;2;2;\"kept\")\n$0:=$1\n");
  Method("add-up.txt",
         "Declare longint($0)\nDeclare SOAP argument(vAll;16;1;\"all\")\n"
         "Declare SOAP argument($0;9;2;\"sum\")\n$0:=vAll{1}+vAll{2}\n");
  Serve(ServerProcess(Sample("method \"Keep\" service from keep.txt\n"
                             "method \"AddUp\" service wsdl from add-up.txt\n")),
        [&](pid_t) {
          const auto call = [&](const std::string& note) {
            return Post(fPort, "/ZvSOAP/RPC",
                        "<s:Envelope xmlns:s='http://schemas.xmlsoap.org/soap/envelope/'><s:Body>"
                        "<m:Keep xmlns:m='urn:x'><note>" +
                            note + "</note></m:Keep></s:Body></s:Envelope>")
                .body;
          };
          EXPECT_NE(call("Zo\u00EB").find("Zo\u00EB"), std::string::npos) << call("Zo\u00EB");
          EXPECT_NE(call("\u0141\u00F3d\u017A").find("characters that this database"),
                    std::string::npos);
          // 33000 characters are 233 more than the 32767 that the message names. The text has to
          // be refused, not cut off.
          EXPECT_NE(call(std::string(33000, 'x')).find("is longer than 32767"), std::string::npos);
          // Both items land in vAll, and 40 + 2 gives the 42 between two tags.
          EXPECT_NE(
              Post(fPort, "/ZvSOAP/DOC",
                   "<s:Envelope xmlns:s='http://schemas.xmlsoap.org/soap/envelope/'><s:Body>"
                   "<AddUp xmlns='urn:x'><all><item>40</item><item>2</item></all></AddUp></s:Body>"
                   "</s:Envelope>")
                  .body.find(">42<"),
              std::string::npos)
              << "a list in a plain document";
        });
}

// Every type there and back, by a server of somebody else.
TEST_F(WebServiceTest, MethodsCallServicesOfOthers) {
  const uint16_t port = FreePort();
  if (ForkChild() == 0) {
    freopen("/dev/null", "w", stderr);
    execlp("php", "php", "-S", ("127.0.0.1:" + std::to_string(port)).c_str(),
           (TestSourceFolder() + "/tests/app/service.php").c_str(), nullptr);
    // Reached only if php can't be started. _exit() ends the copy of the test program without
    // running its exit handlers or flushing its buffers a second time.
    _exit(127);
  }
  std::string code = "$wrong:=\"\"\n";
  int number = 0;
  // Adds one round trip to the text of the method. Both variables are cleared first, so that an
  // answer from the round before can't pass for this one. Version 0 leads to the path /11 and
  // version 1 to /12. If the condition is true, the number of the round is added to $wrong.
  const auto call = [&](int version, const std::string& value, const std::string& isWrong) {
    code += "Clear variable(vOut)\nClear variable(vBack)\n" + value + "\nSet SOAP option(3;" +
            std::to_string(version) +
            ")\nAdd SOAP parameter(\"value\";vOut)\n"
            "Call web service(\"http://127.0.0.1:" +
            std::to_string(port) + "/1" + std::to_string(version + 1) +
            "\";\"urn:x#same\";\"same\";\"urn:x\")\nGet SOAP result(vBack)\nIf (" + isWrong +
            ")\n$wrong:=$wrong+\" " + std::to_string(++number) + "\"\nEnd if\n";
  };
  for (const int version : {0, 1}) {
    // That server answers dates and times as texts, which the variable converts.
    for (const char* value :
         {"vOut:=\"Zo\u00EB & <x>\"", "vOut:=-1.25", "vOut:=\"\"",
          "Declare longint(vOut)\nvOut:=70000", "vOut:=!03/15/2004!\nvBack:=!01/02/2003!",
          "vOut:=?10:11:12?\nvBack:=?00:00:00?"})
      call(version, value, "vBack#vOut");
    // Each version has seven rounds: six single values and this array, whose elements are compared
    // one by one. A reply of "Wrong: 8" would mean the first text with version 1.
    call(version,
         "Declare text array(vOut;0)\nAppend to array(vOut;\"a<\")\nAppend to array(vOut;\"b\")",
         "(Array size(vBack)#2) | (vBack{1}#\"a<\") | (vBack{2}#\"b\")");
  }
  Method("asks.txt", code + "Send HTML text(\"Wrong:\"+$wrong)\n");
  const ServerProcess server(Sample("method \"Asks\" from asks.txt\n"));
  Serve(server, [&](pid_t) { EXPECT_EQ(Get(fPort, "/ZvACTION/Asks").body, "Wrong:"); });
}

TEST_F(WebServiceTest, NobodyWaitsForASilentServiceWhenTheUserQuits) {
  const SilentServer silent;
  Method("asks.txt", "Set SOAP option(1;3600)\nCall web service(\"http://127.0.0.1:" +
                         std::to_string(silent.Port()) + "/\";\"\";\"same\";\"urn:x\")\n");
  const ServerProcess server(Sample("method \"Asks\" from asks.txt\n"));
  // Declared out here to outlive Serve(), so that the visitor's connection isn't closed before the
  // run is over.
  std::optional<SilentVisitor> visitor;
  Serve(server, [&](pid_t) {
    visitor.emplace(fPort, "GET /ZvACTION/Asks HTTP/1.0\r\n\r\n");
    // Returns once the method's call has connected, so the visit ends while that call is waiting
    // for its answer.
    silent.Accept();
  });
}

// The user asks an office that is his own: the program calls itself while the record is entered.
TEST_F(WebServiceTest, TheProgramCallsItselfAndSavesXml) {
  ServerProcess server(Sample());
  setenv("ZV_VOLUMES", ("ContactsWeb=" + WebFolder()).c_str(), true);
  const std::string file = TestHomeFolder() + "/firm.xml";
  const std::string office = "localhost:" + std::to_string(fPort);
  ExpectCleanRun(RunClient(server,
                           "wait \"Companies\"\nmenu 1703 6\nclick obj \"Name\" 2 x2\n"
                           "file \"" +
                               file +
                               "\"\nclick obj \"bExport\"\npng 00.png\n"
                               "click obj \"Phone\"\nkey cmd+a\ntype \"5551111\"\n"
                               "click obj \"bAsk\"\nkey cmd+a\ntype \"" +
                               office +
                               "\"\npng 01.png\n"
                               "key return\npng 02.png\nclick obj \"bOK\"\nkey cmd+q\n"));
  // concat() joins its parts without gaps: "Firm 002", the count 2 and "Bert 002" make "Firm
  // 0022Bert 002".
  EXPECT_EQ(OutputOf("xmllint --xpath 'concat(//name,count(//person),//person[2])' " + file),
            "Firm 0022Bert 002\n");
  server.Stop();
  EXPECT_EQ(server.Dump().find("5551111"), std::string::npos);
}

}  // namespace
}  // namespace zv
