#include "shell/object_names.h"

#include <string>

#include "data/structure/tables.h"
#include "net/protocol/object_names.h"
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

bool Refuse(int16_t reason) {
  Alert(GetIndexedString(kRefusals, reason));
  return false;
}

}  // namespace

bool ValidateObjectName(PView name, int16_t table) {
  if (IsNameOfOtherTable(name, table)) return Refuse(kNameIsTaken);
  return IsPlainObjectName(name) || Refuse(kNameIsNotPlain);
}

}  // namespace zv
