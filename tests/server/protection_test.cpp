// What strangers, guessers, slow readers and broken disks can't do.

#include <netinet/in.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <fstream>

#include "platform/base/bytes.h"
#include "server/database_text.h"
#include "server/store.h"
#include "tests/server/test_server.h"
#include "tests/support/test_places.h"
#include "zvvalue.h"

namespace zv::server {
namespace {

// Plays clients that ask for more than they may have, and files that are damaged, foreign or
// write-protected, and checks that the server or the store refuses in the expected way. The tests
// about rights let a designer set up users, groups and settings, then give him a password and try
// the same requests as somebody else. The settings are read with request 24, altered at fixed byte
// offsets and written back with 26. The tests about memory push one client to a limit and then ask
// again, often through a second client, to see that the server still serves.
constexpr int16_t kForbidden = -9991, kHeld = -4444;
constexpr char kSecret[] = "291340 43F981";  // 'secret' behind the usual key

// Logs in without a password, so it can be called only once per database. Connections that the
// designer opened before stay usable. The number at the end of the body says whose record is
// saved: 0001 is the designer, and FFFF elsewhere appends a new user.
void SetPassword(const TestServer& server) {
  TestClient designer(server);
  const std::string user = std::string("z4 p32'Designer' 06") + kSecret + "z9 z60 0001";
  EXPECT_EQ(0, designer.Ask(75, Bytes(user)).status);
}

TEST(Strangers, GetWhatALoginNeeds) {
  const TestServer server;
  SetPassword(server);
  TestClient client(server, "");
  client.Identify(1, "  ");  // nobody in particular
  // Loading is refused as well as changing. Only after the login further down does the same
  // connection get an answer to request 17.
  Play(client, {
                   {17, "0001", "", kForbidden},
                   {2, "00000000 0001", "", kForbidden},
                   {8, "00000000 0001", "", kForbidden},
                   {24, "00000001 'CCZv' 0001", "", kForbidden},
                   {24, "00000001 'path' FF9B", "", kForbidden},
                   {26, "00000001 'PRZv' 0000", "", kForbidden},
                   {72, "", "0001"},
               });
  // The settings that were just refused for writing may be read, because a client needs them
  // before anybody has logged in.
  EXPECT_EQ(0, client.Ask(24, Bytes("00000001 'PRZv' 0000")).status);
  const std::string users = client.Ask(74, Bytes("0002")).body;
  EXPECT_NE(std::string::npos, users.find("Designer"));
  // The list offers names to choose from, but must not carry what is sent as a password.
  EXPECT_EQ(std::string::npos, users.find(Bytes(kSecret)));
  EXPECT_EQ(0, client.Identify(1, "Designer", Bytes(kSecret)).status);
  Play(client, {{17, "0001", "00000003"}});
  // The login asks for the name as well.
  const std::string key = Bytes("00000001 'PRZv' 0000");
  std::string settings = key + client.Ask(24, key).body;
  // The reply to 24 ends with four bytes that aren't sent back when the settings are written.
  settings.resize(settings.size() - 4);
  // The key takes 4 + 4 + 2 = 10 bytes, so this is byte 17 of the message and byte 7 of the
  // settings. It hides the names from those who haven't logged in.
  settings[key.size() + 7] = 1;
  EXPECT_EQ(0, client.Ask(26, settings).status);
  // Who has logged in still gets the names; the new connection below doesn't.
  EXPECT_NE(std::string::npos, client.Ask(74, Bytes("0002")).body.find("Designer"));
  TestClient later(server, "");
  EXPECT_EQ(std::string::npos, later.Ask(74, Bytes("0002")).body.find("Designer"));
}

TEST(Passwords, AreKeptAsHashes) {
  const std::string path = MakeTestDatabase();
  {
    // The block ends this server before the file is read and before a second server opens it.
    const TestServer server(path);
    SetPassword(server);
    TestClient client(server, "");
    client.Identify(1, "Designer", Bytes(kSecret));
    // The record as it was sent leaves the password alone.
    const std::string designer = client.Ask(76, Bytes("0001")).body;
    EXPECT_EQ(0, client.Ask(75, designer + Bytes("0001")).status);
  }
  const std::string file = ReadWholeFile(path);
  // Looks for the password both as plain text and in the form in which clients send it.
  EXPECT_EQ(std::string::npos, file.find("secret"));
  EXPECT_EQ(std::string::npos, file.find(Bytes(kSecret)));
  struct stat status {};
  stat(path.c_str(), &status);
  // Only the owner may read or write the file, whatever the umask was.
  EXPECT_EQ(0600u, status.st_mode & 0777);
  // A second server on the same file shows that the hash was stored and can still be compared. The
  // right password also proves that saving the record above didn't replace it.
  const TestServer server(path);
  TestClient client(server, "");
  EXPECT_EQ(-9978, client.Identify(1, "Designer", "wrong").status);
  EXPECT_EQ(0, client.Identify(1, "Designer", Bytes(kSecret)).status);
}

// Also for the right one: else guesses would cost nothing.
TEST(Passwords, AreLookedAtLaterAfterAWrongOne) {
  const TestServer server;
  SetPassword(server);
  TestClient client(server, "");
  const auto start = std::chrono::steady_clock::now();
  EXPECT_EQ(-9978, client.Identify(1, "Designer", "wrong").status);
  EXPECT_EQ(0, client.Identify(1, "Designer", Bytes(kSecret)).status);
  // The clock spans both logins, so it doesn't matter which of them is held up, only that the
  // right password isn't accepted within half a second of the start.
  EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(500));
}

TEST(Users, AreCountedOncePerClient) {
  const TestServer server;
  SetPassword(server);
  // These eight bytes of the user's record are a count of logins in the first two and the time of
  // the last one in the other six.
  const auto loginsOfDesigner = [](TestClient& client) {
    return client.Ask(76, Bytes("0001")).body.substr(100, 8);
  };
  TestClient first(server, ""), second(server, "");
  first.Identify(1, "Designer", Bytes(kSecret));
  const std::string before = loginsOfDesigner(first);
  first.Open(2);  // another process of his
  // The second process names the user without a password, on a connection where he has already
  // given it. That must not count as another login.
  first.Identify(2, "");
  first.Identify(2, "Designer");
  EXPECT_EQ(before, loginsOfDesigner(first));
  EXPECT_NE(Bytes("0000 0000 0000"), before.substr(2));
  // A wrong password must leave the count alone: the check below expects exactly one more, from
  // the login that succeeds.
  EXPECT_EQ(-9978, second.Identify(1, "Designer", "wrong").status);
  EXPECT_EQ(0, second.Identify(1, "Designer", Bytes(kSecret)).status);
  // Only the low byte of the count is compared, which is enough for the few logins of a test.
  EXPECT_EQ(before[1] + 1, loginsOfDesigner(second)[1]);
}

TEST(Users, HaveTheRightsOfTheirGroups) {
  const TestServer server;
  TestClient designer(server);
  // Group 1 holds nobody, and alone may load, save, add and delete firms.
  EXPECT_EQ(0, designer.Ask(77, Bytes("0001 0000 p32'Few' 0000 0001")).status);
  const std::string key = Bytes("00000001 'PRZv' 0000");
  std::string prefs = designer.Ask(24, key).body;
  prefs.resize(prefs.size() - 4);
  // Each right is a 16-bit group number whose low byte is set here: 78 + 2 + 1 = 81 for loading,
  // then 83, 85 and 87 for saving, adding and deleting. Group 1 now has all four.
  for (const int group : {0, 1, 2, 3}) prefs[size_t(78 + 2 + 2 * group + 1)] = 1;
  EXPECT_EQ(0, designer.Ask(26, key + prefs).status);
  const std::string firm = Firm(9, "Rom");
  SetPassword(server);

  TestClient other(server, "Administrator");
  // FFFFFFFD, or -3, adds a record, while 00000000 saves the existing record 0. They are separate
  // rights, and being Administrator helps with neither.
  EXPECT_EQ(kForbidden, other.Ask(4, Bytes("FFFFFFFD 0001") + firm).status);
  EXPECT_EQ(kForbidden, other.Ask(4, Bytes("00000000 0001") + firm).status);
  // Queries, sorting, arrays and lists of values are refused along with plain loading, because
  // each of them would tell what the records contain.
  Play(other, {{2, "00000000 0001", "", kForbidden},
               {8, "00000000 0001", "", kForbidden},
               {91, "00000000 00000002 0001 0001 0001 0001 000C 0000", "", kForbidden},
               {35, "0001 0001 0002 0001 01 00 00 00 01'R' z82 00000000", "", kForbidden},
               {36, "0001 0001 0002 0001 03 00 05 00 z84 00000000", "", kForbidden},
               {103, "0001 0001 z10 FFFFFFFF", "", kForbidden},
               {166, "0001 FFFE 00 12 0000", "", kForbidden},
               {93, "03 00 0002 0002 0000 z32", "", kForbidden},
               {122, "0001 0002", "", kForbidden},
               {79, "00 00 03'Rio' z80 0002 FFFF", "", kForbidden},
               {79, "09 00 00000001 z80 0001 FFFF", "00000000"}});  // its values are unique
  // The rights belong to one table: the other table can still be read.
  EXPECT_EQ(0, other.Ask(2, Bytes("00000000 0002")).status);
  // The designer isn't in the group either, but the rights of tables don't bind him.
  EXPECT_EQ(0, designer.Ask(2, Bytes("00000000 0001")).status);

  // The firms of people who may not be seen tell about them, too.
  std::swap(prefs[78 + 3], prefs[78 + 14 + 3]);
  EXPECT_EQ(0, designer.Ask(26, key + prefs).status);
  EXPECT_EQ(0, other.Ask(2, Bytes("00000000 0001")).status);
  // Both requests start from firms, which are allowed, but also want fields of the second table.
  // One forbidden table is enough for a refusal.
  Play(other, {{91, "00000000 00000002 0002 0001 0001 0002 0010 0000", "", kForbidden},
               {189, "0001 0002 00000000 00000001 0001 0002", "", kForbidden}});
}

TEST(Users, MayHaveOneRightWithoutTheOthers) {
  const TestServer server;
  TestClient designer(server);
  EXPECT_EQ(0, designer.Ask(77, Bytes("0001 0000 p32'Few' 0000 0001")).status);
  const std::string key = Bytes("00000001 'PRZv' 0000");
  std::string prefs = designer.Ask(24, key).body;
  prefs.resize(prefs.size() - 4);
  SetPassword(server);
  TestClient other(server, "Administrator");
  for (int missing = 0; missing < 4; ++missing) {
    // One of the four bytes becomes 1 and the others 0: with missing at 2, only byte 85 is set and
    // only adding must fail.
    for (int right = 0; right < 4; ++right) prefs[size_t(78 + 3 + 2 * right)] = right == missing;
    EXPECT_EQ(0, designer.Ask(26, key + prefs).status);
    // Only kForbidden counts as a refusal. Any other status will do, so it does no harm that
    // record 1 may already have been deleted in an earlier round.
    const auto isRefused = [&](int right, int16_t request, const std::string& body) {
      EXPECT_EQ(right == missing, other.Ask(request, body).status == kForbidden)
          << missing << " " << right;
    };
    isRefused(0, 2, Bytes("00000000 0001"));
    isRefused(1, 4, Bytes("00000000 0001") + Firm(1, "Rom"));
    // A new ID for each round, 20 to 23, so that a firm added before isn't in the way.
    isRefused(2, 4, Bytes("FFFFFFFD 0001") + Firm(20 + missing, "Rio"));
    isRefused(3, 8, Bytes("00000001 0001"));
  }
}

// Designer and Administrator are there; a clerk comes along.
constexpr char kClerk[] = "z4 p32'Clerk' z76";

// Group 1 holds nobody, and alone may design. Answers the settings as they are written.
std::string MakeClerkWhoMayNotDesign(TestClient& designer) {
  // Counted from the start of the settings. In the returned string, where the key of 10 bytes
  // comes first, it is byte 61.
  constexpr size_t kDesignGroup = 51;
  EXPECT_EQ(0, designer.Ask(77, Bytes("0001 0000 p32'Few' 0000 0001")).status);
  EXPECT_EQ(0, designer.Ask(75, Bytes(std::string(kClerk) + "FFFF")).status);
  const std::string key = Bytes("00000001 'PRZv' 0000");
  std::string settings = key + designer.Ask(24, key).body;
  settings.resize(settings.size() - 4);
  settings[key.size() + kDesignGroup] = 1;
  EXPECT_EQ(0, designer.Ask(26, settings).status);
  // With the key in front, so that callers can change a byte and send the string as it is.
  return settings;
}

TEST(Users, DesignOnlyInTheGroupForIt) {
  const TestServer server;
  TestClient designer(server);
  const std::string settings = MakeClerkWhoMayNotDesign(designer);
  constexpr size_t kKey = 10, kDesignGroup = kKey + 51, kHidesUsers = kKey + 7,
                   kFirstTable = kKey + 78;
  // Works on a copy, so each attempt differs in one byte from settings that the server has
  // accepted. A refusal can then only be due to that byte.
  const auto with = [&](size_t place, char value) {
    std::string changed = settings;
    changed[place] = value;
    return changed;
  };
  SetPassword(server);

  TestClient clerk(server, "Clerk"), administrator(server, "Administrator");
  // The type of a resource alone doesn't decide: 'TFZv' 0001 is refused with one content and
  // accepted with another further down.
  Play(clerk, {{25, "00000001 'CCZv' 0001 'code'", "", kForbidden},
               {25, "00000001 'FOZv' 0001 'form'", "", kForbidden},
               {26, "00000001 'TPZv' 0000 0000", "", kForbidden},
               {29, "00000001 'WNZv' 0000 0000", "", kForbidden},
               {25, "00000001 'cmps' FFFE 00000001", "", kForbidden},
               {26, "00000001 'wgen' FF9B 00000001", "", kForbidden},
               {25, "00000001 'ALDN' FFFF '-' z33", "", kForbidden},
               {48, "0001 0003 0000 0000", "", kForbidden},
               {47, "0002", "", kForbidden},
               {115, "03 00 0002 0001 0000 z32", "", kForbidden},
               {67, "z30", "", kForbidden},
               {26, "00000001 'TFZv' 0001 0001 0000 0000", "", kForbidden},
               // What everybody's own program writes.
               {26, "00000001 'TFZv' 0001 0000 0002 0001"},
               {25, "00000001 'POSW' 0001 'place'"}});
  EXPECT_EQ(kForbidden, clerk.Ask(26, with(kFirstTable + 3, 1)).status) << "a right of a table";
  EXPECT_EQ(kForbidden, clerk.Ask(26, with(kHidesUsers, 1)).status) << "a setting";
  EXPECT_EQ(0, administrator.Ask(26, with(kHidesUsers, 1)).status);
  // Made from the original settings, so this write also takes back the hidden names of the one
  // before.
  EXPECT_EQ(0, administrator.Ask(26, with(kFirstTable + 3, 1)).status);
  // An administrator may change the rights of tables, but not open the design to everybody by
  // putting 0 for the group.
  EXPECT_EQ(kForbidden, administrator.Ask(26, with(kDesignGroup, 0)).status);
}

// Whoever has logged in may work as the user of the web's visitors, whose password he doesn't have.
TEST(Users, GainNoRightAsVisitors) {
  const TestServer server;
  TestClient designer(server);
  MakeClerkWhoMayNotDesign(designer);
  const std::string visitor = std::string("z4 p32'Visitor' 06") + kSecret + "z9 z60 FFFF";
  EXPECT_EQ(0, designer.Ask(75, Bytes(visitor)).status);
  // Makes user 4 the one that visitors work as. The clerk was added first and is 3, so the visitor
  // is 4.
  EXPECT_EQ(0, designer.Ask(25, Bytes("00000001 'wgen' FF9B 00000004")).status);
  SetPassword(server);
  TestClient clerk(server, "Clerk");
  // Each attempt takes a channel of its own. Visitor has a password, and none is given here: what
  // counts is who is already logged in on the connection.
  const auto logInAsVisitor = [&clerk](uint16_t channel) {
    EXPECT_EQ(0, clerk.Open(channel));
    clerk.Identify(channel, "");
    return clerk.Identify(channel, "Visitor").status;
  };
  EXPECT_EQ(0, logInAsVisitor(2));
  TestClient again(server, "");
  EXPECT_EQ(0, again.Identify(1, "Designer", Bytes(kSecret)).status);
  // User 4 alone joins group 1, which may design. The clerk would gain that right by becoming the
  // visitor, so he is turned away.
  EXPECT_EQ(0, again.Ask(77, Bytes("0001 0001 p32'Few' 0001 0001 0004")).status);
  EXPECT_EQ(-9978, logInAsVisitor(3)) << "who has a right now that he hasn't";
  // Now users 4 and 3 are both in the group. The visitor has nothing that the clerk lacks, and the
  // login works again.
  EXPECT_EQ(0, again.Ask(77, Bytes("0001 0002 p32'Few' 0002 0001 0004 0003")).status);
  EXPECT_EQ(0, logInAsVisitor(4));
  // The last argument is the channel, so this is asked as Visitor. Even so he may not save the
  // record of user 4, though loading a firm on the same channel works.
  EXPECT_EQ(kForbidden, clerk.Ask(75, Bytes("z4 p32'Visitor' z76 0004"), 4).status)
      << "his password is his own affair";
  EXPECT_EQ(0, clerk.Ask(2, Bytes("00000000 0001"), 4).status);
}

// Whatever isn't listed as theirs, so that a new tool opens no door.
TEST(Users, WriteTheirOwnSettingsAndNoOthers) {
  const TestServer server;
  TestClient designer(server);
  const std::string settings = MakeClerkWhoMayNotDesign(designer), key = settings.substr(0, 10);
  const std::string lists = "00000001 'LEZv' 0000 ", one = "p32'One' 0001 ", two = "p32'Two' 0002 ";
  Play(designer, {{25, (lists + "0001 00000001" + one + "z4").c_str()}});
  SetPassword(server);
  TestClient clerk(server, "Clerk"), administrator(server, "Administrator");  // number 3, and 2
  // The last type is unknown to the server. It has to be refused like the others, which shows that
  // permissions are listed and not prohibitions.
  for (const char* others :
       {"'atbl' 0001 'code'", "'atbl' 0003 'code'", "'brkp' 0001 'code'", "'dbws' FFFF 'code'",
        "'path' FF9B 05'/Disk'", "'wasw' FF9B 00000001", "'creg' FFFF 00000001", "'TRI2' FFFD 0001",
        "'DICS' FFFF 0001", "'KEYS' FFFF z12", "'XXZv' 0100 0001", "'CCHE' 0001 'text'",
        "'rex1' FFFE z8", "'new!' 0001 'what no tool has now'"})
    EXPECT_EQ(kForbidden, clerk.Ask(25, Bytes("00000001" + std::string(others))).status) << others;
  // Some resources are numbered by user: FFFD is -3 and belongs to the clerk, user 3, while FFFE
  // in the loop above belongs to user 2. In the lists he may add an entry, but neither drop nor
  // replace the one that is there.
  Play(clerk, {{25, "00000001 'rex1' FFFD z8"},
               {25, "00000002 'FOZv' 0001 'form'"},
               {29, "00000002 'FOZv' 0001"},
               {25, "00000002 'CCZv' 0001 'code'", "", kForbidden},
               {25, "00000007 'FOZv' 0001 'form'", "", kForbidden},
               {25, "00000001 'PICT' 0001 'dots'"},
               {33, "00000001 'PICT' 0000", "0002"},
               {33, "00000001 'new!' 0000", "", kForbidden},
               {29, "00000001 'PICT' 0001", "", kForbidden},
               {26, "00000001 'PICT' 0001", "", kForbidden},
               {29, lists.c_str(), "", kForbidden},
               {26, (lists + "0001 00000002" + two + "z4").c_str(), "", kForbidden},
               {26, (lists + "0002 00000002" + one + two + "z4").c_str()}});
  Play(administrator, {{25, "00000001 'path' FF9B 05'/Disk'"},
                       {25, "00000001 'atbl' 0002 'code'", "", kForbidden}});
  // He looks at what he may not change, and keeps nobody from it.
  EXPECT_EQ(0, clerk.Ask(42, key).status);
  TestClient other(server, "");
  EXPECT_EQ(0, other.Identify(1, "Designer", Bytes(kSecret)).status);
  // The designer can still write after the clerk's request 42, so that request held nothing. Once
  // the designer has asked for the settings himself, the clerk is told that they are held.
  EXPECT_EQ(0, other.Ask(26, settings).status);
  EXPECT_EQ(0, other.Ask(42, key).status);
  EXPECT_EQ(kHeld, clerk.Ask(42, key).status);
}

// Else it would run for whoever logs in anew.
TEST(Users, ChooseNoStartMethodThatIsForOthers) {
  const TestServer server;
  TestClient designer(server);
  EXPECT_EQ(0, designer.Ask(77, Bytes("0001 0000 p32'Few' 0000 0001")).status);
  EXPECT_EQ(0, designer.Ask(75, Bytes(std::string(kClerk) + "FFFF")).status);
  // The word behind z6 is the group a method belongs to: 1 for Theirs, 0 for Open, which anybody
  // may choose.
  const std::string theirs = "p32'Theirs' 0001 z6 0001 z2 ", open = "p32'Open' 0002 z6 0000 z2 ";
  EXPECT_EQ(0, designer.Ask(25, Bytes("00000001 'TPZv' 0000 " + theirs + open)).status);
  SetPassword(server);
  TestClient clerk(server, "Clerk"), administrator(server, "Administrator");
  // Saves the clerk's own record, number 3, whoever asks. Only the name of the start method
  // differs.
  const auto choose = [](TestClient& client, const std::string& method) {
    return client.Ask(75, Bytes("z4 p32'Clerk' z16 p32'" + method + "' z28 0003")).status;
  };
  EXPECT_EQ(0, choose(clerk, "Open"));
  EXPECT_EQ(kForbidden, choose(clerk, "Theirs"));
  // Another spelling of the name must not get round the group, since upper and lower case make no
  // difference to which method is meant.
  EXPECT_EQ(kForbidden, choose(clerk, "theirs"));
  EXPECT_EQ(0, choose(administrator, "Theirs"));
  // The same request was refused above. It passes now because the administrator has already stored
  // this method, and saving the record changes nothing.
  EXPECT_EQ(0, choose(clerk, "Theirs")) << "as it is";
}

// "Belongs to" of methods and forms: whoever isn't in the group finds them as if somebody edited
// them.
TEST(Users, ChangeWhatBelongsToTheirGroups) {
  const TestServer server;
  TestClient designer(server);
  EXPECT_EQ(0, designer.Ask(77, Bytes("0001 0000 p32'Few' 0000 0001")).status);
  EXPECT_EQ(0, designer.Ask(75, Bytes(std::string(kClerk) + "FFFF")).status);
  // Theirs belongs to group 1, and Free to nobody. The entries are equally long, since z4 0001 z4
  // fills the same ten bytes as z10.
  const std::string methods = "00000001 'TPZv' 0000 ", theirs = "p32'Theirs' 0001 z4 0001 z4 ",
                    free = "p32'Free' 0002 z10 ", more = "p32'More' 0003 z10 ";
  for (const std::string& made : {methods + theirs + free, std::string("00000001 'CCZv' 0001 'a'"),
                                  std::string("00000001 'CCZv' 0002 'b'")})
    EXPECT_EQ(0, designer.Ask(26, Bytes(made)).status) << made;
  SetPassword(server);
  TestClient clerk(server, "Clerk"), administrator(server, "Administrator");
  // The entry of Theirs may not be renamed, left out, or have its number 1 given to a second
  // method. The last list is accepted because it keeps that entry as it is; that Free is dropped
  // and More added concerns nobody's group.
  Play(clerk, {{26, "00000001 'CCZv' 0001 'mine'", "", kForbidden},
               {29, "00000001 'CCZv' 0001", "", kForbidden},
               {26, "00000001 'CCZv' 0002 'mine'"},
               {26, (methods + "p32'Mine' 0001 z4 0001 z4 " + free).c_str(), "", kForbidden},
               {26, (methods + free).c_str(), "", kForbidden},
               {26, (methods + "p32'Mine' 0001 z10 " + theirs + free).c_str(), "", kForbidden},
               {26, (methods + more + theirs).c_str()}});
  // Here the answer is kHeld and not kForbidden, the same as if another user had the method open.
  EXPECT_EQ(kHeld, clerk.Ask(42, Bytes("00000001 'CCZv' 0001")).status);
  EXPECT_EQ(0, clerk.Ask(42, Bytes("00000001 'CCZv' 0002")).status);
  // The administrator isn't in group 1 either and may still write.
  Play(administrator, {{26, "00000001 'CCZv' 0001 'mended'"}});
}

TEST(Users, ChangeNoMethodsInFormsOfOthers) {
  const TestServer server;
  TestClient designer(server);
  EXPECT_EQ(0, designer.Ask(77, Bytes("0001 0000 p32'Few' 0000 0001")).status);
  EXPECT_EQ(0, designer.Ask(75, Bytes(std::string(kClerk) + "FFFF")).status);
  // The form and its objects each name a method: the form 1, the field 2, the list box 3 and its
  // column 4. The form belongs to group 1, and the methods are protected only through it.
  const std::string form = "p32'Entry' 0007 z6 0001 0000 0001 z224 ",  // with the method 1
      field = "'FILD' 00000010 z14 0002 ",
                    box =
                        "'GDTL' 00000030 z8 04'Rows' z6 00000002 'a' 'b' 'c' 'd' 0000 z4 "
                        "00000008 z8 0003 z1 ",
                    column = "'GCLM' 0000001E z4 z9 z4 z6 00000000 0004 z1 ";
  for (const std::string& made :
       {"00000001 'TFZv' 0001 0001 0000 0000" + form,
        "00000001 'FOZv' 0007 'FORM' 0000002C 'LAYO' 'Vers' 00000001 0000" + field + box + column})
    EXPECT_EQ(0, designer.Ask(26, Bytes(made)).status) << made;
  const auto method = [](int number) {
    return Bytes("00000001 'CCZv' 000" + std::to_string(number) + "'code'");
  };
  // The fifth method is used nowhere in the form. It is there to show that the clerk can write
  // methods as such.
  for (const int number : {1, 2, 3, 4, 5}) EXPECT_EQ(0, designer.Ask(26, method(number)).status);
  SetPassword(server);
  TestClient clerk(server, "Clerk");
  for (const int number : {1, 2, 3, 4})
    EXPECT_EQ(kForbidden, clerk.Ask(26, method(number)).status) << number;
  EXPECT_EQ(0, clerk.Ask(26, method(5)).status);
}

// Forms that users change for themselves bring styles and tips along; all else is the designers'.
TEST(Users, LeaveStylesFormatsAndTipsAsTheyAre) {
  const TestServer server;
  TestClient designer(server);
  MakeClerkWhoMayNotDesign(designer);
  // The variable same has the number of First under another name. With it the cases try to replace
  // a style, and to add a second one with a number that is taken.
  const std::string styles = "00000001 'Stlx' 0080 ", tips = "00000001 'LiHe' 0000 ",
                    first = "p32'First' 0001 z342 ", second = "p32'Second' 0002 z342 ",
                    same = "p32'Other' 0001 z342 ", tip = "p16'Since' 0001 ";
  const auto ask = [](TestClient& client, int16_t request, const std::string& body) {
    return client.Ask(request, Bytes(body)).status;
  };
  for (const std::string& made :
       {styles + "0001 0001" + first, tips + tip, std::string("00000001 'HEZv' 0001 'when'"),
        std::string("00000001 'STZv' 0000 0000"), std::string("00000001 'MEPI' 01F5 'bar'")})
    EXPECT_EQ(0, ask(designer, 25, made)) << made;
  SetPassword(server);
  TestClient clerk(server, "Clerk");
  // The list runs in order on one server. The refused cases come first, so that they meet the
  // resources just as the designer left them.
  const struct {
    int16_t request;
    std::string body;
    int16_t status;
  } cases[] = {{26, styles + "0001 0001" + same, kForbidden},
               {26, styles + "0000 0001" + first, kForbidden},
               {26, styles + "0002 0001" + first + same, kForbidden},
               {29, styles, kForbidden},
               {26, tips + "p16'Until' 0001", kForbidden},
               {26, "00000001 'HEZv' 0001 'then'", kForbidden},
               {29, "00000001 'HEZv' 0001", kForbidden},
               {26, "00000001 'STZv' 0000 0001 z114", kForbidden},
               {26, "00000001 'MEPI' 01F5 'other'", kForbidden},
               {26, styles + "0002 0002" + first + second, 0},
               {25, "00000001 'HEZv' 0002 'where'", 0},
               {26, tips + tip + "p16'Where' 0002", 0},
               // Methods of everybody store these.
               {25, "00000001 'PICT' 0001 'dots'", 0},
               {25, "00000001 'List' 0001 'items'", 0}};
  for (const auto& [request, body, status] : cases)
    EXPECT_EQ(status, ask(clerk, request, body)) << body;
}

TEST(Users, KeepTheirNamesAndPasswords) {
  const TestServer server;
  {
    TestClient designer(server);
    EXPECT_EQ(0, designer.Ask(75, Bytes(std::string(kClerk) + "FFFF")).status);
  }
  SetPassword(server);
  TestClient clerk(server, "Clerk"), administrator(server, "Administrator");
  const std::string mine = std::string("z4 p32'Designer' 06") + kSecret + "z9 z60 ";
  // The first name differs from Designer only in case and counts as taken. FFFFEEA4 in front asks
  // for a deletion, which a user can't do even to himself, but he may give himself a new name.
  Play(clerk, {{75, "z4 p32'designer' z76 0003", "", -10602},
               {75, "z4 p32'Other' z76 0002", "", kForbidden},
               {75, "FFFFEEA4 p32'Clerk' z76 0003", "", kForbidden},
               {77, "0001 0000 p32'Mine' 0000 0003", "", kForbidden},
               {75, "z4 p32'Clara' z76 0003"}});
  // The administrator may save the clerk, who gets his old name back here, but neither the
  // designer's record nor a deletion of his own.
  Play(administrator, {{75, (mine + "0001").c_str(), "", kForbidden},
                       {75, "FFFFEEA4 p32'Administrator' z76 0002", "", kForbidden},
                       {75, "z4 p32'Clerk' z76 0003"}});
  std::string block = administrator.Ask(81, Bytes("0000")).body;
  // The unchanged block is accepted, so the refusals below come from the one byte that is altered
  // each time.
  EXPECT_EQ(0, administrator.Ask(82, block + Bytes("0000")).status);
  block[6 + 4 + 3] ^= 1;  // a letter of the designer's name
  EXPECT_EQ(kForbidden, administrator.Ask(82, block + Bytes("0000")).status);
  // The same XOR restores the letter, so that the next attempt differs only in the count.
  block[6 + 4 + 3] ^= 1;
  // 3 XOR 3 is 0: the block now claims to hold no users at all. Loading it would remove everybody,
  // the designer included.
  block[3] ^= 3;  // of three users
  EXPECT_EQ(kForbidden, administrator.Ask(82, block + Bytes("0000")).status) << "nobody is in it";
}

// A document with users, whose passwords aren't in it.
TEST(Users, KeepTheirPasswordsAndNumbersWhenTheyAreLoaded) {
  // Behind the name come the number of members and the owner; the members themselves are added
  // where the groups are saved, since they differ between the two servers.
  const std::string annsGroup = "p32'Chiefs' 0001 0002 ", bobsGroup = "p32'Office' 0002 0002 ";
  const auto make = [](TestClient& designer, std::vector<std::string> names) {
    for (const std::string& name : names)
      EXPECT_EQ(
          0, designer.Ask(75, Bytes("z4 p32'" + name + "' 06" + kSecret + "z9 z60 FFFE")).status);
  };
  std::string document;
  {
    const TestServer other;
    TestClient designer(other);
    // Users added with FFFE are numbered downwards from -11 (FFF5). Here Bob is -11, Ann -12 and
    // Eve -13; on the second server Ann is -11, Bob -12 and Carl -13.
    make(designer, {"Bob", "Ann", "Eve"});
    EXPECT_EQ(0, designer.Ask(75, Bytes("z4 p32'Paula' z76 FFFF")).status);  // user 3
    EXPECT_EQ(
        0, designer.Ask(80, Bytes("0002 0002" + bobsGroup + "FFF5 0003 0001" + annsGroup + "FFF4"))
               .status);
    document = designer.Ask(81, Bytes("0001")).body + Bytes("0001");
  }
  const TestServer server;
  TestClient designer(server);
  make(designer, {"Ann", "Bob", "Carl"});
  EXPECT_EQ(0, designer.Ask(75, Bytes("z4 p32'Clara' z76 FFFF")).status);
  EXPECT_EQ(0, designer.Ask(75, Bytes("z4 p32'Paula' z76 FFFF")).status);
  EXPECT_EQ(
      0, designer.Ask(80, Bytes("0002 0001" + annsGroup + "FFF5 0001 p32'Office' 0001 0002 FFF3"))
             .status);
  // The state before loading, from which Carl is brought back at the end.
  const std::string before = designer.Ask(81, Bytes("0001")).body + Bytes("0001");
  SetPassword(server);

  EXPECT_EQ(0, designer.Ask(82, document).status);
  const std::string users = designer.Ask(74, Bytes("0002")).body;
  // Members are matched by name and get the numbers of this server. Ann was FFF4 in the document
  // and stays FFF5 here, Bob goes from FFF5 to FFF4, and Paula from 3 to 4.
  EXPECT_NE(std::string::npos,
            users.find(Bytes("0001" + annsGroup + "FFF5 0002" + bobsGroup + "FFF4 0004")))
      << Hex(users);
  // A new connection for each attempt, so that no earlier login on the same connection can help.
  const auto logIn = [&](const char* user, const std::string& password) {
    return TestClient(server, "").Identify(1, user, password).status;
  };
  for (const char* user : {"Ann", "Bob"}) EXPECT_EQ(0, logIn(user, Bytes(kSecret))) << user;
  // The document brings Eve along without a password. She must not be open to everybody with an
  // empty one.
  for (const char* user : {"Ann", "Bob", "Carl", "Eve"}) EXPECT_EQ(-9978, logIn(user, "")) << user;
  EXPECT_EQ(-9978, logIn("Carl", Bytes(kSecret))) << "who has gone";
  EXPECT_EQ(0, designer.Ask(82, before).status);
  // The block contains no passwords, so the server must have kept Carl's while he was gone.
  EXPECT_EQ(0, logIn("Carl", Bytes(kSecret))) << "who is back";
}

TEST(Users, LoseTheRightsOfTheirGroupsWhenTheyAreDeleted) {
  const TestServer server;
  TestClient designer(server);
  EXPECT_EQ(0, designer.Ask(75, Bytes(std::string(kClerk) + "FFFF")).status);
  // The clerk, user 3, is the only member of the group that may load firms.
  EXPECT_EQ(0, designer.Ask(77, Bytes("0001 0001 p32'Few' 0001 0001 0003")).status);
  const std::string key = Bytes("00000001 'PRZv' 0000");
  std::string settings = key + designer.Ask(24, key).body;
  settings.resize(settings.size() - 4);
  settings[key.size() + 78 + 3] = 1;  // the group alone sees firms
  EXPECT_EQ(0, designer.Ask(26, settings).status);
  SetPassword(server);

  TestClient clerk(server, "Clerk");
  EXPECT_EQ(0, clerk.Ask(2, Bytes("00000000 0001")).status);
  EXPECT_EQ(0, designer.Ask(75, Bytes("FFFFEEA4 p32'Clerk' z76 0003")).status);
  // His connection is still open. The deletion has to take effect there at once, not only at his
  // next login.
  EXPECT_EQ(kForbidden, clerk.Ask(2, Bytes("00000000 0001")).status);
}

// Who says all the time that he is there, and takes no answer, isn't listened to for long.
TEST(Strangers, FillNoMemoryWithAnswers) {
  const TestServer server;
  TestClient client(server), other(server);
  constexpr size_t kMuch = 32 << 20;
  // The client reads nothing while it sends. The server has to stop taking requests before 16 MB
  // have gone through, or its unread answers would pile up.
  EXPECT_LT(client.SendUntilRefused(Bytes("F9 00 0000 00000000 01020304"), kMuch), kMuch / 2);
  Play(other, {{18, "0001", "00000003"}});
}

// A broken line goes on where it was only for who tells what he has got.
TEST(Users, FillNoMemoryWithAnswersThatTheyNeverConfirm) {
  constexpr uint8_t kCount = 67, kResumption = 68;
  constexpr int kAnswers = 20;
  const TestServer server;
  TestClient client(server, TestClient::Bare()), other(server);
  // The greeting has 72 bytes, and the last 16 of them are what a client must show to resume its
  // connection.
  const std::string secret = client.ReceiveRaw(72).substr(56);
  client.SendPacket(kCount, 0, 0);
  EXPECT_EQ(0, client.Open(1));
  for (const char* user : {"", "Designer"}) EXPECT_EQ(0, client.Identify(1, user).status);
  const std::string firm = Bytes("00000000 0001");
  EXPECT_EQ(0, other.Ask(4, firm + Firm(1, "Rio", std::string(1 << 20, 'x'))).status);
  // Twenty answers of more than 1 MB each are read but never confirmed. Keeping all of them for a
  // resumption would take over 20 MB for one client.
  for (int i = 0; i < kAnswers; ++i) EXPECT_EQ(0, client.Ask(2, firm).status);
  TestClient later(server, TestClient::Bare());
  later.ReceiveRaw(72);
  // The 16 bytes of the secret and a count of zero make up the announced 20 bytes. With that count
  // the client claims to have received nothing, so the server would need every answer from the
  // beginning.
  later.SendPacket(kResumption, 0, 20, secret + std::string(4, '\0'));
  EXPECT_TRUE(later.ReceiveRaw(12).empty()) << "all is kept";
  Play(other, {{17, "0001", "00000003"}});
}

// Nobody needs a password for saying that he is a client.
TEST(Strangers, LeaveRoomForOthersFromWhereverTheyCome) {
  // 11 times 19 makes 209 connections, more than the 200 that the next test fills the server with.
  // No single address brings more than 19.
  constexpr uint32_t kAddresses = 11, kOfEach = 19;  // more than there is room for
  const TestServer server;
  SetPassword(server);
  // This client has an address that none of the strangers uses. It hasn't logged in yet, so only
  // its address sets it apart from them.
  TestClient known(server, ""), asked(server, TestClient::Bare{.from = INADDR_LOOPBACK + 99});
  EXPECT_EQ(0, known.Identify(1, "Designer", Bytes(kSecret)).status);
  asked.ReceiveRaw(72);
  asked.Open(1);
  asked.Identify(1, "");  // and types his name now
  std::vector<std::unique_ptr<TestClient>> strangers;
  for (uint32_t i = 0; i < kAddresses * kOfEach; ++i) {
    // The index divided by 19 picks the address: strangers 0 to 18 share the first, 19 to 37 the
    // second.
    strangers.push_back(std::make_unique<TestClient>(
        server, TestClient::Bare{.from = INADDR_LOOPBACK + 1 + i / kOfEach}));
    EXPECT_EQ(72u, strangers.back()->ReceiveRaw(72).size());
    strangers.back()->Open(1);
    strangers.back()->Identify(1, "");
  }
  // He was still choosing his name when the strangers came, and must not have lost his place to
  // them.
  EXPECT_EQ(0, asked.Identify(1, "Designer", Bytes(kSecret)).status);
  Play(known, {{17, "0001", "00000003"}});
}

TEST(Clients, AreToldWhenThereIsNoRoomForMore) {
  constexpr int kMostClients = 200;
  const TestServer server;
  std::vector<std::unique_ptr<TestClient>> clients;
  for (int i = 0; i < kMostClients; ++i) clients.push_back(std::make_unique<TestClient>(server));
  // One client too many is still greeted and gets an error when it opens a process, so its user
  // learns the reason instead of seeing the line go dead.
  TestClient later(server, TestClient::Bare());
  EXPECT_EQ(72u, later.ReceiveRaw(72).size());
  EXPECT_EQ(-12, later.Open(1));
}

TEST(Strangers, SendNoLongMessages) {
  const TestServer server;
  TestClient client(server, TestClient::Bare());
  client.ReceiveRaw(72);
  client.Open(1);
  // Only the header is sent, announcing 1 MB. The server has to hang up on the announced length,
  // before it makes room for it, as nobody has logged in.
  client.SendPacket(3, 1, 1 << 20);
  EXPECT_TRUE(client.IsClosed());
}

TEST(Answers, MayBeLongForSlowReaders) {
  const TestServer server;
  TestClient client(server), other(server);
  constexpr int kRows = 80;
  EXPECT_EQ(
      0, client.Ask(4, Bytes("00000000 0001") + Firm(1, "Rio", std::string(1 << 20, 'x'))).status);
  Play(client, {{7, "0001 00000050"}});
  // Puts the same record at each of the 80 places, so one text of 1 MB gives a reply of about 80
  // MB.
  for (int32_t row = 0; row < kRows; ++row) {
    ByteWriter body;
    body.U32(uint32_t(row));
    body.U16(1);
    body.U32(0);
    EXPECT_EQ(0, client.Ask(6, body.View()).status);
  }
  // Sent without waiting for the reply, so that the other client is served while the long answer
  // is still on its way.
  client.Send(189, Bytes("0001 0001 00000000 00000050 0001 0005"));
  Play(other, {{41, ""}, {18, "0001", "00000003"}});  // which is served meanwhile
  // Each row has 8 bytes besides its text, so that is 1 + 80 * 1,048,584 + 2 = 83,886,723 bytes.
  // None may be lost while the reader lags behind.
  EXPECT_EQ(size_t(1 + kRows * (4 + 4 + (1 << 20)) + 2), client.ReceiveReply().body.size());
}

TEST(Users, FillNoMemoryWithWhatTheyKeep) {
  constexpr int16_t kCopy = 83, kRemove = 85;
  Options options;
  options.mostKeptBytes = 20 << 20;
  const TestServer server(MakeTestDatabase(), options);
  TestClient client(server), other(server);
  // Makes each kept copy large: 1,000,000 places at four bytes are 4 MB, and about five of them
  // fill the 20 MB allowed.
  EXPECT_EQ(0, client.Ask(7, Bytes("0001 000F4240")).status) << "1,000,000 places";
  const auto ask = [&](int16_t code, char name) {
    return client.Ask(code, Bytes("0001") + '\1' + name + std::string(84, '\0')).status;
  };
  char name = 'A';
  while (name < 'Z' && ask(kCopy, name) == 0) ++name;
  EXPECT_LT(name, 'J');
  EXPECT_EQ(0, client.Ask(2, Bytes("00000000 0001")).status) << "records can be looked at";
  EXPECT_EQ(0, other.Ask(17, Bytes("0001")).status);
  EXPECT_EQ(0, ask(kRemove, 'A'));
  // Removing a copy has to give its bytes back, or the client would stay at the limit for good.
  EXPECT_EQ(0, ask(kCopy, 'A'));
}

TEST(Users, FillNoMemoryWithSemaphores) {
  constexpr int16_t kTake = 14, kGiveBack = 15;
  Options options;
  options.mostKeptBytes = 64 << 10;
  const TestServer server(MakeTestDatabase(), options);
  TestClient client(server);
  const auto name = [](int number) { return Bytes("p32'S" + std::to_string(number) + "'"); };
  const auto take = [&](int number) {
    return client.Ask(kTake, name(number) + Bytes("00000000 0001")).status;
  };
  int count = 0;
  while (count < 1000 && take(count) == 0) ++count;
  // The loop also ends at 1000, so this tells a refusal from simply having tried enough.
  EXPECT_LT(count, 1000);
  EXPECT_EQ(0, client.Ask(kGiveBack, name(0)).status);
  // The same name that was refused a moment ago fits now, in the room that the first one gave
  // back.
  EXPECT_EQ(0, take(count));
}

// One record may stand at many places, and a field in many columns.
TEST(Users, GetNoMoreAtOnceThanThereIsMemoryFor) {
  constexpr int16_t kSort = 36, kArrays = 91, kSelect = 171, kRows = 189;
  constexpr int kPlaces = 1000, kTooLarge = -10606;
  Options options;
  options.mostBytesAtOnce = options.longestReply = 1 << 20;
  const TestServer server(MakeTestDatabase(), options);
  TestClient client(server);
  const std::string notes(2000, 'x');
  EXPECT_EQ(0, client.Ask(4, Bytes("00000000 0001") + Firm(1, "Rio", notes)).status);
  // Fills all 1,000 places with record 0, four zero bytes for each, so a single stored record is
  // counted a thousand times.
  EXPECT_EQ(
      0,
      client.Ask(kSelect, Bytes("z84 0001 0000 000003E8 z" + std::to_string(4 * kPlaces))).status);
  const std::string rows = "00000000 000003E7 0001 0001 ", column = "0001 0005 0012 0000";
  // 1,000 places times 2,000 characters are about 2 MB, twice what is allowed at once, although
  // only one text is stored.
  EXPECT_EQ(kTooLarge, client.Ask(kArrays, Bytes(rows + column)).status);
  EXPECT_EQ(kTooLarge, client.Ask(kRows, Bytes("0001 0001 00000000 000003E8 0001 0005")).status);
  std::string criteria = "0064 0001 ";
  // A hundred sort criteria on the same long field: the columns multiply the memory just as the
  // places do.
  for (int i = 0; i < 100; ++i) criteria += "0001 0001 01 00 05 00 z84 00000000 ";
  EXPECT_EQ(kTooLarge, client.Ask(kSort, Bytes(criteria)).status);
  // The same request for places 0 to 99 needs about 200,000 bytes and passes, so it is the amount
  // that was refused.
  EXPECT_EQ(0, client.Ask(kArrays, Bytes("00000000 00000063 0001 0001" + column)).status);
}

// He would end the connection, and nothing that he works on is left then.
TEST(Users, GetNoLongerReplyThanTheyTake) {
  constexpr int16_t kArrays = 91;
  Options options;
  options.longestReply = 1000;
  const TestServer server(MakeTestDatabase(), options);
  TestClient client(server);
  EXPECT_EQ(0,
            client.Ask(4, Bytes("00000000 0001") + Firm(1, "Rio", std::string(2000, 'x'))).status);
  EXPECT_EQ(0, client.Ask(17, Bytes("0001")).status);
  const std::string rows = "00000000 00000002 0001 0001 0001 ";
  // The text of 2,000 characters exceeds the longest reply of 1,000 bytes. The client gets an
  // error in its place, and the next request on the same connection, for a short field, shows that
  // its selection is still there.
  EXPECT_EQ(-10606, client.Ask(kArrays, Bytes(rows + "0005 0012 0000")).status);
  EXPECT_EQ(0, client.Ask(kArrays, Bytes(rows + "0002 0012 0000")).status);
}

// What comes behind much that he hasn't read waits until he has.
TEST(Users, FillNoMemoryWithAnswersThatTheyDontRead) {
  constexpr int16_t kLoad = 2, kSave = 4;
  constexpr int kAnswers = 60;
  const TestServer server;
  TestClient client(server), other(server);
  const std::string large = Bytes("00000000 0001"), small = Bytes("00000001 0001");
  EXPECT_EQ(0, other.Ask(kSave, large + Firm(1, "Rio", std::string(1 << 20, 'x'))).status);
  const std::string before = other.Ask(kLoad, Bytes("00000001 FFFF")).body;
  for (int i = 0; i < kAnswers; ++i) client.Send(kLoad, Bytes("00000000 FFFF"));
  // This save comes behind 60 unread answers of 1 MB each, and must not be carried out until they
  // have been read.
  client.Send(kSave, small + Firm(2, "Rom"));
  // A round trip of another client gives the server time to run the save too early, if it were
  // going to.
  Play(other, {{41, ""}});
  EXPECT_EQ(before, other.Ask(kLoad, Bytes("00000001 FFFF")).body);
  for (int i = 0; i < kAnswers; ++i) EXPECT_EQ(0, client.ReceiveReply().status);
  EXPECT_EQ(0, client.ReceiveReply().status);
  // The change shows only now, after its own reply has come: the request was delayed and not
  // dropped.
  EXPECT_NE(before, other.Ask(kLoad, Bytes("00000001 FFFF")).body);
}

TEST(Users, FillNoMemoryWithCallsThatNobodyFetches) {
  constexpr int16_t kRegister = 173, kCall = 176;
  constexpr uint32_t kMuch = 20 << 20;
  const TestServer server;
  TestClient client(server);
  int names = 0;
  while (names < 1000 && client.Ask(kRegister, Bytes("z32 p32'Helper'")).status == 0) ++names;
  // Registering the same name over and over must meet a limit too.
  EXPECT_LT(names, 1000);
  ByteWriter call;
  call.Bytes(Bytes("z32 p32'Helper' z68 0001"));
  call.U8(kZvBlob);
  call.U32(kMuch);
  call.Zeros(kMuch);
  // One call of 20 MB would be kept once for each registration: ten of them would already take 200
  // MB. So the sum has to be checked, not the single call.
  EXPECT_EQ(-10606, client.Ask(kCall, call.View()).status) << "for each of the names";
}

TEST(DamagedFiles, AreOnlyRead) {
  const std::string path = MakeTestDatabase();
  constexpr std::streamoff kPage = 4096;
  // The pages of one table are zeros: which, is found out by trying.
  const auto pages = std::streamoff(ReadWholeFile(path).size()) / kPage;
  int readOnly = 0;
  // Goes from the last page down to page 2 and ends at the first one whose damage leaves the file
  // usable for reading.
  for (std::streamoff page = pages - 1; page > 1 && readOnly == 0; --page) {
    const std::string damaged = TestHomeFolder() + "/damaged.zvdb";
    // Each attempt starts from a new copy, so the damage of the page before is gone.
    std::ofstream(damaged, std::ios::binary) << ReadWholeFile(path);
    std::fstream file(damaged, std::ios::in | std::ios::out | std::ios::binary);
    file.seekp(page * kPage);
    file << std::string(kPage, '\x55');
    // Closing writes out the buffer; the store below has to see the damaged page.
    file.close();
    try {
      // Declared inside the try block, so the store is closed again before the server opens the
      // same file.
      Store store(damaged, Store::kOpen);
      // Skips pages whose damage already prevents opening or touches the records and resources.
      // What remains is damage that loading a record doesn't meet.
      if (store.Number("SELECT count(*) FROM rec", -1) != 7) continue;
      if (store.Number("SELECT count(*) FROM res", -1) < 9) continue;
    } catch (const StorageError&) {
      continue;
    }
    const TestServer server(damaged);
    TestClient client(server);
    // Reading still works, while the save is refused, so nothing is written on top of the damage.
    EXPECT_EQ(0, client.Ask(2, Bytes("00000000 FFFF")).status);
    EXPECT_EQ(-10607, client.Ask(4, Bytes("FFFFFFFD 0001") + Firm(9, "Rom")).status);
    ++readOnly;
  }
  // Without this the test would pass even if no page had met the conditions and nothing had been
  // tried.
  EXPECT_EQ(1, readOnly);
}

TEST(OtherFiles, StayAsTheyAre) {
  const std::string path = TestHomeFolder() + "/README.md";
  std::ofstream(path) << "# Read me";
  // Set explicitly, so that the comparison below doesn't depend on the umask.
  chmod(path.c_str(), 0644);
  EXPECT_THROW(Store(path, Store::kOpen), StorageError);
  struct stat facts {};
  EXPECT_EQ(0, stat(path.c_str(), &facts));
  // A database gets the mode 0600 when it is served. A file that turns out to be something else
  // must keep its own, and no lock file may be left beside it.
  EXPECT_EQ(0644u, facts.st_mode & 0777);
  EXPECT_NE(0, access((path + ".lock").c_str(), F_OK));
}

TEST(ReadOnlyFiles, AreNamedWithWhatToDo) {
  const std::string path = MakeTestDatabase();
  chmod(path.c_str(), 0444);
  const uid_t before = geteuid();
  constexpr uid_t kNobody = 65534;
  // Root may write a file whatever its mode says, so the test gives up those rights while it opens
  // the store. For any other user this changes nothing.
  EXPECT_EQ(0, seteuid(before == 0 ? kNobody : before));
  chmod(TestHomeFolder().c_str(), 0755);
  std::string problem;
  try {
    Store store(path, Store::kOpen);
  } catch (const StorageError& error) {
    problem = error.what();
  }
  // Taken back before the result is checked, because the tests that follow run in the same
  // process.
  EXPECT_EQ(0, seteuid(before));
  EXPECT_NE(std::string::npos, problem.find("test.zvdb can't be written. Whoever runs")) << problem;
}

}  // namespace
}  // namespace zv::server
