/*
 * Writes a database as text files, starts a server on it and runs the program against that server
 * within the benchmark's own process. The first call of DoInProgram builds all this; later calls
 * use it again. A piece of work is handed over through a static variable: the caller turns the
 * main loop until the application process has picked the work up, run it with the list and cleared
 * the variable. The connection goes through a slow line, so a benchmark can delay the server's
 * answers without opening the database again.
 */
#include "bench/app/program.h"

#include <fstream>

#include "app/application_init.h"
#include "app/install.h"
#include "bench/support/servers.h"
#include "bench/support/slow_line.h"
#include "data/structure/tables.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_window.h"
#include "lang/interp/process/process_start.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/scheduler.h"
#include "net/components/component_table.h"
#include "net/link/database_open.h"
#include "platform/ui/ui_host.h"
#include "plugins/host_entry.h"
#include "shell/app_window.h"
#include "toolbox/core/startup.h"
#include "toolbox/core/swap_templates.h"
#include "toolbox/system/intl/dialects.h"

namespace zv {
namespace {

// The markers divide the form by height, and an object belongs to the band it stands in: the
// fields at 40 to the detail, which ends at 56, vGroup at 58 and vAll at 78 to the two breaks,
// vPage at 98 to the footer.
constexpr char kPaperForm[] = R"(form "Paper"
markers header 20 levels 40 detail 56 break 76,96 footer 112
text - "Sales" at 0,2 200x16
field Region at 0,22 200x16 border=none
field Firm   at 0,40 100x16 border=none
field ID     at 100,40 60x16 border=none
field Item   at 160,40 100x16 border=none
field Pieces at 260,40 60x16 border=none
field Price  at 320,40 80x16 border=none
field Amount at 400,40 100x16 border=none
show vGroup at 400,58 100x16 type=real
show vAll   at 400,78 100x16 type=real
show vPage  at 400,98 100x14
method <<
If (Form event=6)
vGroup:=Subtotal([Sales]Amount)
vAll:=vGroup
End if
If (Form event=7)
vPage:=Number to text(Printing page)
End if
>>
)";

// Collects all lines in four arrays and stores them with a single command at the end, instead of
// record by record. Each line is cut at its tabs: in "Visitor 7919" the tab is at 13, so
// characters 1 to 12 are the name, and the rest from 14 on is searched again. Whatever follows the
// third tab is the amount.
constexpr char kImportMethod[] = R"(Declare text array(aNames;0)
Declare text array(aFirms;0)
Declare date array(aDays;0)
Declare real array(aAmounts;0)
$document:=Open document(vPath;2)
$tab:=Character(9)
Receive text($document;$line;Character(10))
While (OK=1)
  $end:=Position($tab;$line)
  Append to array(aNames;Subtext($line;1;$end-1))
  $line:=Subtext($line;$end+1)
  $end:=Position($tab;$line)
  Append to array(aFirms;Subtext($line;1;$end-1))
  $line:=Subtext($line;$end+1)
  $end:=Position($tab;$line)
  Append to array(aDays;Text to date(Subtext($line;1;$end-1)))
  Append to array(aAmounts;Text to number(Subtext($line;$end+1)))
  Receive text($document;$line;Character(10))
End while
Close document($document)
Reduce selection([Visitors];0)
Arrays to fields(aNames;[Visitors]Name;aFirms;[Visitors]Firm;aDays;[Visitors]Day;aAmounts;[Visitors]Amount)
)";

// Writes the files that the description names and answers the description itself. The streams are
// closed on return, before the server is started with it.
std::string WriteDatabase() {
  std::ofstream data(Folder() + "/rows.csv"), form(Folder() + "/rows.form");
  data << ForColumns(",", ColumnName) << '\n';
  for (int record = 0; record < kRecords; ++record)
    data << ForColumns(",", [=](int column) { return Cell(record, column); }) << '\n';

  form << "form \"List\"\nmarkers header 22 detail 42 break 42 footer 42\n";
  // Rows that cover the background can be moved instead of being drawn again.
  form << "rect - at 0,22 " << kColumns * kColumnWidth << "x20 color=FFFFFF fill=1\n";
  form << ForColumns("", [](int column) {
    // Fields are 92 wide in columns of 100, which leaves 4 on either side: Column3 goes from 304
    // to 396.
    const std::string name = ColumnName(column), left = std::to_string(column * kColumnWidth + 4);
    return "text - \"" + name + "\" at " + left + ",3 92x16\n" +  //
           "field " + name + " at " + left + ",24 92x16 readonly border=none transparent\n";
  });

  std::ofstream(Folder() + "/entry.form")
      << "form \"Entry\"\n" + ForColumns("", [](int column) {
           const std::string name = ColumnName(column), top = std::to_string(20 + column * 30);
           return "text - \"" + name + ":\" at 20," + top + " 90x17 align=right\n" +  //
                  "field " + name + " at 118," + top + " 200x20\n";
         });

  std::ofstream lines(Folder() + "/long.txt");
  for (int line = 0; line < kMethodLines; ++line)
    lines << "$total:=$total+(aAmounts{" << line << "}*1.5)\n";

  std::ofstream(Folder() + "/sales.csv") << SalesText();
  std::ofstream(Folder() + "/paper.form") << kPaperForm;
  std::ofstream(Folder() + "/import.txt") << kImportMethod;

  // Fields count from 1 but columns from 0, so Column2 is field 3.
  const auto field = [](int column) {
    return "  field " + std::to_string(column + 1) + " \"" + ColumnName(column) +
           (IsText(column) ? "\" alpha 20\n" : "\" longint\n");
  };
  return "database \"Rows\"\ntable 1 \"Rows\"\n" + ForColumns("", field) +
         "table 2 \"Sales\"\n  field 1 \"Region\" alpha 20\n  field 2 \"Firm\" alpha 20\n"
         "  field 3 \"ID\" longint\n  field 4 \"Item\" alpha 20\n  field 5 \"Pieces\" longint\n"
         "  field 6 \"Price\" real\n  field 7 \"Amount\" real\n"
         "table 3 \"Visitors\"\n  field 1 \"Name\" alpha 40 indexed\n"
         "  field 2 \"Firm\" alpha 40 indexed\n  field 3 \"Day\" date\n  field 4 \"Amount\" real\n"
         "method \"Import\" from import.txt\nmethod \"Long\" from long.txt\n"
         "form 1 \"Entry\" input from entry.form\nform 1 \"List\" output from rows.form\nform 2 "
         "\"Paper\" output from paper.form\n"
         "user 1 \"Designer\"\nuser 2 \"Administrator\"\ndata 1 from rows.csv\n"
         "data 2 from sales.csv\n";
}

// The work is done by its application process, which has the list.
class Program {
 public:
  // Returns when the work is done, so the work may refer to the caller's local variables. There is
  // room for one piece at a time: work must not call this again.
  static void Do(std::function<void(saisierec_list&)> work) {
    static Program program;
    for (gWork = std::move(work); gWork;) MainLoop();
  }

 private:
  Program() : fServer(WriteDatabase(), ZV_FORMCOMP) {
    // The 0 keeps a value that the environment already has. The default size has room for the
    // list's window, which ends at 1025 across and 1097 down.
    setenv("ZV_SCREEN", "1280x1200,headless", 0);  // "@2" behind the size: with fine pixels
    Require(HostStart(), "the screen");
    InstallProgram();
    ToolboxInit(PluginCallback, kAmericanEnglish);
    Require(LoadByteSwapTemplates() == 0 && LoadNetworkComponents(), "the start");
    InitApplication();
    InitScheduler();
    // Has to be known before the process starts, as ServeList is static and can't reach the line
    // itself.
    gPort = fLine.Port();
    StartProcess({.main = ServeList, .name = "Application", .kind = kApplicationProcess});
  }

  static void ServeList() {
    Require(OpenDatabase({"", "127.0.0.1," + std::to_string(gPort), kZvNetTcpKind}), "opening");
    SelectAllRecords(1);
    const auto list = std::make_unique<saisierec_list>(GetTable(1));
    list->highlightMode = HighlightMode::kSeveral;
    list->showScrollBars = true;
    // The rectangle is given as top, left, bottom and right; its inside is exactly kHeight by
    // kWidth.
    list->SetWindow(std::make_unique<VFormWindow>(
        CreateAppWindow({.content = {60, 10, 60 + kHeight, 10 + kWidth}, .show = true})));
    RecordEntrySendMessage(*list, kFormOpened);
    // Yielding stands in the loop's header, so it also happens after continue. Otherwise an idle
    // round would never give control back to the main loop.
    for (;; gProcesses.Yield()) {
      if (!gWork) continue;
      const WholePortClip port(*list);
      gWork(*list);
      // Cleared only after the work has returned, since this ends the caller's loop. Work that
      // yields in between keeps the main loop going.
      gWork = nullptr;
    }
  }

  static inline std::function<void(saisierec_list&)> gWork;
  static inline uint16_t gPort = 0;
  // The order counts: the line is built with the port of the server, which therefore has to be
  // declared first.
  ZvServer fServer;
  SlowLine fLine{fServer.Port()};
};

}  // namespace

std::string SalesText() {
  std::string text = "Region,Firm,ID,Item,Pieces,Price,Amount\n";
  // Sale 10 has Region 10, Firm 310, Item 10, 2 pieces at 11 and so the amount 22. Each of the 20
  // regions gets 500 sales, but neighbouring lines differ in region, so grouping needs a real
  // sort.
  for (int sale = 0; sale < kSaleCount; ++sale) {
    const int pieces = sale % 9 + 1, price = sale % 13 + 1;
    text += "Region " + std::to_string(sale * 7 % 20) + ",Firm " + std::to_string(sale * 31 % 997) +
            "," + std::to_string(sale) + ",Item " + std::to_string(sale % 50) + "," +
            std::to_string(pieces) + "," + std::to_string(price) + "," +
            std::to_string(pieces * price) + "\n";
  }
  return text;
}

void DoInProgram(std::function<void(saisierec_list&)> work) { Program::Do(std::move(work)); }

}  // namespace zv
