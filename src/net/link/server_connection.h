// A session with the server and what travels over it, one exchange at a time.
//
// A process can end in the middle of an exchange. So everything that the network may still read or
// write lies here, and so does where the exchange stands: whoever uses the connection next brings
// it to its end first.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "net/link/server_reply.h"
#include "net/protocol/requests.h"
#include "toolbox/core/processes.h"

namespace zv {

// As it travels, but for the byte order.
struct MessageHeader {
  int16_t code = 0;  // of a request, or the status of a reply
  int32_t length = 0;
};
constexpr int32_t kMessageHeaderSize = 6;

struct ServerRequest {
  RequestCode code;
  std::string_view body = {};
};

class ServerConnection {
 public:
  ServerConnection(intptr_t session, intptr_t line, int16_t component);
  ~ServerConnection();  // ends the session
  ServerConnection(const ServerConnection&) = delete;
  ServerConnection& operator=(const ServerConnection&) = delete;

  // The network connection under the session. Processes with the same one lose it together.
  intptr_t Line() const { return fLine; }
  intptr_t Session() const { return fSession; }
  [[nodiscard]] int16_t ReceiveFirstWord(int16_t& word);
  // Applied to all bodies from the next request on; 0 is none.
  void SetBodyMask(uint32_t mask);

  bool isIdentified = false;  // the server knows who uses it
  bool hasOldUser = false;    // who has logged in as another one elsewhere in the program
  static constexpr ProcessNumber kNobody = -1;
  ProcessNumber user = kNobody;  // see ConnectionHold

  // Sends a request and reads the reply. For requests with a progress exchange or with more data
  // behind their reply, the calls below must follow before the next one.
  ServerReply Ask(const ServerRequest& request);
  const MessageHeader& LastHeader() const { return fHeader; }

  // Sends a request whose answer tells its sender nothing. Recover reads that, and then it is here.
  struct Told {
    RequestCode code;
    std::string body;
    int16_t error = 0;
  };
  void Tell(const ServerRequest& request);
  std::vector<Told> TakeTold() { return std::exchange(fTold, {}); }

  // Sends requests without more than a reply, whose turn comes soon. Ask answers each with what
  // Recover has read meanwhile, and sends it again when another one may have changed that. Nobody
  // asks again for records to be released: when the server didn't do it, they count as told.
  void AskAhead(std::span<const ServerRequest> requests);
  void ForgetAhead(RequestCode code);  // what Recover has read

  // The next news of the server's work. False: there is none, the work and its results are over, or
  // the connection failed.
  struct Progress {
    int32_t value;  // -1: the work has ended
    int16_t error;  // of the work, as a positive number
  };
  bool NextProgress(Progress& progress);
  void AnswerProgress(bool goOn);  // after each
  // Of the network, in the last exchange. After a reconnection nobody knows what came of the work.
  int16_t ExchangeError() const { return fExchangeError; }
  // What followed the work; empty when nothing did.
  const std::vector<int32_t>& Results() const { return fResults; }
  OwnedHandle TakeValues() { return fValues.TakeHandle(); }

  // How long its user has waited for the server to take or send what he wants. Signs of life don't
  // count.
  uint32_t WaitingTicks() const;
  // What follows a reply comes right behind it: a server that sends none of it for so long has
  // announced more than there is.
  bool MissesPieces() const;
  // He waits no longer, and the connection counts as lost, also when its line is back.
  void GiveUp();
  bool IsGivenUp() const { return fIsGivenUp; }

  int16_t Failure() const { return fFailure; }  // of the network
  void ForgetFailure() { fFailure = 0; }        // it is back

  // Data behind a reply, in the server's pieces. Null after an error.
  const char* ReceivePiece(int32_t size, int16_t& error);
  void EndPieces();

  // Brings what an ended process left behind to its end. False: the connection can't be used.
  [[nodiscard]] bool Recover();

 private:
  // What is sent or received next.
  enum class Step {
    kNone,
    kRequest,
    kHeader,
    kPushed,
    kBody,
    kProgress,
    kAnswer,
    kResults,
    kValues,
    kPieces,
  };

  // Room for what comes. When memory is short the bytes still have to be taken from the network.
  class Incoming {
   public:
    bool Prepare(int32_t size);
    bool IsKept() const { return fHandle != nullptr; }
    void* Room() const;
    int32_t Size() const { return fSize; }
    std::string_view Bytes() const { return {static_cast<const char*>(Room()), size_t(fSize)}; }
    OwnedHandle TakeHandle() { return std::move(fHandle); }

   private:
    OwnedHandle fHandle;
    std::unique_ptr<char[]> fSpare;
    int32_t fSize = 0;
  };

  struct Ahead {
    RequestCode code;
    std::string body;
    std::optional<ServerReply> reply;  // none: it is on its way, behind those before it
    bool MayDifferAfter(const ServerRequest& other) const;
  };

  void Prepare(const ServerRequest& request);
  void BeginReply(RequestCode request);
  std::vector<Ahead>::iterator NextAhead();
  bool FinishAhead();
  void LoseAhead(int16_t error);
  void ApplyMask(char* bytes, size_t count) const;

  int16_t Advance();
  [[nodiscard]] int16_t Transfer();
  [[nodiscard]] int16_t Receive(void* room, int32_t size);
  [[nodiscard]] int16_t ReceiveInto(const Incoming& incoming);
  int16_t Arrived();
  int16_t HeaderArrived();
  int16_t ExpectBody();
  void PushedArrived();
  void BodyArrived();
  void SendServerWord(int16_t word);
  void AnswerSent();
  int16_t ResultsArrived();

  const intptr_t fSession, fLine;
  const int16_t fComponent;
  std::array<char, 4> fMask{};
  bool fIsMasked = false;

  Step fStep = Step::kNone;
  bool fIsMoving = false;  // the step's bytes are on their way
  std::optional<uint32_t> fWaitsSince;
  bool fIsGivenUp = false;
  int16_t fFailure = 0;  // of the network; nothing more can be exchanged

  RequestRow fRequest;
  std::array<char, kMessageHeaderSize> fHeaderBytes{};
  MessageHeader fHeader;
  std::string fBody;
  Incoming fPushed, fReply, fValues;
  Step fAfterPushed = Step::kNone;
  int16_t fReplyError = 0, fExchangeError = 0;
  std::vector<Told> fTold;
  std::vector<Ahead> fAhead;
  bool fMoreFollow = false;  // of them, at once

  std::array<char, 2> fAnswer{};
  bool fGoesOn = false;
  std::array<char, 16> fResultBytes{};
  std::vector<int32_t> fResults;
  std::string fPiece;
};

}  // namespace zv
