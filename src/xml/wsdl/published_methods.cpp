/*
 * Joins two sources for each method offered as a web service: its record in the project's list
 * gives the name and flags, a pseudo resource under its code's id gives the arguments. One path
 * answers a call by name with a single cell; the other walks the list for the service's
 * description and turns away names that can't be tags. Nothing is cached, so a cell is a copy that
 * later changes to the structure don't reach.
 */
#include "xml/wsdl/published_methods.h"

#include <algorithm>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/method_list.h"
#include "lang/interp/process/method_lookup.h"
#include "xml/dom/element_path.h"
#include "xml/http/http_text.h"

namespace zv {
namespace {

ProcInfoCell CellOf(int16_t method) {
  const MethodRecord record = ProjectMethods()[method - 1];
  ProcInfoCell cell{.method = method, .name = std::string(record.name.View())};
  // Without the resource the argument list stays empty; the cell is still returned.
  if (const Handle stored = GetPseudoResource("PrTo"_4, record.codeId))
    cell.arguments = LoadPublishedArguments({*stored, static_cast<size_t>(GetHandleSize(stored))});
  return cell;
}

}  // namespace

const PublishedArgument* ProcInfoCell::FindArgument(int16_t number) const {
  const auto found = std::ranges::find(arguments, number, &PublishedArgument::number);
  return found == arguments.end() ? nullptr : &*found;
}

const PublishedArgument* ProcInfoCell::FindInputArgument(std::string_view wanted) const {
  const auto found = std::ranges::find_if(arguments, [&](const PublishedArgument& argument) {
    return !argument.isOutput && EqualIgnoringCase(argument.PublishedName(), wanted);
  });
  return found == arguments.end() ? nullptr : &*found;
}

int16_t ProcInfoCell::HighestInputNumber() const {
  int16_t highest = 0;
  // Arguments that aren't numbered inputs are passed over, so the result can be lower than the
  // highest number in the list.
  for (const PublishedArgument& argument : arguments)
    if (argument.IsNumberedInput()) highest = std::max(highest, argument.number);
  return highest;
}

std::optional<ProcInfoCell> FindPublishedMethod(std::string_view name) {
  // An "@" would turn the name into a pattern, so it is refused before the lookup.
  if (name.empty() || name.size() > 31 || name.find('@') != name.npos) return std::nullopt;
  const int16_t method = FindProjectMethodByName(PView(name), MethodsFound::kAll);
  if (method == 0 || !ProjectMethods()[method - 1].IsService()) return std::nullopt;
  return CellOf(method);
}

std::vector<ProcInfoCell> MethodsInWsdl(std::string& errors) {
  // Numbers are collected first because the list is asked for anew for each cell. They ascend, so
  // once one lies behind the end of a list that became shorter, the rest do too.
  std::vector<int16_t> listed;
  const std::span<const MethodRecord> methods = ProjectMethods();
  for (int16_t i = 1; i <= std::ssize(methods); ++i)
    if (methods[i - 1].IsService() && methods[i - 1].IsInWsdl()) listed.push_back(i);
  std::vector<ProcInfoCell> cells;
  for (const int16_t method : listed) {
    if (method > std::ssize(ProjectMethods())) break;
    ProcInfoCell cell = CellOf(method);
    // Messages have elements of these names.
    const bool isNamed = IsXmlNameString(cell.name);
    const bool hasNames = std::ranges::all_of(cell.arguments, [](const PublishedArgument& one) {
      return IsXmlNameString(one.PublishedName());
    });
    if (isNamed && hasNames)
      cells.push_back(std::move(cell));
    else
      errors += "\tThe method \"" + cell.name + "\" could not be published because " +
                (isNamed ? "the name of an argument" : "its name") +
                " is not conform to the XML specs for tags.\n";
  }
  return cells;
}

}  // namespace zv
