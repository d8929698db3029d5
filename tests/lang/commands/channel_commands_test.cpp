/*
 * Sends texts, values and records through a channel and reads them back, over a pseudo terminal
 * and over a document. SerialCommandsTest keeps the master side in fLine and offers the slave side
 * to the commands as a serial device, so what the commands send comes out of Received and what
 * Send writes comes in to them. ChannelRecordsTest goes through a document instead, which has to
 * be opened again for reading after it was written.
 */
#include <fcntl.h>
#include <stdlib.h>
#include <unistd.h>

#include "platform/ui/outer.h"
#include "platform/ui/ui_test.h"
#include "tests/lang/commands/record_commands_fixture.h"
#include "tests/lang/commands/test_documents.h"

namespace zv {
namespace {

// A serial device whose other end the test holds.
class SerialCommandsTest : public RecordCommandsFixture {
 protected:
  void SetUp() override {
    RecordCommandsFixture::SetUp();
    UiTestStart();
    fLine = posix_openpt(O_RDWR | O_NOCTTY);
    ASSERT_EQ(grantpt(fLine) | unlockpt(fLine), 0);
    // ptsname gives a path such as /dev/pts/3; leaving out the first five characters and adding a
    // colon makes pts/3: of it.
    TestSerialDevices((std::string(ptsname(fLine)).substr(5) + ":").c_str());
    Run("Open channel(20;19466)");
    EXPECT_EQ(Number("OK"), 1);
  }
  void TearDown() override {
    Run("Open channel(11)");
    TestSerialDevices(nullptr);
    close(fLine);
    RecordCommandsFixture::TearDown();
  }

  // Makes one read of at most 4096 bytes, which waits while there is nothing to read. A failed
  // read counts as no bytes, since a length of -1 would turn into a huge size_t.
  std::string Received() const {
    char bytes[4096];
    return {bytes, static_cast<size_t>(std::max<ssize_t>(read(fLine, bytes, sizeof bytes), 0))};
  }
  void Send(std::string_view bytes) const {
    ASSERT_EQ(write(fLine, bytes.data(), bytes.size()), std::ssize(bytes));
  }

  int fLine = -1;
};

TEST_F(SerialCommandsTest, TalkToTheOtherEnd) {
  Run("Send text(\"hello\")");
  EXPECT_EQ(Received(), "hello");
  Send("one;two;three");
  Run("Receive text(a;\";\")\nReceive text(b;4)\nReceive waiting text(c)");
  EXPECT_EQ(Text("a"), "one");
  EXPECT_EQ(Text("b"), "two;");
  EXPECT_EQ(Text("c"), "three");
  // The three reads above took all that was sent, so the wait for one more character can only end
  // by the timeout.
  EXPECT_EQ(ErrorOf("Set channel timeout(1)\nReceive text(d;1)"), -9990);
  EXPECT_EQ(Number("OK"), 0);
}

// Control characters would not survive the way.
TEST_F(SerialCommandsTest, SendValuesAndRecordsAsPlainCharacters) {
  Run("Declare longint(long)\nlong:=300\nSend values(long)");
  EXPECT_EQ(Received(), "\7@@@H@@@@@ABL");
  EXPECT_EQ(ErrorOf("Declare text array(names;2)\nSend values(long;names)"), 59);
  Run("Select all records\nSend record to channel");
  const std::string record = Received();
  // The same bytes go back unchanged, and with a new ID the record is saved beside the three
  // others.
  Send(record);
  Run("Receive record from channel\n[Firms]ID:=9\nSave record");
  EXPECT_EQ(Number("OK"), 1);
  EXPECT_EQ(Name(), "Rio");
  EXPECT_EQ(Evaluate("Records in table"), 4);
}

TEST_F(SerialCommandsTest, AreUnderstoodByAnotherProgram) {
  const std::string peer = TestSourceFolder() + "/tests/lang/commands/serial_peer.py";
  // The child inherits fLine under the same number, which it gets as its argument. After 30
  // seconds timeout ends it, so a peer that hangs makes pclose return something other than 0.
  FILE* const program =
      popen(("timeout 30 python3 '" + peer + "' " + std::to_string(fLine)).c_str(), "r");
  Run("Send text(\"hello;\")\nReceive text(answer;\";\")\n"
      "Declare longint(long)\nlong:=300\nSend values(long)\nReceive values(long)");
  EXPECT_EQ(Text("answer"), "HELLO");
  EXPECT_EQ(Number("long"), 600);
  Run("Select all records\nSend record to channel\nReceive record from channel");
  EXPECT_EQ(Number("OK"), 1);
  EXPECT_EQ(Name(), "Ria");
  char said[80] = "";
  EXPECT_TRUE(fgets(said, sizeof said, program));
  EXPECT_EQ(pclose(program), 0);
  EXPECT_STREQ(said, "hello; 300 True\n");
}

using ChannelRecordsTest = RecordCommandsFixture;

// Of a record that came along a relation only its number may be here as yet.
TEST_F(ChannelRecordsTest, GoThereWithTheirFieldsThoughNobodyHasReadOne) {
  Run("file:=\"" + ColonPathOf("records") + "\"\nOpen channel(12;file)");
  LoadRecord(0, kPeople, kAllRelations);
  Run("Send record to channel([Firms])\nOpen channel(10;file)\n"
      "Receive record from channel([Firms])");
  EXPECT_EQ(Number("OK"), 1);
  EXPECT_EQ(Name(), "Rio");
}

TEST_F(ChannelRecordsTest, GoThroughADocument) {
  Run("file:=\"" + ColonPathOf("records") +
      "\"\nSelect all records\nOpen channel(12;file)\nRepeat\nSend record to channel\nNext record\n"
      "Until(End of selection)\nDelete selection\nOpen channel(10;file)\nReceive record from "
      "channel\n"
      "While(OK=1)\nSave record\nReceive record from channel\nEnd while\nSelect all records");
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_EQ(Evaluate("Records in selection"), 3);
  Run("Last record");
  EXPECT_EQ(Name(), "Oslo");

  // Neither a damaged record nor the end of the document leaves the one before to be changed.
  std::string bytes = ReadTestFile(TestFilePath("records"));
  bytes[9] = '\x7F';
  for (const std::string& damaged : {bytes, std::string()}) {
    WriteTestFile("records", damaged);
    Run("Last record\nOpen channel(10;file)\nReceive record from channel");
    PendingRuntimeError() = 0;
    EXPECT_EQ(Number("OK"), 0);
    // After a failed receive there must be no current record for this to rename, or the last one
    // would be Lima.
    Run("[Firms]Name:=\"Lima\"\nSave record\nLast record");
    EXPECT_EQ(Name(), "Oslo");
  }
}

}  // namespace
}  // namespace zv
