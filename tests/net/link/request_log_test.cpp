/*
 * Checks the text log of requests by sending a few to a ScriptedServer and reading the file
 * afterwards. A test calls SetMode before its first request, which writes the preference and
 * remembers the folder, and LogText at the end, which closes the session and returns the file's
 * text. The clock is set to a fixed time, so dates and durations can be compared literally.
 */
#include "net/link/request_log.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <fstream>
#include <sstream>
#include <tuple>

#include "net/link/request_link.h"
#include "net/link/server_session.h"
#include "platform/base/clock.h"
#include "platform/files/catalog.h"
#include "platform/files/resources.h"
#include "shell/base/locations.h"
#include "shell/base/xml_prefs.h"
#include "tests/net/link/scripted_server.h"
#include "toolbox/system/files/file.h"

namespace zv {
namespace {

class RequestLogTest : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_NE(OpenProgramResources(), -1);
    TestClock("2001-02-03 04:05:06");
    // The log is written only below a folder of this name.
    NameCurrentServer("ClientLocal");
  }
  void TearDown() override { CloseServerSession(); }

  // The assertions leave only this function, not the test that calls it. LogText depends on the
  // path that the last one stores.
  void SetMode(int32_t mode) {
    const std::unique_ptr<VFolder> folder = GetSpecialLocation(kClientLocalFolder, true);
    ASSERT_TRUE(folder);
    VFile file(*folder, VText("ClientLocalPrefs.xml"));
    VXmlPrefsFile preferences(file);
    ASSERT_TRUE(preferences.Load());
    ASSERT_TRUE(preferences.SetLong("/ClientLocal/RequestClientLog", mode));
    ASSERT_TRUE(preferences.Save());
    FSRef place;
    ASSERT_TRUE(folder->GetFSRef(place));
    ASSERT_EQ(FSRefMakePath(place, &fFolder), 0);
  }

  // The session is closed before the file is read, so this belongs after the last request. A file
  // that doesn't exist gives an empty text.
  std::string LogText(int number = 1) {
    CloseServerSession();
    std::ifstream file(fFolder + "/ZvClientRequestsLog_" + std::to_string(number) + ".txt");
    std::ostringstream text;
    text << file.rdbuf();
    return text.str();
  }

  ScriptedServer server;
  std::string fFolder;
};

TEST_F(RequestLogTest, OneLineForEachReply) {
  SetMode(1);
  server.Answer(req_getfic, "1234");
  std::ignore = sendxrequest(req_getfic, "body");
  const std::string text = LogText();
  EXPECT_TRUE(
      text.starts_with("1 nth log opened on Saturday, February 03, 2001 04:05:06 AM\n\n"
                       "time\trequest name\trequest number\tbytes\tduration\n"))
      << text;
  // The 10 is a header of 6 bytes and a body of 4. The duration is 0 because nothing moves the
  // clock.
  EXPECT_TRUE(text.ends_with("\treq_getfic\t5\t10\t0\n")) << text;
}

TEST_F(RequestLogTest, DetailsShowBytesButNoSecrets) {
  SetMode(2);
  std::ignore = sendxrequest(req_hello);  // opens the log
  std::ignore = sendxrequest(req_testpass, "scrambled");
  std::ignore = sendxrequest(req_putfic, std::string(1200, 'a'));
  const std::string text = LogText();
  EXPECT_EQ(text.find("scrambled"), text.npos);
  EXPECT_NE(text.find("Request: req_testpass (73)\n\tRequest Length: 9\n\n"), text.npos) << text;
  EXPECT_NE(text.find("\t\t6161 6161 6161 6161 6161 6161 6161 6161     aaaaaaaaaaaaaaaa \n"),
            text.npos);
  // Only the first 1000 of the 1200 bytes are shown: 62 lines of 16 make 992, and the last line
  // holds the other 8, padded so that the text column stays aligned.
  EXPECT_NE(text.find("\t\t6161 6161 6161 6161                         aaaaaaaa \n"
                      "\t\tWarning: More than 1000 Bytes\n"),
            text.npos);

  struct stat facts;
  ASSERT_EQ(stat((fFolder + "/ZvClientRequestsLog_1.txt").c_str(), &facts), 0);
  // Only the owner may read the log, as it holds the contents of requests.
  EXPECT_EQ(facts.st_mode & 0777, 0600u);
}

}  // namespace
}  // namespace zv
