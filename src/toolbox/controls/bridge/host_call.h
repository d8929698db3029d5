// Calls of the application by selector.
#pragma once

#include "toolbox/core/pstring.h"
#include "toolbox/core/startup.h"
#include "toolbox/core/string.h"
#include "zvservices.h"

namespace zv {

// A block with nothing in it. Fill the fields that the service reads, call, and read its answers.
struct HostCall : HostCallBlock {
  HostCall() : HostCallBlock{} {}

  // Answers whether the service did its work.
  bool Do(int16_t selector) {
    CallHost(static_cast<int16_t>(-selector), *this);  // negative: called by the toolbox
    return error == 0;
  }

  PBuffer Text() { return text; }
  PBuffer Name() { return {name, kNameBytes}; }
  void SetHandle(const void* address) { handle = reinterpret_cast<intptr_t>(address); }

  // A text, picture or BLOB among the data of a field. Longer ones than fit the 16-bit length are
  // the whole handle.
  void SetValueHandle(Handle data, int32_t length) {
    valueHandle = reinterpret_cast<intptr_t>(data);
    valueLength = static_cast<int16_t>(length > INT16_MAX ? kWholeHandle : length);
  }
  Handle ValueHandle() const { return reinterpret_cast<Handle>(valueHandle); }
  int32_t ValueLength() const;  // never more than the handle has

 private:
  static constexpr int32_t kNameBytes = 81, kWholeHandle = -1;
};

}  // namespace zv
