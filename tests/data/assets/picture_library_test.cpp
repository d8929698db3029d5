/*
 * Checks that removing a library picture takes its data, its companion resource and its name entry
 * together, or none of them. The tests work on a structure kept by a server, and a second program
 * holds a lock in one of them.
 */
#include "data/assets/picture_library.h"

#include "data/pseudores/edit_lock.h"
#include "platform/files/file_types.h"
#include "tests/data/pseudores/structure_fixture.h"

namespace zv {
namespace {

class PictureLibraryTest : public StructureResourcesTest {
 protected:
  // The structure is the current file just for this call. A resource that isn't there reads as
  // "none".
  static std::string Stored(ResType type, int16_t id) {
    const StPseudoResFile structure(StructurePseudoResFile());
    return Text(GetPseudoResource(type, id));
  }
};

TEST_P(PictureLibraryTest, NothingOfADeletedPictureStays) {
  ASSERT_EQ(StoreLibraryPicture({"Logo", 7}, "a picture"), 0);
  ASSERT_EQ(StoreLibraryPicture({"Other", 8}, "another"), 0);
  {
    const StPseudoResFile structure(StructurePseudoResFile());
    ASSERT_TRUE(PutPseudoResource("settings", "PIWZ"_4, 7));
  }
  EXPECT_EQ(RemoveLibraryPicture(7), 0);
  EXPECT_EQ(Stored("PICT"_4, 7), "none");
  EXPECT_EQ(Stored("PIWZ"_4, 7), "none");
  EXPECT_EQ(FindPictureListEntry("Logo"), kNoLibraryPicture);
  // Removing a picture that is already gone counts as success.
  EXPECT_EQ(RemoveLibraryPicture(7), 0);
  EXPECT_EQ(FindPictureListEntry("OTHER"), 8);
  EXPECT_EQ(FindPictureListEntry("@her"), kNoLibraryPicture) << "a name, and no pattern";
}

TEST_P(PictureLibraryTest, APictureThatSomebodyDrawsInStaysWhole) {
  Disconnect();
  // Static, because the steps are lambdas without captures and the lock must outlive the first one
  // until the second lets it go.
  static std::unique_ptr<EditLock> drawn;
  const OtherProgram other(*this, {[] {
                                     ASSERT_EQ(StoreLibraryPicture({"Logo", 9}, "a picture"), 0);
                                     const StPseudoResFile structure(StructurePseudoResFile());
                                     drawn = std::make_unique<EditLock>("PICT"_4, 9);
                                   },
                                   [] { drawn.reset(); }});
  other.DoNext();
  Connect();
  // The refusal has to come before anything is deleted, or the name would be lost while the
  // picture stayed.
  EXPECT_EQ(RemoveLibraryPicture(9), kErrBusy);
  EXPECT_EQ(FindPictureListEntry("Logo"), 9);
  EXPECT_EQ(Stored("PICT"_4, 9), "a picture");
  other.DoNext();
}

INSTANTIATE_TEST_SUITE_P(Server, PictureLibraryTest, testing::Values(std::vector<std::string>{}));

}  // namespace
}  // namespace zv
