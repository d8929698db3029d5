#pragma once

// A client's process on the server: its requests are served one after the other.

#include <deque>
#include <optional>
#include <string>

#include "server/loop.h"
#include "server/request.h"
#include "server/task.h"
#include "server/work.h"

namespace zv::server {

class Client;

class Session {
 public:
  // `process` numbers the sessions of the server from 1.
  Session(Server& server, Client& client, uint16_t channel, int16_t process);
  ~Session();  // cuts off what it is doing, and gives back all that it holds

  // False when the client floods the session. A message may end it: nothing touches it afterwards.
  [[nodiscard]] bool Deliver(std::string message);
  // Ends a Pause; from any session.
  void Wake();

  Server& GetServer() const { return fServer; }
  Client& GetClient() const { return fClient; }
  int16_t Process() const { return fProcess; }
  // The client has said who it is.
  bool IsIdentified() const { return fIsIdentified; }
  std::endian Order() const;

  // For handlers; all of them may let other sessions run.

  // For a request that goes on after its reply.
  void Answer(Result result, ByteWriter reply);
  // The same, and the client follows the work to its end. If it fails, that end is an error and the
  // last that he gets.
  void BeginProgress(ByteWriter reply);
  void Send(std::string_view message);
  // The next message, which must have this size.
  std::string Receive(size_t size);
  // One step of a long operation. False: the client wants it stopped.
  [[nodiscard]] bool ReportProgress(int32_t value) { return ReportStep(kDone, value); }
  bool EndProgress(Result result = kDone);
  // False when the time is over before Wake.
  bool Pause(std::chrono::milliseconds time);
  // Call often in long work.
  void Breathe();

  std::string loginName, userName, processName;
  int16_t user = 0;
  bool hasLoggedIn = false;
  bool isAdmitted = false;  // works for a user who has given his password
  Work work;
  // Sets and selections whose names say so belong to all sessions of the client.
  NamedWork& NamedWorkFor(std::string_view name);

 private:
  struct Closed {};  // the client broke the rules, or said good-bye

  void Run();
  void Continue();
  void ContinueSoon();
  void ServeRequest();
  bool IsFaultDue(int every);
  Result Handle(int16_t code, Call& call);
  bool ReportStep(Result result, int32_t value);
  uint32_t MaskWord() const;  // 0: bodies travel as they are
  void Mask(char* bytes, size_t size) const;
  void Trace(int16_t code, size_t sent, Result result, size_t received, Loop::Time start) const;

  Server& fServer;
  Client& fClient;
  const uint16_t fChannel;
  const int16_t fProcess;
  std::deque<std::string> fInbox;
  bool fWaitsForMessage = true;
  bool fIsIdentified = false;
  bool fHasAnswered = false;
  bool fIsFollowed = false;  // by the client, who waits for the next step
  bool fIsPaused = false;
  int fRequests = 0;
  Loop::Time fResumed;
  Task fTask;
};

}  // namespace zv::server
