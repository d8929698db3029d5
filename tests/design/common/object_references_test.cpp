#include "design/common/object_references.h"

#include <gtest/gtest.h>

#include "design/common/named_tables.h"

namespace zv {
namespace {

// They may come from any program, by way of the clipboard.
TEST(ObjectAssetsTest, ReadWhatIsSoundOfStrangeBytes) {
  const auto asset = [](ResType type, size_t size) {
    return ObjectAsset{
        .reference = {type, 7}, .name = "Name", .bytes = std::string(size, 'x'), .settings = "s"};
  };
  const auto whole = static_cast<size_t>(kStyleTable.shape.entry);
  const ObjectAssets assets{.origin = 5,
                            .assets = {asset("HEZv"_4, 3), asset("Stlx"_4, whole),
                                       asset("Stlx"_4, 10), asset("CODE"_4, 3)}};
  const std::string bytes = assets.Write();
  const ObjectAssets read = ObjectAssets::Read(bytes);
  ASSERT_EQ(read.assets.size(), 2u);
  EXPECT_EQ(read.origin, 5u);
  EXPECT_EQ(read.assets[0].bytes, "xxx");
  EXPECT_EQ(read.assets[1].name.View(), "Name");
  for (size_t size = 0; size < bytes.size(); ++size)
    EXPECT_LE(ObjectAssets::Read(std::string_view(bytes).substr(0, size)).assets.size(), 2u);
}

}  // namespace
}  // namespace zv
