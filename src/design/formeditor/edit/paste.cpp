#include "design/formeditor/edit/paste.h"

#include <algorithm>
#include <string>
#include <utility>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/tables.h"
#include "forms/model/layout/layout_drawing.h"
#include "forms/model/layout/object_names.h"
#include "forms/model/layout/object_places.h"
#include "forms/model/layout/object_properties.h"
#include "lang/interp/run/method_bytes.h"
#include "lang/tokens/token_check.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/system/files/clipboard.h"

namespace zv {
namespace {

constexpr OSType kObjectsFlavor = "OBZv"_4;

OwnedHandle StoreSelection(const LayoutEditor& editor) {
  const auto code = [](int16_t id) {
    const Handle stored = GetPseudoResource("CCZv"_4, id);
    return stored ? std::string(*stored, static_cast<size_t>(GetHandleSize(stored)))
                  : std::string();
  };
  const auto field = [&](const LayoutObject& object) {
    return NameOfLayoutField(static_cast<const FieldObject&>(object), editor.GetTable());
  };
  return StoredObjects::Write(editor.GetSelectedObjects(), {.methods = code, .fields = field});
}

// Stored under a new id; 0: it can't run here.
int16_t AddMethod(std::string_view bytes, TableDefinition table) {
  const LoadedMethod read = ReadMethodCode(bytes);
  const bool isSound =
      read.code && std::ranges::all_of(read.code->lines, [=](const OwnedHandle& line) {
        return ValidateTokenStream(table, line.get()) == kSoundTokens;
      });
  return isSound && SaveMethodCode(*read.code) == 0 ? read.code->id : int16_t{0};
}

class Paster {
 public:
  Paster(LayoutEditor& editor, const StoredObjects& objects, int offset)
      : fEditor(editor), fObjects(objects), fOffset(offset), fNames(editor.GetForm()) {}

  ObjectRef Prepare(const ObjectRef& stored);
  const std::string& Refused() const { return fRefused; }  // whose code was left out

 private:
  void TakeFieldName(FieldObject& field, ObjectKey stored);
  void TakeMethods(LayoutObject& object, ObjectKey stored);

  LayoutEditor& fEditor;
  const StoredObjects& fObjects;
  const int fOffset;
  ObjectNames fNames;
  std::string fRefused;
};

ObjectRef Paster::Prepare(const ObjectRef& stored) {
  std::shared_ptr<LayoutObject> object = stored->Clone();
  object->key = NewObjectKey();
  object->name = fNames.MakeUniqueObjectName(object->name);
  if (object->GetRecordKind() == kGroupObject) {
    auto& group = static_cast<GroupObject&>(*object);
    for (ObjectRef& member : group.members) member = Prepare(member);
    FitGroup(group);
    return object;
  }
  OffsetObject(*object, fOffset, fOffset);
  if (auto* field = dynamic_cast<FieldObject*>(object.get())) TakeFieldName(*field, stored->key);
  TakeMethods(*object, stored->key);
  return object;
}

// Its numbers were those of the database that it comes from.
void Paster::TakeFieldName(FieldObject& field, ObjectKey stored) {
  const auto name = std::ranges::find(fObjects.fieldNames, stored, &StoredObjects::Luggage::object);
  if (name == fObjects.fieldNames.end()) return;
  const ObjectProperty& property = *FindObjectProperty(kFieldProperty);
  if (property.set(field, name->bytes, fEditor.GetTable()) != PropertyFault::kNone)
    field.fieldNumber = 0;
}

// Those that can't run here are left out.
void Paster::TakeMethods(LayoutObject& object, ObjectKey stored) {
  std::vector<int16_t> methods = object.GetMethods();
  const auto end = fObjects.methods.end();
  auto code = fObjects.methods.begin();
  for (int16_t& id : methods) {
    if (id == 0) continue;
    code = std::find_if(code, end, [=](const auto& item) { return item.object == stored; });
    id = code == end ? int16_t{0} : AddMethod(code++->bytes, fEditor.GetTable());
    if (id == 0) fRefused = object.name.View();
  }
  if (!methods.empty()) object.SetMethods(methods);
}

void Insert(LayoutEditor& editor, const OwnedHandle& stored, UndoKind kind, int offset) {
  StoredObjects objects;
  if (!stored || StoredObjects::Read(stored.get(), objects) == FormError::kDamaged) return;
  Paster paster(editor, objects, offset);
  std::vector<ObjectKey> keys;
  {
    FormEdit edit(editor, kind);
    for (const ObjectRef& object : objects.objects) {
      ObjectRef pasted = paster.Prepare(object);
      keys.push_back(pasted->key);
      edit.Insert(std::move(pasted), {.page = editor.GetPageNumber()});
    }
    edit.Select(std::move(keys));
  }
  constexpr int16_t kTexts = 679, kCodeRefused = 15;
  if (!paster.Refused().empty())
    Alert(std::string(GetIndexedString(kTexts, kCodeRefused).View()) + paster.Refused());
}

}  // namespace

void CopySelection(const LayoutEditor& editor) {
  const OwnedHandle stored = StoreSelection(editor);
  if (!stored || editor.GetSelection().empty()) return;
  ClearClipboard();
  PutClipboardData(GetHandleSize(stored.get()), kObjectsFlavor, *stored);
}

bool CanPaste() { return ClipboardHasFlavor(kObjectsFlavor); }

void PasteObjects(LayoutEditor& editor) {
  OwnedHandle stored(NewHandle(0));
  if (GetClipboardData(stored.get(), kObjectsFlavor) <= 0) return;
  Insert(editor, stored, UndoKind::kPaste, 0);
}

void DuplicateSelection(LayoutEditor& editor) {
  constexpr int kOffset = 10;
  Insert(editor, StoreSelection(editor), UndoKind::kDuplicate, kOffset);
}

}  // namespace zv
