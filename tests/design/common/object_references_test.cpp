/*
 * Checks how the styles and formats that objects refer to travel with them into another structure.
 * They are collected, written as bytes and read again; TakeAssets then stores them or finds equal
 * ones, and Apply makes the objects refer to what they have become.
 */
#include "design/common/object_references.h"

#include <gtest/gtest.h>

#include "data/assets/style_sheets.h"
#include "design/common/named_tables.h"
#include "tests/data/pseudores/structure_fixture.h"

namespace zv {
namespace {

// They may come from any program, by way of the clipboard.
TEST(ObjectAssetsTest, ReadWhatIsSoundOfStrangeBytes) {
  const auto asset = [](ResType type, size_t size) {
    return ObjectAsset{
        .reference = {type, 7}, .name = "Name", .bytes = std::string(size, 'x'), .settings = "s"};
  };
  const auto whole = static_cast<size_t>(kStyleTable.shape.entry);
  // Two of the four survive: the first and the style of full size. The style of ten bytes is too
  // short for an entry, and the last type isn't accepted.
  const ObjectAssets assets{.origin = 5,
                            .assets = {asset("HEZv"_4, 3), asset("Stlx"_4, whole),
                                       asset("Stlx"_4, 10), asset("CODE"_4, 3)}};
  const std::string bytes = assets.Write();
  const ObjectAssets read = ObjectAssets::Read(bytes);
  ASSERT_EQ(read.assets.size(), 2u);
  EXPECT_EQ(read.origin, 5u);
  EXPECT_EQ(read.assets[0].bytes, "xxx");
  EXPECT_EQ(read.assets[1].name.View(), "Name");
  // Bytes cut off at any place must still be read without trouble and never give more than the
  // sound two.
  for (size_t size = 0; size < bytes.size(); ++size)
    EXPECT_LE(ObjectAssets::Read(std::string_view(bytes).substr(0, size)).assets.size(), 2u);
}

class TakenAssetsTest : public StructureResourcesTest {
 protected:
  static void TakeStyle() {
    StyleSheetEntry style{};
    style.mark = kStyleSheetMark;
    style.fonts[kHere].size = 12;
    // The number 77 is the one it had where it came from; the result maps it to the number it has
    // here.
    const ObjectReference before{kStyleTable.type, 77};
    const std::string bytes(reinterpret_cast<const char*>(&style), sizeof style);
    const AssetNumbers numbers = TakeAssets(
        {.origin = 0,
         .assets = {{.reference = before, .name = "Heading", .bytes = bytes, .settings = {}}}});
    ASSERT_TRUE(numbers.now.contains(before));
    const std::vector<NamedEntry> styles = ListNamedEntries(kStyleTable);
    ASSERT_FALSE(styles.empty());
    // The style is the last entry both for the one who adds it and for the one who finds it there.
    EXPECT_EQ(numbers.now.at(before).reference.id, styles.back().id);
    EXPECT_EQ(styles.back().name.View(), "Heading");
  }
};

TEST_P(TakenAssetsTest, TwoDesignersWhoTakeTheSameAtOnceShareIt) {
  Disconnect();
  const OtherProgram other(*this, {TakeStyle});
  Connect();
  const size_t before = ListNamedEntries(kStyleTable).size();
  other.DoNext();
  // The other program has stored the same style since the count, so this call must find that one:
  // one entry more, not two.
  TakeStyle();
  EXPECT_EQ(ListNamedEntries(kStyleTable).size(), before + 1);
}

TEST_P(TakenAssetsTest, FormatsComeAlongAndReplaceNoOther) {
  const auto arrive = [](PView pattern) {
    auto phone = std::make_shared<FieldObject>();
    phone->format = "|phone";  // names are found whatever their case
    std::vector<ObjectRef> objects = {phone};
    const ObjectReference named = ListReferences(objects).front();
    const ObjectAsset format{
        .reference = named, .name = "Phone", .bytes = std::string(pattern), .settings = {}};
    // Goes through the bytes and back, as a real transfer does, before the field is made to refer
    // to the result.
    TakeAssets(ObjectAssets::Read(ObjectAssets{.origin = 0, .assets = {format}}.Write()))
        .Apply(objects);
    // Collecting again shows that the name now in the field leads to the pattern that came with
    // it.
    const auto collected = CollectAssets(objects).assets;
    EXPECT_EQ(collected.size(), 1u);
    EXPECT_EQ(collected.empty() ? "" : collected.front().bytes, pattern);
    return std::string(static_cast<const FieldObject&>(*objects.front()).format.View());
  };
  // The first arrival stores the format and the second finds it, so the field keeps its spelling.
  // Another pattern under the same name is stored as "Phone 2", and the fourth arrival finds that
  // one: two formats in all.
  EXPECT_EQ(arrive("###-####"), "|phone");
  EXPECT_EQ(arrive("###-####"), "|phone");
  EXPECT_EQ(arrive("## ## ##"), "|Phone 2");
  EXPECT_EQ(arrive("## ## ##"), "|Phone 2");
  EXPECT_EQ(ListNamedEntries(kFormatTable).size(), 2u);
}

INSTANTIATE_TEST_SUITE_P(Server, TakenAssetsTest, testing::Values(std::vector<std::string>{}));

}  // namespace
}  // namespace zv
