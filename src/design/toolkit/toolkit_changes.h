// What pages of the toolkit share when they store something.
#pragma once

#include <cstdint>
#include <vector>

#include "design/common/named_tables.h"
#include "design/toolkit/named_objects_page.h"

namespace zv {

// Objects that are entries of a table. Those without numbers are known by what their name comes to.
std::vector<PageObject> ListTableObjects(const NamedTable& table);
int32_t NumberOfName(PView name);
NamedEntry EntryOf(const PageObject& object);
[[nodiscard]] bool RenameTableObject(const NamedTable& table, TextId what, const PageObject& object,
                                     PView name);

// Of those whose content is a resource of its own, under the number of their entry.
[[nodiscard]] bool MakeTableObject(const NamedTable& table, TextId what, PView name, ResType type,
                                   std::string_view content, int32_t& id);
[[nodiscard]] bool DeleteTableObject(const NamedTable& table, TextId what, const PageObject& object,
                                     ResType type);

}  // namespace zv
