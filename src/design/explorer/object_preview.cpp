/*
 * Turns an object of a database's design into plain text for a preview. DescribeItem chooses a
 * describer by the item's kind; the describers load what they need and build one string, and
 * nothing is kept between calls. A form, method, choice list or menu bar that fails to load gives
 * the text for damaged objects instead. TextOfMethod turns stored tokens back into indented lines,
 * and forms use it as well to put their own method at the end.
 */
#include "design/explorer/object_preview.h"

#include <algorithm>
#include <string_view>

#include "data/lists/choice_lists.h"
#include "data/records/table_state.h"
#include "data/structure/tables.h"
#include "design/common/design_lists.h"
#include "design/common/stored_forms.h"
#include "forms/model/runtime/form_loader.h"
#include "lang/commands/argument_text.h"
#include "lang/interp/process/plugin_commands.h"
#include "lang/interp/run/method_code.h"
#include "lang/tokens/command_syntax.h"
#include "lang/tokens/method_line.h"
#include "lang/tokens/plugin_help.h"
#include "lang/tokens/token_text.h"
#include "platform/files/resources.h"
#include "resources/design/texts.h"
#include "shell/menus/menu_records.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

constexpr char kLineEnd = '\r';

// "120 records".
std::string NumberOf(int32_t count, TextId what) {
  return std::to_string(count) + ' ' + TextOf(what);
}

// Builds one line without a line end, because DescribeTable puts its own behind it. The type comes
// first, then the length for alpha fields, the attributes and the relation. With length 20 and two
// attributes set, the type's name is followed by " 20" and two names, each after ", ".
std::string DescribeField(TableDefinition table, int16_t number) {
  const FieldRecord& field = table.Field(number);
  std::string text = TextOf(kFirstFieldTypeText + field.type);
  if (field.type == kAlphaField) text += ' ' + std::to_string(int16_t{field.length});
  // A subtable shows its type alone; neither attributes nor a relation are looked at.
  if (field.IsSubtable()) return text;
  // The order here is the order in which the names appear in the text.
  const std::pair<uint8_t, TextId> attributes[] = {{kFieldIndexed, kFieldIsIndexedText},
                                                   {kFieldUnique, kFieldIsUniqueText},
                                                   {kFieldMandatory, kFieldIsMandatoryText},
                                                   {kFieldInvisible, kFieldIsInvisibleText},
                                                   {kFieldHasChoiceList, kFieldHasChoicesText}};
  for (const auto& [attribute, name] : attributes)
    if (field.attributes & attribute) text += ", " + TextOf(name);
  if (field.RelatesToRecord())
    text += " -> " + GetFieldNameText(GetTable(field.related.table), field.related.field);
  return text;
}

std::string DescribeTable(TableDefinition table) {
  std::string text;
  // Records are counted only for a positive table number; otherwise the text starts right with the
  // fields. The two line ends leave an empty line between the count and the fields.
  if (table->number > 0)
    text = NumberOf(GetRecordsInTable(table->number), kCountRecordsText) + kLineEnd + kLineEnd;
  // Field numbers start at 1, so the last one equals the count.
  for (int16_t field = 1; field <= table.FieldCount(); ++field)
    text +=
        std::string(table.Field(field).name.View()) + ": " + DescribeField(table, field) + kLineEnd;
  return text;
}

std::string DescribeForm(TableDefinition table, int16_t form) {
  const auto entry = FindFormRecord(table, form);
  const auto loaded = LoadFormDefinition(form, FormSource::kStructure).form;
  // Both the form's entry in the table and its loaded definition are needed below, so a lack of
  // either ends here.
  if (!entry || !loaded) return TextOf(kObjectIsDamagedText);
  size_t objects = 0;
  for (const FormPart& part : loaded->parts) objects += part.size();
  std::string text = NumberOf(static_cast<int32_t>(objects), kCountObjectsText) + ", " +
                     NumberOf(loaded->PageCount(), kCountPagesText) + kLineEnd;
  // The table holds its input and output form as positions, not ids, so the id has to be
  // translated before it is compared.
  const int16_t position = FindFormPosition(table, form);
  if (table.Forms()->inputForm == position) text += TextOf(kIsInputFormText) + kLineEnd;
  if (table.Forms()->outputForm == position) text += TextOf(kIsOutputFormText) + kLineEnd;
  if (entry->IsHidden()) text += TextOf(kIsHiddenFromUsersText) + kLineEnd;
  // Method id 0 means no method. The table goes along because the tokens are turned into text with
  // it.
  if (entry->methodId != 0) text += kLineEnd + TextOfMethod(entry->methodId, table);
  return text;
}

// Adds an item and then its sublist, depth first, four spaces deeper per level. An item "A" with
// "B" in its sublist gives "A" and, on the next line, "    B". An empty sublist ends the
// recursion.
void AddChoices(const std::vector<ChoiceItem>& items, const std::string& indent,
                std::string& text) {
  for (const ChoiceItem& item : items) {
    text += indent + std::string(item.text.View()) + kLineEnd;
    AddChoices(item.sublist, indent + "    ", text);
  }
}

std::string DescribeChoiceList(PView name) {
  ChoiceList list;
  std::string text;
  if (LoadChoiceList(FindChoiceListByName(name), list) != 0) return TextOf(kObjectIsDamagedText);
  AddChoices(list.items, {}, text);
  return text;
}

std::string DescribeMenuBar(int16_t id) {
  const auto bar = ReadMenuBar(id);
  if (!bar) return TextOf(kObjectIsDamagedText);
  std::string text;
  for (const int16_t menu : bar->menus) {
    const auto stored = ReadMenu(menu);
    // A menu that can't be read is left out and the others still show; only an unreadable bar
    // counts as damaged.
    if (!stored) continue;
    text += std::string(stored->title.View()) + kLineEnd;
    for (const MenuItemRecord& item : stored->items)
      text += "    " + std::string(item.text.View()) + kLineEnd;
  }
  return text;
}

}  // namespace

std::string TextOfMethod(int16_t code, TableDefinition table) {
  const LoadedMethod method = LoadMethodCode(code);
  // No code without an error is an empty method and gives empty text; only an error is told as
  // damage.
  if (!method.code) return method.error != 0 ? TextOf(kObjectIsDamagedText) : std::string();
  std::string text;
  int level = 0;
  for (const OwnedHandle& line : method.code->lines) {
    const uint8_t first = FirstTokenKind(line.get());
    // A line's own shift counts before it is printed, the shift for its followers afterwards. At
    // level 1, a line with -1 before and +1 after stands at level 0 and the next one at 1 again.
    // The floor of 0 matters: a negative level cast to size_t would ask for an enormous string.
    level = std::max(level + IndentBefore(first), 0);
    text += std::string(size_t(level) * 4, ' ') + TokensToText(table, line.get()).text + kLineEnd;
    level += IndentAfter(first);
  }
  return text;
}

std::string DescribeItem(const DesignItem& item) {
  switch (item.kind) {
    case DesignKind::kTable: return DescribeTable(item.table);
    case DesignKind::kField: return DescribeField(item.table, item.field);
    case DesignKind::kForm: return DescribeForm(item.table, item.id);
    // No table is given here, so the empty default is used, unlike for a form's method.
    case DesignKind::kMethod: return TextOfMethod(item.id);
    case DesignKind::kChoiceList: return DescribeChoiceList(item.name);
    case DesignKind::kMenuBar: return DescribeMenuBar(item.id);
    case DesignKind::kCommand: return GetCommandTipText(item.id);
    case DesignKind::kPluginCommand: return GetPluginCommandTipText(item.id);
    case DesignKind::kConstant:
      if (const PluginConstant* constant = FindPluginConstant(item.name)) {
        return ValueToText(constant->value);
      }
      // An unknown constant gives empty text, as do kinds without a case of their own.
      return {};
    default: return {};
  }
}

}  // namespace zv
