#include "web/handlers/session_urls.h"

#include "web/handlers/method_urls.h"
#include "web/handlers/session_requests.h"
#include "web/handlers/standard_replies.h"
#include "web/handlers/static_files.h"
#include "web/pages/content_types.h"
#include "web/pages/web_session.h"
#include "web/server/web_hooks.h"

namespace zv {
namespace {

constexpr std::string_view kCookie = "ZvSession=";

// People send on the addresses that their browsers show, and share their machines.
bool IsOfAnother(const WebSession& session) {
  return !session.login.user.IsEmpty() && session.login != CurrentWebContext()->Credentials();
}

// That this visitor had last with this browser. It tells none to links from elsewhere.
std::string_view LastSessionKey(const VWebContext& context) {
  const std::string* cookies = FindHttpField(context.Fields(), "Cookie");
  const size_t start = cookies ? cookies->find(kCookie) : std::string::npos;
  if (start == std::string::npos) return {};
  const std::string_view value = std::string_view(*cookies).substr(start + kCookie.size());
  return value.substr(0, value.find(';'));
}

std::shared_ptr<WebSession> LastSession(const VWebContext& context) {
  const std::shared_ptr<WebSession> last = FindWebSession(LastSessionKey(context));
  return last && IsOfAnother(*last) ? nullptr : last;
}

void NoteLastSession(const WebSession& session) {
  CurrentWebContext()->reply.SetField(
      "Set-Cookie", std::string(kCookie) + session.key + "; Path=/; HttpOnly; SameSite=Strict",
      FieldUse::kReplace);
}

// They need neither the session nor its turn, unless a plug-in is to see them.
bool IsSentAsItIs(std::string_view file) {
  return !HasWebFilters() && !(WebLookupContentType(file).flags & kPageWithTags);
}

// Of the list that still shows, or is covered by an untouched record, whichever of its pages the
// visitor has gone back to.
bool GoesOnInList(const WebSession& session, const VWebContext& context, SessionAction action) {
  const int32_t list = session.listBehind != 0 ? session.listBehind : session.stamp;
  const WebSentPage asked = session.entries.PageOf(context.PageStamp());
  const WebEntryPlace shown = session.entries.PageOf(list).place;
  const bool isOfList =
      action == SessionAction::kTurnPages ||
      (action == SessionAction::kOpenRecord && !asked.records.empty());  // not of a subform
  return isOfList && context.Method() == HttpMethod::kGet && asked.place.form != 0 &&
         asked.place.form == shown.form && asked.place.table == shown.table;
}

// A method runs once for a click. Browsers say when they only load a page again. A form is made
// anew, and so is the page with which the session began.
bool IsMethodLoadedAgain(const WebSession& session, const VWebContext& context,
                         SessionAction action) {
  const std::string* cache = FindHttpField(context.Fields(), "Cache-Control");
  return action == SessionAction::kRunMethod && context.Method() == HttpMethod::kGet && cache &&
         (cache->find("max-age=0") != cache->npos || cache->find("no-cache") != cache->npos) &&
         !session.hasOpenForm && !(session.page && context.PageStamp() == 0);
}

}  // namespace

void KeepWaitingEntries(const WebSession& session) {
  if (session.entries.HaveWaiting() && !LastSessionKey(*CurrentWebContext()).empty())
    NoteLastSession(session);
}

int32_t WebBeginSession() {
  const VWebContext& context = *CurrentWebContext();
  if (!AuthenticateForMethod()) return 0;
  if (ActionOf(context) == SessionAction::kRunMethod && !IsWebMethodAddress(context.Path()))
    return kErrNotFound;
  const std::shared_ptr<WebSession> last = LastSession(context);
  // Who enters the address of his open form again wants to go on with it, and would find its record
  // in use by himself.
  const bool isBack = last && !last->hasEnded && last->hasOpenForm &&
                      context.Method() == HttpMethod::kGet &&
                      last->beginning == context.RawTarget();
  if (isBack) return SendRedirect(last->AddressOf("/"));
  if (last) last->EndIfLeft();
  const std::shared_ptr<WebSession> session = StartWebSession();
  if (!session) return WebSendStandardReply(kTooManySessionsReply);
  if (last && (last->hasEnded || !last->hasOpenForm)) session->entries.TakeWaiting(last->entries);
  NoteLastSession(*session);
  if (context.Method() == HttpMethod::kGet)
    return SendRedirect(session->AddressOf(context.RawTarget()));
  // A browser would forget what it has posted.
  return session->Serve(WebSession::Step::kNone) ? 0 : WebSendStandardReply(kErrorReply);
}

int32_t WebDispatchContextURL() {
  const VWebContext& context = *CurrentWebContext();
  const SessionAction action = ActionOf(context);
  const std::shared_ptr<WebSession> session = FindWebSession(context.SessionKey());
  if (!session) return WebSendStandardReply(kSessionRefusedReply);
  if (IsOfAnother(*session)) {
    gWebProcess->needsAuthentication = true;
    return 0;
  }
  if (action == SessionAction::kNoteLeft || action == SessionAction::kNoteBack) {
    if (action == SessionAction::kNoteLeft)
      session->NoteLeft(context.PageStamp());
    else
      session->NoteBack(context.PageStamp());
    return SendStatus(204);
  }
  if (action == SessionAction::kSendFile && IsSentAsItIs(context.Path())) {
    const int32_t result = WebSendStaticFile(context.Path());
    if (result != kErrNotFound) return result;
  }
  const bool isStep = NeedsNewestPage(action);
  const bool isPressedTwice = action == SessionAction::kRunMethod && session->IsInHand(context);
  const bool isOpen = session->WaitForTurn();
  // An item that is clicked once more shows the form again that it has opened.
  if (action == SessionAction::kChooseMenu && session->hasOpenForm) {
    session->NoteBack(0);
    if (session->ServeAgain(WebSession::Step::kForm)) return 0;
  }
  if (isStep && (!isOpen || context.PageStamp() != session->stamp)) {
    session->NoteBack(0);
    if (session->ServeAgain(WebSession::Step::kForm)) return 0;
    if (!isOpen || !GoesOnInList(*session, context, action)) {
      session->entries.KeepPosted(context);
      if (isOpen) return WebSendStandardReply(kPageOutdatedReply, session->AddressOf("/"));
      KeepWaitingEntries(*session);
      if (session->entries.HaveWaiting() && !session->beginning.empty())
        return SendRedirect(session->beginning);
    }
  }
  if ((isPressedTwice || IsMethodLoadedAgain(*session, context, action)) &&
      session->ServeAgain(WebSession::Step::kMethod))
    return 0;
  const WebSession::Step step = isStep                                ? WebSession::Step::kForm
                                : action == SessionAction::kRunMethod ? WebSession::Step::kMethod
                                                                      : WebSession::Step::kNone;
  return isOpen && session->Serve(step) ? 0 : WebSendStandardReply(kSessionRefusedReply);
}

}  // namespace zv
