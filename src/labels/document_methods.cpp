#include "labels/document_methods.h"

#include <set>
#include <string>

#include "resources/forms/labels/labels.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

// Nobody has agreed to them yet. The labels stay when their editor closes.
std::set<std::string, std::less<>> gUnknownMethods;

}  // namespace

void NoteMethodOfDocument(const Label& label) {
  if (!label.methodName.IsEmpty()) gUnknownMethods.emplace(label.methodName.View());
}

bool MayRunMethodOf(const Label& label, WindowRef parent) {
  const PView method = label.methodName;
  const auto found = gUnknownMethods.find(std::string_view(method));
  if (found == gUnknownMethods.end()) return true;
  if (!AlertDanger(parent, kAskRunLabelMethodText, {method})) return false;
  gUnknownMethods.erase(std::string(method));
  return true;
}

}  // namespace zv
