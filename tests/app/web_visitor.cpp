/*
 * Talks to a web server on this machine through plain sockets, with requests put together as text.
 * Get and Post build a request and pass it to Exchange, which opens a SilentVisitor, sends, and
 * collects bytes until the connection ends or stays quiet too long; ReadReply then splits them
 * into status, head and body. A connection that fails gives an empty string, and so a WebReply
 * whose status is 0.
 */
#include "tests/app/web_visitor.h"

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cstdlib>
#include <utility>

#include "xml/http/http_text.h"

namespace zv {
namespace {

void SendAll(int socket, std::string_view bytes) {
  while (!bytes.empty()) {
    // The kernel may take just a part, so the loop goes on with the rest. Without MSG_NOSIGNAL, a
    // server that has already hung up would end the whole test program with SIGPIPE.
    const ssize_t sent = send(socket, bytes.data(), bytes.size(), MSG_NOSIGNAL);
    if (sent <= 0) return;
    bytes.remove_prefix(static_cast<size_t>(sent));
  }
}

}  // namespace

void KeepPictureOf(uint16_t port, const std::string& url, const std::string& name) {
  const char* folder = std::getenv("ZV_SHOTS");
  if (!folder || std::system("command -v chromium >/dev/null") != 0) return;
  const std::string call =
      "chromium --headless --no-sandbox --disable-gpu --window-size=1000,700 "
      "--screenshot='" +
      std::string(folder) + "/" + name + ".png' 'http://127.0.0.1:" + std::to_string(port) + url +
      "' >/dev/null 2>&1";
  EXPECT_EQ(std::system(call.c_str()), 0) << call;
}

SilentVisitor::SilentVisitor(uint16_t port, std::string_view sends, uint8_t computer)
    : fSocket(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl((INADDR_LOOPBACK & 0xFFFFFF00) | computer);
  // The port is still 0 here, so the system picks a free one for the visitor's own end. Only after
  // that does the same struct take the server's port and address.
  if (computer != 1) {
    EXPECT_EQ(bind(fSocket, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
  }
  address.sin_port = htons(port);
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  if (connect(fSocket, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0) {
    close(fSocket);
    fSocket = -1;
  }
  if (fSocket >= 0) SendAll(fSocket, sends);
}

// The object moved from keeps -1, so just one of the two destructors closes the socket.
SilentVisitor::SilentVisitor(SilentVisitor&& other) noexcept
    : fSocket(std::exchange(other.fSocket, -1)) {}

SilentVisitor::~SilentVisitor() {
  if (fSocket >= 0) close(fSocket);
}

std::string Exchange(uint16_t port, std::string_view request, int seconds) {
  const SilentVisitor visitor(port);
  return visitor.Socket() < 0 ? std::string() : ExchangeOver(visitor.Socket(), request, seconds);
}

std::string ExchangeOver(int socket, std::string_view request, int seconds) {
  SendAll(socket, request);
  const timeval patience{seconds, 0};
  // recv gives up after this long without a byte, which ends the loop below with whatever has come
  // so far.
  setsockopt(socket, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
  std::string reply;
  char piece[4096];
  ssize_t got;
  while ((got = recv(socket, piece, sizeof piece, 0)) > 0)
    reply.append(piece, static_cast<size_t>(got));
  return reply;
}

std::string WebReply::Field(std::string_view name) const {
  HttpReplyHead read;
  ParseHttpReplyHead(head, read);
  const std::string* value = FindHttpField(read.fields, name);
  return value ? *value : std::string();
}

WebReply ReadReply(const std::string& bytes) {
  WebReply reply;
  const size_t end = bytes.find("\r\n\r\n");
  if (end == bytes.npos || !bytes.starts_with("HTTP/")) return reply;
  // In "HTTP/1.1 200 OK" the status starts at offset 9. The shortest text that gets here has 9
  // bytes, so the offset is at most the closing zero, which reads as status 0.
  reply.status = std::atoi(bytes.c_str() + 9);
  reply.head = bytes.substr(0, end + 4);
  reply.body = bytes.substr(end + 4);
  return reply;
}

WebReply Get(uint16_t port, std::string_view url) {
  return ReadReply(
      Exchange(port, "GET " + std::string(url) + " HTTP/1.1\r\nHost: localhost\r\n\r\n"));
}

WebReply Post(uint16_t port, std::string_view url, std::string_view data, std::string_view cookie) {
  std::string request = "POST " + std::string(url) + " HTTP/1.1\r\nHost: localhost\r\n";
  if (!cookie.empty()) request += "Cookie: " + std::string(cookie) + "\r\n";
  // The data is sent as given, so the caller has to encode it as a form already.
  request += "Content-Type: application/x-www-form-urlencoded\r\nContent-Length: " +
             std::to_string(data.size()) + "\r\n\r\n" + std::string(data);
  return ReadReply(Exchange(port, request));
}

}  // namespace zv
