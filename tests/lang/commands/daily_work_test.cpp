// Methods that do a day's work: what the commands are for.
#include "tests/lang/commands/record_commands_fixture.h"
#include "tests/lang/commands/test_documents.h"

namespace zv {
namespace {

class DailyWorkTest : public RecordCommandsFixture {
 protected:
  // The paths reach the methods as variables, so no path has to be quoted within their source.
  static void SetText(PView name, std::string_view text) {
    OwnedValue value;
    SetValueFromText(text, value);
    Set(name, std::move(value));
  }
};

// Names with blanks around them, twice the same, of firms that nobody knows, with a date that
// doesn't exist, an empty line, and one without tabs.
std::string Visitors() {
  // Three of these six lines are good: Zoë and Ann twice. Ben has the impossible date, and the
  // last two don't split into five parts.
  std::string lines =
      " Zo\xC3\xAB M\xC3\xBCller \tOslo\t030-1\t02/03/2004\t12.5\n"
      "Ann\tRio\t030-2\t02/03/2004\t1\n"
      "Ann\tRio\t030-2\t02/03/2004\t1\n"
      "Ben\tLima\t030-3\t02/31/2004\t2\n"
      "\n"
      "without tabs\n";
  // Guests 0, 3, 6 and so on come from Quito, 20 of the 60, and the other 40 from Rio.
  for (int i = 0; i < 60; ++i)
    lines += "Guest " + std::to_string(i) + "\t" + (i % 3 ? "Rio" : "Quito") + "\t07-" +
             std::to_string(i) + "\t01/02/2004\t" + std::to_string(i) + "\n";
  return lines;
}

// The file is turned from UTF-8 into Mac Roman first, so names are cut and compared in the
// encoding that the language uses. A line needs four tabs to give five parts. Adding nothing to a
// date brings an impossible one back changed, which is how 02/31 is noticed. A firm is created
// only if no key matches its name, but people are gathered in arrays and become records in one go
// at the end. The selection is emptied before that, so that they are added and no record is
// overwritten.
constexpr char kImport[] = R"(
Document to BLOB(source;bytes)
Run program("iconv -f UTF-8 -t MACINTOSH";bytes;bytes)
BLOB to document(copy;bytes)
doc:=Open document(copy;2)
tab:=Character(9)
people:=0
firms:=0
refused:=0
Declare text array(names;0)
Declare longint array(firmIDs;0)
Declare longint array(ids;0)
Receive text(doc;line;Character(10))
While(OK=1)
  Declare text array(parts;0)
  While(Position(tab;line)>0)
    Append to array(parts;Subtext(line;1;Position(tab;line)-1))
    line:=Delete text(line;1;Position(tab;line))
  End while
  Append to array(parts;line)
  If(Array size(parts)#5)
    refused:=refused+1
  Else
    day:=Text to date(parts{4})
    If(Add to date(day;0;0;0)#day)
      refused:=refused+1
    Else
      name:=parts{1}
      While(Subtext(name;1;1)=" ")
        name:=Delete text(name;1;1)
      End while
      While((Length(name)>0)&(Subtext(name;Length(name);1)=" "))
        name:=Subtext(name;1;Length(name)-1)
      End while
      key:=parts{2}
      record:=Find key([Firms]Name;key)
      If(record<0)
        Create record([Firms])
        [Firms]ID:=100+firms
        [Firms]Name:=parts{2}
        Save record([Firms])
        firms:=firms+1
      Else
        Go to record([Firms];record)
      End if
      people:=people+1
      Append to array(ids;1000+people)
      Append to array(names;name)
      Append to array(firmIDs;[Firms]ID)
    End if
  End if
  Receive text(doc;line;Character(10))
End while
Close document(doc)
Reduce selection([People];0)
Arrays to fields(ids;[People]ID;names;[People]Name;firmIDs;[People]Firm)
)";

// Sorting by name and then by ID puts people of one name side by side, so comparing with the name
// before is enough. The lowest ID of a name stays, and the later ones go into the set that is
// deleted after the loop.
constexpr char kTidyUp[] = R"(
Select all records([People])
Order by([People]Name;>;[People]ID;>)
Create empty set([People];"doubles")
last:=""
While(Not(End of selection([People])))
  If([People]Name=last)
    Add to set([People];"doubles")
  End if
  last:=[People]Name
  Next record([People])
End while
Use set("doubles")
doubles:=Records in selection([People])
Delete selection([People])
)";

// The document is closed before it is read back as a BLOB, so the checksum covers every line that
// was sent.
constexpr char kExport[] = R"(
Select all records([People])
Order by([People]ID;>)
doc:=Create document(target)
While(Not(End of selection([People])))
  Send text(doc;Number to text([People]ID)+Character(9)+[People]Name+Character(10))
  Next record([People])
End while
Close document(doc)
Document to BLOB(target;bytes)
Run program("sha256sum -";bytes;checksum)
Compress BLOB(bytes)
Fields to arrays([People]Name;names;[People]ID;ids)
Save variables(variables;bytes)
)";

// The three methods build on one another: each works on the records that the one before has left.
TEST_F(DailyWorkTest, ImportTidyUpAndExport) {
  WriteTestFile("fair.txt", Visitors());
  SetText("source", ColonPathOf("fair.txt"));
  SetText("copy", ColonPathOf("fair.mac"));
  SetText("target", ColonPathOf("people.txt"));
  SetText("variables", ColonPathOf("people.var"));
  EXPECT_EQ(ErrorOf(kImport), 0);
  // Zoë, Ann twice and 60 guests.
  EXPECT_EQ(Number("people"), 63);
  EXPECT_EQ(Number("refused"), 3);
  // Zoë's firm keeps its ID of 3, while new ones start at 100, so the new firm is either Rio or
  // Quito.
  EXPECT_EQ(Number("firms"), 1);
  // Four people were there before the 63.
  EXPECT_EQ(Evaluate("Records in table([People])"), 67);
  // This finds her only if the blanks around the name are gone and both umlauts were converted.
  Run("Query([People];[People]Name;=;\"Zo\x91 M\x9Fller\")");
  EXPECT_EQ(Evaluate("[People]Firm"), 3);

  EXPECT_EQ(ErrorOf(kTidyUp), 0);
  EXPECT_EQ(Number("doubles"), 2);  // Ann was there before the fair, too
  EXPECT_EQ(Evaluate("Records in table([People])"), 65);

  EXPECT_EQ(ErrorOf(kExport), 0);
  const std::string text = ReadTestFile(TestFilePath("people.txt"));
  EXPECT_EQ(std::count(text.begin(), text.end(), '\n'), 65);
  EXPECT_NE(text.find("1001\tZo\x91 M\x9Fller\n"), text.npos);
  // These are 64 hexadecimal digits, two blanks, the dash for standard input and the line end.
  EXPECT_EQ(TextOf(Variable("checksum")).size(), 68u);
}

}  // namespace
}  // namespace zv
