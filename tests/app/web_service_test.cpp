// Methods of the sample as web services, called by programs of others and by the program itself.

#include <cstdio>
#include <fstream>

#include "tests/app/web_server_fixture.h"
#include "tests/app/web_visitor.h"

namespace zv {
namespace {

std::string OutputOf(const std::string& command) {
  std::string output;
  FILE* pipe = popen((command + " 2>&1").c_str(), "r");
  char buffer[4096];
  while (const size_t got = fread(buffer, 1, sizeof buffer, pipe)) output.append(buffer, got);
  pclose(pipe);
  return output;
}

class WebServiceTest : public WebServerTest {
 protected:
  std::string Client(const std::string& program, const std::string& script) const {
    return OutputOf(program + " " + TestSourceFolder() + "/tests/app/" + script + " " +
                    std::to_string(fPort));
  }
  static void Method(const std::string& name, const std::string& text) {
    std::ofstream(TestHomeFolder() + "/" + name) << text;
  }
};

TEST_F(WebServiceTest, OtherProgramsCallMethods) {
  Method("fails.txt", "Declare longint($1)\n$0:=1\n$x:=\"a\"+1\n");
  Method("refuses.txt", "Declare longint($0)\nSet SOAP fault(1;\"not <you>\")\n$0:=1\n");
  const ServerProcess server(
      Sample("method \"Fails\" service from fails.txt\nmethod \"Refuses\" service wsdl from "
             "refuses.txt\n"));
  Serve(server, [&](pid_t) {
    const std::string answers = "5550007 Anna 007,Bert 007\n";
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
  EXPECT_EQ(OutputOf("xmllint --xpath 'concat(//name,count(//person),//person[2])' " + file),
            "Firm 0022Bert 002\n");
  server.Stop();
  EXPECT_EQ(server.Dump().find("5551111"), std::string::npos);
}

}  // namespace
}  // namespace zv
