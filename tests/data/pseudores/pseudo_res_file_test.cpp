/*
 * Drives CPseudoResFile against a real file on disk and, in the last test, a chain of open files
 * through its free functions. The fixture clears the place, creates or reopens the file there, and
 * reads or replaces its raw bytes without going through the class. Many tests add resources, close
 * the file, open it anew and compare, because an open file may answer from memory and carries a
 * mark that makes a plain open fail. The same layout numbers recur: blocks of 64 bytes, the first
 * bitmap page at 4160, the map of a new file at 4672 and data from 5696.
 */
#include "data/pseudores/pseudo_res_file.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>

#include <filesystem>
#include <fstream>
#include <random>
#include <tuple>

#include "data/pseudores/pseudo_res_chain.h"
#include "platform/base/bytes.h"
#include "platform/base/clock.h"
#include "platform/files/resources.h"
#include "tests/support/test_places.h"
#include "toolbox/core/swap_templates.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/folder.h"

namespace zv {
namespace {

constexpr OSType kCreator = "Test"_4, kType = "LOCZ"_4;
constexpr PseudoResKey kForm{"FOZv"_4, 5};

// A missing resource reads as "none" and an empty one as "", so a comparison tells the two apart.
// The length comes from the handle, so zero bytes in the data count too.
std::string Text(Handle data) {
  return data ? std::string(*data, static_cast<size_t>(GetHandleSize(data))) : "none";
}

// fPath and fSpec name the same file, once for the standard library and once for the class under
// test, so a new name has to go into both.
class PseudoResFileTest : public testing::Test {
 protected:
  void SetUp() override {
    // What an earlier test left must not be found here. It is no error if there is nothing to
    // remove.
    std::filesystem::remove(fPath);
    TestClock();
    fSpec = SpecOf("resources");
  }
  void TearDown() override { TestClock(nullptr); }

  // The file comes back open and marked as in use, so a test has to close it before a plain Open()
  // succeeds.
  std::unique_ptr<CPseudoResFile> Create() const {
    auto file = std::make_unique<CPseudoResFile>(fSpec, false);
    EXPECT_TRUE(file->Create(kCreator, kType));
    return file;
  }
  // Null stands for a refusal; the reason is then in PseudoResError(), as MarkedWhileInUse checks.
  std::unique_ptr<CPseudoResFile> Open(bool allowInUse = false) const {
    auto file = std::make_unique<CPseudoResFile>(fSpec, false);
    return file->Open(allowInUse) ? std::move(file) : nullptr;
  }

  // The new handle is passed on as an OwnedHandle, so no test has to dispose of it.
  static bool Add(CPseudoResFile& file, PseudoResKey key, std::string_view text) {
    return file.AddResource(OwnedHandle(NewHandleOf(text.data(), text.size())), key);
  }

  // canonical() throws if the folder isn't there, so the home of the tests has to exist before
  // this is called.
  static FSSpec SpecOf(const char* name) {
    FSRef home;
    FSSpec spec;
    EXPECT_EQ(FSPathMakeRef(std::filesystem::canonical(TestHomeFolder()).string(), &home), 0);
    EXPECT_EQ(VFile(VFolder(home), VText(PView(name))).GetFSSpec(spec), 0);
    return spec;
  }

  // Shows just what has reached the disk. Changes the class still holds in memory are missing, so
  // tests close or update the file first.
  std::string Bytes() const {
    std::ifstream file(fPath, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }
  void SetBytes(std::string_view bytes) const { std::ofstream(fPath, std::ios::binary) << bytes; }

  const std::string fPath = TestHomeFolder() + "/resources";
  FSSpec fSpec;
};

TEST_F(PseudoResFileTest, NewFileHasItsLayout) {
  Create()->Close(true);
  const std::string bytes = Bytes();
  ASSERT_EQ(bytes.size(), 6208u);
  ByteReader reader(bytes);
  // The second word is the end of the blocks in use: 89 blocks of 64 bytes are 5696. The third is
  // where the map begins, which leaves it 1024 bytes up to that end.
  const uint32_t header[] = {"DDUX"_4, 5696, 4672, 64, 2, 0, "Mgic"_4, 0, 0};
  for (const uint32_t word : header) EXPECT_EQ(reader.U32(), word);
  // A table of 4096 bytes follows the header, from 64 to 4160. Its first entry points to the first
  // bitmap page, which lies right behind it.
  reader.Seek(64);
  EXPECT_EQ(reader.U32(), 4160u);
  // One bit stands for one block, the lowest bit first: 11 full bytes make 88 blocks, and \1 is
  // the 89th.
  EXPECT_EQ(bytes.substr(4160, 12), std::string(11, '\xFF') + '\1') << "89 blocks are in use";
  // The rest of the page is free: 4172 + 500 is 4672, where the map begins. A page of 512 bytes
  // thus covers 4096 blocks, or 262144 bytes of file.
  EXPECT_EQ(bytes.substr(4172, 500), std::string(500, '\0'));
}

TEST_F(PseudoResFileTest, KeepsWhatWasAddedWrittenAndRemoved) {
  auto file = Create();
  EXPECT_TRUE(Add(*file, kForm, "a form"));
  EXPECT_TRUE(Add(*file, {"FOZv"_4, 6}, "another"));
  EXPECT_TRUE(Add(*file, {"List"_4, -1}, ""));
  EXPECT_TRUE(file->AddResourceData("at once", {"List"_4, 9}, 77));
  EXPECT_TRUE(file->SetName({"FOZv"_4, 6}, "Entry"));
  EXPECT_TRUE(file->SetName(kForm, "Gone"));
  EXPECT_TRUE(file->Remove(kForm));
  EXPECT_FALSE(file->Remove(kForm));
  EXPECT_EQ(PseudoResError(), kNoSuchPseudoRes);

  const Handle form = file->GetResource({"FOZv"_4, 6});
  // The handle itself is resized, and WriteResource() takes the new size from it. 300 bytes no
  // longer fit where "another" was, so this also covers data that moves.
  SetHandleSize(form, 300);
  std::fill_n(*form, 300, 'x');
  EXPECT_TRUE(file->WriteResource(form));
  file->Close(true);

  file = Open();
  ASSERT_TRUE(file);
  // The test added two types; the third holds the names given with SetName(), which are kept as a
  // resource like others and so turn up in the list.
  EXPECT_EQ(file->GetTypes(), (std::vector<ResType>{"FOZv"_4, "List"_4, "NAM#"_4}));
  EXPECT_EQ(file->GetIDs("List"_4), (std::vector<int16_t>{-1, 9}));
  EXPECT_EQ(Text(file->GetResource({"FOZv"_4, 6})), std::string(300, 'x'));
  EXPECT_EQ(Text(file->GetResource({"List"_4, -1})), "");
  EXPECT_EQ(Text(file->GetIndResource("List"_4, 2)), "at once");
  EXPECT_EQ(file->GetDate({"List"_4, 9}), 77u);
  EXPECT_EQ(file->GetName({"FOZv"_4, 6}), "Entry");
  // Names are found whatever their case. An unknown name gives 0, as the next check shows: the
  // name went with its resource.
  EXPECT_EQ(file->GetIDByName("FOZv"_4, "entry"), 6);
  EXPECT_EQ(file->GetIDByName("FOZv"_4, "Gone"), 0);
  EXPECT_EQ(file->GetResource(kForm), nullptr);
  EXPECT_EQ(PseudoResError(), kPseudoResNotFound);
}

TEST_F(PseudoResFileTest, SpaceIsTakenInBlocksAndUsedAgain) {
  auto file = Create();
  const auto offset = [&](PseudoResKey key) { return file->FindEntry(key)->offset; };
  Add(*file, {"Blok"_4, 1}, std::string(56, 'a'));  // 64 bytes with its head
  // With the head of 8 bytes these are 65, one too many for a block, so two are taken and the
  // third resource begins 128 bytes further on.
  Add(*file, {"Blok"_4, 2}, std::string(57, 'b'));
  Add(*file, {"Blok"_4, 3}, "c");
  EXPECT_EQ(offset({"Blok"_4, 2}), offset({"Blok"_4, 1}) + 64);
  EXPECT_EQ(offset({"Blok"_4, 3}), offset({"Blok"_4, 2}) + 128);

  const int32_t free = offset({"Blok"_4, 2});
  const Handle second = file->GetResource({"Blok"_4, 2});
  // 120 + 8 is exactly the 128 bytes of its two blocks. One byte more, below, needs a third block,
  // which resource 3 is in the way of, so the data moves behind it.
  SetHandleSize(second, 120);
  EXPECT_TRUE(file->WriteResource(second));
  EXPECT_EQ(offset({"Blok"_4, 2}), free) << "it still fits";
  SetHandleSize(second, 121);
  EXPECT_TRUE(file->WriteResource(second));
  EXPECT_GT(offset({"Blok"_4, 2}), offset({"Blok"_4, 3}));
  // 108 bytes need two blocks, just the hole that resource 2 left.
  Add(*file, {"Blok"_4, 4}, std::string(100, 'd'));
  EXPECT_EQ(offset({"Blok"_4, 4}), free);
  EXPECT_TRUE(file->CheckAllocation());
  // The entry is changed in place, so that resource 1 now claims the blocks of resource 4.
  // CheckAllocation() has to notice that from the entries alone.
  file->FindEntry({"Blok"_4, 1})->offset = free;
  EXPECT_FALSE(file->CheckAllocation()) << "two share a block";
  EXPECT_EQ(PseudoResError(), kPseudoResBlocksLost);
}

// The map leaves its place, and the bitmap needs further pages.
TEST_F(PseudoResFileTest, GrowsBeyondItsFirstPages) {
  constexpr int16_t kCount = 300;
  auto file = Create();
  // Neighbours get different letters, so data that ended up in the wrong place would show.
  const auto textOf = [](int16_t id) {
    return std::string(3000, static_cast<char>('a' + id % 26));
  };
  for (int16_t id = 1; id <= kCount; ++id) {
    ASSERT_TRUE(file->AddResourceData(textOf(id), {"Many"_4, id}));
    // The map is written at six sizes while the file grows. At 20 bytes an entry, 300 of them need
    // 6000 bytes, far more than the 1024 it starts with.
    if (id % 50 == 0) {
      EXPECT_TRUE(file->Update());
    }
  }
  // Takes out 1, 4, 7 and so on up to 298: 100 holes of 47 blocks each, since 3000 + 8 bytes fill
  // 47 blocks exactly.
  for (int16_t id = 1; id <= kCount; id += 3) EXPECT_TRUE(file->Forget({"Many"_4, id}));
  file->Close(true);
  // Three bitmap pages cover that much, so a fourth must be in use: 300 times 3008 bytes are
  // 902400.
  ASSERT_GT(Bytes().size(), 3u * 262144);

  file = Open();
  ASSERT_TRUE(file);
  EXPECT_EQ(file->Count("Many"_4), kCount * 2 / 3);
  for (int16_t id = 2; id <= kCount; id += 3)
    EXPECT_EQ(Text(file->GetResource({"Many"_4, id})), textOf(id));
  // The same 100 resources come back with the same sizes, so they fit the holes exactly and the
  // file must not grow by a byte.
  const size_t size = Bytes().size();
  for (int16_t id = 1; id <= kCount; id += 3)
    EXPECT_TRUE(file->AddResourceData(textOf(id), {"Many"_4, id}));
  file->Close(true);
  EXPECT_EQ(Bytes().size(), size) << "what was free is used first";
}

TEST_F(PseudoResFileTest, MarkedWhileInUse) {
  auto file = Create();
  Add(*file, kForm, "a form");
  EXPECT_TRUE(file->Update());
  EXPECT_EQ(Open(), nullptr);
  EXPECT_EQ(PseudoResError(), kNotAPseudoResFile);
  // Who allows for the mark gets in, although the first object still has the file open.
  EXPECT_TRUE(Open(true));
  file->Close(false);
  EXPECT_TRUE(Open());
}

TEST_F(PseudoResFileTest, NobodyTrustsWhatAFullDiskCutShort) {
  auto file = Create();
  Add(*file, kForm, "a form");
  EXPECT_TRUE(file->Update());
  // Writing past the limit raises this signal, which would end the whole test program. Ignored, it
  // lets the write fail with an error instead.
  signal(SIGXFSZ, SIG_IGN);
  rlimit before;
  getrlimit(RLIMIT_FSIZE, &before);
  // The limit is the present size, so the file can't grow. Just the soft limit is lowered, because
  // an ordinary process couldn't raise the hard one again.
  const rlimit full{Bytes().size(), before.rlim_max};
  setrlimit(RLIMIT_FSIZE, &full);
  Add(*file, {"FOZv"_4, 6}, std::string(100'000, 'x'));
  file->Close(true);
  // Lifted before the check, so that Open() refuses because of what is in the file and not because
  // of the limit.
  setrlimit(RLIMIT_FSIZE, &before);
  EXPECT_EQ(Open(), nullptr);
}

// Written by a machine of the other byte order: a method, and a name for it.
std::string ForeignFile() {
  constexpr int32_t kData = 64 * 89;
  ByteWriter out(std::endian::little);
  // The same header as that of a new file, but with one more block in use, so the end is 5760.
  // Written in little order, "DDUX" begins the file as "XUDD".
  for (const uint32_t word : {"DDUX"_4, uint32_t{kData + 64}, 4672u, 64u, 48u, 0u}) out.U32(word);
  out.U32("Mgic"_4);
  out.Zeros(64 - out.Size());
  out.U32(4160);
  out.Zeros(4160 - out.Size());
  // 88 blocks and two more: the 89 of a new file and the one that holds the data.
  out.Bytes(std::string(11, '\xFF') + '\3');
  out.Zeros(4672 - out.Size());
  out.U16(1);  // types
  out.U16(2);  // resources
  out.U32("schd"_4);
  // Resource 7 has its data at 5696, with a size that counts the head of 8 bytes. Resource -8 has
  // neither place nor size, so it is listed but can't be loaded.
  for (const int16_t id : {7, -8}) {
    out.U32(0xDEAD);
    out.U32(id == 7 ? kData : 0);
    out.U32(id == 7 ? 8 + 4 : 0);
    out.U16(0xFFFF & ~0x0C00);
    out.U16(static_cast<uint16_t>(id));
    out.U32(0xFFFFFFFF);
  }
  out.Zeros(kData - out.Size());
  // The head of the data takes 8 bytes: a mark, the type and the ID. Two numbers of two bytes
  // follow, and 52 zeros fill the block up to 64.
  out.U16(0x4446);
  out.U32("schd"_4);
  out.U16(7);
  out.U16(300);
  out.U16(2);
  out.Zeros(52);
  return std::string(out.View());
}

TEST_F(PseudoResFileTest, OtherByteOrderIsKept) {
  SetBytes(ForeignFile());
  auto file = Open();
  ASSERT_TRUE(file);
  EXPECT_FALSE(file->IsNative());
  EXPECT_EQ(file->GetIDs("schd"_4), (std::vector<int16_t>{7, -8}));
  const Handle settings = file->GetResource({"schd"_4, 7});
  // The program sees the numbers in its own order: 300 is 0x012C, so 01 comes before 2C, though
  // the file has them the other way round.
  EXPECT_EQ(Text(settings), std::string("\x01\x2C\0\2", 4));
  uint32_t now;
  GetDateTime(&now);
  EXPECT_EQ(file->GetDate({"schd"_4, 7}), now) << "it had none";
  EXPECT_FALSE(file->GetResource({"schd"_4, -8})) << "it never had data";

  (*settings)[3] = 3;
  EXPECT_TRUE(file->WriteResource(settings));
  Add(*file, {"schd"_4, 9}, std::string_view("\0\1", 2));
  file->Close(true);
  const std::string bytes = Bytes();
  EXPECT_EQ(bytes.substr(0, 4), "XUDD");
  // 5704 is the start of the data, 5696, plus its head. The numbers went back in the order of the
  // file, with the 2 now a 3.
  EXPECT_EQ(bytes.substr(5704, 4), std::string("\x2C\1\3\0", 4));
  file = Open();
  ASSERT_TRUE(file);
  EXPECT_EQ(Text(file->GetResource({"schd"_4, 9})), std::string("\0\1", 2));
}

// The data of a protected resource can't be read in the file, and comes back as it was.
TEST_F(PseudoResFileTest, ProtectedResources) {
  const std::string secret = "nobody shall read this!";
  auto file = Create();
  Add(*file, kForm, secret);
  // The second round starts from a file that the first one left protected, so changing from one
  // kind of protection to the other is covered too.
  for (const auto change : {HandleStateChange::kProtect, HandleStateChange::kProtectVariant}) {
    ASSERT_TRUE(file->SetHandleState(file->GetResource(kForm), change));
    file->Close(true);
    EXPECT_EQ(Bytes().find("nobody"), std::string::npos);
    file = Open();
    ASSERT_TRUE(file);
    EXPECT_EQ(Text(file->GetResource(kForm)), secret);
    // With false as the second argument, protected resources are passed over, both here and in the
    // count below.
    EXPECT_EQ(file->GetResource(kForm, false), nullptr);
    EXPECT_EQ(file->Count("FOZv"_4, false), 0);
  }
  file->SetHandleState(file->GetResource(kForm), HandleStateChange::kUnprotect);
  file->Close(true);
  EXPECT_NE(Bytes().find("nobody"), std::string::npos);
}

TEST_F(PseudoResFileTest, UniqueIDsArePositiveUntilAllAreTaken) {
  auto file = Create();
  // Stops after 101 rounds; the loop further down fills in whatever positive numbers are left.
  for (int i = 0; i < 32767; ++i) {
    const int16_t id = file->UniqueID("Full"_4);
    ASSERT_GT(id, 0);
    ASSERT_FALSE(file->FindEntry({"Full"_4, id}));
    // Without data: only the numbers matter.
    ASSERT_TRUE(file->AddResource(OwnedHandle(NewHandle(0)), {"Full"_4, id}));
    if (i == 100) break;
  }
  // The counter is wider than an ID, because an int16_t can't go past 32767 and the loop would not
  // end.
  for (int32_t id = 1; id <= 32767; ++id)
    if (!file->FindEntry({"Full"_4, int16_t(id)}))
      std::ignore = file->AddResource(OwnedHandle(NewHandle(0)), {"Full"_4, int16_t(id)});
  EXPECT_EQ(file->UniqueID("Full"_4), 0);
  EXPECT_EQ(PseudoResError(), -1);
}

TEST_F(PseudoResFileTest, DetachedDataIsTheCallersAndTheResourceStays) {
  auto file = Create();
  Add(*file, kForm, "a form");
  const Handle form = file->GetResource(kForm);
  (*form)[0] = 'A';
  EXPECT_TRUE(file->WriteResource(form));
  // The handle changes its owner without being copied. The file then has nothing in memory, so the
  // "A form" read at the end shows that the change was stored before the data was let go.
  const OwnedHandle detached = file->Detach(form);
  EXPECT_EQ(detached.get(), form);
  EXPECT_EQ(file->Peek(kForm), nullptr);
  EXPECT_EQ(Text(file->GetResource(kForm)), "A form");
}

// When memory is short: what nobody needs goes, what was used least first.
TEST_F(PseudoResFileTest, GivesDataBack) {
  auto file = Create();
  const auto key = [](int16_t id) { return PseudoResKey{"Data"_4, id}; };
  for (int16_t id = 1; id <= 4; ++id)
    EXPECT_TRUE(file->AddResourceData(std::string(1000, 'x'), key(id)));
  std::vector<Handle> handles;
  for (int16_t id = 1; id <= 4; ++id) handles.push_back(file->GetResource(key(id)));
  // Resource 3 is left out and so must stay, however much memory is wanted.
  for (const int16_t id : {1, 2, 4})
    file->SetHandleState(handles[id - 1], HandleStateChange::kMakePurgeable);
  file->GetResource(key(2));  // used once more, and needed again
  EXPECT_TRUE(file->WriteResource(handles[3]));

  // Asked for 5000 bytes, it finds 1000: resource 2 is needed again, 3 was not released and 4 has
  // changes that aren't in the file.
  EXPECT_EQ(PurgePseudoResourcesForMemory(5000), 1000);
  EXPECT_EQ(file->Peek(key(1)), nullptr);
  EXPECT_TRUE(file->Peek(key(2)));
  EXPECT_TRUE(file->Peek(key(3)));
  EXPECT_TRUE(file->Peek(key(4))) << "it has to be written yet";
  // Once written, resource 4 can be read again at any time, so the next call may drop it.
  EXPECT_TRUE(file->Update());
  EXPECT_EQ(PurgePseudoResourcesForMemory(5000), 1000);
  EXPECT_EQ(Text(file->GetResource(key(1))), std::string(1000, 'x'));
}

TEST_F(PseudoResFileTest, DamagedFilesAreRefusedOrReadSafely) {
  auto file = Create();
  for (int16_t id = 1; id <= 20; ++id) Add(*file, {"Data"_4, id}, std::string(id * 9, 'x'));
  EXPECT_TRUE(file->SetName({"Data"_4, 3}, "Three"));
  file->Close(true);
  const std::string sound = Bytes();

  // Cut to nothing, within the header, right behind it, 28 bytes into the map, and 900 bytes
  // before the end.
  for (const size_t size : {size_t{0}, size_t{20}, size_t{64}, size_t{4700}, sound.size() - 900}) {
    SetBytes(sound.substr(0, size));
    EXPECT_EQ(Open(), nullptr) << size;
  }
  // The fixed seed gives the same damage in each run, so a failure can be repeated.
  std::mt19937 random(3);
  for (int round = 0; round < 400; ++round) {
    std::string bytes = sound;
    // One byte in five lands anywhere. Of the others, a third hits the nine words of the header,
    // 36 bytes, and the rest the 1024 bytes of the map.
    for (int i = 0; i < 3; ++i) {
      // Mostly where the file says what lies where.
      const size_t place = random() % 3 == 0 ? random() % 36 : 4672 + random() % 1024;
      bytes[random() % 5 == 0 ? random() % bytes.size() : place] = static_cast<char>(random());
    }
    SetBytes(bytes);
    auto damaged = Open(true);
    if (!damaged) continue;
    // No results are compared here: the test passes if reading, adding and closing come to an end
    // without a crash, whatever the damaged entries claim.
    for (const ResType type : damaged->GetTypes())
      for (int32_t n = 1; n <= damaged->Count(type); ++n) damaged->GetIndResource(type, n);
    damaged->GetNames("Data"_4);
    Add(*damaged, {"New "_4, 1}, std::string(2000, 'n'));
    damaged->Close(true);
  }
}

// Files in a chain, as most of the program sees them.
TEST_F(PseudoResFileTest, SearchesBeginAtTheCurrentFile) {
  const int16_t older = CreatePseudoResFileFromSpec(fSpec, kCreator, kType);
  const FSSpec spec = SpecOf("more resources");
  EXPECT_TRUE(PutPseudoResource("old", "Text"_4, 1));
  EXPECT_TRUE(PutPseudoResource("only old", "Text"_4, 2));
  // The file created last becomes the current one, so what is put from here on goes there.
  const int16_t newer = CreatePseudoResFileFromSpec(spec, kCreator, kType);
  EXPECT_TRUE(PutPseudoResource("new", "Text"_4, 1));
  EXPECT_TRUE(PutPseudoResource("only new", "Text"_4, 3));

  EXPECT_EQ(CurPseudoResFile(), newer);
  EXPECT_EQ(Text(GetPseudoResource("Text"_4, 1)), "new");
  EXPECT_EQ(Text(GetPseudoResource("Text"_4, 2)), "only old");
  // Looks in the current file alone, while the call above went on to the older one.
  EXPECT_EQ(Get1PseudoResource("Text"_4, 2), nullptr);
  const Handle third = GetPseudoResource("Text"_4, 3);

  // A search runs from the current file towards older ones, so the newer file is now out of its
  // reach.
  UsePseudoResFile(older);
  EXPECT_EQ(Text(GetPseudoResource("Text"_4, 1)), "old");
  EXPECT_EQ(GetPseudoResource("Text"_4, 3), nullptr);
  EXPECT_EQ(PseudoResError(), kPseudoResNotFound);
  EXPECT_EQ(GetPseudoResourceSize("Text"_4, 3), 0);
  EXPECT_EQ(FindPseudoResFileOfHandle(third), newer) << "handles are found everywhere";
  int16_t id;
  ResType type;
  EXPECT_TRUE(GetPseudoResInfo(third, id, type));
  EXPECT_EQ(id, 3);
  EXPECT_TRUE(UnloadPseudoResource("Text"_4, 3)) << "from the head of the chain";

  const OwnedHandle stranger(NewHandle(4));
  EXPECT_FALSE(GetPseudoResInfo(stranger.get(), id, type));
  // On failure both results are still set, to values no resource here has, so an ID left from the
  // call before can't be mistaken for an answer.
  EXPECT_EQ(id, -10000);
  EXPECT_EQ(type, "!!!!"_4);
  EXPECT_EQ(PseudoResError(), kPseudoResNotFound);
  EXPECT_FALSE(WritePseudoResource(stranger.get()));
  // Writing a handle that belongs to no file reports another error than asking about it does.
  EXPECT_EQ(PseudoResError(), kNoSuchPseudoRes);

  EXPECT_TRUE(ClosePseudoResFile(older, true));
  EXPECT_TRUE(ClosePseudoResFile(newer, true));
  EXPECT_EQ(CurPseudoResFile(), 0);
  EXPECT_EQ(PseudoResError(), kNoPseudoResFile);
  EXPECT_EQ(GetPseudoResource("Text"_4, 1), nullptr);
}

}  // namespace
}  // namespace zv
