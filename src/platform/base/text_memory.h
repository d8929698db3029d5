// Handles with texts that change all the time.
#pragma once

#include <string_view>

#include "platform/base/memory.h"

namespace zv {

// What a handle points at, as far as its readers need it.
struct HandleStart {
  const char* data;  // null: the handle has been freed
  Size size;
};

// Without a call.
inline std::string_view BytesOfHandle(Handle h) {
  const auto* start = reinterpret_cast<const HandleStart*>(h);
  return start->data ? std::string_view(start->data, static_cast<size_t>(start->size))
                     : std::string_view();
}

// Puts the bytes behind the first `kept` ones, and ends the handle there. One that grows bit by bit
// gets room ahead. False: memory is short, and nothing has changed. The bytes are not the handle's.
bool WriteHandleEnd(Handle h, Size kept, const char* bytes, Size count);

}  // namespace zv
