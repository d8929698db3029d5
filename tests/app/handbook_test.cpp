// The examples of the handbook do what it says.

#include <fstream>
#include <string_view>

#include "gtest/gtest.h"
#include "tests/app/web_server_fixture.h"
#include "tests/app/web_visitor.h"
#include "tests/support/server_process.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"
#include "xml/soap/base64.h"

namespace zv {
namespace {

// Each begins with its kind and the file that it stands in: "```zvt firm.zvt".
void WriteExamples(const std::string& page) {
  constexpr std::string_view kFence = "\n```";
  const std::string text = ReadTestFile(TestSourceFolder() + "/docs/" + page);
  for (size_t at = text.find(kFence); at != text.npos; at = text.find(kFence, at + 1)) {
    const size_t name = text.find(' ', at) + 1, start = text.find('\n', name) + 1;
    at = text.find(kFence, start);
    std::ofstream(TestHomeFolder() + "/" + text.substr(name, start - 1 - name))
        << text.substr(start, at + 1 - start);
  }
}

TEST(Handbook, ItsDatabaseCanBeBuiltAndServed) {
  WriteExamples("databases.md");
  ServerProcess server(ReadTestFile(TestHomeFolder() + "/firm.zvt"));
  server.Stop();
  EXPECT_NE(server.Dump().find("(1, \"Miller, Ann\", \"private\""), std::string::npos);

  // A form that the text doesn't name stays where it is, and so does what was entered.
  const std::string text = ReadTestFile(TestHomeFolder() + "/firm.zvt");
  std::ofstream(TestHomeFolder() + "/entry2.form")
      << "form \"Entry\"\nfield Amount at 1,1 60x20\nmethod <<\nRaise\n>>\n";
  server.Update(text + "form 2 \"Entry\" input from entry2.form\n");
  const std::string dump = server.Dump();
  EXPECT_NE(dump.find("form 2 \"Entry\" input"), dump.npos) << dump;
  server.Update(text);
  EXPECT_EQ(server.Dump(), dump);
  EXPECT_NE(server.DumpForm("Entry").find("\nRaise\n"), std::string::npos);
}

using HandbookOfTheWeb = WebServerTest;

TEST_F(HandbookOfTheWeb, ItsLoginHoldsAndFilesArrive) {
  std::string text = Sample(
      "method 4 from authentication.txt\nmethod \"SameText\" from same-text.txt\n"
      "method \"Photo\" from photo.txt\nresource 'wpas' -102 hex 00000001\n");
  WriteExamples("web.md");
  const std::string login = TestHomeFolder() + "/authentication.txt";
  std::string method = ReadTestFile(login);
  for (const auto& [own, sample] : {std::pair{"[Pupils]Mail", "[Companies]Name"},
                                    {"[Pupils]Code", "[Companies]Phone"},
                                    {"[Pupils]", "[Companies]"}})
    for (size_t at; (at = method.find(own)) != method.npos;)
      method.replace(at, std::string_view(own).size(), sample);
  std::ofstream(login) << method;
  std::ofstream(TestHomeFolder() + "/photo.txt", std::ios::app)
      << "Send HTML text(BLOB to text(bPhoto;3))\n";
  std::ofstream(TestHomeFolder() + "/methods/compiler-web.txt", std::ios::app)
      << "Declare BLOB(bPhoto)\n";

  const std::string form =
      "--XX\r\nContent-Disposition: form-data; name=\"bPhoto\"; filename=\"a.txt\"\r\n"
      "Content-Type: text/plain\r\n\r\nall of it\r\n--XX--\r\n";
  const auto ask = [&](const std::string& password) {
    return ReadReply(Exchange(
        fPort, "POST /ZvACTION/Photo HTTP/1.1\r\nAuthorization: Basic " +
                   EncodeBase64("Firm 007:" + password) +
                   "\r\nContent-Type: multipart/form-data; boundary=XX\r\nContent-Length: " +
                   std::to_string(form.size()) + "\r\n\r\n" + form));
  };
  Serve(ServerProcess(text), [&](pid_t) {
    EXPECT_EQ(ask("5550007").body, "all of it");
    for (const char* wrong : {"5550008", "@", "555@", "", "555000"})
      EXPECT_EQ(ask(wrong).status, 401) << wrong;
  });
}

}  // namespace
}  // namespace zv
