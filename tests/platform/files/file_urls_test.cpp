/*
 * Checks that file URLs convert between slash paths and colon paths without loss, and that they
 * lead to file references and back. URLOf and PathOf wrap the calls for the two directions, and
 * the fixture writes one file whose name holds a percent sign, a space and an accented letter. The
 * last test looks at the bundle and the computer's name instead.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "platform/base/core_foundation.h"
#include "platform/files/catalog.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

CFOwned<CFURL> URLOf(const std::string& path, CFURLPathStyle style = kCFURLPOSIXPathStyle) {
  return CFURLCreateWithFileSystemPath(
      CFStringCreateWithCString(path.c_str(), kTextEncodingUTF8).get(), style);
}

std::string PathOf(const CFURL* url, CFURLPathStyle style = kCFURLPOSIXPathStyle) {
  std::string path;
  EXPECT_TRUE(TextFromUnicode(CFURLCopyFileSystemPath(url, style)->text, kTextEncodingUTF8, path));
  return path;
}

class FileURLs : public testing::Test {
 protected:
  const std::string fFolder = std::filesystem::canonical(TestHomeFolder()).string();
  const std::string fFile = fFolder + "/50% é.txt";

  void SetUp() override { std::ofstream(fFile) << "content"; }
};

TEST_F(FileURLs, NameFilesInBothStyles) {
  const CFOwned<CFURL> url = URLOf(fFile);
  const std::string colonPath = PathOf(url.get(), kCFURLHFSPathStyle);
  EXPECT_TRUE(colonPath.ends_with(":50% é.txt")) << colonPath;
  EXPECT_EQ(PathOf(URLOf(colonPath, kCFURLHFSPathStyle).get()), fFile);

  FSRef ref;
  ASSERT_TRUE(CFURLGetFSRef(url.get(), &ref));
  EXPECT_EQ(PathOf(CFURLCreateFromFSRef(ref).get()), fFile);

  // Extra slashes at the end are dropped. An empty path gives no URL, nor does a colon path whose
  // volume is unknown.
  EXPECT_EQ(URLOf("/")->path, "/");
  EXPECT_EQ(URLOf(fFolder + "//")->path, fFolder);
  EXPECT_EQ(URLOf(""), nullptr);
  EXPECT_EQ(URLOf("No such disk:file", kCFURLHFSPathStyle), nullptr);
}

TEST_F(FileURLs, NameWhatDoesNotExist) {
  const std::string missing = fFolder + "/new/a:b";  // ":" on disk is "/" in a colon path
  const CFOwned<CFURL> url = URLOf(missing);
  // Neither the folder nor the file exists, so the conversion can't depend on finding the item;
  // only the reference needs a real file.
  const std::string colonPath = PathOf(url.get(), kCFURLHFSPathStyle);
  EXPECT_TRUE(colonPath.ends_with(":new:a/b")) << colonPath;
  EXPECT_EQ(URLOf(colonPath, kCFURLHFSPathStyle)->path, missing);
  FSRef ref;
  EXPECT_FALSE(CFURLGetFSRef(url.get(), &ref));
}

TEST_F(FileURLs, TestsRunOutOfTheApplicationsFolder) {
  const CFBundle* bundle = CFBundleGetMainBundle();
  ASSERT_NE(bundle, nullptr);
  EXPECT_TRUE(CFBundleCopyResourcesDirectoryURL(bundle)->path.ends_with(
      "/ZvClient.app/Contents/Resources"));
  EXPECT_FALSE(CSCopyMachineName()->text.empty());
}

}  // namespace
}  // namespace zv
