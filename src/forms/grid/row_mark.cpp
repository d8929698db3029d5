#include "forms/grid/row_mark.h"

#include <algorithm>
#include <cctype>
#include <string>
#include <unordered_set>
#include <utility>

#include "forms/grid/cell_kind.h"
#include "forms/grid/grid_rows.h"
#include "lang/values/array_value.h"

namespace zv {
namespace {

bool BeginsWithDigit(std::string_view text) {
  return !text.empty() && std::isdigit(static_cast<uint8_t>(text.front()));
}

bool HaveSameCells(const GridColumn& column, const TypedValue& a, const TypedValue& b) {
  if (GetArraySize(a) != GetArraySize(b)) return false;
  for (int32_t row = 1; row <= GetArraySize(a); ++row)
    if (!IsSame(CellValue(column, a, row), CellValue(column, b, row))) return false;
  return true;
}

}  // namespace

RowMark::RowMark(const ListBoxSettings& settings, const GridRows& rows, int32_t column, int32_t row)
    : fSettings(&settings), fRows(&rows), fColumn(column), fRow(row), fStamps(Stamps()) {
  for (int32_t i = 1; i <= std::ssize(settings.columns); ++i) {
    OwnedValue& value = fValues.emplace_back();
    const TypedValue* array = rows.Column(i);
    if (array && array->type != kZvPictureArray)
      DuplicateValue(CellValue(settings.columns[i - 1], *array, row), value);
  }
  fName = FindName();
  const std::vector<int32_t> alike = FindAlike();
  fAlike = static_cast<int32_t>(alike.size());
  fPlace = static_cast<int32_t>(std::ranges::find(alike, row) - alike.begin());
  if (fName > 0) return;
  fArrays.resize(fValues.size());
  for (size_t i = 0; i < fArrays.size(); ++i)
    if (fValues[i].type != kZvUndefined)
      DuplicateValue(*rows.Column(static_cast<int32_t>(i) + 1), fArrays[i]);
}

std::vector<uint32_t> RowMark::Stamps() const {
  std::vector<uint32_t> stamps;
  for (int32_t column = 1; column <= std::ssize(fSettings->columns); ++column)
    stamps.push_back(fRows->GetStamp(column));
  return stamps;
}

bool RowMark::IsFresh(int32_t column, int32_t row) const {
  return fRows && fColumn == column && fRow == row && fStamps == Stamps();
}

// --- What the row is known by ---

bool RowMark::HasSame(int32_t column, int32_t row) const {
  const TypedValue* array = fRows->Column(column);
  return array &&
         IsSame(CellValue(fSettings->columns[column - 1], *array, row), fValues[column - 1]);
}

bool RowMark::HasAll(int32_t row) const {
  for (int32_t column = 1; column <= std::ssize(fValues); ++column)
    if (fValues[column - 1].type != kZvUndefined && !HasSame(column, row)) return false;
  return true;
}

// A value that no other row has, in a column that tells most rows apart. A place in a ranking says
// nothing about who has it.
bool RowMark::IsName(int32_t column) const {
  const TypedValue& own = fValues[column - 1];
  const TypedValue* array = fRows->Column(column);
  if (!array || ValueToLongint(own) == fRow) return false;
  int32_t same = 0;
  std::unordered_set<std::string> values;
  for (int32_t row = 1; row <= fRows->Count(); ++row) {
    const TypedValue value = CellValue(fSettings->columns[column - 1], *array, row);
    same += IsSame(value, own);
    values.insert(IsText(value) ? std::string(ValueText(value))
                                : std::to_string(ValueToReal(value)));
  }
  return same == 1 && 4 * std::ssize(values) > 3 * fRows->Count();
}

// Sums, times and states change while their row stays, and what one row had comes to stand in
// another one. What stays is the number of the record, which methods keep in a hidden column, or
// the name of what the row is about.
int32_t RowMark::FindName() const {
  const auto find = [this](auto mayBeName) {
    for (int32_t column = 1; column <= std::ssize(fValues); ++column)
      if (mayBeName(fSettings->columns[column - 1], fValues[column - 1]) && IsName(column))
        return column;
    return 0;
  };
  const int32_t hidden = find([](const GridColumn& column, const TypedValue&) {
    return !column.isVisible || column.width == 0;
  });
  return hidden > 0 ? hidden : find([](const GridColumn&, const TypedValue& value) {
    return !ValueText(value).empty() && !BeginsWithDigit(ValueText(value));
  });
}

// Whoever fills the arrays one after the other may have more names than rows for a moment.
std::vector<int32_t> RowMark::FindAlike() const {
  std::vector<int32_t> alike;
  const TypedValue* names = fName > 0 ? fRows->Column(fName) : nullptr;
  const int32_t count = names ? GetArraySize(*names) : fRows->Count();
  for (int32_t row = 1; row <= count; ++row)
    if (fName > 0 ? HasSame(fName, row) : HasAll(row)) alike.push_back(row);
  return alike;
}

// --- Where it is ---

int32_t RowMark::FindAgain() const {
  const std::vector<int32_t> alike = FindAlike();
  return fPlace < fAlike && std::ssize(alike) == fAlike ? alike[fPlace] : 0;
}

bool RowMark::IsOnItsWay() const { return fName > 0 && FindAgain() > fRows->Count(); }

// While a column that tells something about the rows is as it was, only values have changed. But
// where the name has gone to another row, the other columns are still to follow: the form's own
// process is done with its arrays when they are looked at, other processes may not be with theirs.
bool RowMark::IsWhereItWas(Filling filling) const {
  const bool mayFollow = filling == Filling::kMayGoOn && fName > 0 && fName != fColumn &&
                         fSettings->columns[fName - 1].variable.scope == kInterprocessScope;
  if (mayFollow && !HasSame(fName, fRow) && FindAgain() > 0) return false;
  const auto isAsItWas = [this](int32_t column) {
    return fRows->GetStamp(column) == fStamps[column - 1];
  };
  if (fColumn > 0 && isAsItWas(fColumn)) return true;
  for (int32_t column = 1; column <= std::ssize(fStamps); ++column)
    if (isAsItWas(column) && IsName(column)) return true;
  return false;
}

int32_t RowMark::CountSame(int32_t column, const TypedValue& array) const {
  int32_t same = 0;
  for (int32_t row = 1; row <= GetArraySize(array); ++row)
    same += IsSame(CellValue(fSettings->columns[column - 1], array, row), fValues[column - 1]);
  return same;
}

// Numbers that the user sees may be those of places, which stay while rows move. They are believed
// while more columns are as they were than have given to another row what only this one had.
bool RowMark::HasStayed() const {
  bool isNumbered = false;
  int32_t stayed = 0;
  for (int32_t column = 1; column <= std::ssize(fArrays); ++column) {
    const TypedValue& before = fArrays[column - 1];
    const TypedValue* now = fRows->Column(column);
    if (!now || before.type == kZvUndefined || ValueToLongint(fValues[column - 1]) == fRow)
      continue;
    if (!HaveSameCells(fSettings->columns[column - 1], before, *now)) {
      stayed -=
          !HasSame(column, fRow) && CountSame(column, before) == 1 && CountSame(column, *now) > 0;
    } else if (IsName(column)) {
      isNumbered = true;
      ++stayed;
    } else {
      stayed += CountSame(column, before) < GetArraySize(before);
    }
  }
  return isNumbered && stayed > 0;
}

int32_t RowMark::Find(Filling filling) const {
  if (fRow < 1 || std::ssize(fStamps) != std::ssize(fSettings->columns)) return 0;
  if (IsOnItsWay() || IsWhereItWas(filling)) return fRow <= fRows->Count() ? fRow : 0;
  if (const int32_t row = FindAgain()) return row;
  return fRow <= fRows->Count() && (HasAll(fRow) || HasStayed()) ? fRow : 0;
}

}  // namespace zv
