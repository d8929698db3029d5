/*
 * Keeps a form under design and turns each edit into a step that can be undone. A FormEdit notes
 * the whole form when it begins, puts new versions of objects into the editor's form, and on its
 * end hands the old form to a Step. Undo and redo exchange the two forms. Objects that are in a
 * form aren't altered in place but cloned and replaced, so the current, saved and earlier forms
 * can share them. Edits and steps end in ShowChange, which corrects page and selection and then
 * tells the watchers.
 */
#include "design/formeditor/layout_editor.h"

#include <algorithm>
#include <cstring>
#include <unordered_set>
#include <utility>

#include "forms/model/layout/object_places.h"
#include "resources/design/form_editor.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

PStr<255> NameOf(UndoKind kind) {
  constexpr int16_t kFirstName = 4;
  // The value of the kind is a place in the table of texts: kDelete is 1 and gets entry 5. New
  // kinds have to match that table.
  return GetIndexedString(kFormStepTexts[kFirstName + static_cast<int>(kind)]);
}

const GroupObject* AsGroup(const ObjectRef& object) {
  return object->GetRecordKind() == kGroupObject ? static_cast<const GroupObject*>(object.get())
                                                 : nullptr;
}

// Copies what shows, what is active and the current layer, but not the names of layers, which are
// part of the design.
void CopyLayerView(const DesignedForm& from, DesignedForm& to) {
  const FormPropertiesBlock& shown = from.layout.properties;
  FormPropertiesBlock& own = to.layout.properties;
  own.currentLayer = shown.currentLayer;
  for (size_t layer = 0; layer < kFormLayers; ++layer) {
    own.layers[layer].isVisible = shown.layers[layer].isVisible;
    own.layers[layer].isActive = shown.layers[layer].isActive;
  }
}

bool Holds(const ObjectRef& object, ObjectKey key) {
  if (object->key == key) return true;
  const GroupObject* group = AsGroup(object);
  return group && std::ranges::any_of(group->members,
                                      [=](const ObjectRef& member) { return Holds(member, key); });
}

// The object, or the group that has it somewhere, with `change` applied to the list that holds it.
// Null: the change has left a group empty.
using ListChange = std::function<void(PageObjects& list, size_t position)>;
// `object` must be a group that holds the key at some depth. Each group on the way is copied, so
// that older forms keep theirs. Emptiness travels outwards: if A is alone in an inner group, and
// that alone in an outer one, removing A gives null for the inner, which is erased, then null for
// the outer, which ChangeInList takes out of the page.
ObjectRef WithChangedMember(const ObjectRef& object, ObjectKey key, const ListChange& change) {
  auto group = std::make_shared<GroupObject>(*AsGroup(object));
  const auto place = std::ranges::find_if(
      group->members, [=](const ObjectRef& member) { return Holds(member, key); });
  const auto position = static_cast<size_t>(place - group->members.begin());
  if ((*place)->key == key) {
    change(group->members, position);
  } else if (ObjectRef inner = WithChangedMember(*place, key, change)) {
    *place = std::move(inner);
  } else {
    group->members.erase(place);
  }
  if (group->members.empty()) return nullptr;
  // After the change, and from the inside out, so that each group is fitted round members that
  // already have their new bounds.
  FitGroup(*group);
  return group;
}

void ChangeInList(PageObjects& list, size_t position, ObjectKey key, const ListChange& change) {
  if (list[position]->key == key) return change(list, position);
  if (ObjectRef changed = WithChangedMember(list[position], key, change)) {
    list[position] = std::move(changed);
  } else {
    list.erase(list.begin() + static_cast<ptrdiff_t>(position));
  }
}

// `visit` gets its id, and the name of what it belongs to.
template <class Visit>
void ForEachMethod(const DesignedForm& form, const Visit& visit) {
  if (const int16_t id = form.entry.methodId; id != 0) visit(id, form.entry.name);
  ForEachObject(form.layout.pages, [&](const ObjectRef& object) {
    for (const int16_t id : object->GetMethods())
      if (id != 0) visit(id, object->name);
    return false;
  });
}

}  // namespace

std::set<int16_t> MethodsOf(const DesignedForm& form) {
  std::set<int16_t> methods;
  ForEachMethod(form, [&](int16_t id, const PStr<31>&) { methods.insert(id); });
  return methods;
}

bool IsSameForm(const DesignedForm& a, const DesignedForm& b) {
  // The entry is compared as raw bytes, so a difference anywhere in the record counts as a change.
  return a.layout == b.layout && a.pageSetup == b.pageSetup &&
         std::memcmp(&a.entry, &b.entry, sizeof a.entry) == 0;
}

bool IsSameObject(const LayoutObject& a, const LayoutObject& b) {
  const auto stored = [](const LayoutObject& object) {
    // A pointer that owns nothing, so the caller's object isn't deleted with it. It mustn't
    // outlive this call.
    const ObjectRef borrowed(ObjectRef(), &object);
    const OwnedHandle bytes = StoredObjects::Write({borrowed}, {});
    return bytes ? std::string(*bytes, static_cast<size_t>(GetHandleSize(bytes.get())))
                 : std::string();
  };
  return stored(a) == stored(b);
}

// --- Steps ---

// Exchanges whole forms, which share all objects that the step didn't change.
class LayoutEditor::Step final : public UndoStep {
 public:
  Step(LayoutEditor& editor, DesignedForm before, int32_t page, std::vector<ObjectKey> selection,
       size_t size)
      : fEditor(editor),
        fOther(std::move(before)),
        fPage(page),
        fSelection(std::move(selection)),
        fColumns(editor.fColumns),
        fSize(size) {}

  Outcome Exchange() override {
    // Done before the swap, so that undoing an edit doesn't show or hide layers.
    CopyLayerView(fEditor.fForm, fOther);
    std::swap(fEditor.fForm, fOther);
    // With page 1 noted and page 3 showing, the editor goes to 1 and the step keeps 3 for the way
    // back.
    const int32_t page = std::exchange(fPage, fEditor.fPage);
    std::vector<int32_t> columns = std::exchange(fColumns, fEditor.fColumns);
    fEditor.ShowChange(page, std::exchange(fSelection, fEditor.fSelection), std::move(columns));
    return kDone;
  }
  size_t GetSize() const override { return fSize; }
  bool Join(UndoStep&) override { return true; }  // it holds the form before all of them

 private:
  LayoutEditor& fEditor;
  DesignedForm fOther;
  int32_t fPage;
  std::vector<ObjectKey> fSelection;
  std::vector<int32_t> fColumns;
  const size_t fSize;
};

// --- The editor ---

LayoutEditor::LayoutEditor(TableDefinition table, int16_t id, DesignedForm form)
    : fTable(table), fId(id), fForm(std::move(form)), fSaved(fForm) {
  // fSaved was copied from fForm, which is declared before it, so a new editor starts unchanged.
  NoteMethods();
}

// Adds to the map and takes nothing out. If several objects have the same method, the one visited
// last gives the name.
void LayoutEditor::NoteMethods() {
  ForEachMethod(fForm, [this](int16_t id, const PStr<31>& name) { fMethods[id] = name; });
}

LayoutEditor::~LayoutEditor() {
  TellWatchers([](EditorWatcher& watcher) { watcher.EditorCloses(); });
}

// One may come or go meanwhile.
template <class Tell>
void LayoutEditor::TellWatchers(const Tell& tell) {
  // The loop runs over a copy, since a call may change fWatchers. One that has left since is
  // skipped without touching it, as it may be deleted; one that has just come isn't told this
  // time.
  const std::vector<EditorWatcher*> watchers = fWatchers;
  for (EditorWatcher* watcher : watchers)
    if (std::ranges::find(fWatchers, watcher) != fWatchers.end()) tell(*watcher);
}

void LayoutEditor::FinishTyping() {
  TellWatchers([](EditorWatcher& watcher) { watcher.FinishTyping(); });
}

void LayoutEditor::GotoPage(int32_t page) {
  // Page 0 is allowed. Asking for page 9 when the last is 3 gives 3.
  page = std::clamp(page, 0, fForm.layout.LastPage());
  if (page == fPage) return;
  fPage = page;
  fSelection.clear();
  // Ends the series here, so that edits on either side of the move don't become one step.
  fSteps.EndSeries();
  TellWatchers([](EditorWatcher& watcher) { watcher.SelectionChanged(); });
}

ObjectRef LayoutEditor::FindObject(ObjectKey key) const {
  ObjectRef found;
  ForEachObject(fForm.layout.pages, [&](const ObjectRef& object) {
    if (object->key == key) found = object;
    // True ends the walk, so it stops at the first match.
    return found != nullptr;
  });
  return found;
}

LayoutPlace LayoutEditor::FindPlace(ObjectKey key) const {
  for (int32_t page = 0; page <= fForm.layout.LastPage(); ++page) {
    const PageObjects* list = &fForm.layout.pages[page];
    ObjectKey group = 0;
    // Goes one level deeper each time, into the group that holds the key, until the object itself
    // is found. For an object that is second in group G on page 2 the result is {2, G, 1}: the
    // innermost group, and the place within that. The search can fail only at page level, which
    // leads to the next page.
    while (true) {
      const auto place =
          std::ranges::find_if(*list, [=](const ObjectRef& object) { return Holds(object, key); });
      if (place == list->end()) break;
      if ((*place)->key == key) return {page, group, static_cast<size_t>(place - list->begin())};
      group = (*place)->key;
      list = &AsGroup(*place)->members;
    }
  }
  return {.page = -1};
}

bool LayoutEditor::IsSelected(ObjectKey key) const {
  return std::ranges::find(fSelection, key) != fSelection.end();
}

std::vector<ObjectRef> LayoutEditor::GetSelectedObjects() const {
  const std::unordered_set<ObjectKey> keys(fSelection.begin(), fSelection.end());
  std::vector<ObjectRef> objects;
  if (keys.empty()) return objects;
  // The walk gives the order, not the selection: objects come as they stand in the page, including
  // selected members of groups.
  ForEachObject(GetPageObjects(), [&](const ObjectRef& object) {
    if (keys.contains(object->key)) objects.push_back(object);
    return false;
  });
  return objects;
}

// Without those that it hasn't.
std::vector<ObjectKey> LayoutEditor::OnPage(std::vector<ObjectKey> keys) const {
  // Members of groups count as present too. The order of the given keys is kept.
  std::unordered_set<ObjectKey> present;
  ForEachObject(GetPageObjects(), [&](const ObjectRef& object) {
    present.insert(object->key);
    return false;
  });
  std::erase_if(keys, [&](ObjectKey key) { return !present.contains(key); });
  return keys;
}

void LayoutEditor::Select(std::vector<ObjectKey> keys) {
  keys = OnPage(std::move(keys));
  if (keys == fSelection) return;
  fSelection = std::move(keys);
  // The columns belonged to the list box that was selected before.
  fColumns.clear();
  fSteps.EndSeries();
  TellWatchers([](EditorWatcher& watcher) { watcher.SelectionChanged(); });
}

const std::vector<int32_t>& LayoutEditor::GetColumns() const {
  // A reference is returned, so the empty list has to live on. fColumns may still hold columns
  // when no object or several are selected; they don't count then.
  static const std::vector<int32_t> kNone;
  return fSelection.size() == 1 ? fColumns : kNone;
}

void LayoutEditor::SelectColumns(std::vector<int32_t> columns) {
  // Sorted, so that the same columns in another order are no change, and GetColumn gives the
  // lowest: {3, 1} becomes {1, 3} and gives 1.
  std::ranges::sort(columns);
  if (columns == fColumns) return;
  fColumns = std::move(columns);
  fSteps.EndSeries();
  TellWatchers([](EditorWatcher& watcher) { watcher.SelectionChanged(); });
}

namespace {

bool MayUsersChange(const LayoutObject& object) {
  const auto* group = dynamic_cast<const GroupObject*>(&object);
  if (!group) return object.isUserEditable;
  // A group needs the consent of every member, at any depth; its own flag isn't asked.
  return std::ranges::all_of(group->members,
                             [](const ObjectRef& member) { return MayUsersChange(*member); });
}

}  // namespace

bool LayoutEditor::IsLayerActive(const LayoutObject& object) const {
  // A layer number out of range counts as inactive, and below as invisible, instead of reading
  // past the layers.
  return object.layer < kFormLayers && fForm.layout.properties.layers[object.layer].isActive &&
         (!fIsForUsers || MayUsersChange(object));
}

bool LayoutEditor::IsLayerVisible(const LayoutObject& object) const {
  return object.layer < kFormLayers && fForm.layout.properties.layers[object.layer].isVisible;
}

void LayoutEditor::ShowLayer(size_t layer, bool isVisible, bool isActive) {
  FormLayer& shown = fForm.layout.properties.layers.at(layer);
  shown.isVisible = isVisible;
  // A hidden layer can't be active, whatever was asked for.
  shown.isActive = isVisible && isActive;
  // Goes into the saved form as well, or IsChanged would report a change.
  CopyLayerView(fForm, fSaved);
  std::vector<ObjectKey> selection = fSelection;
  std::erase_if(selection, [this](ObjectKey key) {
    const ObjectRef object = FindObject(key);
    return !object || !IsLayerActive(*object);
  });
  Select(std::move(selection));
  TellWatchers([](EditorWatcher& watcher) { watcher.FormChanged(); });
}

void LayoutEditor::UseLayer(size_t layer) {
  // Set first, because ShowLayer copies it to the saved form and tells the watchers.
  fForm.layout.properties.currentLayer = static_cast<uint8_t>(layer);
  ShowLayer(layer, true, true);
}

bool LayoutEditor::Undo() { return fSteps.Undo(); }

bool LayoutEditor::Redo() { return fSteps.Redo(); }

// Compares contents and doesn't count steps, so a form that was edited back to what it was is
// unchanged.
bool LayoutEditor::IsChanged() const { return !IsSameForm(fForm, fSaved); }

void LayoutEditor::MarkSaved() {
  fSaved = fForm;
  fSteps.MarkSaved();
}

// Part by part through one edit, so it can be undone as a whole, and makes no step if nothing
// differs.
void LayoutEditor::ReplaceForm(const DesignedForm& form) {
  FormEdit edit(*this, UndoKind::kRevert);
  edit.Pages() = form.layout.pages;
  edit.Properties() = form.layout.properties;
  edit.Counters() = form.layout.nameCounters;
  edit.Entry() = form.entry;
  edit.PageSetup() = form.pageSetup;
}

void LayoutEditor::ShowStored(DesignedForm form) {
  if (IsSameForm(form, fSaved) && !IsChanged()) return;
  fForm = fSaved = std::move(form);
  // The steps hold forms from before this one, and undoing would bring those back.
  fSteps.Clear();
  if (!fIsEditable) fMethods.clear();  // others may have removed them
  NoteMethods();
  ShowChange(fPage, {}, {});
}

void LayoutEditor::FollowChange(const std::function<bool(FormLayout& layout)>& change) {
  // Both calls have to be made, even if the first reports a change; combining them with || would
  // skip the second.
  const bool isStored = change(fSaved.layout), isShown = change(fForm.layout);
  if (!isStored && !isShown) return;
  fSteps.Clear();
  ShowChange(fPage, fSelection, fColumns);
}

// As a step, since those before it hold the old name.
void LayoutEditor::FollowName(const FormRecord& stored) {
  const auto take = [&](FormRecord& entry) {
    entry.name = stored.name;
    entry.flags = stored.flags;
  };
  // Compared before fSaved gets the new name. If "Input" is stored and shown, both take the new
  // name; if "Mine" was typed here, it stays and just the saved form follows. The temporary edit
  // lives until `take` has returned.
  if (PView(fForm.entry.name) == PView(fSaved.entry.name))
    take(FormEdit(*this, UndoKind::kProperty).Entry());
  take(fSaved.entry);
}

void LayoutEditor::ShowChange(int32_t page, const std::vector<ObjectKey>& selection,
                              std::vector<int32_t> columns) {
  // The form may have fewer pages than before. The page is set before the selection, since OnPage
  // looks at the current page.
  fPage = std::clamp(page, 0, fForm.layout.LastPage());
  fSelection = OnPage(selection);
  fColumns = std::move(columns);
  TellWatchers([](EditorWatcher& watcher) {
    watcher.FormChanged();
    watcher.SelectionChanged();
  });
}

// --- Edits ---

FormEdit::FormEdit(LayoutEditor& editor, UndoKind kind, UndoSeries series)
    : FormEdit(editor, NameOf(kind), series) {}

FormEdit::FormEdit(LayoutEditor& editor, PView name, UndoSeries series)
    : fEditor(editor), fName(name), fSeries(series), fOuter(editor.fEdit) {
  // An inner edit notes nothing and makes no step; its changes are passed on to the outermost one.
  if (fOuter) return;
  editor.fEdit = this;
  // The page lists are copied, but the objects in them are shared.
  fBefore = editor.fForm;
  fPageBefore = editor.fPage;
  fSelectionBefore = editor.fSelection;
}

FormEdit::~FormEdit() {
  if (fOuter) return;
  // Cleared before anybody is told, so that a watcher that edits in reply begins a step of its
  // own.
  fEditor.fEdit = nullptr;
  if (fIsCancelled) return;
  // Before the comparison, so that versions equal to the old ones are shared again and not kept
  // twice.
  KeepEqualVersions();
  if (IsSameForm(fEditor.fForm, fBefore)) return;
  fEditor.NoteMethods();
  constexpr size_t kObjectSize = 1024;
  // An estimate of the memory that the step holds on to: with 3 changed objects it is 4 times
  // 1024, plus one reference for each known place.
  const size_t size = (fChanged.size() + 1) * kObjectSize + fPlaces.size() * sizeof(ObjectRef);
  fEditor.fSteps.Add(fName,
                     std::make_unique<LayoutEditor::Step>(fEditor, std::move(fBefore), fPageBefore,
                                                          std::move(fSelectionBefore), size),
                     fSeries);
  // The selection is handed over as it was set during the edit; ShowChange leaves out what the
  // page doesn't have.
  fEditor.ShowChange(fEditor.fPage, std::exchange(fEditor.fSelection, {}), fEditor.fColumns);
}

// Gives the place of the object in the page that is or contains the one with the key. The table is
// built when first needed and again after fKnowsPlaces was cleared, which everything that shifts
// positions must do. The pointer holds until the table changes.
const FormEdit::TopLevel* FormEdit::Find(ObjectKey key) {
  if (fOuter) return fOuter->Find(key);
  if (!std::exchange(fKnowsPlaces, true)) {
    fPlaces.clear();
    const PageTable& pages = Form().layout.pages;
    for (int32_t page = 0; page < static_cast<int32_t>(pages.size()); ++page) {
      for (size_t n = 0; n < pages[page].size(); ++n) {
        ForEachObject({pages[page][n]}, [&](const ObjectRef& object) {
          fPlaces[object->key] = {page, n};
          return false;
        });
      }
    }
  }
  const auto found = fPlaces.find(key);
  return found == fPlaces.end() ? nullptr : &found->second;
}

void FormEdit::ChangeObject(ObjectKey key, const std::function<void(LayoutObject&)>& edit) {
  if (fOuter) return fOuter->ChangeObject(key, edit);
  const TopLevel* place = fIsCancelled ? nullptr : Find(key);
  // After Cancel, or for a key that isn't there, the call does nothing.
  if (!place) return;
  PageObjects& page = Form().layout.pages[place->page];
  // Keeps the first version, also if the object changes several times in this edit. For a member
  // of a group it is the outermost group that is noted.
  fChanged.try_emplace(page[place->position]->key, page[place->position]);
  ChangeInList(page, place->position, key, [&](PageObjects& list, size_t position) {
    // The clone is edited before it goes into the list, so other forms that share the old version
    // aren't affected.
    std::shared_ptr<LayoutObject> next = list[position]->Clone();
    edit(*next);
    list[position] = std::move(next);
  });
}

void FormEdit::Replace(ObjectKey key, ObjectRef object) {
  if (fOuter) return fOuter->Replace(key, std::move(object));
  const TopLevel* place = fIsCancelled ? nullptr : Find(key);
  if (!place) return;
  // Cloned because the key has to be set, and the caller's object stays as it was.
  std::shared_ptr<LayoutObject> next = object->Clone();
  next->key = key;
  ChangeInList(Form().layout.pages[place->page], place->position, key,
               [&](PageObjects& list, size_t position) { list[position] = std::move(next); });
}

void FormEdit::Insert(ObjectRef object, const LayoutPlace& place) {
  if (fOuter) return fOuter->Insert(std::move(object), place);
  if (fIsCancelled) return;
  const auto insert = [&](PageObjects& list) {
    // kInFront is larger than any list, so it becomes the end of it.
    const size_t position = std::min(place.position, list.size());
    list.insert(list.begin() + static_cast<ptrdiff_t>(position), object);
    return position;
  };
  PageObjects& page = Form().layout.pages[place.page];
  if (place.group == 0) {
    const bool isInFront = place.position >= page.size();
    const ObjectKey key = object->key;
    const size_t position = insert(page);
    // A single object put at the end shifts no others, so one entry is enough. A group brings
    // members that need places too, and anything further back moves the rest; then the table is
    // built anew.
    if (isInFront && AsGroup(object) == nullptr) {
      fPlaces[key] = {place.page, position};
    } else {
      fKnowsPlaces = false;
    }
    return;
  }
  // Through ChangeObject, so that the group gets a new version and those around it are fitted as
  // well. `place.group` has to be the key of a group.
  ChangeObject(place.group, [&](LayoutObject& group) {
    auto& owner = static_cast<GroupObject&>(group);
    insert(owner.members);
    FitGroup(owner);
  });
  fKnowsPlaces = false;
}

void FormEdit::Remove(const std::vector<ObjectKey>& keys) {
  if (fOuter) return fOuter->Remove(keys);
  if (fIsCancelled) return;
  std::unordered_set<ObjectKey> left(keys.begin(), keys.end());
  for (PageObjects& page : Form().layout.pages)
    std::erase_if(page, [&](const ObjectRef& object) { return left.erase(object->key) != 0; });
  fKnowsPlaces = false;
  for (const ObjectKey key : left) {  // those in groups
    // Looked up afresh for each key, since the removal before may have emptied a group and shifted
    // the page. Members of a group that went in the first pass aren't found any more.
    const TopLevel* place = Find(key);
    if (!place) continue;
    ChangeInList(Form().layout.pages[place->page], place->position, key,
                 [](PageObjects& list, size_t position) {
                   list.erase(list.begin() + static_cast<ptrdiff_t>(position));
                 });
    fKnowsPlaces = false;
  }
}

void FormEdit::Place(ObjectKey key, const LayoutPlace& place) {
  const ObjectRef object = fEditor.FindObject(key);
  if (!object) return;
  // Removed first, so the position counts without the object: in A B C, placing A at 1 gives B A
  // C. `object` keeps it alive in between.
  Remove({key});
  Insert(object, place);
}

// The caller may move anything through the reference, so the places are forgotten, in the
// outermost edit, which keeps them. Call it again after a change by key, which may have built them
// anew.
PageTable& FormEdit::Pages() {
  (fOuter ? fOuter : this)->fKnowsPlaces = false;
  return Form().layout.pages;
}

// Not checked yet, so keys of objects that are inserted later in the same edit can be given.
void FormEdit::Select(std::vector<ObjectKey> keys) { fEditor.fSelection = std::move(keys); }

void FormEdit::Show(int32_t page) { fEditor.fPage = page; }

void FormEdit::Cancel() {
  // Cancelling an inner edit takes back the whole action, including what the outer one did before.
  if (fOuter) return fOuter->Cancel();
  // The old form is moved out below, so a second call must not get there.
  if (std::exchange(fIsCancelled, true)) return;
  fEditor.fForm = std::move(fBefore);
  fEditor.fPage = fPageBefore;
  fEditor.fSelection = std::move(fSelectionBefore);
}

// What was set to what it was is no change.
void FormEdit::KeepEqualVersions() {
  for (auto& [key, before] : fChanged) {
    const TopLevel* place = Find(key);
    if (!place) continue;
    ObjectRef& now = Form().layout.pages[place->page][place->position];
    // The key is checked because Find gives the outermost object: one that was put into a group
    // during this edit leads to the group, which mustn't be overwritten.
    if (now != before && now->key == key && IsSameObject(*now, *before)) now = before;
  }
}

}  // namespace zv
