// What follows the head of a request. Bodies grow with what arrives: most of them before a process
// has the visitor, so that silent ones keep none busy.
#pragma once

#include <cstddef>
#include <cstdint>

namespace zv {

class VWebContext;

// What a body takes of the memory that there is for all of them together.
class BodyShare {
 public:
  BodyShare() = default;
  ~BodyShare() { Set(0); }
  BodyShare(const BodyShare&) = delete;
  BodyShare& operator=(const BodyShare&) = delete;
  bool Set(size_t bytes);  // false: there is no room for so many

 private:
  size_t fBytes = 0;
};

// How much of it the listener waits for. 0: there is none, or the request will be refused.
size_t ExpectedBodyLength(const VWebContext& request);

// Into the request in hand. 0; above 0 the status that refuses it; below 0 the connection is gone
// and nothing may run.
int32_t ReadRequestBody();
void ReleaseRequestBody();

}  // namespace zv
