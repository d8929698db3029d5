// The design environment beside the user's, with a small editor of the test's own.

#include <fstream>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/tables.h"
#include "design/common/design_change.h"
#include "design/common/design_commands.h"
#include "design/common/design_process.h"
#include "design/common/name_search.h"
#include "design/common/stored_forms.h"
#include "design/common/stored_methods.h"
#include "design/formeditor/form_paper.h"
#include "design/formeditor/form_storage.h"
#include "design/toolkit/user_edits.h"
#include "design/wizard/sample_store.h"
#include "forms/model/layout/form_layout.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/scheduler/window_table.h"
#include "lang/tokens/line_tokenizer.h"
#include "lang/tokens/token_text.h"
#include "net/link/connect_flow.h"
#include "platform/base/text_memory.h"
#include "platform/ui/ui_windows.h"
#include "plugins/host_entry.h"
#include "resources/design/toolkit.h"
#include "resources/users/access.h"
#include "shell/app_window.h"
#include "shell/design_host.h"
#include "shell/design_windows.h"
#include "tests/app/client_process.h"
#include "tests/app/program_fixture.h"
#include "tests/app/sample_server.h"
#include "tests/lang/interp/process/test_dialogs.h"
#include "tests/support/test_places.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/graphics/printing/stored_print_record.h"
#include "users/access/security_token.h"
#include "users/access/user_tables.h"
#include "users/access/users_document.h"
#include "zvservices.h"

namespace zv {
namespace {

// Runs the design environment in a live client against a sample server, and checks what is stored
// after changes, undo and redo. The first tests hand a lambda to RunApplication and call design
// functions there, or post a command that the design process takes up while the test yields. A
// small editor, registered for method code when the fixture is set up, records in static fields
// what it is told, so that tests can read this without holding the editor. The script tests at the
// end feed clicks and keys to a client instead, and several stop the server afterwards to look
// into its dump.
constexpr ResType kMethodCode = "CCZv"_4;

// Shows a method in a window and adds a comment to it.
class SmallEditor final : public DesignDocument {
 public:
  // Serves as the opener that RegisterEditor is given. The new object has no owner to delete it:
  // Close() does that itself.
  static DesignDocument* Open(int16_t id, const DesignOwner&) { return new SmallEditor(id); }

  WindowRef GetWindow() override { return fWindow; }
  bool IsChanged() override { return fIsChanged; }
  // SaveMethodCode answers 0 when it has stored the code, so a failure leaves fIsChanged true and
  // makes this return false. A document without changes counts as saved even while gRefusesToSave
  // is set.
  bool Save() override {
    if (fIsChanged && !gRefusesToSave) fIsChanged = SaveMethodCode(*fMethod.code) != 0;
    return !fIsChanged;
  }
  // A failed save returns before anything is torn down, so the window and the loaded code stay
  // usable. After true the object is gone, and no caller may touch its pointer again.
  bool Close(bool saves) override {
    if (saves && !Save()) return false;
    CloseProcessWindow(fWindow);
    UnloadPseudoResource(kMethodCode, id);
    delete this;
    return true;
  }
  // Only the paste command is taken, and it stands for any edit by the user: it appends one
  // comment line to the code in memory. Nothing is stored until Save() runs.
  bool DoCommand(int32_t command) override {
    if (command != kPasteDesignCommand) return false;
    OwnedHandle line = NewTokenStream();
    TokenizeLine({}, line.get(), "` changed");
    fMethod.code->lines.push_back(std::move(line));
    // The assignment is meant: it marks the change and at the same time returns true for a command
    // that was handled.
    return fIsChanged = true;
  }
  void StoredObjectChanged(ResourceChange change) override { gLastChange = change; }
  void Reveal(const ObjectPlace& place) override { gRevealedLine = place.line; }

  // These outlive each editor and keep their values from one test to the next, so a test that sets
  // gRefusesToSave has to set it back.
  static inline bool gRefusesToSave = false;
  static inline int gLastChange = 0, gRevealedLine = 0;

 private:
  // The code is loaded for editing, not just for reading, before the window exists. The first test
  // finds a lock owner for the method once it is open.
  explicit SmallEditor(int16_t id)
      : DesignDocument(kMethodCode, id), fMethod(LoadMethodCode(id, LoadMethodTo::kEdit)) {
    fWindow = CreateAppWindow({.content = {100, 100, 300, 400}, .title = "Method", .show = true});
    RegisterDesignWindow(fWindow, "PROC"_4, 0);
    SelectWindowEntry(fWindow);
  }

  // DoCommand() adds lines to this very copy and Save() hands it on, so it must live as long as
  // the window.
  LoadedMethod fMethod;
  WindowRef fWindow;
  bool fIsChanged = false;
};

// Reads the method anew, so the answer comes from the method store and not from an editor's own
// copy. A method that can't be loaded gives "none"; one that loads must have at least one line, as
// back() needs it.
std::string LastLine(int16_t code) {
  const LoadedMethod method = LoadMethodCode(code);
  return method.code ? TokensToText({}, method.code->lines.back().get()).text : "none";
}

// Turns the tokens back into text and ends every line with a newline, so code made from "a\rb"
// reads "a\nb\n". Spacing comes from the tokens: "Twice($1)" reads "Twice ($1)". A method that
// isn't there gives an empty string, which the tests use as the sign of a deleted one.
std::string TextOf(int16_t code) {
  std::string text;
  if (const LoadedMethod method = LoadMethodCode(code); method.code)
    for (const OwnedHandle& line : method.code->lines)
      text += TokensToText({}, line.get()).text + '\n';
  return text;
}

class DesignTest : public ProgramTest {
 protected:
  // The dialogs and the editor are put in place before a test starts its application, so the first
  // OpenObject already gets the small editor.
  void SetUp() override {
    ProgramTest::SetUp();
    InstallTestDialogs();
    RegisterEditor(kMethodCode, SmallEditor::Open);
  }

  // Gives the id of the code, not the position of the record, and 0 when no method has the name.
  // Tests compare with 0 to see that a name is gone.
  static int16_t FindCode(PView name) {
    for (const MethodRecord& method : ProjectMethods())
      if (PView(method.name) == name) return method.codeId;
    return 0;
  }
  // The design process does it, with its own event.
  template <class Condition>
  static bool Do(int32_t command, Condition isDone) {
    // Only leaves the command where the design process looks for it. Nothing has happened when
    // this line is done; the wait below yields so that the other process gets its turn, and gives
    // up at its limit.
    PendingDesignCommand() = command;
    return WaitYielding(isDone, 600);
  }
};

TEST_F(DesignTest, OpensChangesSavesAndLosesAMethodBesideTheUser) {
  const SampleServer server;
  RunApplication(server, [] {
    const int16_t code = FindCode("PhoneOf");
    ASSERT_NE(code, 0);
    // The line travels with the request and arrives in Reveal(), so the wait below ends only when
    // the editor exists and has been told its place.
    OpenObject(kMethodCode, code, {.line = 2});
    ASSERT_TRUE(WaitYielding([] { return SmallEditor::gRevealedLine == 2; }, 600));
    EXPECT_NE(GetPseudoResourceLockOwner(kMethodCode, code), 0);

    // Looks the document up on each call instead of keeping a pointer, since an editor deletes
    // itself when it closes.
    const auto isChanged = [=] { return FindDocument(kMethodCode, code)->IsChanged(); };
    EXPECT_TRUE(Do(kPasteDesignCommand, isChanged));
    EXPECT_TRUE(Do(kSaveCommand, [&] { return !isChanged(); }));
    EXPECT_EQ(LastLine(code), "` changed");

    // The method goes while its editor is open. The editor must hear of it through
    // StoredObjectChanged, which the next line waits for.
    EXPECT_TRUE(RemovePseudoResourceById(kMethodCode, code));
    EXPECT_TRUE(WaitYielding([] { return SmallEditor::gLastChange == kResourceRemoved; }, 600));

    // The user quits: what can't be saved keeps the design environment open.
    EXPECT_TRUE(Do(kPasteDesignCommand, isChanged));
    // From here Save() fails for a changed document, Close() passes that on, and LeaveDesign has
    // to stop with the document still found.
    SmallEditor::gRefusesToSave = true;
    EXPECT_FALSE(gDesignHost.LeaveDesign());
    EXPECT_NE(FindDocument(kMethodCode, code), nullptr);
    SmallEditor::gRefusesToSave = false;
    // With saving allowed again the host can leave, and no design process remains.
    EXPECT_TRUE(gDesignHost.LeaveDesign());
    EXPECT_EQ(GetDesignProcess(), 0);
  });
}

TEST_F(DesignTest, WhatAServiceTakesFollowsItsLines) {
  const SampleServer server;
  RunApplication(server, [] {
    const int16_t code = FindCode("PhoneOf");
    // Copies the bytes out while the structure file is the one in use, and gives an empty string
    // when the method has no such resource. A copy is needed because "before" is compared after
    // the resource has changed twice.
    const auto arguments = [code] {
      const StPseudoResFile structure(StructurePseudoResFile());
      const Handle stored = GetPseudoResource("PrTo"_4, code);
      return stored ? std::string(BytesOfHandle(stored)) : std::string();
    };
    const std::string before = arguments();
    const LoadedMethod method = LoadMethodCode(code, LoadMethodTo::kEdit);
    // Takes the lines out of the loaded method to build an edited version. They are never saved as
    // code; PublishArguments alone sees them, so the new declaration can show up only in the
    // arguments.
    std::vector<OwnedHandle> lines = std::move(method.code->lines);
    lines.push_back(NewTokenStream());
    TokenizeLine({}, lines.back().get(), "Declare longint($2)");
    DesignChange change("Saving");
    ASSERT_TRUE(change.Finish(PublishArguments(change, code, lines)));
    // The old bytes lose their last one, and the 20 new bytes bring their own ending. The length
    // must be given, as a plain C string would stop at the first zero, after "IN". "\0009" is a
    // zero byte followed by the character 9, since an octal escape ends after three digits.
    EXPECT_EQ(arguments(),
              before.substr(0, before.size() - 1) + std::string("IN\0Quill_arg2\0$2\0009\0\0", 20));
    EXPECT_TRUE(gDesignHistory.Undo());
    EXPECT_EQ(arguments(), before);
  });
}

TEST_F(DesignTest, MethodsAreMadeRenamedDeletedAndTakenBack) {
  const SampleServer server;
  RunApplication(server, [] {
    int16_t code = 0;
    ASSERT_TRUE(CreateMethodFromText("Twice", "$0:=$1*2", code));
    EXPECT_EQ(FindCode("Twice"), code);
    // "Twice" exists by now, so "twice" is refused too: case alone doesn't make a name different.
    EXPECT_FALSE(FaultOfMethodName("twice").IsEmpty());
    int16_t caller = 0;
    // "\r" parts the lines of the source. The name stands twice in a call and once in a comment,
    // so the checks below can tell which of them a rename touches.
    ASSERT_TRUE(CreateMethodFromText("Four times", "$0:=Twice(Twice($1))\r` Twice", caller));

    // Calls follow; comments and what the user has taken back don't.
    ASSERT_TRUE(RenameMethod(code, "Double", MethodCalls::kFollow));
    EXPECT_EQ(TextOf(caller), "$0:=Double (Double ($1))\n` Twice\n");
    // One step takes back the new name and the edited caller together, so the two can't disagree
    // in between.
    EXPECT_TRUE(gDesignHistory.Undo());
    EXPECT_EQ(TextOf(caller), "$0:=Twice (Twice ($1))\n` Twice\n");
    EXPECT_EQ(FindCode("Double"), 0);

    // Another method comes between deleting one and taking that back.
    ASSERT_TRUE(DeleteMethod(code));
    EXPECT_EQ(TextOf(code), "");
    int16_t other = 0;
    // The history now holds the deletion and then this creation. The first Undo removes "Other"
    // and only the second restores "Twice", under the same code id as before, which calls and
    // checks depend on.
    ASSERT_TRUE(CreateMethodFromText("Other", "Beep", other));
    EXPECT_TRUE(gDesignHistory.Undo());
    EXPECT_EQ(FindCode("Other"), 0);
    EXPECT_TRUE(gDesignHistory.Undo());
    EXPECT_EQ(FindCode("Twice"), code);
    EXPECT_EQ(TextOf(code), "$0:=$1*2\n");
  });
}

TEST_F(DesignTest, AllCallsFollowANewName) {
  const SampleServer server;
  RunApplication(server, [] {
    int16_t code = 0, caller = 0;
    ASSERT_TRUE(CreateMethodFromText("Twice", "$0:=$1*2", code));
    std::string calls;
    // With 600 lines in each of three callers, 1800 calls have to follow in one change. "caller"
    // is overwritten each time, so the callers are found by name afterwards.
    for (int line = 0; line < 600; ++line) calls += "$0:=Twice($1)\r";
    for (const char* name : {"Caller 1", "Caller 2", "Caller 3"})
      ASSERT_TRUE(CreateMethodFromText(name, calls, caller));
    ASSERT_TRUE(RenameMethod(code, "Double", MethodCalls::kFollow));
    for (const char* name : {"Caller 1", "Caller 2", "Caller 3"})
      EXPECT_EQ(TextOf(FindCode(name)).find("Twice"), std::string::npos) << name;
  });
}

// What names a method or a form by its name follows a new one, and comes back with the old one.
TEST_F(DesignTest, WhatNamesAnObjectFollowsItsNewName) {
  const SampleServer server;
  RunApplication(server, [] {
    int16_t code = 0, caller = 0;
    ASSERT_TRUE(CreateMethodFromText("Twice", "$0:=$1*2", code));
    // The same text stands in two places. As the argument of New process it names a method and
    // must become "Double"; as the argument of Alert it is a message and must stay "Twice".
    ASSERT_TRUE(CreateMethodFromText(
        "Runs it", "$id:=New process(\"Twice\";32000)\rAlert(\"Twice\")", caller));
    ASSERT_TRUE(RenameMethod(code, "Double", MethodCalls::kFollow));
    EXPECT_EQ(TextOf(caller), "$id:=New process(\"Double\";32000)\nAlert(\"Twice\")\n");

    const int16_t list = FindFormCalled("[People];\"Names\"");
    const TableDefinition people = FindTableOfForm(list);
    // Reads the layout anew on every call and strings together the list forms that its subforms
    // name. Answering false keeps the walk going to the next object, so several subforms are
    // gathered.
    const auto shownInCompanies = [] {
      FormLayout layout;
      std::string shown;
      FormLayout::Read(GetPseudoResource("FOZv"_4, FindFormCalled("[Companies];\"Entry\"")),
                       layout);
      ForEachObject(layout.pages, [&](const ObjectRef& object) {
        if (const auto* subform = dynamic_cast<const SubFormObject*>(object.get()))
          shown += std::string(subform->listForm.View()) + " ";
        return false;
      });
      return shown;
    };
    const std::string before = shownInCompanies();
    // Without a subform that names "Names" the checks after the rename would prove nothing, so the
    // test stops here if the sample has none.
    ASSERT_NE(before.find("Names"), before.npos) << before;
    EXPECT_GT(CountFormsWithForm(people, "Names"), 0);
    ASSERT_TRUE(RenameForm(people, list, "Short"));
    EXPECT_NE(shownInCompanies().find("Short"), before.npos) << shownInCompanies();
    // Undo has to restore the form's name and the subforms that show it, so the whole string is
    // compared and not just the one name.
    EXPECT_TRUE(gDesignHistory.Undo());
    EXPECT_EQ(shownInCompanies(), before);
  });
}

// They would call a method that is no more.
TEST_F(DesignTest, AMethodKeepsItsNameWhileMenusCantBeRead) {
  // Static, so that the lambda can use the server without capturing it.
  static const SampleServer server;
  RunApplication(server, [] {
    const int16_t code = FindCode("ExportPeople");
    // What is already in memory would answer without the server. After the purge the rename has to
    // ask, and meets the refusal.
    PurgePseudoResourcesForMemory(INT32_MAX);
    server.Refuse("24 -10605");
    EXPECT_FALSE(RenameMethod(code, "Export", MethodCalls::kFollow));
    // The refused rename must leave the old name in place, with no half of the change done. Once
    // the refusal is lifted the same call succeeds.
    EXPECT_EQ(FindCode("ExportPeople"), code);
    server.Refuse("");
    EXPECT_TRUE(RenameMethod(code, "Export", MethodCalls::kFollow));
  });
}

TEST_F(DesignTest, AMethodThatCouldNotBeReadIsSearchedTheNextTime) {
  static const SampleServer server;
  RunApplication(server, [] {
    int16_t code = 0;
    ASSERT_TRUE(CreateMethodFromText("Sweep", "` with a broom", code));
    // Proves that the method can be read before the purge, so the empty search result further down
    // can only come from the refusal.
    ASSERT_NE(TextOf(code), "");
    PurgePseudoResourcesForMemory(INT32_MAX);
    server.Refuse("24 -10605\n201 -10605");
    // A method that can't be read counts as no match for this one search. The search after it must
    // find the line, so the failure may not be remembered as "contains nothing".
    EXPECT_EQ(FindInCode("broom").size(), 0u);
    server.Refuse("");
    EXPECT_EQ(FindInCode("broom").size(), 1u);
  });
}

// A later step of the change may be refused, and its window may have what isn't stored.
TEST_F(DesignTest, AMethodStaysOpenUntilItsDeletionIsStored) {
  const SampleServer server;
  RunApplication(server, [] {
    const int16_t code = FindCode("PhoneOf");
    OpenObject(kMethodCode, code);
    ASSERT_TRUE(WaitYielding([=] { return FindDocument(kMethodCode, code) != nullptr; }, 600));
    {
      // Deleting the code succeeds as a step, but Finish gets an error as if a later step had
      // failed. It returns false, and both the document and the stored text must still be there.
      // The braces end this change before the real deletion starts.
      DesignChange change("Delete Form");
      ASSERT_EQ(DeleteMethodCode(change, code), 0);
      EXPECT_FALSE(change.Finish(kErrBusy));
    }
    EXPECT_NE(FindDocument(kMethodCode, code), nullptr);
    EXPECT_NE(TextOf(code), "");
    EXPECT_TRUE(DeleteMethod(code));
    EXPECT_EQ(FindDocument(kMethodCode, code), nullptr);
  });
}

// Else he is told that it is free, or that somebody edits it whom nobody knows.
TEST_F(DesignTest, WhoIsNotInTheGroupOfAMethodIsToldSo) {
  // This test needs its own users and a group with just one of them in it. The server outlives
  // both runs, so what the Designer stores is there when Ann signs in.
  const ServerProcess server(
      "database \"Owned\"\n"
      "table 1 \"Firms\"\n"
      "  field 1 \"ID\" longint unique\n"
      "user 1 \"Designer\" password \"secret\"\n"
      "user 2 \"Administrator\"\n"
      "user 3 \"Ann\" password \"pear\"\n"
      "group \"Chiefs\" \"Designer\"\n");
  // The login is read at startup and has to be set before each run, with the password in scrambled
  // form.
  gStartupLogin = {"Designer", ScramblePasswordText("secret")};
  RunApplication(server, [] {
    int16_t code = 0;
    ASSERT_TRUE(CreateMethodFromText("Raise", "Beep", code));
    DesignChange change("Owner");
    // Owner 1 is "Chiefs", the one group here. The Designer belongs to it, so for him the method
    // isn't somebody else's; for Ann, in the second run, it is.
    ASSERT_TRUE(change.Finish(
        ChangeMethodRecord(change, code, [](MethodRecord& method) { method.owner = 1; })));
    EXPECT_FALSE(BelongsToOthers(kMethodCode, code));
  });
  gStartupLogin = {"Ann", ScramblePasswordText("pear")};
  RunApplication(server, [] {
    const int16_t code = FindCode("Raise");
    ASSERT_NE(code, 0);
    EXPECT_TRUE(BelongsToOthers(kMethodCode, code));
    // The alert goes to the test dialogs, which keep its texts. The last one shown must carry the
    // message about the group, not the one about an editor.
    ShowAlreadyEditedAlert(kMethodCode, code);
    ASSERT_FALSE(gTestDialogs.shown.empty());
    EXPECT_EQ(gTestDialogs.shown.back().texts["mess0"], TextOf(kBelongsToOthersText));
  });
}

TEST_F(DesignTest, NamesOfMethodsMeanNothingElse) {
  const SampleServer server;
  RunApplication(server, [] {
    // Each name fails for its own reason: empty, an operator inside, a command, a keyword, a
    // method that exists, a field, a local variable, a number, and 34 characters, which is too
    // long. Spaces, underscores and digits after the first letter are fine.
    for (const char* name : {"", "a+b", "Alert", "If", "PhoneOf", "[Companies]Name", "$x", "12",
                             "a name that is longer than allowed"})
      EXPECT_FALSE(FaultOfMethodName(name).IsEmpty()) << name;
    for (const char* name : {"Count all", "X", "Tidy_up 2"})
      EXPECT_TRUE(FaultOfMethodName(name).IsEmpty()) << name;
  });
}

TEST_F(DesignTest, TheMethodsOfItsObjectsGoAndComeWithAForm) {
  const SampleServer server;
  RunApplication(server, [] {
    const TableDefinition table = GetTable(1);
    std::vector<int16_t> methods;
    int16_t form = 0;
    // Looks for the first form whose objects have methods, and stops there, so "form" and
    // "methods" belong together. The input and output forms are passed over, as a table's input
    // form can't be deleted. Id 0 means that an object has no method.
    for (int16_t i = 1; i <= table.FormCount() && methods.empty(); ++i) {
      if (i == table.Forms()->inputForm || i == table.Forms()->outputForm) continue;
      FormLayout layout;
      form = table.Form(i).id;
      FormLayout::Read(GetPseudoResource("FOZv"_4, form), layout);
      ForEachObject(layout.pages, [&](const ObjectRef& object) {
        for (const int16_t id : object->GetMethods())
          if (id != 0) methods.push_back(id);
        return false;
      });
    }
    ASSERT_FALSE(methods.empty());
    // The form and the methods of its objects go in one step, so a single Undo must bring every id
    // back.
    ASSERT_TRUE(DeleteForm(table, form));
    for (const int16_t id : methods) EXPECT_FALSE(GetPseudoResource("CCZv"_4, id)) << id;
    ASSERT_TRUE(gDesignHistory.Undo());
    for (const int16_t id : methods) EXPECT_TRUE(GetPseudoResource("CCZv"_4, id)) << id;
  });
}

// Another designer did it while the server was lost. Soon its methods' ids are those of others.
TEST_F(DesignTest, AFormThatIsStoredAgainHasItsPaperButNoLostMethods) {
  const SampleServer server;
  RunApplication(server, [] {
    const TableDefinition table = GetTable(1);
    const int16_t form = FindFormCalled("\"Products\"");
    // The editor keeps its own copy of the form, with the method ids as they were before the
    // deletion. That copy is what gets stored the second time.
    LayoutEditor editor(table, form, ReadDesignedForm(table, form).form);
    FormEdit(editor, UndoKind::kPageSetup).PageSetup() = "paper";
    ASSERT_TRUE(StoreDesignedForm(editor));
    // Counts in the stored form, not in the editor, so it shows what the last store has really
    // written. The comparison adds 1 for each id that isn't 0.
    const auto countMethods = [&] {
      int count = 0;
      ForEachObject(ReadDesignedForm(table, form).form.layout.pages, [&](const ObjectRef& object) {
        for (const int16_t id : object->GetMethods()) count += id != 0;
        return false;
      });
      return count;
    };
    EXPECT_GT(countMethods(), 0);
    ASSERT_TRUE(DeleteForm(table, form));
    // The form no longer exists, so storing has to make it again. Its page setup comes from the
    // editor, while the ids of the deleted methods must be left out.
    ASSERT_TRUE(StoreDesignedForm(editor));
    EXPECT_EQ(ReadDesignedForm(table, form).form.pageSetup, "paper");
    EXPECT_EQ(countMethods(), 0);
    EXPECT_FALSE(editor.IsChanged());
  });
}

TEST_F(DesignTest, FormsAreFoundAsMethodsNameThem) {
  const SampleServer server;
  RunApplication(server, [] {
    // Without a table in front, the name finds the "Entry" of a table other than [People], so the
    // two ids differ. A name that leads to no form gives 0; "Statement" exists, but not under
    // [Calls].
    const int16_t entry = FindFormCalled("\"Entry\"");
    const int16_t ofPeople = FindFormCalled("[People];\"Entry\"");
    EXPECT_NE(entry, 0);
    EXPECT_NE(ofPeople, 0);
    EXPECT_NE(entry, ofPeople);
    EXPECT_EQ(FindTableOfForm(ofPeople)->number, 2);
    for (const char* code : {"", "[Calls];\"Statement\"", "\"Nowhere\""})
      EXPECT_EQ(FindFormCalled(code), 0) << code;
  });
}

TEST_F(DesignTest, TheChosenPaperIsStoredWithTheForm) {
  const SampleServer server;
  RunApplication(server, [] {
    const TableDefinition table = GetTable(1);
    const int16_t form = table.Form(1).id;
    LayoutEditor editor(table, form, ReadDesignedForm(table, form).form);
    const std::string first = editor.GetPageSetup();
    const SheetSize before = SheetOf(editor);
    const bool wasUpright = before.width < before.height;
    PrintRecord record = PrintRecordOf(editor);
    // Chooses the orientation that the form doesn't have, so the test works whichever way the
    // sample is laid out.
    PMSetOrientation(record.Format(), wasUpright ? kPMLandscape : kPMPortrait);
    const OwnedHandle setup = PrintRecordBuildStored(record);
    ASSERT_TRUE(setup);
    // The stored record is binary, so it is assigned with its length and not as a C string. The
    // FormEdit is a temporary that lasts until the end of this statement.
    FormEdit(editor, UndoKind::kPageSetup)
        .PageSetup()
        .assign(*setup, static_cast<size_t>(GetHandleSize(setup.get())));
    ASSERT_TRUE(StoreDesignedForm(editor));
    const ReadForm read = ReadDesignedForm(table, form);
    EXPECT_EQ(read.form.pageSetup, editor.GetPageSetup());
    // A new editor on the form just read takes its sheet from the stored bytes alone. If an
    // upright 600 by 800 sheet was turned it measures 800 by 600, and the comparison changes from
    // true to false.
    const SheetSize turned = SheetOf(LayoutEditor(table, form, read.form));
    EXPECT_NE(turned.width < turned.height, wasUpright);
    editor.Undo();
    ASSERT_TRUE(StoreDesignedForm(editor));
    EXPECT_EQ(ReadDesignedForm(table, form).form.pageSetup, first);
  });
}

TEST_F(DesignTest, TemplatesKeepWhatAnotherDesignerHasChangedMeanwhile) {
  const SampleServer server;
  RunApplication(server, [] {
    const int16_t id = SaveSampleAsNew(LoadSampleOrPlain(FormKind::kEntry, 864), "Ours");
    const std::optional<AFormSample> before = LoadSample(FormKind::kEntry, id);
    ASSERT_TRUE(before);
    const bool hadTitle = before->Has(kWithTitle), hadNumber = before->Has(kShowsRecordNumber);
    // Two designers start from the same template and change different things. Each save passes
    // "before" as well, so only what differs from it is written: "mine" still has the old
    // decorator and title, yet the 1 and the new title from "theirs" must survive.
    AFormSample theirs = *before, mine = *before;
    theirs.decorator = 1;
    theirs.Set(kWithTitle, !hadTitle);
    mine.window = {321, 123};
    mine.Set(kShowsRecordNumber, !hadNumber);
    EXPECT_TRUE(SaveSampleOverStored(theirs, *before));
    EXPECT_TRUE(SaveSampleOverStored(mine, *before));
    const std::optional<AFormSample> now = LoadSample(FormKind::kEntry, id);
    ASSERT_TRUE(now);
    EXPECT_EQ(now->decorator, 1);
    EXPECT_EQ(now->window, mine.window);
    EXPECT_EQ(now->Has(kWithTitle), !hadTitle);
    EXPECT_EQ(now->Has(kShowsRecordNumber), !hadNumber);
  });
}

// Undo would take back what others have done to them.
TEST_F(DesignTest, ReplacedUsersComeBackUnlessSomebodyHasChangedTheNewOnes) {
  const SampleServer server;
  RunApplication(server, [] {
    InstallTestDialogs();
    CurrentTaskUser()->kind = kDesignProcess;
    // Adds a user as a step of the design history. StoreUser, further down, stores one without
    // such a step, just as another designer's change would arrive.
    const auto add = [](const char* name) {
      int16_t user = kNewAdministratorsUser;
      EXPECT_TRUE(
          EditUser(kAddUserStepText, user, [=](UserRecord& record) { record.name = name; }));
    };
    const auto isThere = [](const char* name) {
      return CurrentUserTables()->FindIdByName(name) != kNoUser;
    };
    // Saved before Ann is added, so replacing the users with this document removes her.
    const std::string document(BytesOfHandle(SaveUsersAndGroups().get()));
    add("Ann");
    ASSERT_TRUE(ReplaceAllUsers(document));
    EXPECT_FALSE(isThere("Ann"));
    add("Bob");
    // The first Undo takes back Bob, the second the replacement, which brings Ann back. Redo then
    // replaces the users once more.
    EXPECT_TRUE(gDesignHistory.Undo());
    EXPECT_TRUE(gDesignHistory.Undo());
    EXPECT_TRUE(isThere("Ann"));
    EXPECT_TRUE(gDesignHistory.Redo());
    EXPECT_FALSE(isThere("Ann"));

    int16_t other = kNewAdministratorsUser;
    ASSERT_EQ(StoreUser(other, [](UserRecord& record) { record.name = "Eve"; }), 0);
    // Eve came in after the replacement and isn't in this history. Undoing would drop her, so it
    // is refused and the users stay as they are.
    EXPECT_FALSE(gDesignHistory.Undo());
    EXPECT_TRUE(isThere("Eve"));
    EXPECT_FALSE(isThere("Ann"));
  });
}

// Methods would call the one, and users run the other.
TEST_F(DesignTest, UndoBringsNoNameBackThatAnotherHasByNow) {
  const SampleServer server;
  RunApplication(server, [] {
    InstallTestDialogs();
    CurrentTaskUser()->kind = kDesignProcess;
    int16_t code = 0;
    ASSERT_TRUE(CreateMethodFromText("Twice", "", code) && DeleteMethod(code));
    const auto theirs = MakeCounted<MethodCode>();
    MethodRecord entry{};
    entry.name = "Twice";
    // Made with a null second argument, this change stands for another designer's. The Undo below
    // still meets the deletion of the first "Twice", and is refused because the name is taken
    // again.
    DesignChange change({}, nullptr);
    ASSERT_TRUE(change.Finish(AddMethod(change, entry, *theirs)));
    EXPECT_FALSE(gDesignHistory.Undo());
    EXPECT_EQ(FindCode("Twice"), theirs->id);

    const auto name = [](UserRecord& record) { record.name = "Ann"; };
    int16_t user = kNewAdministratorsUser, other = kNewAdministratorsUser;
    // The same for users: adding and deleting are both in the history, and then a second Ann is
    // stored past it. The name must go on meaning the newer one.
    ASSERT_TRUE(EditUser(kAddUserStepText, user, name) && DeleteDesignedUser(user));
    ASSERT_EQ(StoreUser(other, name), 0);
    EXPECT_FALSE(gDesignHistory.Undo());
    EXPECT_EQ(CurrentUserTables()->FindIdByName("Ann"), other);
  });
}

TEST_F(DesignTest, FormsKeepTheirPlacesAndUses) {
  const SampleServer server;
  RunApplication(server, [] {
    const TableDefinition table = GetTable(1);
    const int16_t forms = table.FormCount(), first = table.Form(1).id;
    // Runs at once and gives the position of a form that is neither input nor output form, or 0.
    // The 0 is written as int16_t because both returns of a lambda must have the same type.
    const auto unused = [&] {
      for (int16_t i = 1; i <= table.FormCount(); ++i)
        if (i != table.Forms()->inputForm && i != table.Forms()->outputForm) return i;
      return int16_t{0};
    }();
    const int16_t form = table.Form(unused).id;
    // A name in parentheses hides the form.
    EXPECT_TRUE(RenameForm(table, form, "(Old)"));
    EXPECT_TRUE(FindFormRecord(table, form)->IsHidden());
    EXPECT_FALSE(DeleteForm(table, table.Form(table.Forms()->inputForm).id));
    // The id is kept, not the position, since positions shift. If the form in place 2 is deleted,
    // an input form in place 3 moves to 2 and the table's entry has to move with it.
    const int16_t input = table.Form(table.Forms()->inputForm).id;
    EXPECT_TRUE(DeleteForm(table, form));
    EXPECT_EQ(table.FormCount(), forms - 1);
    EXPECT_EQ(table.Form(table.Forms()->inputForm).id, input);
    EXPECT_TRUE(gDesignHistory.Undo());
    EXPECT_EQ(table.FormCount(), forms);
    // Undo must put the form back in its old place and not at the end, or the positions of the
    // others would be wrong.
    EXPECT_EQ(FindFormPosition(table, form), unused);
    EXPECT_EQ(table.Form(table.Forms()->inputForm).id, input);
    EXPECT_EQ(table.Form(1).id, first);
  });
}

// The plug-in structures pass handles as integers. This follows both pointers and turns 0 into
// null, which ends the loops over lists.
template <class T>
T* At(intptr_t handle) {
  return handle == 0 ? nullptr : *reinterpret_cast<T**>(handle);
}

TEST_F(DesignTest, PlugInsGetADescriptionOfForms) {
  const SampleServer server;
  RunApplication(server, [] {
    constexpr int16_t kInvoices = 3;
    HostCallBlock call{};
    call.long1 = kInvoices;
    // A host call is asked for by its negative number, and the same block carries the table in and
    // the list of forms out.
    PluginCallback(-kZvDescribeForms, &call);
    std::string names, fields;
    for (const auto* form = At<ZvFormDescription>(call.handle); form;
         form = At<ZvFormDescription>(form->next)) {
      names += At<char>(form->name) + std::string(" ");
      // "names" grows with each form, so the checks below start with "Statement". As it is the
      // last of the four, they run for that form alone.
      if (names.find("Statement") == std::string::npos) continue;
      EXPECT_EQ(form->number, 4);
      // The 24 characters are the 17 of the first line, its newline and "vTotal", so the rest of
      // the method is free to change.
      EXPECT_EQ(std::string(At<char>(form->method)).substr(0, 24), "If (Form event=6)\nvTotal");
      const ZvObjectDescription* object = At<ZvObjectDescription>(form->objects);
      EXPECT_EQ(At<char>(object->text), std::string("Statement"));
      EXPECT_EQ(object->right, 400);
      // The list ends with an entry whose next is 0. The loop stops on it without reading it as an
      // object, and its kind must then be 0.
      for (; object->next != 0; object = At<ZvObjectDescription>(object->next))
        if (object->kind == 12) fields += At<char>(object->text) + std::string(" ");
      EXPECT_EQ(object->kind, 0);
    }
    EXPECT_EQ(names, "List Entry Line Statement ");
    EXPECT_EQ(fields, "Name Phone Date Item Amount ");

    call.long1 = 99;
    PluginCallback(-kZvDescribeForms, &call);
    EXPECT_EQ(call.error, kZvNoSuchTable);
  });
}

// Both environments keep their windows, menus and records.
TEST(DesignScriptTest, LeadsThereAndBackAndQuits) {
  const SampleServer server;
  // Goes to the design environment, back to the user's and over again with a record being edited,
  // then quits from there. The tree written on the way is read afterwards, to prove that the
  // Explorer was really in front.
  ExpectCleanRun(server,
                 "wait \"Companies\"\n"
                 "menu 1800 2\n"
                 "click obj \"Name\"\ntype \"Zeta\"\n"
                 "menu 1702 1\nwait \"Explorer\"\npng design1.png\ntree design1.txt\n"
                 "menu 1501 2\ntype \" Ltd\"\nclick obj \"bOK\"\nclick obj \"bCancel\"\n"
                 "menu 1702 1\npng design2.png\n"
                 "key cmd+q\n");
  EXPECT_NE(ReadScriptFile("design1.txt").find("Explorer"), std::string::npos);
}

// The tool bar makes what the front window shows, and finds again what was found.
TEST(DesignScriptTest, TheToolBarServesTheWindowInFront) {
  // Search is used twice with different words, then the first is chosen again from the popup and
  // must give the same row. After that the same button has to make a form, because the Forms page
  // is in front.
  ExpectCleanRun(SampleServer(), R"(
    wait "Companies"
    key cmd+y
    wait "Explorer"
    click obj "SearchField"
    type "amount"
    key return
    idle 20
    click obj "explo_lh_list" "[Invoices]Amount"
    click obj "SearchField"
    key cmd+a
    type "rating"
    key return
    idle 20
    popup "amount"
    click obj "_TB_pup_Search"
    idle 20
    click obj "explo_lh_list" "[Invoices]Amount"
    click obj "explo_pages" "Forms"
    click obj "btnTBDV1"
    wait "New Form"
    key escape
    gone "New Form"
    menu 1502 3
    wait "Execute Method"
    key escape
    key cmd+q
  )");
}

// A new method keeps the selection wherever its name sorts, and Escape gives up a name, not the
// window.
TEST(DesignScriptTest, MethodsAreNamedAndOpenedByKeys) {
  // Escape has to drop "Other", so the Return after it opens the method under the name it already
  // had; the window's title shows that.
  ExpectCleanRun(SampleServer(), R"(
    wait "Companies"
    key cmd+y
    wait "Explorer"
    click obj "explo_pages" "Methods"
    click obj "explo_new"
    idle 20
    type "Zähler"
    key return
    idle 20
    key f2
    type "Other"
    key escape
    idle 20
    key return
    wait "Method: Zähler"
    key cmd+w
    gone "Method: Zähler"
    key cmd+f
    type "Anna"
    key cmd+q
  )");
}

// Names first, then the lines of methods. Escape brings the page back.
TEST(DesignScriptTest, TheExplorerFindsNamesAndLines) {
  SampleServer server;
  ExpectCleanRun(server, R"steps(
    wait "Companies"
    key cmd+y
    wait "Explorer"
    click obj "explo_find"
    type "amount"
    idle 10
    click obj "explo_lh_list" "[Invoices]Amount"
    click obj "explo_lh_list" "vTotal:=Subtotal([Invoices]Amount;1)"
    click obj "explo_lh_list" "Declare real array(aAmounts;0)"
    click obj "explo_lh_list" "TidyUp"
    click obj "explo_find"
    key escape
    click obj "explo_lh_list" "Companies"
    click obj "explo_find"
    type "vone"
    idle 10
    click obj "explo_lh_list" "vOne:=1"
    key cmd+q
  )steps");
  // The server is stopped first, so that the dump holds what the client has stored. The form must
  // still be found under its own name after rows of found lines were clicked.
  server.Stop();
  EXPECT_NE(server.DumpForm("Customer List"), "") << "a found line is no new name of its form";
}

TEST(DesignScriptTest, TheExplorerShowsWhatRunsByItself) {
  std::string database = PrepareSample();
  // The temporary stream closes with this statement, so the file is complete before the server is
  // started with a database that refers to it.
  std::ofstream(TestHomeFolder() + "/methods/start.txt") << "<>gIsOpen:=True\n";
  const std::string place = "method \"Report\"";
  // The entry goes in front of the method "Report", which must be in the sample's text: insert
  // would throw if the place weren't found.
  database.insert(database.find(place), "method 1 from methods/start.txt\n");
  ExpectCleanRun(ServerProcess(database), R"steps(
    wait "Companies"
    key cmd+y
    wait "Explorer"
    click obj "explo_pages" "Methods"
    click obj "explo_lh_list" "On Startup" x2
    wait "On Startup"
    key cmd+w
    gone "On Startup"
    click obj "explo_find"
    type "gisopen"
    idle 10
    click obj "explo_lh_list" "<>gIsOpen:=True" x2
    wait "On Startup"
    key cmd+q
  )steps");
}

TEST(DesignScriptTest, TheExplorerClosesBeforeTheNextKey) {
  // The letter follows Cmd-W with no pause between them, so it arrives while the window is
  // closing. It must neither keep the Explorer open nor spoil the run.
  ExpectCleanRun(SampleServer(), R"steps(
    wait "Companies"
    key cmd+y
    wait "Explorer"
    key cmd+w
    key a
    gone "Explorer"
    key cmd+q
  )steps");
}

// Leaves the name of "Count" open for editing with its text selected, so whatever a test types
// next replaces it.
const std::string kRenameCount = R"steps(
    wait "Companies"
    key cmd+y
    wait "Explorer"
    click obj "explo_pages" "Methods"
    click obj "explo_lh_list" "Count"
    key f2
    idle 5
    key cmd+a
)steps";

// A name that was refused is forgotten with Escape, and a comment is stored however it is left.
TEST(DesignScriptTest, TheExplorerKeepsWhatIsTyped) {
  SampleServer server;
  // "Alert" is a command and can't name a method, so after Escape the row must be "Count" again.
  // One comment is left by closing the window, the other by quitting, and both must be in the
  // dump.
  ExpectCleanRun(server, kRenameCount + R"steps(
    type "Alert"
    key return
    idle 5
    key escape
    idle 5
    click obj "explo_lh_list" "Count"
    click obj "explo_comment"
    type "Of firms"
    key cmd+w
    gone "Explorer"
    key cmd+y
    wait "Explorer"
    click obj "explo_pages" "Methods"
    click obj "explo_lh_list" "Staff"
    click obj "explo_comment"
    type "New users"
    key cmd+q
  )steps");
  server.Stop();
  const std::string stored = server.Dump();
  EXPECT_NE(stored.find("comment \"Of firms\""), std::string::npos);
  EXPECT_NE(stored.find("comment \"New users\""), std::string::npos);
}

TEST(DesignScriptTest, TheToolBarsSearchComesBehindANameThatIsTyped) {
  SampleServer server;
  // The click into the search field ends the naming and brings up the question about calls. The
  // search waits behind it, and after the answer its result must still appear.
  ExpectCleanRun(server, kRenameCount + R"steps(
    type "Tally"
    click obj "SearchField"
    type "amount"
    key return
    idle 10
    key return                     # its calls follow
    idle 10
    click obj "explo_lh_list" "[Invoices]Amount"
    key cmd+q
  )steps");
  server.Stop();
  EXPECT_NE(server.Dump().find("method \"Tally\""), std::string::npos);
}

TEST(DesignScriptTest, ANameThatIsRefusedGoesWhenAnotherRowIsSelected) {
  const SampleServer server;
  // The row can be found as "Count" again only if the refused name has been given up when "Report"
  // was selected.
  ExpectCleanRun(server, kRenameCount + R"steps(
    type "Access"
    key return
    click obj "explo_lh_list" "Report"
    wait obj "explo_lh_list" "Count"
    key cmd+q
  )steps");
}

TEST(DesignScriptTest, ACommentThatIsRefusedComesBackAndIsAskedAbout) {
  SampleServer server;
  bool isRefused = false;
  // The callback runs at each pause and flips the refusal: on before the window is closed, off
  // after quitting was given up. The comment typed in between has to come back in the new Explorer
  // and be stored when another row is selected.
  ExpectCleanRun(RunClientWithPause(server, R"steps(
    wait "Companies"
    key cmd+y
    wait "Explorer"
    click obj "explo_pages" "Methods"
    click obj "explo_lh_list" "Count"
    click obj "explo_comment"
    type "Of firms"
    pause
    key cmd+w
    idle 20
    key return                     # it can't be saved
    gone "Explorer"
    key cmd+q
    idle 20
    key escape                     # it isn't to be lost
    pause
    key cmd+y
    wait "Explorer"
    click obj "explo_pages" "Methods"
    click obj "explo_lh_list" "Count"
    click obj "explo_lh_list" "Staff"
    key cmd+q
  )steps",
                                    [&](pid_t) {
                                      isRefused = !isRefused;
                                      server.Refuse(isRefused ? "25 -10605\n26 -10605\n" : "");
                                    }));
  server.Stop();
  EXPECT_NE(server.Dump().find("comment \"Of firms\""), std::string::npos);
}

}  // namespace
}  // namespace zv
