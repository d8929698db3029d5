// Forms of the sample as pages for browsers, written where they run. With ZV_SHOTS the pages stay
// there, to be looked at.

#include <cstdlib>
#include <fstream>

#include "data/records/current_record.h"
#include "data/structure/structure_prefs.h"
#include "data/structure/tables.h"
#include "forms/look/look_manager.h"
#include "forms/model/records/form_lookup.h"
#include "forms/model/runtime/plugin_object.h"
#include "forms/runtime/entry/entry_loop.h"
#include "platform/draw/draw_picture.h"
#include "plugins/host_entry.h"
#include "shell/app_window.h"
#include "tests/app/program_fixture.h"
#include "tests/app/sample_server.h"
#include "toolbox/core/startup.h"
#include "web/forms/form_page.h"
#include "web/server/web_settings.h"
#include "web/server/web_text.h"

namespace zv {
namespace {

// Builds pages for browsers from forms of the sample and checks their HTML. SetUp extends a form,
// starts a server and runs the application in the test's own process, where WritePages and then
// WriteOverview leave their results in globals. The tests only read these, after the application
// has ended. As SetUp runs before each test, the pages are built anew every time.
constexpr int16_t kCompanies = 1;

// In order: the page placed by styles, the one laid out as a table, the one whose phone number has
// a line end, and the one with a plugin area.
std::string gPlaced, gInTable, gWithLines, gWithPage;
bool gPageIsPicture = false;

// Sessions have a window that never shows.
void OpenHiddenWindow() {
  const WindowRef window = CreateAppWindow({.content = {0, 0, 400, 700}});
  CurrentTaskUser()->windows.push_back({.window = window});
}

// All three pages come from one entry, so the order counts: what setPhone writes stays until it is
// called again, and the notes must be in the record before the form is built.
void WritePages() {
  OpenHiddenWindow();
  constexpr uint8_t kNumberedGroups = 4;
  // Adds one bit and leaves the other options as they are.
  const_cast<StructurePrefs*>(GetStructurePrefs())->options[1] |= kNumberedGroups;
  LoadRecord(6, kCompanies, kAllRelations);
  constexpr int16_t kNotes = 8;
  OwnedValue notes;
  // Looks like the name of a page to include, but it is a value, so it has to reach the browser as
  // plain text.
  SetValueFromText("{about.htm}", notes);
  SetRecordFieldValue(GetTable(kCompanies), *GetCurrentRecordBuffer(GetTable(kCompanies)), kNotes,
                      notes);
  auto form = std::make_unique<saisierec>(GetTable(kCompanies));
  form->formIndex = FindTableFormByName(GetTable(kCompanies), "Entry");
  form->purpose = EntryPurpose::kDialog;
  form->recordNumber = 6;
  const LoopedEntry entry(std::move(form));
  // Changes the object in the form, not the field of the record. Objects of that name with nothing
  // behind them at run time are passed over.
  const auto setPhone = [&](const char* phone) {
    for (FormObjectRecord& object : entry->CurrentChain()) {
      OwnedValue text;
      SetValueFromText(phone, text);
      if (object.name == "Phone" && ObjectOf(&object)) ObjectOf(&object)->SetValue(text, true);
    }
  };
  setPhone("<b>\"Firm\" & Co");
  // The setting is global. It is on for the first page alone, which is why that one has check_null
  // and the table has no onBlur.
  gWebSettings.checksWithScripts = 1;
  gPlaced = WebBuildFormPage({.form = *entry, .message = "<Try again>"});
  gWebSettings.checksWithScripts = 0;
  gInTable = WebBuildFormPage(
      {.form = *entry, .linksAreRelative = false, .session = "12.3", .hasStyles = false});
  // The value has a bare carriage return. The page must give it as "\r\n", in a TEXTAREA of one
  // row.
  setPhone("12\r34");
  gWithLines = WebBuildFormPage({.form = *entry});
}

void WriteOverview() {
  constexpr int16_t kOverviews = 6;
  LoadRecord(0, kOverviews, kAllRelations);
  auto form = std::make_unique<saisierec>(GetTable(kOverviews));
  form->formIndex = FindTableFormByName(GetTable(kOverviews), "Entry");
  form->purpose = EntryPurpose::kDialog;
  form->recordNumber = 0;
  const LoopedEntry entry(std::move(form));
  gWithPage = WebBuildFormPage({.form = *entry});
  auto* area = dynamic_cast<VFormObject_Plugin*>(FindWebObject(*entry, "ZvVar.Page", kAreaDisplay));
  Rect frame{};
  // Without an area or a picture the frame stays empty, so gPageIsPicture becomes false and the
  // test fails without a crash.
  if (const auto picture = area ? area->SendFromBrowser({.what = kZvAreaPicture}).message : 0)
    QDGetPictureBounds(reinterpret_cast<PicHandle>(picture), &frame);
  gPageIsPicture = frame.right - frame.left > 100;
}

class WebFormsTest : public ProgramTest {
 protected:
  void SetUp() override {
    ProgramTest::SetUp();
    CreateLookManager();
    ToolboxInit(PluginCallback);
    const std::string database = PrepareSample();
    // Appends to the form that PrepareSample has just written, so it must come after that and
    // before the server starts. The two pictures are the same, but the invisible bLogo with its
    // tip covers only the first. The radio buttons are in two groups, to show that each group gets
    // a name of its own.
    std::ofstream(TestHomeFolder() + "/forms/companies-entry.form", std::ios::app) <<
        R"(libpict - at 240,182 30x24 lib=128
libpict - at 280,182 30x24 lib=128
invisible bLogo at 240,182 30x24 tip="Rating"
group gSize at 240,182 60x40
  radio sSmall "Small" at 240,182 60x18
  radio sLarge "Large" at 240,202 60x18
group gInk at 240,232 60x40
  radio sRed "Red" at 240,232 60x18
  radio sBlue "Blue" at 240,252 60x18
text - "<Notes>" at 240,280 150x16
text - "{missing.htm}" at 240,300 150x16
)";
    const ServerProcess server(database);
    RunApplication(server, [] {
      WritePages();
      WriteOverview();
    });
    DeleteLookManager();
    ToolboxShutdown();
    Keep("placed.html", gPlaced);
    Keep("table.html", gInTable);
  }
  static void Keep(const std::string& name, const std::string& page) {
    if (const char* folder = std::getenv("ZV_SHOTS"))
      std::ofstream(folder + ("/" + name)) << WebConvertBuffer(page, WebEscaping::kNone);
  }
  static void ExpectParts(const std::string& page, std::initializer_list<const char*> parts) {
    // EXPECT goes on after a failure, so one run reports every part that is absent.
    for (const char* part : parts) EXPECT_NE(page.find(part), page.npos) << part << "\n" << page;
  }
};

TEST_F(WebFormsTest, IncludePagesThatTheDesignerNamesAndNotThoseOfValues) {
  ExpectParts(gPlaced, {"{about.htm}</DIV>", "------------------------"});
}

TEST_F(WebFormsTest, HaveAnInputForWhatTheUserMayChange) {
  for (const std::string& page : {gPlaced, gInTable})
    ExpectParts(page, {"Name=\"ZvField-1-2\" Value=\"Firm 007\"", "<TEXTAREA Name=\"ZvField-1-8\"",
                       "Name=\"ZvField-1-6\" checked>Active",
                       "Value=\"&#60;b&#62;&#34;Firm&#34; &#38; Co\"",
                       "<SELECT Name=\"ZvVar.vKind\"", "<OPTION Selected Value=\"1\">customer",
                       "Name=\"ZvVar.bOK\" Value=\"OK\"", "Turnover:"});
  // The closing quote keeps fields such as 1-10 from matching.
  EXPECT_EQ(gPlaced.find("ZvField-1-1\""), gPlaced.npos) << "the number is shown only";
}

TEST_F(WebFormsTest, HaveRadioButtonsInTheGroupsOfTheForm) {
  std::vector<std::string> groups;
  for (const char* button : {"sSmall", "sLarge", "sRed", "sBlue"}) {
    // Finds the button by its value and goes back to the nearest Name before it. The piece between
    // the two is the name under which the browser groups the button, so equal pieces mean one
    // group.
    const size_t value = gPlaced.find("\" Value=\"" + std::string(button));
    const size_t name = gPlaced.rfind("Name=\"", value);
    groups.push_back(gPlaced.substr(name, value - name));
  }
  EXPECT_EQ(groups[0], groups[1]);
  EXPECT_NE(groups[1], groups[2]);
  EXPECT_EQ(groups[2], groups[3]);
}

TEST_F(WebFormsTest, KeepLineEndsInInputsOfOneLine) {
  ExpectParts(gWithLines, {"<TEXTAREA Name=\"ZvField-1-4\" rows=\"1\"", "12\r\n34</TEXTAREA>"});
}

TEST_F(WebFormsTest, PlaceObjectsByStylesOrInATable) {
  ExpectParts(gPlaced,
              {"top: 53px; left: 118px; height: 20px; width: 222px;", "&#60;Try again&#62;",
               "Action=\"Zvdataentry/1/", "this) { check_null(this); }"});
  // The session 12.3 follows two number signs, each written as %23 in the address, with its
  // percent sign written as &#37; in the HTML.
  ExpectParts(gInTable, {"<TABLE BORDER=\"0\"", " COLSPAN=\"44\" ROWSPAN=\"4\">",
                         "Action=\"/Zvdataentry/1/", "/&#37;23&#37;2312.3\""});
  EXPECT_EQ(gInTable.find("onBlur"), gInTable.npos);
}

TEST_F(WebFormsTest, ShowPagesWithChartsAsPictures) {
  ExpectParts(gWithPage, {"Zvimg/ZvVar.Page/"});
  EXPECT_TRUE(gPageIsPicture);
}

TEST_F(WebFormsTest, SayWhatAPictureThatCanBePressedIsFor) {
  ExpectParts(gPlaced, {"alt=\"What we think of the company\"", "alt=\"Image\""});
}

}  // namespace
}  // namespace zv
