/*
 * Builds the property rows through which a form refers to other things: the form it inherits, its
 * menu bar, its owner and access group, the stamp for copies of users, and what its size depends
 * on. Each row holds the present text, the choices and a function that takes typed text. That
 * function first looks the text up and gives back the text of a fault if it finds nothing;
 * otherwise it changes the form through a FormEdit and returns an empty string. The functions keep
 * a reference to the editor, so rows must not outlive it, and they hold choices from the time the
 * row was built.
 */
#include "design/formeditor/properties/form_references.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "data/structure/chooser_names.h"
#include "data/structure/tables.h"
#include "design/formeditor/form_storage.h"
#include "design/formeditor/properties/property_texts.h"
#include "forms/model/layout/form_preview.h"
#include "lang/values/array_value.h"
#include "resources/design/form_editor.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/graphics/geometry/shapes.h"
#include "users/access/owner_choice.h"

namespace zv {
namespace {

enum RowName : int16_t {
  kInherits = 110,
  kMenuBar = 111,
  kUsedBy = 112,
  kChangedByUsers = 113,
  kSizeRule = 114,
  kBelongsTo = 117,
  kMenusBeside = 118,
};

constexpr int32_t kFixedRule = 1;  // 0 is automatic, the rest are objects

// --- The form behind it ---

// Those of its own table by their names alone.
std::string NameOfForm(const LayoutEditor& editor, int16_t table, PView form) {
  const bool isOwn = editor.GetTable() && editor.GetTable()->number == table;
  const std::string owner = isOwn ? "" : "[" + std::string(GetTableName(table).View()) + "]";
  return owner + std::string(form);
}

struct NamedForm {
  std::string name;
  int16_t table = 0;
  PStr<31> form;
};

// Goes through the forms of each table and leaves out the one being edited, so that a form can't
// be chosen as its own parent. Tables are numbered from 1, and a number without a definition adds
// nothing.
std::vector<NamedForm> OtherForms(const LayoutEditor& editor) {
  std::vector<NamedForm> forms;
  for (int16_t number = 1; number <= CountTables(); ++number) {
    const TableDefinition table = GetTable(number);
    for (int16_t form = 1; table && form <= table.FormCount(); ++form) {
      const FormRecord& entry = table.Form(form);
      if (entry.id != editor.GetId())
        forms.push_back({NameOfForm(editor, number, PView(entry.name)), number, entry.name.View()});
    }
  }
  return forms;
}

PropertyRow InheritsRow(LayoutEditor& editor) {
  const FormPropertiesBlock& own = editor.GetForm().properties;
  PropertyRow row{NameOfProperty(kInherits)};
  if (!own.inheritedForm.IsEmpty())
    row.text = NameOfForm(editor, own.inheritedTable, own.inheritedForm);
  for (NamedForm& form : OtherForms(editor)) row.choices.push_back(std::move(form.name));
  // Lists the forms afresh when text is typed instead of keeping the list, so forms added since
  // the row was built are found too.
  row.set = [&editor](std::string_view typed) {
    NamedForm chosen;
    for (NamedForm& form : OtherForms(editor))
      if (AreTextsEqual(form.name, typed)) chosen = std::move(form);
    // Table 0 marks that no form matched, as real tables begin at 1. Empty text passes with the
    // empty NamedForm, which clears table and form together and so ends the inheritance.
    if (!typed.empty() && chosen.table == 0) return TextOfFault(PropertyFault::kNoSuchName);
    FormEdit edit(editor, UndoKind::kProperty);
    edit.Properties().inheritedTable = chosen.table;
    edit.Properties().inheritedForm = chosen.form;
    return std::string();
  };
  return row;
}

// --- One of a list with numbers ---

std::vector<std::string> TextsOf(const NameChoice& choice) {
  std::vector<std::string> texts;
  for (size_t n = 1; n <= choice.numbers.size(); ++n) {
    PStr<255> text;
    GetTextArrayElement(choice.names, static_cast<int32_t>(n), text);
    texts.emplace_back(text.View());
  }
  return texts;
}

// `set` gets the number that belongs to the chosen text.
PropertyRow ChoiceRow(LayoutEditor& editor, RowName name, const NameChoice& choice, int16_t now,
                      void (*set)(FormRecord& entry, int16_t number)) {
  PropertyRow row{NameOfProperty(name)};
  row.choices = TextsOf(choice);
  const auto position = std::ranges::find(choice.numbers, now) - choice.numbers.begin();
  // A number that is not among the choices gives a position behind the last one; the text then
  // stays empty.
  if (position < std::ssize(row.choices)) row.text = row.choices[static_cast<size_t>(position)];
  row.set = [&editor, set, texts = row.choices, numbers = choice.numbers](std::string_view typed) {
    const auto found = std::ranges::find_if(
        texts, [=](const std::string& text) { return AreTextsEqual(text, typed); });
    const auto chosen = static_cast<size_t>(found - texts.begin());
    // Text that matches nothing leaves `found` at the end, so its index equals the count and is
    // turned down before it is used.
    if (chosen >= numbers.size()) return TextOfFault(PropertyFault::kNoSuchName);
    FormEdit edit(editor, UndoKind::kProperty);
    set(edit.Entry(), numbers[chosen]);
    return std::string();
  };
  return row;
}

// Below 0 its menus stand beside those of the process.
int16_t WithSign(int16_t bar, bool isBeside) {
  const auto number = static_cast<int16_t>(std::abs(bar));
  return isBeside ? static_cast<int16_t>(-number) : number;
}

PropertyRow MenusBesideRow(LayoutEditor& editor) {
  PropertyRow row{NameOfProperty(kMenusBeside)};
  row.choices = TextsOfChoices(kSwitchChoices);
  row.text =
      TextOfValue(PropertyForm::kSwitch, int32_t{editor.GetEntry().menuBar < 0}, row.choices);
  row.set = [&editor, choices = row.choices](std::string_view typed) {
    const auto value = ValueOfText(PropertyForm::kSwitch, typed, choices);
    if (!value) return TextOfFault(PropertyFault::kNotANumber);
    FormEdit edit(editor, UndoKind::kProperty);
    // Changes the sign alone: the number of the bar is read from the entry at that moment, not
    // from when the row was built.
    edit.Entry().menuBar = WithSign(edit.Entry().menuBar, std::get<int32_t>(*value) != 0);
    return std::string();
  };
  return row;
}

PropertyRow MenuBarRow(LayoutEditor& editor) {
  const auto bar = static_cast<int16_t>(std::abs(int16_t{editor.GetEntry().menuBar}));
  NameChoice bars;
  FillMenuBarNameArray(bars, bar);
  return ChoiceRow(editor, kMenuBar, bars, bar, [](FormRecord& entry, int16_t number) {
    // Keeps the side of the bar that was there: from -3, choosing 5 gives -5, and from 3 it gives
    // 5. A form that had none starts beside the menus of the process, which is why 0 counts with
    // the negative ones.
    entry.menuBar = WithSign(number, entry.menuBar <= 0);
  });
}

// --- Copies of users ---

// Another number with each version: copies of older ones can be told.
PropertyRow ChangedByUsersRow(LayoutEditor& editor) {
  PropertyRow row{NameOfProperty(kChangedByUsers)};
  row.choices = TextsOfChoices(kSwitchChoices);
  const bool isOn = editor.GetForm().properties.userStamp != 0;
  row.text = TextOfValue(PropertyForm::kSwitch, int32_t{isOn}, row.choices);
  row.set = [&editor, isOn, choices = row.choices](std::string_view typed) {
    const auto value = ValueOfText(PropertyForm::kSwitch, typed, choices);
    if (!value) return TextOfFault(PropertyFault::kNotANumber);
    const bool isWanted = std::get<int32_t>(*value) != 0;
    // Choosing the state it already has must not draw another stamp. `isOn` is the state at the
    // time the row was built, so the row has to be built anew after a change.
    if (isWanted == isOn) return std::string();
    FormEdit edit(editor, UndoKind::kProperty);
    edit.Properties().userStamp = isWanted ? NewUserStamp() : 0;
    return std::string();
  };
  return row;
}

// --- Size ---

void SetSizeRule(LayoutEditor& editor, int32_t rule, std::string_view object) {
  constexpr int16_t kUsualSpace = 20;
  FormEdit edit(editor, UndoKind::kProperty);
  FormPropertiesBlock& properties = edit.Properties();
  if (rule == kFixedRule) {
    if (HasFixedSize(properties)) return;
    // Measures a copy without size object and free space, so that the fixed size starts at what
    // the objects themselves take up. The form being edited keeps its values until the result is
    // known.
    FormLayout form = editor.GetForm();
    form.properties.sizeObject = PView();
    form.properties.width = form.properties.height = 0;
    const FormExtent size = ComputeFormSize(form);
    properties.width = ClampToPort(size.width);
    properties.height = ClampToPort(size.height);
  } else if (properties.width > 0) {
    properties.width = properties.height = -kUsualSpace;
  }
  properties.sizeObject = object;
}

}  // namespace

// The row for the side of the menus depends on the present bar, so the rows have to be listed
// again once a bar is set or removed.
std::vector<PropertyRow> ListFormReferences(LayoutEditor& editor) {
  const int16_t group = editor.GetEntry().accessGroup, owner = editor.GetEntry().owner;
  std::vector<PropertyRow> rows = {InheritsRow(editor), MenuBarRow(editor)};
  if (editor.GetEntry().menuBar != 0) rows.push_back(MenusBesideRow(editor));
  rows.push_back(ChoiceRow(editor, kBelongsTo, MakeOwnerChoice(owner), owner,
                           [](FormRecord& entry, int16_t number) { entry.owner = number; }));
  rows.push_back(ChoiceRow(editor, kUsedBy, MakeOwnerChoice(group), group,
                           [](FormRecord& entry, int16_t number) { entry.accessGroup = number; }));
  rows.push_back(ChangedByUsersRow(editor));
  return rows;
}

bool HasFixedSize(const FormPropertiesBlock& properties) {
  // The width alone decides; setters of the fixed width therefore have to keep it above 0.
  return properties.sizeObject.IsEmpty() && properties.width > 0;
}

PropertyRow SizeRuleRow(LayoutEditor& editor) {
  constexpr int32_t kPages = 2;  // whose objects count
  const FormPropertiesBlock& properties = editor.GetForm().properties;
  PropertyRow row{NameOfProperty(kSizeRule)};
  // The order matters: index 0 is the automatic rule, index 1 is kFixedRule, and from 2 on the
  // choices are names of objects.
  row.choices = {TextOf(kSizeAsObjectsText), TextOf(kSizeIsFixedText)};
  row.text = !properties.sizeObject.IsEmpty() ? std::string(properties.sizeObject.View())
                                              : row.choices[HasFixedSize(properties) ? 1 : 0];
  // Pages 0 and 1 are searched, or page 0 alone where the form has no more. Objects without a name
  // are left out, as the rule stores the name.
  for (int32_t page = 0; page < std::min(kPages, editor.GetForm().LastPage() + 1); ++page)
    for (const ObjectRef& object : editor.GetForm().pages[static_cast<size_t>(page)])
      if (!object->name.IsEmpty()) row.choices.emplace_back(object->name.View());
  row.set = [&editor, names = row.choices](std::string_view typed) {
    // The index of the text is the rule. With the choices {objects, fixed, "OK"}, typing "OK"
    // gives 2 and stores that name, while 0 and 1 pass an empty one. Unlike forms and menus, names
    // have to match exactly here.
    const auto rule = std::ranges::find(names, typed) - names.begin();
    if (rule == std::ssize(names)) return TextOfFault(PropertyFault::kNoSuchName);
    SetSizeRule(editor, static_cast<int32_t>(rule), rule > kFixedRule ? typed : std::string_view());
    return std::string();
  };
  return row;
}

}  // namespace zv
