/*
 * Measures whether the text of selected rows can be read on their ground, in looks 1 to 7.
 * GetRowColours isn't told a look, so the loop changes the global setting before it asks.
 * Brightness weighs a colour into one number from 0 to 1, and ContrastOf makes a ratio of two of
 * them.
 */
#include "toolbox/controls/look/row_colours.h"

#include <gtest/gtest.h>

#include <cmath>

#include "platform/files/resources.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/controls/look/mac_look.h"
#include "toolbox/core/look_handler.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/startup.h"

namespace zv {
namespace {

double Brightness(const RGBColor& colour) {
  const auto part = [](uint16_t value) { return std::pow(value / 65535.0, 2.2); };
  return 0.2126 * part(colour.red) + 0.7152 * part(colour.green) + 0.0722 * part(colour.blue);
}

double ContrastOf(const RowColours& row) {
  const double ground = Brightness(row.ground), text = Brightness(row.text);
  // Runs from 1 for equal colours to 1.05 / 0.05 = 21 for black on white. Taking the larger first
  // makes it the same for light text on dark.
  return (std::max(ground, text) + 0.05) / (std::min(ground, text) + 0.05);
}

TEST(RowColoursTest, SelectedRowsCanBeReadInEachLook) {
  ASSERT_NE(OpenProgramResources(), -1);
  InstallBridge();
  InstallLooks();
  ToolboxInit(nullptr);
  constexpr RowColours kPlain, kYellow{{0xFFFF, 0xFFFF, 0xA0A0}};
  // The setting is itself the loop variable, so both calls below answer for the look of this
  // round.
  for (gSettings.look = 1; gSettings.look <= 7; ++gSettings.look) {
    const RowColours selected = GetRowColours(RowState::kSelected);
    const RowColours behind = GetRowColours(RowState::kSelectedBehind);
    EXPECT_GT(ContrastOf(selected), 4) << int{gSettings.look};
    EXPECT_GT(ContrastOf(behind), 4) << int{gSettings.look};
    EXPECT_LT(Brightness(selected.ground), Brightness(kPlain.ground));
    // A row with a ground of its own must still differ from a plain one when both are selected.
    EXPECT_NE(Brightness(GetRowColours(RowState::kSelected, kYellow).ground),
              Brightness(selected.ground));
  }
  ToolboxShutdown();
}

}  // namespace
}  // namespace zv
