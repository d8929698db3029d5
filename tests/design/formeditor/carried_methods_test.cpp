/*
 * Checks that methods carried from one database to another still name the same fields, although
 * their tokens refer to fields by number. The methods are first written out as texts, then the
 * table gets another field in front, and the methods are read anew from the texts against the
 * changed structure.
 */
#include "design/formeditor/edit/carried_methods.h"

#include <gtest/gtest.h>

#include <cstring>

#include "lang/tokens/code_bytes.h"
#include "lang/tokens/line_tokenizer.h"
#include "lang/tokens/method_line.h"
#include "lang/tokens/vocabulary.h"
#include "platform/base/text_memory.h"
#include "tests/lang/interp/process/test_structure.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

std::string Packed(std::string_view line) {
  StoredCode code;
  code.lines.push_back(NewTokenStream());
  EXPECT_TRUE(TokenizeLine({}, code.lines.back().get(), line, TextEscapes::kRead));
  std::string bytes;
  EXPECT_TRUE(PackMethodCode(code, bytes));
  return bytes;
}

// Gives the first line as text, with the names that the current structure has for the numbers in
// the tokens; code without lines gives an empty text.
std::string LineOf(const StoredObjects::Luggage& method) {
  StoredCode code;
  EXPECT_EQ(UnpackMethodCode(method.bytes, code), 0);
  return code.lines.empty() ? "" : CTokens2Text().ConvertAll({}, code.lines.front().get());
}

// As in a database where the number of the first field belongs to another one.
void PutFieldInFront() {
  const std::string before(BytesOfHandle(gTestStructure[{"FIZv"_4, 1}].get()));
  TableRecord table;
  std::memcpy(&table, before.data(), sizeof table);
  // The definition is a table record followed by its field records. The new field goes between the
  // two, so the field that was number 1 becomes number 2, and the count has to say so.
  table.fieldCount = 2;
  FieldRecord size{};
  size.name = "Size";
  size.type = kLongintField;
  std::string definition;
  Append(definition, table);
  Append(definition, size);
  AddToStructure("FIZv"_4, 1, definition + before.substr(sizeof table));
  ASSERT_TRUE(LoadTables());
}

TEST(CarriedMethodsTest, NameTheSameFieldsInAnotherDatabase) {
  OpenTestResources();
  BuildCommandLists();
  AddTestTable();
  StoredObjects objects;
  objects.methods = {{1, Packed("a:=[Customers]Visits")}, {2, Packed("b:=1")}};
  // The texts must be made before the structure changes, while the numbers still lead to the right
  // names.
  const std::string texts = TextsOfMethods(objects, {});
  PutFieldInFront();
  // The bytes are the same as before, but field 1 is now Size.
  ASSERT_EQ(LineOf(objects.methods[0]), "a:=[Customers]Size");

  ReadMethodsAnew(texts, objects);
  EXPECT_EQ(LineOf(objects.methods[0]), "a:=[Customers]Visits");
  EXPECT_EQ(LineOf(objects.methods[1]), "b:=1");

  ReadMethodsAnew(std::string_view(texts).substr(0, texts.size() - 1), objects);
  EXPECT_EQ(objects.methods[1].bytes, "") << "the texts are damaged";
}

}  // namespace
}  // namespace zv
