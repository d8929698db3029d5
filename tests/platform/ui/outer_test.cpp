#include "platform/ui/outer.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "platform/files/catalog.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_test.h"
#include "tests/support/damage.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

namespace fs = std::filesystem;

// What would be opened outside goes into a log.
class Outer : public testing::Test {
 protected:
  void SetUp() override {
    std::ofstream(fFile) << "text";
    setenv("ZV_OPEN_LOG", fLog.c_str(), 1);
  }
  void TearDown() override {
    unsetenv("ZV_OPEN_LOG");
    fs::remove(fLog);
    fs::remove(fFile);
  }

  std::string Opened() const {
    std::ifstream log(fLog);
    return {std::istreambuf_iterator<char>(log), {}};
  }

  FSSpec File() const {
    FSRef ref;
    FSSpec spec;
    EXPECT_EQ(FSPathMakeRef(fFile, &ref), 0);
    EXPECT_EQ(FSGetCatalogInfo(ref, kCatNone, nullptr, nullptr, &spec), 0);
    return spec;
  }

  const std::string fHome = fs::canonical(TestHomeFolder());
  const std::string fFile = fHome + "/report.txt", fLog = fHome + "/opened";
};

TEST_F(Outer, OpensOnlyKnownSchemes) {
  ICInstance session;
  ASSERT_EQ(ICStart(&session, "Zv06"_4), 0);
  EXPECT_EQ(OpenURLOutside("https://example.org/?a=1;rm"), 0);
  EXPECT_EQ(OpenURLOutside("MAILTO:a@example.org"), 0);
  for (const char* url : {"javascript:x", "vnd.program:run", "example.org", "", "--help"})
    EXPECT_EQ(OpenURLOutside(url), kErrParameter) << url;
  for (const std::string& end : {std::string("x"), std::string(300, 'x')})
    EXPECT_EQ(OpenFileOutside(fFile + end), kErrNotFound) << end;
  EXPECT_EQ(Opened(), "https://example.org/?a=1;rm\nMAILTO:a@example.org\n");
}

TEST_F(Outer, TheFileManagerTakesEvents) {
  const FSSpec file = File();
  const FSSpec folder = {file.vRefNum, file.parID, {}};
  const OSType signature = kFileManagerSignature;
  AEDesc target, list, event;
  AECreateDesc("sign"_4, &signature, sizeof signature, &target);
  AECreateList(&list);
  AEPutPtr(&list, 0, "fss "_4, &file, sizeof file);

  AECreateAppleEvent("misc"_4, "mvis"_4, target, &event);
  AEPutParamDesc(&event, kAEDirectObject, list);
  EXPECT_EQ(AESend(event), 0);
  AECreateAppleEvent("FNDR"_4, "sope"_4, target, &event);
  AEPutParamPtr(&event, kAEDirectObject, "fss "_4, &folder, sizeof folder);
  AEPutParamPtr(&event, kAESelection, "fss "_4, &file, sizeof file);
  EXPECT_EQ(AESend(event), 0);
  EXPECT_EQ(Opened(), fHome + '\n' + fFile + '\n');

  AECreateAppleEvent("misc"_4, "dosc"_4, target, &event);
  EXPECT_EQ(AESend(event), kErrNoSuchProcess);
  const OSType other = "WORD"_4;
  AECreateDesc("sign"_4, &other, sizeof other, &target);
  AECreateAppleEvent(kAECoreClass, kAEOpenDocuments, target, &event);
  EXPECT_EQ(AESend(event), kErrNoSuchProcess);
}

TEST_F(Outer, DocumentsArriveAsAnEvent) {
  UiTestStart();
  static FSSpec opened[2];
  static int32_t count;
  AEInstallEventHandler(
      kAECoreClass, kAEOpenDocuments,
      [](const AEDesc& event, AEDesc*, intptr_t reference) -> OSErr {
        AEDesc documents;
        AEGetParamDesc(event, kAEDirectObject, "list"_4, &documents);
        AECountItems(documents, &count);
        AEGetNthPtr(documents, 1, "fss "_4, opened, sizeof opened[0]);
        return static_cast<OSErr>(reference);
      },
      7);
  EventRecord record;
  PostOpenDocuments({fFile, fFile + "-missing"});
  ASSERT_TRUE(WaitNextEvent(kHighLevelEventMask, &record, 0, nullptr));
  EXPECT_EQ(record.what, kHighLevelEvent);
  EXPECT_EQ(AppleEventIDOf(record), kAEOpenDocuments);
  EXPECT_EQ(AEProcessAppleEvent(&record), 7);
  EXPECT_EQ(count, 1);
  EXPECT_EQ(opened[0], File());
  AERemoveEventHandler(kAECoreClass, kAEOpenDocuments);
  EXPECT_EQ(AEProcessAppleEvent(&record), kAENotHandled);
}

TEST(NetworkPreferences, ComeFromTheEnvironment) {
  char value[5000];
  const auto preference = [&value](const char* name) -> std::string {
    ICInstance session;
    ICStart(&session, 0);
    int32_t size = sizeof value;
    const OSStatus error = ICGetPref(session, name, value, &size);
    return error ? std::to_string(error) : std::string(value, static_cast<size_t>(size));
  };
  unsetenv("http_proxy");
  EXPECT_EQ(preference("UseHTTPProxy"), "-666");
  setenv("http_proxy", "http://user:secret@proxy.example.org:3128/", 1);
  setenv("no_proxy", "localhost, .example.org,,10.*", 1);
  EXPECT_EQ(preference("UseHTTPProxy"), "\1");
  EXPECT_EQ(preference("HTTPProxyHost"), "\x16proxy.example.org:3128");
  EXPECT_EQ(preference("NoProxyDomains"), std::string("\0\3\x9localhost\xD*.example.org\4"
                                                      "10.*",
                                                      31));
  EXPECT_EQ(preference("FTPProxyHost"), "-666");
  unsetenv("http_proxy");
  unsetenv("no_proxy");
}

TEST(SerialDevices, AreListedByIndex) {
  char name[6];
  TestSerialDevices("pts/3:ttyUSB10");
  EXPECT_EQ(SerialDeviceAt(0, name, sizeof name), SerialDeviceResult::kFound);
  EXPECT_STREQ(name, "pts/3");
  EXPECT_EQ(SerialDeviceAt(1, name, sizeof name), SerialDeviceResult::kNoName);
  EXPECT_EQ(SerialDeviceAt(2, name, sizeof name), SerialDeviceResult::kPastEnd);
  TestSerialDevices(nullptr);
}

// An 'snd ' resource whose only command plays the sampled sound behind it.
Handle SoundOf(uint16_t format, uint8_t encoding, std::string_view samples, uint32_t frames) {
  ByteWriter sound;
  sound.U16(format);
  if (format == 1) {
    sound.U16(1);
    sound.U16(5);
    sound.U32(0);
  } else {
    sound.U16(0);
  }
  sound.U16(1);
  sound.U16(0x8051);
  sound.U16(0);
  sound.U32(static_cast<uint32_t>(sound.Size() + 4));
  sound.U32(0);
  sound.U32(encoding ? 2 : frames);
  sound.U32(22050u << 16);
  sound.Zeros(8);
  sound.U8(encoding);
  sound.U8(60);
  if (encoding) {
    sound.U32(frames);
    sound.Zeros(22);
    sound.U16(16);
    sound.Zeros(14);
  }
  sound.Bytes(samples);
  return NewHandleOf(sound.Data(), sound.Size());
}

TEST(Sounds, AreReadWithinTheirBounds) {
  struct Case {
    uint16_t format;
    uint8_t encoding;
    uint32_t frames;
    const char* played;  // null: refused
  };
  const Case cases[] = {
      {1, 0, 8, "22050 Hz, 8 bits, 1 channel, 8 samples"},
      {2, 0, 8, "22050 Hz, 8 bits, 1 channel, 8 samples"},
      {1, 0xFF, 2, "22050 Hz, 16 bits, 2 channels, 2 samples"},
      {1, 0xFF, 3, nullptr},  // more than there are
      {1, 0, 0xFFFFFFFF, nullptr},
      {1, 0xFE, 2, nullptr},  // compressed
      {3, 0, 8, nullptr},
  };
  for (const Case& test : cases) {
    const Handle sound = SoundOf(test.format, test.encoding, "12345678", test.frames);
    const size_t before = TestSoundLog().size();
    EXPECT_EQ(SndPlay(nullptr, sound, false), test.played ? 0 : kSoundBadFormat);
    EXPECT_EQ(TestSoundLog().size() - before, test.played ? 1u : 0u);
    EXPECT_EQ(test.played ? TestSoundLog().back() : "", test.played ? test.played : "");
    DisposeHandle(sound);
  }
  std::mt19937 random(1);
  const Handle whole = SoundOf(1, 0xFF, "12345678", 2);
  const std::string bytes(*whole, static_cast<size_t>(GetHandleSize(whole)));
  DisposeHandle(whole);
  for (size_t round = 0; round < 2000; ++round) {
    const std::string damaged =
        round < bytes.size() ? bytes.substr(0, round) : Damaged(bytes, random);
    const Handle sound = NewHandleOf(damaged.data(), damaged.size());
    const bool isRefused = SndPlay(nullptr, sound, false) == kSoundBadFormat;
    EXPECT_TRUE(isRefused || round >= bytes.size()) << round;
    DisposeHandle(sound);
  }
  const int32_t beeps = TestBeepCount();
  SysBeep(1);
  EXPECT_EQ(TestBeepCount(), beeps + 1);
}

}  // namespace
}  // namespace zv
