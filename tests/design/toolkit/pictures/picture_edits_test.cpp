/*
 * Deletes pictures from the library while another program holds a lock on one, and when only the
 * name of a picture is left. The name, the picture's bytes and its grid are checked separately,
 * because they must stay, go and come back together.
 */
#include "design/toolkit/pictures/picture_edits.h"

#include "data/assets/picture_library.h"
#include "data/pseudores/edit_lock.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "design/common/design_change.h"
#include "tests/data/pseudores/structure_fixture.h"

namespace zv {
namespace {

class PictureEditsTest : public StructureResourcesTest {
 protected:
  static std::string Library() {
    std::string names;
    for (const LibraryPicture& picture : ListLibraryPictures()) names += picture.name.View();
    return names;
  }
};

TEST_P(PictureEditsTest, NobodyDeletesWhatSomebodyElseDraws) {
  Disconnect();
  // Static, so that both steps of the other program can use it without a capture. The lock has to
  // outlive the step that takes it and is held until the second step resets it.
  static std::unique_ptr<EditLock> drawn;
  const OtherProgram other(*this, {[] {
                                     NewLibraryPicture logo{"Logo", 128, {2, 3}};
                                     ASSERT_TRUE(AddPictureToLibrary(logo, "a picture"));
                                     const StPseudoResFile structure(StructurePseudoResFile());
                                     drawn = std::make_unique<EditLock>("PICT"_4, 128);
                                   },
                                   [] { drawn.reset(); }});
  other.DoNext();
  Connect();
  EXPECT_FALSE(DeletePictureFromLibrary(128, "Logo"));
  EXPECT_EQ(Library(), "Logo");
  EXPECT_EQ(Text(GetLibraryPicture(128)), "a picture");
  EXPECT_EQ(ReadPictureGrid(128), (CellGrid{2, 3}));
  other.DoNext();
  EXPECT_TRUE(DeletePictureFromLibrary(128, "Logo"));
  EXPECT_EQ(Library(), "");
  // One Undo must restore the grid along with the name.
  gDesignHistory.Undo();
  EXPECT_EQ(Library(), "Logo");
  EXPECT_EQ(ReadPictureGrid(128), (CellGrid{2, 3}));
}

// As damaged libraries have them.
TEST_P(PictureEditsTest, NamesWithoutAPictureCanBeDeleted) {
  NewLibraryPicture logo{"Logo", 128, {}};
  ASSERT_TRUE(AddPictureToLibrary(logo, "a picture"));
  {
    // Only the picture is removed here, not its name in the library. DeletePictureFromLibrary must
    // then succeed although there is no picture to delete.
    const StPseudoResFile structure(StructurePseudoResFile());
    ASSERT_TRUE(RemovePseudoResourceById("PICT"_4, 128));
  }
  EXPECT_TRUE(DeletePictureFromLibrary(128, "Logo"));
  EXPECT_EQ(Library(), "");
}

INSTANTIATE_TEST_SUITE_P(Server, PictureEditsTest, testing::Values(std::vector<std::string>{}));

}  // namespace
}  // namespace zv
