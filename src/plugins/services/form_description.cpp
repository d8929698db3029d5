/*
 * Describes the forms of a table to a plug-in as a chain of handles. DescribeForms copies the list
 * of forms, leaves out those whose access group the user is not in, and has FormDescriber turn
 * each layout, with its objects and the text of its methods, into records. DescriptionHandles owns
 * what is allocated on the way and hands it over only when nothing has failed, so the plug-in gets
 * either the whole description or an error.
 */
#include <ranges>
#include <string>
#include <vector>

#include "data/structure/tables.h"
#include "forms/model/layout/form_layout.h"
#include "forms/model/layout/object_kinds.h"
#include "forms/model/layout/text_styles.h"
#include "lang/interp/run/method_code.h"
#include "lang/tokens/token_text.h"
#include "net/protocol/resource_types.h"
#include "plugins/services/services.h"
#include "plugins/services/table_service.h"
#include "toolbox/core/structure_calls.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

using Call = HostCallBlock;

// All handles of a description. They go again when one of them could not be made.
class DescriptionHandles {
 public:
  // A failed allocation gives 0 and is remembered, so callers need not test each result; GiveAway
  // refuses at the end.
  intptr_t Make(const void* bytes, size_t size) {
    fHandles.emplace_back(NewHandleOf(bytes, size));
    fHasFailed |= !fHandles.back();
    return reinterpret_cast<intptr_t>(fHandles.back().get());
  }
  intptr_t MakeText(const std::string& text) { return Make(text.c_str(), text.size() + 1); }
  // The first one of records that lead from one to the next.
  template <class Record>
  intptr_t MakeChain(std::vector<Record>& records) {
    // Works from the last record to the first, since each is copied into its handle with the link
    // already in it. For A, B and C, C is made with 0, B with C's handle and A with B's, and A's
    // handle is the answer.
    intptr_t next = 0;
    for (Record& record : std::views::reverse(records)) {
      record.next = next;
      next = Make(&record, sizeof record);
    }
    return next;
  }

  // After this the handles are the plug-in's. If one is lacking, they stay here and go with this
  // object.
  bool GiveAway() {
    if (fHasFailed) return false;
    for (OwnedHandle& handle : fHandles) std::ignore = handle.release();
    return true;
  }

 private:
  std::vector<OwnedHandle> fHandles;
  bool fHasFailed = false;
};

// Serves one table, form after form: the object list and the group numbers start anew in each
// Describe. It only refers to the DescriptionHandles, which must outlive it.
class FormDescriber {
 public:
  FormDescriber(TableDefinition table, DescriptionHandles& handles)
      : fTable(table), fHandles(handles) {}

  ZvFormDescription Describe(const FormRecord& entry, int32_t number) {
    ZvFormDescription form{.number = number};
    FormLayout layout;
    const Handle stored = gStructure.GetResource(kFormType, entry.id);
    // A form whose layout cannot be read is still listed, but with nothing except its number.
    if (!stored || FormLayout::Read(stored, layout) != FormError::kNone) return form;
    form.name = fHandles.MakeText(std::string(entry.name.View()));
    form.width = layout.properties.width;
    form.height = layout.properties.height;
    form.method = TextOfMethod(entry.methodId);
    fObjects.clear();
    fGroups = 0;
    for (const PageObjects& page : layout.pages) AddObjects(page, 0);
    // An empty record closes the chain, so even a form without objects has one.
    fObjects.push_back({});
    form.objects = fHandles.MakeChain(fObjects);
    return form;
  }

 private:
  // Groups are flattened, with numbers that run on through all pages of the form. If group 1 holds
  // another group, the inner members get 2, and nothing tells that 2 lies within 1. Objects
  // outside groups have 0.
  void AddObjects(const std::vector<ObjectRef>& objects, int32_t group) {
    for (const ObjectRef& object : objects) {
      if (const auto* members = dynamic_cast<const GroupObject*>(object.get())) {
        AddObjects(members->members, ++fGroups);
      } else {
        Add(*object, group);
      }
    }
  }

  void Add(const LayoutObject& object, int32_t group) {
    // These mean that the object has no text look. SetLook replaces them for static texts,
    // variables and fields.
    constexpr int16_t kNoFont = -32000, kNoSize = 32000, kNoStyle = -1;
    ZvObjectDescription& made =
        fObjects.emplace_back(ZvObjectDescription{.group = group,
                                                  .kind = KindOfObject(object),
                                                  .top = object.bounds.top,
                                                  .left = object.bounds.left,
                                                  .bottom = object.bounds.bottom,
                                                  .right = object.bounds.right,
                                                  .font = kNoFont,
                                                  .size = kNoSize,
                                                  .style = kNoStyle});
    // Unlike the texts from MakeText, the name has no closing zero byte; its length is the size of
    // the handle.
    if (!object.name.IsEmpty())
      made.name = fHandles.Make(object.name.View().data(), object.name.View().size());
    // Of several methods only the first is described.
    if (const std::vector<int16_t> methods = object.GetMethods(); !methods.empty())
      made.method = TextOfMethod(methods.front());
    if (const auto* text = dynamic_cast<const StaticTextObject*>(&object)) {
      made.text = fHandles.MakeText(text->text);
      SetLook(made, *ShownTextLook(object));
    } else if (const auto* control = dynamic_cast<const EditableObject*>(&object)) {
      made.text = fHandles.MakeText(SourceOf(*control));
      SetLook(made, *ShownTextLook(object));
    } else if (const auto* drawing = dynamic_cast<const DrawingObject*>(&object)) {
      made.colour = drawing->drawing.foreColour;
    } else if (const auto* picture = dynamic_cast<const LibraryImageObject*>(&object)) {
      made.picture = picture->libraryId;
    }
  }

  static void SetLook(ZvObjectDescription& made, const TextLook& look) {
    made.font = look.font;
    made.size = look.size;
    made.style = look.face;
    made.colour = look.foreColour;
  }

  // An object that is no VarObject must be a FieldObject, as the cast does not test it. Table 0
  // means the table of the form, and a field that does not exist gives an empty text.
  std::string SourceOf(const EditableObject& object) const {
    if (const auto* variable = dynamic_cast<const VarObject*>(&object))
      return std::string(variable->variable.View());
    const auto& field = static_cast<const FieldObject&>(object);
    const TableDefinition table = field.tableNumber == 0 ? fTable : GetTable(field.tableNumber);
    return table.HasField(field.fieldNumber)
               ? std::string(table.Field(field.fieldNumber).name.View())
               : std::string();
  }

  // Line feeds stand between the lines but not after the last, so three lines have two. A method
  // that is missing or empty gives 0, not an empty text.
  intptr_t TextOfMethod(int16_t id) {
    const LoadedMethod method = LoadMethodCode(id);
    if (!method.code) return 0;
    std::string text;
    for (const OwnedHandle& line : method.code->lines) {
      if (&line != &method.code->lines.front()) text += '\n';
      text += TokensToText(fTable, line.get()).text;
    }
    return text.empty() ? 0 : fHandles.MakeText(text);
  }

  const TableDefinition fTable;
  DescriptionHandles& fHandles;
  std::vector<ZvObjectDescription> fObjects;
  int32_t fGroups = 0;
};

void DescribeForms(Call& call, int16_t) {
  call.handle = 0;
  const TableDefinition table = GetTable(static_cast<int16_t>(call.long1));
  if (!table) {
    call.error = kZvNoSuchTable;
    return;
  }
  std::vector<FormRecord> entries;  // others may change the list while methods are read
  for (int16_t number = 1; number <= table.FormCount(); ++number)
    entries.push_back(table.Form(number));
  DescriptionHandles handles;
  FormDescriber describer(table, handles);
  std::vector<ZvFormDescription> forms;
  // Numbers are places in the full list: if the user may not see form 2 of 3, the plug-in gets 1
  // and 3.
  for (size_t i = 0; i < entries.size(); ++i)
    if (UserBelongsToGroup(entries[i].accessGroup))
      forms.push_back(describer.Describe(entries[i], static_cast<int32_t>(i + 1)));
  // With no form to show, the chain still has one empty record, so a handle of 0 always comes with
  // an error.
  if (forms.empty()) forms.push_back({});
  const intptr_t first = handles.MakeChain(forms);
  if (handles.GiveAway())
    call.handle = first;
  else
    call.error = kZvNoMemory;
}

constexpr HostService kServices[] = {{kZvDescribeForms, DescribeForms}};

}  // namespace

void InstallFormDescriptionServices() { RegisterHostServices(kServices); }

}  // namespace zv
