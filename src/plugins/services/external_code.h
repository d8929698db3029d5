// Tokenised lines as plug-ins keep them, in documents of their own too: a head, then the line, in
// the byte order of the machine that wrote it. Older ones have no head.
#pragma once

#include "platform/base/memory.h"

namespace zv {

struct ExternalLine {
  OwnedHandle tokens;  // that can be run and shown here; null: an error
  int16_t error = 0;
};
ExternalLine ReadExternalLine(Handle code);

// Puts the head in front of a line. Null: there is no memory for it.
OwnedHandle MakeExternalLine(Handle tokens);

// The same code in the other byte order. Answers the error; then nothing has changed.
int16_t SwapExternalLine(Handle code);

}  // namespace zv
