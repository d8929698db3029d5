// A structure in memory: resources that the code under test reads through `gStructure`.
#pragma once

#include <cstdlib>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "data/structure/method_list.h"
#include "data/structure/structure_prefs.h"
#include "data/structure/tables.h"
#include "toolbox/core/structure_calls.h"

namespace zv {

// Owns the handles; GetResource lends them out, so entries must outlive their use by the code
// under test.
inline std::map<std::pair<ResType, int16_t>, OwnedHandle> gTestStructure;

// A second call with the same type and id replaces the resource. Setting the hook again each time
// does no harm, as it captures nothing and reads the shared map.
inline void AddToStructure(ResType type, int16_t id, std::string_view bytes) {
  gTestStructure[{type, id}] = OwnedHandle(NewHandleOf(bytes.data(), bytes.size()));
  gStructure.GetResource = [](ResType wanted, int16_t number) -> Handle {
    const auto found = gTestStructure.find({wanted, number});
    return found == gTestStructure.end() ? nullptr : found->second.get();
  };
}

// Alignment 1 means that records have no padding and can follow each other in the string without
// gaps, as a reader of packed records expects.
template <class Record>
void Append(std::string& bytes, const Record& record) {
  static_assert(alignof(Record) == 1);
  bytes.append(reinterpret_cast<const char*>(&record), sizeof record);
}

struct TestMethod {
  const char* name;
  int16_t codeId;
};
// Writes the whole list as one resource, so a second call replaces the methods of the first. The
// notice comes last, when the new list can already be read.
inline void AddMethods(const std::vector<TestMethod>& methods) {
  std::string list;
  for (const TestMethod& method : methods) {
    MethodRecord record{};
    record.name = method.name;
    record.codeId = method.codeId;
    Append(list, record);
  }
  AddToStructure("TPZv"_4, 0, list);
  MethodListChanged();
}

// One table "Customers" with the method 300, the subtable "Visits" and the form "Input", whose
// number is 21 and whose method is 301.
inline void AddTestTable() {
  StructurePrefs prefs{};
  prefs.tableCount = 1;
  prefs.check = kStructureCheck;
  std::string bytes;
  Append(bytes, prefs);
  TableEntry entry{};
  // The number of the "FIZv" resource added below; formList refers to the "TFZv" resource 1 in the
  // same way.
  entry.definition = 1;
  Append(bytes, entry);
  AddToStructure("PRZv"_4, 0, bytes);

  std::string names;
  Append(names, PStr<31>("Customers"));
  AddToStructure("WNZv"_4, 0, names);

  TableRecord table{};
  table.fieldCount = 1;
  table.methodId = 300;
  table.formList = 1;
  FieldRecord visits{};
  visits.name = "Visits";
  visits.type = kSubtableField;
  // The id of the subtable's definition is split over two bytes: 10001 is 39 * 256 + 17, so 39
  // goes here and 17 into relationFlags.
  visits.attributes = 10001 >> 8;
  visits.relationFlags = 10001 & 0xFF;
  std::string definition;
  Append(definition, table);
  Append(definition, visits);
  AddToStructure("FIZv"_4, 1, definition);

  TableRecord subtable{};
  subtable.methodId = 302;
  std::string subtableBytes;
  Append(subtableBytes, subtable);
  AddToStructure("FIZv"_4, 10001, subtableBytes);

  FormListRecord forms{};
  forms.count = 1;
  FormRecord form{};
  form.name = "Input";
  form.id = 21;
  form.methodId = 301;
  std::string formList;
  Append(formList, forms);
  Append(formList, form);
  AddToStructure("TFZv"_4, 1, formList);

  // Runs after all resources are in place, since loading reads them. A failure ends the program,
  // because tests that count on the table would mean nothing.
  InstallTables();
  if (!LoadTables()) std::abort();
}

}  // namespace zv
