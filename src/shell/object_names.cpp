#include "shell/object_names.h"

#include <string>

#include "data/structure/tables.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

constexpr int16_t kRefusals = 550, kNameIsTaken = 3, kNameIsNotPlain = 4;

// Methods don't tell names apart by case or accents; and "@" in a name is no wildcard.
bool IsNameOfOtherTable(PView name, int16_t table) {
  const std::string wanted = UpperCaseStripDiacriticsHandle(name);
  for (int16_t other = 1; other <= CountTables(); ++other) {
    if (other == table || IsTableInvisible(other)) continue;
    if (UpperCaseStripDiacriticsHandle(GetTableName(other).View()) == wanted) return true;
  }
  return false;
}

// A method would read it as one name. The characters above 127 are symbols of the language.
bool IsPlainName(PView name) {
  constexpr std::string_view kSymbols = "\"#%&()*+-/;<=>?^`{|}~\xA0\xA4\xB1\xB2\xB3\xC8\xD4";
  constexpr std::string_view kNeverFirst = " !':[]\xCA", kOnlyFirst = "$\\\xB4\xD7";
  const auto has = [&](std::string_view text) { return name.find(text) != name.npos; };
  return !name.empty() && static_cast<uint8_t>(name[0]) >= ' ' &&
         kNeverFirst.find(name[0]) == kNeverFirst.npos &&
         name.find_first_of(kSymbols) == name.npos &&
         name.find_first_of(kOnlyFirst, 1) == name.npos && !has("[[") && !has("]]");
}

bool Refuse(int16_t reason) {
  Alert(GetIndexedString(kRefusals, reason));
  return false;
}

}  // namespace

bool ValidateObjectName(PView name, int16_t table) {
  if (IsNameOfOtherTable(name, table)) return Refuse(kNameIsTaken);
  return IsPlainName(name) || Refuse(kNameIsNotPlain);
}

}  // namespace zv
