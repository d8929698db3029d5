/*
 * Checks that a form which inherits another one gets its objects in the part that belongs to every
 * page.
 */
#include "forms/model/runtime/form_loader.h"
#include "tests/forms/runtime/database_forms.h"

namespace zv {
namespace {

TEST_F(DatabaseFormsTest, FormsShowWhatTheyInheritOnEveryPage) {
  Serve(R"(
database "Inheritance"
table 1 "People"
  field 1 "Name" alpha 20
table 2 "Firms"
  field 1 "Name" alpha 20
form 2 "Steps" none from steps.form
form 2 "Entry" input from firm.form
user 1 "Designer"
user 2 "Administrator"
)",
        {{"steps.form", R"(form "Steps"
button bNext "Next" at 10,100 70x20 action=3
)"},
         {"firm.form", R"(form "Entry"
inherits "Steps"
field Name at 10,10 200x22
)"}});
  const auto form = LoadFormDefinition(GetTable(2).Form(2).id, FormSource::kStructure).form;
  ASSERT_TRUE(form);
  // The inheriting form has only a field of its own, so the single object here must be the button
  // from the other form. The count also guards the access below.
  ASSERT_EQ(form->parts[0].size(), 1u);
  EXPECT_EQ(form->parts[0][0]->name, "bNext");
  EXPECT_EQ(form->parts[0][0]->inheritedTable, 2);
}

}  // namespace
}  // namespace zv
