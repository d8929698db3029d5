/*
 * Gathers the names that begin with what was typed. FindCompletions sends a partial name in
 * brackets to CompleteReference and goes through the other kinds itself; both offer names to a
 * Candidates object, which filters them, sorts them group by group and puts a separator between
 * groups. The order in which groups are ended is the order in which the user sees them.
 * StartOfPartialName finds where the typed name begins, so that its text can be handed on.
 */
#include "lang/tokens/name_completion.h"

#include <algorithm>
#include <iterator>

#include "data/structure/method_list.h"
#include "data/structure/module_objects.h"
#include "data/structure/tables.h"
#include "data/structure/word_break.h"
#include "lang/interp/process/method_lookup.h"
#include "lang/interp/process/plugin_commands.h"
#include "lang/tokens/method_line.h"
#include "lang/tokens/token_stream.h"
#include "lang/tokens/vocabulary.h"
#include "net/protocol/resource_types.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

// EndGroup must follow the last Offer of a group: Take hands out fAll alone, and what is still in
// fGroup would be lost.
class Candidates {
 public:
  explicit Candidates(std::string_view beginning) : fBeginning(beginning) {}

  // Only the name is compared with the beginning; `before` is put in front afterwards, so "Na"
  // finds "[Companies]Name".
  void Offer(std::string_view name, DisplayClass display, std::string_view before = {}) {
    if (!name.empty() && BeginsWithText(name, fBeginning))
      fGroup.push_back({std::string(before) + std::string(name), display});
  }
  void EndGroup() {
    std::ranges::sort(fGroup, {}, [](const CTipInfo& tip) { return TextKey(tip.text); });
    AddGroup(fAll, std::exchange(fGroup, {}));
  }
  CTipInfoArray Take() { return std::move(fAll); }

 private:
  const std::string_view fBeginning;
  CTipInfoArray fGroup, fAll;
};

std::string InBrackets(std::string_view table) {
  return std::string(SymbolText(kOpenTableSymbol)) + std::string(table) +
         std::string(SymbolText(kCloseTableSymbol));
}

void OfferFields(TableDefinition table, std::string_view before, Candidates& candidates) {
  for (int16_t field = 1; field <= table.FieldCount(); ++field)
    candidates.Offer(PView(table.Field(field).name), DisplayClass::kField, before);
}

// "[Comp" and "[Companies]Na".
CTipInfoArray CompleteReference(std::string_view partial) {
  // In "[Companies]Na" close is 10, which gives the table "Companies" and the beginning "Na". In
  // "[Comp" it is npos, and the huge length makes substr take all that follows the bracket.
  const size_t close = partial.find(']');
  const std::string_view table = partial.substr(1, close - 1);
  Candidates candidates(close == partial.npos ? table : partial.substr(close + 1));
  for (int16_t number = 1; number <= CountTables(); ++number) {
    const PStr<31> name = GetTableName(number);
    if (close == partial.npos) {
      if (BeginsWithText(name.View(), table)) candidates.Offer(name.View(), DisplayClass::kField);
    } else if (AreTextsEqual(name.View(), table)) {
      OfferFields(GetTable(number), InBrackets(name.View()), candidates);
    }
  }
  candidates.EndGroup();
  CTipInfoArray found = candidates.Take();
  // Brackets come last, since names are compared without them. There is a single group here, so no
  // separator can turn into an empty pair of brackets.
  if (close == partial.npos)
    for (CTipInfo& tip : found) tip.text = InBrackets(tip.text);
  return found;
}

}  // namespace

// A separator goes in only between two groups that have entries, so an empty group leaves no trace
// and no line stands at the top.
void AddGroup(CTipInfoArray& candidates, CTipInfoArray group) {
  if (group.empty()) return;
  if (!candidates.empty()) candidates.emplace_back();
  std::ranges::move(group, std::back_inserter(candidates));
}

CTipInfoArray FindCompletions(std::string_view partial, const ZvFieldReference& home) {
  constexpr size_t kFewest = 2;
  if (partial.size() < kFewest || partial[0] == '`' || partial[0] == '"') return {};
  // Must come after the test of the length, as partial[0] needs a character.
  if (partial[0] == '[') return CompleteReference(partial);
  Candidates candidates(partial);
  OfferFields(DefinitionOfHome(home), {}, candidates);
  candidates.EndGroup();
  for (int16_t command = 1; command <= CountCommandNames(); ++command)
    if (!CommandName(command).starts_with('@'))
      candidates.Offer(CommandName(command), DisplayClass::kCommand);
  candidates.EndGroup();
  for (const MethodRecord& method : ProjectMethods())
    if (!method.IsHidden() && IsModuleObjectVisible(kCodeType, method.codeId))
      candidates.Offer(PView(method.name), DisplayClass::kMethod);
  candidates.EndGroup();
  for (const PluginNames::Command& command : gPluginNames.commands)
    candidates.Offer(command.name.View(), DisplayClass::kPluginCommand);
  candidates.EndGroup();
  for (uint8_t kind = kWhile; kind <= kUntil; ++kind)
    if (IsControlFlow(kind)) candidates.Offer(KeywordText(kind), DisplayClass::kKeyword);
  candidates.EndGroup();
  for (const PluginConstant& constant : PluginConstants())
    candidates.Offer(constant.name.View(), DisplayClass::kConstant);
  candidates.EndGroup();
  return candidates.Take();
}

int32_t StartOfPartialName(std::string_view line, int32_t end) {
  const std::string_view before = line.substr(0, static_cast<size_t>(end));
  // A name may hold blanks, so it reaches back to the sign in front of it.
  size_t start = before.size();
  while (start > 0 && (before[start - 1] == ' ' || before[start - 1] == '[' ||
                       before[start - 1] == ']' || !IsWordBreak(before, start - 1)))
    --start;
  // The way back may have passed blanks in front of the name: for "  Na" it can reach 0, and the
  // answer is 2. With nothing but blanks the search gives npos, which min turns into the end, an
  // empty name.
  start = std::min(before.find_first_not_of(" \xCA\t", start), before.size());
  return static_cast<int32_t>(start);
}

}  // namespace zv
