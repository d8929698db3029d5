/*
 * Turns the first part of an address into an action, carries it out and decides what ends the
 * request. AnswerInSession works while no form is open, and ServeChosenPage keeps a method waiting
 * in a loop of replies and requests while its page shows. Both read the choice that a method left
 * in the pending reply of gWebProcess. HasReply is asked between the steps, because a step can run
 * a method that has already answered. Records are lent once the visitor has his reply and taken
 * back before his next request is worked on.
 */
#include "web/handlers/session_requests.h"

#include <utility>
#include <vector>

#include "data/records/current_record.h"
#include "data/records/kept_records.h"
#include "data/records/record_host.h"
#include "forms/runtime/entry/saisierec.h"
#include "platform/files/file_types.h"
#include "web/handlers/entry_loop.h"
#include "web/handlers/session_urls.h"
#include "web/handlers/standard_replies.h"
#include "web/pages/content_types.h"
#include "web/pages/menu_page.h"
#include "web/pages/picture_urls.h"
#include "web/pages/web_folder.h"
#include "web/pages/web_session.h"
#include "web/server/web_process.h"
#include "web/server/web_request.h"

namespace zv {
namespace {

// Compared in this order and without regard to case, and the first match counts. The empty name is
// the first part of the plain address "/". What matches no row is taken for a file of the web
// folder.
constexpr struct {
  std::string_view name;
  SessionAction action;
} kKeywords[] = {
    {"", SessionAction::kShow},
    {"ZvHOME", SessionAction::kShow},
    {"ZvRESYNC", SessionAction::kShow},
    {"ZvLAYOUT", SessionAction::kShow},
    {"ZvIMG", SessionAction::kSendPicture},
    {"ZvImgField", SessionAction::kSendPicture},
    {"ZvMETHOD", SessionAction::kRunMethod},
    {"ZvACTION", SessionAction::kRunMethod},
    {"ZvMENU", SessionAction::kChooseMenu},
    {"ZvDATAENTRY", SessionAction::kTakeForm},
    {"ZvDISPLAYSEL", SessionAction::kTurnPages},
    {"ZvDISPREC", SessionAction::kOpenRecord},
    {"ZvTAB", SessionAction::kChooseTab},
    {"ZvMAP", SessionAction::kClickMap},
    {"ZvREFRESH", SessionAction::kRunTimer},
    {"ZvLEFT", SessionAction::kNoteLeft},
    {"ZvBACK", SessionAction::kNoteBack},
};

// The path must not be empty, as there has to be a first character to remove. "/ZvMENU/3" gives
// "ZvMENU"; without a second slash the whole rest is the part, so "/a.txt" gives "a.txt" and "/"
// gives an empty one.
std::string_view FirstPart(std::string_view path) {
  path.remove_prefix(1);
  return path.substr(0, path.find('/'));
}

// Whatever precedes "/ZvMETHOD/" in the address is cut off, so that a redirect to the rest can
// begin another session. A redirect can't repeat a posted body, so other requests than GET leave
// the beginning empty, and AnswerWithoutForm then refuses instead of leading there.
void NoteBeginning(const VWebContext& request) {
  const std::string& address = request.RawTarget();
  const size_t method = address.find("/ZvMETHOD/");
  const bool isWhole = method != address.npos && request.Method() == HttpMethod::kGet;
  CurrentWebSession()->beginning = isWhole ? address.substr(method) : "";
}

// Loaded again, a page with a form, or one with which a method waits, shows again, and the method
// goes on waiting. Links in a page without a form may lead to its own method, which runs anew then:
// only what a session begins with has the stamp 0.
int32_t RunMethod(const VWebContext& request, const saisierec* form) {
  std::string& openedBy = CurrentWebSession()->openedBy;
  const bool isShown = form || (CurrentWebSession()->page && request.PageStamp() == 0);
  if (isShown && openedBy == request.RawTarget()) return 0;
  if (!form) NoteBeginning(request);
  // Calls can nest: while this method waits in ServeChosenPage, a request from its page can run
  // another one through AnswerFromPage. Each puts back the address that it found, so that loading
  // the outer page again is still recognized.
  const std::string before = std::exchange(openedBy, request.RawTarget());
  const int32_t result = CallMethod(request.GetFullURL());
  CurrentWebSession()->openedBy = before;
  return result;
}

// Answers as handlers do; 0 without a reply: nothing has been chosen.
int32_t Perform(SessionAction action, saisierec* form) {
  const auto held = gWebProcess->context;  // methods may wait for the next one
  const VWebContext& request = *held;
  switch (action) {
    // The file is only noted, not sent, so that AnswerFromPage can first decide whether it takes
    // the place of the waiting page.
    case SessionAction::kSendFile: gWebProcess->pending.file = request.Path(); return 0;
    case SessionAction::kSendPicture: return WebSendPictureByURL(request.Path(), form);
    case SessionAction::kRunMethod: return RunMethod(request, form);
    case SessionAction::kChooseMenu: return RunChosenMenuItem(request.Path());
    default: return 0;
  }
}

// The visitor looks at the reply, and nobody knows which method will go on.
void EndStep() {
  if (!gRecordHost.Current().inTransaction) LendRecords();
}

bool IsPageThatExists(std::string_view file) {
  return WebLookupContentType(file).flags & kPageWithTags && WebHasFile(gWebProcess->folder, file);
}

// Of a visitor who has a method's page before him. Another page of the web folder takes its place;
// what pages are made of, and what is missing, doesn't.
void AnswerFromPage(WebSession& session) {
  // Read before Perform, since a method that waits in there can leave a later request in hand.
  const SessionAction action = ActionOf(*CurrentWebContext());
  const int32_t result = Perform(action, nullptr);
  if (!HasReply()) ShowMessageLeft();
  if (HasReply()) return;
  const PendingReply& pending = gWebProcess->pending;
  const bool leadsAway = !pending.location.empty();
  const bool isFile = action == SessionAction::kSendFile;
  const bool isNextPage = isFile && IsPageThatExists(pending.file);
  // An existing page with tags is only stored, and the loop in ServeChosenPage sends it. Other
  // files, redirects and errors are sent below while the stored page stays. When nothing was
  // chosen, nothing is sent here, and the loop shows the stored page again.
  if (isNextPage) session.page = pending;
  if (leadsAway) session.hasEnded = true;
  if (result != 0 || leadsAway || (isFile && !isNextPage)) SendReplyOf(result);
}

void AnswerWithoutForm(WebSession& session) {
  const int32_t result = Perform(ActionOf(*CurrentWebContext()), nullptr);
  if (HasReply()) return;
  if (!HasServer()) {  // all that the session had there is lost, even when it comes back
    session.hasEnded = true;
    // This can put a cookie into the header of the reply, so it has to come before either reply is
    // sent.
    KeepWaitingEntries(session);
    if (!session.entries.HaveWaiting() || session.beginning.empty())
      WebSendStandardReply(kSessionRefusedReply);
    else
      SendRedirect(session.beginning);
    return;
  }
  ShowMessageLeft();
  if (HasReply()) return;
  // Whoever is led away comes back with another session.
  const bool isOver = result != 0 || !gWebProcess->pending.location.empty();
  // An error or a chosen reply goes first, then the first address that was opened, and the menu
  // bar page when there is neither.
  if (result != 0 || gWebProcess->pending.IsChosen())
    SendReplyOf(result);
  else if (const std::vector<std::string> opened = session.TakeOpened(); !opened.empty())
    SendRedirect(opened.front());
  else
    WebSendMenuBarPage();
  if (isOver) session.hasEnded = true;
}

}  // namespace

SessionAction ActionOf(const VWebContext& request) {
  const std::string_view part = FirstPart(request.Path());
  for (const auto& keyword : kKeywords)
    if (EqualIgnoringCase(part, keyword.name)) return keyword.action;
  return SessionAction::kSendFile;
}

bool NeedsNewestPage(SessionAction action) {
  switch (action) {
    case SessionAction::kChooseMenu:
    case SessionAction::kTakeForm:
    case SessionAction::kTurnPages:
    case SessionAction::kOpenRecord:
    case SessionAction::kChooseTab:
    case SessionAction::kClickMap: return true;
    default: return false;
  }
}

void LendRecords() {
  const RecordState& records = gRecordHost.Current();
  if (records.inTransaction) return;
  for (const auto& state : records.tables) {
    // The state is read before and after the release, so that only a lock given up here is noted.
    // A table that had none before stays out of the list, and TakeRecordsBack doesn't ask for a
    // lock that wasn't held.
    const bool wasLocked = !state->withoutLock;
    ReleaseCurrentLock(state->table);
    if (wasLocked && state->withoutLock) CurrentWebSession()->lentTables.push_back(state->table);
  }
}

void TakeRecordsBack() {
  // The list is emptied before the first lock is taken, so a second call in a row finds nothing to
  // do.
  for (const int16_t table : std::exchange(CurrentWebSession()->lentTables, {}))
    TakeCurrentLockBack(table);
}

bool HasReply() {
  const VWebContext* request = CurrentWebContext();
  return !request || gWebProcess->replySent || request->raw.hasBegun;
}

void AnswerInSession() {
  TakeRecordsBack();
  if (CurrentWebContext()) AnswerWithoutForm(*CurrentWebSession());
  EndStep();
}

bool ServeChosenPage(PageUse use) {
  WebSession* session = CurrentWebSession();
  if (!session || session->hasOpenForm || HasReply()) return true;
  // A page that is already stored belongs to an outer call, which is in the loop below. This call
  // then only replaces or removes that page and returns; the outer loop sends the new one, or ends
  // because there is none.
  const bool isWaiting = session->page.has_value();
  if (!isWaiting && gWebProcess->pending.IsChosen()) ShowMessageLeft();
  if (HasReply()) return false;
  const bool isLast = use == PageUse::kLast && gWebProcess->pending.IsChosen();
  if (isLast) session->hasEnded = true;  // the page's links lead out of it
  session->page.reset();
  if (gWebProcess->pending.IsChosen()) session->page = gWebProcess->pending;
  if (isWaiting) return true;
  if (isLast) {
    session->page.reset();
    SendReplyOf(0);
    session->FinishRequest();
    return true;
  }
  bool isThere = true;
  while (session->page && HasServer()) {
    // Answering the last request may have left another choice in the pending reply, so the stored
    // page is put there again each time. It isn't sent when AnswerFromPage has already answered
    // the request, for instance with a picture.
    gWebProcess->pending = *session->page;
    if (!HasReply()) SendReplyOf(0);
    EndStep();
    isThere = session->WaitForRequest();
    // Leaves before the records are taken back, as nobody is there to work on them. When the loop
    // ends because the page is gone or the server is lost, the result stays true.
    if (!isThere) break;
    TakeRecordsBack();
    AnswerFromPage(*session);
  }
  session->page.reset();
  return isThere;
}

void AnswerLastRequest(std::string_view next) {
  if (HasReply()) return;
  if (gWebProcess->pending.IsChosen())
    SendReplyOf(0);
  else
    SendRedirect(next);
}

void AnswerBesideForm(SessionAction action, saisierec& form) {
  const int32_t result = Perform(action, &form);
  if (!HasReply() && (result != 0 || gWebProcess->pending.IsChosen())) SendReplyOf(result);
}

}  // namespace zv
