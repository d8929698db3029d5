#include "web/handlers/entry_loop.h"

#include <algorithm>
#include <memory>
#include <string>
#include <utility>

#include "data/records/kept_records.h"
#include "data/records/related_records.h"
#include "data/records/selection.h"
#include "data/records/table_state.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/plugin_object.h"
#include "forms/runtime/entry/browser_host.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/interp/scheduler/record_locks.h"
#include "platform/base/clock.h"
#include "resources/web/server.h"
#include "shell/dialogs.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/indexed_strings.h"
#include "users/access/access_tests.h"
#include "web/forms/form_page.h"
#include "web/forms/input_names.h"
#include "web/forms/row_table.h"
#include "web/forms/selection_page.h"
#include "web/handlers/posted_form.h"
#include "web/handlers/session_requests.h"
#include "web/pages/tag_values.h"
#include "web/pages/visitors_method.h"
#include "web/pages/web_session.h"
#include "web/server/web_text.h"

namespace zv {
namespace {

void AddToMessage(PView text) {
  std::string& message = CurrentWebSession()->message;
  message += (message.empty() ? "" : "\r") + std::string(text);
}

// What is wrong with an entry is said on its own page.
class PageMessage final : public Dialog {
 public:
  void SetText(const char*, PView text) override {
    if (CurrentWebSession() && !text.empty()) AddToMessage(text);
  }
  PStr<255> GetText(const char*) override { return {}; }
  void SetLong(const char*, int32_t) override {}
  int32_t GetLong(const char*) override { return 0; }
  void Enable(const char*, bool) override {}
  bool Step(PStr<31>&) override { return false; }
  bool WasCancelled() override { return true; }
};

auto* gOpenOnScreen = gDialogHost.Open;

std::unique_ptr<Dialog> OpenForVisitor(const char* form, WindowRef parent) {
  const bool isMessage = form == std::string_view("attention");
  const bool isForTheScreen = form == std::string_view("alertrequest");  // the server is gone
  if (CurrentWebSession() && (isMessage || isForTheScreen)) return std::make_unique<PageMessage>();
  return gOpenOnScreen(form, parent);
}

// A record that was opened from a list covers it.
saisierec& ShownEntry(saisierec& entry) { return entry.child ? ShownEntry(*entry.child) : entry; }

VFormListContext* ListOf(saisierec& entry) {
  return static_cast<VFormListContext*>(entry.AsFormListContext());  // null: it shows one record
}

WebEntryPlace PlaceOf(const saisierec& entry) {
  const int16_t table = entry.GetTableNumber();
  const TableState* state = table != 0 ? StateOfTable(table) : nullptr;
  return {GetCurrentUserId(), entry.GetFormId(), table, state ? state->record : kNoRecord};
}

// The form shows what it couldn't take before. False: there is nothing of that.
bool BringBackEntered(const saisierec& entry, WebInputValues& left) {
  WebSession& session = *CurrentWebSession();
  const WebInputValues* waiting = session.entries.WaitingFor(PlaceOf(entry));
  if (!waiting || !HasServer()) return false;
  WebInputValues entered = *waiting;
  entered.merge(left);
  left = std::move(entered);
  session.message = GetIndexedString(kWebEnteredBeforeText).View();
  return true;
}

void NoteRows(const VFormListContext& list, int16_t table, WebSentPage& page) {
  page.firstRow = CurrentWebSession()->firstRecord;
  const int32_t records = gWebProcess->selectionLayout.records;  // 0: all are on one page
  const int32_t count = list.CountRecords();
  const int32_t end = records > 0 ? std::min(count, page.firstRow + records) : count;
  for (int32_t row = page.firstRow; row < end; ++row)
    page.records.push_back(GetSelectedRecordNumber(row, table).value_or(kNoRecord));
}

// Those that write text on terminals don't, and say so by their names.
bool KnowsStyles(const VWebContext& request) {
  const std::string* browser = FindHttpField(request.Fields(), "User-Agent");
  return !browser || browser->find("Mozilla/") != browser->npos;
}

// Each answer is a new page, and the one before leads nowhere any more.
void ShowPage(saisierec& entry, WebInputValues& left) {
  if (HasReply()) return;
  WebSession& session = *CurrentWebSession();
  const bool isBack = BringBackEntered(entry, left);
  if (!HasServer() && session.message.empty())
    session.message = GetIndexedString(kWebNotStoredText).View();
  // Else the list, or the form with his rows, would look as if all had been stored. Behind what he
  // enters next it would seem to be about that.
  if (!isBack && session.message.empty() && session.entries.HaveWaiting() &&
      !session.entries.HavePages())
    session.message = GetIndexedString(kWebEntriesWaitText).View();
  session.TakeNextStamp();
  WebSentPage sent{.place = PlaceOf(entry), .taken = {}};
  const WebFormPage page{.form = entry,
                         .linksAreRelative = false,
                         .session = session.key + "." + std::to_string(session.stamp),
                         .hasStyles = KnowsStyles(*CurrentWebContext()),
                         .message = std::exchange(session.message, {}),
                         .left = left,
                         .taken = &sent.taken,
                         .opened = session.TakeOpened(),
                         .refreshTicks = entry.idle.GetTimer()};
  VFormListContext* list = ListOf(entry);
  if (list) {
    session.listPage = session.stamp;
    NoteRows(*list, entry.GetTableNumber(), sent);
  }
  const std::string html = list
                               ? WebBuildDisplaySelectionPage(
                                     page, *list, gWebProcess->selectionLayout, session.firstRecord)
                               : WebBuildFormPage(page);
  if (isBack) session.entries.DropWaiting(sent);
  session.entries.NotePage(session.stamp, std::move(sent));
  SendPage({.contentType = kHtmlType,
            .caching = WebCaching::kNever,
            .body = WebConvertBuffer(html, WebEscaping::kNone)});
}

// Of the part behind the keyword of the address: "/Zvdisprec/7". -1: there is none.
int32_t NumberInAddress(std::string_view path) {
  size_t position = std::min(path.find('/', 1), path.size() - 1) + 1;
  return ParseDecimalRun(path, position).value_or(-1);
}

// Rows may have come and gone since the page was sent. -1: its record is there no more.
int32_t RowOfSentPage(const VWebContext& request, int16_t table) {
  const WebSentPage page = CurrentWebSession()->entries.PageOf(request.PageStamp());
  const int32_t place = NumberInAddress(request.Path()) - page.firstRow;
  return place >= 0 && place < std::ssize(page.records)
             ? FindSelectedRecord(page.records[static_cast<size_t>(place)], table)
             : -1;
}

void TurnPages(VFormListContext& list, WebSession& session, int32_t page) {
  const int64_t first = (int64_t{page} - 1) * gWebProcess->selectionLayout.records;
  if (page >= 1 && first < list.CountRecords()) session.firstRecord = static_cast<int32_t>(first);
}

// "ZvTAB/name=3"
void ChooseTab(saisierec& entry, std::string_view path) {
  const std::string_view rest = path.substr(std::min(path.find('/', 1), path.size() - 1) + 1);
  const std::string_view name = rest.substr(0, rest.find('='));
  size_t digits = std::min(name.size() + 1, rest.size());
  const int32_t tab = ParseDecimalRun(rest, digits).value_or(0);
  VFormObject* tabs = FindWebObject(entry, name, kTabControlDisplay);
  if (!tabs || tabs->IsDisabled()) return;
  ChooseElement(*tabs, tab);
  static_cast<VFormObject_Control*>(tabs)->RunStandardAction(kEventClick);
}

// "/Zvmap/name/number?12,34"
void ClickMap(saisierec& entry, const VWebContext& request) {
  int32_t position = -1;
  NextURLSegment(request.Path(), position);
  const std::string_view name = NextURLSegment(request.Path(), position);
  size_t digits = 0;
  const int32_t x = ParseDecimalRun(request.RawQuery(), digits).value_or(0);
  const int32_t y = ParseDecimalRun(request.RawQuery(), ++digits).value_or(0);
  if (auto* area = dynamic_cast<VFormObject_Plugin*>(FindWebObject(entry, name, kAreaDisplay)))
    area->SendFromBrowser(
        {.what = kZvAreaMapClick, .when = TickCount(), .where = {ClampToWord(y), ClampToWord(x)}});
}

// What others have done to the record while the visitor looked at it.
void TellOfOthers(const saisierec& entry, LentRecord record) {
  const int16_t table = entry.GetTableNumber();
  if (record == LentRecord::kInUse) return ShowRecordLockedAlert(table);
  if (record != LentRecord::kRelatedInUse) {
    CurrentWebSession()->message = GetIndexedString(kWebRecordChangedText).View();
    return;
  }
  for (const TableState* related : ListRecordsLedFrom(table))
    if (related->lockedByOther) return ShowRecordLockedAlert(related->table);
}

uint32_t SerialOfRecord(const saisierec& entry) {
  const RecordBuffer* record = entry.GetRecordBuffer();
  return record ? record->serial : 0;
}

// "/Zvdisprec/row/object.record" of a subform. Rows of a table may have come and gone since.
// Subrecords have their places alone: those of `shown`, the serial of the record on the page.
void OpenRowOfSubform(saisierec& entry, std::string_view path, uint32_t shown) {
  const size_t end = std::min(path.rfind('/'), path.size());
  size_t digits = end + 1;
  const FormChain objects = entry.CurrentChain();
  const int32_t key = ParseDecimalRun(path, digits).value_or(0);
  VFormObject* object =
      key >= 1 && key <= objects.Count() ? ObjectOf(objects.At(key - 1)) : nullptr;
  sousrec* list = SubformList(object);
  if (list && list->GetTableContext()->AreSubrecords() && SerialOfRecord(entry) != shown)
    return TellOfOthers(entry, LentRecord::kChanged);
  if (!list || !entry.focus.ActivateObject(object, FocusReason::kClick)) return;
  RecordIdentity row = list->GetTableContext()->IdentityAt(NumberInAddress(path));
  if (!row.subrecord) row.record = ParseDecimalRun(path, ++digits).value_or(kNoRecord);
  list->HandleDoubleClick(row);
}

// False: what he has entered was meant for something else than what is there by now, or can't go
// there. That of a variable may be for any record, which its method knows.
bool MayEnter(const saisierec& entry, LentRecord lent, const WebInputValues& changed) {
  const auto mayEnter = [&](const auto& value) {
    const bool isOfRecord = IsWebInputOfTable(value.first, entry.GetTableNumber());
    switch (lent) {
      case LentRecord::kAsItWas: return true;
      case LentRecord::kRelatedChanged: return isOfRecord;
      case LentRecord::kRelatedInUse: return isOfRecord || !IsWebInputOfField(value.first);
      default: return false;
    }
  };
  return std::ranges::all_of(changed, mayEnter);
}

LentRecord TakeRecordBack(saisierec& entry) {
  LentRecord lent = LentRecord::kInUse;
  TakeFromVisitors([&] { return (lent = entry.record.TakeBack()) != LentRecord::kInUse; });
  return lent;
}

// False: the form has refused something.
bool TakeForm(saisierec& entry, const VWebContext& request, WebInputValues& left) {
  const LentRecord lent = TakeRecordBack(entry);
  if (request.body.empty()) return true;
  const std::vector<PostedPart> posted = ReadPostedForm(request);
  WebEntries& entries = CurrentWebSession()->entries;
  const WebSentPage page = entries.PageOf(request.PageStamp());
  WebInputValues changed = WebChangedValues(posted, page.taken);
  const bool mayEnter = MayEnter(entry, lent, changed);
  entries.Enter(PlaceOf(entry), SerialOfRecord(entry), std::move(changed));
  left = WebApplyPostedValues(entry, posted, page.taken, entries.refused, mayEnter);
  if (!mayEnter && !entry.entryDone && HasServer()) TellOfOthers(entry, lent);
  if (!HasServer())
    entries.KeepEntered();
  else
    entries.NoteSentAgain(request.PageStamp());
  return left.empty();
}

// Methods may open other forms. Afterwards the page with this one leads on again, unless there is a
// new one.
void ActBeside(saisierec& entry, SessionAction action) {
  WebSession& session = *CurrentWebSession();
  const int32_t stamp = session.stamp;
  const LentRecord lent = entry.record.TakeBack();
  const bool isOutdated = lent == LentRecord::kChanged || lent == LentRecord::kRelatedChanged;
  const StProcessVariables variables;  // not those of a dialog
  const KeptRecords records;
  AnswerBesideForm(action, entry);
  session.stamp = stamp;
  if (isOutdated) session.TakeNextStamp();
}

void Act(saisierec& entry, SessionAction action, WebInputValues& left) {
  const auto held = gWebProcess->context;  // methods of the form may wait for the next one
  entry.methodsFailed = false;             // in this step
  const VWebContext& request = *held;
  VFormListContext* list = ListOf(entry);
  switch (action) {
    case SessionAction::kTakeForm: TakeForm(entry, request, left); return;
    case SessionAction::kTurnPages:
      if (list)
        TurnPages(*list, *CurrentWebSession(), NumberInAddress(request.Path()));
      else if (TakeForm(entry, request, left))
        entry.pages.TurnToPage(NumberInAddress(request.Path()));
      return;
    case SessionAction::kOpenRecord:
      if (list)
        list->OpenRecord(RowOfSentPage(request, entry.GetTableNumber()), entry.modifyAllowed, 1);
      else if (const uint32_t shown = SerialOfRecord(entry); TakeForm(entry, request, left))
        OpenRowOfSubform(entry, request.Path(), shown);
      return;
    case SessionAction::kChooseTab:
      if (TakeForm(entry, request, left)) ChooseTab(entry, request.Path());
      return;
    case SessionAction::kClickMap: entry.record.TakeBack(); return ClickMap(entry, request);
    case SessionAction::kRunTimer: entry.record.TakeBack(); return entry.idle.RunTimerNow();
    case SessionAction::kShow: return;
    case SessionAction::kSendPicture: return AnswerBesideForm(action, entry);
    default: return ActBeside(entry, action);
  }
}

// The visitor may come back, or send its page.
void NoteFormLost(const saisierec& entry) {
  WebSession& session = *CurrentWebSession();
  const TableState* state = StateOfTable(entry.GetTableNumber());
  session.hasLostForm = true;
  if (state && state->isModified && session.entries.HaveEnteredAt(PlaceOf(entry)))
    session.entries.KeepEntered();
}

// Such a step is let through only if it goes on in a list that a record covers.
bool IsOfOlderPage() {
  const VWebContext& request = *CurrentWebContext();
  return NeedsNewestPage(ActionOf(request)) && request.PageStamp() != CurrentWebSession()->stamp;
}

// The list over which a record was opened, in which nothing was entered yet. Null: there is none.
saisierec* ListBehind(saisierec& entry, const WebInputValues& left) {
  saisierec* opener = &entry;
  while (opener->child && opener->child->child) opener = &*opener->child;
  const bool isUntouched = opener->child && left.empty() && !opener->child->record.HasUserChanged();
  return isUntouched && ListOf(*opener) ? opener : nullptr;
}

// The visitor has gone back to the page with the list. False: the record stays.
bool CloseRecordOver(saisierec& list, saisierec& entry) {
  list.child->record.TakeBack();
  list.child->CancelEntry();
  RecordEntrySendMessage(entry, kFormIdle);
  return &ShownEntry(entry) == &list;
}

// An error in a method of the form ends the method. He hears of it at once, as somebody at the
// program's screen does, and nothing else counts as failed for it.
void TellMethodError() {
  if (!CurrentWebSession()) return;
  const std::string error = TakeVisitorsError();
  if (!error.empty() && HasServer()) AddToMessage(error);
}

// Shows the entry, and lets the visitor act on it. False: he has gone. `left`: what he has entered
// and the form hasn't taken; it shows until the form is sent again.
bool RunStep(saisierec& entry, WebInputValues& left) {
  WebSession& session = *CurrentWebSession();
  const bool hadForm = std::exchange(session.hasOpenForm, true);
  ShowPage(ShownEntry(entry), left);
  saisierec* const list = ListBehind(entry, left);
  session.listBehind = list ? session.listPage : 0;
  ShownEntry(entry).record.Lend();
  const bool isThere = session.WaitForRequest() && !MustEntriesEnd();
  const bool isBack = isThere && std::exchange(session.listBehind, 0) != 0 && IsOfOlderPage();
  if (isThere && (!isBack || CloseRecordOver(*list, entry)))
    Act(ShownEntry(entry), ActionOf(*CurrentWebContext()), left);
  TellMethodError();
  session.hasOpenForm = hadForm;
  if (!isThere) NoteFormLost(ShownEntry(entry));
  return isThere;
}

// Its last button may be pressed twice, and no other form may follow.
void NoteLastPageUsed() { CurrentWebSession()->TakeNextStamp(); }

// A record that was opened from the form may have closed.
void FollowStep(saisierec& entry, WebInputValues& left) {
  const saisierec* shown = &ShownEntry(entry);
  RecordEntrySendMessage(entry, kFormIdle);
  TellMethodError();  // it may not have been stored, or not deleted
  if (&ShownEntry(entry) != shown) left.clear();
}

void WebContextualEntryLoop(saisierec& entry) {
  TellMethodError();  // the record may have been refused when the entry was over
  WebSession& session = *CurrentWebSession();
  const int32_t firstBefore = std::exchange(session.firstRecord, 0);
  WebInputValues left;
  while (!entry.entryDone && RunStep(entry, left))
    if (!entry.entryDone) FollowStep(entry, left);
  if (!entry.entryDone) entry.CancelEntry();
  session.firstRecord = firstBefore;
  NoteLastPageUsed();
  // No method could go on.
  if (entry.entryCancelled && !HasServer()) gProcesses.RequestStop(session.process);
}

// Until something is hit, or the dialog has ended.
void RunDialogForVisitor(DialogContext& dialog) {
  saisierec* entry = EntryOfWindow(dialog.form->GetWindow());
  dialog.form->ClearHitName();
  WebInputValues left;
  const bool isOverForm = CurrentWebSession()->hasOpenForm;  // whose record waits for its end
  while (entry && dialog.isOpen && !dialog.form->HasEnded() &&
         dialog.form->GetHitName().IsEmpty()) {
    if (!isOverForm) LendRecords();
    const StDialogContext variables(dialog);
    if (!RunStep(*entry, left)) dialog.form->SetEnded(true, true);
    if (!isOverForm) TakeRecordsBack();
  }
  NoteLastPageUsed();
}

}  // namespace

void ShowMessageLeft() {
  WebSession& session = *CurrentWebSession();
  if (session.message.empty() || !HasServer()) return;
  const PendingReply chosen = gWebProcess->pending;
  const std::string message = std::exchange(session.message, {});
  const std::unique_ptr<Dialog> dialog = gOpenOnScreen("attention", nullptr);
  if (!dialog) return;
  dialog->SetText("mess0", message);
  for (PStr<31> hit; !gProcesses.MustStop() && dialog->Step(hit);) continue;
  gWebProcess->pending = chosen;
}

void InstallWebEntry() {
  gBrowserHost.ShowsForms = [] { return CurrentWebSession() != nullptr; };
  gBrowserHost.RunEntryLoop = WebContextualEntryLoop;
  gBrowserHost.TellMethodError = TellMethodError;
  gDialogForms.ShowElsewhere = gBrowserHost.ShowsForms;
  gDialogForms.RunElsewhere = RunDialogForVisitor;
  gOpenOnScreen = gDialogHost.Open;
  gDialogHost.Open = OpenForVisitor;
}

}  // namespace zv
