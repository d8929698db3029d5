// Web servers whose replies are written in the test.
#pragma once

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <string>
#include <thread>
#include <vector>

#include "tests/net/tcp/tcp_fixture.h"

namespace zv {

// Answers one request after the other, and hangs up each time.
class HttpReplyServer {
 public:
  explicit HttpReplyServer(std::vector<std::string> replies)
      : fListener(socket(AF_INET, SOCK_STREAM, 0)) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    EXPECT_EQ(bind(fListener, reinterpret_cast<sockaddr*>(&address), size), 0);
    getsockname(fListener, reinterpret_cast<sockaddr*>(&address), &size);
    listen(fListener, 5);
    fPort = ntohs(address.sin_port);
    fThread = std::thread([this, replies = std::move(replies)] {
      for (const std::string& reply : replies) Answer(reply);
    });
  }
  ~HttpReplyServer() { Requests(); }
  HttpReplyServer(const HttpReplyServer&) = delete;

  std::string Address(const std::string& path = "") const {
    return "http://127.0.0.1:" + std::to_string(fPort) + "/" + path;
  }
  // When all have come.
  const std::vector<std::string>& Requests() {
    shutdown(fListener, SHUT_RD);
    if (fThread.joinable()) fThread.join();
    if (fListener >= 0) close(std::exchange(fListener, -1));
    return fRequests;
  }

 private:
  static size_t MissingBytes(const std::string& request) {
    const size_t end = request.find("\r\n\r\n"), length = request.find("Content-Length: ");
    if (end == request.npos) return 1;
    const size_t body = length < end ? std::stoul(request.substr(length + 16)) : 0;
    return end + 4 + body - std::min(request.size(), end + 4 + body);
  }
  void Answer(const std::string& reply) {
    const int visitor = accept(fListener, nullptr, nullptr);
    if (visitor < 0) return;
    std::string& request = fRequests.emplace_back();
    char buffer[4096];
    while (MissingBytes(request) > 0) {
      const ssize_t got = recv(visitor, buffer, sizeof buffer, 0);
      if (got <= 0) break;
      request.append(buffer, static_cast<size_t>(got));
    }
    send(visitor, reply.data(), reply.size(), MSG_NOSIGNAL);
    close(visitor);
  }

  int fListener;
  uint16_t fPort = 0;
  std::vector<std::string> fRequests;
  std::thread fThread;
};

}  // namespace zv
