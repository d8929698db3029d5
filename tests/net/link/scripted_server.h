#pragma once

// A server that answers out of a script, reached through a network component of its own: no socket,
// no process, and every message to be seen.

#include <cstdint>
#include <deque>
#include <initializer_list>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "net/protocol/requests.h"
#include "platform/base/bytes.h"
#include "zvnet.h"

namespace zv {

class ScriptedServer {
 public:
  // Becomes the default component.
  explicit ScriptedServer(std::endian order = std::endian::big);
  ~ScriptedServer();  // also empties the hooks that the test has filled
  ScriptedServer(const ScriptedServer&) = delete;

  struct Call {
    int16_t code;
    std::string body;
  };

  // What comes after the next request of this code.
  void Answer(RequestCode code, std::string_view body = {}, int16_t status = 0);
  void AnswerWith(RequestCode code, std::vector<std::string> messages);
  std::string Header(int16_t status, int32_t length) const;
  std::string Longs(std::initializer_list<int32_t> numbers) const;

  // Sessions begin with this word, in the server's order. The first identity is answered with
  // `identity`, other requests without a script with nothing.
  int16_t firstWord;
  std::string identity;
  uint32_t address = 0x7F000001;  // of its machine
  bool hangs = false;             // messages that are asked for don't come yet
  std::deque<int32_t> errors;     // what the next transfers end with

  // What browsers of the network find.
  struct Published {
    std::string database, machine, address;
  };
  std::vector<Published> published;
  std::vector<std::string> searched;  // names that were asked for
  int openBrowsers = 0;

  const std::vector<Call>& Calls() const { return fCalls; }
  std::vector<int16_t> Codes() const;
  const std::vector<int16_t>& Answers() const { return fAnswers; }  // words of progress exchanges
  int OpenSessions() const { return fOpenSessions; }
  void SetBodyMask(uint32_t mask) { fMask = mask; }

  static void Entry(NetworkCallBlock* call);

 private:
  void Serve(NetworkCallBlock& call);
  void Take(std::string_view message);
  void Reply(const Call& call);
  void Deliver(NetworkCallBlock& call);
  void ListPublished(NetworkCallBlock& call);
  int32_t NextError();
  void Mask(std::string& body) const;

  const std::endian fOrder;
  uint32_t fMask = 0;
  int fOpenSessions = 0;
  intptr_t fLastSession = 0;
  std::map<int16_t, std::deque<std::vector<std::string>>> fScript;
  std::deque<std::string> fToClient;
  std::string fHeader, fList;
  bool fIsIdentified = false;
  NetworkCallBlock* fWaiting = nullptr;
  std::vector<Call> fCalls;
  std::vector<int16_t> fAnswers;
};

}  // namespace zv
