// Forms of the database, entered by visitors.

#include <chrono>
#include <fstream>
#include <future>
#include <thread>

#include "tests/app/web_server_fixture.h"
#include "tests/app/web_visitor.h"

namespace zv {
namespace {

class WebSessionTest : public WebServerTest {
 protected:
  static std::string SampleMethods() {
    std::ofstream(TestHomeFolder() + "/edit.txt")
        << "Query([Companies];[Companies]ID;=;Text to number($1))\nModify record([Companies])\n"
           "Send HTML text(\"OK \"+Number to text(OK))\n";
    std::ofstream(TestHomeFolder() + "/edit_two.txt")
        << "Query([Companies];[Companies]ID;=;7)\nModify record([Companies])\n"
           "Query([Companies];[Companies]ID;=;8)\nModify record([Companies])\n"
           "Send HTML text(\"OK \"+Number to text(OK))\n";
    std::ofstream(TestHomeFolder() + "/edit_always.txt")
        << "Set web time out(2)\nQuery([Companies];[Companies]ID;=;7)\n"
           "While (True)\nModify record([Companies])\nEnd while\n";
    return "method \"Edit\" from edit.txt\nmethod \"EditTwo\" from edit_two.txt\n"
           "method \"EditAlways\" from edit_always.txt\n";
  }
  // Where the form of a page is sent to.
  static std::string ActionOf(const WebReply& page) {
    const std::string mark = " Action=\"";
    const size_t start = page.body.find(mark) + mark.size();
    std::string action = page.body.substr(start, page.body.find('"', start) - start);
    for (size_t place; (place = action.find("&#37;")) != action.npos;)
      action.replace(place, 5, "%");
    return action;
  }
  WebReply Open(const std::string& method) const {
    const WebReply begun = Get(fPort, method);
    EXPECT_EQ(begun.status, 302) << begun.body;
    return Get(fPort, begun.Field("Location"));
  }
};

TEST_F(WebSessionTest, EntersARecord) {
  ServerProcess server(Sample(SampleMethods()));
  Serve(server, [&](pid_t) {
    const WebReply page = Open("/ZvMETHOD/Edit/7");
    ASSERT_NE(page.body.find("Value=\"Firm 007\""), page.body.npos) << page.status << page.body;

    // The name must not be empty: the page comes back and says so.
    const WebReply refused =
        Post(fPort, ActionOf(page), "ZvField-1-2=&ZvField-1-6=on&ZvVar.bOK=OK");
    EXPECT_NE(refused.body.find("must not be empty"), refused.body.npos) << refused.body;

    const WebReply done = Post(fPort, ActionOf(refused),
                               "ZvField-1-2=%3Cb%3E+%26+Co&ZvField-1-4=5551234&ZvVar.vKind=2&"
                               "ZvVar.bOK=OK");
    EXPECT_EQ(done.body, "OK 1");
    // Pages that were left can't be sent again.
    Post(fPort, ActionOf(page), "ZvField-1-2=Old&ZvVar.bOK=OK");
  });
  server.Stop();
  EXPECT_NE(
      server.Dump().find("(7, \"<b> & Co\", 1992-08-08, \"5551234\", 11400, no, \"supplier\""),
      std::string::npos);
}

TEST_F(WebSessionTest, TakesAButtonThatIsPressedTwiceOnce) {
  ServerProcess server(Sample(SampleMethods()));
  Serve(server, [&](pid_t) {
    const std::string action = ActionOf(Open("/ZvMETHOD/EditTwo"));
    const auto press = [&] { return Post(fPort, action, "ZvField-1-2=Pressed&ZvVar.bOK=OK"); };
    auto first = std::async(std::launch::async, press);
    press();
    first.get();
  });
  server.Stop();
  const std::string dump = server.Dump();
  EXPECT_NE(dump.find("(7, \"Pressed\""), dump.npos);
  EXPECT_EQ(dump.find("(8, \"Pressed\""), dump.npos);
}

TEST_F(WebSessionTest, FreesTheRecordOfWhoHasGone) {
  ServerProcess server(Sample(SampleMethods()));
  Serve(server, [&](pid_t) {
    Open("/ZvMETHOD/EditAlways");
    std::this_thread::sleep_for(std::chrono::seconds(3));
    const WebReply page = Open("/ZvMETHOD/Edit/7");
    EXPECT_EQ(Post(fPort, ActionOf(page), "ZvField-1-2=Free&ZvVar.bOK=OK").body, "OK 1");
  });
  server.Stop();
  EXPECT_NE(server.Dump().find("(7, \"Free\""), std::string::npos);
}

TEST_F(WebSessionTest, DropsWhatIsCancelled) {
  ServerProcess server(Sample(SampleMethods()));
  Serve(server, [&](pid_t) {
    const WebReply page = Open("/ZvMETHOD/Edit/7");
    EXPECT_EQ(Post(fPort, ActionOf(page), "ZvField-1-2=Changed&ZvVar.bCancel=Cancel").body, "OK 0");
    std::string stranger = ActionOf(page);
    stranger[stranger.rfind('.') - 1] ^= 1;
    EXPECT_EQ(Post(fPort, stranger, "ZvVar.bOK=OK").body.find("Firm 007"), std::string::npos);
    Open("/ZvMETHOD/Edit/8");  // and leaves it there when the program ends
  });
  server.Stop();
  EXPECT_EQ(server.Dump().find("Changed"), std::string::npos);
}

}  // namespace
}  // namespace zv
