// Methods of the database that are told what happens to its pages.
#pragma once

#include <cstdint>

#include "toolbox/core/pstring.h"

namespace zv {

class ChartArea;

struct ChartMethods {  // empty names: none
  PStr<31> onError;    // of a command; gets the page, the error and its text
  PStr<31> onEvent;    // gets the page, the event as a bit, table and field that keep the page
};
inline ChartMethods gChartMethods;

void TellErrorMethod(int16_t error);
// Of the event that the page has noted. True: methods have asked for events of this kind. The area
// may be gone afterwards.
bool TellEventMethod(const ChartArea& area);

PStr<255> TextOfChartError(int16_t error);  // empty: it is one of the system

}  // namespace zv
