// Keys on a real keyboard, as far as a machine without one has any: an X server without a screen,
// and a program that presses keys there.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <fstream>
#include <string>

#include "platform/files/process.h"
#include "platform/ui/key_codes.h"
#include "platform/ui/ui_display.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

bool gHadDrivers = false;

class RealDisplayTest : public testing::Test {
 protected:
  void SetUp() override {
    if (FindOnSearchPath("Xvfb").empty() || FindOnSearchPath("xdotool").empty())
      GTEST_SKIP() << "xvfb or xdotool isn't installed";
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    fServer = fork();
    if (fServer == 0) {
      dup2(open("/dev/null", O_WRONLY), STDERR_FILENO);  // it tells which numbers others have
      const std::string number = std::to_string(ends[1]);
      execlp("Xvfb", "Xvfb", "-displayfd", number.c_str(), "-nolisten", "tcp", "-noreset",
             "-screen", "0", "2560x1600x24", nullptr);
      _exit(127);
    }
    close(ends[1]);
    std::string display = ":";
    for (char digit; read(ends[0], &digit, 1) == 1 && digit != '\n';) display += digit;
    close(ends[0]);
    setenv("DISPLAY", display.c_str(), 1);
    setenv("SDL_VIDEODRIVER", "x11", 1);
    HostStart({.width = 400, .height = 300, .headless = true});
    gHadDrivers = true;
    fDisplay = OpenHostDisplay({.width = 400, .height = 300});
    ASSERT_NE(fDisplay, nullptr);
  }
  void TearDown() override {
    fDisplay.reset();
    if (fServer > 0) StopServer();
  }
  void StopServer() {
    kill(fServer, SIGTERM);
    waitpid(fServer, nullptr, 0);
  }

  // The codes of the keys that the program gets, until the last one.
  std::vector<int> Press(const std::string& keys, int last) {
    const std::string search = "xdotool search --sync --name ZvClient ";
    EXPECT_EQ(std::system((search + "windowfocus --sync key " + keys + " >/dev/null").c_str()), 0);
    std::vector<int> codes;
    while (codes.empty() || codes.back() != last) {
      fDisplay->WaitForInput(100);
      fDisplay->Pump();
      while (HostPeekInput())
        if (const HostInput input = HostTakeInput(); input.kind == HostInputKind::kKeyDown)
          codes.push_back(input.keyCode);
    }
    return codes;
  }

  // The tool has the clipboard a moment later than it says.
  void FollowClipboardAfter(uint32_t changes) {
    constexpr int kTries = 500;
    for (int i = 0; i < kTries && HostKnownClipboardChanges() == changes; ++i) {
      usleep(10'000);
      fDisplay->FollowClipboard();
    }
  }

  std::unique_ptr<HostDisplay> fDisplay;
  pid_t fServer = -1;
};

TEST_F(RealDisplayTest, NumLockIsNoKeyOfTheProgram) {
  EXPECT_EQ(Press("Num_Lock Tab Num_Lock Escape", kKeyEscape),
            (std::vector<int>{kKeyTab, kKeyEscape}));
}

TEST_F(RealDisplayTest, SharesPicturesWithOtherPrograms) {
  if (FindOnSearchPath("xclip").empty()) GTEST_SKIP() << "xclip isn't installed";
  const std::string file = TestHomeFolder() + "/clip",
                    clip = "xclip -selection clipboard -t image/png ";
  // Longer than what fits into one message.
  const std::string ours = "\x89PNG" + std::string(3'000'000, '1'),
                    theirs = "\x89PNG" + std::string(700000, '2');
  fDisplay->SetClipboardImage(ours);
  const uint32_t changes = HostClipboardChanges();
  EXPECT_EQ(fDisplay->Clipboard(), "");
  ASSERT_EQ(std::system(("timeout 20 " + clip + "-out > " + file).c_str()), 0);
  EXPECT_EQ(ReadTestFile(file), ours);

  std::ofstream(file) << theirs;
  ASSERT_EQ(std::system((clip + "-in " + file).c_str()), 0);
  Press("Escape", kKeyEscape);  // the user comes back from there
  EXPECT_NE(HostClipboardChanges(), changes);
  EXPECT_EQ(fDisplay->ClipboardImage(), theirs);
  fDisplay->SetClipboard("a text");
  EXPECT_EQ(fDisplay->ClipboardImage(), "");
  fDisplay->SetClipboard("");  // something else that only the program knows
  const uint32_t own = HostClipboardChanges();
  for (int i = 0; i < 5; ++i) {
    fDisplay->WaitForInput(20);
    fDisplay->Pump();
  }
  EXPECT_EQ(HostClipboardChanges(), own);
}

// As scripts do, and the clipboards that phones and other machines share.
TEST_F(RealDisplayTest, HearsOfWhatIsCopiedWhileItHasTheKeys) {
  if (FindOnSearchPath("xclip").empty()) GTEST_SKIP() << "xclip isn't installed";
  fDisplay->SetClipboardImage("\x89PNG and more");
  const uint32_t changes = HostClipboardChanges();
  ASSERT_EQ(std::system("printf text | xclip -selection clipboard"), 0);
  FollowClipboardAfter(changes);
  EXPECT_NE(HostClipboardChanges(), changes);
  EXPECT_EQ(fDisplay->ClipboardImage(), "");
  EXPECT_EQ(fDisplay->Clipboard(), "text");
}

// Spreadsheets offer copied cells as a text and as a picture. The usual tool offers one thing alone.
TEST_F(RealDisplayTest, TakesTheTextOfCellsAndNotTheirPicture) {
  if (FindOnSearchPath("xclip").empty()) GTEST_SKIP() << "xclip isn't installed";
  const uint32_t changes = HostClipboardChanges();
  ASSERT_EQ(std::system("printf 'one\ttwo' | xclip -selection clipboard"), 0);
  const std::string tool = TestHomeFolder() + "/xclip";
  std::ofstream(tool) << "#!/bin/sh\n"
                         "case \"$*\" in\n"
                         "  *TARGETS*) printf 'TARGETS\\nUTF8_STRING\\nimage/png\\n';;\n"
                         "  *image/png*) printf '\\211PNG';;\n"
                         "esac\n";
  ASSERT_EQ(chmod(tool.c_str(), S_IRWXU), 0);
  setenv("PATH", TestHomeFolder().c_str(), 1);
  FollowClipboardAfter(changes);
  EXPECT_EQ(fDisplay->Clipboard(), "one\ttwo");
  EXPECT_EQ(fDisplay->ClipboardImage(), "");
}

TEST_F(RealDisplayTest, TextsStayWholeOnTheClipboard) {
  if (FindOnSearchPath("xclip").empty()) GTEST_SKIP() << "xclip isn't installed";
  fDisplay->SetClipboard(std::string("one\0two", 7));
  const uint32_t changes = HostClipboardChanges();
  fDisplay->FollowClipboard();
  EXPECT_EQ(HostClipboardChanges(), changes) << "what others see of it would replace it";

  const std::string file = TestHomeFolder() + "/clip", large(1'500'000, 'x');
  std::ofstream(file) << large;
  ASSERT_EQ(std::system(("xclip -selection clipboard " + file).c_str()), 0);
  FollowClipboardAfter(changes);
  EXPECT_EQ(fDisplay->Clipboard().size(), large.size());
}

TEST_F(RealDisplayTest, GoesOnWhenWhoAskedForTheClipboardIsGone) {
  if (FindOnSearchPath("xclip").empty()) GTEST_SKIP() << "xclip isn't installed";
  fDisplay->SetClipboard("a text");
  ASSERT_NE(std::system("timeout 1 xclip -selection clipboard -out"), 0) << "nobody answers yet";
  Press("Escape", kKeyEscape);
  EXPECT_EQ(fDisplay->Clipboard(), "a text");
}

TEST_F(RealDisplayTest, KeepsItsOwnPicturesWithoutHelp) {
  fDisplay->SetClipboard("a text from before");
  setenv("PATH", "", 1);
  fDisplay->SetClipboardImage("a picture");
  const uint32_t changes = HostClipboardChanges();
  fDisplay->FollowClipboard();
  EXPECT_EQ(HostClipboardChanges(), changes) << "it would be replaced by that text";
}

// Whatever draws there may make the window anew, at the place of a smaller one.
TEST_F(RealDisplayTest, StandsInTheMiddleOfAFineScreen) {
  if (FindOnSearchPath("xrdb").empty()) GTEST_SKIP() << "x11-xserver-utils isn't installed";
  for (const char* dots : {"192", "384"}) {  // the second would leave 640 x 400 points
    ASSERT_EQ(std::system(("echo Xft.dpi: " + std::string(dots) + " | xrdb -nocpp -merge").c_str()),
              0);
    fDisplay.reset();
    fDisplay = OpenHostDisplay({});
    ASSERT_NE(fDisplay, nullptr);
    const std::string file = TestHomeFolder() + "/place";
    const std::string ask = "xdotool search --sync --name ZvClient getwindowgeometry --shell > ";
    ASSERT_EQ(std::system((ask + file).c_str()), 0);
    // The screen is 1600 pixels high, of which 40 are for a frame.
    EXPECT_NE(ReadTestFile(file).find("X=0\nY=20\nWIDTH=2560\nHEIGHT=1560\n"), std::string::npos)
        << ReadTestFile(file);
  }
}

// As at any end of the desktop: a method that works has its time, and nobody is asked.
TEST_F(RealDisplayTest, TheProgramIsToEndWithItsDisplay) {
  EXPECT_EXIT(
      {
        StopServer();
        while (!HostMustEnd()) fDisplay->Pump();
        _exit(EXIT_SUCCESS);
      },
      testing::ExitedWithCode(EXIT_SUCCESS), "The display is gone");
  [[maybe_unused]] static const HostDisplay* const gone =
      fDisplay.release();  // closing it would end the test
}

}  // namespace
}  // namespace zv

// Drivers of screens keep some memory. They are unloaded when the search for leaks begins, so no
// name tells it from the program's.
extern "C" int __lsan_is_turned_off() { return zv::gHadDrivers; }
