// Whose code a method is: the project's, the database's, a table's, a form's or that of an object
// in a form.
#pragma once

#include <cstdint>
#include <vector>

#include "design/common/design_document.h"
#include "design/common/design_item.h"

namespace zv {

struct CodeOwner {
  int16_t code = 0;  // id of the 'CCZv'
  DesignItem item;   // the method itself, the table or the form
  PStr<63> object;   // in the form; empty: the form's own method
  DesignOwner AsDesignOwner() const;
};

// All that is stored, in the order in which the Explorer shows the owners. Reads all forms the
// first time, and later what has changed. Good until the next yield.
const std::vector<CodeOwner>& ListCodeOwners();
const CodeOwner* FindCodeOwner(int16_t code);  // null: nobody's

// "PhoneOf", "[Invoices]Statement", "[Invoices]Statement.vTotal".
PStr<255> NameOfCode(const CodeOwner& owner);

void FollowCodeOwners();  // when the design process begins

}  // namespace zv
