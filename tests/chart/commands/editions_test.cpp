// Parts of pages that others show, as pictures and as charts.
#include "chart/editor/files/editions.h"

#include "chart/document/objects/object_geometry.h"
#include "chart/document/storage/page_picture.h"
#include "chart/document/storage/page_stream.h"
#include "data/assets/server_files.h"
#include "platform/base/memory.h"
#include "tests/chart/commands/commands_fixture.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

// Publishes objects of one page under a name on the test server and shows them on another page,
// then changes, stops, undoes or refuses one side and looks at both. Page() is mostly the
// publisher and other, the document of a hidden area, mostly the one that shows. PublishObjects
// and WriteEditions bring a page's objects to the server, while InsertEdition and RefreshEditions
// fetch them from there. SetUp puts a chart and then a box on the page, and the tests rely on that
// order: the chart is GetObjects()[0] and the box has GetLastId().
class EditionsTest : public ChartCommandsTest {
 protected:
  void SetUp() override {
    ChartCommandsTest::SetUp();
    Set("aNames", TextArray({"North", "South"}));
    Set("aSeries", TextArray({"Sold"}));
    SetValues(10);
    Run("chart:=New chart of arrays(page;Column chart;1;aNames;aSeries;aValues)\n"
        "box:=New chart rectangle(page;10;400;60;430;0)");
    other = &ChartArea::MakeHidden()->GetDocument();
  }
  // Only the first number varies and the second stays 20, so Value(0, 0) tells which version of
  // the data a page shows.
  static void SetValues(double first) { Set("aValues", RealArray({first, 20})); }

  static const ChartRecord* ChartOf(const ChartObject& object) {
    const ChartRecord* found = nullptr;
    // Answering false ends the walk at the first chart. It has to end there, because found is
    // overwritten for each object visited: going on from a chart to a picture would set it back to
    // null. Without a chart the answer is null.
    ForEachObject(object, [&](const ChartObject& one) { return !(found = one.GetChart()); });
    return found;
  }

  ChartDocument* other = nullptr;
};

TEST_F(EditionsTest, ShowValuesAsAChartThatFollows) {
  Page().SelectAll();
  ASSERT_TRUE(Page().GroupSelection());
  ASSERT_EQ(PublishObjects(Page(), "Sales", Page().GetSelection()), 0);
  EXPECT_EQ(InsertEdition(*other, "Nobody's"), 5);
  // The same edition is shown twice, first as a chart and then in the default way, as a picture.
  // Grouping makes them two members of one object, so ChartOf finds the first and shown() takes
  // the member at 1.
  ASSERT_EQ(InsertEdition(*other, "Sales", ShownEdition::kChart), 0);
  ASSERT_EQ(InsertEdition(*other, "Sales"), 0);
  other->SelectAll();
  ASSERT_TRUE(other->GroupSelection());
  ASSERT_TRUE(ChartOf(*other->GetObjects()[0]));
  EXPECT_EQ(ChartOf(*other->GetObjects()[0])->Data().Value(0, 0), 10);
  const auto shown = [this] {
    return (*MembersOf(*other->GetObjects()[0]))[1]->As<ChartObject::Picture>()->picture;
  };
  const auto before = shown();

  Page().UngroupSelection();
  SetValues(30);
  Run("Set chart kind(page;chart;Pie chart)");  // the publisher's looks are his own
  // Replaces the published chart by one with another id. The publication doesn't know the new
  // chart until AddToEdition names it.
  Page().Select({Page().GetObjects()[0]->id});
  Page().DeleteSelection();
  Run("chart:=New chart of arrays(page;Line chart;1;aNames;aSeries;aValues)");
  // WriteEditions isn't called before the refresh below, so the 30 can reach the other page only
  // if AddToEdition stores the edition itself.
  ASSERT_EQ(AddToEdition(Page(), "Sales", {Page().GetLastId()}), 0);
  // Sets the state back to saved, so that IsChanged below tells whether refreshing alone counts as
  // a change.
  other->MarkSaved();
  RefreshEditions(*other);
  EXPECT_EQ(ChartOf(*other->GetObjects()[0])->Data().Value(0, 0), 30);
  // The values follow the publisher, but the kind doesn't: his charts were a pie and then a line
  // chart, and this one is still the column chart it was when inserted.
  EXPECT_EQ(ChartOf(*other->GetObjects()[0])->Kind(), kColumnChart);
  EXPECT_NE(shown(), before);
  EXPECT_FALSE(other->IsChanged());

  // This page shows the name but hasn't published it, so it has nothing to add to.
  EXPECT_EQ(AddToEdition(*other, "Sales", {other->GetLastId()}), 5);
  EXPECT_EQ(RemoveEdition(*other, "Sales"), 0);
  EXPECT_TRUE(other->GetObjects().empty()) << "a group goes with its last member";
  other->GetSteps().Undo();
  // One undo brings back the group with both members, and the name they share is listed once.
  EXPECT_EQ(NamesOfShownEditions(*other), std::vector<std::string>{"Sales"});
}

TEST_F(EditionsTest, GiveTheirNamesBackWhenTheyAreStopped) {
  const int32_t box = Page().GetLastId();
  ASSERT_EQ(PublishObjects(Page(), "Box", {box}), 0);
  ASSERT_EQ(InsertEdition(*other, "Box"), 0);
  // The last object here is the one that shows Box. Published as Box, it would be its own source.
  EXPECT_EQ(PublishObjects(*other, "Box", {other->GetLastId()}), 22);
  ASSERT_EQ(StopPublishing(Page(), "Box"), 0);
  RefreshEditions(*other);
  EXPECT_EQ(other->GetObjects().size(), 1u) << "who shows it keeps what he has";
  EXPECT_EQ(InsertEdition(*other, "Box"), 5);
  EXPECT_EQ(PublishObjects(*other, "Box", {other->GetLastId()}), 22)
      << "it would take the place of what the page shows";
  EXPECT_EQ(PublishObjects(Page(), "Box", {box}), 0);
  EXPECT_EQ(InsertEdition(*other, "Box"), 0);
}

// The page that has published the name may be gone.
TEST_F(EditionsTest, ReplaceOthersWhenTheUserWantsIt) {
  const int32_t chart = Page().GetObjects()[0]->id, box = Page().GetLastId();
  ASSERT_EQ(PublishObjects(Page(), "Best", {box}), 0);
  ASSERT_EQ(InsertEdition(*other, "Best"), 0);
  // Even the page that has the name itself must ask for the replacement. Without kReplaced the old
  // publication stays.
  EXPECT_EQ(PublishObjects(Page(), "Best", {chart}), kEditionExists);
  ASSERT_EQ(PublishObjects(Page(), "Best", {chart}, TakenName::kReplaced), 0);
  ASSERT_EQ(Page().GetPublications().size(), 1u);
  EXPECT_EQ(Page().GetPublications()[0].objects, std::vector<int32_t>{chart});
  // Holding the old object keeps it alive, so its successor can't get the same address and the
  // comparison below is reliable.
  const ChartObjectRef before = other->GetObjects()[0];
  RefreshEditions(*other);
  EXPECT_NE(other->GetObjects()[0], before);
}

TEST_F(EditionsTest, BelongToThePageThatHasPublishedThemLast) {
  // The reply lasts only for this statement, so its bytes are copied into a string.
  const auto stored = [] {
    return std::string(ReadServerFile({"Logo", "PICT"_4, "ZvEd"_4}).Bytes());
  };
  const int32_t box = Page().GetLastId();
  ASSERT_EQ(PublishObjects(Page(), "Logo", {box}), 0);
  // Heights in a DocRect grow upwards, which is why the bottom is the negative number. The new
  // object is also the selection, and the next line publishes that.
  other->Insert({std::make_shared<const ChartObject>(MakeRectangle({0, 0, -20480, 20480}, 2048))});
  ASSERT_EQ(PublishObjects(*other, "Logo", other->GetSelection(), TakenName::kReplaced), 0);
  const std::string taken = stored();
  // Losing the name is no error: the page writes nothing, answers 0 and drops the publication from
  // its list.
  EXPECT_EQ(WriteEditions(Page()), 0);
  EXPECT_EQ(stored(), taken) << "the first one has lost the name";
  EXPECT_TRUE(NamesOfEditions(Page()).empty());
  Page().Select({box});
  Page().DeleteSelection();
  EXPECT_EQ(WriteEditions(Page()), 0);
  EXPECT_EQ(stored(), taken) << "so it can't take it away either";

  const auto copy = ChartDocument::Make();
  ASSERT_EQ(LoadPage(WritePage(*other), *copy), kPageIsSound);
  EXPECT_EQ(copy->settings.publisher, other->settings.publisher) << "as when it is opened again";
}

// Whose they are can't be read: they may be somebody else's by now.
TEST_F(EditionsTest, StayWhileNobodyCanTellWhoseTheyAre) {
  const ServerFile logo{"Logo", "PICT"_4, "ZvEd"_4};
  ASSERT_EQ(PublishObjects(Page(), "Logo", {Page().GetLastId()}), 0);
  other->Insert({std::make_shared<const ChartObject>(MakeRectangle({0, 0, -20480, 20480}, 2048))});
  ASSERT_EQ(PublishObjects(*other, "Logo", other->GetSelection(), TakenName::kReplaced), 0);
  const std::string taken(ReadServerFile(logo).Bytes());
  std::string refused;
  fServer.Refuse("107 -10605");
  // Both calls must learn whose the file is before they touch it. When the server refuses to tell,
  // they fail and leave the file alone, and refused gets the edition's name.
  EXPECT_NE(WriteEditions(Page(), &refused), 0);
  EXPECT_NE(StopPublishing(Page(), "Logo"), 0);
  fServer.Refuse("");
  EXPECT_EQ(refused, "Logo");
  EXPECT_EQ(std::string(ReadServerFile(logo).Bytes()), taken);
}

// The server finds them in any letters, and they may lead in a circle.
TEST_F(EditionsTest, DontShowThemselves) {
  ASSERT_EQ(PublishObjects(Page(), "Box", {Page().GetLastId()}), 0);
  ASSERT_EQ(InsertEdition(*other, "box"), 0);
  EXPECT_EQ(PublishObjects(*other, "BOX", {other->GetLastId()}), 22);
  ASSERT_EQ(PublishObjects(*other, "Album", {other->GetLastId()}), 0);
  // Closes the circle: Box is shown on the other page, that object is published as Album, and
  // Album is now shown here. Adding it to Box would make Box contain itself, at one remove.
  ASSERT_EQ(InsertEdition(Page(), "Album"), 0);
  EXPECT_EQ(AddToEdition(Page(), "Box", {Page().GetLastId()}), 22);
}

TEST_F(EditionsTest, HaveTheirObjectsInTheOrderOfThePage) {
  const int32_t chart = Page().GetObjects()[0]->id;
  Page().SelectAll();
  ASSERT_EQ(PublishObjects(Page(), "Both", Page().GetSelection()), 0);
  // The chart was made first and lies under the box. At the front it must come second in the
  // stored picture, although it was first when the edition was published.
  Page().Select({chart});
  ASSERT_TRUE(Page().MoveInStack(StackMove::kToFront));
  ASSERT_EQ(WriteEditions(Page()), 0);
  const ServerReply stored = ReadServerFile({"Both", "PICT"_4, "ZvEd"_4});
  const ChartObjectList objects = ObjectsOfPicture(stored.Bytes());
  ASSERT_EQ(objects.size(), 2u);
  EXPECT_TRUE(objects[1]->GetChart());
}

TEST_F(EditionsTest, StandBesideWhatTheyShowOnTheirOwnPage) {
  Run("box:=New chart rectangle(page;10;10;60;40;0)");  // where the user sees it
  const int32_t box = Page().GetLastId();
  Page().Select({box});
  ASSERT_EQ(PublishObjects(Page(), "Box", {box}), 0);
  ASSERT_EQ(InsertEdition(Page(), "Box"), 0);
  const DocRect shown = Page().GetSingleSelection()->bounds, original = Page().Find(box)->bounds;
  // The inserted copy has to stand more than five pixels to the right of and below the original,
  // or it would cover it. Below means a smaller top, since heights grow upwards.
  EXPECT_GT(shown.left, original.left + 5 * kUnitsPerPixel);
  EXPECT_LT(shown.top, original.top - 5 * kUnitsPerPixel);
}

TEST_F(EditionsTest, TellWhichOneIsRefused) {
  ASSERT_EQ(PublishObjects(Page(), "Box", {Page().GetLastId()}), 0);
  std::string refused;
  TestMemoryLimit(1);
  const int16_t error = WriteEditions(Page(), &refused);
  // The limit is lifted before the checks, which may need memory themselves. The failed write
  // leaves the publication in place, so the last call can succeed.
  TestMemoryLimit(-1);
  EXPECT_EQ(error, kMemoryFull);
  EXPECT_EQ(refused, "Box");
  EXPECT_EQ(WriteEditions(Page()), 0);
}

TEST_F(EditionsTest, StayWithTheirPageWhateverIsTakenBack) {
  const int32_t box = Page().GetLastId();
  ASSERT_EQ(PublishObjects(Page(), "Box", {box}), 0);
  // Whatever this takes back, the publication must survive it, or StopPublishing would find no
  // name to give back.
  Page().GetSteps().Undo();
  ASSERT_EQ(StopPublishing(Page(), "Box"), 0) << "the name can still be given back";
  Page().GetSteps().Undo();
  EXPECT_TRUE(Page().GetPublications().empty()) << "somebody else may have it by now";

  ASSERT_EQ(PublishObjects(Page(), "Box", {box}), 0);
  Page().Select({box});
  Page().DeleteSelection();
  Page().GetSteps().Undo();
  EXPECT_EQ(Page().GetPublications().size(), 1u);
}

TEST_F(EditionsTest, GiveTheirNamesBackWithTheirLastObject) {
  const int32_t chart = Page().GetObjects()[0]->id, box = Page().GetLastId();
  ASSERT_EQ(PublishObjects(Page(), "Box", {box}), 0);
  ASSERT_EQ(InsertEdition(*other, "Box"), 0);
  Page().Select({box});
  Page().DeleteSelection();
  // Deleting the object changes the page only. The server keeps the edition until WriteEditions
  // finds it without objects, and from then on the name is unknown.
  EXPECT_EQ(InsertEdition(*other, "Box"), 0) << "the page isn't saved yet";
  EXPECT_EQ(WriteEditions(Page()), 0);
  EXPECT_EQ(InsertEdition(*other, "Box"), 5);

  EXPECT_TRUE(NamesOfEditions(Page()).empty());
  EXPECT_EQ(WriteEditions(Page()), 0);

  ASSERT_EQ(PublishObjects(Page(), "Chart", {chart}), 0);
  Page().Select({chart});
  Page().DeleteSelection();
  // The publication has to follow its object through undo and redo. WriteEditions sees only the
  // final state, in which the chart is there, and so keeps the name.
  Page().GetSteps().Undo();
  Page().GetSteps().Redo();
  Page().GetSteps().Undo();
  EXPECT_EQ(WriteEditions(Page()), 0);
  EXPECT_EQ(InsertEdition(*other, "Chart"), 0) << "it is back with its object";
}

// What others have put on the server reads alike on every desktop.
TEST_F(EditionsTest, ShowTablesOfOthers) {
  const ServerFile rates{"Rates", "TTR "_4, "ZvEd"_4};
  // Tabs part the columns and returns the rows. The first row names the series and the first
  // column the categories, so Value(1, 0) is Pound's Rate, 2.25.
  ASSERT_EQ(WriteServerFile(rates, "\tRate\rEuro\t1.5\rPound\t2.25\r"), 0);
  // With these separators the point would group thousands, and 2.25 would not be read as two and a
  // quarter. The table must be read by fixed rules, and the user's own separators must be in force
  // again afterwards.
  gSettings.decimalSeparator = ',';
  gSettings.thousandsSeparator = '.';
  // A table brings no kind of its own, so the chart takes the one set for the page that shows it.
  other->settings.chartKind = kPieChart;
  ASSERT_EQ(InsertEdition(*other, "Rates"), 0);
  const ChartRecord* chart = ChartOf(*other->GetObjects().at(0));
  ASSERT_TRUE(chart);
  EXPECT_EQ(chart->Kind(), kPieChart);
  EXPECT_EQ(chart->Data().Value(1, 0), 2.25);
  EXPECT_EQ(gSettings.decimalSeparator, ',');
  EXPECT_EQ(PublishObjects(Page(), "Rates", {Page().GetLastId()}), 37) << "the name is taken";
}

}  // namespace
}  // namespace zv
