// Forms of the database, entered by visitors.

#include <chrono>
#include <fstream>
#include <functional>
#include <future>
#include <thread>

#include "tests/app/web_server_fixture.h"
#include "tests/app/web_visitor.h"
#include "tests/support/patience.h"

namespace zv {
namespace {

// Last line of many methods here. The reply then is "OK 1" or "OK 0", depending on how the form or
// question before it ended, and tests compare the whole body with it. A page that comes back in
// its place fails such a comparison.
const std::string kTellOK = "Send HTML text(\"OK \"+Number to text(OK))\n";
// To be appended to a form that has an object named Phone. It refuses exactly "12", so tests send
// "12" to be refused and "123" to get through.
const std::string kRefusePhone =
    "method Phone <<\nIf ((Form event=20) & ([Companies]Phone=\"12\"))\n"
    "Override form event([Companies]Phone)\nEnd if\n>>\n";

// Collects the text of a database in fDatabase and then plays its visitors. Methods and forms have
// to be added before a ServerProcess is made from that text. A visit goes from Open() to a page,
// and from there by Post() to the address that ActionOf() or Link() takes out of the page; each
// reply is the next page, so tests carry it along. Entries are named by table and field:
// ZvField-1-2 is field 2 of table 1, the name of a company.
class WebSessionTest : public WebServerTest {
 protected:
  // These methods are in the database of each test. What follows a method's name in an address
  // arrives in $1 with its slash: /ZvMETHOD/Edit/7 passes "/7", from which Edit takes the number
  // 7.
  WebSessionTest() {
    AddMethod("Edit",
              "Query([Companies];[Companies]ID;=;Text to number($1))\n"
              "Modify record([Companies])\n" +
                  kTellOK);
    AddMethod("EditTwo",
              "Query([Companies];[Companies]ID;=;7)\nModify record([Companies])\n"
              "Query([Companies];[Companies]ID;=;8)\nModify record([Companies])\n" +
                  kTellOK);
    // Has no way out of its own: whichever button is pressed, the form opens again. Only the time
    // limit ends it, after its visitor has stopped asking.
    AddMethod("EditAlways",
              "Set web time out(2)\nQuery([Companies];[Companies]ID;=;7)\n"
              "While (True)\nModify record([Companies])\nEnd while\n");
    AddMethod("Person", "Query([People];[People]ID;=;13)\nModify record([People])\n" + kTellOK);
    AddMethod("Ask", "Confirm(\"Sure?\")\n" + kTellOK);
    // Selects no record itself but writes into the company that is current in its process. That
    // makes it a probe: its reply names the company that the session holds, and $1 is left in the
    // notes as a trace, such as "/again" in a line of its own.
    AddMethod("Visit",
              "[Companies]Notes:=[Companies]Notes+Character(10)+$1\nSave record([Companies])\n"
              "Send HTML text([Companies]Name)\n");
    AddMethod("VisitOther", "Query([Companies];[Companies]ID;=;8)\nVisit(\"other\")\n");
    // Shows a page first and the form afterwards. The link in the page leads to Leave, which lets
    // the waiting method go on.
    AddMethod("Tour",
              "Send HTML text(\"<A HREF=\\\"/ZvMETHOD/Leave\\\">\"+$1+\"</A>\")\n"
              "Query([Companies];[Companies]ID;=;7)\nModify record([Companies])\n");
    // The empty name sends no file. Called from a waiting page, it ends the wait, and the visitor
    // gets whatever the waiting method shows next.
    AddMethod("Leave", "Send HTML file(\"\")\n");
  }

  // Writes the method into a file of its own and names that file in the database's text. The name
  // is given without a path here, whereas Open() takes the whole address, such as
  // /ZvMETHOD/Edit/7.
  void AddMethod(const std::string& name, std::string_view lines) {
    std::ofstream(TestHomeFolder() + "/" + name + ".txt") << lines;
    fDatabase += "method \"" + name + "\" from " + name + ".txt\n";
  }
  void AddForm(int table, const std::string& name, std::string_view objects) {
    std::ofstream(TestHomeFolder() + "/" + name + ".form") << "form \"" << name << "\"\n"
                                                           << objects;
    fDatabase +=
        "form " + std::to_string(table) + " \"" + name + "\" none from " + name + ".form\n";
  }
  // With a method of its name, which enters the seventh company there, and then does the rest.
  void AddEntry(const std::string& name, std::string_view objects,
                const std::string& rest = kTellOK) {
    // The form, the method and the address share one name, so Open("/ZvMETHOD/" + name) leads
    // straight to the form.
    AddForm(1, name, objects);
    AddMethod(name, EnterIn(name) + rest);
  }
  static std::string EnterIn(const std::string& form) {
    return "Query([Companies];[Companies]ID;=;7)\nInput form([Companies];\"" + form +
           "\")\nModify record([Companies])\n";
  }
  // Appends to a form that the sample already has, and leaves fDatabase alone. The lines go to the
  // end of the file, so they add to what stands there and replace nothing. Like all additions,
  // they have to be written before the server is started.
  static void ExtendForm(const std::string& name, std::string_view objects) {
    std::ofstream(TestHomeFolder() + "/forms/" + name + ".form", std::ios::app) << objects;
  }

  // A table with a subtable, and a method that makes a record with three subrecords and shows it.
  void AddPlans() {
    // Takes number 7 for its table, and so does the test with [Answers]; the two can't be put into
    // one database. The forms 7.2 belong to the subtable in field 2 of table 7: "Steps" is the
    // list and "Step" the form of a single row, as the subform in "Plan" names them.
    fDatabase +=
        "table 7 \"Plans\"\n  field 1 \"Title\" alpha 20\n"
        "  field 2 \"Steps\" subtable { field 1 \"Text\" alpha 20; field 2 \"Photo\" picture }\n"
        "form 7.2 \"Steps\" output from steps.form\n"
        "form 7.2 \"Step\" input from step.form\n";
    AddForm(7, "Plan",
            R"(subform Steps at 20,40 243x122 subtable=Steps list="Steps" detail="Step"
default bOK "OK" at 20,180 60x24 action=accept
)");
    std::ofstream(TestHomeFolder() + "/steps.form") << R"(form "Steps"
markers header 22 detail 42 break 42 footer 42
field Text at 54,24 104x16
)";
    std::ofstream(TestHomeFolder() + "/step.form") << R"(form "Step"
field Text at 20,20 200x20
field Photo at 240,20 60x60
default bOK "OK" at 20,60 60x24 action=accept
)";
    // The texts become "Step 1" to "Step 3", so a page tells which subrecord it shows, even after
    // its place has changed. Each one gets the same picture from the library.
    AddMethod("Plan",
              "Create record([Plans])\nFor ($i;1;3)\nCreate subrecord([Plans]Steps)\n"
              "[Plans]Steps'Text:=\"Step \"+Number to text($i)\n"
              "Load library picture(128;[Plans]Steps'Photo)\nEnd for\nSave record([Plans])\n"
              "Input form([Plans];\"Plan\")\nModify record([Plans])\n" +
                  kTellOK);
  }

  // Where the form of a page is sent to.
  static std::string ActionOf(const WebReply& page) { return Link(page, " Action=\"", ""); }
  // An address in a page, behind a mark and with a beginning.
  static std::string Link(const WebReply& page, const std::string& mark, const std::string& path) {
    // Only the mark is skipped, so the beginning stays part of the address: the mark HREF=" with
    // /Zvdisprec/1/ gives everything from /Zvdisprec/1/ up to the next quote. The search is done
    // in the page as it was sent, before the references are decoded, so a beginning has to be
    // written as it stands there. The mark with this beginning must be in the page.
    const size_t start = page.body.find(mark + path) + mark.size();
    std::string action = page.body.substr(start, page.body.find('"', start) - start);
    // Both references have five characters, which is the length that is replaced. Neither
    // replacement contains a reference, so the inner loop comes to an end.
    for (const auto& [reference, character] : {std::pair("&#37;", "%"), {"&#61;", "="}})
      for (size_t place; (place = action.find(reference)) != action.npos;)
        action.replace(place, 5, character);
    return action;
  }
  // Everything from the encoded ## on names the session. A path put behind it, such as
  // /ZvACTION/Visit/x, is answered in that session, and a slash alone shows its current page
  // again.
  static std::string SessionOf(const WebReply& form) {
    const std::string action = ActionOf(form);
    return action.substr(action.find("/%23%23"));
  }
  // A method that runs in the session of a page.
  WebReply Call(const WebReply& page, const std::string& method) const {
    return Get(fPort, SessionOf(page) + "/ZvACTION/" + method);
  }
  // Begins a session as a browser would: the first reply must be a redirection, and the page is
  // fetched from where it leads. With no cookie, the visitor is a new one. fCookie is overwritten
  // each time, also with nothing if the reply sets none, so a test that needs an earlier cookie
  // has to copy it before the next call.
  WebReply Open(const std::string& method, const std::string& cookie = {}) {
    const WebReply begun = ReadReply(Exchange(
        fPort, "GET " + method + " HTTP/1.1\r\nHost: localhost\r\nCookie: " + cookie + "\r\n\r\n"));
    EXPECT_EQ(begun.status, 302) << begun.body;
    fCookie = begun.Field("Set-Cookie");
    return Get(fPort, begun.Field("Location"));
  }
  // By itself, its visitor having gone.
  void WaitUntilASessionEnds() const {
    // Looks for a count of exactly 1, so it serves for the first session that ends this way in a
    // run. If patience runs out, it returns all the same, and the checks behind it have to notice.
    const auto hasEnded = [&] {
      return Get(fPort, "/ZvSTATS").body.find("ended by themselves: 1\r\n") != std::string::npos;
    };
    for (const Patience patience; !hasEnded() && patience.Lasts();) Patience::Rest();
  }

  std::string fDatabase = Sample();  // and what the test adds
  std::string fCookie;               // of the latest session
};

TEST_F(WebSessionTest, EntersARecord) {
  ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    const WebReply page = Open("/ZvMETHOD/Edit/7");
    // A failed ASSERT leaves only this function for the visitor; the checks of the stored data
    // below still run.
    ASSERT_NE(page.body.find("Value=\"Firm 007\""), page.body.npos) << page.status << page.body;

    // The name must not be empty: the page comes back and says so.
    WebReply refused = Post(fPort, ActionOf(page), "ZvField-1-2=&ZvField-1-6=on&ZvVar.bOK=OK");
    EXPECT_NE(refused.body.find("must not be empty"), refused.body.npos) << refused.body;
    // Nothing that was entered behind a wrong date is lost, and the old date is as good as a new
    // one.
    refused = Post(fPort, ActionOf(refused), "ZvField-1-3=x&ZvField-1-8=Kept&ZvVar.bOK=OK");
    for (const char* shown :
         {"not a valid date. Write it like 12/31/", "Value=\"x\"", "Kept</TEXTAREA>"})
      EXPECT_NE(refused.body.find(shown), refused.body.npos) << shown << refused.body;
    // Asking for the session without sending anything shows the form as the program keeps it, so
    // this proves that the entry is held there and not only echoed in one reply.
    refused = Get(fPort, SessionOf(refused) + "/");
    EXPECT_NE(refused.body.find("Kept</TEXTAREA>"), refused.body.npos) << refused.body;

    // The first entry is "<b> & Co" in the encoding of a form. ZvField-1-6 was "on" in the first
    // attempt and is missing here, which is how browsers send a box that isn't checked, so "no" is
    // expected in the data.
    const WebReply done =
        Post(fPort, ActionOf(refused),
             "ZvField-1-2=%3Cb%3E+%26+Co&ZvField-1-3=08/08/92&ZvField-1-4=5551234&ZvVar.vKind=2&"
             "ZvVar.bOK=OK");
    EXPECT_EQ(done.body, "OK 1");
    // Pages that were left can't be sent again.
    Post(fPort, ActionOf(page), "ZvField-1-2=Old&ZvVar.bOK=OK");
    // Cancel has to work in spite of the wrong date. The method then goes on to the eighth
    // company, and its own phone must show, not the 12 that was typed for the seventh.
    const WebReply next = Post(fPort, ActionOf(Open("/ZvMETHOD/EditTwo")),
                               "ZvField-1-3=x&ZvField-1-4=12&ZvVar.bCancel=Cancel");
    EXPECT_NE(next.body.find("Value=\"5550008\""), next.body.npos) << next.body;
  });
  server.Stop();
  // The dump is read only after the server has been stopped. It must hold the characters that were
  // typed, not their encoded forms, and the year 92 as 1992.
  EXPECT_NE(
      server.Dump().find("(7, \"<b> & Co\", 1992-08-08, \"5551234\", 11400, no, \"supplier\""),
      std::string::npos);
}

// What he may not change is only shown, and is refused when he sends it all the same.
TEST_F(WebSessionTest, WhoMayOnlyAddRecordsFillsInNewOnes) {
  AddMethod("Add", "Add record([Companies])\n" + kTellOK);
  fDatabase +=
      "user 3 \"Ann\" password \"pear\"\ngroup \"Office\"\n"
      "resource 'dusr' -1 hex 00000002\nresource 'wgen' -101 hex 00000003\n";
  // Inserts directly behind the first place where the text occurs. The password thus lands in the
  // line of the user, and the access line right below the line of its table.
  const auto putBehind = [&](std::string_view place, std::string_view added) {
    fDatabase.insert(fDatabase.find(place) + place.size(), added);
  };
  putBehind("user 1 \"Designer\"", " password \"secret\"");
  putBehind("table 1 \"Companies\"\n", "access change 1\n");
  ServerProcess server(fDatabase);
  const ClientRun run = Play(server, [&](pid_t) {
    const std::string typed = "ZvField-1-2=Typed&ZvVar.bOK=OK";
    // Two sessions of strangers: one fills in a new record and gets a field to type in, the other
    // sees an existing one, where the same field has no control.
    const WebReply added = Open("/ZvMETHOD/Add"), shown = Open("/ZvMETHOD/Edit/7");
    EXPECT_NE(added.body.find("Name=\"ZvField-1-2\""), added.body.npos) << added.body;
    EXPECT_EQ(shown.body.find("Name=\"ZvField-1-2\""), shown.body.npos) << shown.body;
    EXPECT_EQ(Post(fPort, ActionOf(added), typed).body, "OK 1");
    // The form offered no such field, so this stands for a request made by hand. Its reply isn't
    // looked at; the message in the log and the unchanged seventh company in the dump decide.
    Post(fPort, ActionOf(shown), typed);
  });
  EXPECT_NE(run.errors.find("The records can't be changed"), std::string::npos) << run.errors;
  server.Stop();
  const std::string stored = server.Dump();
  // The sample has 120 companies, so the added one gets the number 121.
  EXPECT_NE(stored.find("(121, \"Typed\""), stored.npos);
  EXPECT_NE(stored.find("(7, \"Firm 007\""), stored.npos);
}

// Its dialog has no list on a page, but a button that lets the visitor change it for everybody.
TEST_F(WebSessionTest, ShowsTheFormBeforeAnyChoiceList) {
  // The list is put in front of the tables, and the line of the name field then refers to it. The
  // form itself has to open at once, and typed text has to be accepted as it would be without the
  // list.
  fDatabase.insert(fDatabase.find("table 1 "), "choices \"Names\" \"Ann\" \"Bert\"\n");
  const std::string name = "\"Name\" alpha 40 indexed mandatory";
  fDatabase.insert(fDatabase.find(name) + name.size(), " choices \"Names\"");
  Serve(ServerProcess(fDatabase), [&](pid_t) {
    const WebReply page = Open("/ZvMETHOD/Edit/7");
    EXPECT_NE(page.body.find("Value=\"Firm 007\""), page.body.npos) << page.body;
    EXPECT_EQ(Post(fPort, ActionOf(page), "ZvField-1-2=Typed&ZvVar.bOK=OK").body, "OK 1");
  });
}

// A list of all whose names begin alike isn't for strangers.
TEST_F(WebSessionTest, AsksWhichOfSeveralRelatedRecordsIsMeant) {
  std::ofstream(TestHomeFolder() + "/answer.form")
      << "form \"Answer\"\nfield Subject at 10,10 200x22\n"
         "default bOK \"OK\" at 10,40 70x20 action=accept\n";
  AddMethod("Answer",
            "Add record([Answers])\n"
            "Send HTML text([Answers]Subject+\" \"+Number to text([Calls]Company))\n");
  // The subject is linked to field 5 of table 4, so what is typed there has to name a record of
  // that table. The method reads [Calls]Company afterwards, which shows which of them was taken.
  fDatabase.insert(fDatabase.find("form 1 "),
                   "table 7 \"Answers\"\n  field 1 \"Subject\" alpha 40 -> 4.5 auto-one\n"
                   "form 7 \"Answer\" input from answer.form\n");
  Serve(ServerProcess(fDatabase), [&](pid_t) {
    const WebReply page = Open("/ZvMETHOD/Answer");
    // The entry decodes to "New a@", where the @ stands for any ending. For a visitor it must not
    // work like that: the reply says that no record has this value and doesn't show the matching
    // "New address".
    const WebReply none = Post(fPort, ActionOf(page), "ZvField-7-1=New+a%40&ZvVar.bOK=OK");
    EXPECT_EQ(none.body.find("New address"), none.body.npos) << none.body;
    EXPECT_NE(none.body.find("No record with this value"), none.body.npos) << none.body;
    // Answers the question about the missing record with no, which brings the form back for
    // another try.
    const WebReply again = Post(fPort, ActionOf(none), "ZvVar.no=No");
    // Written in full, the value is allowed, but several records have it. So a page with a choice
    // comes first, and the row picked there settles the company: "New address" and 23.
    const WebReply choice = Post(fPort, ActionOf(again), "ZvField-7-1=New+address&ZvVar.bOK=OK");
    EXPECT_NE(choice.body.find("New address, 2"), choice.body.npos) << choice.body;
    EXPECT_EQ(Post(fPort, ActionOf(choice), "ZvVar.tRecords=1&ZvVar.bOK=OK").body,
              "New address 23");
  });
}

// Also when the visitor only presses OK again.
TEST_F(WebSessionTest, WhatAMethodRefusesIsNeverStored) {
  ExtendForm("companies-entry", kRefusePhone);
  ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    WebReply page = Open("/ZvMETHOD/Edit/7");
    // The second and third time, the value sent is the one that the page already showed. A check
    // that runs only for changed fields would let it through then.
    for (int times = 0; times < 3; ++times) {
      page = Post(fPort, ActionOf(page), "ZvField-1-4=12&ZvVar.bOK=OK");
      ASSERT_NE(page.body.find("Name=\"ZvField-1-4\" Value=\"12\""), page.body.npos) << page.body;
    }
    // "123" isn't the refused value, so the form closes, and the dump must have exactly this
    // phone.
    EXPECT_EQ(Post(fPort, ActionOf(page), "ZvField-1-4=123&ZvVar.bOK=OK").body, "OK 1");
  });
  server.Stop();
  EXPECT_NE(server.Dump().find("(7, \"Firm 007\", 1992-08-08, \"123\""), std::string::npos);
}

// Nor when something in front of it is refused in between.
TEST_F(WebSessionTest, WhatAMethodRefusesStaysRefusedBehindOtherMistakes) {
  ExtendForm("companies-entry", kRefusePhone);
  ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    WebReply page = Open("/ZvMETHOD/Edit/7");
    // The dates take turns: the stored one, a wrong one, another valid one, and that one
    // unchanged. The date is in front of the phone, so each time a different thing happens before
    // the phone is reached, and "12" has to come back as refused in all four rounds.
    for (const char* date : {"08/08/92", "x", "08/09/92", "08/09/92"}) {
      page = Post(fPort, ActionOf(page),
                  "ZvField-1-3=" + std::string(date) + "&ZvField-1-4=12&ZvVar.bOK=OK");
      ASSERT_NE(page.body.find("Name=\"ZvField-1-4\" Value=\"12\""), page.body.npos) << page.body;
    }
    Post(fPort, ActionOf(page), "ZvVar.bCancel=Cancel");
  });
  server.Stop();
  // After Cancel, the date and the phone are the old ones, although 08/09/92 was valid by itself.
  EXPECT_NE(server.Dump().find("(7, \"Firm 007\", 1992-08-08, \"5550007\""), std::string::npos);
}

// Nor when the form goes on where nobody can correct it: in another company, or without the field.
TEST_F(WebSessionTest, WhatAMethodRefusesIsGoneWhereItCantBeCorrected) {
  // A field of the company stands in the form of a person. Its method refuses the name "Bad",
  // whichever company the person belongs to at that moment.
  ExtendForm("people-entry",
             "field [Companies]Name at 210,85 130x20 name=Office\n"
             "method Office <<\nIf ((Form event=20) & ([Companies]Name=\"Bad\"))\n"
             "Override form event([Companies]Name)\nEnd if\n>>\n");
  // Entering a name makes the phone closed to entry. A phone that was refused before could then no
  // longer be corrected, and the form would stay open for good if the refusal still counted.
  ExtendForm("companies-entry",
             "method Name <<\nIf (Form event=20)\n"
             "Set enterable([Companies]Phone;False)\nEnd if\n>>\n" +
                 kRefusePhone);
  ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    const WebReply person =
        Post(fPort, ActionOf(Open("/ZvMETHOD/Person")), "ZvField-1-2=Bad&ZvVar.bOK=OK");
    EXPECT_NE(person.body.find("Value=\"Bad\""), person.body.npos) << person.body;
    // The person moves to company 8 in the same step as the name is typed. "Eight" therefore
    // belongs to the eighth company, and the refused "Bad" must leave no trace in the seventh.
    EXPECT_EQ(Post(fPort, ActionOf(person), "ZvField-2-2=8&ZvField-1-2=Eight&ZvVar.bOK=OK").body,
              "OK 1");

    const WebReply company =
        Post(fPort, ActionOf(Open("/ZvMETHOD/Edit/9")), "ZvField-1-4=12&ZvVar.bOK=OK");
    EXPECT_NE(company.body.find("Name=\"ZvField-1-4\" Value=\"12\""), company.body.npos)
        << company.body;
    // The name closes the phone field, so the "12" sent with it is dropped, and the ninth company
    // keeps 5550009.
    EXPECT_EQ(Post(fPort, ActionOf(company), "ZvField-1-2=Nine&ZvField-1-4=12&ZvVar.bOK=OK").body,
              "OK 1");
  });
  server.Stop();
  const std::string dump = server.Dump();
  for (const char* stored : {"(7, \"Firm 007\"", "(8, \"Eight\"", "(9, \"Nine\""})
    EXPECT_NE(dump.find(stored), dump.npos) << stored;
  EXPECT_NE(dump.find("\"5550009\""), dump.npos) << "the phone of the ninth";
}

// The eighth takes nobody, and then the name settles that the person stays where he was.
TEST_F(WebSessionTest, MethodsGoOnWithTheCompanyFromBeforeARefusedOne) {
  // Two methods work against each other: the one of the company refuses the eighth, and the one of
  // the name writes a phone into the current company and closes the field for choosing one.
  ExtendForm("people-entry",
             "method Name <<\nIf (Form event=20)\n[Companies]Phone:=\"4711\"\n"
             "Set enterable([People]Company;False)\nEnd if\n>>\n"
             "method Company <<\nIf ((Form event=20) & ([People]Company=8))\n"
             "Override form event([People]Company)\nEnd if\n>>\n");
  ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    const WebReply person =
        Post(fPort, ActionOf(Open("/ZvMETHOD/Person")), "ZvField-2-2=8&ZvVar.bOK=OK");
    // Company 8 is sent again although it was refused, now together with a name. The phone 4711
    // must go into the seventh company, where the person has stayed, so 5550007 disappears from
    // the data while 5550008 remains.
    EXPECT_EQ(Post(fPort, ActionOf(person), "ZvField-2-3=Bo&ZvField-2-2=8&ZvVar.bOK=OK").body,
              "OK 1");
  });
  server.Stop();
  const std::string dump = server.Dump();
  EXPECT_NE(dump.find("(13, 7, \"Bo\""), dump.npos);
  EXPECT_NE(dump.find("\"5550008\""), dump.npos) << "the phone of the eighth";
  EXPECT_EQ(dump.find("\"5550007\""), dump.npos) << "the phone of the seventh";
}

// They would change the preferences of the program that publishes the database, or quit it.
TEST_F(WebSessionTest, ButtonsAboutTheProgramDoNothingForVisitors) {
  ExtendForm("companies-entry",
             "button bPreferences \"Preferences\" at 20,2 80x20 action=32\n"
             "button bQuit \"Quit\" at 110,2 80x20 action=27\n");
  Serve(ServerProcess(fDatabase), [&](pid_t) {
    WebReply page = Open("/ZvMETHOD/Edit/7");
    // Each press must bring the same form back, and the second one is sent from the page that the
    // first has returned, which shows that the session goes on as well.
    for (const char* button : {"bPreferences", "bQuit"}) {
      page = Post(fPort, ActionOf(page), "ZvVar." + std::string(button) + "=x");
      EXPECT_NE(page.body.find("Value=\"Firm 007\""), page.body.npos) << page.body;
    }
  });
}

// Return presses the first button of a page, which is "Cancel" here.
TEST_F(WebSessionTest, PressesTheDefaultButtonWithReturn) {
  Serve(ServerProcess(fDatabase), [&](pid_t) {
    const WebReply page = Open("/ZvMETHOD/Edit/7");
    // The mark <INPUT Type="submit" has 20 characters, and the 18 compared behind it are the name
    // of the button. The comparison thus holds only if the first submit button of the page is bOK.
    const size_t button = page.body.find("<INPUT Type=\"submit\"");
    EXPECT_EQ(page.body.compare(button + 20, 18, " Name=\"ZvVar.bOK\" "), 0)
        << page.body.substr(button, 100);
    // Browsers submit with the first submit button of a form, so it has to stand before the text
    // fields, too.
    EXPECT_LT(button, page.body.find("<INPUT Type=\"text\""));
    // Whoever enters the address once more is led to his form, whose record he holds.
    const WebReply again = ReadReply(
        Exchange(fPort, "GET /ZvMETHOD/Edit/7 HTTP/1.1\r\nCookie: " + fCookie + "\r\n\r\n"));
    // With the cookie of his session, the visitor gets no second one: the redirection leads to the
    // form he has open, and no new cookie is set.
    EXPECT_NE(Get(fPort, again.Field("Location")).body.find("Value=\"Firm 007\""), page.body.npos);
    EXPECT_TRUE(again.Field("Set-Cookie").empty());
  });
}

// A whole office may stand behind one address, or a crawler.
TEST_F(WebSessionTest, OneAddressHasAllTheRoomThatNobodyElseWants) {
  // The resource holds the same number in hexadecimal, 0000000A, as the limit of sessions; the two
  // have to be changed together.
  constexpr int kMost = 10;
  fDatabase += "resource 'wprs' -103 hex 0000000A\n";
  Serve(ServerProcess(fDatabase), [&](pid_t) {
    std::vector<WebReply> pages;
    // Nine visitors have their forms before them, for the companies 1 to 9. The tenth session
    // below has only been begun: its redirection isn't followed yet, so the limit is reached while
    // one visitor is still on his way.
    for (int i = 1; i < kMost; ++i) pages.push_back(Open("/ZvMETHOD/Edit/" + std::to_string(i)));
    const WebReply last = ReadReply(Exchange(fPort, "GET /ZvMETHOD/Edit/10 HTTP/1.1\r\n\r\n"));
    const std::string next = "GET /ZvMETHOD/Edit/11 HTTP/1.1\r\n\r\n";
    for (int i = 0; i < 3; ++i) {
      // The refusal must hold however often the request is repeated, and it must not cost any of
      // the ten their session.
      const WebReply refused = ReadReply(Exchange(fPort, next));
      EXPECT_EQ(refused.status, 503);
      EXPECT_NE(refused.body.find("too many visitors"), refused.body.npos) << refused.body;
    }
    pages.push_back(Get(fPort, last.Field("Location")));  // he was on his way there
    // The request that was refused three times now gets a session. The room for it is that of
    // pages[0], so the loop below begins with 1 and checks the nine others, among them the tenth
    // visitor.
    const SilentVisitor other(fPort, {}, 2);
    EXPECT_EQ(ReadReply(ExchangeOver(other.Socket(), next)).status, 302);
    for (int i = 1; i < kMost; ++i)  // the first one gave way
      EXPECT_EQ(Post(fPort, ActionOf(pages[i]), "ZvVar.bOK=OK").body, "OK 1") << i;
  });
}

TEST_F(WebSessionTest, LeavesRecordsToOthersWhileAMethodAsks) {
  // The company is selected and then a question is asked, so the record is loaded while the method
  // waits for the answer.
  AddMethod("Hold",
            "Query([Companies];[Companies]ID;=;7)\nConfirm(\"Sure?\")\n"
            "Send HTML text([Companies]Name)\n");
  Serve(ServerProcess(fDatabase), [&](pid_t) {
    const WebReply question = Open("/ZvMETHOD/Hold");
    const WebReply form = Open("/ZvMETHOD/Edit/7");
    EXPECT_EQ(Post(fPort, ActionOf(form), "ZvField-1-2=Changed&ZvVar.bOK=OK").body, "OK 1");
    // The waiting method must not have kept the other visitor from storing, and it reads the name
    // as it is now, not as it was when the question was asked.
    EXPECT_EQ(Post(fPort, ActionOf(question), "ZvVar.bOK=OK").body, "Changed");
  });
}

TEST_F(WebSessionTest, LeadsToWhatWasAskedForBehindAGreeting) {
  std::ofstream(TestHomeFolder() + "/greet.txt")
      << "If (Is web session)\nConfirm(\"Welcome\")\nEnd if\n";
  fDatabase += "method 3 from greet.txt\n";
  Serve(ServerProcess(fDatabase), [&](pid_t) {
    // The address asked for the form, but the greeting comes first. Its answer has to be a
    // redirection to what was asked for; otherwise the visitor would end up with nothing after the
    // question.
    const WebReply greeting = Open("/ZvMETHOD/Edit/7");
    EXPECT_NE(greeting.body.find("Welcome"), greeting.body.npos) << greeting.body;
    const WebReply next = Post(fPort, ActionOf(greeting), "ZvVar.bOK=OK");
    const WebReply form = Get(fPort, next.Field("Location"));
    EXPECT_NE(form.body.find("Value=\"Firm 007\""), form.body.npos) << next.body << form.body;
  });
}

// As at the program's own screen.
TEST_F(WebSessionTest, RunsTheMethodsOfButtons) {
  // The button grid lies exactly over the picture, with two columns and one row in 30 points of
  // width. The method of bFail begins a transaction, stores "Half" in it and fails before it can
  // be validated.
  ExtendForm("companies-entry", R"(button bFail "Fail" at 240,182 30x24
libpict - at 280,182 30x24 lib=128
buttongrid vCell at 280,182 30x24 format="2;1"
method bFail <<
Start transaction
[Companies]Notes:="Half"
Save record([Companies])
$sum:="a"+1
Validate transaction
>>
method vCell <<
[Companies]Notes:="Cell "+Number to text(vCell)+", event "+Number to text(Form event)
>>
)");
  ServerProcess server(fDatabase);
  const ClientRun run = Play(server, [&](pid_t) {
    WebReply page = Open("/ZvMETHOD/Edit/7");
    page = Post(fPort, ActionOf(page), "ZvVar.bFail=Fail");
    // Two things are told: the error itself and that the method left a transaction open. What was
    // stored inside it has to be gone again, so "Half" may not appear in the page.
    for (const char* told : {"Values of these types can't be combined", "left a transaction open"})
      EXPECT_NE(page.body.find(told), page.body.npos) << page.body;
    EXPECT_EQ(page.body.find("Half"), page.body.npos) << page.body;
    // Looks for the picture's control and takes the name out of its tag; the 6 skips Name="
    // itself.
    const size_t name = page.body.find("Name=\"", page.body.find("Type=\"image\"")) + 6;
    const std::string picture = page.body.substr(name, page.body.find('"', name) - name);
    // A browser sends the place of a click on an image as name.x and name.y. Each of the two cells
    // is 15 wide, so x = 20 falls into the second one, and "Cell 2" is expected.
    page = Post(fPort, ActionOf(page), picture + ".x=20&" + picture + ".y=5");
    EXPECT_NE(page.body.find("Cell 2, event 4"), page.body.npos) << picture << page.body;
    // After a failed method and a dropped transaction, the form must still store what is entered
    // in it.
    EXPECT_EQ(Post(fPort, ActionOf(page), "ZvField-1-2=Kept&ZvVar.bOK=OK").body, "OK 1")
        << "all that is over";
  });
  EXPECT_NE(run.errors.find("bFail: $sum"), std::string::npos) << run.errors;
  server.Stop();
  EXPECT_NE(server.Dump().find("(7, \"Kept\""), std::string::npos);
}

// The method behind the form hears nothing of it, and the visitor's own record is stored.
TEST_F(WebSessionTest, TellsWhatAMethodOfAFormCouldNotStore) {
  // Store is called in two ways: by the form itself on event 1 with person 1, and by the button
  // with person 3. Both times it tries to give the person the number 2, which another one has.
  AddEntry("Strict", R"(field Name at 20,40 200x20
button bStore "Store" at 20,80 60x24
default bOK "OK" at 90,80 60x24 action=accept
method <<
If (Form event=1)
Store(1)
End if
>>
method bStore <<
Store(3)
>>
)");
  AddMethod("Store", "Query([People];[People]ID;=;$1)\n[People]ID:=2\nSave record([People])\n");
  ServerProcess server(fDatabase);
  const ClientRun run = Play(server, [&](pid_t) {
    const WebReply first = Open("/ZvMETHOD/Strict");
    // The failure on event 1 doesn't keep the form from being filled in and stored, nor does it
    // change the OK that the calling method sees.
    EXPECT_EQ(Post(fPort, ActionOf(first), "ZvField-1-2=Once&ZvVar.bOK=OK").body, "OK 1");
    const WebReply page = Post(fPort, ActionOf(Open("/ZvMETHOD/Strict")), "ZvVar.bStore=Store");
    // Behind a button, the visitor is told at once, and the form is still there: OK stores it in
    // the next step.
    EXPECT_NE(page.body.find("Another record has this value already"), page.body.npos) << page.body;
    EXPECT_EQ(Post(fPort, ActionOf(page), "ZvVar.bOK=OK").body, "OK 1");
  });
  EXPECT_NE(run.errors.find("Store: Save record([People]): "), std::string::npos) << run.errors;
  server.Stop();
  EXPECT_NE(server.Dump().find("(7, \"Once\""), std::string::npos);
}

TEST_F(WebSessionTest, AButtonOfAnEarlierFormIsNoLongerPressed) {
  // The two forms have the same buttons. The first is left with OK and the second with Cancel, so
  // the variables have to read 0 and 1; a bOK left over from the first form would give "1 1".
  AddMethod("Twice",
            "Query([Companies];[Companies]ID;=;7)\nModify record([Companies])\n"
            "Modify record([Companies])\n"
            "Send HTML text(Number to text(bOK)+\" \"+Number to text(bCancel))\n");
  ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    const WebReply second = Post(fPort, ActionOf(Open("/ZvMETHOD/Twice")), "ZvVar.bOK=OK");
    EXPECT_EQ(Post(fPort, ActionOf(second), "ZvVar.bCancel=Cancel").body, "0 1");
  });
}

// He can't reach them in the form either.
TEST_F(WebSessionTest, FieldsOfAnOpenFormStayWhenItsMethodsShowPages) {
  // On event 3, the method of the form shows a page of its own while the form isn't closed yet.
  // The visitor then has a page before him whose values go to a running method, with the record
  // still loaded behind it.
  AddEntry("Short", R"(field Name at 20,40 200x20
default bOK "OK" at 90,80 60x24 action=accept
method <<
If (Form event=3)
Send HTML text("<A HREF=\"/ZvMETHOD/Leave\">Really?</A>")
End if
>>
)");
  ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    const WebReply form = Open("/ZvMETHOD/Short");
    const WebReply page = Post(fPort, ActionOf(form), "ZvField-1-2=Mine&ZvVar.bOK=OK");
    EXPECT_NE(page.body.find("Really?"), page.body.npos) << page.status << page.body;
    // The value is named like a field of the database, as a page of a method could do. It must not
    // get into the loaded record, while the name entered in the form before is stored as usual.
    EXPECT_EQ(Post(fPort, Link(page, "HREF=\"", ""), "[Companies]Notes=Smuggled").body, "OK 1");
  });
  server.Stop();
  const std::string dump = server.Dump();
  EXPECT_NE(dump.find("(7, \"Mine\""), dump.npos);
  EXPECT_EQ(dump.find("Smuggled"), dump.npos);
}

TEST_F(WebSessionTest, AsksWithTitlesOfTheMethod) {
  // $line begins with a return, so the question has five lines. The loop makes six pages, a
  // question and a message in turn.
  AddMethod("Titles",
            "$line:=Character(13)+\"Anna 007\"\nFor ($i;1;3)\n"
            "Confirm(\"Sure?\"+$line+$line+$line+$line;\"Of course\";\"Rather "
            "not\")\nAlert(\"Fine\";\"Go on\")\n"
            "End for\nSend HTML text(\"done\")\n");
  Serve(ServerProcess(fDatabase), [&](pid_t) {
    WebReply page = Open("/ZvMETHOD/Titles");
    for (int i = 0; i < 3; ++i) {
      EXPECT_NE(page.body.find("Value=\"Of course\""), page.body.npos) << page.body;
      // The button is named bOK whatever its title is, and the value that comes with it doesn't
      // matter, so "x" does as well.
      page = Post(fPort, ActionOf(page), "ZvVar.bOK=x");
      EXPECT_NE(page.body.find("Value=\"Go on\""), page.body.npos) << page.body;
      page = Post(fPort, ActionOf(page), "ZvVar.bOK=x");
    }
    EXPECT_EQ(page.body, "done");
    KeepPictureOf(fPort, "/ZvMETHOD/Titles", "web_question");
  });
}

TEST_F(WebSessionTest, GivesFormsTheWaysOutThatTheyLack) {
  // The form has two pages but neither a button nor tabs. The program has to add links between the
  // pages, a button zzzdone that stores and one zzzcancel that doesn't.
  AddEntry("Bare",
           "size 480 x 300\n"
           "page 1\nfield Name at 20,40 200x20\n"
           "page 2\nfield Phone at 20,40 200x20\n");
  ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    WebReply page = Open("/ZvMETHOD/Bare");
    // Sent to the address of the link, with the entries of the page that is being left. The name
    // typed on the first page has to be in the record when the second page is stored.
    page = Post(fPort, Link(page, "HREF=\"", "/ZvDisplaySel/2"), "ZvField-1-2=Typed");
    EXPECT_NE(page.body.find("\"ZvField-1-4\""), page.body.npos) << page.body;
    EXPECT_EQ(Post(fPort, ActionOf(page), "ZvField-1-4=12&ZvVar.zzzdone=OK").body, "OK 1");
    page = Open("/ZvMETHOD/Bare");
    // Cancel gives "OK 0", and the dump still has "Typed" from the first round, not the "x" of
    // this one.
    EXPECT_EQ(Post(fPort, ActionOf(page), "ZvField-1-2=x&ZvVar.zzzcancel=Cancel").body, "OK 0");
  });
  server.Stop();
  EXPECT_NE(server.Dump().find("(7, \"Typed\", 1992-08-08, \"12\""), std::string::npos);
}

TEST_F(WebSessionTest, LeavesAnEnteredRecordToOthers) {
  ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    WebReply page;
    for (const char* name : {"First", "Second"}) {
      page = Open("/ZvMETHOD/Edit/7");  // each a visitor of his own
      // The session of the first visitor is still there when the second one stores. A record held
      // until the end of a session would keep him out.
      EXPECT_EQ(
          Post(fPort, ActionOf(page), "ZvField-1-2=" + std::string(name) + "&ZvVar.bOK=OK").body,
          "OK 1");
    }
    // Visit selects nothing, so the company has to be still loaded in the session after its form
    // has closed. It is stored once more, with "/again" as a new line in its notes.
    EXPECT_EQ(Call(page, "Visit/again").body, "Second") << "he may go on with it";
  });
  server.Stop();
  const std::string dump = server.Dump();
  EXPECT_NE(dump.find("(7, \"Second\""), dump.npos);
  EXPECT_NE(dump.find("watchman.\n/again\""), dump.npos) << dump;
}

TEST_F(WebSessionTest, LocksARecordWhenSomebodyChangesIt) {
  ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    // Three forms for the same company are open at once: opening one holds nothing. The first to
    // store succeeds, and the next is told about the change and sees his own entry again, so that
    // he can decide.
    WebReply first = Open("/ZvMETHOD/Edit/7"), second = Open("/ZvMETHOD/Edit/7");
    const WebReply third = Open("/ZvMETHOD/Edit/7");
    EXPECT_EQ(Post(fPort, ActionOf(first), "ZvField-1-2=First&ZvVar.bOK=OK").body, "OK 1");
    const std::string kSecond = "ZvField-1-2=Second&ZvField-1-6=on&ZvVar.bOK=OK";
    second = Post(fPort, ActionOf(second), kSecond);
    for (const char* shown : {"Somebody has changed", "Value=\"Second\""})
      EXPECT_NE(second.body.find(shown), second.body.npos) << shown << second.body;
    // A wrong date: he goes on with it.
    first = Open("/ZvMETHOD/Edit/7");
    // The refused entry keeps this form open with something typed in it, and from now on its
    // visitor holds the record.
    first = Post(fPort, ActionOf(first), "ZvField-1-2=Mine&ZvField-1-3=x&ZvVar.bOK=OK");
    // The repeated press was meant to store over the change, but now it meets a held record. That
    // is another message, and the entry has to survive this one as well.
    second = Post(fPort, ActionOf(second), kSecond);
    for (const char* shown : {"is working on this record", "Value=\"Second\""})
      EXPECT_NE(second.body.find(shown), second.body.npos) << shown << second.body;
    const WebReply refused = Open("/ZvMETHOD/WebEdit/7");  // which leads elsewhere then
    EXPECT_NE(refused.body.find("is working on this record"), refused.body.npos) << refused.body;
    EXPECT_EQ(refused.body.find("Designer"), refused.body.npos) << "who, is no matter of strangers";
    // The message is a page of its own here; its OK lets the method go on, which then redirects to
    // the plain view of the company.
    EXPECT_EQ(Post(fPort, ActionOf(refused), "ZvVar.bOK=OK").Field("Location"),
              "/ZvACTION/WebFirm/7");
    // The third form is out of date by now, but Cancel has nothing to compare and simply ends it.
    EXPECT_EQ(Post(fPort, ActionOf(third), "ZvField-1-2=x&ZvVar.bCancel=Cancel").body, "OK 0");
    EXPECT_EQ(Post(fPort, ActionOf(first), "ZvVar.bCancel=Cancel").body, "OK 0");
    // Once the first has cancelled, the record is free, and the second visitor's entry goes in
    // without another question.
    EXPECT_EQ(Post(fPort, ActionOf(second), kSecond).body, "OK 1");
  });
  server.Stop();
  EXPECT_NE(server.Dump().find("(7, \"Second\""), std::string::npos);
}

TEST_F(WebSessionTest, LeavesTheCompanyToOthersWhileSomebodyLooksAtAPerson) {
  // The form of a person gets the name of his company and two variables. vPhone has a method that
  // writes into the company and vNote has none, which decides below whether typing there concerns
  // the company.
  ExtendForm("people-entry",
             "field [Companies]Name at 210,85 130x20 name=Office\n"
             "entry vPhone at 360,150 110x18\nmethod vPhone <<\n[Companies]Phone:=vPhone\n>>\n"
             "entry vNote at 360,170 110x18\n");
  ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    WebReply person = Open("/ZvMETHOD/Person");
    EXPECT_NE(person.body.find("Value=\"Firm 007\""), person.body.npos) << person.body;
    const WebReply company = Open("/ZvMETHOD/Edit/7");
    // The company is changed by somebody else after the person's form was opened. At that moment
    // the form shows a name that is no longer the stored one.
    EXPECT_EQ(Post(fPort, ActionOf(company), "ZvField-1-2=First&ZvVar.bOK=OK").body, "OK 1");
    const std::string kSecond = "ZvField-1-2=Second&ZvVar.bOK=OK";
    person = Post(fPort, ActionOf(person), kSecond);
    for (const char* shown : {"Somebody has changed", "Value=\"Second\""})
      EXPECT_NE(person.body.find(shown), person.body.npos) << shown << person.body;
    // The first press only brings the message. The same entry sent again counts as a decision and
    // is stored.
    EXPECT_EQ(Post(fPort, ActionOf(person), kSecond).body, "OK 1");

    // What is typed in the person's own fields isn't about the company.
    person = Open("/ZvMETHOD/Person");
    EXPECT_EQ(Post(fPort, ActionOf(Open("/ZvMETHOD/Edit/7")), "ZvField-1-8=New&ZvVar.bOK=OK").body,
              "OK 1");
    // "Second" is the name that the form has shown, so it isn't an entry, and the empty variables
    // haven't changed either. Only the person's name is new, so the change in the company's notes
    // is no matter.
    EXPECT_EQ(Post(fPort, ActionOf(person),
                   "ZvField-1-2=Second&ZvField-2-3=Bea&ZvVar.vPhone=&ZvVar.vNote=&ZvVar.bOK=OK")
                  .body,
              "OK 1");

    // The method of a variable may write what is typed there into the company.
    person = Open("/ZvMETHOD/Person");
    EXPECT_EQ(
        Post(fPort, ActionOf(Open("/ZvMETHOD/Edit/7")), "ZvField-1-4=5557777&ZvVar.bOK=OK").body,
        "OK 1");
    person = Post(fPort, ActionOf(person), "ZvField-1-2=Second&ZvVar.vPhone=1234&ZvVar.bOK=OK");
    EXPECT_NE(person.body.find("Somebody has changed"), person.body.npos) << person.body;
    // Left with Cancel, so the 1234 is stored nowhere and the rounds below start from the phone
    // 5557777.
    EXPECT_EQ(Post(fPort, ActionOf(person), "ZvVar.bCancel=Cancel").body, "OK 0");

    // Who goes on with the company keeps nobody from the person, also not from its variables, but
    // what is typed there waits.
    const auto goOnWithCompany = [&] {
      // A wrong date makes this visitor hold company 7 until he cancels. Each call begins a
      // session of its own, so the reply has to be kept in order to release the record later.
      return Post(fPort, ActionOf(Open("/ZvMETHOD/Edit/7")), "ZvField-1-3=x&ZvVar.bOK=OK");
    };
    person = Open("/ZvMETHOD/Person");
    WebReply held = goOnWithCompany();
    EXPECT_EQ(Post(fPort, ActionOf(person),
                   "ZvField-1-2=Second&ZvField-2-3=Eve&ZvVar.vNote=Hello&ZvVar.bOK=OK")
                  .body,
              "OK 1");
    EXPECT_EQ(Post(fPort, ActionOf(held), "ZvVar.bCancel=Cancel").body, "OK 0");
    // In the first round the new name makes the person's form wait for the company. By the second
    // round "Third" is already stored, so the name is no change any more, and it is the phone
    // variable alone that makes it wait.
    for (const std::string typed :
         {"ZvField-1-2=Third", "ZvField-1-2=Third&ZvVar.vPhone=5558888"}) {
      person = Open("/ZvMETHOD/Person");
      held = goOnWithCompany();
      // Unlike the message about a change, this one isn't answered by pressing again: as long as
      // the other holds the company, the second try is refused as well. The person's own name,
      // "Ada", is kept meanwhile.
      for (int i = 0; i < 2; ++i) {
        person = Post(fPort, ActionOf(person), typed + "&ZvField-2-3=Ada&ZvVar.bOK=OK");
        for (const char* shown : {"is working on this record", "Value=\"Ada\""})
          EXPECT_NE(person.body.find(shown), person.body.npos) << i << shown << person.body;
      }
      // Releasing the company is all that was missing; the same entry goes through right after it.
      EXPECT_EQ(Post(fPort, ActionOf(held), "ZvVar.bCancel=Cancel").body, "OK 0");
      EXPECT_EQ(Post(fPort, ActionOf(person), typed + "&ZvField-2-3=Ada&ZvVar.bOK=OK").body,
                "OK 1");
    }

    // Also in one that he has just named.
    person = Open("/ZvMETHOD/Person");
    held = Post(fPort, ActionOf(Open("/ZvMETHOD/Edit/8")), "ZvField-1-3=x&ZvVar.bOK=OK");
    // The person is moved to company 8 and that company is renamed in one step, while somebody
    // else holds it. It is the company just named that counts, not the one that the form was
    // opened with.
    person = Post(fPort, ActionOf(person), "ZvField-2-2=8&ZvField-1-2=Fourth&ZvVar.bOK=OK");
    EXPECT_NE(person.body.find("is working on this record"), person.body.npos) << person.body;
    // Sent without any field, this goes through although the eighth company is still held. The
    // dump must then have the person in company 8.
    EXPECT_EQ(Post(fPort, ActionOf(person), "ZvVar.bOK=OK").body, "OK 1");
  });
  server.Stop();
  const std::string dump = server.Dump();
  for (const char* stored : {"(7, \"Third\"", "\"5558888\"", "(13, 8, \"Ada\""})
    EXPECT_NE(dump.find(stored), dump.npos) << stored;
}

// A record is held while its page is made, which takes a moment.
TEST_F(WebSessionTest, TwoVisitorsOpenARecordAtOnce) {
  // The method of the form runs while the page is being made and doesn't return until isHeld has
  // left 1. That stretches the moment in which the record is held, so that a second visitor surely
  // falls into it. The variables with <> are shared by all processes, which is how the other two
  // methods reach the loop.
  AddForm(1, "First", R"(field Name at 20,40 200x20
default bOK "OK" at 90,80 60x24 action=accept
method <<
If (Form event=1)
<>isHeld:=1
While (<>isHeld=1)
Delay process(Current process;1)
End while
End if
>>
)");
  AddMethod("First", "Declare longint(<>isHeld)\n" + EnterIn("First"));
  AddMethod("IsHeld", "Declare longint(<>isHeld)\nSend HTML text(Number to text(<>isHeld))\n");
  // The delay gives the second visitor's request time to arrive before the first page is let go.
  AddMethod("LetGo", "Delay process(Current process;12)\n<>isHeld:=2\n");
  Serve(ServerProcess(fDatabase), [&](pid_t) {
    const std::string row = Link(Open("/ZvMETHOD/WebList"), " Href=\"", "/Zvdisprec/6/");
    // A record can be opened by a method or from a row of a list, and both ways have to wait for a
    // record that is held only for a moment. Rows are counted from 0, so row 6 is the seventh
    // company.
    const std::function<WebReply()> ways[] = {[&] { return Open("/ZvMETHOD/Edit/7"); },
                                              [&] { return Get(fPort, row); }};
    for (const auto& open : ways) {
      // Only the address is fetched here. The page is requested in a thread of its own below,
      // because that request doesn't return before LetGo has run.
      const std::string address = Get(fPort, "/ZvMETHOD/First").Field("Location");
      auto first = std::async(std::launch::async, [&] { return Get(fPort, address); });
      // The second visitor may start only when the first one is in the loop; otherwise he could be
      // done before the record is held.
      for (const Patience patience; Get(fPort, "/ZvACTION/IsHeld").body != "1" && patience.Lasts();)
        Patience::Rest();
      auto second = std::async(std::launch::async, open);
      Get(fPort, "/ZvACTION/LetGo");
      // Both have to get the form with the record in it. A message that somebody is working on it
      // would be wrong, as nobody has entered anything.
      for (const WebReply& page : {first.get(), second.get()})
        EXPECT_NE(page.body.find("Value=\"Firm 007\""), page.body.npos) << page.body;
    }
  });
}

// What a visitor's method starts shows its forms to him, too, and nobody at the program's screen.
TEST_F(WebSessionTest, OpensFormsOfNewProcessesInOtherWindows) {
  // The fourth argument becomes $1 of Edit, just as the end of an address does. The first process
  // starts while the method is still asking, the second one when nothing else is left to show.
  AddMethod("Start",
            "$p:=New process(\"Edit\";0;\"Other\";\"/8\")\nConfirm(\"Started\")\n"
            "$p:=New process(\"Edit\";0;\"Next\";\"/9\")\n");
  Serve(ServerProcess(fDatabase), [&](pid_t) {
    const WebReply question = Open("/ZvMETHOD/Start");
    EXPECT_NE(question.body.find("Started"), question.body.npos) << question.body;
    // The question's page has to contain a link to the form of the other process. The beginning is
    // written with &#37; because Link() searches the page as it was sent.
    const WebReply other = Get(fPort, Link(question, "<A HREF=\"", "/&#37;23"));
    EXPECT_NE(other.body.find("Value=\"Firm 008\""), other.body.npos) << other.body;
    EXPECT_EQ(Post(fPort, ActionOf(other), "ZvVar.bOK=OK").body, "OK 1");
    // The method ends without a page of its own after the answer, so the visitor is led on to the
    // form of the process it has just started.
    const WebReply next = Post(fPort, ActionOf(question), "ZvVar.bOK=OK");
    const WebReply form = Get(fPort, next.Field("Location"));
    EXPECT_NE(form.body.find("Value=\"Firm 009\""), form.body.npos) << next.body << form.body;
  });
}

TEST_F(WebSessionTest, KeepsTheRecordOfAFormWhileMethodsRunBesideIt) {
  ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    const WebReply page = Open("/ZvMETHOD/Edit/7");
    // Visit finds the company of the open form and adds a line to its notes. VisitOther then loads
    // the eighth, and the third call must find the seventh again, or the form would store into the
    // wrong record.
    EXPECT_EQ(Call(page, "Visit/once").body, "Firm 007");
    EXPECT_EQ(Call(page, "VisitOther").body, "Firm 008");
    EXPECT_EQ(Call(page, "Visit/twice").body, "Firm 007");
    // Cuts out the notes as the form showed them when it was opened; the 2 skips the line break
    // between the tag and the text. The text is sent back unchanged below, as a browser does with
    // a field that nobody has touched.
    const size_t notes = page.body.find("\r\n", page.body.find("\"ZvField-1-8\"")) + 2;
    const std::string asShown = page.body.substr(notes, page.body.find("</TEXTAREA>") - notes);
    EXPECT_NE(asShown.find("watchman."), asShown.npos) << asShown;
    EXPECT_EQ(Post(fPort, ActionOf(page),
                   "ZvField-1-2=Seven&ZvField-1-4=&ZvField-1-8=" + asShown + "&ZvVar.bOK=OK")
                  .body,
              "OK 1");
    Post(fPort, ActionOf(Open("/ZvMETHOD/Edit/8")),
         "ZvField-1-2=Eight&ZvField-1-8=%0D%0Aother&ZvVar.bOK=OK");
  });
  server.Stop();
  const std::string dump = server.Dump();
  EXPECT_NE(dump.find("(7, \"Seven\", 1992-08-08, \"\", 11400, no"), dump.npos) << dump;
  // The lines added by the two calls have to survive the storing of the form. Its notes were sent
  // in their older state, but they were what it had shown, so they don't count as an entry.
  EXPECT_NE(dump.find("watchman.\n/once\n/twice\""), dump.npos) << dump;
  EXPECT_NE(dump.find("(8, \"Eight\""), dump.npos) << dump;
  // Visit put a line feed and "other" into empty notes. The form sends it back with a carriage
  // return and a line feed, which must not turn into a change.
  EXPECT_NE(dump.find("\"\nother\""), dump.npos) << "as it was: " << dump;
}

TEST_F(WebSessionTest, KeepsAFormThatAnotherOneFollows) {
  ServerProcess server(fDatabase);
  const std::string kSeven = "ZvField-1-2=Seven&ZvField-1-6=on&ZvVar.bOK=OK";
  Serve(server, [&](pid_t) {
    const WebReply first = Open("/ZvMETHOD/Edit/7");
    // Edit/8 runs in the session of the first form, so one visitor has two forms open, of which
    // the second has to be finished first.
    const WebReply second = Call(first, "Edit/8");
    EXPECT_NE(second.body.find("Value=\"Firm 008\""), second.body.npos) << second.body;
    // The first form can't be closed yet. The reply says that it is out of date, but what was sent
    // with it is kept and has a link that leads back to it.
    const WebReply early = Post(fPort, ActionOf(first), kSeven);
    EXPECT_NE(early.body.find("out of date"), early.body.npos) << early.body;
    EXPECT_EQ(Post(fPort, ActionOf(second), "ZvField-1-2=Eight&ZvVar.bOK=OK").body, "OK 1");
    // What was entered too early has come back.
    const WebReply again = Get(fPort, Link(early, "href=\"", "/%23%23"));
    for (const char* shown : {"Value=\"Seven\"", "is not stored yet"})
      EXPECT_NE(again.body.find(shown), again.body.npos) << shown << again.body;
    // A form opened and cancelled in between leaves the first one as it was, so its page can be
    // sent right afterwards.
    EXPECT_EQ(Post(fPort, ActionOf(Call(again, "Edit/9")), "ZvVar.bCancel=Cancel").body, "OK 0");
    EXPECT_EQ(Post(fPort, ActionOf(again), kSeven).body, "OK 1") << "the page leads on again";
    Post(fPort, ActionOf(again), "ZvField-1-2=Later&ZvVar.bOK=OK");
    // "Later" was sent when the form was already closed, so it can't be stored. The visitor finds
    // it again when he opens the company anew with his cookie, and the dump still has "Seven".
    const WebReply anew = Open("/ZvMETHOD/Edit/7", fCookie);
    EXPECT_NE(anew.body.find("Value=\"Later\""), anew.body.npos) << anew.body;
  });
  server.Stop();
  const std::string dump = server.Dump();
  for (const char* stored : {"(7, \"Seven\"", "(8, \"Eight\"", "(9, \"Firm 009\""})
    EXPECT_NE(dump.find(stored), dump.npos) << stored;
}

TEST_F(WebSessionTest, ShowsWhatBecomesOfForeignCharacters) {
  ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    WebReply page = Open("/ZvMETHOD/Edit/7");
    // Three fates in one entry: the ř loses its accent, the Cyrillic letter becomes a question
    // mark, and á and Ω stay, written as references. The form comes back with the result and a
    // message before anything is stored.
    page = Post(fPort, ActionOf(page),  // "Dvořák П Ω"
                "ZvField-1-2=Dvo%C5%99%C3%A1k+%D0%9F+%CE%A9&ZvVar.bOK=OK");
    EXPECT_NE(page.body.find("Value=\"Dvor&#225;k ? &#937;\""), page.body.npos) << page.body;
    EXPECT_NE(page.body.find("<B>Some characters"), page.body.npos) << page.body;
    // Nor does a phone number or a long text lose its end behind his back.
    page = Post(fPort, ActionOf(page), "ZvField-1-4=%2B49+555-12345&ZvVar.bOK=OK");
    EXPECT_NE(page.body.find("<B>Not all of what"), page.body.npos) << page.body;
    // With 32001 characters, the text is already too long for a field, and the visitor is told so.
    page = Post(fPort, ActionOf(page), "ZvField-1-8=" + std::string(32001, 'x') + "&ZvVar.bOK=OK");
    EXPECT_NE(page.body.find("<B>A text can have"), page.body.npos) << page.body;
    // This number fits once its brackets, space and hyphen are left out, which happens without a
    // message: the dump has 5551234.
    page = Post(fPort, ActionOf(page),
                "ZvField-1-2=Dvor%C3%A1k+%CE%A9&ZvField-1-4=(555)+12-34&ZvVar.bOK=OK");
    EXPECT_EQ(page.body, "OK 1");
  });
  server.Stop();
  EXPECT_NE(server.Dump().find("(7, \"Dvor\xC3\xA1k \xCE\xA9\", 1992-08-08, \"5551234\""),
            std::string::npos);
}

TEST_F(WebSessionTest, OpensTheRecordsOfASubform) {
  ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    WebReply page = Open("/ZvMETHOD/Edit/7");
    const std::string kLink = "HREF=\"", kFirm = "ZvField-1-2=Changed&ZvField-1-6=on";
    // The link to the row is posted with the values of the company's form, so that what was typed
    // there isn't lost while the person is open.
    page = Post(fPort, Link(page, kLink, "/Zvdisprec/0/"), kFirm);
    EXPECT_NE(page.body.find("Value=\"Anna 007\""), page.body.npos) << page.body;
    page = Post(fPort, ActionOf(page), "ZvField-2-3=Anna+new&ZvVar.bOK=OK");
    // Back in the company, the page has to show the name that isn't stored yet and the list with
    // the person's new name.
    for (const char* shown : {"Value=\"Changed\"", "Anna new", "Bert 007"})
      EXPECT_NE(page.body.find(shown), page.body.npos) << shown << page.body;
    page = Post(fPort, Link(page, kLink, "/Zvdisprec/1/"), kFirm);
    page = Post(fPort, ActionOf(page), "ZvField-2-3=Bert+new&ZvVar.bCancel=Cancel");
    // The company is stored last. Bert's form was cancelled, so he keeps his name, while Anna's
    // was stored on its own.
    EXPECT_EQ(Post(fPort, ActionOf(page), kFirm + "&ZvVar.bOK=OK").body, "OK 1");
  });
  server.Stop();
  const std::string dump = server.Dump();
  for (const char* stored : {"(7, \"Changed\"", "(13, 7, \"Anna new\"", "(14, 7, \"Bert 007\""})
    EXPECT_NE(dump.find(stored), dump.npos) << stored;
}

// Somebody else has taken out the row above, and the list is made anew.
TEST_F(WebSessionTest, OpensTheRowThatShowedWhereTheVisitorHasClicked) {
  // Takes out the person in the first row and stores the company as well, which makes the
  // visitor's page out of date in two ways.
  AddMethod("Dismiss",
            "Query([People];[People]ID;=;13)\nDelete record([People])\n"
            "Query([Companies];[Companies]ID;=;7)\n[Companies]Notes:=\"smaller\"\n"
            "Save record([Companies])\n" +
                kTellOK);
  const ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    const WebReply page = Open("/ZvMETHOD/Edit/7");
    EXPECT_EQ(Get(fPort, "/ZvACTION/Dismiss").body, "OK 1");
    // The link still says row 1, but Bert is in row 0 by now. The person that was shown has to
    // open, not the one who has that place today.
    const WebReply row = Get(fPort, Link(page, "HREF=\"", "/Zvdisprec/1/"));
    EXPECT_NE(row.body.find("Value=\"Bert 007\""), row.body.npos) << row.body;
  });
}

// Subrecords have nothing but their places.
TEST_F(WebSessionTest, OpensNoOtherSubrecordWhereSomebodyHasTakenOneOut) {
  AddPlans();
  AddMethod("Shorten",
            "Select all records([Plans])\nFirst subrecord([Plans]Steps)\n"
            "Delete subrecord([Plans]Steps)\nSave record([Plans])\n" +
                kTellOK);
  Serve(ServerProcess(fDatabase), [&](pid_t) {
    WebReply page = Open("/ZvMETHOD/Plan");
    // Called without a session, so it is somebody else who takes out the first step.
    EXPECT_EQ(Get(fPort, "/ZvACTION/Shorten").body, "OK 1");
    // Row 1 was "Step 2" on the page and is "Step 3" in the record now. As the place is all there
    // is to go by, the visitor gets the new list and a message and no subrecord.
    page = Post(fPort, Link(page, "HREF=\"", "/Zvdisprec/1/"), "");
    EXPECT_NE(page.body.find("Somebody has changed"), page.body.npos) << page.body;
    // From the new list, the same place is right: "Step 2" and "Step 3" are left, and row 1 is the
    // second of them.
    page = Post(fPort, Link(page, "HREF=\"", "/Zvdisprec/1/"), "");
    EXPECT_NE(page.body.find("Value=\"Step 3\""), page.body.npos) << page.body;
  });
}

TEST_F(WebSessionTest, ShowsThePictureOfASubrecord) {
  AddPlans();
  Serve(ServerProcess(fDatabase), [&](pid_t) {
    const WebReply plan = Open("/ZvMETHOD/Plan");
    // The second row is opened, whose picture was loaded by the method. In a form of a subrecord,
    // the picture's address begins with ZvField-0-2: a 0 for the table, and field 2 of the
    // subtable.
    const WebReply step = Post(fPort, Link(plan, "HREF=\"", "/Zvdisprec/1/"), "");
    const WebReply picture = Get(fPort, Link(step, "Src=\"", "/Zvimg/ZvField-0-2/"));
    EXPECT_TRUE(picture.body.starts_with("\xFF\xD8\xFF")) << step.body;
  });
}

// Copies of a button keep its variable, and a form may have what it inherits once more.
TEST_F(WebSessionTest, TellsObjectsApartThatShowTheSame) {
  // Both forms have a button bDo and the field Phone, and the second inherits the first. A name
  // made of the variable or the field alone would be there twice in the page.
  AddForm(1, "Above", R"(field Phone at 20,10 200x20
button bDo "Raise" at 240,10 60x24
method bDo <<
[Companies]Notes:="raised"
>>
)");
  AddEntry("Below", R"(inherits "Above"
field Phone at 20,40 200x20
field Notes at 20,120 200x20
button bDo "Lower" at 240,40 60x24
default bOK "OK" at 20,80 60x24 action=accept
method bDo <<
[Companies]Notes:="lowered"
>>
)",
           "Send HTML text([Companies]Phone)\n");
  Serve(ServerProcess(fDatabase), [&](pid_t) {
    WebReply page = Open("/ZvMETHOD/Below");
    for (const auto& [title, done] : {std::pair("Raise", "raised"), {"Lower", "lowered"}}) {
      // Searches backwards from the title to the nearest Name=", which gives the name under which
      // this one button is sent. The reply shows whose method has run: "raised" or "lowered".
      const size_t name = page.body.rfind("Name=\"", page.body.find(title)) + 6;
      const std::string button = page.body.substr(name, page.body.find('"', name) - name);
      page = Post(fPort, ActionOf(page), button + "=" + title);
      EXPECT_NE(page.body.find(done), page.body.npos) << button << page.body;
    }
    // The inherited phone field keeps the plain name, and the second one gets ":2". In the first
    // round only the lower value differs from the stored phone, so 12 wins. That is the stored
    // phone when the form is opened again, so now the upper 34 is the only change.
    const std::string upper = "ZvField-1-4=", lower = "&ZvField-1-4:2=", ok = "&ZvVar.bOK=OK";
    EXPECT_EQ(Post(fPort, ActionOf(page), upper + "5550007" + lower + "12" + ok).body, "12");
    page = Open("/ZvMETHOD/Below");
    EXPECT_EQ(Post(fPort, ActionOf(page), upper + "34" + lower + "12" + ok).body, "34");
  });
}

// Their formats show less.
TEST_F(WebSessionTest, StoresWhatIsChosenInComboBoxesWhole) {
  // The price is shown with two decimals and the day with two digits for its year. Reading the
  // choice back from the shown text would thus lose the third decimal and the century.
  AddForm(1, "Choices", R"(combo cPrice at 20,10 200x20 format="###,##0.00"
combo cDay at 20,40 200x20 filter="&9##/##/##"
default bOK "OK" at 20,80 60x24 action=accept
)");
  AddMethod(
      "Choose",
      "Declare real array(cPrice;1)\ncPrice{1}:=1234.567\n"
      "Declare date array(cDay;1)\ncDay{1}:=!03/05/1905!\n" +
          EnterIn("Choices") +
          "Send HTML text(Number to text(cPrice{0})+\" \"+Number to text(Year of(cDay{0})))\n");
  Serve(ServerProcess(fDatabase), [&](pid_t) {
    const WebReply page = Open("/ZvMETHOD/Choose");
    // A choice is sent as the number of its element. The whole values have to come back in element
    // 0: 1234.567 and the year 1905.
    EXPECT_EQ(Post(fPort, ActionOf(page), "ZvVar.cPrice=1&ZvVar.cDay=1&ZvVar.bOK=OK").body,
              "1234.567 1905");
  });
}

// He can't type in the rows of a page.
TEST_F(WebSessionTest, OpensTheNewRecordOfAListWhereRowsAreTyped) {
  AddForm(2, "Rows", R"(markers header 22 detail 42 break 42 footer 42
field Name at 54,24 104x16
)");
  AddEntry("Crew", R"(subform People at 20,40 243x122 table=People list="Rows" detail="Entry"
button bNew "New" at 20,10 60x24 action=33
default bOK "OK" at 20,180 60x24 action=accept
)");
  ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    // The button adds a row where the program's own screen would let people type in the list. On a
    // page, the form "Entry" has to open for it.
    WebReply page = Post(fPort, ActionOf(Open("/ZvMETHOD/Crew")), "ZvVar.bNew=New");
    EXPECT_NE(page.body.find("\"ZvField-2-3\""), page.body.npos) << page.body;
    page = Post(fPort, ActionOf(page), "ZvField-2-3=Newcomer&ZvVar.bOK=OK");
    // Storing one new person opens the form for another. Cancelling that one leads back to the
    // company, where the list already has the newcomer.
    page = Post(fPort, ActionOf(page), "ZvVar.bCancel=Cancel");  // the next one
    EXPECT_NE(page.body.find("Newcomer"), page.body.npos) << page.body;
    EXPECT_EQ(Post(fPort, ActionOf(page), "ZvVar.bOK=OK").body, "OK 1");
  });
  server.Stop();
  // The 7 before the name is the company, which the new record has to take from the form it was
  // added in.
  EXPECT_NE(server.Dump().find(", 7, \"Newcomer\""), std::string::npos) << server.Dump();
}

TEST_F(WebSessionTest, KeepsWhatWasEnteredOnAnotherPage) {
  // The parts of this form work together: on event 1 it sets a timer and closes the box Active, on
  // event 27 it adds "tick" to the notes, and the method of the name opens Active again. The two
  // tabs separate the name from the phone.
  AddEntry("Tabbed",
           "size 480 x 300\npage 0\n"
           "tabs vTab at 10,10 400x200 action=15 values \"First|Second\"\n"
           "default bOK \"OK\" at 400,260 74x20 action=accept\n"
           "page 1\nfield Name at 20,40 200x20\nfield Active at 20,70 200x20\n"
           "page 2\nfield Phone at 20,40 200x20\n"
           "method <<\nIf (Form event=27)\n[Companies]Notes:=[Companies]Notes+\"tick\"\nEnd if\n"
           "If (Form event=1)\nSet form timer(60)\n"
           "Set enterable([Companies]Active;False)\nEnd if\n>>\n"
           "method Name <<\nSet enterable([Companies]Active;True)\n>>\n",
           "Send HTML text([Companies]Notes)\n");
  ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    WebReply page = Open("/ZvMETHOD/Tabbed");
    // The timer of 60 is in sixtieths of a second, so the page has to ask again each 1000
    // milliseconds.
    EXPECT_NE(page.body.find("setInterval(fdrefresh, 1000)"), page.body.npos) << page.body;
    page = Get(fPort, Link(page, "href = \"", "/ZvREFRESH/"));
    // Changing the tab sends the entries of the page. A character that can't be kept holds the
    // visitor on the first tab, so that he sees what became of it; the second attempt gets
    // through.
    page = Post(fPort, Link(page, "HREF=\"", "/ZvTAB/"), "ZvField-1-2=%D0%9F");
    EXPECT_NE(page.body.find("Some characters"), page.body.npos) << page.body;
    page = Post(fPort, Link(page, "HREF=\"", "/ZvTAB/"), "ZvField-1-2=Typed");
    EXPECT_NE(page.body.find("\"ZvField-1-4\""), page.body.npos) << page.body;
    page = Post(fPort, ActionOf(page), "ZvVar.bOK=OK");
    EXPECT_NE(page.body.find("tick"), page.body.npos) << page.body;
  });
  server.Stop();
  // "Typed" comes from the first tab, although OK was pressed on the second. Active has to stay
  // "yes": the requests above don't contain it, and that must not be read as a box switched off.
  EXPECT_NE(server.Dump().find("(7, \"Typed\", 1992-08-08, \"5550007\", 11400, yes"),
            std::string::npos);
}

TEST_F(WebSessionTest, TakesAButtonThatIsPressedTwiceOnce) {
  ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    const std::string action = ActionOf(Open("/ZvMETHOD/EditTwo"));
    // Both presses use one address, from the page for the seventh company. If the second press
    // were taken for the next form, it would rename the eighth company, too.
    const auto press = [&] { return Post(fPort, action, "ZvField-1-2=Pressed&ZvVar.bOK=OK"); };
    auto first = std::async(std::launch::async, press);
    const WebReply second = press();
    // Whichever request comes first, both get the same page, the form for the eighth company.
    EXPECT_EQ(first.get().body, second.body);
    EXPECT_NE(second.body.find("Value=\"Firm 008\""), second.body.npos) << second.body;
  });
  server.Stop();
  const std::string dump = server.Dump();
  EXPECT_NE(dump.find("(7, \"Pressed\""), dump.npos);
  EXPECT_EQ(dump.find("(8, \"Pressed\""), dump.npos);
}

TEST_F(WebSessionTest, RepeatsTheReplyToALastButton) {
  Serve(ServerProcess(fDatabase), [&](pid_t) {
    for (const char* method : {"/ZvMETHOD/Edit/7", "/ZvMETHOD/Ask"}) {
      const std::string action = ActionOf(Open(method));
      // After the first press the method is over, with no form left that could take a second one.
      // The reply has to be repeated, for a form as well as for a question.
      for (int press = 1; press <= 2; ++press)
        EXPECT_EQ(Post(fPort, action, "ZvVar.bOK=OK").body, "OK 1") << method << press;
    }
  });
}

TEST_F(WebSessionTest, TurnsThePagesOfAListAndOpensItsRecords) {
  ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    const std::string kLink = " Href=\"";
    WebReply page = Open("/ZvMETHOD/WebList");
    // A page has 20 rows, so the 120 companies fill six pages, and the last link is a 6.
    EXPECT_NE(page.body.find("Firm 020"), page.body.npos) << page.body;
    EXPECT_EQ(page.body.find("Firm 021"), page.body.npos);
    EXPECT_NE(page.body.find("<BR>\r\n1 <A"), page.body.npos) << "links to the other pages";
    EXPECT_NE(page.body.find(">6</A>"), page.body.npos);
    const std::string picture = Link(page, "<IMG Src=\"", "/Zvimg/Zvtrueres/");
    EXPECT_TRUE(Get(fPort, picture).body.starts_with("\xFF\xD8\xFF"));

    const std::string second = Link(page, kLink, "/ZvDisplaySel/2/");
    const WebReply first = page;
    page = Get(fPort, second);
    EXPECT_NE(page.body.find("Firm 040"), page.body.npos) << page.body;
    // Asking for the second page twice must not turn to the third one.
    EXPECT_EQ(Get(fPort, second).body, page.body) << "the page is loaded again";
    // The method changes the selection of companies in this session. The rows opened below must
    // still be those of the list.
    EXPECT_EQ(Call(page, "VisitOther").body, "Firm 008") << "it selects others";

    // Rows are counted through the whole list from 0, so row 25 is company 26, the sixth on the
    // second page.
    page = Get(fPort, Link(page, kLink, "/Zvdisprec/25/"));
    EXPECT_NE(page.body.find("Value=\"Firm 026\""), page.body.npos) << page.body;
    const WebReply question = Post(fPort, ActionOf(page), "ZvVar.bDelete=Delete");
    EXPECT_NE(question.body.find("Delete this record?"), question.body.npos) << question.body;
    // Refusing to delete leads back to the record and not to the list.
    page = Post(fPort, ActionOf(question), "ZvVar.bCancel=Cancel");
    EXPECT_NE(page.body.find("Value=\"Firm 026\""), page.body.npos) << page.body;

    // With nothing entered, the visitor may go back and open another one.
    EXPECT_NE(Get(fPort, second).body.find("Firm 040"), page.body.npos);
    page = Get(fPort, second);
    // Both addresses are from the same page. Row 25 is opened and left without a word, and row 26
    // has to open in its place.
    const std::string other = Link(page, kLink, "/Zvdisprec/26/");
    Get(fPort, Link(page, kLink, "/Zvdisprec/25/"));
    page = Get(fPort, other);
    EXPECT_NE(page.body.find("Value=\"Firm 027\""), page.body.npos) << page.body;
    page = Get(fPort, Link(first, kLink, "/Zvdisprec/3/"));
    EXPECT_NE(page.body.find("Value=\"Firm 004\""), page.body.npos) << "from an older page";
    // Sent without a button, this only leaves an entry in the form. From here on the links of the
    // list are out of date, as following them would drop what was typed.
    page = Post(fPort, ActionOf(page), "ZvField-1-8=Kept");
    EXPECT_NE(Get(fPort, other).body.find("out of date"), page.body.npos);

    const WebReply outdated = Get(fPort, second);
    EXPECT_NE(outdated.body.find("out of date"), outdated.body.npos);
    // The message offers a way back into the form. Its Cancel then returns to the second page of
    // the list, from which the visitor had come at first.
    page = Get(fPort, Link(outdated, "href=\"", "/%23%23"));
    page = Post(fPort, ActionOf(page), "ZvField-1-2=Changed&ZvVar.bCancel=Cancel");
    EXPECT_NE(page.body.find("Firm 040"), page.body.npos) << page.body;
    // The button zzzdone closes the list itself; with nothing more to show, the method leads to
    // the start page.
    EXPECT_EQ(Post(fPort, ActionOf(page), "ZvVar.zzzdone=Done").Field("Location"), "/");
  });
  server.Stop();
  EXPECT_NE(server.Dump().find("(26, \"Firm 026\""), std::string::npos);
}

TEST_F(WebSessionTest, SaysOnceThatAListedRecordIsGone) {
  Serve(ServerProcess(fDatabase), [&](pid_t) {
    // The list is open before the record is deleted by another session, so its seventh row still
    // has a link.
    const WebReply list = Open("/ZvMETHOD/WebList");
    const WebReply question =
        Post(fPort, ActionOf(Open("/ZvMETHOD/WebEdit/7")), "ZvVar.bDelete=Delete");
    EXPECT_EQ(Post(fPort, ActionOf(question), "ZvVar.bOK=OK").Field("Location"), "/");
    const std::string page = Get(fPort, Link(list, " Href=\"", "/Zvdisprec/6/")).body;
    const size_t message = page.find("has been deleted");
    EXPECT_NE(message, page.npos) << page;
    // A search from behind the first message must find no second one.
    EXPECT_EQ(page.find("has been deleted", message + 1), page.npos) << page;
  });
}

// His method goes on, as behind Cancel.
TEST_F(WebSessionTest, TellsThatARecordIsNotDeleted) {
  const ServerProcess server(fDatabase);
  const ClientRun run = Play(server, [&](pid_t) {
    const WebReply first = Open("/ZvMETHOD/Edit/7"), second = Open("/ZvMETHOD/Edit/7");
    // Deleting takes two steps, the button of the form and the OK of the question. The form's
    // method goes on only after the second.
    const auto deleteFrom = [&](const WebReply& page) {
      const WebReply question = Post(fPort, ActionOf(page), "ZvVar.bDelete=Delete");
      return Post(fPort, ActionOf(question), "ZvVar.bOK=OK");
    };
    // A deleted record ends the form with OK = 0, so the methods can't take it for a stored one.
    EXPECT_EQ(deleteFrom(first).body, "OK 0");
    // The second form is still open for a record that is gone. The failure is shown as a page that
    // has to be confirmed, and it is written to the program's log as well.
    const WebReply refused = deleteFrom(second);
    EXPECT_NE(refused.body.find("or has deleted it"), refused.body.npos) << refused.body;
    EXPECT_EQ(Post(fPort, ActionOf(refused), "ZvVar.bOK=OK").body, "OK 0");
  });
  EXPECT_NE(run.errors.find("Edit: Modify record([Companies]): "), std::string::npos) << run.errors;
}

TEST_F(WebSessionTest, TellsAtOnceThatAListedRecordIsNotStored) {
  ServerProcess server(fDatabase);
  const ClientRun run = Play(server, [&](pid_t) {
    WebReply page = Get(fPort, Link(Open("/ZvMETHOD/WebList"), " Href=\"", "/Zvdisprec/6/"));
    // From here on the server refuses with the given error until the empty text lifts it again.
    // The visitor must learn of it in the reply to his OK, with the form still open.
    server.Refuse("4 -10605");
    page = Post(fPort, ActionOf(page), "ZvField-1-2=Typed&ZvVar.bOK=OK");
    EXPECT_NE(page.body.find("read or write"), page.body.npos) << page.body;
    server.Refuse("");
    page = Post(fPort, ActionOf(page), "ZvField-1-2=Typed&ZvVar.bOK=OK");
    // Stored at the second try, the record gives way to the list, where the next company shows,
    // and the old message is gone.
    EXPECT_NE(page.body.find("Firm 008"), page.body.npos) << page.body;
    EXPECT_EQ(page.body.find("read or write"), page.body.npos) << "it is stored";
  });
  EXPECT_NE(run.errors.find("WebList: "), std::string::npos) << run.errors;
  server.Stop();
  EXPECT_NE(server.Dump().find("(7, \"Typed\""), std::string::npos);
}

// Without a home page, and where each visitor has a session.
TEST_F(WebSessionTest, BeginsWithTheMenusOfTheDatabase) {
  fDatabase +=
      "resource 'wcgi' -101 hex 00000000\n"
      "resource 'MEPI' 501 hex "
      "00000000000000140014001102FF0C00FFFE00000048000000480000000000000014001400000000"
      "0001000A00000000001400140031000000000014001400FF\n";
  // The 13 characters are the name index.shtml and its two quotes. With an empty name there is no
  // home page, and the menus are shown at the root.
  fDatabase.replace(fDatabase.find("\"index.shtml\""), 13, "\"\"");
  Serve(ServerProcess(fDatabase), [&](pid_t) {
    const WebReply menus = Open("/");
    EXPECT_NE(menus.body.find(">Count</A>"), menus.body.npos) << menus.status << menus.body;
    EXPECT_EQ(menus.body.find(">Tables</A>"), menus.body.npos) << "it runs no method";
    // The number at the end of the picture's address is that of the resource added above.
    const std::string picture = Link(menus, "SRC=\"", "/Zvimg/Zvmbarpict/501");
    EXPECT_TRUE(Get(fPort, picture).body.starts_with("\xFF\xD8\xFF")) << menus.body;
    KeepPictureOf(fPort, "/", "web_menus");
    const WebReply count = Get(fPort, Link(menus, "Href=\"", "/Zvmenu/"));
    EXPECT_NE(count.body.find("120 firms"), count.body.npos) << count.body;
    // The same link is followed twice and must give the same reply.
    EXPECT_EQ(Get(fPort, Link(menus, "Href=\"", "/Zvmenu/")).body, count.body) << "a double click";
    const WebReply again = Post(fPort, ActionOf(count), "ZvVar.bOK=OK");
    EXPECT_NE(again.body.find(">Count</A>"), again.body.npos) << again.body;
  });
}

// The item that he has seen may stand for another method by now.
TEST_F(WebSessionTest, MenusThatADesignerHasChangedShowAgain) {
  AddMethod("Other", "Send HTML text(\"other\")\n");
  fDatabase += "resource 'wcgi' -101 hex 00000000\n";
  // Replaces the 13 characters of the quoted file name with an empty one, so that the root shows
  // the menus.
  fDatabase.replace(fDatabase.find("\"index.shtml\""), 13, "\"\"");
  const ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    const WebReply menus = Open("/");
    // The designer gives the item another method while the visitor's page is open. That page was
    // made before the change, and its link is used only afterwards.
    ExpectCleanRun(server, R"steps(
      wait "Companies: 120 of 120"
      menu 1702 1
      wait "Explorer"
      menu 162 3
      wait "Toolkit: Menus"
      click obj "lCurMBar4" "Count"
      click obj "vProc9"
      key cmd+a
      type "Other"
      key tab
      idle 20
      key cmd+q
    )steps");
    // The old link must not run the new method unseen. The menus come again, and only the link in
    // that fresh page leads to "other".
    const WebReply changed = Get(fPort, Link(menus, "Href=\"", "/Zvmenu/"));
    ASSERT_NE(changed.body.find(">Count</A>"), changed.body.npos) << changed.body;
    EXPECT_EQ(Get(fPort, Link(changed, "Href=\"", "/Zvmenu/")).body, "other");
  });
}

TEST_F(WebSessionTest, SearchesForWhatTheVisitorChooses) {
  AddMethod("Find",
            "Query editor([Companies])\nSend HTML text(Number to text(Records in "
            "selection([Companies])))\n");
  Serve(ServerProcess(fDatabase), [&](pid_t) {
    WebReply editor = Open("/ZvMETHOD/Find");
    // Three incomplete searches: nothing at all, a field and a value without a comparison, and a
    // value alone. Each brings the editor back with a message.
    for (const char* part : {"", "ZvVar.field1=3&ZvVar.val1=x&", "ZvVar.val1=x&"}) {
      editor = Post(fPort, ActionOf(editor), part + std::string("ZvVar.bOK=Search"));
      ASSERT_NE(editor.body.find("Choose a field"), editor.body.npos) << part << editor.body;
    }
    // The value decodes to "Firm 00@", which fits the names from Firm 001 to Firm 009, so nine
    // records are found.
    EXPECT_EQ(Post(fPort, ActionOf(editor),
                   "ZvVar.field1=3&ZvVar.comp1=2&ZvVar.val1=Firm+00%40&ZvVar.bOK=Search")
                  .body,
              "9");
  });
}

TEST_F(WebSessionTest, AMethodWaitsWithItsPage) {
  ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    const WebReply page = Open("/ZvMETHOD/Tour/begin");
    EXPECT_NE(page.body.find(">/begin<"), page.body.npos) << page.status << page.body;
    const std::string leave = Link(page, "HREF=\"", "");
    ASSERT_TRUE(leave.starts_with("/%23%23")) << leave;
    // The search for the slash begins at 1 to pass over the first character, so this is the part
    // of the address that names the session.
    const std::string session = leave.substr(0, leave.find('/', 1));
    EXPECT_EQ(Get(fPort, session + "/").body, page.body) << "loaded again";
    // A page often asks for files that don't exist. These requests get their 404 and must neither
    // wake the waiting method nor replace the page it has shown.
    EXPECT_EQ(Get(fPort, session + "/missing.html").status, 404);
    EXPECT_EQ(Get(fPort, session + "/missing.png").status, 404);
    EXPECT_EQ(Get(fPort, session + "/").body, page.body) << "what is missing takes no page's place";
    // Another method shows its page in the place of the first one, which waits all the same.
    EXPECT_EQ(Get(fPort, session + "/ZvMETHOD/Visit/x").status, 200);
    // Only the link to Leave lets the method go on, even after another method has shown its page
    // in the same session.
    const WebReply form = Get(fPort, leave);
    EXPECT_NE(form.body.find("Value=\"Firm 007\""), form.body.npos) << form.status << form.body;
  });
}

// Neither with what the next one stores, nor in the way of others.
TEST_F(WebSessionTest, NothingStaysOfAMethodThatHasFailed) {
  // Stores a company and then a person in one transaction, and the number of the person comes from
  // the address. With a number that is taken, the second record fails, and the company has to
  // disappear with it.
  AddMethod("TakeOrder",
            "Start transaction\nCreate record([Companies])\n"
            "[Companies]ID:=Sequence number([Companies])\n[Companies]Name:=\"Order \"+$1\n"
            "Save record([Companies])\nCreate record([People])\n"
            "[People]ID:=Text to number(Subtext($1;2))\nSave record([People])\n"
            "Validate transaction\nSend HTML text(\"stored \"+Number to text(OK))\n");
  // Changes the eighth company without storing it and then fails. Neither the changed notes nor
  // the hold on the record may be left for the next method.
  AddMethod("Spoil",
            "Query([Companies];[Companies]ID;=;8)\n[Companies]Notes:=\"spoilt\"\n$sum:=\"a\"+1\n");
  // Stops with the transaction still open, though without an error. That counts as not validated,
  // so "Sold" must not be in the data.
  AddMethod("Sell",
            "Start transaction\nQuery([Companies];[Companies]ID;=;9)\n[Companies]Name:=\"Sold\"\n"
            "Save record([Companies])\nSend HTML text(\"Sold out\")\nStop method\n");
  ServerProcess server(fDatabase);
  const ClientRun run = Play(server, [&](pid_t) {
    // All the calls run in the session of one waiting page, so each of them meets what the one
    // before has left.
    const std::string link = Link(Open("/ZvMETHOD/Tour/begin"), "HREF=\"", "/%23%23");
    const std::string call = link.substr(0, link.find('/', 1)) + "/ZvACTION/";
    EXPECT_EQ(Get(fPort, call + "TakeOrder/2").status, 500) << "somebody has this number";
    EXPECT_EQ(Get(fPort, call + "TakeOrder/9001").body, "stored 1");
    EXPECT_EQ(Get(fPort, call + "Spoil").status, 500);
    // Another visitor stores the eighth company, which he couldn't if the failed method still held
    // it.
    EXPECT_EQ(Post(fPort, ActionOf(Open("/ZvMETHOD/Edit/8")), "ZvField-1-2=Free&ZvVar.bOK=OK").body,
              "OK 1");
    EXPECT_EQ(Get(fPort, call + "Sell").body, "Sold out");
    // If the transaction of Sell were still open, this order would be stored inside it and be lost
    // with it. Both good orders therefore have to be in the dump.
    EXPECT_EQ(Get(fPort, call + "TakeOrder/9002").body, "stored 1");
  });
  EXPECT_NE(run.errors.find("Spoil: $sum"), std::string::npos) << run.errors;
  server.Stop();
  const std::string dump = server.Dump();
  for (const char* stored : {"Order /9001", "Order /9002", "\"Free\""})
    EXPECT_NE(dump.find(stored), dump.npos) << stored;
  for (const char* dropped : {"Order /2", "spoilt", "\"Sold\""})
    EXPECT_EQ(dump.find(dropped), dump.npos) << dropped;
}

// Pages that lie beside each other find each other, whatever address has led to the first one.
TEST_F(WebSessionTest, LinksLeadToWhatLiesBesideThePage) {
  AddMethod("ShowPage", "Send HTML file(\"help/one.shtml\")\n");
  const ServerProcess server(fDatabase);
  std::filesystem::create_directory(WebFolder() + "/help");
  // Three kinds of addresses: a page beside this one, with a query and an anchor, a picture one
  // folder up, and a link for which no file lies beside the page.
  std::ofstream(WebFolder() + "/help/one.shtml")
      << "<A HREF=\"two.shtml?a=b#c\">two</A><IMG SRC=\"../firms.png\"><A HREF=\"Visit/x\">";
  std::ofstream(WebFolder() + "/help/two.shtml") << "second";
  Serve(server, [&](pid_t) {
    const WebReply page = Open("/ZvMETHOD/ShowPage");
    const std::string next = Link(page, "HREF=\"", "/%23%23");
    EXPECT_TRUE(next.ends_with("/help/two.shtml?a=b#c")) << page.body;
    // The anchor is for the browser and isn't sent to a server, so it is cut off first.
    EXPECT_EQ(Get(fPort, next.substr(0, next.find('#'))).body, "second");
    for (const char* kept : {"SRC=\"/firms.png\"", "HREF=\"Visit/x\""})
      EXPECT_NE(page.body.find(kept), page.body.npos) << kept << page.body;
  });
}

TEST_F(WebSessionTest, AMethodGoesOnBehindItsLastPage) {
  // The True marks the page as the last one: the method doesn't wait for an answer to it, so it
  // stores its person right away, with OK still 1.
  AddMethod("Bye",
            "Send HTML text(\"<A HREF=\\\"/ZvACTION/WebFirm/7\\\">\";True)\n"
            "Create record([People])\n[People]Name:=\"after \"+Number to text(OK)\n"
            "Save record([People])\n");
  ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    const std::string begun = Get(fPort, "/ZvMETHOD/Bye").Field("Location");
    // The address is fetched in two steps to compare the body as a whole: with no session to stay
    // in, the link has to be left as it was written.
    EXPECT_EQ(Get(fPort, begun).body, "<A HREF=\"/ZvACTION/WebFirm/7\">");
    EXPECT_NE(Get(fPort, begun.substr(0, begun.find('/', 1)) + "/").status, 200) << "it is over";
  });
  server.Stop();
  EXPECT_NE(server.Dump().find("after 1"), std::string::npos);
}

// Its method runs no second time, which would pass over all its pages but the last one.
TEST_F(WebSessionTest, ShowsAWaitingPageAgainWhenItIsLoadedAgain) {
  // vRuns counts how often the method has begun, and each page shows the number. "one, 1" and
  // "two, 1" therefore come from a single run. The paragraph of class "own" marks the second link,
  // so that a test can tell it from the first.
  AddMethod("Steps",
            "Declare longint(vRuns)\nvRuns:=vRuns+1\n$next:=\"<A HREF=\\\"/ZvMETHOD/Leave\\\">\"\n"
            "Send HTML text($next+\"one, \"+Number to text(vRuns)+\"</A>"
            "<P Class=\\\"own\\\"><A HREF=\\\"/ZvMETHOD/Steps\\\">anew</A>\")\n"
            "Send HTML text($next+\"two, \"+Number to text(vRuns)+\"</A>\")\n");
  ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    const std::string address = Get(fPort, "/ZvMETHOD/Steps").Field("Location");
    const WebReply first = Get(fPort, address);
    EXPECT_NE(first.body.find("one, 1<"), first.body.npos) << first.body;
    EXPECT_EQ(Get(fPort, address).body, first.body);
    const WebReply second = Get(fPort, Link(first, "HREF=\"", "/%23%23"));
    EXPECT_NE(second.body.find("two, 1<"), second.body.npos) << second.body;
    // The address that showed the first page now shows the second, as the method has gone on and
    // can't return.
    EXPECT_EQ(Get(fPort, address).body, second.body) << "he has gone back";
    // This link names the method itself, which has to start a new run, so the number becomes 2.
    const WebReply anew = Get(fPort, Link(first, "\"own\"><A HREF=\"", "/%23%23"));
    EXPECT_NE(anew.body.find(", 2<"), anew.body.npos) << "a link to the method itself" << anew.body;
  });
}

TEST_F(WebSessionTest, RunsAMethodOnceForAClick) {
  // The counter lives in the session, and the delay keeps the method busy long enough for a second
  // click to arrive while it runs.
  AddMethod("AddOne",
            "Declare longint(vRuns)\nvRuns:=vRuns+1\nDelay process(Current process;30)\n"
            "Send HTML text(Number to text(vRuns))\n");
  ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    const WebReply form = Open("/ZvMETHOD/Edit/7");
    const std::string session = SessionOf(form);
    // The form is opened and cancelled only to get a session, in which no form is left that would
    // be in the way.
    ASSERT_EQ(Post(fPort, ActionOf(form), "ZvVar.bCancel=Cancel").body, "OK 0");
    const std::string link = session + "/ZvMETHOD/AddOne";
    // Browsers add this header when a page is loaded again. It is what sets a reload, which
    // repeats the reply, apart from a click on the same link, which runs the method once more.
    const auto loadAgain = [&] {
      return ReadReply(Exchange(fPort, "GET " + link + " HTTP/1.1\r\nHost: localhost\r\n" +
                                           "Cache-Control: max-age=0\r\n\r\n"));
    };
    EXPECT_EQ(Get(fPort, link).body, "1");
    EXPECT_EQ(loadAgain().body, "1");
    EXPECT_EQ(loadAgain().body, "1");
    EXPECT_EQ(Get(fPort, link).body, "2") << "clicked again";
    // The first request is sent but its reply isn't read yet. The second one arrives during the
    // delay and must join the same run, so that both get 3.
    const SilentVisitor first(fPort, "GET " + link + " HTTP/1.1\r\nHost: localhost\r\n\r\n");
    EXPECT_EQ(Get(fPort, link).body, "3") << "a double click";
    EXPECT_EQ(ReadReply(ExchangeOver(first.Socket(), {})).body, "3");
  });
}

TEST_F(WebSessionTest, TellsMethodsThatTheirVisitorHasGone) {
  // The page is sent and its visitor doesn't come back within the time limit. The method then goes
  // on with OK = 0 and writes that down in a new person, which is all that can be seen from
  // outside.
  AddMethod("Wait",
            "Set web time out(2)\nSend HTML text(\"Wait\")\nCreate record([People])\n"
            "[People]Name:=\"gone: \"+Number to text(OK)\nSave record([People])\n");
  AddMethod("CountPeople", "Send HTML text(Number to text(Records in table([People])))\n");
  ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    // A new person is the sign that the method has gone on. Stopping the server earlier would end
    // the wait before the record is made.
    const auto countPeople = [&] { return Get(fPort, "/ZvACTION/CountPeople").body; };
    const std::string before = countPeople();
    EXPECT_NE(Open("/ZvMETHOD/Wait").body.find("Wait"), std::string::npos);
    for (const Patience patience; countPeople() == before && patience.Lasts();)
      std::this_thread::sleep_for(std::chrono::milliseconds(100));
  });
  server.Stop();
  EXPECT_NE(server.Dump().find("gone: 0"), std::string::npos);
}

TEST_F(WebSessionTest, GoesOnWhenAVisitorLeavesAMessageUnanswered) {
  AddMethod("Hurry", "Set web time out(2)\nSend HTML text(\"\")\n");
  Serve(ServerProcess(fDatabase), [&](pid_t) {
    // Holds the seventh company by an entry that was refused, so that the next visitor gets a
    // message in place of a form.
    Post(fPort, ActionOf(Open("/ZvMETHOD/Edit/7")), "ZvField-1-3=x&ZvVar.bOK=OK");
    // The short limit is set only after the first form is open and before the next visitor comes,
    // as it is his message that is to run out of time.
    Get(fPort, "/ZvACTION/Hurry");
    const WebReply message = Open("/ZvMETHOD/WebEdit/7");
    EXPECT_NE(message.body.find("is working on this record"), message.body.npos) << message.body;
    WaitUntilASessionEnds();
    // An ordinary request has to be answered afterwards, so nothing may still be waiting for the
    // message to be confirmed.
    EXPECT_EQ(Get(fPort, "/ZvACTION/WebFirm/7").status, 200);
  });
}

TEST_F(WebSessionTest, SendsWhatMethodsWritePieceByPiece) {
  // The first piece brings a header and, after an empty line, the beginning of the body. Together
  // with the second piece, the body is "one two".
  AddMethod("Pieces",
            "vName:=\"Ann\"\n"
            "Send HTTP data(\"X-Who: \"+vName+Character(13)+Character(13)+\"one \")\n"
            "Send HTTP data(\"two\")\n");
  // Fails after its first piece. The reply has to be a 500, so a piece may not go out before the
  // method has ended.
  AddMethod("Half", "Send HTTP data(\"one \")\n$sum:=\"a\"+1\n");
  AddMethod("Whole", "Send HTTP data(\"one\")\nStop method\n");
  AddMethod("Nothing", "Send HTTP data(\"\")\n");
  AddMethod("Photos",
            "$quote:=Character(34)\n"
            "Send HTML text(\"<img src=\"+$quote+\"/ZvACTION/Nothing\"+$quote+\">\")\n");
  // Begins with an empty piece. That must not count as the end of the headers, so the type given
  // in the second piece still applies.
  AddMethod("Late",
            "$end:=Character(13)+Character(10)\nSend HTTP data(\"\")\n"
            "Send HTTP data(\"Content-Type: text/plain\"+$end+$end+\"late\")\n");
  const ServerProcess server(fDatabase);
  Play(server, [&](pid_t) {
    EXPECT_EQ(Get(fPort, "/ZvACTION/Half").status, 500) << "nobody takes it for the whole";
    EXPECT_EQ(Get(fPort, "/ZvACTION/Whole").body, "one");
    EXPECT_EQ(Get(fPort, "/ZvACTION/Nothing").status, 200);
    const WebReply page = Open("/ZvMETHOD/Photos");
    // The page waits in its session when the picture is asked for. A method that sends nothing has
    // to give an empty reply there, and not the waiting page once more.
    EXPECT_EQ(Get(fPort, Link(page, "src=\"", "")).body, "") << "nor the page around it";
    EXPECT_EQ(Get(fPort, "/ZvACTION/Late").Field("Content-Type"), "text/plain");
    const WebReply reply = Open("/ZvMETHOD/Pieces");
    EXPECT_EQ(reply.body, "one two");
    EXPECT_EQ(reply.Field("X-Who"), "Ann");
    EXPECT_EQ(Get(fPort, "/ZvMETHOD/Report").status, 404) << "it is not for the web";
  });
}

TEST_F(WebSessionTest, SaysWhenNothingCanBeStored) {
  ServerProcess server(fDatabase);
  Play(server, [&](pid_t) {
    const std::string action = ActionOf(Open("/ZvMETHOD/WebEdit/7"));
    // The server is killed while the form is open, without a proper end. The session lives in the
    // program that publishes the database, so it is still there, but its ties to the server are
    // broken.
    server.Kill();
    server.Restart();
    const WebReply page = Post(fPort, action, "ZvField-1-2=Typed&ZvVar.bOK=OK");
    for (const char* shown : {"is not stored", "Value=\"Typed\""})
      EXPECT_NE(page.body.find(shown), page.body.npos) << shown << page.body;
    // The form can't be saved any more, so the visitor leaves it and is sent to where he began.
    // With his cookie, the entry is waiting in the new form.
    const WebReply end = Post(fPort, ActionOf(page), "ZvField-1-2=Typed&ZvVar.bCancel=Cancel");
    ASSERT_EQ(end.Field("Location"), "/ZvMETHOD/WebEdit/7") << end.body;
    const WebReply again = Open(end.Field("Location"), fCookie);
    for (const char* shown : {"is not stored yet", "Value=\"Typed\""})
      EXPECT_NE(again.body.find(shown), again.body.npos) << shown << again.body;
    // The box wasn't in what he sent, so it was off there, and the new form must not show it
    // checked.
    EXPECT_EQ(again.body.find("Name=\"ZvField-1-6\" checked"), again.body.npos) << "left off";
    EXPECT_EQ(Post(fPort, ActionOf(again), "ZvField-1-2=Typed&ZvVar.bOK=OK").status, 302);
  });
  server.Stop();
  EXPECT_NE(server.Dump().find("(7, \"Typed\""), std::string::npos);
}

// The program's own screen may have nobody before it, and everybody would wait.
TEST_F(WebSessionTest, CancelsDialogsThatOnlyTheScreenCanShow) {
  // Both commands would open a dialog on the screen. They have to return at once as if cancelled,
  // which gives OK = 0.
  AddMethod("Choose", "$file:=Select document\nPrint settings\n" + kTellOK);
  Serve(ServerProcess(fDatabase), [&](pid_t) {
    const WebReply page = Open("/ZvMETHOD/WebEdit/7");
    // These buttons lead to such dialogs and are left out of the page altogether.
    for (const char* button : {"Export", "Sheet", "Statement", "Ask"})
      EXPECT_EQ(page.body.find("ZvVar.b" + std::string(button)), page.body.npos) << button;
    EXPECT_EQ(Call(page, "Choose").body, "OK 0");
  });
}

TEST_F(WebSessionTest, FreesTheRecordOfWhoHasGone) {
  // Undoes the short limit that EditAlways has set, so that the sessions begun afterwards don't
  // end during the test.
  AddMethod("WaitAgain", "Set web time out(600)\nSend HTML text(\"\")\n");
  ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    const WebReply left = Open("/ZvMETHOD/EditAlways");
    // Copied now, because the next Open() replaces it with the cookie of another session.
    const std::string cookie = fCookie;
    WaitUntilASessionEnds();
    Get(fPort, "/ZvACTION/WaitAgain");
    const WebReply page = Open("/ZvMETHOD/Edit/7");
    // The form of the visitor who left was in an endless loop. That another one can store the
    // company shows that its record has been released.
    EXPECT_EQ(Post(fPort, ActionOf(page), "ZvField-1-2=Free&ZvVar.bOK=OK").body, "OK 1");
    // He comes back after all: his entries are there, in a form that opens anew.
    constexpr char kEntered[] = "ZvField-1-4=12&ZvVar.bOK=OK";
    const WebReply late = Post(fPort, ActionOf(left), kEntered, fCookie);
    ASSERT_EQ(late.Field("Location"), "/ZvMETHOD/EditAlways") << late.body;
    EXPECT_EQ(late.Field("Set-Cookie"), cookie) << "another window has had a session since";
    // Without any cookie, the same late entry gets none back, so nobody but the visitor with a
    // session can reach it.
    EXPECT_EQ(Post(fPort, ActionOf(left), kEntered).Field("Set-Cookie"), "")
        << "who follows a link from elsewhere would get the entries of whoever made it";
    const WebReply again = Open(late.Field("Location"), cookie);
    // The new form has the name that was stored in the meantime, with his own phone on top of it.
    for (const char* shown : {"Value=\"Free\"", "Value=\"12\"", "is not stored yet"})
      EXPECT_NE(again.body.find(shown), again.body.npos) << shown << again.body;
  });
  server.Stop();
  EXPECT_NE(server.Dump().find("(7, \"Free\""), std::string::npos);
}

// A list looks the same whether a record was stored or not.
TEST_F(WebSessionTest, KeepsWhatWasEnteredInARecordOfAList) {
  AddMethod("Time",
            "Set web time out(Text to number(Subtext($1;2)))\n"
            "Send HTML text(\"\")\n");
  Serve(ServerProcess(fDatabase), [&](pid_t) {
    // A short limit for the session that is to end, and 600 below for those that have to last. The
    // method drops the slash from $1 before it reads the number.
    Get(fPort, "/ZvACTION/Time/2");
    const auto row = [&](const WebReply& list, const std::string& place) {
      return Get(fPort, Link(list, " Href=\"", "/Zvdisprec/" + place + "/"));
    };
    const WebReply left = row(Open("/ZvMETHOD/WebList"), "6");
    const std::string cookie = fCookie;
    WaitUntilASessionEnds();
    Get(fPort, "/ZvACTION/Time/600");
    const WebReply late = Post(fPort, ActionOf(left), "ZvField-1-4=12&ZvVar.bOK=OK");
    // He sent a record but gets the list he came from. As the list can't show that the entry is
    // missing, a message has to say so.
    WebReply list = Open(late.Field("Location"), cookie);
    EXPECT_NE(list.body.find("is not stored"), list.body.npos) << list.body;
    // Opening and leaving another company must not use up the entry that is kept for the seventh.
    list = Post(fPort, ActionOf(row(list, "2")), "ZvVar.bCancel=Cancel");
    const WebReply again = row(list, "6");
    EXPECT_NE(again.body.find("Value=\"12\""), again.body.npos) << again.body;
    list = Post(fPort, ActionOf(again), "ZvField-1-4=12&ZvVar.bOK=OK");
    // Once the entry is stored, the reminder disappears from the list.
    EXPECT_EQ(list.body.find("is not stored"), list.body.npos) << list.body;
  });
}

// Browsers tell when they leave a page, and when they show an older one again. A session that its
// visitor has left ends as soon as he begins another one.
TEST_F(WebSessionTest, StaysWithWhoGoesBackToAnOlderPage) {
  Serve(ServerProcess(fDatabase), [&](pid_t) {
    // The addresses stand in quotes in the page's script, so the mark is a single quote character.
    // The reply 204 has no content, as the browser shows nothing for it.
    const auto tell = [&](const std::string& what, const WebReply& page) {
      EXPECT_EQ(Post(fPort, Link(page, "\"", what), "").status, 204) << page.body;
    };
    constexpr const char* kSteps[] = {"goes back", "goes back and leaves", "sends an old page"};
    // Each round is a visitor with two pages of one form. He has left the newest, and then he goes
    // back to the older one, goes back and leaves that one too, or sends the older one.
    for (int step = 0; step < 3; ++step) {
      const WebReply older = Open("/ZvMETHOD/Edit/" + std::to_string(step + 1));
      const std::string cookie = fCookie;
      const WebReply newest = Post(fPort, ActionOf(older), "ZvField-1-3=x&ZvVar.bOK=OK");
      tell("/ZvLEFT/", newest);
      if (step < 2)
        tell("/ZvBACK/", older);
      else
        EXPECT_EQ(Post(fPort, ActionOf(older), "ZvVar.bOK=OK").body.find("Value="),
                  std::string::npos);
      if (step == 1) tell("/ZvLEFT/", older);
      // Begins another session with the cookie of the first, which is the moment when a session
      // that was left is ended.
      Open("/ZvMETHOD/Edit/7", cookie);
      const std::string place = SessionOf(newest);
      const bool isThere =
          Get(fPort, place + "/").body.find("\"ZvField-1-3\"") != std::string::npos;
      // Only in the second round are both pages left, so this is the only session that may be
      // gone; the other two must still show their form.
      EXPECT_EQ(isThere, step != 1) << "who " << kSteps[step];
    }
  });
}

// Nobody would tell those that begin in the meantime to end.
TEST_F(WebSessionTest, StopsWhileVisitorsBeginSessions) {
  // The shared counter of the loop can be read from outside. After five rounds it stands at 6,
  // which is what the test waits for.
  AddMethod("Restart",
            "For (<>rounds;1;5)\nStop web server\nStart web server\n"
            "Delay process(Current process;20)\nEnd for\n");
  AddMethod("Begin", "$number:=New process(\"Restart\";0)\n");
  AddMethod("Rounds", "Send HTML text(Number to text(<>rounds))\n");
  const ServerProcess server(fDatabase);
  // Declared behind the server, so the threads are destroyed first: a jthread asks its function to
  // stop and then waits for it.
  std::vector<std::jthread> visitors;
  Serve(server, [&](pid_t) {
    for (int i = 0; i < 8; ++i)
      visitors.emplace_back([this](const std::stop_token& end) {
        while (!end.stop_requested()) {
          Get(fPort, "/ZvMETHOD/Edit/7");
          std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
      });
    // Begin only starts the restarts in a process of their own and returns, so that this request
    // isn't part of what they stop.
    Get(fPort, "/ZvACTION/Begin");
    const auto rounds = [&] { return Get(fPort, "/ZvACTION/Rounds").body; };
    const Patience patience;
    // While the web server is down, the request brings no "6", and the loop simply asks again. If
    // a stop waited for ever, the number would not get there.
    while (rounds() != "6" && patience.Lasts())
      std::this_thread::sleep_for(std::chrono::milliseconds(100));
    EXPECT_TRUE(patience.Lasts());
  });
}

TEST_F(WebSessionTest, DropsWhatIsCancelled) {
  ServerProcess server(fDatabase);
  Serve(server, [&](pid_t) {
    const WebReply page = Open("/ZvMETHOD/Edit/7");
    EXPECT_EQ(Post(fPort, ActionOf(page), "ZvField-1-2=Changed&ZvVar.bCancel=Cancel").body, "OK 0");
    // Visit stores the company that the session still has loaded. After Cancel, that must be the
    // stored one, or the dropped name would get into the data this way.
    EXPECT_EQ(Call(page, "Visit/x").body, "Firm 007") << "nor does a later method save it";
    std::string stranger = ActionOf(page);
    // Changes one bit of the character before the last dot, so the address names a session that
    // differs in a single character. It must not lead to the form.
    stranger[stranger.rfind('.') - 1] ^= 1;
    EXPECT_EQ(Post(fPort, stranger, "ZvVar.bOK=OK").body.find("Firm 007"), std::string::npos);
    Open("/ZvMETHOD/Edit/8");  // and leaves it there when the program ends
  });
  server.Stop();
  // Reading the data only after the stop covers both ways in: the method that stored the company
  // and the end of the program with a form still open.
  EXPECT_EQ(server.Dump().find("Changed"), std::string::npos);
}

}  // namespace
}  // namespace zv
