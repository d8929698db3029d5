/*
 * Drives the list commands through method lines and reads the lists back the same way. SetUp
 * builds a small tree in vList, with the list vApples below its first item, and Rows turns the
 * rows that show into one text. A list is known to methods by a number, so vApples can be looked
 * at on its own as well.
 */
#include "lang/commands/list_commands.h"

#include "tests/lang/commands/record_commands_fixture.h"

namespace zv {
namespace {

class ListCommandsTest : public RecordCommandsFixture {
 protected:
  // Fruits: apples (1; red 11, green 12, closed), pears (2).
  void SetUp() override {
    RecordCommandsFixture::SetUp();
    Run("vList:=New list\n"
        "vApples:=New list\n"
        "Append to list(vApples;\"red\";11)\n"
        "Append to list(vApples;\"green\";12)\n"
        "Append to list(vList;\"apples\";1;vApples;False)\n"
        "Append to list(vList;\"pears\";2)");
  }

  // Texts and references of the rows that show.
  static std::string Rows(const char* list = "vList") {
    const std::string name = list;
    std::string rows;
    // Counts without the star, so the items of a closed sublist don't appear.
    const auto count = static_cast<int>(Evaluate("Count list items(" + name + ")"));
    for (int row = 1; row <= count; ++row) {
      Run("Get list item(" + name + ";" + std::to_string(row) + ";vID;vText)");
      rows += WithMethods::Text("vText") + std::to_string(static_cast<int>(Number("vID"))) + " ";
    }
    return rows;
  }
};

TEST_F(ListCommandsTest, ShowAndFindTheirItems) {
  EXPECT_EQ(Rows(), "apples1 pears2 ");
  // The star counts closed items too: two fruits and two apples.
  EXPECT_EQ(Evaluate("Count list items(vList;*)"), 4);
  EXPECT_EQ(Evaluate("List parent item(vList;12)"), 1);
  EXPECT_EQ(Evaluate("List parent item(vList;2)"), 0);
  Run("Select list items by reference(vList;2)");
  // Green becomes row 3, behind apples and red. Pears moves from row 2 to row 4 and stays
  // selected, as the next line shows by its reference.
  EXPECT_EQ(Evaluate("List item position(vList;12)"), 3);  // opens the apples
  EXPECT_EQ(Evaluate("Selected list items(vList;*)"), 2);
  EXPECT_EQ(Rows(), "apples1 red11 green12 pears2 ");
  // There are only four rows. Row 9 must empty the variables, which still hold pears from the last
  // call of Rows.
  Run("Get list item(vList;9;vID;vText;vSublist;vOpen)");
  EXPECT_EQ(Number("vID"), 0);
  EXPECT_EQ(WithMethods::Text("vText"), "");
  EXPECT_EQ(Number("vSublist"), 0);
}

TEST_F(ListCommandsTest, ChangeTheirItems) {
  // Plums go in before the item with reference 2, which then becomes quinces with reference 4.
  Run("Insert in list(vList;2;\"plums\";3)\nSet list item(vList;2;\"quinces\";4)");
  EXPECT_EQ(Rows(), "apples1 plums3 quinces4 ");
  Run("Sort list(vList;<)");
  EXPECT_EQ(Rows(), "quinces4 plums3 apples1 ");
  Run("Delete list item(vList;1)");  // the list below it stays
  EXPECT_EQ(Rows(), "quinces4 plums3 ");
  EXPECT_EQ(Rows("vApples"), "red11 green12 ");
  // A list put open below itself must not be followed without end, so its item shows with no rows
  // below it.
  Run("Append to list(vList;\"itself\";5;vList;True)");
  EXPECT_EQ(Rows(), "quinces4 plums3 itself5 ");
  Run("Set list item properties(vList;5;True;1;0)\nGet list item properties(vList;5;vMay;vStyle)");
  EXPECT_EQ(Number("vStyle"), 1);
}

TEST_F(ListCommandsTest, SelectSeveralRows) {
  Run("Set list properties(vList;1;0;0;0;1)\nDeclare longint array(aRows;2)\n"
      "aRows{1}:=1\naRows{2}:=2\nSelect list items by position(vList;2;aRows)\n"
      "Declare longint array(aFound;0)\nvFirst:=Selected list items(vList;aFound;*)");
  EXPECT_EQ(Evaluate("Array size(aFound)"), 2);
  // Rows 1 and 2 in this order give 1 + 10 * 2 = 21; the other way round it would be 12.
  EXPECT_EQ(Evaluate("aFound{1}+(10*aFound{2})"), 21);
}

TEST_F(ListCommandsTest, TravelInBlobsAndArrays) {
  Run("Set list item(vList;2;\"" + std::string(100, 'p') +
      "\";2)\n"
      "Declare BLOB(vBytes)\nList to BLOB(vList;vBytes)\nvAt:=0\nvCopy:=BLOB to list(vBytes;vAt)");
  EXPECT_EQ(Evaluate("Count list items(vCopy;*)"), 4);
  // Reading moves vAt from 0 to just behind the list, here the end of the BLOB.
  EXPECT_EQ(Evaluate("vAt-BLOB size(vBytes)"), 0);
  // Apples is closed in the copy, so the arrays get two rows, and these replace red and green in
  // vApples.
  Run("Declare text array(aTexts;0)\nDeclare longint array(aIDs;0)\n"
      "List to array(vCopy;aTexts;aIDs)\nArray to list(aTexts;vApples;aIDs)");
  EXPECT_EQ(Rows("vApples"), "apples1 " + std::string(100, 'p') + "2 ");
  // Whatever is cut off, there is a whole list or none.
  for (int size = static_cast<int>(Evaluate("BLOB size(vBytes)")) - 1; size >= 0; --size) {
    // Takes away one byte at a time down to an empty BLOB; each remainder must give 0 and not part
    // of a list.
    Run("Set BLOB size(vBytes;" + std::to_string(size) + ")\nvCut:=BLOB to list(vBytes)");
    EXPECT_EQ(Number("vCut"), 0) << size;
  }
}

TEST_F(ListCommandsTest, KeepTheirItemsWhenThereIsNoArray) {
  // Neither a variable that was never set nor an array of numbers will do for the texts. Both must
  // fail before the list is emptied.
  EXPECT_EQ(ErrorOf("Array to list(unset;vList)"), 61);
  EXPECT_EQ(ErrorOf("Declare longint array(numbers;2)\nArray to list(numbers;vList)"), 61);
  EXPECT_EQ(Rows(), "apples1 pears2 ");
}

TEST_F(ListCommandsTest, RefuseNumbersOfNoList) {
  EXPECT_EQ(ErrorOf("Append to list(12345;\"a\";1)"), 68);
  EXPECT_EQ(ErrorOf("Clear list(vApples+4)"), 68);
  Run("Clear list(vList)");
  // The variable keeps its number after Clear list, but the number no longer stands for a list.
  EXPECT_EQ(ErrorOf("vCount:=Count list items(vList)"), 68);
  EXPECT_EQ(Evaluate("Is a list(vList)"), 0);
}

}  // namespace
}  // namespace zv
