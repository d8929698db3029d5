/*
 * Keeps track of the open documents and of the editor for each resource type. Documents enter and
 * remove themselves in constructor and destructor; the list doesn't own them. OpenDocument brings
 * up a known document or has the editor make one, and FollowDocuments passes changes of stored
 * resources on to the document with the same type and id.
 */
#include "design/common/design_document.h"

#include <algorithm>
#include <map>
#include <ranges>
#include <tuple>
#include <vector>

#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/window_table.h"
#include "platform/ui/ui_windows.h"

namespace zv {
namespace {

std::vector<DesignDocument*> gDocuments;  // in the order in which they have opened
std::map<ResType, DesignEditor> gEditors;

template <class Test>
DesignDocument* FindIf(const Test& test) {
  const auto found =
      std::ranges::find_if(gDocuments, [&](DesignDocument* known) { return test(*known); });
  return found == gDocuments.end() ? nullptr : *found;
}

// Compares addresses without touching the object, so it may be asked about a document already
// deleted.
bool IsOpen(const DesignDocument* document) {
  return std::ranges::find(gDocuments, document) != gDocuments.end();
}

}  // namespace

// Runs before the constructor of the derived editor: a search by window in between would call
// GetWindow on a half-built object.
DesignDocument::DesignDocument(ResType type, int16_t id) : type(type), id(id) {
  gDocuments.push_back(this);
}

DesignDocument::~DesignDocument() { std::erase(gDocuments, this); }

// With id 0 this would find the first new document of the type, which is why OpenDocument and
// GiveUpDocument test for 0 beforehand.
DesignDocument* FindDocument(ResType type, int16_t id) {
  return FindIf([&](const DesignDocument& known) { return known.type == type && known.id == id; });
}

DesignDocument* FindDocumentOfWindow(WindowRef window) {
  return window ? FindIf([&](DesignDocument& known) { return known.GetWindow() == window; })
                : nullptr;
}

DesignDocument* FrontDocument() { return FindDocumentOfWindow(GetFrontProcessDocumentWindow()); }

void ForEachDocument(const std::function<bool(DesignDocument&)>& visit) {
  // Walks a copy, since a visit may delete documents and so shorten gDocuments. If the visit to A
  // closes B, IsOpen skips B and goes on with C.
  const std::vector<DesignDocument*> documents = gDocuments;
  for (DesignDocument* document : documents)
    if (IsOpen(document) && visit(*document)) return;
}

void RegisterEditor(ResType type, DesignEditor open) { gEditors[type] = open; }

bool HasEditor(ResType type) { return gEditors.contains(type); }

DesignDocument* OpenDocument(ResType type, int16_t id, const DesignOwner& owner,
                             const ObjectPlace& place) {
  // Id 0 goes straight to the editor, so several new objects can be open at once.
  DesignDocument* document = id == 0 ? nullptr : FindDocument(type, id);
  if (document) {
    CollapseWindow(document->GetWindow(), false);
    SelectWindowEntry(document->GetWindow());
  } else if (const auto editor = gEditors.find(type); editor != gEditors.end()) {
    document = editor->second(id, owner);
  }
  // With an empty place, a document that is already open isn't asked to show another spot.
  const bool isWanted = place.line > 0 || !place.text.IsEmpty() || !place.error.IsEmpty();
  if (document && isWanted) document->Reveal(place);
  return document;
}

bool CloseDocuments() {
  bool areClosed = true;
  ForEachDocument([&](DesignDocument& document) {
    // The first refusal ends the walk; those closed before it stay closed.
    areClosed = document.Close(true);
    return !areClosed;
  });
  return areClosed;
}

void KeepUnsavedDocuments() {
  std::vector<DesignDocument*> frontToBack;
  // Gathered in full first, because KeepUnsaved may change the window list.
  for (WindowRef window = GetWindowList(); window; window = GetNextWindow(window))
    if (DesignDocument* document = FindDocumentOfWindow(window)) frontToBack.push_back(document);
  for (DesignDocument* document : std::views::reverse(frontToBack)) document->KeepUnsaved();
}

void GiveUpDocument(ResType type, int16_t id) {
  DesignDocument* document = id == 0 ? nullptr : FindDocument(type, id);  // new ones stay
  if (document) std::ignore = document->Close(false);
}

void FollowDocuments() {
  // Covers only the types registered by now, so editors must be entered before this call.
  for (const auto& [type, editor] : gEditors)
    RegisterResourceListener(type, [](uint32_t changed, int16_t id, int16_t change) {
      if (DesignDocument* document = FindDocument(changed, id))
        document->StoredObjectChanged(static_cast<ResourceChange>(change));
    });
}

}  // namespace zv
