/*
 * Keeps a library both as bytes in memory and as a resource file in a private copy made from them.
 * Opening reads the bytes, writes and links the copy and builds the objects from its forms. A
 * change edits the copy, closes it, reads its bytes back and puts them in place of the document;
 * then the copy is opened anew, which rebuilds the objects and ends pointers to them. Undo and
 * redo exchange whole documents the same way, while packing and previews read from the copy.
 */
#include "design/toolkit/objectlib/library_document.h"

#include <unistd.h>

#include <algorithm>
#include <optional>
#include <set>
#include <tuple>
#include <utility>

#include "data/pseudores/lent_structure.h"
#include "data/pseudores/pseudo_res_chain.h"
#include "design/common/design_change.h"
#include "design/common/named_tables.h"
#include "design/common/subform_names.h"
#include "design/toolkit/objectlib/companion_file.h"
#include "design/toolkit/objectlib/library_files.h"
#include "design/toolkit/objectlib/new_library.h"
#include "forms/model/layout/object_properties.h"
#include "net/protocol/resource_types.h"
#include "net/protocol/structure_records.h"
#include "platform/base/bytes.h"
#include "platform/base/text_memory.h"
#include "resources/design/toolkit.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

constexpr ResType kIdentity = "UUID"_4, kFieldNames = "FNam"_4, kMethodTexts = "MTxt"_4;

}  // namespace

OSErr CObjectLibDoc::Create(const FSSpec& document) {
  // Held first, so that a document open for changes elsewhere isn't overwritten. The path tells
  // the two meanings of -1 apart: with a path, there is a document that can't be held; without
  // one, there is none yet and it can be made.
  const int held = HoldDocument(document);
  if (held < 0 && !PathOf(document).empty()) return kErrAccessConflict;
  const OSErr error = WriteNewLibrary(document);
  if (held >= 0) close(held);
  return error;
}

// --- Opening ---

std::unique_ptr<CObjectLibDoc> CObjectLibDoc::Open(const FSSpec& document, OSErr& error,
                                                   LibraryUse use) {
  std::unique_ptr<CObjectLibDoc> library(new CObjectLibDoc(document));
  // The hold comes before reading, so a program that respects it can't store in between. Failing
  // to get it is no error: fLock stays -1 and the library is only read.
  if (use == LibraryUse::kChange) library->fLock = HoldDocument(document);
  std::optional<std::string> bytes = ReadDocument(PathOf(document));
  error = bytes ? library->OpenCopy(std::move(*bytes)) : OSErr{kNotAPseudoResFile};
  return error == 0 ? std::move(library) : nullptr;
}

CObjectLibDoc::~CObjectLibDoc() {
  CloseCopy();
  if (fLock >= 0) close(fLock);
}

// Makes `bytes` the current state. The old copy goes first, and fBytes is set before the new one
// can fail to open, so callers that may want the old state back must keep its bytes themselves.
OSErr CObjectLibDoc::OpenCopy(std::string bytes) {
  CloseCopy();
  fBytes = std::move(bytes);
  fCopyPath = MakePrivateFile(fBytes);
  if (fCopyPath.empty()) return kErrDiskFull;
  auto file = std::make_unique<CPseudoResFile>(SpecOf(fCopyPath), false);
  if (!file->Open(true)) return PseudoResError() ? PseudoResError() : OSErr{kNotAPseudoResFile};
  file->SetKind(kLibraryFileKind);
  const StPseudoResFile before(CurPseudoResFile());
  fFile = &gPseudoResManager.Link(std::move(file));
  ReadObjects();
  return fFormList == 0 ? OSErr{kNotAPseudoResFile} : OSErr{0};
}

// Can run again after itself, as each part is tested and cleared. fBytes stays.
void CObjectLibDoc::CloseCopy() {
  if (fFile) gPseudoResManager.Close(*std::exchange(fFile, nullptr), false);
  if (!fCopyPath.empty()) unlink(fCopyPath.c_str());
  fCopyPath.clear();
  fObjects.clear();
}

namespace {

std::string_view BytesIn(CPseudoResFile& file, ResType type, int16_t id) {
  const Handle stored = file.GetResource({type, id});
  return stored ? BytesOfHandle(stored) : std::string_view();
}

std::vector<FormRecord> ReadEntries(std::string_view list) {
  std::vector<FormRecord> entries;
  ByteReader bytes(list);
  // The count may be larger than what the bytes hold: with a count of 3 and bytes for two entries,
  // the third read fails and two come back.
  for (int32_t left = bytes.Get<FormListRecord>().count; left > 0; --left) {
    const auto entry = bytes.Get<FormRecord>();
    if (!bytes.Ok()) break;
    entries.push_back(entry);
  }
  return entries;
}

}  // namespace

// Libraries have one table, whose forms are the objects.
void CObjectLibDoc::ReadObjects() {
  const StLentStructure lent(fFile->Number());
  fObjects.clear();
  fFormList = 0;
  fIdentity = BytesIn(*fFile, kIdentity, 0);
  // The way to the forms: the first table entry behind the prefs gives the id of the table's
  // definition, and the number after its first four bytes is the id of the list. When the settings
  // are too short, fFormList stays 0, which OpenCopy turns into an error.
  ByteReader settings(BytesIn(*fFile, kStructureType, 0));
  settings.Skip(sizeof(StructurePrefs));
  const int16_t table = settings.Get<TableEntry>().definition;
  if (!settings.Ok()) return;
  ByteReader definition(BytesIn(*fFile, kTableType, table));
  definition.Skip(4);
  fFormList = definition.S16();
  for (const FormRecord& entry : ReadEntries(BytesIn(*fFile, kTableFormsType, fFormList)))
    ReadForm(entry);
  const CompanionFile companion(fDocument);
  for (LibraryObject& object : fObjects)
    if (companion.IsOpen()) TakeAssets(companion.Read(object.parts)).Apply(object.parts);
}

namespace {

bool HasMethods(const std::vector<ObjectRef>& objects) {
  return ForEachObject(objects, [](const ObjectRef& object) {
    return std::ranges::any_of(object->GetMethods(), [](int16_t id) { return id > 0; });
  });
}

// Whose fields and tables have names beside their form. In this order: older libraries have those
// of fields alone.
constexpr FormObjectKind kNamedKinds[] = {kFieldObject, kSubformObject};

// Calls for each of them, in the order of the names.
void ForEachNamed(const std::vector<ObjectRef>& objects,
                  const std::function<void(const LayoutObject&)>& visit) {
  // One walk for each kind: the parts field A, table T, field B are visited as A, B, T. Reading
  // and writing the names must share this order, since they are stored without keys.
  for (const FormObjectKind kind : kNamedKinds)
    ForEachObject(objects, [&](const ObjectRef& object) {
      if (object->GetRecordKind() == kind) visit(*object);
      return false;
    });
}

// The names that are stored beside a form.
std::vector<StoredObjects::Luggage> ReadFieldNames(const std::vector<ObjectRef>& objects,
                                                   std::string_view stored) {
  std::vector<StoredObjects::Luggage> names;
  ByteReader bytes(stored);
  ForEachNamed(objects, [&](const LayoutObject& object) {
    // Read before it is tested, so an empty name still uses up its place and the next object gets
    // its own.
    const std::string name(bytes.PString());
    if (!name.empty()) names.push_back({object.key, name});
  });
  return names;
}

}  // namespace

void CObjectLibDoc::ReadForm(const FormRecord& entry) {
  const Handle stored = fFile->GetResource({kFormType, entry.id});
  FormLayout form;
  if (!stored || FormLayout::Read(stored, form) == FormError::kDamaged) return;
  LibraryObject object{.name = entry.name.View(), .id = entry.id, .parts = form.pages[1]};
  object.fields = ReadFieldNames(object.parts, BytesIn(*fFile, kFieldNames, entry.id));
  object.hasMethods = HasMethods(object.parts);
  // Forms without parts don't become objects, nor do those with methods while the library is only
  // read. Places in fObjects can therefore differ from those in the list of forms, which is why
  // changes go by id.
  if (!object.parts.empty() && (IsWritable() || !object.hasMethods))
    fObjects.push_back(std::move(object));
}

// --- Taking out ---

ObjectParcel CObjectLibDoc::Pack(const LibraryObject& object) const {
  const StLentStructure lent(fFile->Number());
  const auto method = [this](int16_t id) { return std::string(BytesIn(*fFile, kCodeType, id)); };
  const auto field = [&](const LayoutObject& part) {
    const auto named = std::ranges::find(object.fields, part.key, &StoredObjects::Luggage::object);
    return named == object.fields.end() ? std::string() : named->bytes;
  };
  const OwnedHandle stored =
      StoredObjects::Write(object.parts, {.methods = method, .fields = field});
  if (!stored) return {};
  return {std::string(BytesOfHandle(stored.get())), CollectAssets(object.parts),
          std::string(BytesIn(*fFile, kMethodTexts, object.id))};
}

namespace {

// Fields and tables as this database has them.
ObjectRef ForPreview(const ObjectRef& part, const LibraryObject& object) {
  std::shared_ptr<LayoutObject> shown = part->Clone();
  if (auto* group = dynamic_cast<GroupObject*>(shown.get()))
    for (ObjectRef& member : group->members) member = ForPreview(member, object);
  const auto named = std::ranges::find(object.fields, part->key, &StoredObjects::Luggage::object);
  if (named == object.fields.end()) return shown;
  if (auto* subform = dynamic_cast<SubFormObject*>(shown.get()))
    TakeSubformSource(*subform, named->bytes, {});
  if (auto* field = dynamic_cast<FieldObject*>(shown.get()))
    if (FindObjectProperty(kFieldProperty)->set(*field, named->bytes, {}) != PropertyFault::kNone)
      field->fieldNumber = 0;
  return shown;
}

}  // namespace

OwnedHandle CObjectLibDoc::DrawPreview(const LibraryObject& object) const {
  const StLentStructure lent(fFile->Number());
  std::vector<ObjectRef> shown;
  for (const ObjectRef& part : object.parts) shown.push_back(ForPreview(part, object));
  return DrawObjects(shown, {});
}

// --- Changing ---

// Our lock keeps off this program alone. True: it is another document now, which can be read.
bool CObjectLibDoc::FollowDocument() {
  std::optional<std::string> now = ReadDocument(PathOf(fDocument));
  if (!IsWritable() || !now || *now == fBytes) return false;
  // Kept because OpenCopy overwrites fBytes. If the new document can't be opened, the old state is
  // opened again and the answer is false.
  std::string before = fBytes;
  if (OpenCopy(std::move(*now)) != 0) {
    std::ignore = OpenCopy(std::move(before));
    return false;
  }
  // Each step holds a whole earlier document, and undoing one would now overwrite the other
  // document with it.
  fSteps.Clear();
  // The lock belongs to the open file, not to its name. It is given up before the next is taken,
  // since a second descriptor for the same file would be refused while the first has it. If that
  // fails, -1 leaves the library only read.
  close(fLock);
  fLock = HoldDocument(fDocument);
  return true;
}

// Holds the document as it was, or will be again.
class CObjectLibDoc::Step final : public UndoStep {
 public:
  Step(CObjectLibDoc& library, std::string other) : fLibrary(library), fOther(std::move(other)) {}

  // Serves undo and redo alike. With B as the document and A in the step, A is stored and the step
  // keeps B, so the next exchange brings B back. After an error the step still has A, and
  // fStepError carries the error to Undo or Redo.
  Outcome Exchange() override {
    std::string now = fLibrary.fBytes;
    fLibrary.fStepError = fLibrary.Replace(fOther);
    if (fLibrary.fStepError != 0) return kNotNow;
    fOther = std::move(now);
    return kDone;
  }
  size_t GetSize() const override { return sizeof *this + fOther.size(); }

 private:
  CObjectLibDoc& fLibrary;
  std::string fOther;
};

OSErr CObjectLibDoc::Undo() {
  if (FollowDocument()) return kErrBusy;
  // Without a step to undo, Exchange isn't called, and the error of an earlier one must not come
  // back.
  fStepError = 0;
  fSteps.Undo();
  return fStepError;
}
OSErr CObjectLibDoc::Redo() {
  if (FollowDocument()) return kErrBusy;
  fStepError = 0;
  fSteps.Redo();
  return fStepError;
}

// All of it, or nothing.
OSErr CObjectLibDoc::Replace(std::string bytes) {
  const OSErr error = ReplaceDocument(fDocument, bytes);
  if (error == 0) {  // another document now
    close(fLock);
    fLock = HoldDocument(fDocument);
  }
  const OSErr reopened = OpenCopy(error == 0 ? std::move(bytes) : std::string(fBytes));
  return error ? error : reopened;
}

// Runs `change` on the resources of the copy, then makes the copy the document. When `change`
// fails, the copy is opened again from the bytes before, so half of a change doesn't stay. When
// all goes well, those bytes become the undo step called `name`.
template <class Change>
OSErr CObjectLibDoc::Store(TextId name, const Change& change) {
  if (!IsWritable() || !fFile) return kErrReadOnly;
  OSErr error = 0;
  {
    const StLentStructure lent(fFile->Number());
    error = change();
  }
  // Taken before Replace sets fBytes: for the way back after an error, or for the undo step.
  std::string before = fBytes;
  if (error == 0) {
    // Writes the copy, so that reading its path gives the changed bytes.
    fFile->Close(true);
    std::optional<std::string> bytes = ReadDocument(fCopyPath);
    if (!bytes)
      error = kErrDiskFull;
    else if ((error = Replace(std::move(*bytes))) != 0)
      return error;
  }
  if (error != 0)
    std::ignore = OpenCopy(before);
  else
    fSteps.Add(GetIndexedString(name).View(), std::make_unique<Step>(*this, std::move(before)));
  return error;
}

OSErr CObjectLibDoc::ChangeEntries(const std::function<OSErr(std::vector<FormRecord>&)>& change) {
  // `change` must work on the vector alone, because the head is read from `stored` again after it.
  // The head keeps its other values, and its count becomes the number of entries that are written.
  // An error of `change` leaves the list as it was.
  const std::string_view stored = BytesIn(*fFile, kTableFormsType, fFormList);
  std::vector<FormRecord> entries = ReadEntries(stored);
  if (const OSErr error = change(entries)) return error;
  auto head = ByteReader(stored).Get<FormListRecord>();
  head.count = static_cast<int16_t>(entries.size());
  ByteWriter out;
  out.Put(head);
  for (const FormRecord& entry : entries) out.Put(entry);
  return fFile->AddResourceData(out.View(), {kTableFormsType, fFormList}) ? OSErr{0}
                                                                          : PseudoResError();
}

namespace {

// Objects as they are stored here: with the numbers that their methods get.
class Storing {
 public:
  Storing(CPseudoResFile& file, const StoredObjects& objects) : fFile(file), fObjects(objects) {}

  ObjectRef Store(const ObjectRef& object) {
    std::shared_ptr<LayoutObject> stored = object->Clone();
    if (auto* group = dynamic_cast<GroupObject*>(stored.get()))
      for (ObjectRef& member : group->members) member = Store(member);
    std::vector<int16_t> methods = stored->GetMethods();
    const auto end = fObjects.methods.end();
    // The codes of an object lie under its key in the order of its methods, so the search goes on
    // behind the one that was taken last. With the methods 5, 0, 7 and two codes, the first code
    // replaces 5, the second replaces 7, and 0 takes none. A method without a code becomes 0.
    auto code = fObjects.methods.begin();
    for (int16_t& id : methods) {
      if (id == 0) continue;
      code = std::find_if(code, end, [&](const auto& item) { return item.object == object->key; });
      id = code == end ? int16_t{0} : Add(code++->bytes);
    }
    if (!methods.empty()) stored->SetMethods(methods);
    return stored;
  }

 private:
  int16_t Add(std::string_view code) {
    const int16_t id = fFile.UniqueID(kCodeType);
    return id != 0 && fFile.AddResourceData(code, {kCodeType, id}) ? id : int16_t{0};
  }

  CPseudoResFile& fFile;
  const StoredObjects& fObjects;
};

std::string WriteFieldNames(const StoredObjects& objects) {
  ByteWriter out;
  ForEachNamed(objects.objects, [&](const LayoutObject& object) {
    const auto named =
        std::ranges::find(objects.fieldNames, object.key, &StoredObjects::Luggage::object);
    out.PString(named == objects.fieldNames.end() ? std::string() : named->bytes);
  });
  return std::string(out.View());
}

}  // namespace

OSErr CObjectLibDoc::AddForm(const ObjectParcel& parcel) {
  const auto objects = Unpack(parcel);
  if (!objects || objects->objects.empty()) return kNotAPseudoResFile;
  // The lowest free id: with 1, 2 and 4 taken it is 3.
  int16_t id = 1;
  while (fFile->FindEntry({kFormType, id})) ++id;
  Storing storing(*fFile, *objects);
  FormLayout form;
  for (const ObjectRef& object : objects->objects) form.pages[1].push_back(storing.Store(object));
  const OwnedHandle stored = form.Write();
  // What was added before a failure isn't taken out here: Store drops it with the copy.
  if (!stored || !fFile->AddResourceData(BytesOfHandle(stored.get()), {kFormType, id}) ||
      !fFile->AddResourceData(WriteFieldNames(*objects), {kFieldNames, id}) ||
      (!parcel.methods.empty() && !fFile->AddResourceData(parcel.methods, {kMethodTexts, id})))
    return PseudoResError() ? PseudoResError() : kErrDiskFull;
  return ChangeEntries([&](std::vector<FormRecord>& entries) {
    const std::string name = TextOf(kNewLibraryObjectText) + " " + std::to_string(id);
    entries.push_back(NewLibraryEntry(name, id));
    return OSErr{0};
  });
}

OSErr CObjectLibDoc::Add(const ObjectParcel& parcel) {
  // The answer doesn't matter here: a parcel names no object of the library, so it can go into
  // whichever document is there now. Remove and Rename got their id from the old one and stop.
  FollowDocument();
  return Store(kAddObjectStepText, [&] { return AddForm(parcel); });
}

// What no other object names any more goes, too.
OSErr CObjectLibDoc::Remove(int16_t id) {
  if (FollowDocument()) return kErrBusy;
  const auto removed = std::ranges::find(fObjects, id, &LibraryObject::id);
  if (removed == fObjects.end()) return kPseudoResNotFound;
  return Store(kDeleteObjectStepText, [&] {
    // Collected while the object is still here. It must be erased before ForgetUnused runs, or its
    // own references would count as used.
    const std::vector<ObjectAsset> named = CollectAssets(removed->parts).assets;
    ForEachObject(removed->parts, [&](const ObjectRef& part) {
      for (const int16_t method : part->GetMethods())
        if (method != 0) fFile->Forget({kCodeType, method});
      return false;
    });
    fFile->Forget({kFormType, id});
    fFile->Forget({kFieldNames, id});
    fFile->Forget({kMethodTexts, id});
    fObjects.erase(removed);
    ForgetUnused(named);
    return ChangeEntries([id](std::vector<FormRecord>& entries) {
      std::erase_if(entries, [id](const FormRecord& entry) { return entry.id == id; });
      return OSErr{0};
    });
  });
}

void CObjectLibDoc::ForgetUnused(const std::vector<ObjectAsset>& candidates) {
  std::set<ObjectReference> used;
  for (const LibraryObject& object : fObjects)
    for (const ObjectAsset& asset : CollectAssets(object.parts).assets)
      used.insert(asset.reference);
  DesignChange change({}, nullptr);
  OSErr error = 0;
  for (const auto& [reference, name, bytes, settings] : candidates) {
    const NamedTable* table = TableOfAssets(reference.type);
    if (used.contains(reference) || !table || error != 0) continue;
    error = RemoveNamedEntry(change, *table, {.id = reference.id, .name = name, .bytes = {}});
    // Styles and formats are nothing but entries of their table. For the other kinds a resource
    // with the same id goes as well.
    const bool isEntryAlone = reference.type == kStylesType || reference.type == kFormatsType;
    if (!isEntryAlone) fFile->Forget({reference.type, reference.id});
    fFile->Forget({kPictureSettingsType, reference.id});
  }
  change.Finish(error == kPseudoResNotFound ? OSErr{0} : error);
}

OSErr CObjectLibDoc::Rename(int16_t id, PView name) {
  if (FollowDocument()) return kErrBusy;
  return Store(kRenameObjectStepText, [&] {
    return ChangeEntries([&](std::vector<FormRecord>& entries) {
      // Of a name with 40 characters the first 31 are stored, as many as the name of a
      // LibraryObject holds. An id that isn't in the list changes no entry.
      for (FormRecord& entry : entries)
        if (entry.id == id) entry.name = name.substr(0, 31);
      return OSErr{0};
    });
  });
}

}  // namespace zv
