/*
 * Reads and writes stored forms and sets of copied objects, and walks or replaces the objects in
 * them. Reading tells three formats apart by their content, while writing knows one, an IFF
 * document that WriteDocument frames for forms and copied objects alike. Copies of a form share
 * their objects, so ChangeObjects edits clones and puts them in the place of the originals.
 */
#include "forms/model/layout/form_layout.h"

#include <algorithm>

#include "data/assets/compact_element.h"
#include "forms/model/layout/compact_reader.h"
#include "forms/model/layout/layout_reader.h"
#include "iff/iff_chunks.h"

namespace zv {
namespace {

constexpr int16_t kStreamVersion = 3;
constexpr int16_t kProgramLook = 6;

void PutLayers(FieldSink& chunk, const FormPropertiesBlock& properties) {
  chunk.Word(kFormLayers);
  chunk.Byte(properties.currentLayer);
  for (const FormLayer& layer : properties.layers) {
    chunk.Byte(layer.isVisible);
    chunk.Byte(layer.isActive);
    chunk.Text(layer.name);
  }
}

void PutFlags(FieldSink& chunk, const FormPropertiesBlock& properties) {
  constexpr uint8_t kFixedSize = 0, kWithOwnLimits = 1, kWithAutomaticLimits = 2;
  chunk.Byte(properties.keepsEntryOrder);
  chunk.Long(properties.events);
  for (const int16_t value :
       {properties.minimumWidth, properties.maximumWidth, properties.minimumHeight,
        properties.maximumHeight, properties.width, properties.height})
    chunk.Word(value);
  // A fixed size wins over the limits: without isResizable this is 0 even if hasAutomaticLimits is
  // true.
  chunk.Byte(!properties.isResizable         ? kFixedSize
             : properties.hasAutomaticLimits ? kWithAutomaticLimits
                                             : kWithOwnLimits);
  chunk.Byte(properties.hasFixedWidth);
  chunk.Byte(properties.hasFixedHeight);
  chunk.Text(properties.sizeObject);
  chunk.Text(properties.windowTitle);
  chunk.Long(properties.look);
  chunk.Word(properties.inheritedTable);
  chunk.Text(properties.inheritedForm);
  // The events are in this chunk twice, as a Long near its start and here as a mask.
  chunk.EventMask(properties.events);
  chunk.Byte(properties.keepsDirection);
}

// Null: something can't be written.
template <class Write>
OwnedHandle WriteDocument(int32_t type, const ObjectStreamWriter::Luggage& luggage,
                          const Write& write) {
  OwnedHandle stored(NewHandle(0));
  if (!stored) return nullptr;
  auto stream = IFFOpenHandleStream(stored.get());
  IFFContext document, group;
  // A step runs only if those before it went well. The first error stays in `status` and makes the
  // result null.
  int32_t status = IFFOpenWriteContext(*stream, document, kIFFSizeUnknown);
  if (!status) status = IFFBeginGroup(document, "FORM"_4, kIFFSizeUnknown, type, group);
  if (!status) {
    // The writer lives just in this block, so it is gone before the group is ended.
    ObjectStreamWriter objects(group, luggage);
    write(objects);
    status = objects.Status();
  }
  if (!status) status = IFFEndGroup(group);
  // The stream is closed after an error, too, and before the handle is given away. An error in
  // closing also makes the result null.
  const OSErr closed = IFFCloseStream(std::move(stream));
  return status || closed ? nullptr : std::move(stored);
}

}  // namespace

FormError FormLayout::Read(Handle stored, FormLayout& form, bool isProgramForm) {
  form = {};
  form.isProgramForm = isProgramForm;
  // This looks into the handle's own memory, so `stored` must not be null.
  const std::string_view bytes(*stored, static_cast<size_t>(GetHandleSize(stored)));
  if (IsCompactForm(bytes)) return ReadCompactForm(bytes, form);
  // "MROF" is the same mark with its bytes in the opposite order. A form with neither mark is
  // taken for the single-page kind, which has no head to know it by.
  if (!bytes.starts_with("FORM") && !bytes.starts_with("MROF"))
    return ReadSinglePageForm(bytes, form);
  const FormError error = ReadStoredForm(stored, form);
  // Pages 0 and 1 exist even after an error. DrawInheritedForm draws page 1 without asking.
  if (form.LastPage() < 1) form.pages.resize(2);
  return error;
}

OwnedHandle FormLayout::Write() const {
  return WriteDocument("LAYO"_4, {}, [this](ObjectStreamWriter& stream) {
    const FormPropertiesBlock& block = properties;
    stream.Chunk("Vers"_4, [&](FieldSink& chunk) {
      chunk.Word(kStreamVersion);
      chunk.Long(block.userStamp);
    });
    stream.Chunk("KhPr"_4, [&](FieldSink& chunk) {
      chunk.Word(block.horizontalResolution);
      chunk.Word(block.verticalResolution);
      chunk.Bounds(block.paper);
    });
    stream.Chunk("Layr"_4, [&](FieldSink& chunk) { PutLayers(chunk, block); });
    stream.Chunk("Nam#"_4, [this](FieldSink& chunk) {
      for (const int32_t counter : nameCounters) chunk.Long(counter);
    });
    stream.WriteFirstStates();
    stream.Chunk("FLAG"_4, [&](FieldSink& chunk) { PutFlags(chunk, block); });
    // The number of the last page, not the count: a table of three pages writes 2.
    stream.Chunk("PAG#"_4, [this](FieldSink& chunk) { chunk.Word(LastPage()); });
    for (int32_t page = 0; page <= LastPage(); ++page) {
      for (const ObjectRef& object : pages[page]) stream.Write(*object);
      // Comes behind the objects of its page and so closes it: objects of page 0, PAGE 0, objects
      // of page 1, PAGE 1.
      stream.Chunk("PAGE"_4, [&](FieldSink& chunk) { chunk.Word(page); });
    }
  });
}

// A program form has the same look whatever its properties say.
FormTraits FormLayout::Traits() const {
  return {.look = isProgramForm ? kProgramLook : properties.look, .isProgramForm = isProgramForm};
}

// --- Copied objects ---

FormError StoredObjects::Read(Handle stored, StoredObjects& objects) {
  objects = {};
  return ReadStoredObjects(stored, objects);
}

OwnedHandle StoredObjects::Write(const std::vector<ObjectRef>& objects,
                                 const ObjectStreamWriter::Luggage& luggage) {
  return WriteDocument("OBJS"_4, luggage, [&](ObjectStreamWriter& stream) {
    stream.Chunk("Vers"_4, [](FieldSink& chunk) { chunk.Word(kStreamVersion); });
    stream.WriteFirstStates();
    for (const ObjectRef& object : objects) stream.Write(*object);
  });
}

// --- Walks ---

bool ForEachObject(const PageObjects& objects, const std::function<bool(const ObjectRef&)>& visit) {
  // The search stops at the first true, so a visitor that answers true for a group sees neither
  // its members nor anything behind it.
  return std::ranges::any_of(objects, [&](const ObjectRef& object) {
    if (visit(object)) return true;
    if (object->GetRecordKind() != kGroupObject) return false;  // in far less time than the cast
    const auto* group = dynamic_cast<const GroupObject*>(object.get());
    return group && ForEachObject(group->members, visit);
  });
}

bool ForEachObject(const PageTable& pages, const std::function<bool(const ObjectRef&)>& visit) {
  return std::ranges::any_of(pages,
                             [&](const PageObjects& page) { return ForEachObject(page, visit); });
}

namespace {

bool ChangeAll(PageObjects& objects, const std::function<bool(LayoutObject&)>& change) {
  bool isChanged = false;
  for (ObjectRef& object : objects) {
    std::unique_ptr<LayoutObject> next = object->Clone();
    auto* group = dynamic_cast<GroupObject*>(next.get());
    const bool isOther = change(*next);
    // ChangeAll stands first so that the members get their turn even if the group itself was
    // changed. A group is also replaced when just a member was. Otherwise the clone is dropped and
    // the shared original stays, so an edit for which `change` answers false is lost.
    if (!(group && ChangeAll(group->members, change)) && !isOther) continue;
    object = std::move(next);
    isChanged = true;
  }
  return isChanged;
}

}  // namespace

bool ChangeObjects(PageTable& pages, const std::function<bool(LayoutObject&)>& change) {
  bool isChanged = false;
  // `|=` evaluates its right side even if isChanged is true already. With `||` the pages after the
  // first change would be left out.
  for (PageObjects& page : pages) isChanged |= ChangeAll(page, change);
  return isChanged;
}

}  // namespace zv
