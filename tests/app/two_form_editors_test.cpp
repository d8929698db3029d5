// Two designers have the same form open: the first one can change it. Forms of a group are for its
// members.

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <future>
#include <string>
#include <thread>
#include <utility>

#include "tests/app/client_process.h"
#include "tests/app/open_form.h"
#include "tests/app/sample_server.h"
#include "tests/app/server_with_chiefs.h"

namespace zv {
namespace {

// Holds two clients on one form at the same time and fixes their order, so that a test can say
// what the second may do once the first has quit. The first client runs in a thread of its own,
// and two promises pass the turn between it and the second. Another fixture needs just one client,
// which gives the form away and then tries to go on with it. Results are mostly read from the dump
// of the stopped server.
const std::string kOpenSheet = OpenForm("Data Sheet");

class TwoFormEditorsTest : public testing::Test {
 protected:
  // Both open the form. Then the first one goes on and quits, and after him the second one.
  void Play(const std::string& first, const std::string& second) {
    PlayFrom(kOpenSheet, kOpenSheet + "png held.png\n", first, second);
  }
  // The first client opens its windows and reports through isOpen, and only then does the second
  // one start, so who came first is certain. At the pause of the second, the first goes on and
  // quits before the second takes its next step.
  void PlayFrom(const std::string& firstOpens, const std::string& secondOpens,
                const std::string& first, const std::string& second) {
    std::promise<void> isOpen, goesOn;
    const auto wait = [](std::promise<void>& event) {
      // The limit keeps the test from hanging: a client that ends before its pause never sets the
      // event.
      event.get_future().wait_for(std::chrono::minutes(3));
    };
    std::thread other([&] {
      ExpectCleanRun(
          RunClientWithPause(server, firstOpens + "pause\n" + first + "\nkey cmd+q\n", [&](pid_t) {
            isOpen.set_value();
            wait(goesOn);
          }));
    });
    wait(isOpen);
    bool isOver = false;
    const auto letFirstGoOn = [&] {
      // This is called at the pause and once more after the run, in case the second client never
      // got to its pause. Without that the thread would be destroyed unjoined, which ends the
      // program. A second set_value would throw, hence the flag.
      if (std::exchange(isOver, true)) return;
      goesOn.set_value();
      other.join();
    };
    const ClientRun run = RunClientWithPause(
        server, secondOpens + "pause\n" + second + "\nkey cmd+q\n", [&](pid_t) { letFirstGoOn(); });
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
  // With the title above, this shows that the second client stored its change on top of the first
  // one's and didn't bring the old title back.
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

TEST_F(TwoFormEditorsTest, AMethodIsKeptForItsWriterWhenTheOtherDeletesItsObject) {
  const std::string open = OpenForm("Entry");
  // The openings differ here: the second client already has unsaved text in the method of
  // "bReport" when the first deletes the object. Its cmd+s then has to store the text as a method
  // of its own.
  PlayFrom(open, open + R"steps(
    click obj "bReport"
    click obj "bMethod"
    wait "bReport"
    type "vMine:=name"
    key return
  )steps",
           R"steps(
    click obj "bReport"
    key del
    key cmd+w
    gone "Form: Entry"
  )steps",
           "key cmd+s\nidle 10\n");
  const std::string stored = server.Dump();
  EXPECT_NE(stored.find("method \"Method bReport\""), stored.npos) << stored;
  // PlayFrom has stopped the server, and the export needs it again.
  server.Restart();
  const std::string file = TestHomeFolder() + "/kept.txt";
  ExpectCleanRun(server, ExportMethod("Method bReport", file));
  std::string line;
  std::getline(std::ifstream(file), line);
  EXPECT_EQ(line, "vMine:=[Companies]Name");
}

// Ann gives the form to a group that she isn't in.
class FormsOfGroupsTest : public testing::Test {
 protected:
  static inline const std::string kGiveAway = LogInAs("Ann", "pear") + kOpenSheet + R"steps(
    click obj "listProps" "Belongs To"
    type "Chiefs"
    key return
    key cmd+s
    idle 10
  )steps";

  ServerWithChiefs server;
};

// Else she would go on with what nobody stores.
TEST_F(FormsOfGroupsTest, CanOnlyBeReadFromThenOn) {
  ExpectCleanRun(server, kGiveAway + R"steps(
    click obj "listProps" "Title"
    type "Later"
    png given.png
    key cmd+q
  )steps");
  server.Stop();
  const std::string stored = server.DumpForm("Data Sheet");
  EXPECT_NE(stored.find("title \"Data Sheet\""), stored.npos) << stored;
}

// Quitting asks again about the name that the form couldn't follow, and then the system shuts down.
TEST_F(FormsOfGroupsTest, AQuestionAboutThemIsOpenWhenTheProgramHasToEnd) {
  // `tree` gets this path and stands behind cmd+q in the script, so the file shows that the client
  // got as far as the question.
  const std::string asked = TestHomeFolder() + "/asked";
  ExpectCleanRun(RunClientWhile(
      server,
      kGiveAway + R"steps(
        menu 162 8
        wait "Toolkit: Formats"
        click obj "bat_lh_filters" "Phone"
        click obj "bat_filters_name"
        key cmd+a
        type "Telephone"
        key tab
        idle 20
        key return
        idle 30
        key return
        idle 20
        key cmd+q
        idle 20
        png asked.png
        idle 100
        tree )steps" +
          asked + "\n",
      [&] { return std::filesystem::exists(asked); }, [](pid_t) {}));
  EXPECT_TRUE(std::filesystem::exists(asked));
}

}  // namespace
}  // namespace zv
