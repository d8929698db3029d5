/*
 * Asks for special folders by number and compares their paths with the layout around a moved test
 * program and the preferences in the test's home folder. The fixture moves the program and names a
 * server first, since the folders depend on both. A ClientLocal folder beside the application
 * changes the outcome, so only the test about it makes one.
 */
#include "shell/base/locations.h"

#include <filesystem>

#include "tests/support/program_place.h"
#include "tests/toolbox/core/test_resources.h"
#include "tests/toolbox/system/files/files_fixture.h"

namespace zv {
namespace {

std::string PathOf(int32_t kind, bool create = false) {
  const auto folder = GetSpecialLocation(kind, create);
  VText path;
  // A folder that isn't found and one without a path both give "none".
  return folder && folder->GetPosixPath(path) ? Utf8(path) : "none";
}

class LocationsTest : public testing::Test {
 protected:
  void SetUp() override {
    OpenTestResources();
    fApplication = MoveTestProgram();
    fShared = fApplication + "/ClientLocal";
    SetLocationServer("Sales: 2004", "10.0.0.1:19812");
  }

  std::string fApplication, fShared;
  const std::string fPreferences = TestHomeFolder() + "/.config/Zv";
};

TEST_F(LocationsTest, LieAroundTheProgram) {
  EXPECT_EQ(PathOf(kExecutableFolder), fApplication + "/ZvClient.app/Contents/Linux");
  EXPECT_EQ(PathOf(kExtensionsFolder), fApplication + "/ZvClient.app/Contents/Zv Extensions");
  for (const int32_t kind : {-1, 2, 4, 7, 26, int32_t{kTemporaryFolder}})
    EXPECT_EQ(PathOf(kind), "none") << kind;
}

TEST_F(LocationsTest, EachServerHasAFolder) {
  EXPECT_EQ(PathOf(kPluginCacheFolder), "none");
  // Colons and dots of the server's name and address become underscores, so that the two together
  // make one folder name.
  const std::string server = fPreferences + "/Sales_ 2004_10_0_0_1_19812";
  EXPECT_EQ(PathOf(kPluginCacheFolder, true), server + "/Plugins/Cache");
  EXPECT_EQ(PathOf(kOwnPluginsFolder, true), server + "/Zv/Plugins");
  EXPECT_EQ(PathOf(kMacPluginsFolder, true), server + "/MacZvX");
  EXPECT_EQ(PathOf(kFavoritesFolder, true), fPreferences + "/Favorites");
  // Neither the group nor others may write to the folder.
  EXPECT_EQ(std::filesystem::status(server).permissions() & std::filesystem::perms(0022),
            std::filesystem::perms::none);
}

TEST_F(LocationsTest, AFolderBesideTheApplicationServesAll) {
  std::filesystem::create_directory(fShared);
  // This call also writes the preferences with their default values, so it has to come before they
  // are read.
  EXPECT_EQ(PathOf(kClientLocalFolder), fShared);
  const std::string prefs = fShared + "/ClientLocalPrefs.xml";
  std::ifstream written(prefs);
  const std::string text{std::istreambuf_iterator<char>(written), {}};
  EXPECT_NE(text.find("<UseHierarchy>False</UseHierarchy>"), std::string::npos) << text;
  EXPECT_NE(text.find("<RequestClientLog>0</RequestClientLog>"), std::string::npos);

  const std::string server = fShared + "/Sales_ 2004_10_0_0_1_19812";
  // With the hierarchy switched on, each server has a folder of its own in the shared one.
  // Preferences that can't be read lead there too.
  for (const char* file : {"<ClientLocal><UseHierarchy>True</UseHierarchy></ClientLocal>", "<"}) {
    std::ofstream(prefs) << file;
    EXPECT_EQ(PathOf(kClientLocalFolder, true), server);
  }
  std::ifstream damaged(prefs);
  // The damaged text was written last; asking for the folder must not have replaced it with
  // defaults.
  EXPECT_EQ(std::string(std::istreambuf_iterator<char>(damaged), {}), "<");
}

TEST_F(LocationsTest, PartialPathsBeginAtTheProgram) {
  // Both start at 9 to show that they are set to 0 when the path leads nowhere.
  int16_t volume = 9;
  int32_t folder = 9;
  FindLastPathColon("Disk:Folder:file", volume, folder);
  EXPECT_EQ(volume + folder, 0);
  // Paths without a volume name get a folder to start from, even the empty one.
  for (const char* path : {"", ":Sub:file", "file"}) {
    FindLastPathColon(path, volume, folder);
    EXPECT_NE(folder, 0) << path;
  }
}

}  // namespace
}  // namespace zv
