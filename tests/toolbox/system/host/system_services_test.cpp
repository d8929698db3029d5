/*
 * Tests the services that the toolbox gets from its host: system version, clock, random numbers,
 * character classes, file and colour dialogs, inline input and regional formats. Dialogs are never
 * shown to a user: a test queues the answer with UiAnswer before the call that asks. What a
 * service reads from resources is built in memory with ByteWriter and added to the current
 * resource file before the service is used.
 */
#include "toolbox/system/host/system_services.h"

#include <cstring>

#include "platform/base/clock.h"
#include "platform/base/numbers.h"
#include "platform/files/intl_records.h"
#include "platform/ui/text_services.h"
#include "platform/ui/ui_test.h"
#include "tests/toolbox/core/test_resources.h"
#include "tests/toolbox/system/files/files_fixture.h"
#include "toolbox/core/startup.h"
#include "toolbox/system/files/file_types.h"
#include "toolbox/system/files/mac_resource_file.h"
#include "toolbox/system/host/regional_settings.h"

namespace zv {
namespace {

TEST(SystemServicesTest, DescribeTheSystem) {
  EXPECT_EQ(VSystem::GetOSVersion(), 0x104B);
  EXPECT_TRUE(VSystem::HasQuickTime());
  const auto program = VSystem::GetApplicationFile();
  ASSERT_TRUE(program);
  EXPECT_TRUE(program->Exists());

  TestClock("2024-02-29 13:05:07");  // a Thursday
  const VSystem::LocalDateTime now = VSystem::GetLocalDateTime();
  // Packing the parts into one decimal number compares the whole date at once, here 20240229.
  EXPECT_EQ(now.year * 10000 + now.month * 100 + now.day, 20240229);
  EXPECT_EQ(now.hour * 10000 + now.minute * 100 + now.second, 130507);
  EXPECT_EQ(now.dayOfWeek, 4);
}

// The resources are opened and the services installed before ToolboxInit, and the type table is
// asked afterwards.
TEST(SystemServicesTest, KnowTheProgramsDocuments) {
  ASSERT_NE(OpenProgramResources(), -1);
  InstallSystemServices();
  ToolboxInit(nullptr);
  EXPECT_EQ(gFileTypes.TypeOfExtension("ZCT\0"_4), "CTDC"_4);
  const VStr<31> page("page.htm");
  // The platform type alone would say plain text. The extension in the name makes it more precise.
  EXPECT_EQ(gFileTypes.TypeOfPlatformType("TEXT"_4, false, &page), "HTML"_4);
  ToolboxShutdown();
}

TEST(SystemServicesTest, GiveRandomNumbersInARange) {
  SetRandomSeed(1);
  // The upper end is excluded, so -2 to 3 has five values, and adding 2 turns them into the places
  // 0 to 4. The fixed seed makes the 200 draws the same in each run.
  bool seen[5] = {};
  for (int i = 0; i < 200; ++i) {
    const int32_t number = VSystem::RandomInRange(-2, 3);
    ASSERT_GE(number, -2);
    ASSERT_LT(number, 3);
    seen[number + 2] = true;
  }
  for (const bool one : seen) EXPECT_TRUE(one);
  EXPECT_EQ(VSystem::RandomInRange(7, 7), 7);
  EXPECT_GE(VSystem::RandomInRange(INT32_MIN, INT32_MAX), INT32_MIN);  // the distance has 33 bits
}

TEST(SystemServicesTest, TellCharactersOfNames) {
  // Each string lists the classes from 0 to 6 that the character belongs to. Class 6 is asked for
  // too, though none of these samples is in it.
  const struct {
    int character;
    const char* classes;
  } kCases[] = {
      {'\t', "0"},    {'\n', ""},     {' ', "0"},    {127, ""},   {'7', "0135"},
      {'_', "01234"}, {'Z', "01234"}, {0x8E, "012"}, {0xA0, "0"}, {0xAE, "012"},
      {0xCF, "012"},  {0xD0, "0"},    {'@', "0"},    {'`', "0"},
  };
  for (const auto& expected : kCases) {
    std::string classes;
    for (char which = '0'; which <= '6'; ++which) {
      // The cast keeps codes from 128 up, such as 0x8E, positive.
      if (VSystem::IsCharOfClass(static_cast<uint8_t>(expected.character), which - '0'))
        classes += which;
    }
    EXPECT_EQ(classes, expected.classes) << expected.character;
  }
}

// Adds scripted dialogs and a file type of the program's own to the file fixture.
class SystemDialogsTest : public FilesTest {
 protected:
  void SetUp() override {
    FilesTest::SetUp();
    UiTestStart();
    OpenTestResources();
    InstallSystemServices();
    // The map has to be among the resources when the toolbox starts.
    AddFileMap();
    ToolboxInit(nullptr);
  }
  void TearDown() override {
    ToolboxShutdown();
    // Asked after the shutdown, so that trouble with dialogs during it counts as well.
    EXPECT_EQ(UiFailure(), "");
    FilesTest::TearDown();
  }

  // One entry ties the program's type "CSV1" to the platform type "TEXT" and the extension "csv",
  // which is filled up to four characters with a blank.
  static void AddFileMap() {
    ByteWriter map;
    map.U16(1);
    for (const OSType code : {"CSV1"_4, "TEXT"_4, "csv "_4}) map.U32(code);
    map.U16(0);
    AddResource(NewHandleOf(map.Data(), map.Size()), "FMAP"_4, 128, nullptr);
  }

  // With one format, found by its name.
  static void AddDialog(ResType type) {
    // Strings take a slot of fixed size whatever their length, so what follows them stays at a
    // fixed place.
    constexpr size_t kReferenceSlot = 32;
    ByteWriter dialog;
    dialog.U16(0);
    dialog.U32(0xFFFFFFFF);  // anywhere
    dialog.PStringSlot("Choose", kReferenceSlot);
    dialog.U16(1);
    dialog.U16(1);
    dialog.PStringSlot("Values", kReferenceSlot);
    dialog.U32("CSV1"_4);
    // A dialog for saving also carries the type and the creator for the new file. The test finds
    // "ZV 1" again as the creator of b.csv.
    if (type == "FPUT"_4) dialog.U32("CSV1"_4), dialog.U32("ZV 1"_4);
    if (type == "FGET"_4) dialog.U16(0);
    AddResource(NewHandleOf(dialog.Data(), dialog.Size()), type, 600, "Values"_p);
  }
};

TEST_F(SystemDialogsTest, AskForFilesOfTheProgramsTypes) {
  EXPECT_EQ(gFileTypes.PlatformTypeOf("CSV1"_4), "TEXT"_4);
  AddDialog("FGET"_4);
  AddDialog("FPUT"_4);
  // AddResource put both dialogs into the current file, so that is the one to search. They share
  // the name and the number 600 and differ in their resource type.
  VMacResFile resources(CurResFile());
  const VStr<31> name("Values");

  Write("a.csv");
  UiAnswer("file", fDisk + "/a.csv");
  OSType type = 0;
  auto file = VSystem::GetFileDialogByName(resources, name, &type, fFolder.get());
  ASSERT_TRUE(file);
  EXPECT_EQ(PathBelow(*file), "a.csv");
  EXPECT_EQ(type, "CSV1"_4);

  UiAnswer("file", fDisk + "/b.csv");
  file = VSystem::PutFileDialogByName(VStr<31>("b"), resources, name, &type);
  ASSERT_TRUE(file);
  EXPECT_EQ(PathBelow(*file), "b.csv");
  EXPECT_EQ(file->GetCreator(), "ZV 1"_4);

  UiAnswer("file", "cancel");
  // Even a cancelled dialog sets the type, so the 0 given here comes back as the dialog's one
  // format.
  type = 0;
  EXPECT_FALSE(VSystem::GetFileDialog(resources, 600, &type));
  EXPECT_EQ(type, "CSV1"_4);
}

TEST_F(SystemDialogsTest, PickColours) {
  // The answers are written red, green, blue, the value holds blue in its highest byte. "112233"
  // is therefore the colour already set and counts as no change, while "FF8000" becomes 0x0080FF.
  uint32_t color = 0x332211;  // blue, green, red
  UiAnswer("color", "112233");
  EXPECT_FALSE(VSystem::PickColor(color));
  UiAnswer("color", "cancel");
  EXPECT_FALSE(VSystem::PickColor(color));
  EXPECT_EQ(color, 0x332211u);
  UiAnswer("color", "FF8000");
  EXPECT_TRUE(VSystem::PickColor(color));
  EXPECT_EQ(color, 0x0080FFu);
}

// The argument says whether to act by force. Without it, activating leaves another document active
// and deactivating leaves ours active. The same document of ours is expected to come back each
// time, so its address can be compared.
TEST_F(SystemDialogsTest, LeaveInlineInputToWhoeverHasIt) {
  VSystem::ActivateInlineInput(false);
  TSMDocument* const ours = TSMGetActiveDocument();
  EXPECT_NE(ours, nullptr);
  VSystem::DeactivateInlineInput(false);
  EXPECT_EQ(TSMGetActiveDocument(), ours);
  VSystem::DeactivateInlineInput(true);
  EXPECT_EQ(TSMGetActiveDocument(), nullptr);

  TSMDocument* editor;
  ASSERT_EQ(NewTSMDocument("udoc"_4, &editor), 0);
  ActivateTSMDocument(editor);
  VSystem::ActivateInlineInput(false);
  EXPECT_EQ(TSMGetActiveDocument(), editor);
  VSystem::ActivateInlineInput(true);
  EXPECT_EQ(TSMGetActiveDocument(), ours);
  DeleteTSMDocument(editor);
}

TEST(RegionalSettingsTest, AreThoseOfTheSystem) {
  // A fatal failure inside a helper ends just the helper. This makes it end the test too.
  ASSERT_NO_FATAL_FAILURE(OpenTestResources());
  Intl0Record record{};
  record.decimalPoint = ',';
  record.thousandsSeparator = '.';
  record.dateSeparator = '-';
  record.timeSeparator = 'h';
  record.dateOrder = kDayMonthYear;
  // Three letters leave the last byte zero, while the evening text uses all four and begins with a
  // blank. The times below must be read right with either form.
  std::memcpy(record.morning, "mat", 3);
  std::memcpy(record.evening, " soi", 4);
  AddResource(NewHandleOf(&record, sizeof record), "itl0"_4, 0, nullptr);
  // The settings are loaded once the record is in place; the conversions below then go by it.
  VSystem::LoadIntlSettings();
  EXPECT_EQ(VStr<31>("1,5").GetReal(), 1.5);
  EXPECT_EQ(VStr<31>("3-4-2005").GetDate(), (DateRecord{3, 4, 2005}));
  EXPECT_EQ(VStr<31>("1h30 mat").GetTime(), 90 * 60);
  // The evening text adds twelve hours: 1h30 becomes 13:30, which is 48600 seconds.
  EXPECT_EQ(VStr<31>("1h30 soi").GetTime(), (13 * 60 + 30) * 60);
}

}  // namespace
}  // namespace zv
