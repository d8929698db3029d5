// Plays a visitor of the program's web server, who may also send what no browser would.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace zv {

// All that comes back before the server ends the connection, or before the seconds are over.
std::string Exchange(uint16_t port, std::string_view request, int seconds = 60);

struct WebReply {
  int status = 0;  // 0: there was none
  std::string head, body;
  std::string Field(std::string_view name) const;
};
std::string ExchangeOver(int socket, std::string_view request, int seconds = 60);

WebReply ReadReply(const std::string& bytes);
WebReply Get(uint16_t port, std::string_view url);
WebReply Post(uint16_t port, std::string_view url, std::string_view data,
              std::string_view cookie = {});

// How a browser shows the page, if there is one here and ZV_SHOTS names a folder for it.
void KeepPictureOf(uint16_t port, const std::string& url, const std::string& name);

// A connection that is open and silent; it closes with the object.
class SilentVisitor {
 public:
  // `computer`: which of this machine's own addresses it comes from, 127.0.0.N.
  explicit SilentVisitor(uint16_t port, std::string_view sends = {}, uint8_t computer = 1);
  ~SilentVisitor();
  SilentVisitor(const SilentVisitor&) = delete;
  SilentVisitor& operator=(const SilentVisitor&) = delete;
  SilentVisitor(SilentVisitor&& other) noexcept;
  int Socket() const { return fSocket; }

 private:
  int fSocket;
};

}  // namespace zv
