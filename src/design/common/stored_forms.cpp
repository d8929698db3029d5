/*
 * Finds, adds, renames and deletes forms of tables. A table's list is one run of bytes: a head
 * with the count and the used input and output form, then a record for each form. Edits of it
 * happen inside DesignChange::ChangeTable, where FormList is laid over the bytes. Renaming and
 * deleting lock the form, collect their steps in one DesignChange, skip what follows an error and
 * end with Finish. The head knows its forms by position, layouts know them by name, and everything
 * else by id, so a removal shifts positions and a new name has to be carried into other layouts.
 */
#include "design/common/stored_forms.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <iterator>
#include <span>
#include <string>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/tables.h"
#include "design/common/design_document.h"
#include "design/common/stored_layouts.h"
#include "design/common/stored_methods.h"
#include "forms/model/layout/form_layout.h"
#include "forms/model/records/form_lookup.h"
#include "forms/runtime/userenv/user_list.h"
#include "net/protocol/resource_types.h"
#include "platform/files/file_types.h"
#include "resources/design/texts.h"
#include "resources/lang/errors.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/name_list.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

// Looks into the string and copies nothing: writing through `head` or `forms` changes the list.
// Whatever alters the string's length can leave both pointing at old memory, so appending or
// erasing has to be the last thing done while a FormList is in use.
struct FormList {
  FormListRecord* head;
  std::span<FormRecord> forms;

  explicit FormList(std::string& list) {
    // A list that is shorter than its head is filled up with zeros, so an empty one has no forms
    // and uses none. The number of records comes from the size of the string, not from the count
    // in the head.
    list.resize(std::max(list.size(), sizeof(FormListRecord)));
    head = reinterpret_cast<FormListRecord*>(list.data());
    forms = {reinterpret_cast<FormRecord*>(head + 1),
             (list.size() - sizeof(FormListRecord)) / sizeof(FormRecord)};
  }
  FormRecord* Find(int16_t form) const {
    const auto found =
        std::ranges::find(forms, form, [](const FormRecord& entry) { return int16_t{entry.id}; });
    return found == forms.end() ? nullptr : &*found;
  }
};

// Names that begin with "(" hide their forms from users.
void MarkHidden(FormRecord& form) {
  // Replaces the lowest bit and keeps the other flags. It depends on the name alone, so it must
  // run again whenever that changes.
  form.flags = static_cast<uint8_t>((form.flags & ~1) | PView(form.name).starts_with('('));
}

template <class Visit>
void ForEachDefinition(TableDefinition definition, const Visit& visit) {
  visit(definition);
  // Subtables can have subtables of their own, so this goes down as far as there are any; a field
  // without one gives an empty definition and is passed over.
  for (int16_t field = 1; field <= definition.FieldCount(); ++field)
    if (const TableDefinition subtable = definition.Subtable(field))
      ForEachDefinition(subtable, visit);
}
template <class Visit>
void ForEachDefinition(const Visit& visit) {
  for (int16_t table = 1; table <= CountTables(); ++table)
    ForEachDefinition(GetTable(table), visit);
}

// `form`: the one that may have it; 0: none may.
bool HasName(const FormList& forms, PView name, int16_t form = 0) {
  return std::ranges::any_of(forms.forms, [=](const FormRecord& known) {
    return int16_t{known.id} != form && AreTextsEqual(PView(known.name), name);
  });
}

PStr<31> FindFreeName(const FormList& forms, PView name) {
  // If Entry is taken it tries "Entry 2", then "Entry 3", starting from the given name each time.
  PStr<31> free = name;
  for (int number = 2; HasName(forms, free); ++number)
    free = std::string(name) + " " + std::to_string(number);
  return free;
}

// Where the list says which form is used for the same; null: forms of this kind aren't.
be16* PlaceOfUse(FormListRecord& head, const FormRecord& form) {
  // The answer points into the list, so writing there changes which form the table uses. It holds
  // a position from 1, or 0 while there is no such form.
  constexpr int16_t kForEntry = 1, kForLists = 2;
  if (form.usage == kForEntry) return &head.inputForm;
  return form.usage == kForLists ? &head.outputForm : nullptr;
}

// The numbers of the table's input and output form follow the others.
void MoveUsedForm(be16& position, int removed) {
  // With the third form removed, position 5 becomes 4, and position 2 stays.
  if (position > removed) position = static_cast<int16_t>(position - 1);
}

}  // namespace

PStr<255> FaultOfFormName(TableDefinition table, PView name, int16_t form) {
  constexpr size_t kLongestName = 31;
  if (name.empty()) return GetIndexedString(kNameIsEmptyText);
  if (name.size() > kLongestName) return GetIndexedString(kNameIsTooLongText);
  // The form's own record is passed over, so that it may keep its name or get one that compares as
  // equal.
  for (int16_t i = 1; i <= table.FormCount(); ++i)
    if (table.Form(i).id != form && AreTextsEqual(PView(table.Form(i).name), name))
      return GetIndexedString(kFormNameTakenText);
  return {};
}

std::optional<FormRecord> FindFormRecord(TableDefinition table, int16_t form) {
  const int16_t position = FindFormPosition(table, form);
  return position == 0 ? std::nullopt : std::optional(table.Form(position));
}

int16_t FindFormPosition(TableDefinition table, int16_t form) {
  for (int16_t i = 1; i <= table.FormCount(); ++i)
    if (table.Form(i).id == form) return i;
  return 0;
}

TableDefinition FindTableOfForm(int16_t form) {
  TableDefinition owner;
  // Goes through subtables as well, and doesn't stop when the form is found.
  ForEachDefinition([&](TableDefinition definition) {
    if (FindFormPosition(definition, form) != 0) owner = definition;
  });
  return owner;
}

int16_t FindFormCalled(std::string_view code) {
  constexpr size_t kLongest = 79;
  if (code.empty() || code.size() > kLongest) return 0;
  std::string text(code);
  // From [People];"Entry" the quotes go first, the semicolon then divides it into [People] and
  // Entry, and the owner loses its brackets. A plain "Entry" leaves the owner empty.
  std::erase(text, '"');
  const size_t end = text.find(';');
  std::string owner = end == text.npos ? std::string() : text.substr(0, end);
  const std::string name = end == text.npos ? text : text.substr(end + 1);
  std::erase_if(owner, [](char c) { return c == '[' || c == ']'; });
  for (int16_t number = 1; number <= CountTables(); ++number) {
    const TableDefinition table = GetTable(number);
    // An empty owner lets each table pass, in the order of their numbers.
    if (!owner.empty() && !AreTextsEqual(GetTableName(number).View(), owner)) continue;
    for (int16_t i = 1; table && i <= table.FormCount(); ++i)
      if (AreTextsEqual(PView(table.Form(i).name), name)) return table.Form(i).id;
  }
  return 0;
}

namespace {

// Gets each place where the layout names a form of the table, and answers whether it has changed
// that. `owner`: the table of the layout.
using VisitName = std::function<bool(PStr<31>& name)>;
bool VisitFormNames(FormLayout& layout, TableDefinition owner, TableDefinition table,
                    const VisitName& visit) {
  bool isChanged = ChangeObjects(layout.pages, [&](LayoutObject& object) {
    auto* subform = dynamic_cast<SubFormObject*>(&object);
    if (!subform || subform->source == 0) return false;
    const TableDefinition shown = GetSubformTable(*subform, owner);
    // Names mean something only within one list of forms, so a subform matters if the table that
    // it shows has the same list, whichever definition object stands for it.
    if (!shown || shown->formList != table->formList) return false;
    // Both names are visited before the answers are joined: with the visit of the detail form
    // behind the ||, a change of the list form would leave it out.
    const bool hasOtherList = visit(subform->listForm);
    return visit(subform->detailForm) || hasOtherList;
  });
  FormPropertiesBlock& properties = layout.properties;
  // 0 means that nothing is inherited, and must not match a definition by its number.
  if (properties.inheritedTable != 0 && properties.inheritedTable == table->number)
    isChanged |= visit(properties.inheritedForm);
  return isChanged;
}

}  // namespace

bool RenameFormInLayout(FormLayout& layout, TableDefinition owner, TableDefinition table,
                        PView before, PView name) {
  return VisitFormNames(layout, owner, table, [&](PStr<31>& named) {
    const bool isIt = AreTextsEqual(PView(named), before);
    if (isIt) named = name;
    return isIt;
  });
}

OSErr RenameInForms(DesignChange& change, TableDefinition table, PView before, PView name,
                    std::string& stayed) {
  OSErr error = 0;
  ForEachStoredForm([&](int16_t id, FormLayout& layout) {
    const TableDefinition owner = FindTableOfForm(id);
    // Runs twice for a form that names the old one: first on the copy of the walk, to learn
    // whether the form is concerned at all, so that others aren't locked, then within ChangeLayout
    // on what it reads under the lock.
    const auto rename = [&](FormLayout& form) {
      return RenameFormInLayout(form, owner, table, before, name);
    };
    // After an error the walk goes on, but changes nothing more.
    if (error != 0 || !rename(layout)) return;
    if (change.TryLock(kFormType, id)) {
      // A form that can't be locked isn't an error: the renaming continues with the others, and
      // its name is noted for the user.
      error = ChangeLayout(change, id, rename);
    } else if (const auto other = FindFormRecord(owner, id)) {
      AddName(stayed, other->name);
    }
  });
  // By the list: the definition may be another one when the change is taken back.
  change.TakeAlong(before, name, [list = int16_t{table->formList}](PView old, PView now) {
    TableDefinition owner;
    ForEachDefinition([&](TableDefinition definition) {
      if (definition->formList == list) owner = definition;
    });
    // The walk above has changed stored layouts; open forms with changes of their own get the name
    // here. If no table has the list any more, nothing happens.
    ForEachDocument([&](DesignDocument& document) {
      if (owner && document.type == kFormType && document.IsChanged())
        document.RenameForm(owner, old, now);
      return false;
    });
  });
  return error;
}

int32_t CountFormsWithForm(TableDefinition table, PView form) {
  int32_t count = 0;
  ForEachStoredForm([&](int16_t id, FormLayout& layout) {
    bool isNamed = false;
    // The visitor answers false, so no name counts as changed. A form that names this one in
    // several places counts once.
    VisitFormNames(layout, FindTableOfForm(id), table, [&](PStr<31>& named) {
      isNamed |= AreTextsEqual(PView(named), form);
      return false;
    });
    count += isNamed;
  });
  return count;
}

bool RenameForm(TableDefinition table, int16_t form, PView name) {
  if (const PStr<255> fault = FaultOfFormName(table, name, form); !fault.IsEmpty()) {
    Alert(fault);
    return false;
  }
  DesignChange change(kRenameFormStepText);
  if (!change.Lock(kFormType, form)) return false;
  PStr<31> before;
  OSErr error = ChangeFormRecord(change, table, form, [&](FormRecord& entry) {
    // Other layouts know the form by its name, so the old one must be kept before it is
    // overwritten; without it RenameInForms couldn't find them.
    before = entry.name;
    entry.name = name;
  });
  std::string stayed;
  if (error == 0) error = RenameInForms(change, table, before, name, stayed);
  if (!change.Finish(error)) return false;
  TellWhatKeepsOldName(stayed);
  return true;
}

namespace {

// Those of its own objects; what it inherits stays.
std::vector<int16_t> MethodsOfObjects(int16_t form) {
  FormLayout layout;
  std::vector<int16_t> methods;
  const StPseudoResFile structure(StructurePseudoResFile());
  if (const Handle stored = GetPseudoResource(kFormType, form)) FormLayout::Read(stored, layout);
  ForEachObject(layout.pages, [&](const ObjectRef& object) {
    std::ranges::copy(object->GetMethods(), std::back_inserter(methods));
    return false;
  });
  return methods;
}

}  // namespace

bool MayDeleteForm(TableDefinition table, int16_t form) {
  const int16_t position = FindFormPosition(table, form);
  const FormListRecord* used = table.Forms();
  // The head holds positions, so the form's id has to be turned into one before comparing. A form
  // that is no longer in the list has position 0 and is refused with the same message, without a
  // look at the head.
  if (position != 0 && used->inputForm != position && used->outputForm != position) return true;
  Alert(kFormIsUsedText);
  return false;
}

bool DeleteForm(TableDefinition table, int16_t form) {
  if (!MayDeleteForm(table, form)) return false;
  // Collected before anything is removed, because the numbers of the methods are in the layout and
  // in the record that go below. MayDeleteForm has made sure that there is a record.
  std::vector<int16_t> methods = MethodsOfObjects(form);
  methods.push_back(FindFormRecord(table, form)->methodId);
  DesignChange change(kDeleteFormStepText);
  if (!change.Lock(kFormType, form)) return false;
  OSErr error = change.ChangeTable(
      kTableFormsType, table->formList,
      [form](std::string& list) {
        const FormList forms(list);
        const FormRecord* entry = forms.Find(form);
        // A form that has already gone from the list is no error; the remaining parts are still
        // removed.
        if (!entry) return OSErr{0};
        const auto index = static_cast<int>(entry - forms.forms.data());
        // The index counts from 0, the positions from 1: for the third form the index is 2, and an
        // output form at position 4 moves to 3. The head is written before the erase, which moves
        // the bytes behind the record.
        MoveUsedForm(forms.head->inputForm, index + 1);
        MoveUsedForm(forms.head->outputForm, index + 1);
        forms.head->count = static_cast<int16_t>(forms.head->count - 1);
        list.erase(sizeof(FormListRecord) + size_t(index) * sizeof(FormRecord), sizeof(FormRecord));
        return OSErr{0};
      },
      kFormTable);
  // These are stored under the form's own id. The first error keeps the later removals, also those
  // of the methods, from being tried.
  for (const ResType type : {kFormType, "FOHE"_4, "PSZv"_4, "LAYc"_4})
    if (error == 0) error = change.Remove(type, form);
  for (const int16_t method : methods)
    if (error == 0) error = DeleteMethodCode(change, method);
  if (!change.Finish(error)) return false;  // what is refused stays open
  // Windows are given up only once the change has succeeded, so after a failure they keep what
  // they show.
  for (const int16_t method : methods) GiveUpDocument(kCodeType, method);
  GiveUpDocument(kFormType, form);
  return true;
}

// Names and uses are checked before the layout is written, so a form that is refused here stores
// nothing. With `form` at 0 the layout gets a new id, which comes back in `form` and goes into the
// record.
OSErr AddForm(DesignChange& change, TableDefinition table, FormRecord entry, std::string_view bytes,
              int16_t& form, UseOfForm use) {
  return change.ChangeTable(
      kTableFormsType, table->formList,
      [&](std::string& list) {
        const FormList forms(list);
        be16* const used = PlaceOfUse(*forms.head, entry);
        // A form that is neither for entry nor for lists has no place in the head: kOnlyIfMissing
        // then adds it in any case, and no use is set.
        const bool isUsed = used && *used != 0;
        if (use == UseOfForm::kOnlyIfMissing) {
          if (isUsed) return kErrExists;
          entry.name = FindFreeName(forms, entry.name);
        } else if (HasName(forms, entry.name)) {
          return kErrExists;
        }
        const OSErr error =
            form == 0 ? change.Add(kFormType, bytes, form) : change.Write(kFormType, form, bytes);
        if (error != 0) return error;
        entry.id = form;
        MarkHidden(entry);
        forms.head->count = static_cast<int16_t>(forms.head->count + 1);
        // The new record will be the last, so its position is the count just raised: with 4 forms
        // before and no output form, a form for lists added with kIfMissing becomes the output
        // form 5. If there was one, it stays, unless kInstead is given.
        const bool takesPlace = use != UseOfForm::kNone && (!isUsed || use == UseOfForm::kInstead);
        if (used && takesPlace) {
          *used = int16_t{forms.head->count};
          UserListTakeUsualForms(table->number);
        }
        // Comes last, since a longer string may move and `forms` and `used` would then point at
        // the old bytes.
        list.append(reinterpret_cast<const char*>(&entry), sizeof entry);
        return OSErr{0};
      },
      kFormTable);
}

OSErr ChangeFormRecord(DesignChange& change, TableDefinition table, int16_t form,
                       const std::function<void(FormRecord&)>& set) {
  return change.ChangeTable(
      kTableFormsType, table->formList,
      [&](std::string& list) {
        const FormList forms(list);
        FormRecord* entry = forms.Find(form);
        if (!entry) return kErrNotFound;
        // A copy, since `set` writes into the record itself. If the name stays, neither the mark
        // nor the search for duplicates is needed, so a change of other values can't fail because
        // of a name.
        const PStr<31> before = entry->name;
        set(*entry);
        if (PView(entry->name) == before) return OSErr{0};
        MarkHidden(*entry);
        // The record already has its new name in the list, so the form itself must be left out or
        // it would be found as its own duplicate.
        return HasName(forms, entry->name, form) ? kErrExists : OSErr{0};
      },
      kFormTable);
}

}  // namespace zv
