/*
 * Decodes the program's table of button actions and the families that give buttons their look. The
 * actions are read once and kept, while a family is read anew at each load. Both readers check the
 * stored count before their loop and give nothing at all, not a part, if the data ends too soon.
 * Action numbers join the two: a family's entries refer to actions by number.
 */
#include "design/wizard/button_family.h"

#include <algorithm>

#include "data/pseudores/pseudo_res_store.h"
#include "design/wizard/stored_lists.h"
#include "platform/base/bytes.h"
#include "platform/base/text_memory.h"
#include "platform/draw/fonts.h"
#include "platform/files/resources.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr ResType kActionType = "FGa#"_4, kFamilyType = "FGb#"_4;

std::vector<AButtonAction> ReadActions(std::string_view stored) {
  // The bytes of an action whose method and three strings are empty: 14 of fixed fields and
  // lengths, and 3 length bytes.
  constexpr size_t kShortestAction = 17;
  ByteReader bytes(stored);
  bytes.Skip(4);
  const int16_t count = bytes.S16();
  if (!bytes.Expect(count, kShortestAction)) return {};
  std::vector<AButtonAction> actions;
  for (int16_t i = 0; i < count; ++i) {
    // Initialisers in braces run from left to right, so the reads follow the stored order.
    AButtonAction action{.number = bytes.S16(),
                         .standardAction = static_cast<uint8_t>(bytes.S16())};
    bytes.Skip(2);  // a resource with the method's code; its text is here
    action.forms = bytes.U16();
    action.shortcut = {bytes.U8(), bytes.U8(), bytes.U16()};
    action.method = bytes.Bytes(bytes.U16());
    action.objectName = bytes.PString();
    action.name = bytes.PString();
    action.tip = bytes.PString();
    if (!bytes.Ok()) return {};
    actions.push_back(std::move(action));
  }
  return actions;
}

TextLook ReadTextLook(ByteReader& bytes, AButtonFamily& family) {
  constexpr int16_t kFontByName = -1;
  TextLook text{.font = bytes.S16(), .face = static_cast<uint8_t>(bytes.S16())};
  text.size = bytes.S16();
  text.justification = bytes.S16();
  family.look = bytes.S16();
  family.border = bytes.S16();
  const int16_t fore = bytes.S16(), back = bytes.S16();
  const ColourPair colours = GetColorByIndex(fore, back);
  text.foreColour = colours.foreground;
  text.backColour = colours.background;
  constexpr size_t kFontName = 64;
  // Read even if the font has a number, since the spacing follows this slot.
  const PStr<63> name = bytes.PStringSlot(kFontName);
  if (text.font == kFontByName) {
    FMFontFamily font = 0;
    GetFNum(name, &font);
    text.font = font;
  }
  return text;
}

std::optional<AButtonFamily> ReadFamily(std::string_view stored) {
  constexpr int16_t kVersion = 1;
  // An entry is 64 + 2 + 2 + 32 + 2 = 102 bytes.
  constexpr size_t kEntrySize = 102, kLabel = 64, kText = 32;
  ByteReader bytes(stored);
  if (bytes.S16() != kVersion) return {};
  AButtonFamily family;
  bytes.Skip(4);  // its number, and a style that no family has
  family.text = ReadTextLook(bytes, family);
  family.spacing = bytes.S16();
  const int16_t count = bytes.S16();
  if (!bytes.Expect(count, kEntrySize)) return {};
  for (int16_t i = 0; i < count; ++i) {
    AButtonFamily::Entry entry{.label = bytes.PStringSlot(kLabel)};
    entry.action = bytes.S16();
    entry.kind = static_cast<ButtonKind>(bytes.S16());
    entry.text = bytes.PStringSlot(kText);
    entry.picture = bytes.S16();
    family.entries.push_back(entry);
  }
  return bytes.Ok() ? std::optional(std::move(family)) : std::nullopt;
}

}  // namespace

const std::vector<AButtonAction>& ListButtonActions() {
  // Stays unchanged once read, so pointers from FindButtonAction remain valid. A missing resource
  // gives an empty list, which is kept too.
  static const std::vector<AButtonAction> actions = [] {
    const Handle stored = GetResource(kActionType, 851);
    return stored ? ReadActions(BytesOfHandle(stored)) : std::vector<AButtonAction>();
  }();
  return actions;
}

const AButtonAction* FindButtonAction(int16_t number) {
  const auto& actions = ListButtonActions();
  const auto found = std::ranges::find(actions, number, &AButtonAction::number);
  return found == actions.end() ? nullptr : &*found;
}

// Points into entries, so it is valid only as long as the family lives and its entries don't
// change.
const AButtonFamily::Entry* AButtonFamily::Find(int16_t action) const {
  const auto found = std::ranges::find(entries, action, &Entry::action);
  return found == entries.end() ? nullptr : &*found;
}

int16_t AButtonFamily::ClosestButtonId(int16_t action) const {
  if (Find(action)) return action;
  int16_t closest = 0;
  // With entries 2 and 7, action 5 gives 2, and action 1 gives 0 because nothing lies below it.
  for (const Entry& entry : entries)
    if (entry.action < action) closest = std::max(closest, entry.action);
  return closest;
}

std::vector<ButtonFamilyName> ListButtonFamilies() {
  std::vector<ButtonFamilyName> families;
  for (const NamedResource& resource : ListNamedResources(kFamilyType))
    families.push_back({resource.name, resource.id});
  return families;
}

std::optional<AButtonFamily> LoadButtonFamily(int16_t number) {
  const Handle stored = GetStoredList(kFamilyType, number);
  std::optional<AButtonFamily> family = stored ? ReadFamily(BytesOfHandle(stored)) : std::nullopt;
  if (!family) return {};
  family->number = number;
  // Families from the structure, with numbers below 0, keep an empty name.
  if (number > 0) family->name = NameOfResource(stored);
  return family;
}

}  // namespace zv
