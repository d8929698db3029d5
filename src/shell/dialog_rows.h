// One table between the objects of a dialog and the value that it edits.
//
//   const DialogRow<Label> kRows[] = {
//       NumberRow("vDown", &Label::down, {1, 25}),
//       FlagRow("vFills", [](Label& label) -> auto& { return label.sheet.fillsDown; }),
//   };
//   ShowRows(dialog, kRows, label);
//   if (TakeRows(dialog, kRows, label)) ...
//
// Only what the user has changed is taken: a dialog may show less than the value has, as whole
// degrees.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "shell/dialogs.h"
#include "toolbox/core/number_format.h"

namespace zv {

struct DialogRange {
  double least, most;
};
constexpr DialogRange kAnyNumber{-1e300, 1e300};

// What one variable shows: a number, or a text.
template <class Edited>
struct DialogRow {
  const char* variable = "";
  std::function<double(Edited&)> get{};
  std::function<void(Edited&, double)> set{};
  std::function<std::string(Edited&)> getText{};
  std::function<void(Edited&, PView)> setText{};
  bool isReal = false;
  DialogRange range = kAnyNumber;  // what lies outside counts as the nearer end
  std::vector<int32_t> codes{};    // of lists: what each item means, the first one first
  int16_t menu = 0;                // whose items the list has; 0: the dialog fills it
};

// What `member` belongs to: a pointer to a member, or a function that answers a reference.
template <class Member>
struct EditedBy : EditedBy<decltype(&Member::operator())> {};
template <class Edited, class Value>
struct EditedBy<Value Edited::*> {
  using Row = DialogRow<Edited>;
};
template <class Function, class Edited, class Value>
struct EditedBy<Value (Function::*)(Edited&) const> {
  using Row = DialogRow<Edited>;
};
template <class Member>
using RowOf = typename EditedBy<Member>::Row;

template <class Member>
RowOf<Member> NumberRow(const char* variable, Member member, DialogRange range) {
  return {.variable = variable,
          .get = [=](auto& edited) { return static_cast<double>(std::invoke(member, edited)); },
          .set =
              [=](auto& edited, double value) {
                auto& field = std::invoke(member, edited);
                field = static_cast<std::decay_t<decltype(field)>>(value);
              },
          .range = range};
}
template <class Member>
RowOf<Member> FlagRow(const char* variable, Member member) {
  return NumberRow(variable, member, {0, 1});
}
// A check box for some bits.
template <class Member>
RowOf<Member> BitRow(const char* variable, Member member, int32_t bits) {
  RowOf<Member> row = FlagRow(variable, member);
  row.get = [=](auto& edited) { return (std::invoke(member, edited) & bits) != 0; };
  row.set = [=](auto& edited, double isOn) {
    auto& field = std::invoke(member, edited);
    field = static_cast<std::decay_t<decltype(field)>>(isOn != 0 ? field | bits : field & ~bits);
  };
  return row;
}
// One of several buttons, which stands for a value.
template <class Member, class Value>
RowOf<Member> RadioRow(const char* variable, Member member, Value value) {
  RowOf<Member> row = FlagRow(variable, member);
  row.get = [=](auto& edited) { return std::invoke(member, edited) == value; };
  row.set = [=](auto& edited, double isOn) {
    if (isOn != 0) std::invoke(member, edited) = value;
  };
  return row;
}
// A list. An unknown code shows no choice, and stays.
template <class Member>
RowOf<Member> ChoiceRow(const char* variable, Member member, std::vector<int32_t> codes) {
  RowOf<Member> row = NumberRow(variable, member, kAnyNumber);
  row.codes = std::move(codes);
  return row;
}
template <class Member>
RowOf<Member> TextRow(const char* variable, Member member) {
  return {.variable = variable,
          .getText = [=](auto& edited) { return std::string(PView(std::invoke(member, edited))); },
          .setText = [=](auto& edited, PView text) { std::invoke(member, edited) = text; }};
}

template <class Edited>
void ShowRow(DialogContext& dialog, const DialogRow<Edited>& row, Edited& edited) {
  if (row.getText) return SetDialogTextVariable(dialog, row.variable, row.getText(edited));
  const double value = row.get(edited);
  if (row.isReal) return SetDialogRealVariable(dialog, row.variable, value);
  auto shown = static_cast<int32_t>(value);
  if (!row.codes.empty()) {
    const auto code = std::ranges::find(row.codes, shown);
    shown = code == row.codes.end() ? 0 : static_cast<int32_t>(code - row.codes.begin()) + 1;
  }
  SetDialogNumVariable(dialog, row.variable, shown);
}

// `typed`: what is being entered there, when that counts at once. Answers whether the value is
// another one now.
template <class Edited>
bool TakeRow(DialogContext& dialog, const DialogRow<Edited>& row, Edited& edited,
             const PStr<255>* typed = nullptr) {
  if (row.getText) {
    const PStr<255> text = typed ? *typed : GetDialogTextVariable(dialog, row.variable);
    if (row.getText(edited) == text.View()) return false;
    row.setText(edited, text);
    return true;
  }
  double value = typed        ? ParseReal(*typed)
                 : row.isReal ? GetDialogRealVariable(dialog, row.variable)
                              : static_cast<double>(GetDialogNumVariable(dialog, row.variable));
  const double now = row.get(edited);
  PStr<80> shown;  // with fewer digits
  FormatReal(now, shown);
  if (typed && row.isReal && value == ParseReal(shown)) return false;
  if (!row.codes.empty()) {
    const auto item = static_cast<size_t>(value);
    if (value < 1 || item > row.codes.size()) return false;
    value = row.codes[item - 1];
  } else if (value == now || (!row.isReal && value == std::trunc(now))) {
    return false;
  }
  value = std::clamp(std::isfinite(value) ? value : 0, row.range.least, row.range.most);
  if (value != now) row.set(edited, value);
  return row.get(edited) != now;
}

template <class Edited>
void ShowRows(DialogContext& dialog, const auto& rows, Edited& edited) {
  for (const DialogRow<Edited>& row : rows) ShowRow(dialog, row, edited);
}
template <class Edited>
bool TakeRows(DialogContext& dialog, const auto& rows, Edited& edited) {
  bool hasChanged = false;
  for (const DialogRow<Edited>& row : rows) hasChanged |= TakeRow(dialog, row, edited);
  return hasChanged;
}

}  // namespace zv
