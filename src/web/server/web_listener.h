// The process that takes the visitors of the web server.
#pragma once

#include <cstdint>

namespace zv {

// The main function of the process, which ends when the server stops.
void WebListenerProcess();

// What it leaves, also when it is cut off because the database's server is lost: the next database
// is published by another one.
void EndWebListener();

// What came of its latest start: errors of the two ports, plain and encrypted.
struct WebListenResult {
  bool isKnown = false;
  int16_t error = 0, secureError = 0;
};
inline WebListenResult gWebListenResult;

}  // namespace zv
