/*
 * Finds the tool that a typed key picks in the form editor. GroupOfKey looks the character up in a
 * stored table and gives the number of a group; ToolOfKey takes a tool from that group, depending
 * on the one in hand. 0 means that the key picks none.
 */
#include "design/formeditor/edit/tool_keys.h"

#include <algorithm>
#include <span>
#include <string_view>

#include "design/formeditor/edit/new_objects.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"

namespace zv {
namespace {

// The order within a group counts: its first tool is the one that a key picks, and going on takes
// the others in turn.
constexpr int16_t kTexts[] = {kTextTool, kGroupBoxTool}, kValues[] = {kFieldTool, kEntryTool},
                  kLists[] = {kArrayTool, kHierarchicalListTool, kListBoxTool},
                  kMenus[] = {kComboBoxTool, kPopupTool, kHierarchicalPopupTool, kPictureMenuTool},
                  kButtons[] = {kButtonTool,          kBevelButtonTool,   kHighlightButtonTool,
                                kInvisibleButtonTool, kPictureButtonTool, kButtonGridTool},
                  kRadioButtons[] = {kRadioButtonTool, kBevelRadioButtonTool, kRadioPictureTool},
                  kCheckBoxes[] = {kCheckBoxTool, kBevelCheckBoxTool},
                  kIndicators[] = {kThermometerTool, kDialTool, kRulerTool},
                  kShapes[] = {kRectangleTool, kLineTool, kRoundRectTool, kOvalTool, kMatrixTool},
                  kDividers[] = {kSplitterTool, kTabsTool}, kAreas[] = {kAreaTool, kSubformTool},
                  kSelect[] = {kSelectTool}, kOrder[] = {kEntryOrderTool}, kHand[] = {kHandTool},
                  kZoom[] = {kZoomTool};

// By the numbers that stored keys know them by, from 1.
constexpr std::span<const int16_t> kGroups[] = {
    kTexts,  kValues,   kLists, kMenus,  kButtons, kRadioButtons, kCheckBoxes, kIndicators,
    kShapes, kDividers, kAreas, kSelect, kOrder,   kHand,         kZoom};

// 0: none.
int16_t GroupOfKey(char16_t key) {
  constexpr ResType kKeys = "DLKy"_4;
  constexpr int16_t kOfForms = 10000;
  const Handle stored = GetResource(kKeys, kOfForms);
  if (!stored) return 0;
  ByteReader keys(std::string_view(*stored, static_cast<size_t>(GetHandleSize(stored))));
  // The count comes first, then entries of 8 bytes: character, 2 skipped, group, 2 skipped. If the
  // count promises more than there is, Ok ends the loop, and an entry cut short isn't used.
  for (int16_t left = keys.S16(); left > 0 && keys.Ok(); --left) {
    const int16_t character = keys.S16();
    keys.Skip(2);
    const int16_t group = keys.S16();
    keys.Skip(2);
    if (keys.Ok() && character == key) return group;
  }
  return 0;
}

}  // namespace

int16_t ToolOfKey(char16_t typed, bool goesOn, int16_t current) {
  const bool isSmall = typed >= u'a' && typed <= u'z';
  const int16_t group = GroupOfKey(isSmall ? static_cast<char16_t>(typed - u'a' + u'A') : typed);
  // The number comes from stored data, so it is checked against the 15 groups before it serves as
  // an index.
  if (group < 1 || group > std::ssize(kGroups)) return 0;
  const std::span<const int16_t> tools = kGroups[group - 1];
  const auto inHand = std::ranges::find(tools, current);
  // With kTextTool in hand, going on gives kGroupBoxTool, and from there kTextTool again; without
  // going on, the tool in hand stays.
  if (inHand == tools.end()) return tools.front();
  const bool isLast = inHand + 1 == tools.end();
  return !goesOn ? current : isLast ? tools.front() : inHand[1];
}

}  // namespace zv
