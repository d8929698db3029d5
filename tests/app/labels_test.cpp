// The user designs labels for a bought sheet and prints them; methods print them again.

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <regex>
#include <set>

#include "tests/app/client_process.h"
#include "tests/app/sample_server.h"
#include "tests/support/test_files.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// The tests share this beginning of a script, which ends when the window for labels is open. What
// follows designs or loads labels and prints them into a folder of the fixture, where each job
// leaves numbered files. The fixture turns the PDF of a job into words with their positions, and
// the tests count and measure those. Others look at the label document itself or at the dump of
// the server.
const std::string kOpenLabels = R"(wait "Companies"
click "Tables" 90 40
wait "People"
menu 1801 2
wait "Labels for People"
)";

// Badges that run the method "ATry" for each person.
std::string OpenBadges(const std::string& badges) {
  // The "file" step stands before the click that opens a document, so that the answer is ready
  // when the client asks for it.
  return kOpenLabels + R"(file ")" + badges + R"("
click obj "b_LabelsLoad"
idle 10
click "Labels for People" 478 22
click obj "dd_Proc2Run"
popup "ATry"
)";
}

class ProgramLabels : public testing::Test {
 protected:
  ProgramLabels() {
    // fFolder is declared at the end of the class but is initialized before this body runs, so it
    // can be used here.
    std::filesystem::create_directories(fFolder);
    // A client inherits the environment when it is started, so this has to come before any run.
    // The last argument replaces the folder that an earlier test has set in the same process.
    setenv("ZV_PRINT_DIR", fFolder.c_str(), true);
  }

  struct Word {
    // Counted from 1, as the page tag comes before the words of its page.
    int page;
    double left, top;
    std::string text;
  };
  // As they lie on the pages, in points.
  std::vector<Word> Words(const std::string& job) const {
    const std::string file = fFolder + "/" + job;
    // The tool pdftotext must be installed. With -bbox it writes a page element for each page and
    // in it one element for each word, with its box.
    EXPECT_EQ(std::system(("pdftotext -bbox " + file + ".pdf " + file + ".html").c_str()), 0);
    const std::string text = ReadTestFile(file + ".html");
    // Either a page begins, or a word is found with its left edge, its top and its text. From
    // xMin="57.5" yMin="43.2" and the text Anna the three groups are 57.5, 43.2 and Anna. The text
    // is taken as it stands in the HTML, with entities left as they are.
    const std::regex line("<page |xMin=\"([0-9.]+)\" yMin=\"([0-9.]+)\"[^>]*>([^<]*)<");
    std::vector<Word> words;
    int page = 0;
    for (std::sregex_iterator found(text.begin(), text.end(), line), end; found != end; ++found) {
      // The page alternative has no groups, so the whole match decides which of the two it was.
      if ((*found)[0] == "<page ")
        ++page;
      else
        words.push_back({page, std::stod((*found)[1]), std::stod((*found)[2]), (*found)[3]});
    }
    return words;
  }

  // The sample's badges for all people, with a method for each. `steps`: what it needs.
  void PrintBadges(const std::string& method, const std::string& steps = "") const {
    const std::string badges = fFolder + "/Badges";
    // The badges are copied because the tests may store into the document, and the sample has to
    // stay as it is.
    std::filesystem::copy(TestSourceFolder() + "/sample/documents/Badges", badges);
    std::string database = PrepareSample();
    // A stream creates no folders, so "methods" has to be in the home folder by now.
    std::ofstream(TestHomeFolder() + "/methods/try.txt") << method;
    const std::string place = "method \"Report\"";
    // The definition goes in front of the one for "Report". If that text weren't in the sample,
    // find would give npos and insert would throw.
    database.insert(database.find(place), "method \"ATry\" from methods/try.txt\n");
    // Choosing a method changes the labels, so the client asks whether to save them, and the
    // script declines. Then come the caller's steps, which have to leave the list of people in
    // front, since the last lines wait for it.
    ExpectCleanRun(ServerProcess(database), OpenBadges(badges) + R"(click obj "b_LabelsPrint"
click obj "bDontSave"
)" + steps + "wait \"People: 240 of 240\"\nkey cmd+q\n");
  }

  const std::string fFolder = TestHomeFolder() + "/printed";
};

// Two across and seven down, each 108 points high; the first four are used up.
TEST_F(ProgramLabels, StandInTheSamePlaceOnEachLabel) {
  // The phone is reached through the related company and belongs to the firm. Only the name gets
  // 24 points. Clicking the fifth label in the preview makes printing begin there.
  ExpectCleanRun(SampleServer(), kOpenLabels + R"(click obj "hl_FilesFields" "Name" x2
click obj "hl_FilesFields" "Company"
key right
click obj "hl_FilesFields" "Phone" x2
click obj "ext_EtikArea" "[People]Name"
click obj "dd_FontSize"
key cmd+a
type "24"
key return                      # takes the size, and prints nothing yet
click "Labels for People" 478 22
click obj "dd_StandardCode"
popup "A4: 14 labels, 99 by 38 mm"
click obj "ext_LabelArea1" "5"
click obj "b_LabelsPrint"
gone "Labels for People"
wait "People: 240 of 240"
key cmd+q
idle 5
png leave.png
click obj "bOK"                # they are in no document
)");
  // Equal places fall together here, so the size of the set is the number of different positions
  // on the sheet. That works because a label at the same place gives the same numbers on every
  // page.
  std::set<std::pair<double, double>> places;
  int names = 0, phones = 0, pages = 0;
  for (const Word& word : Words("job-001")) {
    pages = std::max(pages, word.page);
    // The comparison counts as 1 or 0.
    phones += word.text.starts_with("555");
    // The people are called Anna or Bert, so one such word stands for one label.
    if (word.text != "Anna" && word.text != "Bert") continue;
    ++names;
    places.insert({word.left, word.top});
    // Four used labels are the two upper rows, so on page 1 a name has to be lower than 43 + 2 *
    // 108 = 259 points.
    EXPECT_TRUE(word.page > 1 || word.top > 43 + 2 * 108) << "these labels are used up";
  }
  // Four used labels and 240 people need 244 places. At 14 a sheet that is 17.4, so 18 pages.
  EXPECT_EQ(pages, 18);
  EXPECT_EQ(names, 240);
  EXPECT_EQ(phones, 240) << "of the firms";
  // This has to stop the test, because the next line reads the first element, which an empty set
  // doesn't have.
  ASSERT_EQ(places.size(), 14u);
  // Pairs are sorted by their left edge and then by their top, so the first one is the upper left
  // label.
  const auto [left, top] = *places.begin();
  for (const auto& [h, v] : places) {
    EXPECT_TRUE(std::abs(h - left) < 0.01 || std::abs(h - left - 288) < 0.01) << h;
    // The remainder is taken to the nearest multiple, so a distance of 215.995 gives -0.005 and
    // passes. With fmod it would be 107.995 and fail.
    EXPECT_LT(std::abs(std::remainder(v - top, 108)), 0.01) << v;
  }
}

// Nobody is printed beside the paper.
TEST_F(ProgramLabels, AreNoMoreThanThePaperHasRoomFor) {
  // Three across don't fit on the paper, so the third column is left out. The fifth label is then
  // the second one in the second row, and of the four before it only 1, 2 and 4 have a place on
  // the sheet.
  ExpectCleanRun(SampleServer(), kOpenLabels + R"(click obj "hl_FilesFields" "Name" x2
click "Labels for People" 478 22
click obj "dd_StandardCode"
popup "A4: 14 labels, 99 by 38 mm"
click obj "b_Accross_Up"
click obj "ext_LabelArea1" "5"
png three_across.png
click obj "b_LabelsPrint"
gone "Labels for People"
wait "People: 240 of 240"
key cmd+q
click obj "bOK"                # they are in no document
)");
  int names = 0, pages = 0;
  for (const Word& word : Words("job-001")) {
    pages = std::max(pages, word.page);
    names += word.text == "Anna" || word.text == "Bert";
  }
  EXPECT_EQ(names, 240);
  // 3 + 240 places at 14 a sheet give 18 pages. If the third column counted too, 244 places at 21
  // a sheet would need just 12.
  EXPECT_EQ(pages, 18) << "the first three labels are used up";
}

// The user chooses the document of the first one. The others ask nothing; OK tells how they went.
// A missing one is an error.
TEST_F(ProgramLabels, AreDocumentsThatMethodsPrint) {
  const std::string badges = fFolder + "/Badges";
  std::filesystem::copy(TestSourceFolder() + "/sample/documents/Badges", badges);
  std::string database = PrepareSample();
  // Seven people have an ID below 8. OK is added after each of the first three jobs, and the text
  // is stored in the notes of company 100, from where it reaches the dump. That happens before the
  // last call, which fails on its missing document.
  std::ofstream(TestHomeFolder() + "/methods/try.txt") << R"(
Query([People];[People]ID;<;8)
PrintBadges
$text:="OK: "+Number to text(OK)
Set print option(9;3)
Print labels([People];")" + badges + R"(";*)
$text:=$text+Number to text(OK)
Print labels([People];")" + badges + R"(";*)
$text:=$text+Number to text(OK)
Query([Companies];[Companies]ID;=;100)
[Companies]Notes:=$text
Save record([Companies])
Print labels([People];"/no/Badges";*)
)";
  const std::string place = "method \"Report\"";
  database.insert(database.find(place), "method \"ATry\" from methods/try.txt\n");
  ServerProcess server(database);
  // The file is named before "bex" because the first job asks for its document while the method
  // runs. "bOk" then closes the error about the missing one.
  ExpectCleanRun(server, R"(wait "Companies"
menu 1703 3
wait "Execute Method"
click obj "listeProc" "ATry"
file ")" + badges + R"("
click obj "bex"
idle 60
png error.png
click obj "bOk"
idle 30
png end.png
key cmd+q
)");
  server.Stop();
  const std::string dump = server.Dump();
  // Three jobs that went well add up to "111".
  EXPECT_NE(dump.find("OK: 111"), std::string::npos)
      << dump.substr(std::min(dump.find("Firm 100"), dump.size()), 400);
  for (const char* job : {"job-001", "job-002", "job-003"}) {
    int names = 0;
    for (const Word& word : Words(job)) names += word.text == "Anna" || word.text == "Bert";
    EXPECT_EQ(names, 7) << job;
    // Only the second one goes where the method says.
    const bool isFile =
        ReadTestFile(fFolder + "/" + job + ".txt").find("destination: file") != std::string::npos;
    // One side has to be a string_view, as two plain char pointers would be compared by address.
    // The third job shows that the print option doesn't outlast the second.
    EXPECT_EQ(isFile, std::string_view(job) == "job-002") << job;
  }
}

// The user is asked before changes to their document go. Return takes the size that he has typed.
TEST_F(ProgramLabels, AreStoredInTheirDocument) {
  const std::string badges = fFolder + "/Badges";
  std::filesystem::copy(TestSourceFolder() + "/sample/documents/Badges", badges);
  // The first "bCancel" brings up the question, and Escape returns to the labels with the changes
  // still there. The second one is answered with "bSave".
  ExpectCleanRun(SampleServer(), kOpenLabels + R"(file ")" + badges + R"("
click obj "b_LabelsLoad"
idle 10
click obj "v_Static_Text"
type "Visitor"
click obj "b_CopyText"
idle 5
click obj "dd_FontSize"
key cmd+a
type "18"
key return
idle 5
click obj "bCancel"
idle 10
png asked.png
key escape
wait "Labels for People"
click obj "bCancel"
idle 10
click obj "bSave"
wait "People"
key cmd+q
)");
  EXPECT_NE(ReadTestFile(badges).find("Visitor"), std::string::npos);
}

TEST_F(ProgramLabels, AreStoredBeforeOthersAreOpened) {
  const std::string badges = fFolder + "/Badges", others = fFolder + "/Others";
  for (const std::string& copy : {badges, others})
    std::filesystem::copy(TestSourceFolder() + "/sample/documents/Badges", copy);
  // When the question about the first document comes up, the answer for the next file is already
  // the second one. Saving must still go to the first.
  ExpectCleanRun(SampleServer(), kOpenLabels + R"(file ")" + badges + R"("
click obj "b_LabelsLoad"
idle 10
click obj "v_Static_Text"
type "Visitor"
click obj "b_CopyText"
idle 5
file ")" + others + R"("
click obj "b_LabelsLoad"
wait obj "bSave"
click obj "bSave"
idle 10
click obj "bCancel"
gone "Labels for People"
key cmd+q
)");
  EXPECT_NE(ReadTestFile(badges).find("Visitor"), std::string::npos);
  EXPECT_EQ(ReadTestFile(others).find("Visitor"), std::string::npos);
}

// The labels that Undo brings back are others: they must not take the document's place.
TEST_F(ProgramLabels, OpeningADocumentIsTakenBackWithoutChangingIt) {
  const std::string badges = fFolder + "/Badges";
  std::filesystem::copy(TestSourceFolder() + "/sample/documents/Badges", badges);
  const std::string before = ReadTestFile(badges);
  // A field is placed first, so that there are labels for Undo to bring back. After that the
  // window holds labels which didn't come from the document, and closing it must not write them
  // there.
  ExpectCleanRun(SampleServer(), kOpenLabels + R"(click obj "hl_FilesFields" "Hours" x2
file ")" + badges + R"("
click obj "b_LabelsLoad"
idle 10
key cmd+z
idle 5
png taken_back.png
click obj "bCancel"
gone "Labels for People"
key cmd+q
idle 10
click obj "bOK"                # they are in no document
)");
  EXPECT_EQ(ReadTestFile(badges), before);
}

// Who has refused the method of a document is asked again when the same labels come back.
TEST_F(ProgramLabels, RunNoMethodOfTheirDocumentUnasked) {
  const std::string badges = fFolder + "/Badges", own = fFolder + "/Own";
  std::filesystem::copy(TestSourceFolder() + "/sample/documents/Badges", badges);
  std::string database = PrepareSample();
  // Hours of 99 are the trace that this method leaves if it runs for anyone.
  std::ofstream(TestHomeFolder() + "/methods/try.txt")
      << "[People]Hours:=99\nSave record([People])\n";
  // With an empty name the command asks for the document, which the script supplies with its
  // "file" step.
  std::ofstream(TestHomeFolder() + "/methods/print.txt") << "Print labels([People];\"\";*)\n";
  const std::string place = "method \"Report\"";
  database.insert(database.find(place),
                  "method \"ATry\" from methods/try.txt\n"
                  "method \"BPrint\" from methods/print.txt\n");
  ServerProcess server(database);
  // The same labels come back in three ways: loaded again in the same window, in a window that is
  // opened anew, and through a method that prints them. Each time the question has to appear, and
  // Escape refuses it.
  ExpectCleanRun(server, OpenBadges(badges) + R"(file ")" + own + R"("
click obj "b_LabelsSave"
idle 10
file ")" + own + R"("
click obj "b_LabelsLoad"
idle 10
click obj "b_LabelsPrint"
idle 10
png refused.png
key escape
wait "Labels for People"
click obj "bCancel"
gone "Labels for People"
menu 1801 2
wait "Labels for People"
click obj "b_LabelsPrint"
idle 10
png again.png
key escape
wait "Labels for People"
click obj "bCancel"
gone "Labels for People"
menu 1703 3
wait "Execute Method"
click obj "listeProc" "BPrint"
file ")" + own + R"("
click obj "bex"
idle 10
png by_method.png
key escape
wait "People"
key cmd+q
)");
  server.Stop();
  // Without this file nothing would have been loaded again, and the check below would pass for no
  // good reason.
  EXPECT_TRUE(std::filesystem::exists(own));
  EXPECT_EQ(server.Dump().find(", 99, {"), std::string::npos);
}

TEST_F(ProgramLabels, AreForAllWhomTheListShowsThoughTheirMethodCountsOthers) {
  // The method replaces the selection of people with the two of one firm, for each label. Printing
  // has to go on through the 240 people it began with.
  PrintBadges(
      "Query([People];[People]Company;=;[People]Company)\n"
      "vCount:=Records in selection([People])\n");
  std::set<std::string> firms;  // of two people each
  int names = 0;
  for (const Word& word : Words("job-001")) {
    names += word.text == "Anna" || word.text == "Bert";
    // This picks out the numbers of the firms, words of three characters that begin with a digit.
    // 240 people, two to a firm, give 120 different ones.
    if (word.text.size() == 3 && isdigit(word.text[0])) firms.insert(word.text);
  }
  EXPECT_EQ(names, 240);
  EXPECT_EQ(firms.size(), 120u);
}

TEST_F(ProgramLabels, AreNotPrintedWhenTheUserAbortsTheirMethod) {
  // Adding a number to a text is an error, and it arises just for the person with ID 3. What was
  // prepared for others before that must not leave a PDF either.
  PrintBadges("If ([People]ID=3)\nvText:=\"A\"+[People]ID\nEnd if\n",
              "wait \"Runtime Error\"\nclick obj \"bAbort\"\ngone \"Runtime Error\"\n");
  EXPECT_FALSE(std::filesystem::exists(fFolder + "/job-001.pdf"));
}

// Nothing is printed of it, whatever key is pressed. A form that was chosen and given up is none.
TEST_F(ProgramLabels, WithoutContentStay) {
  // Choosing a form and then going back to the drawn label leaves a label with nothing on it. The
  // script still finds the window open after Return, as it goes on to cancel it.
  ExpectCleanRun(SampleServer(), R"(wait "Companies"
menu 1801 2
wait "Labels for Companies"
click obj "dd_LayoutLab"
popup "Data Sheet"
click obj "dd_LayoutLab"
popup "The label as drawn"
key return
idle 20
click obj "bCancel"
gone "Labels for Companies"
key cmd+q
)");
  EXPECT_TRUE(std::filesystem::is_empty(fFolder));
}

// Not beside it, where the middle of the area may be.
TEST_F(ProgramLabels, GetWhatAKeyDraws) {
  // The rectangle is checked by clicking the middle of the label and cutting. If the key had drawn
  // it elsewhere, the click would miss it, the cut would take nothing, and Return would print and
  // close the window too early. Pasting then gives the label its content back for the real print.
  ExpectCleanRun(SampleServer(), R"(wait "Companies"
menu 1801 2
wait "Labels for Companies"
click "Labels for Companies" 264 56     # the rectangle
click "Labels for Companies" 600 350    # a click draws nothing
click "Labels for Companies" 264 56
key return
click "Labels for Companies" 373 152    # the middle of the label
key cmd+x
key return                              # there is nothing to print
click "Labels for Companies" 373 152
key cmd+v
click obj "b_LabelsPrint"
gone "Labels for Companies"
wait "Companies"
key cmd+q
idle 5
click obj "bOK"                         # they are in no document
)");
  EXPECT_TRUE(std::filesystem::exists(fFolder + "/job-001.pdf"));
}

}  // namespace
}  // namespace zv
