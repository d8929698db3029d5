// Resources on a server that follows a script.

#include "data/pseudores/pseudo_res_server.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <tuple>

#include "data/pseudores/edit_lock.h"
#include "data/pseudores/pseudo_res_chain.h"
#include "net/components/network_call.h"
#include "net/link/link_host.h"
#include "net/link/network_alert.h"
#include "net/link/request_link.h"
#include "net/link/server_session.h"
#include "platform/base/fiber.h"
#include "platform/files/resources.h"
#include "tests/net/link/scripted_server.h"
#include "tests/support/test_places.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/core/swap_templates.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/folder.h"

namespace zv {
namespace {

constexpr int32_t kFile = 17;
// More than a signed number of four bytes can hold, so a date treated as signed anywhere on its
// way would show.
constexpr uint32_t kDate = 3'000'000'000;
constexpr ResType kSettings = "schd"_4;  // numbers of two bytes

std::string Text(Handle data) {
  return data ? std::string(*data, static_cast<size_t>(GetHandleSize(data))) : "none";
}

// Each test runs once for either byte order of the server. MapOf(), Numbers() and Push() write in
// the order of the server, Ours() in that of the program, so comparing the two also checks the
// conversion. Answers are scripted per request code and used up in turn; their order among
// different codes doesn't matter.
class PseudoResServerTest : public testing::TestWithParam<std::endian> {
 protected:
  // The date is the one Numbers() sends by default, so a resource and its answer agree unless a
  // test wants otherwise.
  struct Resource {
    ResType type;
    int16_t id;
    uint32_t date = kDate;
  };

  void SetUp() override {
    ASSERT_NE(OpenProgramResources(), -1);
    ASSERT_EQ(LoadByteSwapTemplates(), 0);
    InstallRequestLink();
    InstallPseudoResources();
    TestClock();
    FSRef home;
    ASSERT_EQ(FSPathMakeRef(std::filesystem::canonical(TestHomeFolder()).string(), &home), 0);
    ASSERT_EQ(VFile(VFolder(home), VText(PView("cache"))).GetFSSpec(fCache), 0);
    // A copy left by an earlier test would be used instead of asking the server, and the counts of
    // requests would be wrong.
    std::filesystem::remove(fCachePath);
  }
  // The file, the session and gStructure outlive the fixture, so they are cleared here for the
  // next test, the file while there is still a session.
  void TearDown() override {
    Close();
    CloseServerSession();
    gStructure = {};
  }

  // Each resource is of a type of its own.
  std::string MapOf(const std::vector<Resource>& resources) const {
    ByteWriter map(GetParam());
    // How many bytes of the map follow separately; 0 means that all of it is here.
    // MapMayComeInPieces uses another value.
    map.U32(0);
    map.U16(static_cast<uint16_t>(resources.size()));
    for (const Resource& resource : resources) {
      // The number of IDs of this type. With several, all IDs come first and then all dates, as
      // SeveralInOneExchange writes them.
      map.U16(1);
      map.U32(resource.type);
      map.U16(static_cast<uint16_t>(resource.id));
      map.U32(resource.date);
    }
    return std::string(map.View());
  }

  bool Open(const std::vector<Resource>& resources) { return OpenWithMap(MapOf(resources)); }
  // Scripts both answers that opening needs, the list of files and the map, and then opens. False
  // means that no file was opened.
  bool OpenWithMap(const std::string& map) {
    ByteWriter files(GetParam());
    files.U16(1);
    files.U32(kFile);
    files.U32("BAS5"_4);
    files.U16(0);
    files.PString("Test");
    server.Answer(req_ListPseudoResFiles, files.View());
    server.Answer(req_getresmap, map);
    return OpenServerPseudoResFile(fCache) != 0;
  }
  // May be called when nothing is open, as TearDown() does after tests that closed the file
  // themselves.
  static void Close() {
    if (CPseudoResFile* structure = gPseudoResManager.StructureFile())
      gPseudoResManager.Close(*structure, true);
  }

  // What a resource of two-byte numbers is answered with.
  std::string Numbers(std::initializer_list<uint16_t> numbers, uint32_t date = kDate) const {
    ByteWriter reply(GetParam());
    for (const uint16_t number : numbers) reply.U16(number);
    reply.U32(date);
    return std::string(reply.View());
  }
  static std::string Ours(std::initializer_list<uint16_t> numbers) {
    ByteWriter bytes;
    for (const uint16_t number : numbers) bytes.U16(number);
    return std::string(bytes.View());
  }

  // Counts since the start of the test, across all connections, so tests that reopen the file
  // compare with a count taken before.
  int Asked(RequestCode code) const {
    int count = 0;
    for (const int16_t asked : server.Codes()) count += asked == code;
    return count;
  }

  // Ahead of the answer to the next request.
  void Push(const Resource& resource, ResourceNotice::Kind kind) {
    ByteWriter notice(GetParam());
    notice.U32(resource.type);
    notice.U16(static_cast<uint16_t>(resource.id));
    notice.U32(kFile);
    notice.U8(kind);
    notice.U8(0);
    server.AnswerWith(req_getfic,
                      {server.Header(3, 12), std::string(notice.View()), server.Header(0, 0)});
    std::ignore = sendxrequest(req_getfic);
  }

  const std::string fCachePath = TestHomeFolder() + "/cache";
  FSSpec fCache;
  ScriptedServer server{GetParam()};
};

INSTANTIATE_TEST_SUITE_P(ByteOrders, PseudoResServerTest,
                         testing::Values(std::endian::big, std::endian::little),
                         [](const auto& info) {
                           return info.param == std::endian::big ? "Ours" : "Other";
                         });

TEST_P(PseudoResServerTest, LoadsTogetherWhatIsNotHereYet) {
  const auto load = [] {
    // Leaves out "far " but lets "PAZv" pass. Still just one resource is asked for below, so
    // LoadTogether() itself skips that type.
    const auto isWanted = [](const PseudoResMap::TypeList& list) { return list.type != "far "_4; };
    gPseudoResManager.StructureFile()->LoadTogether(isWanted, {{req_nbfic}});
  };
  const std::vector<Resource> resources{{kSettings, 1}, {"far "_4, 2}, {"PAZv"_4, 0}};
  ASSERT_TRUE(Open(resources));
  server.Answer(req_getres, Numbers({1, 300}));
  load();
  EXPECT_EQ(Asked(req_getres), 1);
  EXPECT_EQ(Asked(req_nbfic), 1);
  EXPECT_EQ(Text(GetPseudoResource(kSettings, 1)), Ours({1, 300}));
  // Still one: the data was already in memory when it was asked for.
  EXPECT_EQ(Asked(req_getres), 1);

  Close();
  ASSERT_TRUE(Open(resources));
  load();
  // After reopening, the copy in the cache has the date the map gives, so loading together finds
  // nothing to fetch.
  EXPECT_EQ(Asked(req_getres), 1);
}

TEST_P(PseudoResServerTest, FetchesOnceAndKeepsACopyForTheNextConnection) {
  ASSERT_TRUE(Open({{kSettings, 1}, {"PAZv"_4, 0}}));
  server.Answer(req_getres, Numbers({1, 300}));
  server.Answer(req_getres, Numbers({0, 0, 0}));
  EXPECT_EQ(Text(GetPseudoResource(kSettings, 1)), Ours({1, 300}));
  EXPECT_EQ(Text(GetPseudoResource(kSettings, 1)), Ours({1, 300}));
  GetPseudoResource("PAZv"_4, 0);
  // Three calls, two requests: the second call for the settings was answered from memory.
  EXPECT_EQ(Asked(req_getres), 2);
  EXPECT_EQ(GetPseudoResource(kSettings, 2), nullptr);
  EXPECT_EQ(PseudoResError(), kPseudoResNotFound);
  Close();

  struct stat info;
  ASSERT_EQ(stat(fCachePath.c_str(), &info), 0);
  // Readable and writable for the owner alone, since the cache holds data from the server.
  EXPECT_EQ(info.st_mode & 0777, 0600u);

  struct {
    uint32_t date;
    int asked;
  } const connections[] = {{kDate, 0}, {kDate + 1, 1}, {kDate - 5, 1}};
  // The cached copy counts just if its date is the one in the map. An earlier date makes it as
  // useless as a later one, so the last connection asks again too.
  for (const auto& [date, asked] : connections) {
    ASSERT_TRUE(Open({{kSettings, 1, date}, {"PAZv"_4, 0}}));
    const int before = Asked(req_getres);
    // Scripted just when it will be fetched. Otherwise the request for "PAZv" below, which has the
    // same code, would get this answer.
    if (asked) server.Answer(req_getres, Numbers({1, 300}));
    EXPECT_EQ(Text(GetPseudoResource(kSettings, 1)), Ours({1, 300}));
    EXPECT_EQ(Asked(req_getres) - before, asked) << date - kDate;
    GetPseudoResource("PAZv"_4, 0);
    EXPECT_EQ(Asked(req_getres) - before, asked + 1) << "passwords are never kept";
    Close();
  }
}

TEST_P(PseudoResServerTest, CacheOfAnotherVersionIsMadeAnew) {
  // Of these versions 2053 alone is accepted; a higher one is refused as well as a lower one.
  for (const auto& [version, isKept] : {std::pair(2052, false), {2053, true}, {2056, false}}) {
    CPseudoResFile cache(fCache, false);
    ASSERT_TRUE(cache.Create("Test"_4, "LOCZ"_4));
    const be32 stored(version);
    EXPECT_TRUE(cache.AddResourceData(BytesOf(stored), {"pvsr"_4, 0}));
    // Has the date that the map will give, so the version alone decides whether this copy is used.
    EXPECT_TRUE(cache.AddResourceData(Ours({5}), {kSettings, 1}, kDate));
    // The file has to be complete and no longer marked as in use before the connection opens it as
    // its cache.
    cache.Close(true);
    ASSERT_TRUE(Open({{kSettings, 1}}));
    const int before = Asked(req_getres);
    GetPseudoResource(kSettings, 1);
    // No answer is scripted, since just the attempt to fetch counts here.
    EXPECT_EQ(Asked(req_getres) - before, isKept ? 0 : 1) << version;
    Close();
    std::filesystem::remove(fCachePath);
  }
}

TEST_P(PseudoResServerTest, ChangesOfOthersArriveInTheSameHandle) {
  ASSERT_TRUE(Open({{kSettings, 1}, {"Gone"_4, 1}, {"Held"_4, 1}}));
  server.Answer(req_getres, Numbers({1}));
  const Handle settings = GetPseudoResource(kSettings, 1);
  // The notice leaves the data alone. The next GetPseudoResource() fetches it and puts it into the
  // handle that callers already have, even if the size is another.
  Push({kSettings, 1}, ResourceNotice::kChanged);
  EXPECT_EQ(Text(settings), Ours({1})) << "until somebody asks";
  server.Answer(req_getres, Numbers({2, 3}));
  EXPECT_EQ(GetPseudoResource(kSettings, 1), settings);
  EXPECT_EQ(Text(settings), Ours({2, 3}));

  // Who has locked it keeps what was there.
  Push({kSettings, 1}, ResourceNotice::kChanged);
  // New data of another size could move the block, and whoever locked it may hold a pointer into
  // it. So the old numbers stay until it is unlocked and loaded again.
  HLock(settings);
  server.Answer(req_getres, Numbers({4, 5, 6}));
  EXPECT_EQ(GetPseudoResource(kSettings, 1), settings);
  EXPECT_EQ(Text(settings), Ours({2, 3}));
  HUnlock(settings);
  server.Answer(req_getres, Numbers({4, 5, 6}));
  EXPECT_TRUE(LoadPseudoResource(settings));
  EXPECT_EQ(Text(settings), Ours({4, 5, 6}));

  // An answer that fails leaves the data to those who use it.
  Push({kSettings, 1}, ResourceNotice::kRemoved);
  server.Answer(req_getres, {}, -5);
  EXPECT_EQ(GetPseudoResource(kSettings, 1), nullptr);
  EXPECT_EQ(Text(settings), Ours({4, 5, 6}));

  // The notices below change the map as if resources had been added and removed here. The count
  // shows that they aren't sent on as changes of our own.
  const int sent = Asked(req_addres);
  Push({"New "_4, 3}, ResourceNotice::kAdded);
  Push({"Gone"_4, 1}, ResourceNotice::kRemoved);
  EXPECT_EQ(CountPseudoResources("New "_4), 1);
  EXPECT_EQ(CountPseudoResources("Gone"_4), 0);
  EXPECT_EQ(Asked(req_addres), sent) << "nothing goes back to the server";
}

TEST_P(PseudoResServerTest, ChangesGoToTheServerAtOnce) {
  ASSERT_TRUE(Open({{kSettings, 1}}));
  server.Answer(req_getres, Numbers({1}));
  const Handle settings = GetPseudoResource(kSettings, 1);
  (*settings)[1] = 9;
  // Taken before the write, as the count may not start from 0; a successful write adds one.
  const int16_t writes = GetResourceWriteCount(kSettings, 1);
  EXPECT_TRUE(WritePseudoResource(settings));
  // File, type, ID and then the data with the 9 that was just set, all in the order of the server.
  // No date goes along.
  ByteWriter written(GetParam());
  written.U32(kFile);
  written.U32(kSettings);
  written.U16(1);
  written.U16(9);
  EXPECT_EQ(server.Calls().back().code, req_writeres);
  EXPECT_EQ(server.Calls().back().body, written.View());
  EXPECT_EQ(GetResourceWriteCount(kSettings, 1), writes + 1);

  // There is no resource 2 yet, so this adds one; the same call for an existing resource writes
  // it, as further down. A request without a scripted answer succeeds here.
  EXPECT_TRUE(PutPseudoResource(Ours({7}), kSettings, 2));
  EXPECT_EQ(server.Calls().back().code, req_addres);
  // The error of the server reaches the caller unchanged through PseudoResError(), and the map
  // must not keep an entry the server doesn't have.
  server.Answer(req_addres, {}, -10605);
  EXPECT_FALSE(PutPseudoResource(Ours({8}), kSettings, 3));
  EXPECT_EQ(PseudoResError(), -10605);
  EXPECT_EQ(GetPseudoResourceIDs(kSettings), (std::vector<int16_t>{1, 2}))
      << "refused, so not there";
  // Resource 2 exists, so this goes out as a write. The new data is longer, and its refusal must
  // bring back both the old content and the old size.
  server.Answer(req_writeres, {}, -10605);
  EXPECT_FALSE(PutPseudoResource(Ours({8, 8}), kSettings, 2));
  EXPECT_EQ(Text(GetPseudoResource(kSettings, 2)), Ours({7})) << "refused, so as it was";

  // Meant for the first removal alone. That one fails and leaves the resource in place, so the
  // second can still succeed.
  server.Answer(req_rmveres, {}, -5);
  EXPECT_FALSE(RemovePseudoResourceById(kSettings, 2));
  EXPECT_TRUE(RemovePseudoResourceById(kSettings, 2));
  EXPECT_EQ(GetPseudoResource(kSettings, 2), nullptr);
  EXPECT_EQ(UniquePseudoResID(kSettings), 0) << "no answer";
}

TEST_P(PseudoResServerTest, SeveralInOneExchange) {
  ByteWriter map(GetParam());
  // One type with three IDs: the IDs stand together, and the three dates follow behind them.
  map.U32(0);
  map.U16(1);
  map.U16(3);
  map.U32(kSettings);
  for (const uint16_t id : {4, 5, 6}) map.U16(id);
  for (int i = 0; i < 3; ++i) map.U32(kDate);
  ASSERT_TRUE(OpenWithMap(std::string(map.View())));

  ByteWriter reply(GetParam());
  // One resource in the answer: the size of its data, the data, its ID, then the length of the
  // name and the name.
  const auto put = [&](uint16_t id, uint16_t number, std::string_view name) {
    reply.U32(2);
    reply.U16(number);
    reply.U16(id);
    reply.U16(static_cast<uint16_t>(name.size()));
    reply.Bytes(name);
  };
  put(5, 50, "five");  // not in the order that was known
  put(4, 40, "");
  // A size with nothing behind it. Reading stops there and reports an error, but the two resources
  // that came whole are still returned.
  reply.U32(1000000);  // more than comes
  server.Answer(req_getallindres, reply.View());
  const auto resources = GetAllIndPseudoResources(kSettings, 3);
  ASSERT_EQ(resources.size(), 2u);
  EXPECT_EQ(PseudoResError(), kNoReplyError);
  // The result follows the answer, not the map, in which 4 comes first.
  EXPECT_EQ(resources[0].id, 5);
  EXPECT_EQ(resources[0].name, "five");
  EXPECT_EQ(Text(resources[0].data), Ours({50}));
  EXPECT_EQ(Text(GetPseudoResource(kSettings, 4)), Ours({40}));
  // What came in the common answer is kept, so getting resource 4 above needed no request of its
  // own.
  EXPECT_EQ(Asked(req_getres), 0);
}

TEST_P(PseudoResServerTest, MapMayComeInPieces) {
  const std::string map = MapOf({{kSettings, 1}, {"Text"_4, 2}});
  // The map takes 30 bytes. The first 14 go into the answer: the leading word and 10 bytes of
  // content. The other 16 come after it.
  const std::string rest(map.substr(14));
  ByteWriter start(GetParam());
  // Announces those 16 bytes, which the length in the header doesn't cover.
  start.U32(static_cast<uint32_t>(rest.size()));
  start.Bytes(map.substr(4, 10));
  server.AnswerWith(req_getresmap, {server.Header(0, 14), std::string(start.View()), rest});
  ByteWriter files(GetParam());
  // A list without files is no obstacle: the map is enough to open.
  files.U16(0);
  server.Answer(req_ListPseudoResFiles, files.View());
  ASSERT_NE(OpenServerPseudoResFile(fCache), 0);
  EXPECT_EQ(GetPseudoResourceTypes(), (std::vector<ResType>{kSettings, "Text"_4}));
}

TEST_P(PseudoResServerTest, MapsThatContradictThemselvesOpenNothing) {
  const std::string map = MapOf({{kSettings, 1}, {"Text"_4, 2}});
  // Nothing at all, a cut in the count of types, one in the first type, and a last date that lacks
  // one byte.
  for (const size_t size : {size_t{0}, size_t{5}, size_t{9}, map.size() - 1}) {
    EXPECT_FALSE(OpenWithMap(map.substr(0, size))) << size;
    EXPECT_EQ(StructurePseudoResFile(), 0);
    // Ends the session, so that the next size is tried on a new connection.
    CloseServerSession();
  }
}

// Processes as fibers: the test is the scheduler.
class PseudoResProcessTest : public PseudoResServerTest {
 protected:
  // The yield of a process returns to the main fiber, which is the test. The test itself runs as
  // process 0 and has nobody to yield to. Delay() moves the test clock on instead of waiting, so
  // whole seconds pass at once.
  void SetUp() override {
    PseudoResServerTest::SetUp();
    FiberMain();
    gProcesses.Current = [] { return gRunning; };
    gProcesses.Yield = [] {
      if (gRunning != 0) FiberSwitch(FiberMain());
    };
    gProcesses.Delay = [](ProcessNumber, int32_t ticks) { TestAdvance(ticks); };
  }

  // Until it yields.
  static Fiber* Start(ProcessNumber number, void (*main)()) {
    Fiber* fiber = FiberMake(1 << 18, main);
    Run(number, fiber);
    return fiber;
  }
  static void Run(ProcessNumber number, Fiber* fiber) {
    // Set before the switch, so that the process finds its own number from its first step, and
    // back to 0 once it yields.
    gRunning = number;
    FiberSwitch(fiber);
    gRunning = 0;
  }
  // What the process still claims is given back while it has its number; the fiber goes last,
  // wherever in its code it was stopped.
  static void End(ProcessNumber number, Fiber* fiber) {
    ReleaseProcessClaims(number);
    DestroyProcessValues(number);
    FiberDelete(fiber);
  }

  static inline ProcessNumber gRunning = 0;
};

INSTANTIATE_TEST_SUITE_P(Processes, PseudoResProcessTest, testing::Values(std::endian::big),
                         [](const auto&) { return "Ours"; });

TEST_P(PseudoResProcessTest, TwoWhoWantTheSameResourceAskOnce) {
  ASSERT_TRUE(Open({{kSettings, 1}}));
  server.Answer(req_getres, Numbers({1}));
  server.hangs = true;
  // Indexed by process number. The processes are 1 and 2, so place 0 stays unused.
  static Handle found[3];
  const auto get = [] {
    found[gRunning] = GetPseudoResource(kSettings, 1);
    // Keeps the process alive after its result is in, so the turns left over in the loop below do
    // no harm.
    for (;;) gProcesses.Yield();
  };
  Fiber* first = Start(1, get);
  // The first request is still without an answer here, so the second process has to wait for that
  // one instead of sending its own.
  Fiber* second = Start(2, get);
  server.hangs = false;
  for (int turn = 0; turn < 5; ++turn) {
    // Lets the network go on between the turns; the processes then find the answer when they run.
    NetworkIdleDefault();
    Run(1, first);
    Run(2, second);
  }
  EXPECT_TRUE(found[1]);
  EXPECT_EQ(found[1], found[2]);
  EXPECT_EQ(Asked(req_getres), 1);
  End(1, first);
  End(2, second);
}

TEST_P(PseudoResProcessTest, FetchThatItsProcessLeftIsTakenUpByTheNext) {
  ASSERT_TRUE(Open({{kSettings, 1}}));
  // The first answer is for the request that process 1 leaves behind, the second for the one the
  // test sends itself.
  server.Answer(req_getres, Numbers({1}));
  server.Answer(req_getres, Numbers({2}));
  KeepPseudoResFresh();
  server.hangs = true;
  // Start() comes back when the process yields in the middle of its fetch, and End() removes it
  // right there. A resource still counted as being fetched would keep the next caller waiting for
  // good.
  End(1, Start(1, [] { GetPseudoResource(kSettings, 1); }));
  server.hangs = false;
  EXPECT_EQ(Text(GetPseudoResource(kSettings, 1)), Ours({2}));
}

TEST_P(PseudoResProcessTest, RightToEditGoesBackWithItsLastHolder) {
  ASSERT_TRUE(Open({{kSettings, 1}}));
  for (int i = 0; i < 5; ++i) server.Answer(req_getreslock, Numbers({1}));
  {
    const EditLock outer(kSettings, 1);
    EXPECT_TRUE(outer.IsHeld());
    { const EditLock inner(kSettings, 1); }
    EXPECT_EQ(Asked(req_unloadres), 0);
  }
  EXPECT_EQ(Asked(req_unloadres), 1);

  // Takes the right without an EditLock and stops while it has it, so no destructor gives it back.
  Fiber* process = Start(1, [] {
    bool lockedByOther;
    GetPseudoResourceForEdit(kSettings, 1, lockedByOther);
    gProcesses.Yield();
  });
  { const EditLock lock(kSettings, 1); }
  EXPECT_EQ(Asked(req_unloadres), 1) << "the process still edits it";
  // ReleaseProcessClaims() drops the last claim, and just then is the server told.
  End(1, process);
  EXPECT_EQ(Asked(req_unloadres), 2);
}

TEST_P(PseudoResProcessTest, WaitsForOthersOnceASecond) {
  ASSERT_TRUE(Open({{kSettings, 1}}));
  // The first refusal is for the constructor, the other two for the first attempts of Wait(). Each
  // comes with the data, so the resource can be shown though not edited.
  for (int i = 0; i < 3; ++i) server.Answer(req_getreslock, Numbers({1}), -4444);
  server.Answer(req_getreslock, Numbers({2}));
  EditLock lock(kSettings, 1);
  EXPECT_TRUE(lock.IsHeldByOther());
  EXPECT_EQ(Text(lock.Resource()), Ours({1})) << "it can be read all the same";
  const uint32_t start = TickCount();
  EXPECT_TRUE(lock.Wait());
  // Three pauses of 60 ticks: two end in another refusal, and after the third the right is
  // granted.
  EXPECT_EQ(TickCount() - start, 180u);
  // The answer that grants the right brings the data as the other user left it, and that replaces
  // what was read before.
  EXPECT_EQ(Text(lock.Resource()), Ours({2}));

  server.Answer(req_getreslock, Numbers({2}), -4444);
  // Somebody else has the resource again, and the process is told to stop, so the wait ends
  // without the right instead of going on.
  gProcesses.MustStop = [] { return true; };
  EXPECT_FALSE(WaitForPseudoResourceLock(lock.Resource()));
}

}  // namespace
}  // namespace zv
