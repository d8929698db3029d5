/*
 * Checks what the error reporters show, which code they leave in PendingRuntimeError or the ERROR
 * variable, and when they keep silent. Dialogs are recorded in gTestDialogs instead of waiting for
 * a user, and queued hits press their buttons. Most texts are numbered: "91.7" is text 7 of list
 * 91, so an expectation tells which text was looked up, and joined texts follow each other
 * directly. A pending error outlasts the report that set it and can silence later ones, which is
 * why tests set it back to 0 between steps.
 */
#include "lang/interp/process/error_dialogs.h"

#include <gtest/gtest.h>

#include "lang/interp/process/compiled_host.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/notifications.h"
#include "lang/interp/process/process_start.h"
#include "lang/interp/process/running_code.h"
#include "lang/interp/process/runtime_error.h"
#include "lang/interp/process/unseen_errors.h"
#include "net/link/language_host.h"
#include "net/link/process_status.h"
#include "tests/lang/interp/process/test_dialogs.h"
#include "tests/lang/interp/process/test_texts.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/structure_calls.h"

namespace zv {
namespace {

class ErrorDialogsTest : public testing::Test {
 protected:
  ErrorDialogsTest() {
    AdoptProcess("test", kApplicationProcess);
    InstallTestDialogs();
    // Whatever number a report passes, the table is called Customers, so this name in a text shows
    // that a table was named.
    gStructure.TableName = [](int16_t) { return PStr<31>("Customers"); };
    AddNumberedTexts({29, 49, 90, 91, 92, 93, 94, 142, 143, 144, 158, 159, 196, 600});
  }

  static TaskUser& User() { return *CurrentTaskUser(); }
  // A missing variable and one that holds 0 both give 0 here.
  static double ErrorVariable() {
    const VariableEntry* entry = User().processVariables->FindVariableEntry("ERROR");
    return entry ? ValueToReal(entry->value) : 0;
  }
  // Reads the latest dialog only, so a text has to be compared before the next report opens
  // another one.
  static std::string Shown(const char* object) {
    return gTestDialogs.shown.empty() ? "nothing" : gTestDialogs.shown.back().texts[object];
  }
  static std::string HandleText(const OwnedHandle& handle) {
    return {*handle, static_cast<size_t>(GetHandleSize(handle.get()))};
  }
};

TEST_F(ErrorDialogsTest, NamesCodes) {
  // This list has real wording because of its placeholder: code 9855 takes the third text and puts
  // 5 in place of %i.
  AddStringList(14903, {"one", "two", "number %i."});
  // Codes from different ranges map to different lists. A code without a text of its own, such as
  // 12345, gets text 90.1 with the number behind it, which reads "90.112345".
  const struct {
    int16_t code;
    const char* text;
  } cases[] = {{-17, "90.21"},  {34, "90.3"},        {35, "90.49"},      {46, "90.10"},
               {49, "90.12"},   {9755, "196.6"},     {9759, "600.10"},   {9760, "196.12"},
               {9850, "two"},   {9855, "number 5."}, {9912, "90.96"},    {9996, "90.17"},
               {9997, "90.16"}, {-10506, "90.112"},  {-10608, "90.128"}, {12345, "90.112345"},
               {600, "90.55"},  {203, "90.3"}};
  for (const auto& test : cases) EXPECT_EQ(ErrorCodeToText(test.code), test.text) << test.code;
}

TEST_F(ErrorDialogsTest, ShowsAndKeepsErrors) {
  ReportError(7, -43);
  EXPECT_EQ(gTestDialogs.shown.back().form, "ErrorAction");
  EXPECT_EQ(Shown("Mess0"), "91.7");
  EXPECT_EQ(Shown("Mess2"), "90.9");
  EXPECT_EQ(PendingRuntimeError(), -43);

  ReportDatabaseError(22, 9999, 1, 5);
  EXPECT_EQ(Shown("Mess0"), "91.22");
  EXPECT_EQ(Shown("Mess1"), "92.7Customers92.85");
  // The positive code 9999 is kept with its sign turned, while ReportError above kept -43 as it
  // was. The new code also replaces the one still pending.
  EXPECT_EQ(PendingRuntimeError(), -9999);

  LastError = -61;
  SetRecordTransfer(true);
  ReportRecordAccessError(22, 5, 1, 5);
  EXPECT_EQ(gTestDialogs.shown.back().form, "ErrorRuntime");
  EXPECT_EQ(Shown("Mess0"), "91.78");
  EXPECT_EQ(Shown("Mess1"), "92.7Customers");
  EXPECT_EQ(Shown("Mess3"), "144.5");
  // The report must leave LastError as it found it, at -61, since code that runs afterwards may
  // still read it.
  EXPECT_EQ(LastError, -61);

  // Cleared first, because this kind of report is expected to leave nothing pending and the old
  // code would hide that.
  PendingRuntimeError() = 0;
  ReportErrorWithText(3, 5, "detail");
  EXPECT_EQ(Shown("Mess0"), "93.3");
  EXPECT_EQ(PendingRuntimeError(), 0);
}

TEST_F(ErrorDialogsTest, NamesDocumentsInLongFolders) {
  ReportFileError(7, -43, "Disk:short.txt");
  EXPECT_EQ(Shown("Mess1"), "92.1Disk:short.txt");
  ReportFileError(7, -43, "Disk:" + std::string(100, 'f') + ":of this year:lost.txt");
  // A path that is too long loses its front, which an ellipsis (0xC9 in Mac Roman) replaces. The
  // cut falls on a colon, so the last folder and the file name stay readable.
  EXPECT_EQ(Shown("Mess1"), "92.1\xC9:of this year:lost.txt");
}

TEST_F(ErrorDialogsTest, LeavesErrorsToTheMethodThatTakesThem) {
  // The flag alone is not enough. As long as no project method is found, the dialog still appears;
  // once FindProjectMethod returns 1, the code goes to the ERROR variable and nothing is shown.
  User().hasErrorMethod = true;
  ReportError(7, -43);
  EXPECT_FALSE(gTestDialogs.shown.empty()) << "there is no such method";
  gTestDialogs.shown.clear();
  gLanguageHost.FindProjectMethod = [](PView) -> int16_t { return 1; };
  ReportError(7, -43);
  EXPECT_EQ(ErrorVariable(), -43);
  EXPECT_EQ(PendingRuntimeError(), -43);
  // The two places get opposite signs here: ERROR holds -12 and the pending error 12. ReportError
  // put -43 into both.
  SetErrorAndReport(12, "text");
  EXPECT_EQ(ErrorVariable(), -12);
  EXPECT_EQ(PendingRuntimeError(), 12);
  EXPECT_TRUE(gTestDialogs.shown.empty());
}

TEST_F(ErrorDialogsTest, ShowsNothingThatNobodyCouldAnswer) {
  // Three separate reasons for silence follow: the display is switched off, the process evaluates
  // quietly, or it has been asked to abort. Silence does not lose the error, as code 3 of the last
  // report is pending at the end.
  SetErrorDisplay(false);
  ReportError(7, 1);
  ShowErrorText(7, 1);
  SetErrorDisplay(true);
  User().evaluatesQuietly = true;
  ReportError(7, 2);
  User().evaluatesQuietly = false;
  User().abortRequested = true;
  ReportError(7, 3);
  ShowMessageDialog(-5, "text", 1);
  EXPECT_TRUE(gTestDialogs.shown.empty());
  EXPECT_EQ(PendingRuntimeError(), 3);
}

TEST_F(ErrorDialogsTest, NotesWhatVisitorsOfTheWebDontSee) {
  // Static, since the hook below captures nothing and could not reach a local variable.
  static std::vector<std::string> noted;
  gUnseenErrors.Note = [](const UnseenError& error) {
    noted.push_back(std::string(error.text.View()));
  };
  User().isWeb = User().evaluatesQuietly = true;
  ReportDatabaseError(67, -10604, 1, kNoRecord);
  // The note joins the message, the text of the code and the table with spaces. With kNoRecord the
  // table text ends after the name, without the 92.85 that follows it when a record is given.
  EXPECT_EQ(noted, std::vector<std::string>{"91.67 90.124 92.7Customers"});
  User().hasErrorMethod = true;
  gLanguageHost.FindProjectMethod = [](PView) -> int16_t { return 1; };
  ReportError(7, -43);
  EXPECT_EQ(noted.size(), 1u) << "the method has been told";
}

TEST_F(ErrorDialogsTest, KeepsWhatHappensBehindAnOpenDialog) {
  gTestDialogs.whileShown = [] {
    // The hook takes itself out first; otherwise the dialog opened by ReportErrorCode would run it
    // again, and so on without end.
    gTestDialogs.whileShown = [] {};
    ReportError(8, 5);
    ReportErrorCode(6);
  };
  ReportError(7, 4);
  ASSERT_EQ(gTestDialogs.shown.size(), 2u);  // the second one belongs to another kind of report
  EXPECT_EQ(Shown("Mess0"), "");
  // The outer report has the last word: neither 5 nor 6 from behind the dialog stays pending.
  EXPECT_EQ(PendingRuntimeError(), 4);
  // Once the dialog is closed the same report is shown again, so the suppression ends with it.
  ReportError(8, 5);
  EXPECT_EQ(gTestDialogs.shown.size(), 3u);
}

TEST_F(ErrorDialogsTest, PutsMessagesOfOtherPartiesTogether) {
  const OwnedHandle text(NewHandleOf("no such table", 13));
  FormatOdbcError(9900, text.get(), "S0002", -208);
  EXPECT_EQ(Shown("Mess0"), "ODBC error");
  EXPECT_EQ(Shown("Mess1"), "no such table");
  EXPECT_EQ(Shown("Mess3"), "SQLState : S0002\r\nNative Error : -208");
  // For this code the caller's handle is rewritten in place: "no such table" becomes text 49.2,
  // and the title changes too.
  FormatOdbcError(9903, text.get(), "", 0);
  EXPECT_EQ(Shown("Mess0"), "Zv ODBC error");
  EXPECT_EQ(HandleText(text), "49.2");

  // With false as its first argument the call reports nothing, so 9903 from the ODBC error before
  // is still pending.
  FormatXsltError(false, nullptr, 0, 0);
  EXPECT_EQ(PendingRuntimeError(), 9903);
  FormatXsltError(true, text.get(), 3, 14);
  EXPECT_EQ(Shown("Mess3"), "Line : 3, Column : 14");
  EXPECT_EQ(PendingRuntimeError(), 9980);

  ReportSoapError(2, 9, "fault", text.get());
  // The handle is reused, and its old contents are replaced by the composed message rather than
  // extended.
  EXPECT_EQ(HandleText(text), "94.2 : fault");
  EXPECT_EQ(Shown("Mess0"), "94.2");
  EXPECT_EQ(Shown("Mess1"), "94.2 : fault");
}

TEST_F(ErrorDialogsTest, TellsWhatCompiledCodeSays) {
  ShowMessageDialog(5, {}, 0);
  EXPECT_EQ(Shown("mess0"), "158.1");
  EXPECT_EQ(Shown("mess1"), "159.5");
  // A positive number is looked up in the lists and leaves -20000 - 5 = -20005 pending. A negative
  // one, below, shows the text passed with it and leaves nothing pending.
  EXPECT_EQ(PendingRuntimeError(), -20005);
  PendingRuntimeError() = 0;
  ShowMessageDialog(-5, "text", 12);
  EXPECT_EQ(Shown("mess0"), "text");
  EXPECT_EQ(Shown("mess2"), "Line: 12");
  EXPECT_EQ(PendingRuntimeError(), 0);
}

// Gives the reports a statement to point at. The handle only has to be non-null, since
// LineOfTokens ignores it and places the error at position 6, the end of "x := y". It is static
// because the hook captures nothing and serves several tests.
class RuntimeErrorTest : public ErrorDialogsTest {
 protected:
  RuntimeErrorTest() {
    static const OwnedHandle statement(NewHandle(8));
    gRunningCode.CurrentStatement = [] { return statement.get(); };
    gRunningCode.LineOfTokens = [](Handle, int32_t) { return SourceLine{"x := y", 6, 6}; };
  }
};

TEST_F(RuntimeErrorTest, KeepsTheFirstErrorOfAStatement) {
  ReportStatementError(53);
  // Dropped without a dialog, because 53 is still pending: later errors of a statement are often
  // just consequences of the first.
  ReportStatementError(54);
  ASSERT_EQ(gTestDialogs.shown.size(), 1u);
  EXPECT_EQ(gTestDialogs.shown[0].form, "s_mess");
  EXPECT_EQ(Shown("mess0"), "29.53");
  EXPECT_EQ(Shown("mess1"), "x := y");
  EXPECT_EQ(gTestDialogs.shown[0].selectionStart, 5);  // the end of a line marks its last character
  EXPECT_EQ(gTestDialogs.shown[0].selectionEnd, 6);
  EXPECT_EQ(PendingRuntimeError(), 53);

  // With 53 still pending the next report would be dropped for that reason, and the test would not
  // show that a missing statement silences it too.
  PendingRuntimeError() = 0;
  gRunningCode.CurrentStatement = []() -> Handle { return nullptr; };
  ReportStatementError(53);
  EXPECT_EQ(PendingRuntimeError(), 0);
}

TEST_F(RuntimeErrorTest, NamesTheLineOfACompiledMethod) {
  // Without a current statement the report falls back on compiled code, whose hook returns the
  // method name and sets the line through its reference.
  gRunningCode.CurrentStatement = []() -> Handle { return nullptr; };
  gCompiledCode.RunningMethod = [](int32_t& line) {
    line = 7;
    return PStr<255>("Sum");
  };
  ShowRuntimeError(-43);
  EXPECT_EQ(Shown("mess1"), "Method: Sum\rLine: 7");
}

TEST_F(RuntimeErrorTest, DoesWhatTheUserChooses) {
  static int traces;
  gDebugger.isInstalled = true;
  gDebugger.RequestTraceForProcess = [](TraceReason, ProcessNumber) { ++traces; };
  gTestDialogs.hits = {"mess1", "bContinue"};
  ShowRuntimeError(-43);
  EXPECT_FALSE(gTestDialogs.shown.back().enabled["bTrace"]);  // nothing runs that could be traced
  EXPECT_EQ(PendingRuntimeError(), 0);

  // The descriptor gives the process a running method. Trace and Edit also need an installed
  // debugger, so with the debugger gone both stay disabled; further down both conditions hold and
  // they are enabled.
  PushNamedMethodDescriptor("method");
  gDebugger.isInstalled = false;
  gTestDialogs.hits = {"bContinue"};
  ShowRuntimeError(-43);
  EXPECT_EQ(Shown("method"), "method");
  EXPECT_FALSE(gTestDialogs.shown.back().enabled["bTrace"]);
  EXPECT_FALSE(gTestDialogs.shown.back().enabled["bEdit"]);

  gDebugger.isInstalled = true;
  gTestDialogs.hits = {"bTrace"};
  ShowRuntimeError(-43);
  EXPECT_TRUE(gTestDialogs.shown.back().enabled["bTrace"]);
  EXPECT_TRUE(gTestDialogs.shown.back().enabled["bEdit"]);
  EXPECT_EQ(traces, 1);
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_FALSE(TakeEditAfterError());

  gTestDialogs.hits = {"bEdit"};
  ShowRuntimeError(-43);
  // Edit is the choice here that leaves the error pending, as 1000 + 43 = 1043 for code -43.
  // Continue and Trace clear it.
  EXPECT_EQ(PendingRuntimeError(), 1043);
  // Taking the request also resets it, so the editor is asked for once per error.
  EXPECT_TRUE(TakeEditAfterError());
  EXPECT_FALSE(TakeEditAfterError());
}

TEST_F(RuntimeErrorTest, SaysWhatIsMissingAndWhichTableIsMeant) {
  // Type 0 is skipped. The rest is framed by texts of list 142: 142.3 opens, 143.4 and 143.7 name
  // the types with 142.5 between them, and 142.4 closes.
  constexpr uint8_t kExpected[] = {4, 0, 7};
  ShowRuntimeError(1, 0, nullptr, -1, kExpected);
  EXPECT_EQ(Shown("mess0"), "142.3143.4142.5143.7142.4");
  PendingRuntimeError() = 0;
  AddStringList(35, {"No record of ^ is loaded."});
  // Code -1 picks the first text of list 35, and table 1 supplies the name that replaces the ^.
  ShowRuntimeError(-1, 1);
  EXPECT_EQ(Shown("mess0"), "No record of Customers is loaded.");
}

TEST_F(RuntimeErrorTest, ShowsNothingWhileAMethodTakesErrors) {
  User().hasErrorMethod = true;
  gLanguageHost.FindProjectMethod = [](PView) -> int16_t { return 1; };
  ShowRuntimeError(-43);
  EXPECT_EQ(PendingRuntimeError(), 1043);
  EXPECT_TRUE(gTestDialogs.shown.empty());
}

TEST_F(RuntimeErrorTest, KeepsQuietAboutTheOthersOfMany) {
  const StQuietErrors quiet(true, QuietLineError::kIsPassed);
  ShowRuntimeError(-43);
  EXPECT_EQ(PendingRuntimeError(), 0);
  {
    const StQuietErrors other(true, QuietLineError::kEndsMethod);
    ShowRuntimeError(-43);
    // The exchange resets the pending error while reading it; otherwise 1043 would still be there
    // for the check after the block.
    EXPECT_EQ(std::exchange(PendingRuntimeError(), int16_t{0}), 1043);
  }
  // The inner object is gone, so the outer rule applies again and the error passes without a
  // trace.
  ShowRuntimeError(-43);
  EXPECT_EQ(PendingRuntimeError(), 0);
  EXPECT_TRUE(gTestDialogs.shown.empty());
}

TEST_F(RuntimeErrorTest, AsksInALineThoughAlertsAreQuiet) {
  const StQuietErrors quiet(true, QuietLineError::kIsShown);
  // Alerts are off, yet the runtime error still gets its dialog: kIsShown overrules the quiet
  // state for errors of a line.
  EXPECT_FALSE(MayShowErrors());
  ShowRuntimeError(-43);
  EXPECT_EQ(gTestDialogs.shown.size(), 1u);
}

TEST(NotificationsTest, StayUntilTheyAreRemoved) {
  const int32_t first = PostNotification("first", false), second = PostNotification("second", true);
  EXPECT_NE(first, 0);
  EXPECT_NE(first, second);
  // A number can be removed once. The second attempt fails, and so does 0, which no notification
  // gets.
  EXPECT_TRUE(RemoveNotification(first));
  EXPECT_FALSE(RemoveNotification(first));
  EXPECT_FALSE(RemoveNotification(0));
  EXPECT_TRUE(RemoveNotification(second));
}

}  // namespace
}  // namespace zv
