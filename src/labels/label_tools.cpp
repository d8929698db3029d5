/*
 * Builds the buttons of the tool bar and the choosers for colours, line width and patterns, and
 * carries values between these controls and a LabelLook. One table ties an area of the dialog to a
 * property and to the functions that read and write it, and the place of a row in it fixes its
 * command. Values go from the look to the controls when a chooser is built or ShowLookChoosers
 * runs, and come back through TakeLookChoice. The tool bar takes the tool that it shows from the
 * design it shares with the dialog.
 */
#include "labels/label_tools.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

#include "labels/label_area.h"
#include "labels/label_drawing.h"
#include "resources/forms/labels/labels.h"
#include "toolbox/controls/basic/choosers.h"
#include "toolbox/controls/basic/push_button.h"
#include "toolbox/controls/menus/grid_menu.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/graphics/geometry/color_icon.h"

namespace zv {
namespace {

constexpr int32_t kChooserCommands = 1100;
constexpr int32_t kNoPattern = 1;  // the first cell of the menu

// The sign of the background tells whether there is a pattern at all: below 0 the answer is the
// first cell, whatever the pattern holds. Otherwise the cells from 2 on are compared, and 0 means
// that the menu doesn't have this pattern.
int32_t NumberOfPattern(const Pattern& pattern, int16_t background) {
  if (background < 0) return kNoPattern;
  for (int32_t number = kNoPattern + 1; number <= VPatternMenu::kCount; ++number) {
    Pattern known;
    if (GetMenuPattern(number, known) && known == pattern) return number;
  }
  return 0;
}

// The way back from NumberOfPattern. Only the sign of the background changes, so the colour
// outlasts a time without pattern: 5 becomes -5 when the menu has no pattern for the number, and 5
// again with the next one that it has.
void TakePattern(int32_t number, Pattern& pattern, int16_t& background) {
  const int plain = std::abs(background);
  const bool isThere = GetMenuPattern(number, pattern);
  if (!isThere) pattern = {};
  background = static_cast<int16_t>(isThere ? plain : -plain);
}

// What each area shows of a look, and back.
struct LookChooser {
  const char* area;
  LabelProperty property;
  int32_t (*get)(const LabelLook& look);
  void (*set)(LabelLook& look, int32_t value);
};

// The order counts: the rows get the commands 1100 to 1104 and the tip texts 1 to 5. Whoever moves
// or inserts a row must move the texts as well.
constexpr LookChooser kChoosers[] = {
    {"pp_PicPop_ForeCol", LabelProperty::kForeColour,
     [](const LabelLook& look) {
       return static_cast<int32_t>(MenuColourOfLabel(look.fillForeColor));
     },
     [](LabelLook& look, int32_t value) {
       // One choice colours both fill and frame, while the getter reads the fill alone.
       look.fillForeColor = look.frameForeColor = LabelColourOfMenu(static_cast<uint32_t>(value));
     }},
    {"pp_PicPop_BackCol", LabelProperty::kBackColour,
     [](const LabelLook& look) {
       return static_cast<int32_t>(MenuColourOfLabel(look.fillBackColor));
     },
     [](LabelLook& look, int32_t value) {
       look.fillBackColor = look.frameBackColor = LabelColourOfMenu(static_cast<uint32_t>(value));
     }},
    {"pp_PicPop_Thick", LabelProperty::kThickness,
     [](const LabelLook& look) { return int32_t{look.lineThickness}; },
     [](LabelLook& look, int32_t value) { look.lineThickness = static_cast<int16_t>(value); }},
    {"pp_PicPop_Frame", LabelProperty::kFramePattern,
     [](const LabelLook& look) { return NumberOfPattern(look.framePattern, look.frameBackColor); },
     [](LabelLook& look, int32_t value) {
       // The sign is that of the frame's own back colour, so a frame can lack a pattern while the
       // fill has one.
       TakePattern(value, look.framePattern, look.frameBackColor);
     }},
    {"pp_PicPop_Fill", LabelProperty::kFillPattern,
     [](const LabelLook& look) { return NumberOfPattern(look.fillPattern, look.fillBackColor); },
     [](LabelLook& look, int32_t value) {
       TakePattern(value, look.fillPattern, look.fillBackColor);
     }},
};

// Works by the distance from the start of the table, so it needs a reference to a row itself, not
// to a copy.
int32_t CommandOf(const LookChooser& chooser) {
  return kChooserCommands + static_cast<int32_t>(&chooser - kChoosers);
}

class ChooserArea final : public LabelArea {
 public:
  ChooserArea(const AreaPlace& place, const LookChooser& chooser, LabelDesign& design,
              MessageTarget* dialog)
      : LabelArea(place, design, dialog) {
    const int32_t command = CommandOf(chooser);
    // The texts count from 1: command 1102 has the third.
    const auto item = static_cast<int16_t>(command - kChooserCommands + 1);
    CreateCommand(command, VText(PView(GetIndexedString(kLabelTipTexts[item]))));
    // The chooser fills its area, whose own coordinates begin at 0, 0.
    const VRect whole(0, 0, place.rect.right - place.rect.left, place.rect.bottom - place.rect.top);
    switch (chooser.property) {
      case LabelProperty::kForeColour:
      case LabelProperty::kBackColour: new VColorChooser(this, command, &whole); break;
      case LabelProperty::kThickness: new VLineWidthChooser(this, command, &whole); break;
      // Frame and fill patterns both come here; their commands keep them apart.
      default: new VPatternChooser(this, command, &whole); break;
    }
    SetCommandLong(command, chooser.get(design.look));
  }
};

}  // namespace

// --- Tools ---

LabelToolBar::LabelToolBar(const AreaPlace& place, LabelDesign& design, MessageTarget* dialog)
    : VPlugIn(place, dialog), fDesign(design) {
  constexpr int16_t kFirstIcon = 1300;
  CreateCommand(kLabelToolCommands, VStr<1>());
  // Created in the order of the tools, by which PlaceButtons later tells the children apart.
  for (int16_t tool = kLabelArrow; tool <= kLabelTools; ++tool) {
    const int32_t command = kLabelToolCommands + tool;
    CreateCommand(command, VText(PView(NameOfLabelTool(tool))));
    ButtonIcons icons{
        .normal = std::make_shared<VIcon>(nullptr, static_cast<int16_t>(kFirstIcon + tool))};
    auto* button = new VPushButton(this, command, VStr<1>(), std::move(icons));
    button->SetRollover(true);
    // The drawing tools share one command, whose value says which of them is in hand. Those behind
    // kLineTool only send their own.
    if (tool <= kLineTool) button->SetGroupCommand(kLabelToolCommands);
  }
  PlaceButtons();
  ShowTool();
}

// A gap stands before each tool that begins a group. When the widest buttons and four gaps of 10
// don't fit, the gaps shrink to 4 and the buttons share the rest, but never get narrower than 18;
// in a very narrow bar the last ones lie beyond its edge.
void LabelToolBar::PlaceButtons() {
  constexpr int32_t kHeight = 26, kWidest = 26, kNarrowest = 18;
  constexpr int16_t kFirstOfGroups[] = {kAlignRight, kCentreDownwards, kBringToFront, kDuplicate};
  constexpr auto kGroups = static_cast<int32_t>(std::size(kFirstOfGroups));
  const int32_t wanted = kLabelTools * kWidest + kGroups * 10;
  const int32_t gap = fWidth < wanted ? 4 : 10;
  const int32_t width =
      std::clamp((fWidth - kGroups * gap) / int32_t{kLabelTools}, kNarrowest, kWidest);
  int32_t left = 0;
  int16_t tool = kLabelArrow;
  for (VFrame* button : GetChildren()) {
    // The tool is counted along with the children, so any other child in the bar would shift the
    // groups.
    if (std::ranges::find(kFirstOfGroups, tool++) != std::end(kFirstOfGroups)) left += gap;
    button->SetPosition(left, 0, Redraw::kLater);
    button->SetSize(width, kHeight, Redraw::kLater);
    left += width;
  }
}

void LabelToolBar::SetSize(int32_t width, int32_t height, Redraw redraw) {
  // Must come first, as PlaceButtons reckons with fWidth.
  VPlugIn::SetSize(width, height, redraw);
  PlaceButtons();
}

void LabelToolBar::ShowTool() {
  SetCommandLong(kLabelToolCommands, kLabelToolCommands + fDesign.tool);
}

// --- Choosers ---

VPlugIn* NewLookChooser(std::string_view area, const AreaPlace& place, LabelDesign& design,
                        MessageTarget* dialog) {
  for (const LookChooser& chooser : kChoosers)
    if (DialogNameEquals(area, chooser.area))
      return new ChooserArea(place, chooser, design, dialog);
  return nullptr;
}

void ShowLookChoosers(ADialZv& dialog, const LabelLook& look) {
  // A dialog needn't have all the areas; those it lacks are passed over.
  for (const LookChooser& chooser : kChoosers)
    if (VPlugIn* area = dialog.GetArea(chooser.area))
      area->SetCommandLong(CommandOf(chooser), chooser.get(look));
}

std::optional<LabelProperty> TakeLookChoice(ADialZv& dialog, int32_t command, LabelLook& look) {
  // Turns CommandOf round: 1103 gives row 3, the frame pattern. Commands outside the table are
  // left to others.
  const int32_t index = command - kChooserCommands;
  if (index < 0 || index >= std::ssize(kChoosers)) return std::nullopt;
  const LookChooser& chooser = kChoosers[index];
  VPlugIn* const area = dialog.GetArea(chooser.area);
  if (!area) return std::nullopt;
  chooser.set(look, area->GetCommandLong(command));
  return chooser.property;
}

}  // namespace zv
