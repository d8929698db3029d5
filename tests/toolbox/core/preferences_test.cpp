/*
 * Checks preferences kept in two places, the preferences file of the machine and the open
 * database, which the gStructure hooks replace with a map. Values are written and read back
 * through typed calls, where the sign of the id picks the place: positive for the file, negative
 * for the database. Further tests cover two processes writing at once, nested opening of the file,
 * and settings built from stored resources. The last one feeds damaged resources to all of these
 * readers.
 */
#include "toolbox/core/preferences.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <map>
#include <string>

#include "tests/support/damage.h"
#include "tests/toolbox/core/test_resources.h"
#include "toolbox/core/display_settings.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

constexpr ResType kType = "Test"_4;

// Owns the handles that the GetResource hook lends out; replacing or removing an entry ends its
// handle. Nothing empties the map between tests.
std::map<std::pair<ResType, int16_t>, OwnedHandle> gInStructure;

class PreferencesTest : public testing::Test {
 protected:
  void SetUp() override { OpenTestResources(); }

  // Called by a test only when it wants a database, so the state without one can be tested as
  // well.
  static void OpenStructure() {
    gStructure.IsOpen = [] { return true; };
    gStructure.GetResource = [](ResType type, int16_t id) {
      const auto found = gInStructure.find({type, id});
      return found == gInStructure.end() ? nullptr : found->second.get();
    };
    gStructure.PutResource = [](ResType type, int16_t id, std::string_view bytes) -> OSErr {
      gInStructure[{type, id}] = OwnedHandle(NewHandleOf(bytes.data(), bytes.size()));
      return 0;
    };
    gStructure.RemoveResource = [](ResType type, int16_t id) -> OSErr {
      return gInStructure.erase({type, id}) ? 0 : -192;
    };
  }
};

TEST_F(PreferencesTest, OfTwoProgramsAreAllKept) {
  constexpr int16_t kCount = 100;
  const auto write = [](int16_t first) {
    for (int16_t id = first; id < first + kCount; ++id) WritePrefShort(kType, id, id);
  };
  // Called before the fork, so both processes start from the same file.
  PreferencesFile();
  const pid_t other = fork();
  write(other == 0 ? kCount : 0);
  // Leaves without running the end work of the test program, which belongs to the parent.
  if (other == 0) _exit(0);
  waitpid(other, nullptr, 0);
  // Ids 0 to 99 come from the parent and 100 to 199 from the child. If one process had overwritten
  // the file of the other, the default of -1 would show up here.
  for (int16_t id = 0; id < 2 * kCount; ++id) ASSERT_EQ(ReadPrefShort(kType, id, -1), id);
}

TEST_F(PreferencesTest, KeepsValuesOfTheMachineAndOfTheDatabase) {
  EXPECT_EQ(WritePrefShort(kType, -1, 7), kNoPreferences) << "no database is open";
  EXPECT_EQ(ReadPrefShort(kType, -1, 5), 5);
  OpenStructure();
  // The same steps have to work in the file, with id 1, and in the database, with id -1.
  for (const int16_t id : {int16_t{1}, int16_t{-1}}) {
    EXPECT_EQ(ReadPrefLong(kType, id, 5), 5);
    EXPECT_EQ(WritePrefShort(kType, id, -2), 0);
    EXPECT_EQ(ReadPrefShort(kType, id, 5), -2);
    EXPECT_EQ(ReadPrefLong(kType, id, 5), 5) << "it is too short for one";
    EXPECT_EQ(WritePrefLong(kType, id, 0x01020304), 0);
    EXPECT_EQ(ReadPrefLong(kType, id, 5), 0x01020304);
    EXPECT_EQ(ReadPrefByte(kType, id, 5), 1) << "numbers are stored with the high byte first";

    // Starts with a text in it to show that a failed read empties it and does not leave the old
    // one.
    PStr<3> text("old");
    EXPECT_EQ(ReadPrefPString(kType, static_cast<int16_t>(9 * id), text), kPreferenceMissing);
    EXPECT_TRUE(text.IsEmpty());
    EXPECT_EQ(WritePrefPString(kType, id, "hello"), 0);
    EXPECT_EQ(ReadPrefPString(kType, id, text), 0);
    // The stored text is longer than the buffer and is cut to its three characters.
    EXPECT_EQ(text.View(), "hel");
    // A single byte 9 promises nine characters that do not follow.
    WritePrefByte(kType, id, 9);
    EXPECT_EQ(ReadPrefPString(kType, id, text), kPreferenceTooShort);
  }
}

TEST_F(PreferencesTest, ReplacesAndRemovesWholeResources) {
  // The shorter value must replace all 1000 bytes and leave no tail behind.
  const std::string first(1000, 'a');
  EXPECT_EQ(WritePrefResource(kType, 1, first.data(), 1000, kPreferencesFile), 0);
  EXPECT_EQ(WritePrefResource(kType, 1, "bcd", 3, kPreferencesFile), 0);
  EXPECT_EQ(TakePreferenceFailure(), 0);
  EXPECT_EQ(WritePrefResource(kType, 1, "bcd", -3, kPreferencesFile), kPreferenceTooShort);
  EXPECT_EQ(WritePrefResource(kType, 2, "bcd", 3, kPreferencesFile), 0);
  // A failure is kept until it is taken, even if later writes succeed; taking it resets it to 0.
  EXPECT_EQ(TakePreferenceFailure(), kPreferenceTooShort) << "the last one to succeed hides none";
  EXPECT_EQ(TakePreferenceFailure(), 0);
  const OwnedHandle read = ReadPrefResourceHandle(kType, 1, kPreferencesFile);
  ASSERT_NE(read, nullptr);
  EXPECT_EQ(std::string(*read, GetHandleSize(read.get())), "bcd");
  EXPECT_EQ(RemovePrefResource(kType, 1, kPreferencesFile), 0);
  // Removing what is already gone counts as success.
  EXPECT_EQ(RemovePrefResource(kType, 1, kPreferencesFile), 0);
  EXPECT_EQ(ReadPrefResourceHandle(kType, 1, kPreferencesFile), nullptr);
}

TEST_F(PreferencesTest, ResourcesOfOtherFilesDontCount) {
  // Goes to the file that is current, not to the preferences file. It has the same type and id, so
  // a search through all open files would find its 7 in place of the default.
  AddResource(NewHandleOf("\0\7", 2), kType, 1, nullptr);
  EXPECT_EQ(ReadPrefShort(kType, 1, 5), 5);
  EXPECT_EQ(WritePrefShort(kType, 1, 6), 0);
  // The write must not have changed the bytes of the other file either.
  EXPECT_EQ(**GetResource(kType, 1), 0);
  EXPECT_EQ((*GetResource(kType, 1))[1], 7);
}

TEST_F(PreferencesTest, NestedUseKeepsTheFileOpenAndCurrent) {
  const int16_t before = CurResFile();
  ASSERT_TRUE(OpenPrefsResFile());
  const int16_t file = CurResFile();
  EXPECT_NE(file, before);
  ASSERT_TRUE(OpenPrefsResFile());
  WritePrefShort(kType, 1, 6);
  // Ends only the inner of two uses, so the file stays open and current.
  ClosePrefsResFile();
  EXPECT_EQ(CurResFile(), file);
  EXPECT_NE(Get1Resource(kType, 1), nullptr);

  // Static so that the hook can read it without a capture.
  static ProcessNumber running = 1;
  gProcesses.Current = [] { return running; };
  running = 2;
  UseResFile(before);  // as the switch of processes does
  // The second process opens and closes the file for its own read, and finds its own current file
  // again afterwards.
  EXPECT_EQ(ReadPrefShort(kType, 1, 0), 6);
  EXPECT_EQ(CurResFile(), before);
  running = 0;
  UseResFile(file);
  EXPECT_NE(Get1Resource(kType, 1), nullptr) << "the other process left it open";
  // The last use ends here, which brings back the file that was current before the first one. The
  // extra call below must do nothing.
  ClosePrefsResFile();
  EXPECT_EQ(CurResFile(), before);
  ClosePrefsResFile();
  EXPECT_EQ(CurResFile(), before);
  gProcesses = Processes();
}

TEST_F(PreferencesTest, WindowPlacesBelongToTheUser) {
  OpenStructure();
  gStructure.CurrentUser = []() -> int16_t { return 3; };
  // Stored as four 16-bit numbers with the high byte first, in the order of the Rect.
  const beu16 place[] = {beu16(10), beu16(20), beu16(30), beu16(40)};
  // The id is the negated number of the user, 3, which also places it in the database.
  WritePrefResource("rex1"_4, -3, place, sizeof place, kStructurePreferences);
  Rect bounds;
  EXPECT_EQ(GetPrefRect("rex1"_4, bounds), 0);
  EXPECT_EQ(bounds, (Rect{10, 20, 30, 40}));
  // Nothing is stored for user 0, so the default window is filled in along with the error.
  gStructure.CurrentUser = []() -> int16_t { return 0; };
  EXPECT_EQ(GetPrefRect("rex1"_4, bounds), kPreferenceMissing);
  EXPECT_EQ(bounds, gSettings.defaultWindow);
}

TEST_F(PreferencesTest, DisplaySettingsComeFromPreferencesThenFromTheProgram) {
  InitDisplaySettings();
  EXPECT_EQ(gSettings.zeroDigits[0], '0');
  // Two 16-bit characters, 0x824F and 0x0030, take the place of the built-in zeros. This resource
  // belongs to the program, and the preference written below under the same type and id goes
  // before it.
  AddResource(NewHandleOf("\x82\x4F\0\x30", 4), "ZRNT"_4, 1, nullptr);
  InitDisplaySettings();
  EXPECT_EQ(gSettings.zeroDigits[0], 0x824F);
  EXPECT_EQ(gSettings.zeroDigits[1], '0');
  WritePrefLong("ZRNT"_4, 1, 0x00410042);
  InitDisplaySettings();
  EXPECT_EQ(gSettings.zeroDigits[0], 'A');

  OpenStructure();
  LoadDisplaySettings();
  EXPECT_EQ(gDisplaySettings[kShowsCustomDisplay], 1);
  EXPECT_EQ(gDisplaySettings[kCancelKey], 0x351B);
  WritePrefByte("SHCW"_4, -1, 0);
  WritePrefShort("DICS"_4, -1, kSortGerman);
  // Each key takes two 16-bit numbers, the key and its modifiers. The first pair is 0x0102 with
  // 0xFFFF, of which only the bits in 0x1B00 are kept.
  const std::string keys("\1\2\xFF\xFF\3\4\1\0\5\6\0\0", 12);
  WritePrefResource("KEYS"_4, -1, keys.data(), 12, kStructurePreferences);
  LoadDisplaySettings();
  EXPECT_EQ(gDisplaySettings[kShowsCustomDisplay], 0);
  EXPECT_EQ(gSettings.sortMode, kSortGerman);
  EXPECT_EQ(gDisplaySettings[kAddSubrecordKey], 0x0102);
  EXPECT_EQ(gDisplaySettings[kAddSubrecordKey + 1], 0x1B00) << "modifiers alone";
  EXPECT_EQ(gDisplaySettings[kAcceptKey + 1], 0x0100);
}

TEST_F(PreferencesTest, DamagedSettingsDoNoHarm) {
  OpenStructure();
  std::mt19937 random(1);
  const auto damage = [&](ResType type, int16_t id, PreferencePlace place) {
    // Starts from well-formed key settings and damages them anew for each resource; the fixed seed
    // makes a failing round repeatable.
    const std::string bytes = Damaged(std::string("\1\2\xFF\xFF\3\4\1\0\5\6\0\0", 12), random);
    WritePrefResource(type, id, bytes.data(), static_cast<int32_t>(bytes.size()), place);
  };
  for (int round = 0; round < 200; ++round) {
    for (const ResType type : {"ZRNT"_4, "SHDT"_4}) damage(type, 1, kPreferencesFile);
    for (const ResType type : {"DICS"_4, "PRPG"_4, "SHCW"_4, "KEYS"_4, "rex1"_4, kType})
      damage(type, -1, kStructurePreferences);
    InitDisplaySettings();
    LoadDisplaySettings();
    // Whatever was stored, a flag may only be 0 or 1 and modifiers may only have bits of 0x1B00.
    for (const int32_t flag : {kShowsCustomDisplay, kHidesPrintProgress})
      EXPECT_EQ(gDisplaySettings[flag] & ~1, 0);
    for (const int32_t key : {kAddSubrecordKey, kAcceptKey, kCancelKey})
      EXPECT_EQ(gDisplaySettings[key + 1] & ~0x1B00, 0) << "modifiers alone";
    EXPECT_LT(DigitOfCharacter(static_cast<int32_t>(random() % 0x10000)), 10);
    EXPECT_EQ(CompareTexts("same", "same"), kTextsEqual) << gSettings.sortMode;

    PStr<3> text;
    // Damage may or may not make a read fail, so either outcome is accepted, but a failed one must
    // leave the empty text or the default window.
    const bool hasText = ReadPrefPString(kType, -1, text) == 0;
    EXPECT_TRUE(hasText || text.IsEmpty());
    Rect bounds;
    const bool hasPlace = GetPrefRect("rex1"_4, bounds) == 0;
    EXPECT_TRUE(hasPlace || bounds == gSettings.defaultWindow);
  }
  // The damaged values would otherwise reach later tests through the global settings.
  gSettings = Settings();
}

}  // namespace
}  // namespace zv
