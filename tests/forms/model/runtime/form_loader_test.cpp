/*
 * Checks how a form takes over the objects of the forms it inherits from. Three one-letter
 * resources are turned into forms by a replaced reader, and they inherit in a circle: a from b, b
 * from c, c from a. Loading a must collect the others once each, furthest ancestor first, and stop
 * when it comes back to a.
 */
#include "forms/model/runtime/form_loader.h"

#include "tests/forms/model/runtime/test_context.h"

namespace zv {
namespace {

// Each has an object on all pages and one on its first, called after it.
std::unique_ptr<FormPageTable> MakeForm(const std::string& name, PView inherited) {
  auto form = std::make_unique<FormPageTable>();
  form->inheritedForm = inherited;
  form->inheritedTable = 3;
  form->parts.resize(2);
  // "all" goes to part 0, which shows on every page, and "first" to part 1.
  for (const char* place : {"all", "first"}) {
    auto field = std::make_unique<FieldObjectRecord>();
    field->name = name + place;
    form->parts[*place == 'f'].push_back(std::move(field));
  }
  return form;
}

class FormLoaderTest : public FormTest {
 protected:
  void SetUp() override {
    // The numbers follow the names: a is 200, b is 201 and c is 202.
    int16_t id = 200;
    for (const char* name : {"a", "b", "c"})
      AddResource(NewHandleOf(name, 1), "FOZv"_4, id++, PStr<255>(name));
    // The resource holds just the letter, which is all the reader needs to build the form. The
    // reader is global, so it must be replaced before loading.
    gFormReader = [](Handle data, bool) {
      const char name = **data;
      return MakeForm({name}, name == 'a' ? "b" : name == 'b' ? "c" : "a");
    };
  }
};

TEST_F(FormLoaderTest, PutsInheritedObjectsBehindThoseOfEveryPage) {
  const auto loaded = LoadFormDefinition(200, FormSource::kProgram).form;
  ASSERT_TRUE(loaded);
  std::string names;
  for (const auto& record : loaded->parts[0]) names += std::string(record->name.View()) + " ";
  // Inherited objects of the first page move to part 0 too, so they show on every page, while
  // "afirst" stays the only object of page 1.
  EXPECT_EQ(names, "call cfirst ball bfirst aall ") << "and a form that inherits itself ends";
  ASSERT_EQ(loaded->parts[1].size(), 1u);

  // Each inherited record carries the number of the form it came from.
  EXPECT_EQ(loaded->parts[0][0]->inheritedForm, 202);
  EXPECT_EQ(loaded->parts[0][2]->inheritedForm, 201);
  // A field without a table gets that of the inherited form, 3. The form's own field at position 4
  // keeps its 0.
  EXPECT_EQ(AsFieldRecord(loaded->parts[0][2].get())->table, 3) << "of its own form";
  EXPECT_EQ(AsFieldRecord(loaded->parts[0][4].get())->table, 0);
}

}  // namespace
}  // namespace zv
