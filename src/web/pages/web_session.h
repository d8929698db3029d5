// Visitors who work with forms of the database. Each has a process of his own: there the methods
// run that he calls, and their forms stay open between his requests. Requests reach it through the
// processes that have his connections, which send on what it answers.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "toolbox/core/processes.h"
#include "web/forms/form_page.h"
#include "web/server/web_process.h"

namespace zv {

struct SessionRequest {
  std::shared_ptr<VWebContext> context;
  WebVisitor visitor;  // without his connection

  std::string reply;       // so far
  bool isLong = false;     // the reply: what was sent on is dropped, and can't be asked for again
  int32_t sendResult = 0;  // of what was sent on
  bool isOver = false;     // nothing more is written
};

// What a visitor had entered when the connection to the database was lost. It waits until he opens
// the form again, in another session.
struct WebUnsavedEntry {
  struct Place {
    int16_t user = 0, form = 0, table = 0;
    int32_t record = 0;
    bool operator==(const Place&) const = default;
  };
  Place place;
  WebLeftValues values;
};

class WebSession {
 public:
  explicit WebSession(std::string sessionKey) : key(std::move(sessionKey)) {}

  const std::string key;
  ProcessNumber process = 0;
  bool hasEnded = false;  // it takes no more requests
  int32_t stamp = 0;      // of the page that the visitor has; what older ones ask for is refused
  std::string message;    // that a dialog would have shown; the next page has it
  WebLeftValues left;     // by the form; the same
  std::string openedBy;   // the address of the method that runs, and may have opened it
  std::string beginning;  // where another session begins with the same method; empty: nowhere
  WebUnsavedEntry unsaved;
  bool hasOpenForm = false;
  bool hasShownForm = false;
  int32_t firstRecord = 0;  // of a selection, on the page that shows it

  // --- In the visitor's other processes ---

  // Until no other request is in hand; the page may be a new one then. False: it has ended.
  bool WaitForTurn();
  // Sends what the session answers. False: it has ended without a word. `isStep`: from one page to
  // the next.
  bool Serve(bool isStep);
  // Who presses a button twice, or loads a page again, gets the same reply. False: the last step
  // was another one.
  bool ServeAgain();
  // His browser shows another page. He may come back for a moment; then records that he has left
  // open are free for others. For himself they are as soon as he begins anew.
  void NoteLeft();
  void EndIfLeft();

  // --- In its own ---

  // Ends the last request, and makes the next one that of the running process. False: the visitor
  // has gone.
  bool WaitForRequest();
  int32_t Write(std::string_view bytes);  // of the reply; as WebSendBytes
  void End();

  // --- For all sessions together ---

  void Wake();
  bool IsOver() const { return fEnded != 0; }
  bool IsForgotten() const;
  bool MayGiveWay() const;
  uint32_t IdleTicks() const;

 private:
  bool Relay(std::shared_ptr<SessionRequest> request);
  void FinishRequest();
  void WaitIdle();

  std::shared_ptr<SessionRequest> fRequest;   // null: none
  bool fIsInHand = false;                     // of the session's process
  std::shared_ptr<SessionRequest> fLastStep;  // null: there was none, or it was too large to keep
  int16_t fIsIdle = 0;
  bool fWasLeft = false;
  uint32_t fIdleSince = 0, fEnded = 0;  // ticks
};

// For the visitor of the running process, who has logged in. Null: there are too many.
std::shared_ptr<WebSession> StartWebSession();
// Null: there is none. One that has ended is known for a while.
std::shared_ptr<WebSession> FindWebSession(std::string_view key);
void EndWebSessions();

// Of the running process; null: it is none.
WebSession* CurrentWebSession();

}  // namespace zv
