/* Areas that may need more room on paper than their frames have. For authors of plug-ins, beside
 * zvplugin.h. */
#ifndef ZVPRINT_H
#define ZVPRINT_H

#include "zvplugin.h"

enum {
  /* What an area hears before kZvAreaPrintHeight and kZvAreaPrint: another record is printed. */
  kZvAreaPrintBegin = 27,
  /* Its answer in `message`: it goes on below its frame, and on other pages, as long as
   * kZvAreaPrintHeight answers what is still to come. Each kZvAreaPrint draws the next part, as
   * high as the rectangle is. */
  kZvGrowsOnPaper = 104
};

#endif
