/*
 * Fills two parallel arrays of a dialog, check marks and names, and turns the marks back into
 * numbers. Show remembers the numbers in row order, and GetMarked relies on that order, so it
 * finds nothing before the first Show.
 */
#include "design/toolkit/members_list.h"

#include <algorithm>

#include "lang/values/array_value.h"

namespace zv {
namespace {

constexpr char kMark[] = "bat_isMember", kName[] = "bat_member", kList[] = "bat_members";

}  // namespace

bool MembersList::IsFor(PView variable) {
  return DialogNameEquals(variable, kMark) || DialogNameEquals(variable, kList) ||
         DialogNameEquals(variable, kName);
}

void MembersList::Show(const std::vector<NamedNumber>& all, const std::vector<int16_t>& members) {
  OwnedValue marks, names;
  InitBooleanArrayValue(marks);
  InitTextArrayValue(names);
  fNumbers.clear();
  for (const NamedNumber& each : all) {
    AppendBooleanArrayElement(marks, std::ranges::find(members, each.number) != members.end());
    AppendTextArrayElement(names, each.name);
    fNumbers.push_back(each.number);
  }
  DefineDialogVariable(fDialog, kMark, std::move(marks), true);
  DefineDialogVariable(fDialog, kName, std::move(names), true);
}

std::vector<int16_t> MembersList::GetMarked() const {
  std::vector<int16_t> marked;
  TypedValue marks;
  if (!GetDialogVariableValue(fDialog, kMark, marks)) return marked;
  // Elements of the dialog's array count from 1 and fNumbers from 0, so fNumbers[0] belongs to
  // element 1.
  for (size_t row = 0; row < fNumbers.size(); ++row)
    if (GetBooleanArrayElement(marks, static_cast<int32_t>(row) + 1))
      marked.push_back(fNumbers[row]);
  return marked;
}

}  // namespace zv
