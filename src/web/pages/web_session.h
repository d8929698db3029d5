// Visitors who work with forms of the database. Each has a process of his own: there the methods
// run that he calls, and their forms stay open between his requests. Requests reach it through the
// processes that have his connections, which send on what it answers.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "toolbox/core/processes.h"
#include "web/pages/web_entries.h"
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

class WebSession {
 public:
  WebSession(std::string sessionKey, uint32_t visitorsAddress)
      : key(std::move(sessionKey)), address(visitorsAddress) {}

  const std::string key;
  const uint32_t address;
  WebCredentials login;  // with which it has begun; empty: nobody asks for one
  ProcessNumber process = 0;
  bool hasEnded = false;  // it takes no more requests
  int32_t stamp = 0;      // of the page that leads on; what others ask for is refused
  std::string message;    // that a dialog would have shown; the next page has it
  std::string openedBy;   // the address of the method that runs, and may have opened it
  std::string beginning;  // where another session begins with the same method; empty: nowhere
  WebEntries entries;
  bool hasOpenForm = false;
  std::optional<PendingReply> page;  // with which a method waits for the visitor
  std::vector<int16_t> lentTables;   // whose current records are free for others until he comes
  bool hasLostForm = false;  // it has ended while one was open, whose page may still be sent
  int32_t firstRecord = 0;   // of a selection, on the page that shows it
  std::string menuMethods;   // behind the items of the page of menus, as they stood there
  int32_t listPage = 0;      // the stamp of the last page with a list
  // The same, while a record shows that was opened there and in which nothing was entered: the
  // visitor may go back and open another one. 0: he can't.
  int32_t listBehind = 0;

  // --- Of the same visitor ---

  std::weak_ptr<WebSession> opener;  // whose method has started this one; empty: the visitor has
  // Where those that it has started wait for him with a form, in other windows of his browser.
  std::vector<std::string> TakeOpened();
  std::string AddressOf(std::string_view path) const;  // within the session

  void TakeNextStamp() { stamp = ++fLastStamp; }  // for the next page

  // --- In the visitor's other processes ---

  // Until no other request is in hand; the page may be a new one then. False: it has ended.
  bool WaitForTurn();
  bool IsInHand(const VWebContext& request) const;  // or one that asks for the same
  enum class Step : uint8_t {
    kNone,
    kForm,    // from one page to the next
    kMethod,  // a link that has run one
  };
  // Sends what the session answers. False: it has ended without a word.
  bool Serve(Step step);
  // Who presses a button twice, or loads a page again, gets the same reply. False: the last step of
  // the kind was another one.
  bool ServeAgain(Step step);
  // His browser shows another page than this one. He may come back for a moment; then records that
  // he has left open are free for others. For himself they are as soon as he begins anew.
  void NoteLeft(int32_t pageStamp);
  // To an older page, or the newest one. 0: to one that doesn't tell when he leaves it.
  void NoteBack(int32_t pageStamp);
  void EndIfLeft();

  // --- In its own ---

  // Ends the last request, and makes the next one that of the running process. False: the visitor
  // has gone.
  bool WaitForRequest();
  int32_t Write(std::string_view bytes);  // of the reply; as WebSendBytes
  void FinishRequest();                   // its reply is whole
  void End();

  // --- For all sessions together ---

  void Wake();
  bool IsOver() const { return fEnded != 0; }
  bool IsForgotten() const;
  bool IsIdle() const { return fIsIdle != 0 && !hasEnded; }
  bool MayGiveWay() const;
  uint32_t IdleTicks() const;

 private:
  bool Relay(std::shared_ptr<SessionRequest> request);
  void WaitIdle();

  std::shared_ptr<SessionRequest> fRequest;  // null: none
  bool fIsInHand = false;                    // of the session's process
  // By the kind of step. Null: there was none, or it was too large to keep.
  std::map<Step, std::shared_ptr<SessionRequest>> fLastSteps;
  int16_t fIsIdle = 0;
  bool fWasLeft = false;
  int32_t fBackAt = 0;      // the stamp of the page that he has gone back to
  bool fIsOffered = false;  // to its opener's visitor
  bool fIsSettled = false;  // it is, or the opener won't wait for that
  std::vector<std::string> fOpened;
  int32_t fLastStamp = 0;
  uint32_t fIdleSince = 0, fEnded = 0;  // ticks
};

// For the visitor of the running process, who has logged in. Null: there are too many.
std::shared_ptr<WebSession> StartWebSession();
// For a process that the running one starts: of a visitor, it is a session of his, too. Empty: not.
std::function<void(const std::function<void()>& method)> SessionForNewProcess();
// Null: there is none. One that has ended is known for a while.
std::shared_ptr<WebSession> FindWebSession(std::string_view key);
void EndWebSessions();

// Of the running process; null: it is none.
WebSession* CurrentWebSession();

}  // namespace zv
