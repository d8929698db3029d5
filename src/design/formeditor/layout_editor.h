// A form that is being designed: the form itself, which is a value; what of it shows and is
// selected; and the steps that can be taken back. It needs no window.
//
// Whoever changes the form does so in a FormEdit, which becomes one step:
//
//   FormEdit edit(editor, UndoKind::kMove);
//   for (ObjectKey key : editor.GetSelection())
//     edit.Change(key, [](LayoutObject& object) { OffsetRect(&object.bounds, 1, 0); });
//
// Objects are known by their keys, which hold through all versions. Nobody keeps pointers to them.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "data/structure/table_definition.h"
#include "forms/model/layout/form_layout.h"
#include "platform/base/undo_steps.h"

namespace zv {

// What a step does, as the Edit menu says behind "Undo".
enum class UndoKind : int16_t {
  kDelete = 1,
  kCut = 2,
  kCreate = 3,
  kPaste = 4,
  kScale = 6,
  kResize = 7,
  kMove = 8,
  kDuplicate = 9,
  kMoveMarker = 10,
  kEntryOrder = 11,
  kMethod = 12,
  kFont = 13,
  kFontSize = 14,
  kStyle = 15,
  kAlignment = 17,
  kFillMatrix = 18,
  kDeletePage = 19,
  kType = 20,
  kKind = 21,
  kAppearance = 24,
  kFillPattern = 25,
  kLinePattern = 26,
  kLineColour = 27,
  kFillColour = 28,
  kLineWidth = 29,
  kGroup = 30,
  kUngroup = 31,
  kInsertPage = 34,
  kOrder = 35,
  kRevert = 36,
  kProperty = 37,
  kNewColumn = 38,
  kDeleteColumn = 39,
  kMoveColumn = 40,
  kColumnWidth = 41,
  kPageSetup = 42,
};

// All that a step may change.
struct DesignedForm {
  FormLayout layout;
  FormRecord entry{};  // of the table's list: its name, its lines for lists and paper, its menu bar
  std::string pageSetup = {};  // as it is stored; empty: nobody has chosen any
};

// Where an object stands in the form.
struct LayoutPlace {
  static constexpr size_t kInFront = SIZE_MAX;

  int32_t page = 1;
  ObjectKey group = 0;         // 0: directly in the page
  size_t position = kInFront;  // in the page or group, from the back
};

// Whoever shows a part of an editor. The editor doesn't own them.
class EditorWatcher {
 public:
  virtual ~EditorWatcher() = default;
  virtual void FormChanged() {}       // also by undo
  virtual void SelectionChanged() {}  // also the page
  virtual void EditorCloses() {}
  virtual void FinishTyping() {}  // what is typed there is set now, if it can be
};

class FormEdit;

class LayoutEditor {
 public:
  // A form of the table, as it has been read. `id`: of its 'FOZv'; 0: it isn't stored yet.
  LayoutEditor(TableDefinition table, int16_t id, DesignedForm form);
  ~LayoutEditor();
  LayoutEditor(const LayoutEditor&) = delete;
  LayoutEditor& operator=(const LayoutEditor&) = delete;

  const FormLayout& GetForm() const { return fForm.layout; }
  const FormRecord& GetEntry() const { return fForm.entry; }
  const std::string& GetPageSetup() const { return fForm.pageSetup; }
  TableDefinition GetTable() const { return fTable; }
  int16_t GetId() const { return fId; }

  // False: it is damaged, somebody else edits it, or it isn't the user's to change.
  bool IsEditable() const { return fIsEditable; }
  void SetEditable(bool editable) { fIsEditable = editable; }
  // The form is a user's copy: he changes what its designer lets him, and no methods.
  bool IsForUsers() const { return fIsForUsers; }
  void SetForUsers() { fIsForUsers = true; }

  // --- What shows and is selected ---

  int32_t GetPageNumber() const { return fPage; }  // 0: what is on every page
  const PageObjects& GetPageObjects() const { return fForm.layout.pages[fPage]; }
  void GotoPage(int32_t page);  // the nearest that there is; nothing is selected then

  ObjectRef FindObject(ObjectKey key) const;   // on any page; null: there is none
  LayoutPlace FindPlace(ObjectKey key) const;  // page -1: there is none
  const std::vector<ObjectKey>& GetSelection() const { return fSelection; }
  std::vector<ObjectRef> GetSelectedObjects() const;  // from the back to the front
  bool IsSelected(ObjectKey key) const;
  // What the page doesn't have is left out.
  void Select(std::vector<ObjectKey> keys);
  // Of the list box that alone is selected, from 1; 0: the list box itself. What the property list
  // and commands are about then.
  int32_t GetColumn() const { return GetColumns().empty() ? 0 : GetColumns().front(); }
  const std::vector<int32_t>& GetColumns() const;
  void SelectColumn(int32_t column) {
    SelectColumns(column ? std::vector{column} : std::vector<int32_t>());
  }
  void SelectColumns(std::vector<int32_t> columns);
  // Whether whoever edits the form may select, move and change what is on the layer.
  bool IsLayerActive(const LayoutObject& object) const;
  bool IsLayerVisible(const LayoutObject& object) const;
  // What shows and can be selected is no change of the form, and no step; it is stored with the
  // next one. Objects that can't be selected any more aren't.
  void ShowLayer(size_t layer, bool isVisible, bool isActive);
  void UseLayer(size_t layer);  // for new objects; it shows then

  // Ids of all methods that it and its objects have had since it opened, with the names of these.
  // None is removed meanwhile, since a step may bring it back.
  const std::map<int16_t, PStr<31>>& GetMethodsSoFar() const { return fMethods; }

  // --- Steps ---

  UndoSteps& GetSteps() { return fSteps; }
  bool Undo();  // false: there is nothing to take back
  bool Redo();
  const DesignedForm& GetStored() const { return fSaved; }
  bool IsChanged() const;  // since it was last stored
  void MarkSaved();
  void ReplaceForm(const DesignedForm& form);               // as a step
  void RevertForm() { ReplaceForm(DesignedForm(fSaved)); }  // to the stored one
  // What somebody else has stored meanwhile. Nothing can be taken back then.
  void ShowStored(DesignedForm form);
  // The same for what changes in the stored form and in this one alike.
  void FollowChange(const std::function<bool(FormLayout& layout)>& change);
  // Somebody has renamed the stored form. A name that was given here, and isn't stored, stays.
  void FollowName(const FormRecord& stored);

  // What was duplicated last, and its copy: the next ones go on in the same steps.
  std::pair<ObjectKey, ObjectKey> lastDuplicate;
  int16_t duplicateStep = 20;

  void AddWatcher(EditorWatcher& watcher) { fWatchers.push_back(&watcher); }
  void RemoveWatcher(EditorWatcher& watcher) { std::erase(fWatchers, &watcher); }
  // Before a palette changes the form or the selection.
  void FinishTyping();

 private:
  friend class FormEdit;
  class Step;

  void NoteMethods();
  std::vector<ObjectKey> OnPage(std::vector<ObjectKey> keys) const;
  void ShowChange(int32_t page, const std::vector<ObjectKey>& selection,
                  std::vector<int32_t> columns);
  template <class Tell>
  void TellWatchers(const Tell& tell);

  const TableDefinition fTable;
  int16_t fId;
  DesignedForm fForm, fSaved;
  bool fIsEditable = true, fIsForUsers = false;
  int32_t fPage = 1;
  std::vector<ObjectKey> fSelection;
  std::vector<int32_t> fColumns;
  std::map<int16_t, PStr<31>> fMethods;
  UndoSteps fSteps;
  std::vector<EditorWatcher*> fWatchers;
  FormEdit* fEdit = nullptr;  // under way
};

// One action of the user. Edits inside another one belong to that.
class FormEdit {
 public:
  FormEdit(LayoutEditor& editor, UndoKind kind, UndoSeries series = kNoSeries);
  FormEdit(LayoutEditor& editor, PView name, UndoSeries series = kNoSeries);
  ~FormEdit();  // makes the step, if anything differs
  FormEdit(const FormEdit&) = delete;
  FormEdit& operator=(const FormEdit&) = delete;

  // `edit` gets the next version of the object, which is a LayoutObject&. The groups around it
  // follow its bounds.
  template <class Edit>
  void Change(ObjectKey key, const Edit& edit) {
    ChangeObject(key, [&](LayoutObject& object) { edit(object); });
  }
  void Insert(ObjectRef object, const LayoutPlace& place);
  void Remove(const std::vector<ObjectKey>& keys);  // empty groups go with their last member
  void Place(ObjectKey key, const LayoutPlace& place);
  void Replace(ObjectKey key, ObjectRef object);  // by one of another kind, which gets the key

  // For what isn't an object.
  FormPropertiesBlock& Properties() { return Form().layout.properties; }
  FormRecord& Entry() { return Form().entry; }
  std::string& PageSetup() { return Form().pageSetup; }
  NameCounters& Counters() { return Form().layout.nameCounters; }
  PageTable& Pages();  // all at once; each object in it is a version that stays

  const FormLayout& GetForm() const { return fEditor.fForm.layout; }
  // Afterwards; without a call what was selected and is still there.
  void Select(std::vector<ObjectKey> keys);
  void Show(int32_t page);
  void Cancel();  // all is as before, and stays so

 private:
  struct TopLevel {
    int32_t page;
    size_t position;
  };

  void Begin();
  DesignedForm& Form() { return fEditor.fForm; }
  void ChangeObject(ObjectKey key, const std::function<void(LayoutObject&)>& edit);
  const TopLevel* Find(ObjectKey key);
  void KeepEqualVersions();

  LayoutEditor& fEditor;
  const std::string fName;
  const UndoSeries fSeries;
  FormEdit* const fOuter;
  DesignedForm fBefore;
  int32_t fPageBefore = 0;
  std::vector<ObjectKey> fSelectionBefore;
  std::unordered_map<ObjectKey, TopLevel> fPlaces;  // of all objects, by what stands in the page
  bool fKnowsPlaces = false;
  std::unordered_map<ObjectKey, ObjectRef> fChanged;  // their versions before
  bool fIsCancelled = false;
};

// Methods of the form and of its objects.
std::set<int16_t> MethodsOf(const DesignedForm& form);
bool IsSameForm(const DesignedForm& a, const DesignedForm& b);  // object by object
// Whether both would be stored as the same bytes.
bool IsSameObject(const LayoutObject& a, const LayoutObject& b);

}  // namespace zv
