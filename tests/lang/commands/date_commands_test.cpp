/*
 * Evaluates date commands as expressions of the language and compares the results as numbers or
 * texts. Dates are written month first, and format 7 shows them with a four-digit year.
 */
#include "tests/lang/commands/commands_fixture.h"
#include "toolbox/core/display_settings.h"

namespace zv {
namespace {

using DateCommandsTest = CommandsFixture;

TEST_F(DateCommandsTest, TakeDatesApart) {
  // Weekdays count from Sunday as 1, and 1 January 2006 was a Sunday. The empty date has a
  // weekday, too.
  ExpectNumbers({
      {"Day of(!05/03/2004!)", 3},
      {"Month of(!05/03/2004!)", 5},
      {"Year of(!05/03/2004!)", 2004},
      {"Day of week(!01/01/2006!)", 1},
      {"Day of week(!00/00/00!)", 2},
  });
  ExpectTexts({{"Time to text(3661)", "01:01:01"}});
}

TEST_F(DateCommandsTest, CountOnFromADate) {
  // A day that the new month lacks becomes its last one: 01/31 and a month give 02/29/2004. Sums
  // out of range are empty.
  const struct {
    const char *start, *amounts, *result;
  } cases[] = {
      {"!01/31/2004!", "0;1;0", "02/29/2004"},        {"!03/31/2005!", "0;0-1;0", "02/28/2005"},
      {"!05/15/2005!", "0;0-5;0", "12/15/2004"},      {"!05/15/2005!", "0;0-17;0", "12/15/2003"},
      {"!12/30/2005!", "0;0;5", "01/04/2006"},        {"!00/00/00!", "0;0;5", "00/00/00"},
      {"!02/29/2004!", "1;0;0", "02/28/2005"},        {"!03/01/2004!", "70000;0;0", "00/00/00"},
      {"!03/01/2004!", "0;0;2000000000", "00/00/00"}, {"!00/00/00!", "2024;2;29", "02/29/2024"},
      {"!00/00/00!", "2024;0;29", "00/00/00"},
  };
  for (const auto& c : cases) {
    const std::string sum = std::string("Add to date(") + c.start + ";" + c.amounts + ")";
    ExpectTexts({{("Number to text(" + sum + ";7)").c_str(), c.result}});
  }
  // With this setting, 15 March 2050 and a month end on 1 April.
  gDisplaySettings[kUsesShortCalendar] = 1;
  ExpectTexts({{"Number to text(Add to date(!03/15/2050!;0;1;0);7)", "04/01/2050"}});
}

}  // namespace
}  // namespace zv
