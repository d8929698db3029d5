/*
 * Reads what plug-ins declare in their resources: commands, written as short texts with letters
 * for parameters and results, and named constants. ReadPluginDefinition or DefineBuiltInPlugin
 * parses the commands into a PluginDefinition, and AddPluginNames then appends them to
 * gPluginNames, where they are looked up. Constants take a separate path: LoadPluginConstants
 * gathers them from all lists it can reach into one table and indexes their names at the end.
 */
#include "lang/interp/process/plugin_commands.h"

#include <algorithm>
#include <array>
#include <utility>

#include "platform/base/bytes.h"
#include "platform/files/resources.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/scopes.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

constexpr OSType kPluginResource = "ZBNX"_4, kTextList = "STR#"_4, kThemes = "THM#"_4,
                 kConstantList = "ZvK#"_4;

// --- Commands ---

PluginCell CellOfParameter(char letter) {
  // Case doesn't matter. A letter that isn't listed gives kNoCell, which ParsePluginCommand notes
  // as a fault.
  switch (UpperChar(static_cast<uint8_t>(letter))) {
    case 'I':
    case 'B': return kShortCell;
    case 'L': return kLongCell;
    case 'S': return kStringCell;
    case 'T': return kTextCell;
    case 'D': return kDateCell;
    case 'P': return kPictureCell;
    case 'X': return kVariableCell;
    case 'Z': return kPointerCell;
    case 'N':
    case 'R': return kExtendedCell;
    case '8': return kDoubleCell;
    case 'Y': return kArrayCell;
    case 'O': return kBlobCell;
    case 'H': return kTimeCell;
    default: return kNoCell;
  }
}

// Variables, arrays and pointers can be parameters but not results, so their letters count as
// unknown here.
PluginCell CellOfResult(char letter) {
  const PluginCell cell = CellOfParameter(letter);
  const bool isNoResult = cell == kVariableCell || cell == kArrayCell || cell == kPointerCell;
  return isNoResult ? kNoCell : cell;
}

std::string_view ContentsOf(Handle resource) {
  if (!resource) return {};
  return {*resource, static_cast<size_t>(GetHandleSize(resource))};
}

// Without what a damaged list claims to have behind its end.
std::vector<std::string_view> ItemsOf(Handle list) {
  ByteReader bytes(ContentsOf(list));
  std::vector<std::string_view> items;
  for (int16_t left = bytes.S16(); left > 0; --left) {
    const std::string_view item = bytes.PString();
    // The first text that doesn't fit ends the list, and those read before it are kept. They are
    // views into the resource, not copies.
    if (!bytes.Ok()) break;
    items.push_back(item);
  }
  return items;
}

PStr<31> NameOf(Handle resource) {
  Str255 name = {0};
  if (resource) GetResInfo(resource, nullptr, nullptr, name);
  return PView(name);
}

// Plug-ins whose own resource has no name are called like their themes.
PStr<31> NameInThemes(int16_t id) {
  const Handle themes = Get1Resource(kThemes, id);
  const PStr<31> name = NameOf(themes);
  if (!name.IsEmpty()) return name;
  ByteReader bytes(ContentsOf(themes));
  return bytes.S16() > 0 ? PStr<31>(bytes.PString()) : PStr<31>();
}

// --- Constants ---

struct ConstantTable {
  std::vector<PluginConstant> constants;
  NameIndex index;
};
ConstantTable gConstants;

// The index stores places only, so it must be built again after `constants` changes.
auto NamesOfConstants() {
  return [](int32_t i) -> const PStr<31>& { return gConstants.constants[i].name; };
}

// Written with a full stop or a comma, whatever the system uses.
double RealOf(std::string text) {
  // A comma is looked for only when there is no full stop: "1,5" is read as 1.5.
  size_t separator = text.find('.');
  if (separator == text.npos) separator = text.find(',');
  if (separator != text.npos) text[separator] = '.';
  return ParseReal(text, true);
}

// Strings get their capacity first and then share the conversion of texts. A type that isn't known
// gives a Longint of 0.
OwnedValue ValueOfConstant(std::string_view text, char type) {
  constexpr int16_t kStringCapacity = 80;
  OwnedValue value;
  switch (type) {
    case 'r':
      value.type = kZvReal;
      value.real = RealOf(std::string(text));
      return value;
    case 's':
      value.type = kZvString;
      value.string.capacity = kStringCapacity;
      [[fallthrough]];
    case 't': SetValueFromText(text, value); return value;
    default:
      value.type = kZvLongint;
      value.longint = type == 'i' || type == 'l' ? PStringToLong(text) : 0;
      return value;
  }
}

// "Limit:250:L" gives the name Limit, the value 250 and type 'l', which is also the type when the
// second colon is missing. A declaration without a colon is ignored.
void AddConstant(std::string_view declaration, int16_t list, int16_t item) {
  const size_t end = declaration.find(':');
  if (end == declaration.npos) return;
  std::string_view value = declaration.substr(end + 1);
  char type = 'l';
  if (const size_t typeAt = value.find(':'); typeAt != value.npos) {
    type = typeAt + 1 < value.size() ? value[typeAt + 1] : '\0';
    if (type >= 'A' && type <= 'Z') type = static_cast<char>(type - 'A' + 'a');
    value = value.substr(0, typeAt);
  }
  PluginConstant constant{PStr<31>(declaration.substr(0, end)), ValueOfConstant(value, type), list,
                          item};
  // Names stay unique: a later constant of the same name takes over the entry, along with its list
  // and item, so the earlier list and item no longer lead to it.
  auto& known = gConstants.constants;
  const auto same = std::ranges::find_if(known, [&](const PluginConstant& other) {
    return CompareKeyStrings(other.name, constant.name) == kTextsEqual;
  });
  if (same == known.end())
    known.push_back(std::move(constant));
  else
    *same = std::move(constant);
}

void ReadCommands(Handle list, PluginDefinition& plugin) {
  int16_t routine = 0;
  for (const std::string_view declaration : ItemsOf(list)) {
    // Counted before empty items are skipped, so that a routine's number is its place in the list:
    // "A", "" and "C" give routines 1 and 3.
    ++routine;
    if (declaration.empty()) continue;
    plugin.commands.push_back(ParsePluginCommand(declaration, plugin.faults));
    plugin.commands.back().routine = routine;
  }
}

}  // namespace

// Looks only in the current resource file. Answers nothing when the resource is missing, too short
// to hold the number of its list, or names a list that isn't there.
std::optional<PluginDefinition> ReadPluginDefinition() {
  const Handle resource = Get1IndResource(kPluginResource, 1);
  if (!resource) return {};
  constexpr size_t kListPlace = 8;
  PluginDefinition plugin;
  GetResInfo(resource, &plugin.id, nullptr, nullptr);
  ByteReader bytes(ContentsOf(resource));
  bytes.Skip(kListPlace);
  plugin.commandList = bytes.S16();
  const Handle list = bytes.Ok() ? Get1Resource(kTextList, plugin.commandList) : nullptr;
  if (!list) return {};
  plugin.name = NameOf(resource);
  if (plugin.name.IsEmpty()) plugin.name = NameInThemes(plugin.id);
  ReadCommands(list, plugin);
  return plugin;
}

// GetResource searches the other open files too, unlike the Get1 calls above. Without the list the
// plug-in simply has no commands.
PluginDefinition DefineBuiltInPlugin(PView name, int16_t id, int16_t commandList) {
  PluginDefinition plugin{.id = id, .name = name, .commandList = commandList};
  if (const Handle list = GetResource(kTextList, commandList)) ReadCommands(list, plugin);
  return plugin;
}

// "Add(&L;&L):L" gives the name Add, two parameters of kLongCell and a result of kLongCell. Faults
// are collected for the caller and don't stop the parsing, so a command always comes back.
PluginNames::Command ParsePluginCommand(PView declaration,
                                        std::vector<PluginCommandFault>& faults) {
  constexpr size_t kLongestName = 30, kLongestNameWithParameters = 29;
  PluginNames::Command command;
  size_t end = declaration.find('(');
  if (end == declaration.npos) end = declaration.find(':');
  // The name ends at the first bracket, or at the colon if there is no bracket, and is cut at 29
  // characters; a declaration with neither may use 30.
  const size_t longest = end == declaration.npos ? kLongestName : kLongestNameWithParameters;
  command.name = declaration.substr(0, std::min(end, longest));
  const auto note = [&](PluginCommandFault::Kind kind) { faults.push_back({kind, command.name}); };

  bool hasTooMany = false;
  for (size_t at = declaration.find('&'); at != declaration.npos;
       at = declaration.find('&', at + 1)) {
    const PluginCell cell =
        at + 1 < declaration.size() ? CellOfParameter(declaration[at + 1]) : kNoCell;
    if (cell == kNoCell) {
      note(PluginCommandFault::kUnknownParameter);
    } else if (std::ssize(command.parameters) < kMostPluginParameters) {
      // Parameters beyond the limit are dropped, and the exchange makes sure that this is noted
      // once for a command, not for each of them.
      command.parameters.push_back(cell);
    } else if (!std::exchange(hasTooMany, true)) {
      note(PluginCommandFault::kTooManyParameters);
    }
  }
  if (const size_t colon = declaration.find(':'); colon != declaration.npos) {
    command.result =
        colon + 1 < declaration.size() ? CellOfResult(declaration[colon + 1]) : kNoCell;
    if (command.result == kNoCell) note(PluginCommandFault::kUnknownResult);
  }
  // Only commands without accepted parameters qualify: "_" puts one in the menu and lets it serve
  // areas, "%" does only the latter.
  const char first = command.name.CharAt(1);
  command.isInMenu = first == '_' && command.parameters.empty();
  command.servesAreas = command.isInMenu || (first == '%' && command.parameters.empty());
  return command;
}

int16_t AddPluginNames(const PluginDefinition& plugin, int16_t secondKey) {
  PluginNames& names = gPluginNames;
  // Must come before the commands are appended, since the size at this point is the count of those
  // that earlier plug-ins have. FindPluginCommand adds to it.
  names.plugins.push_back({plugin.id, secondKey, static_cast<int16_t>(names.commands.size())});
  const auto number = static_cast<int16_t>(names.plugins.size());
  for (const PluginNames::Command& command : plugin.commands) {
    names.commands.push_back(command);
    names.commands.back().owner = number;
  }
  // The next search by name finds the index empty and builds it with the new commands.
  names.commandIndex.Clear();
  return number;
}

void LoadPluginConstants(int16_t newestFile) {
  const StResFile newest(newestFile);
  gConstants = {};
  std::vector<int16_t> seen;
  const int16_t count = CountResources(kConstantList);
  for (int16_t i = 1; i <= count; ++i) {
    const Handle list = GetIndResource(kConstantList, i);
    if (!list) continue;
    int16_t id = 0;
    GetResInfo(list, &id, nullptr, nullptr);
    // Below kFirstSharedPluginId only the first list with an id is read. From that id on, lists
    // may share an id and all of them are read.
    if (id < kFirstSharedPluginId && std::ranges::count(seen, id) > 0) continue;
    seen.push_back(id);
    int16_t item = 0;
    // Items count from 1 and include declarations that AddConstant ignores, so they match the
    // places in the list.
    for (const std::string_view declaration : ItemsOf(list)) AddConstant(declaration, id, ++item);
  }
  const auto size = static_cast<int32_t>(gConstants.constants.size());
  gConstants.index.Build(size, NamesOfConstants());
}

void ReleasePluginConstants() { gConstants = {}; }

// The span, like the pointers that the searches below return, looks into the table and ends when
// constants are loaded again or released.
std::span<const PluginConstant> PluginConstants() { return gConstants.constants; }

const PluginConstant* FindPluginConstant(PView name) {
  const int32_t found = gConstants.index.Find(name, NamesOfConstants());
  return found < 0 ? nullptr : &gConstants.constants[found];
}

const PluginConstant* FindPluginConstant(int16_t list, int16_t item) {
  const auto found =
      std::ranges::find_if(gConstants.constants, [&](const PluginConstant& constant) {
        return constant.list == list && constant.item == item;
      });
  return found == gConstants.constants.end() ? nullptr : &*found;
}

}  // namespace zv
