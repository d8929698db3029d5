// Designers find the services of a server, and get methods that call them.
#include "tests/app/web_server_fixture.h"

namespace zv {
namespace {

using WebWizardTest = WebServerTest;

// The sample calls itself.
TEST_F(WebWizardTest, MakesAMethodThatWorks) {
  const std::string text = Sample("method \"Ask\" from ask.txt\n");
  std::ofstream(TestHomeFolder() + "/ask.txt")
      << R"--(Execute line("vAnswer:=proxy_PhoneOf("+Character(34)+"Firm 007"+Character(34)+")")
Create record([People])
[People]Name:="It is "+vAnswer
Save record([People])
)--";
  setenv("ZV_VOLUMES", ("ContactsWeb=" + WebFolder()).c_str(), true);
  const std::string address = "http://localhost:" + std::to_string(fPort) + "/ZvWSDL";
  ServerProcess server(text);
  ExpectCleanRun(server, R"(wait "Companies"
menu 1703 6
menu 1702 1
wait "Explorer"
menu 1600 8
wait "Web Services"
type ")" + address + R"("
key return
click obj "hlSoapWebServiceDetails" "PhoneOf"
png service.png
click obj "bCreateUse"
wait "Method: proxy_PhoneOf"
menu "Mode" "User"
wait "Companies"
menu 1703 3
wait "Execute Method"
click obj "listeProc" "Ask"
click obj "bex"
wait "Companies"
key cmd+q
)");
  server.Stop();
  EXPECT_NE(server.Dump().find("It is 5550007"), std::string::npos);
}

}  // namespace
}  // namespace zv
