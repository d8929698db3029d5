// Methods that print into a file of their own, and others that the user starts behind them.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>

#include "tests/app/client_process.h"
#include "tests/app/printed_documents.h"

namespace zv {
namespace {

// Checks how long a choice of print options lasts when methods print one after another. The method
// File chooses a file as its destination and Paper chooses nothing, so a document of Paper that
// goes to a file shows a choice that has outlived its method. Both are started from a menu, from
// the buttons of a form, or from a form that another method has opened. Each run starts with an
// empty folder of documents, whose numbered jobs then tell the order of printing.
constexpr char kTables[] = R"(
table 1 "Firms"
  field 1 "ID" longint unique
  field 2 "Name" alpha 20
form 1 "List" output from list.form
form 1 "Entry" input from entry.form
form 1 "Sheet" paper from sheet.form
method "File" from file.txt
method "Paper" from paper.txt
method "Form" from form.txt
method "Process" from process.txt
user 1 "Designer" window 24 72 560 400
user 2 "Administrator"
data 1 from firms.csv
)";
constexpr char kMenus[] = R"(menubar 1
  menu "Print"
    item "File" method "File"
    item "Paper" method "Paper"
    item "Form" method "Form"
    item "Process" method "Process"
    item "Quit" key Q action 27
)";
constexpr char kEntry[] = R"(form "Entry"
field Name at 10,10 200x22
button bFine "OK" at 10,150 70x20 action=accept
button bFile "File" at 90,150 70x20
button bPaper "Paper" at 170,150 70x20
method bFile <<
File
>>
method bPaper <<
Paper
>>
method <<
If (Form event=1)
Set print option(4;2)
End if
>>
)";

constexpr char kPrintForm[] = "$height:=Print form([Firms];\"Sheet\")\nPage break\n";

class ChosenFiles : public PrintedDocuments {
 protected:
  // Runs one script in a database whose methods File and Paper end with the given lines. File
  // finds Rio and Paper finds Avila, so the text of a document tells who printed it. The method
  // Form prints once more behind its dialog, after the record is closed.
  void Work(const std::string& start, const std::string& file, const std::string& paper,
            const std::string& script) const {
    const std::string home = TestHomeFolder() + "/";
    // Documents never replace others.
    std::filesystem::remove_all(fFolder);
    std::filesystem::create_directories(fFolder);
    std::ofstream(home + "list.form") << "form \"List\"\nmarkers header 0 detail 20 break 20 "
                                         "footer 20\nfield Name at 6,2 200x16\n";
    std::ofstream(home + "entry.form") << kEntry;
    std::ofstream(home + "sheet.form")
        << "form \"Sheet\"\nmarkers header 0 detail 40 break 40 footer 40\n"
           "field Name at 0,2 200x16\n";
    std::ofstream(home + "file.txt")
        << "Set print option(9;3;\"" + home + "own.pdf\")\nQuery([Firms];[Firms]ID;=;1)\n" + file;
    std::ofstream(home + "paper.txt") << "Query([Firms];[Firms]ID;=;2)\n" + paper;
    // Option 7 is set before the form opens and shows in the jobs as "range: 1 to 5".
    std::ofstream(home + "form.txt")
        << "Set print option(7;5)\nQuery([Firms];[Firms]ID;=;1)\nInput form([Firms];\"Entry\")\n"
           "Modify record([Firms];*)\n"
        << kPrintForm;
    std::ofstream(home + "process.txt") << "$process:=New process(\"Form\";0;\"Form\")\n";
    std::ofstream(home + "firms.csv") << "ID,Name\n1,Rio\n2,Avila\n";
    // kTables begins with a line break, which ends the line of "start".
    ExpectCleanRun(ServerProcess("database \"Trade\"\nstart " + start + kTables + kMenus), script);
  }
  // A job that was not printed reads as empty text and answers false. Tests that expect false
  // therefore also look for a setting or a text that the job must have.
  bool Has(const std::string& job, const char* setting) const {
    std::ostringstream about;
    about << std::ifstream(fFolder + "/" + job + ".txt").rdbuf();
    return about.str().find(setting) != std::string::npos;
  }
  bool IsFile(const std::string& job) const { return Has(job, "destination: file"); }
};

constexpr char kPrintOn[] = "Print selection([Firms];>)\n";
constexpr char kPrint[] = "Print selection([Firms];*)\n";

TEST_F(ChosenFiles, EndWithTheMethodOfAMenuThatHasPrintedThem) {
  constexpr char kBoth[] = R"(
    wait "Custom Menus"
    menu "Print" "File"
    idle 40
    menu "Print" "Paper"
    idle 40
    key cmd+q
  )";
  // The two methods print in the same way in the first round, and with different arguments of
  // Print selection in the second.
  for (const auto& [file, paper] : {std::pair{kPrintForm, kPrintForm}, {kPrintOn, kPrint}}) {
    Work("menus", file, paper, kBoth);
    EXPECT_TRUE(IsFile("job-001")) << file;
    EXPECT_FALSE(IsFile("job-002")) << file;
    EXPECT_EQ(Count(Text("job-002"), "Avila"), 1) << file;
  }
  // What is chosen before anything is printed is meant for the next document.
  Work("menus", "", kPrint, kBoth);
  EXPECT_TRUE(IsFile("job-001"));
}

TEST_F(ChosenFiles, EndWithTheButtonThatHasPrintedThem) {
  // The first button chooses the file, and the two documents behind it must go to the printer
  // again. The two copies come from the form's own method, so they outlast each button.
  Work("user", kPrintForm, kPrintForm, R"(
    wait "Firms: 2 of 2"
    click obj "Name" 1 x2
    wait obj "bFile"
    click obj "bFile"
    idle 40
    click obj "bPaper"
    idle 40
    click obj "bPaper"
    idle 40
    click obj "bFine"
    wait "Firms: "
    key cmd+q
  )");
  for (const std::string job : {"job-001", "job-002", "job-003"}) {
    EXPECT_EQ(IsFile(job), job == "job-001") << job;
    EXPECT_TRUE(Has(job, "copies: 2")) << job << ": which the form has chosen when it opened";
  }
}

// Its pages are for all its documents, those of the form's buttons and those behind it.
TEST_F(ChosenFiles, LeaveWhatTheMethodAroundTheFormHasChosen) {
  // The form is opened by the menu's own method, with both ways to print from Paper, and once in a
  // new process.
  for (const auto& [method, paper] : {std::pair<std::string, const char*>("Form", kPrintForm),
                                      {"Form", kPrint},
                                      {"Process", kPrintForm}}) {
    Work("menus", kPrintForm, paper, R"(
      wait "Custom Menus"
      menu "Print" ")" + method + R"("
      wait obj "bFile"
      click obj "bPaper"
      idle 40
      click obj "bFile"
      idle 40
      click obj "bPaper"
      idle 40
      click obj "bFine"
      idle 40
      key cmd+q
    )");
    // Jobs 1 to 3 come from the buttons Paper, File and Paper, and job 4 from the method Form once
    // bFine has closed the record. All keep the range, but the file ends with the button that
    // chose it: job 3 and job 4 are printed on paper.
    for (const std::string job : {"job-001", "job-002", "job-003", "job-004"}) {
      EXPECT_TRUE(Has(job, "range: 1 to 5")) << method << job << paper;
      EXPECT_EQ(IsFile(job), job == "job-002") << method << job << paper;
    }
  }
}

}  // namespace
}  // namespace zv
