#include "web/server/request_body.h"

#include "toolbox/core/processes.h"
#include "web/server/web_process.h"
#include "web/server/web_settings.h"
#include "xml/http/message_reader.h"
#include "zvnet.h"

namespace zv {
namespace {

constexpr int64_t kMostOfAll = int64_t{512} << 20;  // bytes that all bodies may take together

int64_t gTaken = 0;

// What the process's body takes, until the process gives it back or ends.
struct BodyShare {
  ~BodyShare() { Set(0); }
  void Set(int64_t wanted) {
    gTaken += wanted - bytes;
    bytes = wanted;
  }
  int64_t bytes = 0;
};
PerProcess<BodyShare> gShare;

int32_t StatusOf(ReadOutcome outcome, bool isFull) {
  switch (outcome) {
    case ReadOutcome::kDone: return 0;
    case ReadOutcome::kTooLarge: return isFull ? 503 : 413;
    case ReadOutcome::kMalformed: return 400;
    default: return kZvNetConnectionLost;
  }
}

}  // namespace

int32_t ReadRequestBody() {
  VWebContext& context = *CurrentWebContext();
  const HttpBody body = BodyOfHttpRequest(context.Fields());
  if (body.kind == HttpBody::kChunked) return 411;
  if (body.length > gWebSettings.maximumRequest) return 413;
  if (HasHttpField(context.Fields(), "Expect", "100-continue"))
    WebSendBytes("HTTP/1.1 100 Continue\r\n\r\n");

  WebVisitor& visitor = gWebProcess->visitor;
  StreamSource source(visitor.connection, visitor.component);
  MessageReader reader(source, {.body = gWebSettings.maximumRequest}, std::move(visitor.surplus));
  bool isFull = false;
  const ReadOutcome outcome = reader.ReadBody(body, [&](std::string_view bytes) {
    gShare->Set(static_cast<int64_t>(context.body.size() + bytes.size()));
    isFull = gTaken > kMostOfAll;
    if (!isFull) context.body += bytes;
    return !isFull;
  });
  return StatusOf(outcome, isFull);
}

void ReleaseRequestBody() { gShare->Set(0); }

}  // namespace zv
