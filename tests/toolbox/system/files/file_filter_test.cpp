/*
 * Tests how files are matched to the formats of a dialog, by platform type or by name extension,
 * and how those formats are read from resources. The global gFileTypes translates between the
 * program's types, platform types and extensions. Filters look types up there and register made-up
 * ones for as long as a dialog needs them. The fixture therefore resets the registry around each
 * test. Resource data is built byte by byte, with records cut short on purpose.
 */
#include "toolbox/system/files/file_filter.h"

#include <random>

#include "platform/base/bytes.h"
#include "tests/toolbox/system/files/files_fixture.h"
#include "toolbox/system/files/dialog_filter.h"
#include "toolbox/system/files/file_types.h"
#include "toolbox/system/files/mac_resource_file.h"
#include "toolbox/system/files/picture_services.h"

namespace zv {
namespace {

// Extension codes are upper case and padded with zero bytes: 54 58 54 00 is "TXT" and a zero.
constexpr OSType kTxt = 0x54585400, kCsv = 0x43535600;

class FileFilters : public FilesTest {
 protected:
  void SetUp() override {
    FilesTest::SetUp();
    gFileTypes = {};
    // Extensions may be registered with a leading dot or a trailing space; both are normalized, as
    // ReadExtensions checks.
    gFileTypes.Register("TEXT"_4, ".txt"_4, "TEXT"_4);
    gFileTypes.Register("CSV1"_4, "csv "_4, "TEXT"_4);
    gFileTypes.Register("DOC1"_4, ".zvd"_4, "docs"_4);
  }
  void TearDown() override {
    gFileTypes = {};
    FilesTest::TearDown();
  }
};

TEST_F(FileFilters, ReadExtensions) {
  // In these names the leftmost dot with at most five characters behind it starts the extension,
  // of which four are kept in capitals. "a.b.txt" has "b.txt" behind its first dot, giving "B.TX".
  // In "archive.tar.gz" the six characters of "tar.gz" are too many, so "gz" counts. "abcdef" is
  // too long and gives 0.
  const std::pair<const char*, OSType> kNames[] = {
      {"report.html", "HTML"_4},
      {"archive.tar.gz", 0x475A0000},
      {"file.abcdef", 0},
      {"file.abcde", "ABCD"_4},
      {"a.b.txt", "B.TX"_4},
      {"README", 0},
      {"a.", 0},
      {"", 0},
  };
  for (const auto& [name, code] : kNames)
    EXPECT_EQ(GetExtensionCodeOfName(Text(name)), code) << name;
  EXPECT_EQ(NormalizeExtensionCode(".txt"_4), kTxt);
  EXPECT_EQ(NormalizeExtensionCode("csv "_4), kCsv);
}

TEST_F(FileFilters, TranslateTypes) {
  EXPECT_EQ(gFileTypes.PlatformTypeOf("CSV1"_4), "TEXT"_4);
  EXPECT_EQ(gFileTypes.PlatformTypeOf("none"_4), 0u);
  EXPECT_EQ(gFileTypes.PlatformTypeOf(kAnyFileType), kAnyFileType);
  const VText csv = Text("data.csv"), other = Text("data.log");
  // Two registered types share the platform type "TEXT", so the name decides: .csv gives CSV1, and
  // .log, which nobody registered, gives TEXT. Passing true keeps the extension out of the choice.
  EXPECT_EQ(gFileTypes.TypeOfPlatformType("TEXT"_4, false, &csv), "CSV1"_4);
  EXPECT_EQ(gFileTypes.TypeOfPlatformType("TEXT"_4, true, &csv), "TEXT"_4);
  EXPECT_EQ(gFileTypes.TypeOfPlatformType("TEXT"_4, false, &other), "TEXT"_4);
  EXPECT_EQ(gFileTypes.TypeOfPlatformType("docs"_4), "DOC1"_4);
  EXPECT_EQ(gFileTypes.TypeOfPlatformType("none"_4), 0u);
}

TEST_F(FileFilters, AreReadFromTheProgramsMap) {
  VMacResFile file(VFile(Path("map")), true);
  // The second record is cut short.
  file.AddResource("FMAP"_4, 1, {}, "\0\2ONE1one .abc\x80\0TWO2tw", 22);
  gFileTypes.Load(file);
  EXPECT_EQ(gFileTypes.TypeOfExtension("ABC\0"_4), "ONE1"_4);
  EXPECT_TRUE(gFileTypes.IsStationery("ONE1"_4));
  EXPECT_FALSE(gFileTypes.IsRegistered("TWO2"_4));
}

TEST_F(FileFilters, AcceptFilesByTypeOrExtension) {
  const VFileFilter csv(Text("Values"), "CSV1"_4), text(Text("Texts"), "TEXT"_4),
      unknown(Text("Unknown"), "none"_4);
  VFileDialogFilter byExtension;
  byExtension.AddExtensionMatchedType("CSV1"_4);
  // A type of 0 leaves the name to decide. With the dialog that matches CSV1 by extension, a.txt
  // is refused although its platform type fits. A filter for an unregistered type accepts the file
  // whatever its type.
  const struct {
    const VFileFilter& filter;
    const char* name;
    OSType type;
    const VFileDialogFilter* dialog;
    bool accepts;
  } kCases[] = {
      {csv, "a.csv", "TEXT"_4, &byExtension, true},
      {csv, "a.txt", "TEXT"_4, &byExtension, false},
      {csv, "a long name of more than forty characters.csv", 0, nullptr, true},
      {csv, "a.txt", 0, nullptr, false},
      {text, "a.csv", "TEXT"_4, nullptr, true},
      {text, "a.zvd", "docs"_4, nullptr, false},
      {unknown, "a.zvd", "docs"_4, nullptr, true},
  };
  for (const auto& [filter, name, type, dialog, accepts] : kCases)
    EXPECT_EQ(filter.AcceptsFile(Text(name), type, dialog), accepts) << name;
  EXPECT_EQ(unknown.GetDefaultType(), "none"_4);

  Write("b.csv");
  FSRef ref;
  ASSERT_TRUE(PathToFSRef(Path("b.csv"), &ref));
  EXPECT_TRUE(csv.AcceptsItem(ref));
  EXPECT_FALSE(VFileFilter(Text(""), "DOC1"_4).AcceptsItem(ref));
}

// A type made for two dialogs that are open at once stays until both are gone.
TEST_F(FileFilters, MakeTypesForTheirDialogs) {
  VArrayLong types(2);
  types.FromLong("odd1"_4, 1);
  types.FromLong(kAnyFileType, 2);
  VArrayString descriptions;
  for (const char* text : {"Odd", "All"})
    descriptions.AppendObject(std::make_unique<VText>(Text(text)));
  auto first = std::make_unique<VGetFileDialogFilter>(types, descriptions, 0);
  auto second = std::make_unique<VGetFileDialogFilter>(types, descriptions, 0);
  // "odd1" is not registered, so the first dialog makes a type for it and the second shares that
  // type. kAnyFileType needs none and is used as it is.
  const OSType made = first->GetFilter(1)->GetDefaultType();
  EXPECT_EQ(gFileTypes.PlatformTypeOf(made), "odd1"_4);
  EXPECT_EQ(first->GetFilter(2)->GetDefaultType(), kAnyFileType);
  first.reset();
  EXPECT_EQ(gFileTypes.TypeOfPlatformType("odd1"_4), made);
  VPutFileDialogFilter third(types, descriptions, 1, "ZV 1"_4);
  // The save dialog gets a type of its own, so keeping it open does not keep the shared one
  // registered.
  EXPECT_NE(third.GetFilter(1)->GetDefaultType(), made);
  EXPECT_EQ(third.GetFilter(1)->GetTypes().at(0).creator, "ZV 1"_4);
  second.reset();
  EXPECT_FALSE(gFileTypes.IsRegistered(made));
}

TEST_F(FileFilters, AreDescribedByResources) {
  VMacResFile file(VFile(Path("file")), true);
  ByteWriter get;
  // A header of 40 bytes with flags, message and current filter comes first, then the 16-bit
  // number of filters. A filter takes 32 bytes of description, 4 of type and 2 for the number of
  // further types, which follow at 4 bytes each.
  get.U8(0x20 | 0x01);
  get.U8(0);
  get.U16(7);
  get.U16(static_cast<uint16_t>(-1));
  get.PStringSlot("Which?", 32);
  get.U16(9);  // there is no such filter
  // Three filters are announced, but the third ends after its description and is dropped, leaving
  // two.
  get.U16(3);
  get.PStringSlot("Documents", 32);
  get.U32("DOC1"_4);
  get.U16(2);
  get.U32("CSV1"_4);
  get.U32("docs"_4);  // a platform type
  get.PStringSlot("Pictures", 32);
  // This type stands for the picture types that gPictureServices lists, so the filter ends up with
  // two types though it names no further ones.
  get.U32("grip"_4);
  get.U16(0);
  get.PStringSlot("Cut short", 32);
  file.AddResource("FGET"_4, 1, {}, get.Data(), static_cast<int32_t>(get.Size()));

  static constexpr PictureFileType kPictures[] = {{"PNGf"_4, "png "_4}, {"docs"_4, "xyz "_4}};
  gPictureServices.FileTypes = [] { return std::span<const PictureFileType>(kPictures); };
  {
    const VGetFileDialogFilter filter(file, 1);
    EXPECT_TRUE(filter.options.allowPreviews);
    EXPECT_TRUE(filter.options.allowMultipleFiles);
    EXPECT_FALSE(filter.options.translation);
    EXPECT_TRUE(filter.GetMessage().EqualsCString("Which?"));
    EXPECT_EQ(filter.GetCurrentFilter(), 1);
    ASSERT_EQ(filter.GetFilters().size(), 2u);
    const auto& documents = filter.GetFilter(1)->GetTypes();
    // Its own type and two further ones make three. DOC1 comes in both directly and through
    // "docs", and such duplicates are not merged.
    ASSERT_EQ(documents.size(), 3u);
    EXPECT_EQ(documents[2].type, "DOC1"_4);
    const auto& pictures = filter.GetFilter(2)->GetTypes();
    ASSERT_EQ(pictures.size(), 2u);
    EXPECT_EQ(gFileTypes.ExtensionOf(pictures[0].type), 0x504E4700u);
    EXPECT_TRUE(filter.MatchesTypeByExtension(pictures[0].type));
    // "docs" already belongs to DOC1, so that registered type is used and nothing is made for "xyz
    // ".
    EXPECT_EQ(pictures[1].type, "DOC1"_4);
  }
  // The type made for PNG went away with the filter, which is why the filter lives in a block of
  // its own.
  EXPECT_EQ(gFileTypes.TypeOfExtension(0x504E4700), 0u);
  gPictureServices = {};

  ByteWriter put;
  put.U8(0x80);
  put.Zeros(1 + 4 + 32);
  put.U16(0);
  put.U16(1);
  // A description of this form points to a string list: string 1 of list 77, which is "Forms". The
  // three types after it make a save filter 32 + 3 * 4 = 44 bytes long.
  put.PStringSlot(":77,1", 32);
  put.U32("over"_4);
  put.U32("DOC1"_4);
  put.U32("ZV 1"_4);
  file.AddResource("FPUT"_4, 2, {}, put.Data(), static_cast<int32_t>(put.Size()));
  file.AddResource("STR#"_4, 77, {}, "\0\1\5Forms", 8);
  VPutFileDialogFilter filter(file, 2);
  EXPECT_FALSE(filter.options.noMenuForOneFilter);
  ASSERT_NE(filter.GetFilter(1), nullptr);
  EXPECT_TRUE(filter.GetFilter(1)->GetDescription().EqualsCString("Forms"));
  EXPECT_EQ(filter.GetChosenDefaultType(), 0u);  // no filter is the current one
  filter.SetPickedFilter(1);
  EXPECT_EQ(filter.GetChosenDefaultType(), "over"_4);

  // There is no FPUT resource 3, so this shows the default, which the flags of resource 2 switched
  // off.
  EXPECT_TRUE(VPutFileDialogFilter(file, 3).options.noMenuForOneFilter);
}

// Whatever bytes the resources hold, only whole records count.
TEST_F(FileFilters, SurviveDamagedResources) {
  VMacResFile file(VFile(Path("file")), true);
  // The fixed seed gives the same bytes in each run, so a failure can be repeated.
  std::mt19937 random(1);
  for (int round = 0; round < 500; ++round) {
    std::string bytes(random() % 200, '\0');
    // Even rounds use bytes from 0 to 3, which keeps 16-bit counts small enough to be met now and
    // then; odd rounds use the full range.
    for (char& byte : bytes) byte = static_cast<char>(random() % (round % 2 ? 256 : 4));
    for (const ResType type : {"FGET"_4, "FPUT"_4, "FMAP"_4, "STR#"_4})
      file.AddResource(type, 1, {}, bytes.data(), static_cast<int32_t>(bytes.size()));
    const VGetFileDialogFilter get(file, 1);
    const VPutFileDialogFilter put(file, 1);
    // An open filter needs at least 38 bytes and a save filter 44, and both resources hold the
    // same bytes. Together they can thus account for at most twice the size.
    EXPECT_LE(get.GetFilters().size() * 38 + put.GetFilters().size() * 44, 2 * bytes.size());
    // A registry of its own keeps the random types out of gFileTypes.
    FileTypes types;
    types.Load(file);
    const auto list = file.GetStringList(1);
    // Even an empty string takes its length byte, so there cannot be more strings than bytes.
    EXPECT_LE(list ? list->GetCount() : 0, std::ssize(bytes));
  }
}

}  // namespace
}  // namespace zv
