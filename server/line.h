#pragma once

// What the bytes of a connection go through: a socket of its own, with or without encryption.

#include <sys/types.h>
#include <sys/uio.h>

#include <memory>
#include <span>

#include "net/protocol/packet_header.h"

namespace zv::server {

class Line {
 public:
  virtual ~Line() = default;  // closes the socket
  virtual int Socket() const = 0;
  void Refuse(RefusalReason reason) const;  // in the place of a greeting, and in the clear

  // As those of the host: -1 and errno. Whoever sends goes on until everything is gone.
  virtual ssize_t Receive(char* buffer, size_t size) = 0;
  virtual ssize_t Send(std::span<const iovec> parts) = 0;

  // Before anything else is sent or received, both sides agree on the encryption, step by step.
  virtual bool HasAgreed() const { return true; }
  [[nodiscard]] virtual bool Agree() { return true; }  // a step; false: there is no agreement
  // What couldn't leave must be the next to be sent.
  virtual bool HoldsPiece() const { return false; }
};

std::unique_ptr<Line> PlainLine(int socket);

}  // namespace zv::server
