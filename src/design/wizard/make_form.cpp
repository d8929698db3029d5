// Storing a form that was built, with all that it needs.
#include <algorithm>
#include <set>
#include <string>

#include "data/assets/help_tips.h"
#include "data/assets/picture_library.h"
#include "data/structure/tables.h"
#include "design/common/stored_forms.h"
#include "design/common/stored_methods.h"
#include "design/wizard/make_form.h"
#include "design/wizard/subform_builder.h"
#include "forms/look/format_parts.h"
#include "platform/base/text_memory.h"
#include "platform/files/resources.h"
#include "resources/design/texts.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

// Reported when a form can't be turned into bytes, and when the list for a subform can't be built.
constexpr OSErr kNotWritten = -36;

// Fields of other tables show what the form's own record relates to. Where that doesn't happen by
// itself, the form looks when a record comes and when the relating field has changed.
std::string MethodOfForm(TableDefinition table, std::span<const AFieldGroup> groups) {
  std::set<int16_t> related;
  for (const AFieldGroup& group : groups)
    for (const ChosenField& field : group.fields)
      if (field.table != 0) related.insert(field.table);
  std::string text;
  for (int16_t i = 1; i <= table.FieldCount(); ++i) {
    const FieldRecord& field = table.Field(i);
    // Skips fields that relate to nothing, those whose related table isn't shown in the form, and
    // those whose relation loads its record automatically.
    if (!field.RelatesToRecord() || !related.contains(field.related.table) ||
        field.relationFlags & kRelationAutoManyToOne)
      continue;
    const std::string name = "[" + std::string(GetTableName(table->number).View()) + "]" +
                             std::string(field.name.View());
    // Each relating field adds three lines, with a return between blocks but none at the end.
    // StoreBuiltForm counts lines by the returns and depends on this: two fields give five returns
    // and six lines.
    text += (text.empty() ? "" : "\r") +
            ("If ((Form event=1)|(Form event=8)|(Form event=23)|Field modified(" + name + "))\r") +
            "Relate one(" + name + ")\rEnd if";
  }
  return text;
}

int16_t PictureInLibrary(const ButtonNeed& need) {
  // Looked up by name first, so that a second form with the same button reuses the entry instead
  // of adding another.
  if (const int16_t known = FindPictureListEntry(need.pictureName); known != kNoLibraryPicture)
    return known;
  const Handle picture = GetResource("PICT"_4, need.picture);
  // 0 tells StoreNeeds to leave the object's picture as it is.
  if (!picture) return 0;
  return AddLibraryPicture(need.pictureName, BytesOfHandle(picture));
}

// Objects are shared and never change, so the form gets new versions of them.
template <class Change>
void ChangeObject(FormLayout& form, ObjectKey key, const Change& change) {
  for (PageObjects& page : form.pages) {
    for (ObjectRef& object : page) {
      if (object->key != key) continue;
      // The copy is changed before it takes the old object's place, so others that share the old
      // one don't see the change. The search ends at the first object with the key; without a
      // match nothing happens.
      std::unique_ptr<LayoutObject> changed = object->Clone();
      change(*changed);
      object = std::move(changed);
      return;
    }
  }
}

// Pictures and tips are shared by all forms, and stay when the form is taken back.
OSErr StoreNeeds(DesignChange& change, BuiltForm& built) {
  for (const ButtonNeed& need : built.needs) {
    int16_t method = 0, tip = 0, picture = 0;
    // A method that can't be added ends the whole step, while a picture that isn't found just
    // leaves its button without one.
    if (!need.method.empty())
      if (const OSErr error = AddFormMethod(change, need.method, method); error != 0) return error;
    if (!need.tip.empty()) tip = FindOrAddHelpTip(need.tipName, need.tip);
    if (need.picture != 0) picture = PictureInLibrary(need);
    ChangeObject(built.form, need.object, [&](LayoutObject& object) {
      if (method != 0) object.SetMethods({method});
      if (auto* control = dynamic_cast<EditableObject*>(&object); control && tip != 0)
        control->helpTip.tip = tip;
      if (picture == 0) return;
      // Picture 1200 is written as "?1200" into the part of the format that the need names.
      if (auto* button = dynamic_cast<VarObject*>(&object))
        button->format = SetFormatPart(button->format, "?" + std::to_string(picture),
                                       need.formatPart, CountFormatParts(button->format), {});
      if (auto* image = dynamic_cast<LibraryImageObject*>(&object)) {
        image->libraryId = picture;
        image->libraryName = need.pictureName;
      }
    });
  }
  return 0;
}

}  // namespace

// `built` is taken by value because its entry and objects are completed here before they are
// written.
OSErr StoreBuiltForm(DesignChange& change, BuiltForm built, TableDefinition table,
                     std::span<const AFieldGroup> groups, const FormToStore& form, int16_t& id) {
  built.entry.name = form.name;
  built.entry.owner = GetCurrentUserDefaultOwner();
  // Must come before Write, as it puts methods, tips and picture numbers into the form's objects.
  if (const OSErr error = StoreNeeds(change, built); error != 0) return error;
  if (const std::string method = MethodOfForm(table, groups); !method.empty()) {
    int16_t code = 0;
    if (const OSErr error = AddFormMethod(change, method, code); error != 0) return error;
    const auto lines = static_cast<int16_t>(std::ranges::count(method, '\r') + 1);
    built.entry.methodId = code;
    // The count is negative when it holds the lines of the form's method: six lines are stored as
    // -6.
    built.entry.objectCount = static_cast<int16_t>(-lines);
  }
  const OwnedHandle stored = built.form.Write();
  if (!stored) return kNotWritten;
  // This view points into `stored`, which therefore has to live until AddForm returns.
  const std::string_view bytes(*stored, static_cast<size_t>(GetHandleSize(stored.get())));
  return AddForm(change, table, built.entry, bytes, id, form.use);
}

int16_t MakeFormFromSample(const AFormSample& sample, TableDefinition table,
                           std::span<const AFieldGroup> groups, const NewForm& form) {
  DesignChange change(kNewFormStepText);
  OSErr error = 0;
  int16_t id = 0;
  // The subform's list is stored first and within the same change. If it fails, the main form
  // isn't built, and Finish receives the error for both.
  if (const SubformChoice& subform = sample.subform; subform.table != 0 && subform.newForm)
    error = AddListOfSubform(change, sample, table);
  if (error == 0)
    error = StoreBuiltForm(change, BuildForm(sample, table, groups), table, groups,
                           {form.name, form.isForUse ? UseOfForm::kInstead : UseOfForm::kIfMissing},
                           id);
  // Callers get 0 when the change didn't succeed, even if an id had already been given.
  return change.Finish(error) ? id : int16_t{0};
}

OSErr AddListOfSubform(DesignChange& change, const AFormSample& sample, TableDefinition formTable) {
  const auto list = BuildListOfSubform(sample.subform, formTable);
  if (!list) return kNotWritten;
  // The id isn't passed on, because the main form refers to its list by name.
  int16_t id = 0;
  return StoreBuiltForm(change, list->built, list->table, list->fields,
                        {sample.subform.listForm, UseOfForm::kNone}, id);
}

}  // namespace zv
