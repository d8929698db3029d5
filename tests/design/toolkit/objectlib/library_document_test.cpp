/*
 * Puts form objects into library files and takes them out again, together with the styles, help
 * tips and pictures they name. Pack turns objects into a parcel of stored bytes and collected
 * assets, a CObjectLibDoc keeps such parcels in a file, and Unpack makes objects of them again and
 * finds or adds their assets in the structure. A file must go through Create before Open. Between
 * these steps the tests change the structure, reopen the library, take changes back, or replace
 * and damage the file on disk.
 */
#include "design/toolkit/objectlib/library_document.h"

#include <filesystem>
#include <fstream>
#include <iterator>

#include "data/assets/help_tips.h"
#include "data/assets/picture_library.h"
#include "data/assets/style_sheets.h"
#include "design/common/named_tables.h"
#include "platform/base/text_memory.h"
#include "platform/files/catalog.h"
#include "tests/data/pseudores/structure_fixture.h"

namespace zv {
namespace {

FSSpec DocumentNamed(const char* name) {
  const std::string path = std::string(getenv("HOME")) + "/" + name;
  // Opening for appending creates a missing file and leaves an existing one as it is. The file has
  // to exist before FSPathMakeRef, because an FSRef can only refer to an existing item.
  std::ofstream(path, std::ios::app);
  FSRef item;
  FSSpec document;
  EXPECT_EQ(FSPathMakeRef(path, &item), 0);
  EXPECT_EQ(FSGetCatalogInfo(item, kCatNone, nullptr, nullptr, &document), 0);
  return document;
}

class ObjectLibraryTest : public StructureResourcesTest {
 protected:
  static int16_t AddStyle(const char* name, uint8_t size) {
    StyleSheetEntry style{};
    style.mark = kStyleSheetMark;
    style.fonts[kHere].name[0] = kSystemFontMark;
    style.fonts[kHere].size = size;
    // Entries of named tables are handled as raw bytes, so the name is put into the finished bytes
    // by SetNameOfEntry and not into the struct.
    std::string entry(reinterpret_cast<const char*>(&style), sizeof style);
    SetNameOfEntry(kStyleTable, entry, name);
    DesignChange change("Style");
    int16_t id = 0;
    EXPECT_TRUE(change.Finish(AddNumberedEntry(change, kStyleTable, entry, id)));
    return id;
  }

  // A button that names a style, a tip and a picture.
  static std::vector<ObjectRef> MakeButton() {
    auto button = std::make_unique<VarObject>();
    button->displayType = kBevelButtonDisplay;
    button->name = button->variable = "bPrint";
    button->bounds = {40, 60, 62, 160};
    button->styleSheet = AddStyle("Heading", 20);
    button->helpTip.tip = FindOrAddHelpTip("Print", "Prints it");
    EXPECT_EQ(StoreLibraryPicture({"Printer", 7}, "a picture"), 0);
    // The number after the question mark is that of the picture stored just above, which is how
    // the button names it.
    button->format = "Print;?7;0;0";
    return {std::move(button)};
  }
  // Assets are collected from the structure as it is at this moment. Tests that change the
  // structure later rely on the parcel keeping the old contents.
  static ObjectParcel Pack(const std::vector<ObjectRef>& objects) {
    const OwnedHandle stored = StoredObjects::Write(objects, {});
    return {std::string(BytesOfHandle(stored.get())), CollectAssets(objects)};
  }

  // As in a database that has other things under the same numbers.
  static void ChangeStructure(const VarObject& button) {
    // The style, the tip and picture 7 keep their numbers but get other contents. A paste that
    // went by the numbers alone would then show the wrong things.
    DesignChange change("Other");
    const auto enlarge = [](std::string& entry) {
      reinterpret_cast<StyleSheetEntry*>(entry.data())->fonts[kHere].size = 9;
    };
    const NamedEntry style{.id = button.styleSheet, .name = {}, .bytes = {}};
    EXPECT_EQ(ChangeNamedEntry(change, kStyleTable, style, enlarge), 0);
    EXPECT_EQ(change.Write("HEZv"_4, button.helpTip.tip, "Something else"), 0);
    EXPECT_EQ(change.Write("PICT"_4, 7, "another one"), 0);
    EXPECT_TRUE(change.Finish(0));
  }
  static std::vector<size_t> CountAssets() {
    // The counts come in the order of styles, tips and pictures, so two results can be compared
    // table by table.
    std::vector<size_t> counts;
    for (const NamedTable* table : {&kStyleTable, &kTipTable, &kPictureTable})
      counts.push_back(ListNamedEntries(*table).size());
    return counts;
  }

  // Each test gets a fixture of its own, and the file is already on disk, though not yet a
  // library, when the test calls Create.
  const FSSpec document = DocumentNamed("parts.ZIL");
  OSErr error = 0;
};

TEST_P(ObjectLibraryTest, ObjectsBringAlongWhatTheyNameAndFindItAgain) {
  const std::vector<ObjectRef> objects = MakeButton();
  ASSERT_EQ(CObjectLibDoc::Create(document), 0);
  {
    auto library = CObjectLibDoc::Open(document, error);
    ASSERT_TRUE(library) << error;
    ObjectParcel parcel = Pack(objects);
    parcel.methods = "lines of methods";
    ASSERT_EQ(library->Add(parcel), 0);
    ASSERT_EQ(library->Rename(library->GetObjects().front().id, "Print"), 0);
  }
  ChangeStructure(static_cast<const VarObject&>(*objects.front()));
  const std::vector<size_t> before = CountAssets();

  auto library = CObjectLibDoc::Open(document, error);
  ASSERT_TRUE(library) << error;
  ASSERT_EQ(library->GetObjects().size(), 1);
  EXPECT_EQ(library->GetObjects().front().name.View(), "Print");
  EXPECT_EQ(library->Pack(library->GetObjects().front()).methods, "lines of methods");
  // The first paste has to add the assets, because the structure has others under their numbers.
  // The second has to find those that the first has added.
  for (int paste = 0; paste < 2; ++paste) {
    const auto pasted = Unpack(library->Pack(library->GetObjects().front()));
    ASSERT_TRUE(pasted);
    const auto& button = static_cast<const VarObject&>(*pasted->objects.front());
    EXPECT_EQ(GetStyleSheet(button.styleSheet).size, 20);
    EXPECT_EQ(GetStoredHelpTip(button.helpTip.tip), "Prints it");
    ASSERT_TRUE(button.format.View().starts_with("Print;?"));
    // The part before the number is 7 characters long, and stoi stops at the next semicolon:
    // "Print;?8;0;0" gives 8. The number is looked up and not compared with 7, which belongs to
    // another picture by now.
    const auto picture =
        static_cast<int16_t>(std::stoi(std::string(button.format.View().substr(7))));
    EXPECT_EQ(Text(GetLibraryPicture(picture)), "a picture");
  }
  std::vector<size_t> after = CountAssets();
  // Two pastes may add one entry to each table, not two. A table with 1 entry before must have 2
  // now, so taking one off gives the old count.
  for (size_t& count : after) --count;
  EXPECT_EQ(after, before);
}

TEST_P(ObjectLibraryTest, FieldsAndSubformsKeepTheNamesOfWhatTheyShow) {
  auto subform = std::make_shared<SubFormObject>();
  subform->source = -3;
  const std::vector<ObjectRef> objects = {subform, std::make_shared<FieldObject>()};
  const auto name = [](const LayoutObject& object) {
    return std::string(object.GetRecordKind() == kSubformObject ? "[Invoices]" : "[Firms]Name");
  };
  const OwnedHandle stored = StoredObjects::Write(objects, {.methods = {}, .fields = name});
  ASSERT_EQ(CObjectLibDoc::Create(document), 0);
  // The library returned by Open lives only until the end of this statement, so it is closed
  // before the file is opened again.
  ASSERT_EQ(CObjectLibDoc::Open(document, error)
                ->Add({std::string(BytesOfHandle(stored.get())), CollectAssets(objects)}),
            0);
  const auto library = CObjectLibDoc::Open(document, error);
  // Objects added in one parcel make one entry, however many they are.
  ASSERT_EQ(library->GetObjects().size(), 1);
  const auto taken = Unpack(library->Pack(library->GetObjects().front()));
  ASSERT_TRUE(taken && taken->objects.size() == 2 && taken->fieldNames.size() == 2);
  for (size_t i = 0; i < 2; ++i) {
    // A name belongs to an object by its key, so the names must carry the keys that the objects
    // have after unpacking.
    EXPECT_EQ(taken->fieldNames[i].object, taken->objects[i]->key);
    EXPECT_EQ(taken->fieldNames[i].bytes, name(*taken->objects[i]));
  }
}

TEST_P(ObjectLibraryTest, WhatIsCopiedInsideADatabaseKeepsItsNumbers) {
  const std::vector<ObjectRef> objects = MakeButton();
  const ObjectParcel parcel = Pack(objects);
  ChangeStructure(static_cast<const VarObject&>(*objects.front()));
  const std::vector<size_t> before = CountAssets();
  // This parcel comes straight from Pack and not out of a library. Its numbers are kept and
  // nothing is added, even though the style, tip and picture have changed since.
  const auto pasted = Unpack(parcel);
  ASSERT_TRUE(pasted);
  EXPECT_EQ(static_cast<const VarObject&>(*pasted->objects.front()).styleSheet,
            static_cast<const VarObject&>(*objects.front()).styleSheet);
  EXPECT_EQ(CountAssets(), before);
}

TEST_P(ObjectLibraryTest, WhatTheLastObjectNamedGoesWithIt) {
  ASSERT_EQ(CObjectLibDoc::Create(document), 0);
  auto library = CObjectLibDoc::Open(document, error);
  ASSERT_TRUE(library) << error;
  const ObjectParcel parcel = Pack(MakeButton());
  ASSERT_EQ(library->Add(parcel), 0);
  ASSERT_EQ(library->Add(parcel), 0);
  ASSERT_EQ(library->GetObjects().size(), 2);
  ASSERT_EQ(library->Remove(library->GetObjects().front().id), 0);
  // The style, the tip and the picture must outlast the first removal, because the second object
  // names them too.
  EXPECT_EQ(library->Pack(library->GetObjects().front()).assets.assets.size(), 3);
  // The size with one object left is the limit for the file at the end, when no object remains. It
  // would be exceeded if removed objects or their assets piled up in the file.
  const auto withOne = std::filesystem::file_size(std::string(getenv("HOME")) + "/parts.ZIL");
  ASSERT_EQ(library->Remove(library->GetObjects().front().id), 0);
  EXPECT_TRUE(library->GetObjects().empty());
  // Undo has to bring back the assets as well as the object, since they went with it.
  ASSERT_EQ(library->Undo(), 0);
  EXPECT_EQ(library->Pack(library->GetObjects().front()).assets.assets.size(), 3);
  ASSERT_EQ(library->Redo(), 0);
  EXPECT_TRUE(library->GetObjects().empty());
  EXPECT_LE(std::filesystem::file_size(std::string(getenv("HOME")) + "/parts.ZIL"), withOne);
}

TEST_P(ObjectLibraryTest, OneProgramAtATimeChangesIt) {
  ASSERT_EQ(CObjectLibDoc::Create(document), 0);
  // Declarators are initialized from left to right, so the first library is opened first and gets
  // the right to write.
  auto first = CObjectLibDoc::Open(document, error), second = CObjectLibDoc::Open(document, error);
  ASSERT_TRUE(first && second);
  EXPECT_TRUE(first->IsWritable());
  EXPECT_FALSE(second->IsWritable());
  const ObjectParcel parcel = Pack(MakeButton());
  EXPECT_NE(second->Add(parcel), 0);
  EXPECT_EQ(first->Add(parcel), 0);
  // Closing the writable library frees the file for the next one to open it.
  first.reset();
  EXPECT_TRUE(CObjectLibDoc::Open(document, error)->IsWritable());
}

TEST_P(ObjectLibraryTest, OneThatCantBeStoredKeepsWhatItHas) {
  const std::filesystem::path folder = std::string(getenv("HOME")) + "/parts";
  std::filesystem::create_directory(folder);
  // The file gets a folder of its own, which can be removed while the library is open to make
  // storing fail.
  const FSSpec gone = DocumentNamed("parts/parts.ZIL");
  ASSERT_EQ(CObjectLibDoc::Create(gone), 0);
  auto library = CObjectLibDoc::Open(gone, error);
  ASSERT_TRUE(library) << error;
  const ObjectParcel parcel = Pack(MakeButton());
  ASSERT_EQ(library->Add(parcel), 0);
  std::filesystem::remove_all(folder);
  EXPECT_NE(library->Add(parcel), 0);
  // The object whose storing failed must not stay in memory either. The first one and its assets
  // can still be read, although the file is gone.
  ASSERT_EQ(library->GetObjects().size(), 1);
  EXPECT_EQ(library->Pack(library->GetObjects().front()).assets.assets.size(), 3);
  std::filesystem::create_directory(folder);
  // The new file must hold the whole library and not just this addition, so reopening it finds
  // both objects.
  EXPECT_EQ(library->Add(parcel), 0);
  EXPECT_EQ(CObjectLibDoc::Open(gone, error)->GetObjects().size(), 2);
}

// By another program, as when folders are kept alike on two machines.
TEST_P(ObjectLibraryTest, WhatOthersPutInItsPlaceStays) {
  const std::string path = std::string(getenv("HOME")) + "/parts.ZIL";
  ASSERT_EQ(CObjectLibDoc::Create(document), 0);
  auto library = CObjectLibDoc::Open(document, error);
  const ObjectParcel parcel = Pack(MakeButton());
  ASSERT_EQ(library->Add(parcel), 0);
  ASSERT_EQ(library->Add(parcel), 0);
  // The copy is taken while there are two objects. Renaming it over the library later puts a
  // different file in its place, as another program would.
  std::filesystem::copy_file(path, path + ".other");
  ASSERT_EQ(library->Remove(library->GetObjects().front().id), 0);
  std::filesystem::rename(path + ".other", path);
  // Undo would overwrite the other program's file with an earlier state of this library, so it is
  // refused. The library then shows the two objects of that file, and the next Add makes three.
  EXPECT_NE(library->Undo(), 0);
  EXPECT_EQ(library->GetObjects().size(), 2);
  ASSERT_EQ(library->Add(parcel), 0);
  EXPECT_EQ(CObjectLibDoc::Open(document, error)->GetObjects().size(), 3);
  // What is there now is no library and offers nothing to take over. Add therefore has to store
  // the three objects in memory along with the new one, which makes four.
  std::ofstream(path) << "cut off";
  ASSERT_EQ(library->Add(parcel), 0);
  EXPECT_EQ(CObjectLibDoc::Open(document, error)->GetObjects().size(), 4);
}

TEST_P(ObjectLibraryTest, NewOnesReplaceNoneThatIsOpen) {
  ASSERT_EQ(CObjectLibDoc::Create(document), 0);
  auto library = CObjectLibDoc::Open(document, error);
  ASSERT_EQ(library->Add(Pack(MakeButton())), 0);
  // Create would empty a file that somebody is working with, so it fails until the library is
  // closed. The object added before is still there afterwards.
  EXPECT_NE(CObjectLibDoc::Create(document), 0);
  library.reset();
  EXPECT_EQ(CObjectLibDoc::Open(document, error)->GetObjects().size(), 1);
  EXPECT_EQ(CObjectLibDoc::Create(document), 0);
  EXPECT_TRUE(CObjectLibDoc::Open(document, error)->GetObjects().empty());
}

TEST_P(ObjectLibraryTest, DamagedOnesAreRefusedOrShowWhatIsSound) {
  ASSERT_EQ(CObjectLibDoc::Create(document), 0);
  ASSERT_EQ(CObjectLibDoc::Open(document, error)->Add(Pack(MakeButton())), 0);
  const std::string path = std::string(getenv("HOME")) + "/parts.ZIL";
  std::ifstream file(path, std::ios::binary);
  const std::string whole(std::istreambuf_iterator<char>(file), {});
  // The steps grow with the size: 0, 1, 2 and so on up to 8, then 10, 12, 14, 16, 19. Short files
  // are tried at nearly every length without making the test slow for long ones.
  for (size_t size = 0; size < whole.size(); size += 1 + size / 8) {
    std::ofstream(path, std::ios::binary | std::ios::trunc) << whole.substr(0, size);
    const auto library = CObjectLibDoc::Open(document, error);
    // A file cut short may open with what can be read or be refused with an error. Getting no
    // library and no error is what must not happen.
    EXPECT_TRUE(library || error != 0) << size;
  }
}

INSTANTIATE_TEST_SUITE_P(Server, ObjectLibraryTest, testing::Values(std::vector<std::string>{}));

}  // namespace
}  // namespace zv
