#pragma once

#include <cstdint>

namespace zv {

// XML documents written and read event by event.
void InstallSaxCommands();

// Before a document closes: ends what is written or read in it. False: not all could be written.
bool EndXmlSaxDocument(int16_t document);

}  // namespace zv
