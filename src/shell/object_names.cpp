#include "shell/object_names.h"

#include <string>

#include "data/structure/tables.h"
#include "net/protocol/object_names.h"
#include "resources/shell/names.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

// Methods don't tell names apart by case or accents; and "@" in a name is no wildcard.
bool IsNameOfOtherTable(PView name, int16_t table) {
  const std::string wanted = UpperCaseStripDiacriticsHandle(name);
  for (int16_t other = 1; other <= CountTables(); ++other) {
    if (other == table || IsTableInvisible(other)) continue;
    if (UpperCaseStripDiacriticsHandle(GetTableName(other).View()) == wanted) return true;
  }
  return false;
}

bool Refuse(TextId reason) {
  Alert(reason);
  return false;
}

}  // namespace

bool ValidateObjectName(PView name, int16_t table) {
  if (IsNameOfOtherTable(name, table)) return Refuse(kTableNameTakenText);
  return IsPlainObjectName(name) || Refuse(kTableNameMisreadText);
}

}  // namespace zv
