/*
 * Checks the serial port calls against pseudo-terminals, so no hardware is needed. The fixture
 * opens two of them, keeps their controlling ends and hands the names of the other ends to the
 * code under test. The tests then open channel 1 on one of these devices, move bytes through the
 * pair in both directions and look at the state left by the last call. Decoding the settings is
 * tested apart, on plain numbers.
 */
#include "toolbox/system/host/serial_ports.h"

#include <asm/termbits.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <stdlib.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <cerrno>
#include <string>

#include "platform/ui/outer.h"

namespace zv {
namespace {

TEST(SerialSettingsTest, AreDecoded) {
  using S = SerialSettings;
  // Below 100 the units of the port less 2 give the place and the tens choose the handshake: 32
  // gives 0 and the second flag. From 100 on the hundreds choose: 205 gives 5 and the first flag.
  // In 0x7400 the top two bits (01) are one stop bit, the next two (11) even parity, the next two
  // (01) seven data bits, and the low ten (0) a speed of 57600.
  const struct {
    int32_t port, configuration;
    SerialSettings settings;
  } kCases[] = {
      {0, 0xCC0A, {-2, 9600, S::kNone, 8, 2}},
      {1, 0x5C0A, {-1, 9600, S::kOdd, 8, 1}},
      {20, 0x7400, {-2, 57600, S::kEven, 7, 1, true, false}},
      {32, 0x8BFE, {0, 115200, S::kNone, 6, 1, false, true}},  // one and a half stop bits
      {105, 0x2003, {5, 0, S::kNone, 5, 1}},                   // a speed that nobody knows
      {205, 0x0C16, {5, 4800, S::kNone, 8, 1, true, false}},
      {305, 0x0C16, {5, 4800, S::kNone, 8, 1, false, true}},
  };
  for (const auto& expected : kCases) {
    EXPECT_EQ(DecodeSerialSettings(expected.port, expected.configuration), expected.settings)
        << expected.port;
  }
}

// Two devices whose other ends the test holds.
class SerialPortsTest : public testing::Test {
 protected:
  // The name is copied at once because ptsname reuses its buffer. Dropping five characters removes
  // "/dev/".
  void SetUp() override {
    std::string names;
    for (int& line : lines) {
      line = posix_openpt(O_RDWR | O_NOCTTY);
      ASSERT_EQ(grantpt(line) | unlockpt(line), 0);
      names += std::string(ptsname(line)).substr(5) + ":";
    }
    TestSerialDevices(names.c_str());
  }
  void TearDown() override {
    SerialClose(1);
    SerialClose(2);
    TestSerialDevices(nullptr);
  }

  static constexpr int32_t k9600 = 0x4C0A;

  void Send(int line, std::string_view text) {
    ASSERT_EQ(write(lines[line], text.data(), text.size()), std::ssize(text));
  }
  // The result is cut to the number of bytes delivered. The buffer has 100 bytes, so count must
  // not exceed that.
  static std::string Take(int16_t key, int32_t count) {
    std::string text(100, '\0');
    text.resize(SerialReadBuffer(key, text.data(), count));
    return text;
  }

  int lines[2];
};

TEST_F(SerialPortsTest, AreListedAndOpenedByPlace) {
  VArrayLong numbers;
  VArrayString names;
  ASSERT_TRUE(VSystem::ListSerialPorts(numbers, names));
  ASSERT_EQ(names.GetCount(), 2);
  // Array elements count from 1 but ports from 0, so the second device is port 1, opened below as
  // 101.
  EXPECT_EQ(numbers.GetLong(2), 1);
  EXPECT_TRUE(names.GetAt(2)->EqualsCString(ptsname(lines[1])));

  SerialOpen(1, 101, k9600);
  EXPECT_FALSE(SerialGetState().IsFailure());
  termios2 line;
  ASSERT_EQ(ioctl(lines[1], TCGETS2, &line), 0);
  EXPECT_EQ(line.c_ospeed, 9600u);
  EXPECT_FALSE(line.c_lflag & (ECHO | ICANON));
  // A carriage return, a line feed and an interrupt character must arrive unchanged, which shows
  // that the line is raw.
  Send(1, "a\rb\n\x03");
  EXPECT_EQ(SerialRead(1), 5);
  EXPECT_EQ(Take(1, 3), "a\rb");
  Send(1, "c");
  // SerialRead counts what waits without consuming it: two bytes were left and one has come, and
  // asking again gives 3 again.
  EXPECT_EQ(SerialRead(1), 3);
  EXPECT_EQ(SerialRead(1), 3);
  EXPECT_EQ(Take(1, 100),
            "\n\x03"
            "c");
  EXPECT_EQ(Take(1, 100), "");
}

TEST_F(SerialPortsTest, SendPartsOfLongTexts) {
  SerialOpen(1, 0, k9600);
  const std::string text(3000, 'x');
  // One call sends at most 1024 bytes. Once the line is full the result is 0, which is no failure.
  EXPECT_EQ(SerialWrite(1, text.data(), 3000), 1024);
  char received[2000];
  EXPECT_EQ(read(lines[0], received, sizeof received), 1024);
  while (SerialWrite(1, text.data(), 3000) > 0) {
  }
  EXPECT_FALSE(SerialGetState().IsFailure()) << "the line is only busy";

  // With the other end gone the same call returns -1 and keeps the system's error as the subcode.
  close(lines[0]);
  EXPECT_EQ(SerialWrite(1, text.data(), 3000), -1);
  EXPECT_EQ(SerialGetState().code, 52);
  EXPECT_EQ(SerialGetState().subCode, EIO);
}

TEST_F(SerialPortsTest, TellWhatFailed) {
  char byte = 0;
  EXPECT_EQ(SerialRead(1), 0);
  EXPECT_EQ(SerialGetState().subCode, -28);
  EXPECT_EQ(SerialWrite(1, &byte, 1), -1);
  EXPECT_EQ(SerialGetState().code, 52);
  EXPECT_EQ(SerialReadBuffer(1, &byte, 1), 0);
  // Two devices exist, so places 2, 98 and 99 are past the end.
  for (const int32_t missing : {102, 198, 199}) {
    SerialOpen(1, missing, k9600);
    EXPECT_EQ(SerialGetState().code, 27) << missing;
    EXPECT_STREQ(SerialGetState().message, "Pas de port trouv\x8E");
  }
  // The first name can be opened but is no terminal, the second can't be opened at all.
  TestSerialDevices("null:no_such_device");
  for (const int32_t unusable : {100, 101}) {
    SerialOpen(1, unusable, k9600);
    EXPECT_EQ(SerialGetState().code, 27);
    EXPECT_NE(SerialGetState().subCode, 0);
  }
  SerialOpen(1, 11, k9600);
  EXPECT_FALSE(SerialGetState().IsFailure());
}

}  // namespace
}  // namespace zv
