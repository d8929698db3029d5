/*
 * Collects the names of fonts and sizes, and carries such a list into a dialog and the user's
 * choice back out. The list travels as a text array in a dialog variable, which ShowCombo fills
 * and TextOfCombo reads.
 */
#include "design/common/font_names.h"

#include <algorithm>

#include "lang/values/array_value.h"
#include "platform/draw/fonts.h"
#include "toolbox/core/text_compare.h"

namespace zv {

std::vector<std::string> InstalledFontNames() {
  std::vector<std::string> names;
  FMFontFamilyIterator iterator;
  FMCreateFontFamilyIterator(&iterator);
  for (FMFontFamily family; FMGetNextFontFamily(&iterator, &family) == 0;) {
    Str255 name;
    GetFontName(family, name);
    const PView shown(name);
    // Fonts whose names begin with a dot or a percent sign aren't offered. The test for an empty
    // name must come first, as shown[0] needs a character.
    if (!shown.empty() && shown[0] != '%' && shown[0] != '.') names.emplace_back(shown);
  }
  FMDisposeFontFamilyIterator(&iterator);
  std::ranges::sort(names, [](const std::string& a, const std::string& b) {
    return CompareKeyStrings(a, b) == kFirstTextBefore;
  });
  return names;
}

const std::vector<std::string>& FontSizeNames() {
  static const std::vector<std::string> sizes = {"6",  "8",  "9",  "10", "12", "13", "14",
                                                 "16", "18", "20", "22", "24", "36"};
  return sizes;
}

void ShowCombo(DialogContext& dialog, PView variable, PView text,
               const std::vector<std::string>& choices) {
  OwnedValue value;
  InitTextArrayValue(value);
  for (const std::string& choice : choices) AppendTextArrayElement(value, choice);
  // Element 0 is the text itself, so the choices count from 1: with FontSizeNames, "6" is element
  // 1.
  SetTextArrayElement(value, 0, text);
  DefineDialogVariable(dialog, variable, std::move(value), true);
}

std::string TextOfCombo(DialogContext& dialog, PView variable) {
  TypedValue value;
  if (!GetDialogVariableValue(dialog, variable, value)) return {};
  return std::string(ArrayElementText(value, value.array.current));
}

}  // namespace zv
