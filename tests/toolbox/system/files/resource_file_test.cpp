/*
 * Tests VMacResFile: adding, finding, changing and removing resources, and reading strings and
 * string lists out of them. The fixture opens a new file for each test, and Add, Get, AddList and
 * String are short ways into it. Open resource files share a current file and a search order, so
 * some tests also watch what a call does to these. A handle belongs to the file until Detach gives
 * it to the caller.
 */
#include <algorithm>

#include "platform/base/bytes.h"
#include "tests/toolbox/core/test_resources.h"
#include "tests/toolbox/system/files/files_fixture.h"
#include "toolbox/system/files/mac_resource_file.h"

namespace zv {
namespace {

constexpr ResType kData = "Data"_4;

class ResourceFiles : public FilesTest {
 protected:
  // The base comes first, since Path needs its folder; TearDown closes the file before the base in
  // the reverse order.
  void SetUp() override {
    FilesTest::SetUp();
    fFile = std::make_unique<VMacResFile>(VFile(Path("file")), true);
    ASSERT_TRUE(fFile->IsOpen());
  }
  void TearDown() override {
    fFile.reset();
    FilesTest::TearDown();
  }

  // The length is passed along because a string_view needs no terminator. Returns the ID in use,
  // which the file picks itself for kNewResourceID.
  int16_t Add(int16_t id, std::string_view bytes, PView name = {}) {
    return fFile->AddResource(kData, id, name, bytes.data(), static_cast<int32_t>(bytes.size()));
  }
  // The size has to come from the file, as the bytes in a handle have no terminator.
  std::string Get(int16_t id) {
    const Handle resource = fFile->GetResource(kData, id);
    return resource ? std::string(*resource, fFile->GetSize(resource)) : "none";
  }
  // Lays out a string list: a two-byte count, then each text behind a length byte. "one", "two"
  // and "three" take 2 + 4 + 4 + 6 = 16 bytes.
  void AddList(int16_t id, const std::vector<std::string_view>& texts, PView name = {}) {
    ByteWriter list;
    list.U16(static_cast<uint16_t>(texts.size()));
    for (const std::string_view text : texts) list.PString(text);
    fFile->AddResource("STR#"_4, id, name, list.Data(), static_cast<int32_t>(list.Size()));
  }
  // Starts with "old", so a result of "" proves that GetString emptied the text and didn't merely
  // leave it alone.
  std::string String(int16_t id, int16_t index) {
    VText text = Text("old");
    fFile->GetString(text, id, index);
    return Utf8(text);
  }

  std::unique_ptr<VMacResFile> fFile;
};

TEST_F(ResourceFiles, KeepWhatIsAdded) {
  const int16_t current = CurResFile();
  const int16_t id = Add(kNewResourceID, "first", "Name");
  EXPECT_GE(id, 128);
  EXPECT_EQ(Add(5, "old"), 5);
  // The same ID again replaces the resource, so the count is 2 and not 3.
  EXPECT_EQ(Add(5, "new"), 5);
  EXPECT_EQ(fFile->Count(kData), 2);
  // Adding has to work on this file without leaving another current file behind than before.
  EXPECT_EQ(CurResFile(), current);
  EXPECT_EQ(fFile->Update(), 0);

  // Closed before it is opened again, so the values below come from the disk and not from the old
  // object's memory.
  fFile.reset();
  fFile = std::make_unique<VMacResFile>(VFile(Path("file")), false);
  EXPECT_EQ(Get(5), "new");
  EXPECT_EQ(Get(id), "first");
  // Case doesn't matter in names: "name" finds "Name".
  EXPECT_EQ(fFile->GetIDByName(kData, Text("name")), id);
  EXPECT_EQ(fFile->GetIDByName(kData, Text("other")), -1);
  EXPECT_EQ(fFile->GetSizeOnDisk(kData, id), 5);

  EXPECT_TRUE(fFile->RemoveResourceByName(kData, Text("Name")));
  EXPECT_FALSE(fFile->RemoveResource(kData, id));
  EXPECT_TRUE(fFile->Exists(kData, 5));
  EXPECT_TRUE(fFile->RemoveAll(kData));
  EXPECT_EQ(fFile->Count(kData), 0);
}

TEST_F(ResourceFiles, FindByNameOrNumber) {
  // The numbers and names cross on purpose: 128 is the ID of one resource and the start of the
  // other's name. Only a text written just like the number counts as an ID, so "128x" is found as
  // a name and "0128" finds nothing.
  Add(128, "by number", "other");
  Add(7, "by name", "128x");
  const auto get = [&](const char* name) {
    const Handle found = fFile->GetResourceByNameOrNumber(kData, Text(name));
    return found ? std::string(*found, fFile->GetSize(found)) : "none";
  };
  EXPECT_EQ(get("128"), "by number");
  EXPECT_EQ(get("128x"), "by name");
  EXPECT_EQ(get("0128"), "none");
  EXPECT_EQ(get("129"), "none");
}

TEST_F(ResourceFiles, ListWhatTheyHold) {
  Add(3, "", "c");
  Add(1, "");
  fFile->AddResource("Othr"_4, 9, {}, nullptr, 4);
  const auto types = fFile->GetTypes();
  ASSERT_EQ(types->GetCount(), 2);
  EXPECT_GT(types->Find("Othr"_4), 0);
  const auto ids = fFile->GetIDs(kData);
  ASSERT_EQ(ids->GetCount(), 2);
  // IDs come in the order they were added, 3 before 1, not sorted. GetIDByIndex counts from 1 in
  // the same order and gives -1 past the end.
  EXPECT_EQ(ids->GetWord(1), 3);
  EXPECT_EQ(fFile->GetIDByIndex(kData, 2), 1);
  EXPECT_EQ(fFile->GetIDByIndex(kData, 3), -1);
  fFile->SetName(kData, 1, "first");
  EXPECT_EQ(Utf8(*fFile->GetNames(kData)->GetAt(2)), "first");
}

TEST_F(ResourceFiles, LetResourcesChangeAndGo) {
  Add(1, "text");
  Handle resource = fFile->GetResource(kData, 1);
  // Room for the 6 bytes of "longer" has to be made before they are copied; "text" had only 4.
  EXPECT_TRUE(fFile->SetSize(resource, 6));
  std::copy_n("longer", 6, fFile->Lock(resource));
  fFile->Unlock(resource);
  EXPECT_EQ(fFile->Detach(resource), nullptr);  // it has changes that nobody wrote
  // Once the change is written the handle can be detached, and from then on the caller owns it.
  fFile->Write(resource);
  const OwnedHandle own = fFile->Detach(resource);
  ASSERT_TRUE(own);
  // The file loads a copy of its own again, so changes to the detached handle can't reach it.
  EXPECT_NE(fFile->GetResource(kData, 1), own.get());
  EXPECT_EQ(Get(1), "longer");
}

TEST_F(ResourceFiles, SearchOlderFilesWhenTold) {
  Add(1, "old");
  Add(2, "below");
  // Opened later than the fixture's file, so a search that starts here goes on to that one.
  VMacResFile newer(VFile(Path("newer")), true);
  newer.AddResource(kData, 1, {}, "new", 3);
  EXPECT_FALSE(newer.Exists(kData, 2));
  newer.SetSearchChain(true);
  EXPECT_TRUE(newer.Exists(kData, 2));
  // One of its own and two of the older file: ID 1 is in both and counts twice.
  EXPECT_EQ(newer.Count(kData), 3);
  // What is found in another file is never taken out of it.
  EXPECT_FALSE(newer.RemoveResource(kData, 2));
  // ID 2 was visible through the chain, yet adding puts a new resource into this file and leaves
  // the older file's alone.
  EXPECT_EQ(newer.AddResource(kData, 2, {}, "mine", 4), 2);
  EXPECT_EQ(Get(2), "below");

  newer.Use();
  EXPECT_EQ(CurResFile(), newer.GetFileReference());
  // Restoring twice is allowed; the second call must not make this file current again.
  newer.Restore();
  newer.Restore();
  EXPECT_NE(CurResFile(), newer.GetFileReference());
}

TEST_F(ResourceFiles, GiveTexts) {
  AddList(1000, {"one", "two", "three"}, "numbers");
  // The length byte says 4, so only "alon" belongs to the string although 5 bytes are stored.
  fFile->AddResource("STR "_4, 1000, {}, "\4alone", 5);
  EXPECT_EQ(String(1000, 2), "two");
  EXPECT_EQ(String(1000, 4), "");
  // Index 0 asks for the single string with this ID instead of an entry of the list.
  EXPECT_EQ(String(1000, 0), "alon");
  EXPECT_EQ(String(1001, 1), "");

  VText text;
  // ":1000,3" means entry 3 of list 1000 and ":1000" the single string 1000. A text without a
  // colon in front stands for itself.
  for (const auto& [reference, expected] :
       {std::pair(":1000,3", "three"), {":1000", "alon"}, {"plain", "plain"}, {":", ""}}) {
    fFile->GetStringByRef(text, PView(reference));
    EXPECT_EQ(Utf8(text), expected) << reference;
  }
  fFile->GetStringByName(text, Text("numbers"), 1);
  EXPECT_EQ(Utf8(text), "one");

  const auto list = fFile->GetStringListByName(Text("numbers"));
  ASSERT_TRUE(list);
  // This call appends, which makes 3 + 3 = 6 texts; LoadFromResource replaces them, which makes 3
  // again.
  list->LoadFromStringList(*fFile, 1000);
  ASSERT_EQ(list->GetCount(), 6);
  EXPECT_EQ(Utf8(*list->GetAt(6)), "three");
  list->LoadFromResource(*fFile, 1000);
  EXPECT_EQ(list->GetCount(), 3);
  EXPECT_EQ(fFile->GetStringList(1), nullptr);

  // Another list in its place is seen at once, also where there was none.
  AddList(1000, {"eins"});
  AddList(1001, {"new"});
  EXPECT_EQ(String(1000, 1), "eins");
  EXPECT_EQ(String(1001, 1), "new");
}

TEST_F(ResourceFiles, ReadDamagedListsToTheirEnd) {
  // The count says 5. The first text has length 1 and is "a"; the next claims 32 bytes where one
  // is left, so the list ends after one entry.
  fFile->AddResource("STR#"_4, 1, {}, "\0\5\1a\x20g", 6);  // announces more than it has
  EXPECT_EQ(String(1, 1), "a");
  EXPECT_EQ(String(1, 2), "");
  EXPECT_EQ(String(1, 5), "");
  EXPECT_EQ(fFile->GetStringList(1)->GetCount(), 1);
  // A single byte is too short even for the count, and the list counts as empty.
  fFile->AddResource("STR#"_4, 2, {}, "\0", 1);
  EXPECT_EQ(String(2, 1), "");
}

TEST_F(ResourceFiles, AnswerWhenNotOpen) {
  // Without true a missing file isn't created. The object stays usable, and its calls answer with
  // an error, 0 or null.
  VMacResFile none(VFile(Path("missing")), false);
  EXPECT_FALSE(none.IsOpen());
  EXPECT_FALSE(IsOnDisk("missing"));
  EXPECT_EQ(none.Update(), kNoResourceFile);
  EXPECT_EQ(none.AddResource(kData, 1, {}, "x", 1), 0);
  EXPECT_EQ(none.GetResource(kData, 1), nullptr);
  EXPECT_EQ(none.GetTypes(), nullptr);
}

}  // namespace
}  // namespace zv
