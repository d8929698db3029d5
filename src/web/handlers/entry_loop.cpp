#include "web/handlers/entry_loop.h"

#include <memory>
#include <string>
#include <utility>

#include "forms/runtime/entry/browser_host.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_window.h"
#include "toolbox/core/dialog_host.h"
#include "web/forms/form_page.h"
#include "web/handlers/posted_form.h"
#include "web/pages/web_session.h"

namespace zv {
namespace {

// The program's dialogs would wait for ever: the next page says what they do, and nothing is agreed
// to.
class PageMessage final : public Dialog {
 public:
  void SetText(const char*, PView text) override {
    if (WebSession* session = CurrentWebSession(); session && !text.empty())
      session->message += (session->message.empty() ? "" : "\r") + std::string(text);
  }
  PStr<255> GetText(const char*) override { return {}; }
  void SetLong(const char*, int32_t) override {}
  int32_t GetLong(const char*) override { return 0; }
  void Enable(const char*, bool) override {}
  bool Step(PStr<31>&) override { return false; }
  bool WasCancelled() override { return true; }
};

auto* gOpenOnScreen = gDialogHost.Open;

// Each answer is a new page, and the one before can't be posted any more.
void ShowPage(saisierec& entry, WebSession& session) {
  SessionRequest* request = session.InHand();
  if (!request || request->isAnswered) return;
  ++session.stamp;
  request->page = WebBuildFormPage({.form = entry,
                                    .linksAreRelative = false,
                                    .session = session.key + "." + std::to_string(session.stamp),
                                    .message = std::exchange(session.message, {})});
  request->isAnswered = true;
}

void WebContextualEntryLoop(saisierec& entry) {
  WebSession& session = *CurrentWebSession();
  TakeDesignedSize(entry);
  // A list has no page yet.
  while (!entry.entryDone && !entry.IsListForm()) {
    ShowPage(entry, session);
    const SessionRequest* request = session.WaitForRequest();
    if (!request || MustEntriesEnd()) break;
    if (request->kind == SessionRequest::kPost) WebApplyPostedValues(entry, request->posted);
  }
  if (!entry.entryDone) entry.entryDone = entry.entryCancelled = true;
}

}  // namespace

void InstallWebEntry() {
  gBrowserHost.ShowsForms = [] { return CurrentWebSession() != nullptr; };
  gBrowserHost.RunEntryLoop = WebContextualEntryLoop;
  gOpenOnScreen = gDialogHost.Open;
  gDialogHost.Open = [](const char* form, WindowRef parent) -> std::unique_ptr<Dialog> {
    if (CurrentWebSession()) return std::make_unique<PageMessage>();
    return gOpenOnScreen(form, parent);
  };
}

}  // namespace zv
