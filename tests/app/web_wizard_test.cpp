// Designers find the services of a server, and get methods that call them.
#include "tests/app/web_server_fixture.h"
#include "tests/support/child_process.h"
#include "tests/support/free_port.h"

namespace zv {
namespace {

using WebWizardTest = WebServerTest;

// The sample calls itself.
TEST_F(WebWizardTest, MakesAMethodThatWorks) {
  const std::string text = Sample("method \"Ask\" from ask.txt\n");
  // proxy_PhoneOf doesn't exist until the wizard has made it, so the call is kept as text that is
  // executed when Ask runs. Character(34) is the quotation mark; the line becomes
  // vAnswer:=proxy_PhoneOf("Firm 007").
  std::ofstream(TestHomeFolder() + "/ask.txt")
      << R"--(Execute line("vAnswer:=proxy_PhoneOf("+Character(34)+"Firm 007"+Character(34)+")")
Create record([People])
[People]Name:="It is "+vAnswer
Save record([People])
)--";
  setenv("ZV_VOLUMES", ("ContactsWeb=" + WebFolder()).c_str(), true);
  const std::string address = "http://localhost:" + std::to_string(fPort) + "/ZvWSDL";
  ServerProcess server(text);
  // The address is typed into the wizard, PhoneOf is picked from what it finds, and the window of
  // the new method shows that it was made. Ask can call it only after that, from the Execute
  // Method dialog.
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

// Every type there and back, in messages of all kinds.
TEST_F(WebWizardTest, MakesMethodsThatCallServersOfOthers) {
  const uint16_t port = FreePort();
  if (ForkChild() == 0) {
    // PHP's built-in server logs requests to stderr, which would mix with the output of the test.
    freopen("/dev/null", "w", stderr);
    execlp("php", "php", "-S", ("127.0.0.1:" + std::to_string(port)).c_str(),
           (TestSourceFolder() + "/tests/app/described_service.php").c_str(), nullptr);
    // Reached only if php couldn't be started. The child must leave with _exit, or it would run
    // the exit handlers it inherited from the test program.
    _exit(127);
  }
  // Keeps its argument as the name of a new record, so the results can be found in the dump
  // afterwards.
  std::ofstream(TestHomeFolder() + "/note.txt")
      << "Create record([People])\n[People]ID:=Sequence number([People])\n[People]Name:=$1\nSave "
         "record([People])\n";
  // The loop calls proxy_same first and proxy_plain second, with the same seven values of
  // different types. They must come back in proxy_ret1 to proxy_ret7, followed by an empty text
  // and an array of three. The text has characters that XML must escape, and an e with diaeresis
  // as UTF-8 bytes, which a raw string can't write as escapes; hence the literal in pieces.
  std::ofstream(TestHomeFolder() + "/ask.txt") << R"--(Execute line("vSum:=proxy_add(4;5)")
Execute line("proxy_div(17;5)")
Note("Sums: "+Number to text(vSum)+" "+Number to text(proxy_ret1)+" "+Number to text(proxy_ret2))
Declare longint array(vList;0)
Append to array(vList;70000)
Append to array(vList;2)
Execute line("vSorted:=proxy_sort(->vList)")
Note("Sorted: "+Number to text(vSorted->{1})+" "+Number to text(vSorted->{2}))
vText:="Zo)--"
                                                  "\xC3\xAB"
                                                  R"--( & <x>"
For ($i;1;2)
Text to BLOB("bytes";vBytes;3)
vCall:="proxy_same"
If ($i=2)
vCall:="proxy_plain"
End if
Execute line(vCall+"(vText;1.25;70000;!03/15/2004!;?10:11:12?;True;vBytes)")
$isSame:=(proxy_ret1=vText) & (proxy_ret2=1.25) & (proxy_ret3=70000) & (proxy_ret4=!03/15/2004!)
$isSame:=$isSame & (proxy_ret5=?10:11:12?) & proxy_ret6 & (BLOB to text(proxy_ret7;3)="bytes")
If ($isSame & (proxy_ret8="") & (Array size(proxy_ret9)=3))
Note(vCall+" is right")
End if
End for
)--";
  const std::string address = "http://127.0.0.1:" + std::to_string(port);
  // Selects the address of the last search first, so that typing replaces it.
  const auto discover = [&](const std::string& kind) {
    return "menu 1600 8\nwait \"Web Services\"\nclick obj \"vSoapURL\"\nkey cmd+a\ntype \"" +
           address + kind + "?wsdl\"\nkey return\n";
  };
  // Gives the method a name of its own: two of the services both offer "same", and their methods
  // have to exist side by side. The new method's window is closed again before the next step.
  const auto create = [](const std::string& operation, const std::string& method) {
    return "menu 1600 8\nwait \"Web Services\"\nclick obj \"hlSoapWebServiceDetails\" \"" +
           operation + "\"\nclick obj \"vSoapMethodName\"\nkey cmd+a\ntype \"" + method +
           "\"\nclick obj \"bCreateUse\"\nwait \"Method: " + method + "\"\nkey cmd+w\n";
  };
  ServerProcess server(Sample("method \"Ask\" from ask.txt\nmethod \"Note\" from note.txt\n"));
  ExpectCleanRun(server, "wait \"Companies\"\nmenu 1702 1\nwait \"Explorer\"\n" + discover("/rpc") +
                             create("add", "proxy_add") + create("div", "proxy_div") +
                             create("sort", "proxy_sort") + discover("/qualified") +
                             create("same", "proxy_same") + discover("/unqualified") +
                             create("same", "proxy_plain") +
                             R"(menu "Mode" "User"
wait "Companies"
menu 1703 3
wait "Execute Method"
click obj "listeProc" "Ask"
click obj "bex"
wait "Companies"
png asked.png
key cmd+q
)");
  server.Stop();
  const std::string records = server.Dump();
  // 4+5 is 9, and 17 divided by 5 gives 3 with 2 left over, in two results. The list went in as
  // 70000, 2 and comes back sorted.
  for (const char* note :
       {"Sums: 9 3 2", "Sorted: 2 70000", "proxy_same is right", "proxy_plain is right"})
    EXPECT_NE(records.find(note), std::string::npos) << note;
}

}  // namespace
}  // namespace zv
