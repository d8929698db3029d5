#pragma once

// Connections that nobody else can read. The program's cryptography module encrypts them, with the
// certificate "cert.pem" and its key "key.pem", which lie beside the database.

#include <netinet/in.h>

#include <filesystem>
#include <memory>

#include "net/crypto/security.h"
#include "server/line.h"

namespace zv::server {

class Encryption {
 public:
  explicit Encryption(const std::filesystem::path& database);
  ~Encryption();
  Encryption(const Encryption&) = delete;
  Encryption& operator=(const Encryption&) = delete;

  bool IsPossible() const;  // module and files are there

  // Where clients come, from now on encrypted. False: certificate and key are of no use.
  [[nodiscard]] bool Listen(int socket);
  bool IsOn() const { return fListener != nullptr; }
  std::unique_ptr<Line> Accept(sockaddr_in& peer);  // null: nobody is there any more

 private:
  const SecurityFiles fFiles;
  SLSocket* fListener = nullptr;
};

}  // namespace zv::server
