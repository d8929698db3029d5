// A fault for tests of clients: a connection breaks between two changes of the design.
#pragma once

namespace zv::server {

struct DesignCut {
  int at = 0;  // ahead of the n-th of them, and never again; 0: never
  int seen = 0;

  bool IsDue() { return ++seen == at; }
};
inline DesignCut gDesignCut;

}  // namespace zv::server
