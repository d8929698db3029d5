/*
 * Turns a designed form into the records it runs with. MakeRunningForm copies the layout's
 * properties and sends its pages through one RecordMaker, which makes the records and ties
 * together what belongs to a group. ReadFormFromIFF feeds it from stored bytes. InstallFormReader
 * sets two function pointers, for stored forms and for user forms; the latter pass KeepMethodsOf
 * before they become running forms.
 */
#include "forms/model/layout/form_reader.h"

#include <algorithm>
#include <set>
#include <vector>

#include "data/pseudores/pseudo_res_manager.h"
#include "forms/look/look_manager.h"
#include "forms/model/layout/user_forms.h"
#include "forms/model/records/array_group.h"
#include "forms/model/runtime/user_form_loader.h"
#include "net/protocol/resource_types.h"

namespace zv {
namespace {

// One maker has to serve the whole form: its group count goes on from page to page, so radio
// buttons on different pages don't share a number.
class RecordMaker {
 public:
  explicit RecordMaker(const FormLayout& layout) : fTraits(layout.Traits()) {}

  // The members of groups stand behind them in the same part.
  void AddRecords(const PageObjects& objects, FormPart& part) { Add(objects, part); }

 private:
  // Returns the records of `objects` themselves, without those of nested members, since these are
  // linked by their own group.
  std::vector<FormObjectRecord*> Add(const PageObjects& objects, FormPart& part);
  void LinkMembers(const std::vector<FormObjectRecord*>& members);

  const FormTraits fTraits;
  int fGroups = 0;
};

std::vector<FormObjectRecord*> RecordMaker::Add(const PageObjects& objects, FormPart& part) {
  std::vector<FormObjectRecord*> added;
  for (const ObjectRef& object : objects) {
    auto record = object->MakeRecord(fTraits);
    // This also leaves out the members of a group that makes no record.
    if (!record) continue;
    // The plain pointer is taken before the record moves into the part, which then owns it. It
    // stays valid when the part grows.
    added.push_back(record.get());
    part.push_back(std::move(record));
    if (const auto* group = dynamic_cast<const GroupObject*>(object.get()))
      LinkMembers(Add(group->members, part));
  }
  return added;
}

void RecordMaker::LinkMembers(const std::vector<FormObjectRecord*>& members) {
  constexpr DisplayType kRadios[] = {kRadioButtonDisplay, kRadioPictureDisplay,
                                     kBevelRadioButtonDisplay};
  // Numbers start at 1. Nested groups are linked first: an inner group gets 1 and the one around
  // it 2.
  ++fGroups;
  std::vector<ActiveObjectRecord*> areas;
  for (FormObjectRecord* member : members) {
    ActiveObjectRecord* active = AsActiveRecord(member);
    if (!active) continue;
    if (active->displayType == kArrayDisplay) areas.push_back(active);
    if (std::ranges::find(kRadios, active->displayType) != std::end(kRadios))
      active->radioGroup = fGroups;
  }
  LinkScrollableAreas(areas);
}

FormSizeRule SizeRuleOf(const FormPropertiesBlock& properties) {
  // A maximum below its minimum is raised to it: a minimum of 200 with a maximum of 0 gives 200
  // for both.
  return {.isResizable = properties.isResizable,
          .horizontal = properties.width,
          .vertical = properties.height,
          .sizeObject = properties.sizeObject,
          .hasFixedWidth = properties.hasFixedWidth,
          .hasFixedHeight = properties.hasFixedHeight,
          .minimumWidth = properties.minimumWidth,
          .minimumHeight = properties.minimumHeight,
          .maximumWidth = std::max(properties.maximumWidth, properties.minimumWidth),
          .maximumHeight = std::max(properties.maximumHeight, properties.minimumHeight)};
}

}  // namespace

std::unique_ptr<FormPageTable> MakeRunningForm(const FormLayout& layout) {
  auto form = std::make_unique<FormPageTable>();
  const FormPropertiesBlock& properties = layout.properties;
  form->windowTitle = properties.windowTitle;
  form->eventMask = properties.events;
  form->size = SizeRuleOf(properties);
  form->look = &LookManager().GetHandler(layout.Traits().look);
  form->inheritedTable = properties.inheritedTable;
  form->inheritedForm = properties.inheritedForm;
  form->keepsDirection = properties.keepsDirection;
  // Parts and pages share their index, so page 0 becomes part 0.
  form->parts.resize(layout.pages.size());
  RecordMaker maker(layout);
  for (size_t page = 0; page < layout.pages.size(); ++page)
    maker.AddRecords(layout.pages[page], form->parts[page]);
  return form;
}

// What a later version adds is left out.
std::unique_ptr<FormPageTable> ReadFormFromIFF(Handle data, bool isProgramForm) {
  FormLayout layout;
  const FormError error = FormLayout::Read(data, layout, isProgramForm);
  const bool runs = error == FormError::kNone || error == FormError::kUnknownObject;
  return runs ? MakeRunningForm(layout) : nullptr;
}

// A user's copy may call just those methods that the designed form calls somewhere, and it
// inherits what the designed form inherits.
void KeepMethodsOf(const FormLayout& designed, FormLayout& copy) {
  std::set<int16_t> methods;
  ForEachObject(designed.pages, [&](const ObjectRef& object) {
    for (const int16_t id : object->GetMethods()) methods.insert(id);
    return false;
  });
  ChangeObjects(copy.pages, [&](LayoutObject& object) {
    std::vector<int16_t> ids = object.GetMethods();
    const auto isOther = [&](int16_t id) { return !methods.contains(id); };
    if (std::ranges::none_of(ids, isOther)) return false;
    // Foreign ids become 0 instead of being removed, so the others keep their positions. With 5
    // and 7 designed, a copy's 5, 9 becomes 5, 0.
    std::ranges::replace_if(ids, isOther, int16_t{0});
    object.SetMethods(ids);
    return true;
  });
  copy.properties.inheritedTable = designed.properties.inheritedTable;
  copy.properties.inheritedForm = designed.properties.inheritedForm;
}

void InstallFormReader() {
  gFormReader = ReadFormFromIFF;
  gReadUserForm = [](int16_t form, PView name) -> std::unique_ptr<FormPageTable> {
    const int16_t copy = FindUserForm(form, name);
    FormLayout designed, changed;
    // Stricter than ReadFormFromIFF: an unknown object in either form is enough to give null.
    // Without a copy, nothing is read.
    const bool isRead =
        copy != 0 &&
        FormLayout::Read(GetPseudoResource(kFormType, form), designed) == FormError::kNone &&
        FormLayout::Read(FileOfUserForms()->GetResource({kFormType, copy}), changed) ==
            FormError::kNone;
    if (!isRead) return nullptr;
    KeepMethodsOf(designed, changed);
    return MakeRunningForm(changed);
  };
}

}  // namespace zv
