// A plug-in that serves the web server's visitors over a socket of its own, and looks at what they
// send and get in sessions.

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <cstring>
#include <fstream>

#include "tests/app/web_server_fixture.h"
#include "tests/app/web_visitor.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

WebReply GetOver(const std::string& path, const std::string& url) {
  const int visitor = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
  sockaddr_un address{.sun_family = AF_UNIX};
  std::strncpy(address.sun_path, path.c_str(), sizeof address.sun_path - 1);
  EXPECT_EQ(connect(visitor, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
  const WebReply reply =
      ReadReply(ExchangeOver(visitor, "GET " + url + " HTTP/1.1\r\nHost: localhost\r\n\r\n"));
  close(visitor);
  return reply;
}

TEST_F(WebServerTest, LeavesVisitorsToAPlugIn) {
  std::ofstream(TestHomeFolder() + "/tell.txt") << "Send HTML text(\"It is secret. \"+$1)\n";
  const ServerProcess server(Sample("method \"Tell\" from tell.txt\n"));
  const std::string socket = TestHomeFolder() + "/web.socket";
  const std::filesystem::path plugins = TestHomeFolder() + "/.config/Zv/Contacts_127_0_0_1_" +
                                        std::to_string(server.Port()) + "/MacZvX";
  std::filesystem::create_directories(plugins);
  std::filesystem::copy(TestModuleFolder() + "/SampleWeb.bundle", plugins / "SampleWeb.bundle",
                        std::filesystem::copy_options::recursive);
  setenv("ZV_WEB_SOCKET", socket.c_str(), true);
  Serve(server, [&](pid_t) {
    EXPECT_EQ(GetOver(socket, "/style.css").body, ReadTestFile(WebFolder() + "/style.css"));
    EXPECT_EQ(GetOver(socket, "/none").status, 404);
    EXPECT_EQ(Get(fPort, "/style.css").status, 0) << "nobody listens there";

    const WebReply begun = GetOver(socket, "/ZvMETHOD/Tell/first");
    EXPECT_EQ(GetOver(socket, begun.Field("Location")).body, "It is ******. /other");
  });
}

}  // namespace
}  // namespace zv
