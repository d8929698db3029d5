/*
 * Tests the resource calls against real files in the test home folder. OpenFile writes a map to
 * disk and opens it, which makes it the current file, and lookups go from there to the files
 * opened earlier. Stored reads the file again past the open map, so it shows only what has really
 * been written. Much of the rest is about who owns a handle: the open file, or the caller after a
 * detach, a removal or a refused add.
 */
#include "platform/files/resources.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>

#include "platform/base/memory.h"
#include "platform/files/catalog.h"
#include "platform/files/forks.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// The open files and the current one are state of the whole process, so each test starts by
// closing what is left, and closes its own files too.
class Resources : public testing::Test {
 protected:
  // Tests before this one may have opened the program's own file.
  void SetUp() override {
    while (CurResFile() != kSystemResFile) CloseResFile(CurResFile());
  }

  static HFSUniStr255 DataFork() {
    HFSUniStr255 fork;
    FSGetDataForkName(&fork);
    return fork;
  }

  static std::string PathOf(const std::string& name) { return TestHomeFolder() + "/" + name; }

  // The callers create the file first, as making the reference is expected to succeed.
  static FSRef ItemAt(const std::string& name) {
    FSRef item;
    EXPECT_EQ(FSPathMakeRef(PathOf(name), &item), 0);
    return item;
  }

  // A file whose data fork holds the resources.
  static int16_t OpenFile(const std::string& name, const ResFile& resources,
                          int8_t permission = kPermReadWrite) {
    std::string bytes;
    EXPECT_EQ(WriteResFile(resources, bytes), 0);
    // The unnamed stream is closed at the end of the statement, so the bytes are on disk before
    // the file is opened.
    std::ofstream(PathOf(name), std::ios::binary) << bytes;
    int16_t number = -1;
    EXPECT_EQ(FSOpenResourceFile(ItemAt(name), DataFork(), permission, &number), 0);
    return number;
  }

  static ResFile Stored(const std::string& name) {
    std::ifstream file(PathOf(name), std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(file), {}};
    ResFile resources;
    EXPECT_EQ(ReadResFile(bytes, resources), 0);
    return resources;
  }

  // The first byte of a Str255 is its length, and the text follows it. An item that doesn't exist
  // comes back as "".
  static std::string ListItem(int16_t list, int16_t item) {
    Str255 text;
    GetIndString(text, list, item);
    return {reinterpret_cast<char*>(text) + 1, text[0]};
  }

  // "null" keeps a missing resource apart from an empty one.
  static std::string Bytes(Handle handle) {
    return handle ? std::string(*handle, size_t(GetHandleSize(handle))) : "null";
  }

  // The caller owns the handle until AddResource accepts it.
  static Handle NewData(const std::string& bytes) {
    const Handle handle = NewHandle(Size(bytes.size()));
    bytes.copy(*handle, bytes.size());
    return handle;
  }
};

// A "STR#" holds a two-byte count and then strings with a length byte: "old" gives 0 1 3 o l d.
// The count needs its explicit size, because the literal starts with a zero byte.
ResFile WithList(const std::string& text) {
  const std::string count("\0\1", 2);
  return {0, {{"STR#"_4, 90, 0, "Alerts", count + char(text.size()) + text}}};
}

TEST_F(Resources, TheCurrentFileIsSearchedFirst) {
  const int16_t older = OpenFile("older", WithList("old"));
  const int16_t newer = OpenFile("newer", WithList("new"));
  EXPECT_EQ(ListItem(90, 1), "new");
  EXPECT_EQ(ListItem(90, 2), "");
  // Both files have the same type and id. CountResources counts both, Count1Resources only looks
  // in the current file, and CountTypes counts the shared type once.
  EXPECT_EQ(CountResources("STR#"_4), 2);
  EXPECT_EQ(Count1Resources("STR#"_4), 1);
  EXPECT_EQ(CountTypes(), 1);

  // The search starts at the current file, so the newer one is now passed over.
  UseResFile(older);
  EXPECT_EQ(ListItem(90, 1), "old");
  // A number that isn't open sets the error and leaves the current file alone.
  UseResFile(31000);
  EXPECT_EQ(ResError(), kErrResFileNotFound);
  EXPECT_EQ(CurResFile(), older);

  UseResFile(newer);
  // Closing the current file falls back to the one opened before it.
  CloseResFile(newer);
  EXPECT_EQ(CurResFile(), older);
  EXPECT_EQ(ListItem(90, 1), "old");
  CloseResFile(older);
  EXPECT_EQ(CurResFile(), kSystemResFile);
  EXPECT_EQ(GetResource("STR#"_4, 90), nullptr);
  EXPECT_EQ(ResError(), kErrResNotFound);
}

TEST_F(Resources, FindsByNameAndIndex) {
  OpenFile("file", {0,
                    {{"DATA"_4, 128, 0, "One", "1"},
                     {"DATA"_4, 129, 0, "Caf\x8E", "2"},
                     {"TEXT"_4, 128, 0, "One", "3"}}});
  const Handle second = GetNamedResource("DATA"_4, "cAF\x83"_p);  // a capital E with its accent
  EXPECT_EQ(Bytes(second), "2");
  EXPECT_EQ(Get1IndResource("DATA"_4, 2), second);
  // Names match regardless of case, but an accent counts.
  EXPECT_EQ(GetNamedResource("DATA"_4, "Cafe"_p), nullptr);
  EXPECT_EQ(GetIndResource("DATA"_4, 3), nullptr);
  // 128 and 129 are taken.
  EXPECT_EQ(UniqueID("DATA"_4), 130);
  ResType type;
  // Types are counted from 1; past the last one the type is set to 0.
  GetIndType(&type, 2);
  EXPECT_EQ(type, "TEXT"_4);
  GetIndType(&type, 3);
  EXPECT_EQ(type, 0u);
  CloseResFile(CurResFile());
}

TEST_F(Resources, ChangesAreWrittenWhenTold) {
  const int16_t file =
      OpenFile("file", {0, {{"DATA"_4, 1, 0, "", "aa"}, {"DATA"_4, 2, 0, "", "b"}}});
  const Handle first = GetResource("DATA"_4, 1), second = GetResource("DATA"_4, 2);
  (*first)[0] = 'x';
  (*second)[0] = 'y';
  UpdateResFile(file);
  EXPECT_EQ(Stored("file").resources[0].data, "aa");  // nobody said that it changed

  ChangedResource(first);
  ChangedResource(second);
  EXPECT_EQ(GetResAttrs(first), kResChanged);
  // A resource with unwritten changes can't be detached.
  DetachResource(first);
  EXPECT_EQ(ResError(), kErrResChanged);
  // Writes this resource alone; the second is marked as changed too but stays "b" on disk.
  WriteResource(first);
  EXPECT_EQ(Stored("file").resources[0].data, "xa");
  EXPECT_EQ(Stored("file").resources[1].data, "b");
  (*second)[0] = 'z';
  // Closing writes what is still marked. The data is taken at that moment, so the 'z' set after
  // ChangedResource is stored and not the 'y'.
  CloseResFile(file);
  EXPECT_EQ(Stored("file").resources[1].data, "z");
}

TEST_F(Resources, AddsAndRemoves) {
  const int16_t file = OpenFile("file", WithList("a"));
  const Handle added = NewData("new");
  AddResource(added, "DATA"_4, 5, "Name"_p);
  EXPECT_EQ(ResError(), 0);
  // The handle itself becomes the resource and isn't copied, so it must not be added twice.
  EXPECT_EQ(GetResource("DATA"_4, 5), added);
  EXPECT_EQ(HomeResFile(added), file);
  AddResource(added, "DATA"_4, 6, nullptr);
  EXPECT_EQ(ResError(), kErrAddResource);

  const Handle list = GetResource("STR#"_4, 90);
  RemoveResource(list);
  EXPECT_EQ(HomeResFile(list), -1);
  // Removal takes the resource out of the file but leaves the handle to the caller, who has to
  // dispose of it.
  DisposeHandle(list);
  // A null name keeps the old one, while the id changes from 5 to 7.
  SetResInfo(added, 7, nullptr);
  CloseResFile(file);

  const ResFile stored = Stored("file");
  ASSERT_EQ(stored.resources.size(), 1u);
  EXPECT_EQ(stored.resources[0].id, 7);
  EXPECT_EQ(stored.resources[0].name, "Name");
  EXPECT_EQ(stored.resources[0].data, "new");
}

TEST_F(Resources, HandlesLiveUntilReleased) {
  // Compared at the end, to show that neither the file nor the test leaves a handle behind.
  const int32_t before = TestLiveHandles();
  const int16_t file = OpenFile("file", {0, {{"DATA"_4, 1, 0, "", "a"}, {"DATA"_4, 2, 0, "", ""}}});
  const Handle released = GetResource("DATA"_4, 1);
  EXPECT_EQ(GetResource("DATA"_4, 1), released);
  ReleaseResource(released);
  EXPECT_FALSE(IsHandleValid(released));
  const Handle disposed = GetResource("DATA"_4, 1);
  // Disposing of a loaded resource directly is allowed: the next GetResource loads it again.
  DisposeHandle(disposed);
  const Handle detached = GetResource("DATA"_4, 1);
  EXPECT_EQ(Bytes(detached), "a");
  DetachResource(detached);
  // The detached handle belongs to the caller now, so the file loads a new one.
  EXPECT_NE(GetResource("DATA"_4, 1), detached);
  EXPECT_EQ(Bytes(GetResource("DATA"_4, 2)), "");
  // Frees the handles the file still holds, but not the detached one.
  CloseResFile(file);
  EXPECT_EQ(Bytes(detached), "a");
  DisposeHandle(detached);
  EXPECT_EQ(TestLiveHandles(), before);
}

TEST_F(Resources, ReadOnlyFilesAndProtectedResourcesStayAsTheyAre) {
  const int16_t readOnly = OpenFile("file", WithList("a"), kPermRead);
  const Handle list = GetResource("STR#"_4, 90);
  ChangedResource(list);
  EXPECT_EQ(ResError(), kErrReadOnly);
  RemoveResource(list);
  // Removal has its own error code, unlike the other refused changes here.
  EXPECT_EQ(ResError(), kErrRemoveResource);
  const Handle data = NewData("x");
  AddResource(data, "DATA"_4, 1, nullptr);
  EXPECT_EQ(ResError(), kErrReadOnly);
  // A refused AddResource doesn't take the handle over.
  DisposeHandle(data);
  CloseResFile(readOnly);

  // The file may be written here, so the refusal comes from the attribute of the resource.
  const int16_t file = OpenFile("other", {0, {{"DATA"_4, 1, kResProtected, "", "a"}}});
  ChangedResource(GetResource("DATA"_4, 1));
  EXPECT_EQ(ResError(), kErrReadOnly);
  CloseResFile(file);
}

TEST_F(Resources, OpenFilesAreRecognised) {
  const int16_t file = OpenFile("file", WithList("a"));
  int16_t number = 0;
  EXPECT_TRUE(FSResourceFileAlreadyOpen(ItemAt("file"), &number));
  EXPECT_EQ(number, file);
  // kPermCurrent gives back the number that is already open, while kPermRead opens the file a
  // second time under a new number that needs its own close.
  EXPECT_EQ(FSOpenResourceFile(ItemAt("file"), DataFork(), kPermCurrent, &number), 0);
  EXPECT_EQ(number, file);
  EXPECT_EQ(FSOpenResourceFile(ItemAt("file"), DataFork(), kPermRead, &number), 0);
  EXPECT_NE(number, file);
  CloseResFile(number);
  CloseResFile(file);
  EXPECT_FALSE(FSResourceFileAlreadyOpen(ItemAt("file"), &number));
}

TEST_F(Resources, ResourceForks) {
  std::ofstream(PathOf("document")) << "data";
  const FSRef item = ItemAt("document");
  FSSpec spec;
  ASSERT_EQ(FSGetCatalogInfo(item, kCatNone, nullptr, nullptr, &spec), 0);
  // The data fork has content, but FSpOpenResFile looks at the resource fork, which is still
  // empty.
  EXPECT_EQ(FSpOpenResFile(spec, kPermReadWrite), -1);
  EXPECT_EQ(ResError(), kErrEndOfFile);

  HFSUniStr255 fork;
  FSGetResourceForkName(&fork);
  // Puts an empty map in the fork, so that it can be opened. Doing it twice is refused.
  EXPECT_EQ(FSCreateResourceFork(item, fork), 0);
  EXPECT_EQ(FSCreateResourceFork(item, fork), kErrExists);
  const int16_t file = FSpOpenResFile(spec, kPermReadWrite);
  ASSERT_NE(file, -1);
  // The file owns the new handle from here on and stores it when closed.
  AddResource(NewData("kept"), "DATA"_4, 1, nullptr);
  CloseResFile(file);
  EXPECT_NE(FSpOpenResFile(spec, kPermRead), -1);
  EXPECT_EQ(Bytes(GetResource("DATA"_4, 1)), "kept");
  // The file opened just above is the current one, so its number needn't be kept.
  CloseResFile(CurResFile());

  int16_t number = 0;
  std::ofstream(PathOf("damaged")) << "no map";
  EXPECT_EQ(FSOpenResourceFile(ItemAt("damaged"), DataFork(), kPermRead, &number),
            kErrResMapDamaged);
}

TEST_F(Resources, TheProgramsOwnFile) {
  const int16_t file = OpenProgramResources();
  ASSERT_NE(file, -1);
  EXPECT_EQ(CurResFile(), file);
  EXPECT_EQ(ListItem(9003, 2), "True");
  CloseResFile(file);
}

}  // namespace
}  // namespace zv
