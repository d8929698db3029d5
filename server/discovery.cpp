/*
 * Answers datagrams in which clients ask for a service and, if they like, for one database. The
 * constructor builds the answer once and lets the loop call AnswerAll when the socket turns
 * readable. Question and answer have the same slots of fixed width, so names are compared slot by
 * slot.
 */
#include "server/discovery.h"

#include <netinet/in.h>
#include <sys/epoll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>

namespace zv::server {
namespace {

// Question and answer are the same record: the names of machine, service and database.
constexpr size_t kNameWidth = 32;
constexpr size_t kRecordSize = 3 * kNameWidth;

std::string Slot(std::string_view name) {
  // One byte less than the slot, so that resize leaves at least one zero for NameIn to find.
  std::string slot(name.substr(0, kNameWidth - 1));
  std::replace(slot.begin(), slot.end(), '\t', '_');
  slot.resize(kNameWidth);
  return slot;
}

std::string_view NameIn(std::string_view record, size_t index) {
  const std::string_view slot = record.substr(index * kNameWidth, kNameWidth);
  return slot.substr(0, slot.find('\0'));
}

std::string MachineName() {
  char name[256] = {};
  gethostname(name, sizeof name - 1);
  return name;
}

}  // namespace

Discovery::Discovery(Loop& loop, uint16_t port, const Publication& publication)
    : fLoop(loop),
      fSocket(socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0)),
      fAnswer(Slot(MachineName()) + Slot(publication.service) + Slot(publication.database)) {
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = htons(port);
  if (bind(fSocket, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0)
    fLoop.Watch(fSocket, EPOLLIN, [this](uint32_t) { AnswerAll(); });
}

Discovery::~Discovery() {
  fLoop.Forget(fSocket);
  close(fSocket);
}

void Discovery::AnswerAll() {
  // With room for one byte more, a datagram of 97 bytes or longer isn't taken for a record cut to
  // 96.
  char bytes[kRecordSize + 1];
  sockaddr_in peer{};
  socklen_t size = sizeof peer;
  auto* generic = reinterpret_cast<sockaddr*>(&peer);
  // Ends when recvfrom fails, as it does on this non-blocking socket once nothing waits.
  for (ssize_t got; (got = recvfrom(fSocket, bytes, sizeof bytes, 0, generic, &size)) >= 0;) {
    const std::string_view question(bytes, size_t(got));
    if (question.size() != kRecordSize || NameIn(question, 1) != NameIn(fAnswer, 1)) continue;
    const std::string_view wanted = NameIn(question, 2);
    // An empty slot for the database asks for the service alone.
    if (wanted.empty() || wanted == NameIn(fAnswer, 2))
      sendto(fSocket, fAnswer.data(), fAnswer.size(), 0, generic, size);
  }
}

}  // namespace zv::server
