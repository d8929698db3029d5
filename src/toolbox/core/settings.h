// What start-up and the open database settle and all rooms read.
#pragma once

#include <cstdint>
#include <span>

#include "platform/base/types.h"
#include "platform/files/intl_records.h"
#include "toolbox/core/pstring.h"

namespace zv {

struct TwoByteCollation;

// What start-up and the open database settle and all rooms read.
struct OrderingTables {
  uint8_t classes[256];  // equal for characters that differ in case or accents alone
  uint8_t order[256];    // of classes, and of the characters within one
};

enum SortMode : int16_t {
  kSortByTables = 0,
  kSortOneByteKatakana = 10,
  kSortTwoByteKatakana = 11,
  kSortTwoByteHiragana = 12,
  kSortByScript = 128,
  kSortGerman = 130,
};

struct Settings {
  // Texts.
  bool twoByteScript = false;
  SortMode sortMode = kSortByTables;
  const OrderingTables* ordering = nullptr;  // none: the platform's order
  const OrderingTables* alternateOrdering = nullptr;
  const TwoByteCollation* twoByteCollation = nullptr;  // none: the platform compares
  // In two-byte scripts: the items of the language's list of symbols, by the code of their first
  // characters.
  std::span<const int16_t> symbolsByFirstCharacter;
  char wildcard = '@';
  bool wildcardOnlyAtEnds = false;
  PStr<31> interprocessPrefix = "<>";

  // Numbers.
  char decimalSeparator = '.';
  char thousandsSeparator = ',';
  char listSeparator = ';';
  int16_t realNoiseDigits = 5;  // last digits of a real that may be noise of its conversion
  double realTolerance = 1e-6;
  uint16_t zeroDigits[3] = {'0', 0, 0};  // the zeros of the digit sets
  // See number_format.h; the decimal point is the separator above.
  char patternCharacters[10] = {'#', '^', '*', '0', '.', ';', ' ', '&', 0, '-'};

  // Dates and times.
  DateOrder dateOrder = kMonthDayYear;
  char dateSeparator = '/';
  char timeSeparator = ':';
  PStr<15> morning = "AM", afternoon = "PM";
  // Years of two digits from the pivot on belong to the century, those below to the next.
  int16_t century = 19, centuryPivot = 30;

  // Screen.
  int16_t applicationFont = 1;
  int16_t interfaceFont = 0, interfaceFontSize = 12;
  int16_t look = 0;                      // 0: the database has set none
  Rect defaultWindow{60, 20, 460, 620};  // global; for windows without a place of their own
  bool drawingForWeb = false;
  bool inBackground = false;           // another program is in front
  bool formsRunRightToLeft = false;    // unless a form keeps its direction
  bool dialogsRunRightToLeft = false;  // the program's own, when forms do

  int32_t applicationVersion = 0;
  OSType applicationCreator = 0;
};
inline Settings gSettings;

}  // namespace zv
