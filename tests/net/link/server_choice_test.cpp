/*
 * Runs the server chooser, the connection files and the connect dialog against a scripted network,
 * a favourites folder emptied before each test, and a clock moved by hand. Favourites pass through
 * files: one chooser remembers or deletes them, and a chooser built later shows what the folder
 * then holds. Where a user would act, a test puts a lambda into a hook such as gShowServerChooser,
 * whose result tells whether the dialog was accepted.
 */
#include "net/link/server_choice.h"

#include <gtest/gtest.h>

#include "net/link/connect_flow.h"
#include "net/link/database_open.h"
#include "net/link/link_host.h"
#include "platform/base/clock.h"
#include "platform/files/catalog.h"
#include "platform/files/resources.h"
#include "shell/base/locations.h"
#include "tests/net/link/scripted_server.h"
#include "tests/support/damage.h"
#include "toolbox/core/dialog_host.h"

namespace zv {
namespace {

class ServerChoiceTest : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_NE(OpenProgramResources(), -1);
    TestClock();
    // Favourites left by an earlier test would add rows and change the page on which a chooser
    // opens.
    if (const auto folder = GetSpecialLocation(kFavoritesFolder, false))
      folder->DeleteContents(true);
  }

  static void AddFavorite(const char* name, int64_t date) {
    ASSERT_TRUE(WriteFavorite({name, "127.0.0.1", kZvNetTcpKind}));
    VFile file(*GetSpecialLocation(kFavoritesFolder, false), VText(name));
    FSRef place;
    FSCatalogInfo info;
    // The list is ordered by modification date, so the date is set outright; files written in
    // quick succession might share one.
    info.contentModDate = SecondsToUTC(date);
    ASSERT_TRUE(file.GetFSRef(place));
    ASSERT_EQ(FSSetCatalogInfo(place, kCatContentModDate, info), 0);
  }

  static std::vector<std::string> Names(const ServerChooser& chooser) {
    std::vector<std::string> names;
    for (const ServerChooser::Row& row : chooser.Rows()) names.emplace_back(row.name.View());
    return names;
  }

  ScriptedServer network;
};

TEST_F(ServerChoiceTest, FavouritesComeNewestFirstAndCanBeDeleted) {
  AddFavorite("First", 1000);
  AddFavorite("Second", 2000);
  AddFavorite("Third", 3000);
  {
    ServerChooser chooser(false);
    ASSERT_EQ(chooser.Page(), kFavoritesPage);
    ASSERT_EQ(chooser.Rows().size(), 3u);
    chooser.Select(2);
    EXPECT_EQ(chooser.Choice().serverName, "First");
    EXPECT_EQ(chooser.Choice().addressText, "127.0.0.1");
    // Remember makes First the newest on disk but leaves the open rows in their order, so row 0 is
    // still Third and that is the one deleted.
    chooser.Remember();
    chooser.Select(0);
    chooser.DeleteFavorite();
    EXPECT_EQ(chooser.Rows().size(), 2u);
  }
  ServerChooser chooser(false);
  EXPECT_EQ(Names(chooser), (std::vector<std::string>{"First", "Second"}));
}

TEST_F(ServerChoiceTest, ConnectionFilesComeBackAndDamagedOnesDoNoHarm) {
  VFile file(*GetSpecialLocation(kFavoritesFolder, true), VText("Office"), kConnectionFileType, 0);
  ConnectionFile read;
  for (const char* password : {"", "secret"}) {
    // The server's name is stored empty, and reading gives the file's own name, Office, in its
    // place.
    ASSERT_EQ(WriteConnectionFile(file, {{"", "10.0.0.1,7", kZvNetTcpKind}, {"Ann", password}}), 0);
    ASSERT_TRUE(ReadConnectionFile(file, read));
    EXPECT_EQ(read.server.serverName, "Office");
    EXPECT_EQ(read.server.addressText, "10.0.0.1,7");
    EXPECT_EQ(read.login.name, "Ann");
    EXPECT_EQ(read.login.password, password);
  }
  // The generator has its default seed, so each run draws the same numbers. A damaged file may be
  // refused, but one that is accepted must have its full 148 bytes and an address of at most 81
  // characters.
  std::mt19937 random;
  for (int round = 0; round < 40; ++round) {
    const std::string bytes = Damaged(std::string(148, '\xFF'), random);
    ASSERT_EQ(file.Create(true), 0);
    file.PutData(bytes.data(), static_cast<int32_t>(bytes.size()));
    file.Close();
    if (!ReadConnectionFile(file, read)) continue;
    EXPECT_EQ(bytes.size(), 148u);
    EXPECT_LE(read.server.addressText.Length(), 81);
  }
}

TEST_F(ServerChoiceTest, ServersAppearAsTheyAnswerAndTheChoiceStays) {
  ServerChooser chooser(false);
  ASSERT_EQ(chooser.Page(), kTcpPage) << "there are no favourites";
  EXPECT_FALSE(chooser.MayAccept());
  EXPECT_FALSE(chooser.IsSearchInVain());
  TestAdvance(121);
  EXPECT_TRUE(chooser.IsSearchInVain());
  // Published out of order to show that the rows are sorted by name. The first Idle returns true
  // because the rows changed, the next false because nothing new came.
  network.published = {{"Stock", "b", "10.0.0.2"}, {"People", "a", "10.0.0.1"}};
  EXPECT_TRUE(chooser.Idle());
  EXPECT_FALSE(chooser.IsSearchInVain());
  EXPECT_FALSE(chooser.Idle());
  EXPECT_EQ(Names(chooser), (std::vector<std::string>{"People", "Stock"}));
  // A move beyond the end stops at the last of the two rows, Stock.
  chooser.MoveSelection(5);
  EXPECT_EQ(chooser.Choice().addressText, "10.0.0.2");

  network.published = {{"Stock", "b", "10.0.0.2"}, {"Archive", "c", "10.0.0.3"}};
  // Enough time for a second search, whose result replaces the rows: People goes, Archive comes,
  // and Stock stays selected.
  TestAdvance(601);
  EXPECT_TRUE(chooser.Idle());
  EXPECT_EQ(Names(chooser), (std::vector<std::string>{"Archive", "Stock"}));
  EXPECT_EQ(chooser.Choice().serverName, "Stock");
  EXPECT_EQ(network.searched.size(), 2u);

  chooser.GoToPage(kIpxPage);
  EXPECT_EQ(chooser.Page(), kAddressPage) << "pages without a component are passed over";
  EXPECT_EQ(network.openBrowsers, 0);
  EXPECT_EQ(chooser.typedAddress, "10.0.0.2");
  chooser.typedName = "";
  EXPECT_TRUE(chooser.MayAccept());
  EXPECT_FALSE(chooser.HasChoice());
  chooser.GoToPage(kAppleTalkPage);
  EXPECT_EQ(chooser.Page(), kTcpPage);
}

TEST_F(ServerChoiceTest, NamesOfServersLeadToNoOtherFile) {
  const auto favorites = GetSpecialLocation(kFavoritesFolder, true);
  // In a Mac path a leading "::" means the parent folder, so the published name, used unchanged as
  // a file name, would lead to this file. The favourite is written as __thesis.txt instead.
  VFile thesis(*favorites->GetParentFolder(), VText("thesis.txt"));
  ASSERT_EQ(thesis.ReplaceData("Chapter 1"), 0);
  network.published = {{"::thesis.txt", "a", "10.0.0.1"}};
  ServerChooser chooser(true);
  ASSERT_TRUE(chooser.Idle());
  chooser.Select(0);
  ASSERT_TRUE(chooser.HasChoice());
  chooser.Remember();

  char bytes[9];
  int32_t count = sizeof bytes;
  ASSERT_EQ(thesis.Open(StreamFile::kRead), 0);
  EXPECT_EQ(thesis.GetData(bytes, count), 0);
  EXPECT_EQ(std::string_view(bytes, sizeof bytes), "Chapter 1");
  thesis.Close();
  EXPECT_EQ(Names(ServerChooser(false)), std::vector<std::string>{"__thesis.txt"});
}

TEST_F(ServerChoiceTest, DialogComesBackUntilAServerIsFound) {
  static std::vector<const char*> typed;
  // "nowhere" leads to no server, so the dialog is shown again and the second address succeeds.
  // With the list used up the hook returns false, which ends the second call.
  typed = {"nowhere", "10.0.0.1"};
  gShowServerChooser = [](ServerChooser& chooser) {
    if (typed.empty()) return false;
    chooser.GoToPage(kAddressPage);
    chooser.typedName = "People";
    chooser.typedAddress = typed.front();
    typed.erase(typed.begin());
    return true;
  };
  ConnectionFile server;
  EXPECT_TRUE(RunConnectDialog(server, false));
  EXPECT_EQ(server.server.addressText, "10.0.0.1");
  EXPECT_FALSE(RunConnectDialog(server, false));
}

TEST_F(ServerChoiceTest, WhoStaysWhereHeIsLeavesNoLoginBehind) {
  VFile file(*GetSpecialLocation(kFavoritesFolder, true), VText("Office"), kConnectionFileType, 0);
  ASSERT_EQ(WriteConnectionFile(file, {{"", "10.0.0.1", kZvNetTcpKind}, {"Ann", "secret"}}), 0);
  ASSERT_TRUE(ProposeServer(file));
  static int shown = 0;
  gShowServerChooser = [](ServerChooser& chooser) {
    EXPECT_EQ(chooser.typedAddress, "10.0.0.1");
    return ++shown > 0;
  };
  gDatabaseIsOpen = true;
  // The chooser is accepted, but leaving the open database is refused. The choice is then given up
  // without a second dialog, and Ann's login from the file must not wait for the next connection.
  gLinkHost.LeaveDatabase = [] { return false; };
  ChooseOtherServer(false);
  EXPECT_EQ(shown, 1);
  EXPECT_TRUE(gStartupLogin.name.IsEmpty());
}

class NotedAlert final : public Dialog {
 public:
  // Static because it must outlive the dialog, which belongs to whoever opened it.
  static inline std::string gText;

 private:
  void SetText(const char*, PView text) override { gText = text; }
  PStr<255> GetText(const char*) override { return {}; }
  void SetLong(const char*, int32_t) override {}
  int32_t GetLong(const char*) override { return 0; }
  void Enable(const char*, bool) override {}
  bool Step(PStr<31>&) override { return false; }
  bool WasCancelled() override { return false; }
};

TEST_F(ServerChoiceTest, AMissingConnectionFileIsCalledMissing) {
  gDialogHost.Open = [](const char*, WindowRef) -> std::unique_ptr<Dialog> {
    return std::make_unique<NotedAlert>();
  };
  gShowServerChooser = [](ServerChooser&) { return false; };
  gStartupConnectionFile = VText("/nowhere/office.zvlink");
  EXPECT_FALSE(OpenDatabaseInteractive());
  EXPECT_EQ(NotedAlert::gText, "/nowhere/office.zvlink doesn't exist.");
}

}  // namespace
}  // namespace zv
