/*
 * Tests how a user picks a server, from the stored lists up to the dialog itself. ServerChoice
 * holds the typed name and address, the favourites, which pass through the preferences file, and
 * the servers that were found. The dialog tests queue keys and clicks first and then call Run,
 * which returns when these events have closed the dialog. Broadcasts are off unless a test turns
 * them on, so the other tests don't depend on a network.
 */
#include <algorithm>
#include <random>

#include "net/tcp/discovery.h"
#include "net/tcp/server_choice.h"
#include "net/tcp/tcp_dialog.h"
#include "platform/files/folders.h"
#include "platform/ui/ui_test.h"
#include "tests/net/tcp/scripted_server.h"
#include "tests/net/tcp/tcp_fixture.h"
#include "tests/support/free_port.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/folder.h"

namespace zv {
namespace {

std::string Names(const ServerChoice& choice) {
  std::string names;
  for (const StoredServer& server : choice.Favourites())
    names += std::string(server.name.View()) + " ";
  return names;
}

TEST(ServerChoiceTest, KeepsFavouritesInOrder) {
  ServerChoice choice;
  const auto add = [&](const char* name, const char* address) {
    choice.name = name;
    choice.address = address;
    // The new favourite goes to its sorted place and becomes the selected one: "a" is added after
    // "b" and gets row 0. A name that exists and an empty address are both refused.
    return choice.AddFavourite();
  };
  EXPECT_TRUE(add("b", "10.0.0.2"));
  EXPECT_TRUE(add("a", "10.0.0.1"));
  EXPECT_EQ(choice.favourite, 0);
  EXPECT_FALSE(add("a", "10.0.0.3"));
  EXPECT_FALSE(add("c", ""));
  choice.SelectFavourite(1);
  EXPECT_EQ(choice.address, "10.0.0.2");
  choice.Accept();
  // A new ServerChoice reads the file again, so this sees what Accept has stored and not what the
  // first object holds.
  EXPECT_EQ(Names(ServerChoice()), "a b ");

  // The first call removes the selected "b". The second one must leave "a" alone, as the selection
  // is gone.
  choice.RemoveFavourite();
  choice.RemoveFavourite();
  choice.Accept();
  EXPECT_EQ(Names(ServerChoice()), "a ") << "the file has become shorter";

  // The list stops at 128 favourites, and "a" is one of them.
  for (int i = 0; i < 200; ++i) add(std::to_string(i).c_str(), "x");
  EXPECT_EQ(choice.Favourites().size(), 128u);
}

TEST(ServerChoiceTest, DamagedFavouritesAreReadSafely) {
  TcpPreferences preferences;
  // Saving first makes sure that the file exists before its content is replaced.
  ASSERT_TRUE(preferences.Save());
  FSRef folder;
  FSFindFolder(kOnStartUpDisk, "pref"_4, false, &folder);
  VFile file(VFolder(folder), VText("TCP.pref"));
  std::mt19937 random;
  for (int round = 0; round < 20; ++round) {
    std::string bytes(random() % 100000, 0);
    for (char& byte : bytes) byte = static_cast<char>(random());
    ASSERT_EQ(file.Create(true), 0);
    file.PutData(bytes.data(), static_cast<int32_t>(bytes.size()));
    file.Close();
    preferences.Load();
    // Records take 516 bytes and favourites begin with the second one, so 1031 bytes give none and
    // 1032 give at least one.
    EXPECT_EQ(preferences.Favourites().empty(), bytes.size() < 2 * 516);
    EXPECT_LE(preferences.Favourites().size(), 128u);
    // Even random names must end up sorted, because adding and finding by key rely on that order.
    EXPECT_TRUE(std::ranges::is_sorted(preferences.Favourites(), {},
                                       [](const StoredServer& s) { return s.name.View(); }));
  }
}

// AddServer returns the row of the new server, or -1 for one that is listed already. The typed
// name has the form database, tab, machine; when a server with that name turns up, it is selected
// and its address taken over. "Addresses" then sorts before "Contacts", so the selection moves
// from row 0 to row 1 with its server.
TEST(ServerChoiceTest, ListsEachServerOnce) {
  ServerChoice choice;
  choice.name = "Contacts\tmac";
  EXPECT_EQ(choice.AddServer({"Stock", "mac", 2}), 0);
  EXPECT_EQ(choice.server, -1);
  EXPECT_EQ(choice.AddServer({"Contacts", "mac", 1}), 0);
  EXPECT_EQ(choice.server, 0);
  EXPECT_EQ(choice.address, "0.0.0.1");
  EXPECT_EQ(choice.AddServer({"Contacts", "mac", 1}), -1);
  EXPECT_EQ(choice.AddServer({"Addresses", "mac", 1}), 0);
  EXPECT_EQ(choice.server, 1) << "still the same one";
}

TEST(TypeAheadTest, FindsRowsByWhatIsTyped) {
  const std::string_view rows[] = {"anna", "bert", "berta", "cid"};
  TypeAhead typing;
  const auto find = [&](uint8_t character, uint32_t ticks, int selected) {
    return FindRowByKey(typing, character, ticks, selected, 4, [&](int row) { return rows[row]; });
  };
  EXPECT_EQ(find('b', 100, -1), 1);
  EXPECT_EQ(find('f', 120, 1), 3) << "the first that isn't before it";
  // The 80 ticks since the last key start a new text. Joined to the earlier keys, this "a" would
  // not lead to "anna".
  EXPECT_EQ(find('a', 200, 3), 0);
  EXPECT_EQ(find('z', 300, 0), 3);
  // 30 and 31 are the codes of the up and down arrows, 1 and 4 those of Home and End. Down on the
  // last row stays there.
  EXPECT_EQ(find(30, 300, 3), 2);
  EXPECT_EQ(find(31, 300, 3), 3);
  EXPECT_EQ(find(1, 300, 3), 0);
  EXPECT_EQ(find(4, 300, 0), 3);
}

class ConnectionDialogTest : public testing::Test {
 protected:
  void SetUp() override { UiTestStart(); }
  void TearDown() override { EXPECT_EQ(UiFailure(), ""); }

  int32_t Run(ConnectionChoice& choice) const {
    return TcpConnectionDialog(fSettings, "TCP", true, choice);
  }

  TcpSettings fSettings{.broadcasts = false};
};

TEST_F(ConnectionDialogTest, TakesWhatIsTyped) {
  ConnectionChoice choice;
  // The keys wait in a queue until Run shows the dialog, so they have to be given before it.
  UiType("Contacts\t127.0.0.1");
  UiKey("return");
  EXPECT_EQ(Run(choice), 0);
  EXPECT_EQ(choice.name, "Contacts");
  EXPECT_EQ(choice.address, "127.0.0.1");
  UiKey("escape");
  EXPECT_EQ(Run(choice), kZvNetDialogCancelled);
}

TEST_F(ConnectionDialogTest, OffersFavourites) {
  ServerChoice known;
  for (const char* name : {"Contacts", "Stock", "Wages"}) {
    known.name = name;
    known.address = "10.0.0.1";
    known.AddFavourite();
  }
  // The favourites must be in the file by now, since the dialog gets no reference to this object.
  known.Accept();
  ConnectionChoice choice;
  UiKey("tab");
  UiKey("tab");
  // After two tabs the list has the keys, and "S" finds "Stock" between "Contacts" and "Wages".
  UiType("S");
  UiKey("return");
  EXPECT_EQ(Run(choice), 0);
  EXPECT_EQ(choice.name, "Stock");
}

TEST_F(ConnectionDialogTest, OffersServersThatAnswer) {
  fSettings.broadcasts = true;
  fSettings.port = FreePort();
  // Static, so that the probe below can reach it without a capture.
  static std::unique_ptr<ServerAnnouncement> server;
  server = std::make_unique<ServerAnnouncement>("Zv Server", "Contacts", fSettings.port);
  if (!ServerBrowser("Zv Server", fSettings.port).Ask()) GTEST_SKIP() << "there is no network";
  UiSetBusyProbe([] {
    server->AnswerAll(false);
    return false;
  });
  // The idle time comes before the click, so that the answer can be listed by then.
  UiIdle(30);
  UiClick({157, 450}, 0, 2);
  ConnectionChoice choice;
  EXPECT_EQ(Run(choice), 0);
  // The record keeps one byte for the final zero, so a long machine name arrives shortened.
  constexpr size_t kLongestName = sizeof(DiscoveryRecord::machine) - 1;
  EXPECT_EQ(choice.name.View(),
            "Contacts\t" + std::string(GetMachineName().View().substr(0, kLongestName)));
  EXPECT_NE(choice.address, "");
  // The probe goes first, because it uses the server.
  UiSetBusyProbe(nullptr);
  server.reset();
}

}  // namespace
}  // namespace zv
