// The forms of a table, as designers change them: each has an entry in the table's list 'TFZv' and
// its objects in a 'FOZv', by whose id it is known here. Subtables have forms, too.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "data/structure/table_definition.h"
#include "design/common/design_change.h"

namespace zv {

struct FormLayout;

// Why a form of the table can't have this name, as a sentence; empty: it can. `form`: the one that
// has it already; 0: a new one.
PStr<255> FaultOfFormName(TableDefinition table, PView name, int16_t form = 0);

std::optional<FormRecord> FindFormRecord(TableDefinition table, int16_t form);
int16_t FindFormPosition(TableDefinition table,
                         int16_t form);         // in its list, from 1; 0: it is gone
TableDefinition FindTableOfForm(int16_t form);  // none: it belongs to none

// That a piece of a method names: "Entry", or [People];"Entry". 0: none. Of forms with the same
// name the first table's counts.
int16_t FindFormCalled(std::string_view code);

// How many forms show this one in a subform, or inherit it.
int32_t CountFormsWithForm(TableDefinition table, PView form);

// These tell the user why they fail, and can be taken back. Forms that show this one in a subform
// or inherit it follow its new name.
[[nodiscard]] bool RenameForm(TableDefinition table, int16_t form, PView name);
[[nodiscard]] bool MayDeleteForm(TableDefinition table, int16_t form);  // it isn't in use
[[nodiscard]] bool DeleteForm(TableDefinition table, int16_t form);

// What becomes of a new form for entry or for lists.
enum class UseOfForm : uint8_t {
  kNone,
  kIfMissing,      // the table uses it if it has no such form yet
  kInstead,        // of the one that the table has used
  kOnlyIfMissing,  // the same as the first one, but else it isn't added: kErrExists
};

// Steps of larger changes: 0 or an error, see DesignChange. `bytes`: the form as it is stored, as
// the form editor writes it, under a new id unless `form` is the one that it had before it was
// deleted. A name that is taken is refused; with kOnlyIfMissing it gets a number.
[[nodiscard]] OSErr AddForm(DesignChange& change, TableDefinition table, FormRecord entry,
                            std::string_view bytes, int16_t& form,
                            UseOfForm use = UseOfForm::kNone);
// A new name that another form has is refused.
[[nodiscard]] OSErr ChangeFormRecord(DesignChange& change, TableDefinition table, int16_t form,
                                     const std::function<void(FormRecord&)>& set);
// Where others show this one or inherit it, also in open windows. What somebody else edits keeps
// the old name, and comes into `stayed` (TellWhatKeepsOldName).
[[nodiscard]] OSErr RenameInForms(DesignChange& change, TableDefinition table, PView before,
                                  PView name, std::string& stayed);
// In one, which is a form of `owner`. False: it has no such name.
bool RenameFormInLayout(FormLayout& layout, TableDefinition owner, TableDefinition table,
                        PView before, PView name);

}  // namespace zv
