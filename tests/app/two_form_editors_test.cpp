// Two designers have the same form open: the first one can change it. Forms of a group are for its
// members.

#include <gtest/gtest.h>

#include <chrono>
#include <future>
#include <string>
#include <thread>
#include <utility>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"

namespace zv {
namespace {

const std::string kOpenSheet = R"steps(
    wait "Companies: 120 of 120"
    menu 1702 1
    wait "Explorer"
    click obj "explo_pages" "Forms"
    click obj "explo_lh_list" "Companies"
    key right
    click obj "explo_lh_list" "Data Sheet" x2
    wait "Form: Data Sheet"
    idle 10
  )steps";

class TwoFormEditorsTest : public testing::Test {
 protected:
  // Both open the form. Then the first one goes on and quits, and after him the second one.
  void Play(const std::string& first, const std::string& second) {
    std::promise<void> isOpen, goesOn;
    const auto wait = [](std::promise<void>& event) {
      event.get_future().wait_for(std::chrono::minutes(3));
    };
    std::thread other([&] {
      ExpectCleanRun(
          RunClientWithPause(server, kOpenSheet + "pause\n" + first + "\nkey cmd+q\n", [&](pid_t) {
            isOpen.set_value();
            wait(goesOn);
          }));
    });
    wait(isOpen);
    bool isOver = false;
    const auto letFirstGoOn = [&] {
      if (std::exchange(isOver, true)) return;
      goesOn.set_value();
      other.join();
    };
    const ClientRun run =
        RunClientWithPause(server, kOpenSheet + "png held.png\npause\n" + second + "\nkey cmd+q\n",
                           [&](pid_t) { letFirstGoOn(); });
    letFirstGoOn();
    ExpectCleanRun(run);
    server.Stop();
  }

  SampleServer server;
};

TEST_F(TwoFormEditorsTest, TheSecondOneGoesOnWithWhatTheFirstHasStored) {
  Play(R"steps(
    click obj "listProps" "Title"
    type "By the first"
    key return
  )steps",
       R"steps(
    wait obj "listProps" "By the first"
    png free.png
    click obj "T50"
    click obj "listProps" "Free Below"
    type "333"
    key return
  )steps");
  const std::string stored = server.DumpForm("Data Sheet");
  EXPECT_NE(stored.find("title \"By the first\""), stored.npos) << stored;
  EXPECT_NE(stored.find("size auto 0 333"), stored.npos) << stored;
}

TEST_F(TwoFormEditorsTest, TheSecondOneIsToldThatItIsGone) {
  Play(R"steps(
    key cmd+w
    wait "Explorer"
    click obj "explo_delete"
    click obj "bOK"
    idle 10
  )steps",
       R"steps(
    idle 150
    png gone.png
  )steps");
  const std::string stored = server.Dump();
  EXPECT_EQ(stored.find("Data Sheet\" "), stored.npos);
}

// Else its designer would go on with what nobody stores.
TEST(FormsOfGroups, AFormThatIsGivenToAnotherGroupCanOnlyBeRead) {
  std::string database = PrepareSample();
  constexpr std::string_view kDesigner = "user 1 \"Designer\"",
                             kSecond = "user 2 \"Administrator\"";
  database.insert(database.find(kDesigner) + kDesigner.size(), " password \"secret\"");
  database.insert(database.find(kSecond) + kSecond.size(),
                  "\nuser 3 \"Ann\" password \"pear\"\ngroup \"Chiefs\" \"Designer\"");
  ServerProcess server(database);
  ExpectCleanRun(server, std::string(R"(
    wait "Log In"
    click obj "listpass" "Ann"
    click obj "password"
    type "pear"
    key return
  )") + kOpenSheet + R"(
    click obj "listProps" "Belongs To"
    type "Chiefs"
    key return
    key cmd+s
    idle 10
    click obj "listProps" "Title"
    type "Later"
    png given.png
    key cmd+q
  )");
  server.Stop();
  const std::string stored = server.DumpForm("Data Sheet");
  EXPECT_NE(stored.find("title \"Data Sheet\""), stored.npos) << stored;
}

}  // namespace
}  // namespace zv
