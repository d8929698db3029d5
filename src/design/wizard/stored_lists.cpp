/*
 * Finds a resource by a number whose sign tells where it is kept, and lists the program's
 * resources with their names.
 */
#include "design/wizard/stored_lists.h"

#include <algorithm>

#include "data/pseudores/pseudo_res_manager.h"
#include "platform/files/resources.h"

namespace zv {
namespace {

NamedResource DescribeResource(Handle resource) {
  NamedResource named;
  ResType type = 0;
  Str255 name{};
  GetResInfo(resource, &named.id, &type, name);
  named.name = PView(name);
  return named;
}

}  // namespace

Handle GetStoredList(ResType type, int16_t number) {
  if (number > 0) return GetResource(type, number);
  // Stands for the structure's file until the function returns, so it must be made before the
  // lookup.
  const StPseudoResFile structure(StructurePseudoResFile());
  return GetPseudoResource(type, static_cast<int16_t>(-number));
}

PStr<31> NameOfResource(Handle resource) { return DescribeResource(resource).name; }

std::vector<NamedResource> ListNamedResources(ResType type) {
  std::vector<NamedResource> all;
  // Resource indexes start at 1, and one that yields no handle is passed over.
  for (int16_t i = 1; i <= CountResources(type); ++i)
    if (const Handle resource = GetIndResource(type, i)) all.push_back(DescribeResource(resource));
  std::ranges::stable_sort(all, {}, &NamedResource::id);
  return all;
}

}  // namespace zv
