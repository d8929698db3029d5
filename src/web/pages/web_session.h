// Visitors who work with forms of the database. Each has a process of his own: there the methods
// run that he calls, and their forms stay open between his requests.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "toolbox/core/processes.h"
#include "web/handlers/form_data.h"
#include "web/server/web_process.h"

namespace zv {

struct SessionRequest {
  enum Kind : uint8_t {
    kShow,       // the page as it is now
    kRunMethod,  // of an address
    kPost,       // what the visitor has entered
  };
  Kind kind = kShow;
  std::string head;     // as it was sent
  std::string address;  // without that of the session
  std::vector<PostedPart> posted;

  // The answer: a form, or what a method has chosen.
  bool isAnswered = false;
  std::string page;
  PendingReply pending;
};

class WebSession {
 public:
  explicit WebSession(std::string sessionKey) : key(std::move(sessionKey)) {}

  const std::string key;
  int32_t stamp = 0;  // of the page that the visitor has; older ones are refused
  ProcessNumber process = 0;
  bool hasEnded = false;
  std::string message;  // that a dialog would have shown; the next page has it

  // In the visitor's other processes. False: the session has ended.
  bool WaitForTurn();  // until no other request is in hand; the page may be a new one then
  bool Ask(const std::shared_ptr<SessionRequest>& request);

  // In its own. The next request, which the last one gives way to; null: the visitor has gone.
  SessionRequest* WaitForRequest();
  SessionRequest* InHand() const { return fRequest.get(); }
  void End();
  void Wake();  // to end

 private:
  std::shared_ptr<SessionRequest> fRequest;
  int16_t fIsIdle = 0;
};

// For the visitor of the running process, who has logged in. Null: there are too many.
std::shared_ptr<WebSession> StartWebSession();
std::shared_ptr<WebSession> FindWebSession(std::string_view key);  // null: it has ended
void EndWebSessions();

// Of the running process; null: it is none.
WebSession* CurrentWebSession();

}  // namespace zv
