/*
 * Checks the directory that lists users' own copies of a form, first as plain bytes and then on a
 * server. The byte tests compare directories as text made by TextOf. The server tests store a
 * designer's form, add copies under names, and reconnect so that later answers come from what is
 * stored.
 */
#include "forms/model/layout/user_forms.h"

#include "data/pseudores/pseudo_res_chain.h"
#include "forms/model/layout/form_layout.h"
#include "net/protocol/resource_types.h"
#include "tests/data/pseudores/structure_fixture.h"

namespace zv {
namespace {

std::string TextOf(const UserFormDirectory& directory) {
  std::string text;
  for (const UserFormEntry& entry : directory)
    text += std::to_string(entry.id) + " " + std::string(entry.name.View()) + ";";
  return text;
}

TEST(UserForms, DirectoriesAreReadInBothOrdersOfBytes) {
  using namespace std::string_literals;
  // The suffix s keeps the zeros inside the strings. The first word is 1 and shows the order of
  // bytes; then come the number of entries and, for each, the id, the length of the name with its
  // length byte, and the name. The id bytes 1 and 2 give 258, and in the other order 2 and 1 do.
  const std::string big = "\0\0\0\1\0\0\0\2\1\2\0\5\4Mine\0\7\0\1\0"s,
                    little = "\1\0\0\0\1\0\0\0\2\1\5\0\4Mine"s;
  const UserFormDirectory directory = ReadUserFormDirectory(big);
  EXPECT_EQ(TextOf(directory), "258 Mine;7 ;");
  EXPECT_EQ(WriteUserFormDirectory(directory), big);
  EXPECT_EQ(TextOf(ReadUserFormDirectory(little)), "258 Mine;");
}

TEST(UserForms, DamagedDirectoriesNameNothingThatIsNotThere) {
  using namespace std::string_literals;
  // The count promises far more entries than there are. The first is complete and stays, the
  // second breaks off within its name and is dropped.
  EXPECT_EQ(TextOf(ReadUserFormDirectory("\0\0\0\1\x7F\xFF\xFF\xFF\0\1\0\5\4Mine\0\2\0\5\4Mi"s)),
            "1 Mine;");
  // A first word other than 1 yields an empty directory, although the entry after it is complete.
  EXPECT_EQ(TextOf(ReadUserFormDirectory("\0\0\0\2\0\0\0\1\0\1\0\5\4Mine"s)), "");
  EXPECT_EQ(TextOf(ReadUserFormDirectory("")), "");
}

class StoredUserForms : public StructureResourcesTest {
 protected:
  static constexpr int16_t kForm = 300;

  // The width serves as a mark by which WidthOf tells one stored form from another.
  static OwnedHandle FormOf(int16_t width) {
    FormLayout form;
    form.properties.userStamp = 7;
    form.properties.width = width;
    return form.Write();
  }
  static int16_t WidthOf(int16_t copy) {
    FormLayout form;
    const Handle stored = FileOfUserForms()->GetResource({kFormType, copy});
    EXPECT_TRUE(stored && FormLayout::Read(stored, form) == FormError::kNone);
    return form.properties.width;
  }
  // All that this client knows by heart is the designer's form.
  void Reconnect() const {
    Disconnect();
    Connect();
    ASSERT_TRUE(MayUsersChangeForm(kForm));
  }
};

INSTANTIATE_TEST_SUITE_P(Server, StoredUserForms, testing::Values(std::vector<std::string>{}));

TEST_P(StoredUserForms, StayWhenTheyCantBeRead) {
  ASSERT_TRUE(PutPseudoResource(FormOf(100), kFormType, kForm));
  const int16_t mine = FindOrCreateUserForm(kForm, "Mine");
  ASSERT_NE(mine, 0);
  ASSERT_TRUE(FileOfUserForms()->AddResource(FormOf(200), {kFormType, mine}));
  for (const char* refused : {"24 -10605", "42 -10605"}) {
    SCOPED_TRACE(refused);
    // Forgets what was read before, so that the next call has to ask the server and meets the
    // refusal.
    Reconnect();
    server.Refuse(refused);
    // The result must be 0 and not a new copy: one made while the old can't be read could take its
    // place. Once the refusal is lifted, the same id and the width 200 prove that nothing was
    // lost.
    EXPECT_EQ(FindOrCreateUserForm(kForm, "Mine"), 0);
    server.Refuse("");
    EXPECT_EQ(FindUserForm(kForm, "Mine"), mine);
    EXPECT_EQ(WidthOf(mine), 200);
  }
}

TEST_P(StoredUserForms, OfTwoProgramsAreAllInTheList) {
  ASSERT_TRUE(PutPseudoResource(FormOf(100), kFormType, kForm));
  Disconnect();
  // Each DoNext runs one step. The other program reads the list while it is empty and adds to it
  // only after "Mine" was stored, so writing back its old list would lose that entry.
  const OtherProgram other(*this, {[] { ListUserForms(kForm); },
                                   [] { EXPECT_NE(FindOrCreateUserForm(kForm, "Theirs"), 0); }});
  Connect();
  other.DoNext();
  EXPECT_NE(FindOrCreateUserForm(kForm, "Mine"), 0);
  other.DoNext();
  Reconnect();
  EXPECT_EQ(ListUserForms(kForm), (std::vector<PStr<31>>{"Mine", "Theirs"}));
  EXPECT_TRUE(DeleteUserFormCopy(kForm, "Mine"));
  EXPECT_EQ(ListUserForms(kForm), std::vector<PStr<31>>{"Theirs"});
}

}  // namespace
}  // namespace zv
