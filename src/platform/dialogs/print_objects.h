// What the printing objects hold. For the printing sources alone.
#pragma once

#include <string>

#include "platform/dialogs/printing.h"

namespace zv {

struct PageLayout {
  double width = 595, height = 842;  // of the sheet, as it lies in the printer
  uint16_t orientation = kPMPortrait;
  double scale = 100;

  bool operator==(const PageLayout&) const = default;
};

struct PrintDestination {
  uint16_t type = kPMDestinationPrinter;
  std::string format;
  std::string path;  // empty: the documents folder
};

struct PrintChoices {
  uint32_t copies = 1;
  uint32_t firstPage = 1, lastPage = kPMAllPages;
  uint32_t leastPage = 1, greatestPage = kPMAllPages;  // to choose from
  uint16_t colorMode = kPMColor;
  std::u16string jobName;
  PrintDestination destination;
};

struct PMPageFormatObject : CFObject {
  PageLayout layout;
};
struct PMPrintSettingsObject : CFObject {
  PrintChoices choices;
};

PageLayout DefaultPageLayout();
// Put usual values in place of what can't be printed; true: there was such a thing.
bool Mend(PageLayout& layout);
bool Mend(PrintChoices& choices);
// Both as the page is drawn: turned, and in units of its scale.
PMRect AdjustedPage(const PageLayout& layout);
PMRect AdjustedPaper(const PageLayout& layout);

inline bool IsSideways(uint16_t orientation) {
  return orientation == kPMLandscape || orientation == kPMReverseLandscape;
}

std::string ToUTF8(std::u16string_view text);
std::u16string FromUTF8(std::string_view text);  // what isn't UTF-8 gives an empty text

}  // namespace zv
