/*
 * Turns the objects of a new form into a finished form and its entry for the table's list.
 * PutIntoForm settles which fields keep their size, names the objects and fills the entry, and
 * only then moves the objects into the form's pages. The size settings come last, because they are
 * computed from the form with its objects in it.
 */
#include "design/wizard/form_parts.h"

#include <algorithm>
#include <cstring>
#include <unordered_set>

#include "design/formeditor/form_storage.h"
#include "design/wizard/page_builder.h"
#include "forms/model/layout/form_preview.h"
#include "forms/model/layout/object_names.h"
#include "toolbox/graphics/geometry/shapes.h"
#include "toolbox/graphics/printing/print_record.h"

namespace zv {
namespace {

// Of the entry in the table's list, as the form editor and printing know them.
uint8_t FlagsOf(FormKind kind) {
  constexpr uint8_t kEntryFlags = 0xA7, kListFlags = 0x9F, kPageFlags = 0xE7,
                    kPaperListFlags = 0xDF;
  switch (kind) {
    case FormKind::kEntry: return kEntryFlags;
    case FormKind::kList: return kListFlags;
    case FormKind::kPrintedPage: return kPageFlags;
    case FormKind::kPrintedList: return kPaperListFlags;
  }
  return kEntryFlags;
}

// Starts from the usual entry, so what isn't set here keeps its values from there. Three parts are
// written as bytes at fixed offsets, so the layout of FormRecord must not change.
void FillEntry(const AFormSample& sample, const PartsOfForm& parts, FormRecord& entry) {
  constexpr size_t kPrintRecord = 50, kIsNew = 208, kFlags = 209;
  entry = UsualFormEntry();
  entry.usage = static_cast<int16_t>(sample.kind);
  entry.menuBar = sample.menuBar;
  entry.headerEnd = ClampToPort(parts.lines.header);
  entry.detailEnd = ClampToPort(parts.lines.detail);
  entry.breakEnd = ClampToPort(parts.lines.afterRows);
  entry.footerEnd = ClampToPort(parts.lines.footer);
  char* const bytes = reinterpret_cast<char*>(&entry);
  bytes[kIsNew] = 1;
  bytes[kFlags] = static_cast<char>(FlagsOf(sample.kind));
  if (!sample.IsOnPaper()) return;
  // If no print record can be had, the one in the usual entry stays.
  if (const OwnedHandle paper = PaperOfSample(sample, parts.isLandscape))
    std::memcpy(bytes + kPrintRecord, *paper, kClassicPrintRecordSize);
}

// One set of names serves all pages, so a name is unique in the whole form. Variables are called
// like their objects and are thus unique among them as well. It has to run while the pages still
// own their objects.
void GiveNames(PartsOfForm& parts, NameCounters& counters) {
  ObjectNames names{FormLayout()};
  for (NewObjects& page : parts.pages) {
    for (const auto& object : page) {
      AssignKindDefaultName(*object, counters);
      object->name = names.MakeUniqueObjectName(object->name);
      if (auto* variable = dynamic_cast<VarObject*>(object.get()))
        variable->variable = object->name;
    }
  }
}

// What stands beside a text that grows on paper is printed with it. So it can't grow, too, and has
// to end where the text does in the form.
void KeepSizeBesideOthers(NewObjects& objects) {
  const auto fieldOf = [](const auto& object) { return dynamic_cast<FieldObject*>(object.get()); };
  for (const auto& object : objects) {
    FieldObject* const text = fieldOf(object);
    if (!text || text->multiLine) continue;
    const Rect& place = text->bounds;
    // Changes count at once for the fields that follow. Of two equal fields side by side the first
    // gets multiLine, and the second then finds no neighbour without it and stays as it is, unless
    // one ends lower. Fields that only touch at an edge aren't beside each other.
    text->multiLine = std::ranges::any_of(objects, [&](const auto& beside) {
      const FieldObject* other = fieldOf(beside);
      return other && other != text && other->bounds.top < place.bottom &&
             other->bounds.bottom > place.top &&
             (!other->multiLine || other->bounds.bottom > place.bottom);
    });
  }
}

}  // namespace

void PutIntoForm(FormMaker& maker, PartsOfForm parts, BuiltForm& built) {
  const AFormSample& sample = maker.Sample();
  for (NewObjects& page : parts.pages) KeepSizeBesideOthers(page);
  GiveNames(parts, built.form.nameCounters);
  FillEntry(sample, parts, built.entry);

  std::unordered_set<ObjectKey> keys;
  // Page 0 shows behind the others, so there is at least one more page, even if it is empty.
  built.form.pages.assign(std::max<size_t>(parts.pages.size(), 2), {});
  for (size_t page = 0; page < parts.pages.size(); ++page) {
    for (auto& object : parts.pages[page]) {
      keys.insert(object->key);
      built.form.pages[page].push_back(std::move(object));
    }
  }
  built.needs = std::move(maker.Needs());
  std::erase_if(built.needs, [&](const ButtonNeed& need) { return !keys.contains(need.object); });

  FormPropertiesBlock& properties = built.form.properties;
  // Windows are told what lies behind the last object, and follow when objects are moved.
  const FormExtent extent = ComputeFormSize(built.form);
  // Zero or negative: objects that reach to 500 in a window of 600 give -100. If they reach
  // further than the window, or its width is 0, the result is 0.
  properties.width = ClampToPort(std::min(extent.width - parts.width, 0));
  properties.height = ClampToPort(std::min(extent.height - parts.height, 0));
  if (sample.IsOnPaper()) return;
  // Asked again, now that width and height are set, for the smallest size of the window. Lists get
  // no such limit.
  const FormExtent size = ComputeFormSize(built.form);
  properties.isResizable = true;
  properties.hasFixedWidth = properties.hasFixedHeight = false;
  if (sample.IsList()) return;
  properties.minimumWidth = ClampToPort(size.width);
  properties.minimumHeight = ClampToPort(size.height);
}

}  // namespace zv
