/*
 * Runs the chart commands the way methods do and compares their answers as text. Set puts values
 * into variables, Run executes lines on the page of the fixture, and Answers also gives back the
 * variables a, b, c and so on. Variables live on between calls within a test, so a chart or box
 * made early can be named by later lines. Two checks guard the list of commands itself: one
 * compares it with the routines, the other finds commands that no case has called. The remaining
 * tests cover what counts as a change, formulas, formats, pie labels and scales of dates.
 */
#include "chart/document/text/reference_values.h"
#include "tests/chart/commands/commands_fixture.h"
#include "tests/lang/commands/test_documents.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

// The answers are joined by single spaces, with texts in single quotes and numbers bare: "12
// 'There is no object with this number.' 2 10" stands for a to d. A picture is written as the word
// picture.
struct Case {
  const char* lines;    // separated by "|"
  const char* answers;  // in the variables a, b, c...
};

// Each "|" becomes a line break, so the lines of a case can't use that character for anything
// else, not even inside a text.
std::string LinesOf(std::string_view text) {
  std::string lines(text);
  std::ranges::replace(lines, '|', '\n');
  return lines;
}

TEST_F(ChartCommandsTest, EachLineHasARoutine) {
  std::set<int16_t> lines, routines;
  for (const PluginNames::Command& command : gPluginNames.commands) lines.insert(command.routine);
  // Routines 1 and 13 count even if FindChartCommand has nothing for them. The search ends at 600,
  // so a routine with a higher number would need a higher limit here.
  for (int16_t number = 1; number <= 600; ++number)
    if (FindChartCommand(number) || number == 1 || number == 13) routines.insert(number);
  // Compares both ways: a command without a routine and a routine without a command each make the
  // sets differ.
  EXPECT_EQ(lines, routines);
  // A command put in or taken out before this one would shift its number, and stored methods would
  // then call its neighbour.
  EXPECT_EQ(FindPluginCommand(kChartPlugin, 122), FindPluginCommand("Chart dialog"))
      << "stored methods count commands";
}

// So the error method is told which page it was.
TEST_F(ChartCommandsTest, MakeTheirPageTheCurrentOne) {
  // Another page is made current first, so the command has to switch and can't pass by finding the
  // right one already there.
  ChartArea::SetCurrent(ChartArea::MakeHidden());
  Run("a:=Count chart objects(page;-1)");
  EXPECT_EQ(ChartArea::GetCurrent(), area);
  // The variable none was never set, so it refers to no page. The page before must not stay
  // current, or an error would be blamed on it.
  Run("a:=Count chart objects(none;-1)");
  EXPECT_EQ(ChartArea::GetCurrent(), nullptr);
}

// Each command once at least, and what it has done is read back.
TEST_F(ChartCommandsTest, DoWhatTheySay) {
  Set("aFields", RealArray({4, 7}));
  Set("aNames", TextArray({"North", "South"}));
  Set("aSeries", TextArray({"Old", "New"}));
  // Two names by two series need four values.
  Set("aValues", RealArray({10, 20, 30, 40}));
  // Together with aDown these are the points (10,10), (60,10), (60,60) and (10,10) again, a closed
  // triangle; its frame is 10 10 60 60. Later cases use aDown as colours, too.
  Set("aAcross", LongArray({10, 60, 60, 10}));
  Set("aDown", LongArray({10, 10, 60, 10}));
  // The order matters: cases use the charts, objects and pictures that earlier ones have made, and
  // the state they left. "0 ''" from Chart error says that the command before it went well. An
  // answer that differs from what was set shows what the command made of it: -1 leaves a value
  // alone, so box, moved to 40,50 and resized to 200 by -1, keeps its height of 60 and answers 40
  // 50 240 110. Lines like g:=0 blank out answers that aren't compared. Differences such as
  // "-oval" check an object's number without knowing it.
  const Case cases[] = {
      // --- Charts ---
      {"chart:=New chart of fields(page;Column chart;1;1;0;1;6;2;4)|a:=Chart kind(page;chart)",
       "2"},
      {"a:=New chart of values(page;Pie chart;1;1;1;2;aFields)|b:=Count chart objects(page;-1)",
       "2 2"},
      {"arrays:=New chart of arrays(page;Column chart;1;aNames;aSeries;aValues)|"
       "a:=Chart series name(page;arrays;2)",
       "'New'"},
      {"Set chart series name(page;arrays;2;\"Newer\")|a:=Chart series name(page;arrays;2)",
       "'Newer'"},
      {"space:=New chart of arrays(page;Columns in space;1;aNames;aSeries;aValues)|"
       "Set chart view(page;space;30;95)|Get chart view(page;space;a;b)",
       "30 10"},
      {"points:=New chart of arrays(page;Point chart;1;aNames;aSeries;aValues)|"
       "Set chart X scale(page;points;0;0;1;1;-5;50;1;1)|"
       "Get chart X scale(page;points;a;b;c;d;e;f;g;h)|g:=0|h:=0",
       "0 0 1 1 -5 50 0 0"},
      {"Set chart scale(page;chart;0;0;0;0;-100;4000;500;100)|"
       "Get chart scale(page;chart;a;b;c;d;e;f;g;h)",
       "0 0 0 0 -100 4000 500 100"},
      {"Set chart axis labels(page;chart;Category axis;Bottom side;3;\"@@\";2)|"
       "Get chart axis labels(page;chart;Category axis;a;b;c;d)",
       "3 3 '@@' 2"},
      {"Set chart axis title(page;chart;Value axis;Left side;3;\"Turnover\")|"
       "Get chart axis title(page;chart;Value axis;a;b;c)",
       "2 3 'Turnover'"},
      {"Set chart axis style(page;chart;Value axis;1;2;1.7;1)|"
       "Get chart axis style(page;chart;Value axis;a;b;c;d)",
       "1 2 1 1"},
      {"Set chart grid lines(page;chart;Category axis;1;1)|a:=Chart error(b)", "0 ''"},
      {"Set chart depth(page;chart;-20;30)|Get chart depth(page;chart;a;b)", "-20 30"},
      {"Set chart value labels(page;chart;1;1;0;\"###,##0\")|"
       "Get chart value labels(page;chart;a;b;c;d)",
       "1 1 0 '###,##0'"},
      {"Set chart tips(page;chart;5;0;2;1;\"##0\";\"\";\"ShowMore\")|"
       "Get chart tips(page;chart;a;b;c;d;e;f;g)",
       "5 0 2 1 '##0' '' 'ShowMore'"},
      {"Set chart legend(page;chart;1;0;1;1;7;0;0)|Get chart legend(page;chart;a;b;c;d;e;f;g)|"
       "f:=0|g:=0",
       "1 0 1 1 7 0 0"},
      {"Set chart legend(page;arrays;1;-1;-1;-1;0;10;20)|"
       "Get chart legend(page;arrays;a;b;c;d;e;f;g)",
       "1 1 0 0 0 10 20"},
      {"Set chart part fill(page;chart;Series part;100;Solid pattern;Chart colour(65535;0;0))|"
       "Get chart part fill(page;chart;Series part;100;a;b)",
       "3 255"},
      {"Set chart part line(page;chart;Series part;100;5;-1;2.5)|"
       "Get chart part line(page;chart;Series part;100;a;b;c)|b:=0",
       "5 0 2.5"},
      {"Set chart part text(page;chart;Axis labels part;Value axis;0;14;1;-1)|"
       "Get chart part text(page;chart;Axis labels part;Value axis;a;b;c;d)|a:=0",
       "0 14 1 0"},
      {"Set chart frame(page;chart;0;0;500;300)|Get chart frame(page;chart;a;b;c;d)",
       "0 0 500 300"},
      {"Get chart options(page;chart;aOptions)|aOptions{4}:=55|"
       "Set chart options(page;chart;aOptions)|aOptions{4}:=0|Get chart "
       "options(page;chart;aOptions)|"
       "a:=aOptions{4}",
       "55"},
      {"Set chart kind(page;chart;Line chart)|a:=Chart kind(page;chart)|Update chart(page;chart;0)|"
       "b:=Chart error(c)",
       "4 0 ''"},
      {"Get selected chart part(page;chart;a;b)", "0 0"},
      {"Set chart kind(page;chart;Pie chart)|Pull out chart slices(page;chart;0;20)|a:=Chart "
       "error(b)",
       "0 ''"},

      // --- Objects ---
      {"box:=New chart rectangle(page;20;30;120;90;10)|Get chart object "
       "rectangle(page;box;a;b;c;d)",
       "20 30 120 90"},
      {"line:=New chart line(page;10;10;50;40;2)|a:=Chart object type(page;line)", "10"},
      {"oval:=New chart oval(page;10;10;50;40)|a:=Chart object type(page;oval)", "8"},
      {"corners:=New chart polygon(page;aAcross;aDown)|Get chart object "
       "rectangle(page;corners;a;b;c;d)",
       "10 10 60 60"},
      {"text:=New chart text(page;200;10;400;30;\"Hello\")|a:=Chart object type(page;text)", "1"},
      {"picture:=Chart picture(page;box)|a:=picture|shown:=New chart picture(page;picture;300;300)|"
       "b:=Chart object type(page;shown)",
       "picture 3"},
      {"pictures:=New chart of arrays(page;Picture chart;1;aNames;aSeries;aValues)|"
       "Set chart part picture(page;pictures;Series part;100;picture)|"
       "a:=Chart part picture(page;pictures;Series part;100)",
       "picture"},
      {"Set chart fill(page;box;Solid pattern;Chart colour(0;65535;0))|Get chart "
       "fill(page;box;a;b)",
       "3 65280"},
      {"Set chart line(page;box;4;255;0.5)|Get chart line(page;box;a;b;c)", "4 255 0.5"},
      {"Set chart text style(page;text;0;18;1;255;2)|Get chart text "
       "style(page;text;a;b;c;d;e)|a:=0",
       "0 18 1 255 2"},
      {"Set chart line(page;Next objects;3;0;4)|Get chart line(page;Next objects;a;b;c)", "3 0 4"},
      {"Set chart object owner(page;box;77)|a:=Chart object owner(page;box)", "77"},
      {"Move chart objects(page;box;40;50)|Resize chart objects(page;box;200;-1)|"
       "Get chart object rectangle(page;box;a;b;c;d)",
       "40 50 240 110"},
      {"Select chart objects(page;-1;0)|Select chart objects(page;box;1)|"
       "Select chart objects(page;oval;2)|a:=Count chart objects(page;Selected objects)",
       "2"},
      {"Align chart objects(page;Selected objects;1;0)|Get chart object "
       "rectangle(page;oval;a;b;c;d)",
       "10 10 50 40"},
      {"a:=Chart group member(page;Selected objects;2)-oval", "0"},
      {"aObjects{1}:=box|aObjects{2}:=oval|aObjects{3}:=line|aObjects{4}:=corners|"
       "Set chart lines(page;aObjects;aPatterns;aDown;aPatterns)|Get chart "
       "line(page;corners;a;b;c)|"
       "Set chart fills(page;aObjects;aPatterns;aDown)|Get chart fill(page;corners;d;e)",
       "2 10 2 2 10"},
      {"aObjects{1}:=9999|Set chart fills(page;aObjects;aPatterns;aAcross)|a:=Chart error(b)|"
       "Get chart fill(page;corners;c;d)",
       "12 'There is no object with this number.' 2 10"},

      // --- Texts ---
      {"Set chart text selection(page;text;1;3)|Get chart text selection(page;a;b)", "1 3"},
      {"Set chart text style(page;Written text;0;24;-1;-1;-1)|"
       "Get chart text style(page;Written text;a;b;c;d;e)|a:=0",
       "0 24 1 255 2"},
      {"Insert chart field(page;text;5;5;1;2;\"\")|a:=Chart error(b)", "0 ''"},
      {"format:=\"21\"|Insert chart reference(page;text;0;0;\"1+2\";format)|a:=Chart error(b)",
       "0 ''"},

      // --- Pages ---
      {"Set chart page size(page;1600;1600)|Get chart page size(page;a;b)", "1600 1600"},
      {"Set chart page size(page;1600;71.9)|Get chart page size(page;a;b)", "1600 1600"},
      {"Get chart page rectangle(page;0;a;b;c;d)", "0 0 1600 1600"},
      {"hidden:=New chart page|a:=Count chart objects(hidden;-1)|Copy chart page(page;hidden;3)|"
       "b:=Count chart objects(hidden;-1)-Count chart objects(page;-1)|Clear chart page(hidden)|"
       "c:=Count chart objects(hidden;-1)",
       "0 0 0"},
      {"Picture to chart page(hidden;picture)|a:=Count chart objects(hidden;-1)", "1"},
      {"Chart picture to clipboard(picture)|a:=Chart picture from clipboard", "picture"},
      {"Close chart page(hidden)|a:=hidden", "0"},
      {"Set chart page settings(page;0;1;Area chart;-1)|Get chart page settings(page;a;b;c;d)",
       "0 1 1 1"},
      {"Set chart page storage(page;0;0)|Get chart page storage(page;0;a)|"
       "Get chart page storage(page;1;b)",
       "0 1"},
      {"Set chart page option(page;9;1)|a:=Chart page option(page;7)|Set chart page "
       "option(page;9;2)|"
       "b:=Chart page option(page;8)|Set chart page option(page;4;1)|c:=Chart error(d)",
       "1 0 62 'There is no such setting.'"},
      {"Set chart page enterable(page;0;0)|Set chart page enterable(page;1;0)|a:=Chart error(b)",
       "0 ''"},

      // --- Menus and events ---
      {"Do chart menu item(page;3)|Get chart menu item(page;3;a;b;c)", "1 1 ''"},
      {"Do chart menu item(page;1)|Select chart objects(page;-1;0)|Select chart "
       "objects(page;box;1)|"
       "Get chart menu item(page;24001;a;b;c)|Do chart menu item(page;24001)|d:=Chart error(e)",
       "0 1 'Bring to Front' 0 ''"},
      {"Limit chart menus(page;1)|Allow chart menu item(page;24001;0)|Allow chart menu "
       "item(page;24001;a)|"
       "Do chart menu item(page;24001)|b:=Chart error(c)|Limit chart menus(page;0)",
       "0 4 'This menu item can't be used now.'"},
      {"Set chart events(page;16)|Move chart objects(page;box;50;50)|a:=Chart event(page)", "128"},
      {"Set chart menu method(page;\"\")|Set chart event method(\"\")|Set chart error method(\"\")|"
       "a:=Chart error(b)",
       "0 ''"},

      // --- Colours and fonts ---
      {"Split chart colour(Chart colour(65535;0;65535);a;b;c)", "65535 0 65535"},
      {"a:=Chart palette number(Chart palette colour(5))", "5"},
      {"a:=Chart font number(Chart font name(3))", "3"},

      // --- Files, paper and editions ---
      {"Save chart page(page;path;\"\";0)|a:=Chart error(b)|Clear chart page(page)|"
       "Open chart page(page;path;0)|c:=Chart object type(page;box)",
       "0 '' 6"},
      {"Publish chart objects(page;box;\"Logo\")|a:=Chart error(b)|"
       "shown:=Insert chart edition(page;\"Logo\")|c:=Chart object type(page;shown)",
       "0 '' 2"},
      {"Add to chart edition(page;oval;\"Logo\")|a:=Chart error(b)|"
       "Select chart edition(page;\"Logo\")|c:=Count chart objects(page;Selected objects)",
       "0 '' 1"},
      {"Remove chart edition(page;\"Logo\")|a:=Count chart objects(page;shown)|"
       "Remove chart edition(page;\"Logo\")|Remove chart edition(page;\"Logo\")|b:=Chart error(c)",
       "1 5 'There is no edition with this name.'"},
      {"Print chart page(page;0;0)|a:=Chart error(b)|Print chart page for records(page;1;0;0)|"
       "c:=Chart error(d)",
       "0 '' 0 ''"},
      {"Field to chart page(page;1;2)|a:=Chart error(b)|Chart page to field(page;1;99;1;-1)|"
       "c:=Chart error(d)",
       "54 'This needs a picture field.' 7 'There is no such field.'"},
  };
  // Starts empty, as Get chart options fills it before the case touches element 4.
  Set("aOptions", RealArray({}));
  // Needs its four elements from the start, since a case assigns them one by one.
  Set("aObjects", LongArray({0, 0, 0, 0}));
  // The fourth differs from the others, to show that each object gets the entry at its own place:
  // corners comes fourth and answers "2 10 2", from the fourth elements of aPatterns, aDown and
  // aPatterns.
  Set("aPatterns", RealArray({3, 3, 3, 2}));
  // One case saves the page here, clears it and opens it again. It then asks for box by its old
  // number, so object numbers must survive being stored.
  Set("path", TextValue(ColonPathOf("sales.page")));
  // A failing case doesn't stop the loop, so one failure may bring others with it in the cases
  // that build on it. The first one reported is the one to look at.
  for (const Case& one : cases) EXPECT_EQ(Answers(LinesOf(one.lines)), one.answers) << one.lines;

  // Makes sure that the table above keeps up with the commands.
  std::set<int16_t> uncalled;
  for (const PluginNames::Command& command : gPluginNames.commands)
    if (!gCalled.contains(command.routine)) uncalled.insert(command.routine);
  // The list must match exactly. A new command without a case fails here, and so does one that is
  // listed but has been called after all.
  EXPECT_EQ(uncalled, (std::set<int16_t>{1, 42, 43, 114, 115, 500}))
      << "the page itself, dates and the dialog";
}

// So methods may colour a page for each record, without storing it again.
TEST_F(ChartCommandsTest, ThatChangeNothingLeaveThePageSaved) {
  Set("aNames", TextArray({"North", "South"}));
  Set("aValues", RealArray({10, 20, 30, 40}));
  Run("chart:=New chart of arrays(page;Column chart;1;aNames;aNames;aValues)\n"
      "box:=New chart rectangle(page;10;10;90;60;0)");
  // Each line sets a fixed value or place, and none makes an object or moves one by a distance.
  // Only so can a second run find everything as it should be already; a line that adds something
  // would change the page each time.
  const char* const kColours =
      "Set chart part fill(page;chart;Series part;100;3;255)\n"
      "Set chart part text(page;chart;Legend part;0;0;12;1;-1)\n"
      "Set chart legend(page;chart;1;1;0;0;2;0;0)\n"
      "Set chart value labels(page;chart;1;1;0;\"##0\")\n"
      "Set chart scale(page;chart;0;1;1;1;5;0;1;1)\n"
      "Set chart axis title(page;chart;Value axis;Left side;3;\"Sales\")\n"
      "Set chart fill(page;-1;5;255)\nSet chart line(page;box;3;0;2)\n"
      "Move chart objects(page;box;300;300)\nResize chart objects(page;chart;400;200)\n";
  Run(kColours);
  // Without this, lines that fail and do nothing would pass the check below as well.
  EXPECT_TRUE(Page().IsChanged());
  // From here on, any change that is noted must come from the second run.
  Page().MarkSaved();
  Run(kColours);
  EXPECT_FALSE(Page().IsChanged());
}

// Users write values as everywhere on their desktop, methods as in all code.
TEST_F(ChartCommandsTest, FormulasOnPagesMeanWhatTheirWriterMeans) {
  LoadRecord(0, kFirms);  // since February 3rd 2001, with a turnover of 100.5
  // Makes the desktop differ from code in each point that matters here: the decimal comma, the
  // point between thousands, and dates with the day first.
  gSettings.decimalSeparator = ',';
  gSettings.thousandsSeparator = '.';
  gSettings.dateSeparator = '.';
  gSettings.dateOrder = kDayMonthYear;
  // Gives "nothing" when ShownText has no text to show, so that a failure can be read as text as
  // well.
  const auto shown = [](const char* text, Notation notation, bool showsValues = true) {
    return ShownText(MakeReference(text, notation), showsValues).value_or("nothing");
  };
  // Both mean February 3rd. The desktop reads 03.02. with the day first, code reads 02/03 with the
  // month first; mixing them up would give March 2nd and False.
  EXPECT_EQ(shown("[Firms]Since=!03.02.2001!", Notation::kOfDesktop), "True");
  EXPECT_EQ(shown("[Firms]Since=!02/03/2001!", Notation::kOfCode), "True");
  // 100.5*1.5 is 150.75, shown with a comma whichever way the formula was written.
  EXPECT_EQ(shown("[Firms]Turnover*1,5", Notation::kOfDesktop), "150,75");
  // With values hidden, the formula itself is shown between guillemets. It was written as code,
  // but its number appears in the desktop's notation: 1.5 becomes 1,5.
  EXPECT_EQ(shown("[Firms]Turnover*1.5", Notation::kOfCode, false), "\xC7[Firms]Turnover*1,5\xC8");
}

TEST_F(ChartCommandsTest, DatesAndTimesLookAsTheirFormatIsCalled) {
  LoadRecord(0, kFirms);
  // A named format must give the look its name describes: "HH:MM AM/PM" turns 13:45:10 into 1:45
  // PM. An empty name leaves the short date, or the time with its seconds.
  for (const auto& [value, name, expected] :
       {std::tuple{"[Firms]Since", "", "02/03/01"},
        {"[Firms]Since", "Long", "Saturday, February 3, 2001"},
        {"[Firms]Since", "Month Day, Year", "February 3, 2001"},
        {"?13:45:10?", "", "13:45:10"},
        {"?13:45:10?", "HH:MM", "13:45"},
        {"?13:45:10?", "HH:MM AM/PM", "1:45 PM"}}) {
    ChartReference reference = MakeReference(value, Notation::kOfCode);
    // A format name comes apart into a text and the numbers of a date and a time format. All three
    // have to go into the reference, or ShownText would fall back on a default look.
    const ValueFormat format = FormatFromText(name);
    reference.format = format.text;
    reference.options = {format.date, format.time};
    EXPECT_EQ(ShownText(reference, true), expected) << name;
  }
}

// They count inside, outside and on the rim.
TEST_F(ChartCommandsTest, PlaceTheLabelsOfPies) {
  Set("aNames", TextArray({"North", "South"}));
  Set("aSeries", TextArray({"Old"}));
  Set("aValues", RealArray({10, 20}));
  Run("chart:=New chart of arrays(page;Pie chart;1;aNames;aSeries;aValues)");
  // The commands count 1, 2, 3, but the chart stores other numbers for the same places. The list
  // below has to keep the order of the commands, as place just counts along: 1 is stored as 4, 2
  // as 1 and 3 as 7.
  constexpr uint8_t kInside = 4, kOutside = 1, kOnRim = 7;
  int place = 0;
  for (const uint8_t position : {kInside, kOutside, kOnRim}) {
    const std::string number = std::to_string(++place);
    // Reading back must translate the stored number into that of the command again, so both
    // directions are checked: this answer for the way back, the stored position below for the way
    // in.
    EXPECT_EQ(Answers("Set chart value labels(page;chart;" + number +
                      ";1;0;\"\")\nGet chart value labels(page;chart;a;b;c;d)"),
              number + " 1 0 ''");
    // The pie is the only object on the page, hence the first.
    EXPECT_EQ(Page().GetObjects()[0]->GetChart()->settings.valueLabels.position, position);
  }
}

TEST_F(ChartCommandsTest, SetScalesOfDates) {
  Run("chart:=New chart of fields(page;Column chart;1;0;0;1;2;2;3)");
  // Day, month and year, in that order; the answers show dates the same way, so December 31st is
  // 31/12/2009.
  Set("from", DateValue(1, 1, 1990));
  Set("to", DateValue(31, 12, 2009));
  // Reads back the four switches, both ends and the two numbers after them. The last two values
  // that are set aren't asked for.
  EXPECT_EQ(Answers("Set chart date scale(page;chart;0;0;0;1;from;to;4;5;1;1)\n"
                    "Get chart date scale(page;chart;a;b;c;d;e;f;g;h)"),
            "0 0 0 1 1/1/1990 31/12/2009 4 5");
  // The two refusals have to be told apart. The ordinary scale command fits this kind of chart but
  // not its scale of dates, which is error 55; an X scale is something a column chart doesn't have
  // at all, which is 31. In both cases a gets -32000 in place of an answer.
  EXPECT_EQ(Answers("Get chart scale(page;chart;a)\nb:=Chart error(c)"),
            "-32000 55 'This doesn't suit the kind of the chart or its scale.'");
  EXPECT_EQ(Answers("Get chart X date scale(page;chart;a)\nb:=Chart error(c)"),
            "-32000 31 'This kind of chart can't do that.'");
}

}  // namespace
}  // namespace zv
