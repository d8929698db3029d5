/*
 * Shows how many conversions the chosen converter has made, how long they took and how fast they
 * were. While the page exists, gConversionFigures leads to its fFigures, where the counts are
 * gathered. Show rebuilds the menu and fDialects together, since the item of the menu is an index
 * into fDialects; ShowFigures depends on that. TakeHit clears or refreshes the figures and turns
 * the timer on or off.
 */
#include "design/intl/conversion_page.h"

#include <algorithm>
#include <cstdio>
#include <string>
#include <utility>

#include "data/structure/chooser_names.h"
#include "platform/base/clock.h"
#include "toolbox/system/intl/intl_manager.h"

namespace zv {
namespace {

constexpr char kConverters[] = "statdialectlist", kRepeats[] = "bAutoRefresh";
// By ConversionKind.
constexpr const char* kEnds[] = {"m2u", "u2m", "a2u", "u2a"};

// A dialect without a row in the table is shown by its number.
std::string NameOfDialect(int32_t dialect) {
  for (const DefaultKeyboard& row : GetDefaultKeyboardTable())
    if (row.dialectCode == dialect) return row.dialectName;
  return std::to_string(dialect);
}

// Six significant digits at most: 0.000012345678 becomes 1.23457e-05.
std::string ShortNumber(double number) {
  char text[32];
  std::snprintf(text, sizeof text, "%g", number);
  return text;
}

Counted<VIntlMgr> FindConverter(int32_t dialect) {
  const VIntlManagerRoot* root = VIntlManagerRoot::Get();
  return root ? root->FindIntlMgr(dialect) : Counted<VIntlMgr>();
}

}  // namespace

ConversionPage::ConversionPage(DialogContext& dialog) : fDialog(dialog) {
  // There is one such pointer, so only one page can count at a time. The destructor clears it
  // before the figures go.
  gConversionFigures = &fFigures;
}
ConversionPage::~ConversionPage() { gConversionFigures = nullptr; }

void ConversionPage::Show() {
  // The choice is read before the menu is rebuilt, as long as fDialects still fits its items.
  // Items count from 1: item 3 is fDialects[2].
  const int32_t item = GetDialogNumVariable(fDialog, kConverters);
  const int16_t chosen = item >= 1 && item <= std::ssize(fDialects)
                             ? fDialects[static_cast<size_t>(item) - 1]
                             : int16_t{0};
  NameChoice converters;
  // The default converter goes first, under 0. As its own dialect isn't noted, it can appear again
  // below under that number.
  if (const Counted<VIntlMgr> usual = FindConverter(0)) {
    const std::string name = NameOfDialect(usual->GetDialect());
    converters.Add(PStr<255>(name + " (" + name + ")"), 0);
  }
  for (const DefaultKeyboard& row : GetDefaultKeyboardTable()) {
    const auto dialect = static_cast<int16_t>(row.dialectCode);
    // A dialect with several rows in the table is listed once.
    const bool isThere = std::ranges::find(converters.numbers, dialect) != converters.numbers.end();
    if (dialect > 0 && !isThere && FindConverter(dialect))
      converters.Add(PStr<255>(PView(row.dialectName)), dialect);
  }
  converters.SelectNumber(chosen);
  // Has to be set together with the names, in the same order.
  fDialects = converters.numbers;
  DefineDialogVariable(fDialog, kConverters, std::move(converters.names), true);
  ShowFigures();
}

void ConversionPage::ShowFigures() {
  constexpr double kMicroseconds = 1e6;
  const int32_t item = GetDialogNumVariable(fDialog, kConverters);
  const bool isChosen = item >= 1 && item <= std::ssize(fDialects);
  const Counted<VIntlMgr> converter =
      isChosen ? FindConverter(fDialects[static_cast<size_t>(item) - 1]) : Counted<VIntlMgr>();
  // A converter without figures yet gets zeros, which are shown as empty fields.
  const auto found = fFigures.find(converter.get());
  for (size_t kind = 0; kind < kConversionKinds; ++kind) {
    const ConversionFigures figures =
        found == fFigures.end() ? ConversionFigures() : found->second[kind];
    const auto show = [&](const char* beginning, const std::string& text) {
      // The name is put together from both parts, as in "nbVal_m2u" for the first kind.
      SetDialogTextVariable(fDialog, PStr<31>(std::string(beginning) + kEnds[kind]), text);
    };
    // 500 conversions of 1000000 characters in 2000000 microseconds give a duration of 2, an
    // average of 0.004 and 500000 characters per second.
    const auto time = static_cast<double>(figures.microseconds),
               count = static_cast<double>(figures.conversions);
    // Conversions can be counted with a time of 0; the speed then stays empty instead of being
    // divided by zero.
    const bool isTimed = figures.microseconds > 0;
    show("nbVal_", count > 0 ? std::to_string(figures.conversions) : std::string());
    show("duration_", count > 0 ? ShortNumber(time / kMicroseconds) : std::string());
    show("average_", count > 0 ? ShortNumber(time / kMicroseconds / count) : std::string());
    show("charsec_",
         isTimed ? ShortNumber(kMicroseconds * static_cast<double>(figures.characters) / time)
                 : std::string());
  }
}

void ConversionPage::TakeHit(PView object) {
  constexpr int32_t kInterval = 60;  // ticks
  // Only the contents go; the map stays where gConversionFigures points.
  if (DialogNameEquals(object, "bReset")) fFigures.clear();
  if (DialogNameEquals(object, "bReset") || DialogNameEquals(object, "bRefresh")) Show();
  if (DialogNameEquals(object, kConverters)) ShowFigures();
  if (DialogNameEquals(object, kRepeats)) {
    const bool isOn = GetDialogNumVariable(fDialog, kRepeats) != 0;
    // 60 ticks are about a second.
    fDialog.form->SetTimer(isOn ? kInterval : 0, TickCount());
  }
}

}  // namespace zv
