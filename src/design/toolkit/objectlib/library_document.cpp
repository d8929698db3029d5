#include "design/toolkit/objectlib/library_document.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <optional>
#include <set>
#include <tuple>
#include <utility>

#include "data/pseudores/lent_structure.h"
#include "data/pseudores/pseudo_res_chain.h"
#include "design/common/design_change.h"
#include "design/common/named_tables.h"
#include "forms/model/layout/object_properties.h"
#include "net/protocol/structure_records.h"
#include "platform/base/bytes.h"
#include "platform/base/numbers.h"
#include "platform/base/text_memory.h"
#include "platform/files/catalog.h"
#include "platform/files/resources.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/password_scrambling.h"
#include "toolbox/system/files/fork_replacer.h"
#include "toolbox/system/files/spec_files.h"

namespace zv {
namespace {

constexpr OSType kDocumentType = "ZvLB"_4, kDocumentCreator = "ZvIN"_4;
constexpr ResType kForm = "FOZv"_4, kFormList = "TFZv"_4, kMethod = "CCZv"_4, kIdentity = "UUID"_4,
                  kFieldNames = "FNam"_4;

// --- Files ---

std::string PathOf(const FSSpec& document) {
  FSRef item;
  std::string path;
  return FSpMakeFSRef(document, &item) == 0 && FSRefMakePath(item, &path) == 0 ? path : "";
}

FSSpec SpecOf(const std::string& path) {
  FSRef item;
  FSSpec spec;
  if (FSPathMakeRef(path, &item) == 0) FSGetCatalogInfo(item, kCatNone, nullptr, nullptr, &spec);
  return spec;
}

// Nothing: there is no such document, or none that could be a library.
std::optional<std::string> ReadBytes(const std::string& path) {
  std::error_code error;
  if (!std::filesystem::is_regular_file(path, error)) return {};
  const uintmax_t size = std::filesystem::file_size(path, error);
  if (error || size > INT32_MAX) return {};
  std::string bytes(size, '\0');
  std::ifstream file(path, std::ios::binary);
  if (!file.read(bytes.data(), static_cast<std::streamsize>(size))) return {};
  return bytes;
}

// Of the user alone. Empty: there is no room.
std::string MakePrivateFile(std::string_view bytes) {
  std::error_code none;
  std::string path = (std::filesystem::temp_directory_path(none) / "library-XXXXXX").string();
  const int file = mkstemp(path.data());
  if (file < 0) return {};
  close(file);
  std::ofstream written(path, std::ios::binary | std::ios::trunc);
  written.write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
  written.close();
  if (written) return path;
  unlink(path.c_str());
  return {};
}

// Who changes a document holds it open. -1: it may not be written, or another program does. The
// system gives it back when the program dies.
int HoldDocument(const FSSpec& document) {
  const std::string path = PathOf(document);
  if (access(path.c_str(), W_OK) != 0) return -1;
  const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0 || flock(file, LOCK_EX | LOCK_NB) == 0) return file;
  close(file);
  return -1;
}

OSErr ReplaceDocument(const FSSpec& document, std::string_view bytes) {
  const PStr<63> name = PView(document.name);
  return ReplaceFork({.volume = document.vRefNum,
                      .folder = document.parID,
                      .path = name,
                      .type = kDocumentType,
                      .creator = kDocumentCreator},
                     bytes);
}

// --- A new one ---

constexpr int16_t kTableId = 1, kFormListId = 1;
constexpr size_t kSettingsSize = 3648;

std::string FirstSettings() {
  constexpr int32_t kSaveInterval = 54000;
  constexpr int16_t kPort = 8080;
  StructurePrefs settings{};
  settings.tableCount = int16_t{1};
  settings.options[0] = 0x11;
  settings.options[1] = 0x0E;
  settings.kind = settings.version = 15;
  settings.check = kStructureCheck;
  beRect none;
  none = Rect{0, 0, -1, -1};
  settings.mainWindow = settings.tableWindow = settings.toolWindow = none;
  settings.designWindows[0] = settings.designWindows[1] = none;
  settings.saveInterval = kSaveInterval;
  settings.port = kPort;
  settings.sortsUsers = 1;
  settings.startsOldMethods = settings.dialogLook = settings.defaultLook = 1;
  std::ranges::fill(settings.filler4, uint8_t{1});
  TableEntry table{};
  table.definition = kTableId;
  ByteWriter out;
  out.Put(settings);
  out.Put(table);
  out.Zeros(kSettingsSize - out.Size());
  return std::string(out.View());
}

std::string FirstTable() {
  ByteWriter out;
  out.Zeros(4);
  out.U16(kFormListId);
  out.Zeros(90);
  return std::string(out.View());
}

std::string TableName() {
  ByteWriter out;
  out.PStringSlot("Table1", 32);
  return std::string(out.View());
}

std::string NewIdentity() {
  constexpr size_t kSize = 16;
  constexpr uint8_t kRandomVersion = 0x40, kVariant = 0x80;
  std::string identity(kSize, '\0');
  SecureRandom(identity.data(), identity.size());
  identity[6] = static_cast<char>((identity[6] & 0x0F) | kRandomVersion);
  identity[8] = static_cast<char>((identity[8] & 0x3F) | kVariant);
  return identity;
}

std::string ProgramInformation() {
  const Handle stored = GetResource("INZv"_4, 1);
  return std::string(stored ? BytesOfHandle(stored) : std::string_view());
}

// Where the settings that each form has lie in its entry.
FormRecord NewEntry(PView name, int16_t form) {
  constexpr std::pair<size_t, int16_t> kUsual[] = {
      {48, 100},  {172, 10},  {174, 10}, {176, 12}, {178, 1},  {182, 1},  {184, 1},
      {188, 100}, {190, 100}, {218, 1},  {222, 10}, {224, 20}, {226, 30}, {228, 40}};
  constexpr uint8_t kFlags = 0x26;
  FormRecord entry{};
  char* const bytes = reinterpret_cast<char*>(&entry);
  for (const auto& [place, value] : kUsual) {
    be16 stored;
    stored = value;
    std::memcpy(bytes + place, &stored, sizeof stored);
  }
  entry.name = name;
  entry.id = form;
  entry.flags = kFlags;
  entry.redrawsHighlight = 1;
  return entry;
}

}  // namespace

OSErr CObjectLibDoc::Create(const FSSpec& document) {
  const int held = HoldDocument(document);
  if (held < 0 && !PathOf(document).empty()) return kErrAccessConflict;
  const OSErr error = WriteNew(document);
  if (held >= 0) close(held);
  return error;
}

OSErr CObjectLibDoc::WriteNew(const FSSpec& document) {
  const std::string zeros(50, '\0'), two(2, '\0');
  std::string nobody(4, '\0');
  ScramblePasswordBlock(nobody);
  const std::pair<PseudoResKey, std::string> parts[] = {
      {{"INZv"_4, 0}, ProgramInformation()},
      {{"PRZv"_4, 0}, FirstSettings()},
      {{"FIZv"_4, kTableId}, FirstTable()},
      {{kFormList, kFormListId}, std::string(sizeof(FormListRecord), '\0')},
      {{"WNZv"_4, 0}, TableName()},
      {{"TPZv"_4, 0}, two},
      {{"LIBA"_4, 0}, two},
      {{"LEZv"_4, 0}, zeros},
      {{"LiHe"_4, 0}, two},
      {{"PAZv"_4, 0}, nobody},
      {{"PAZv"_4, 1}, nobody},
      {{kIdentity, 0}, NewIdentity()}};
  const std::string path = MakePrivateFile({});
  if (path.empty()) return kErrDiskFull;
  const FSSpec place = SpecOf(path);
  unlink(path.c_str());
  CPseudoResFile file(place, false);
  bool isWritten = file.Create(kDocumentCreator, kDocumentType);
  for (const auto& [key, bytes] : parts)
    isWritten = isWritten && (bytes.empty() || file.AddResourceData(bytes, key));
  const OSErr error = isWritten ? OSErr{0} : PseudoResError();
  file.Close(true);
  const std::optional<std::string> bytes = ReadBytes(path);
  unlink(path.c_str());
  if (error != 0) return error;
  return bytes ? ReplaceDocument(document, *bytes) : kErrDiskFull;
}

// --- Opening ---

std::unique_ptr<CObjectLibDoc> CObjectLibDoc::Open(const FSSpec& document, OSErr& error,
                                                   LibraryUse use) {
  std::unique_ptr<CObjectLibDoc> library(new CObjectLibDoc(document));
  if (use == LibraryUse::kChange) library->fLock = HoldDocument(document);
  std::optional<std::string> bytes = ReadBytes(PathOf(document));
  error = bytes ? library->OpenCopy(std::move(*bytes)) : OSErr{kNotAPseudoResFile};
  return error == 0 ? std::move(library) : nullptr;
}

CObjectLibDoc::~CObjectLibDoc() {
  CloseCopy();
  if (fLock >= 0) close(fLock);
}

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
  for (int32_t left = bytes.Get<FormListRecord>().count; left > 0; --left) {
    const auto entry = bytes.Get<FormRecord>();
    if (!bytes.Ok()) break;
    entries.push_back(entry);
  }
  return entries;
}

}  // namespace

namespace {

// The resource file that older libraries have beside them: the fork of the document, or "Parts.RSR"
// beside "Parts.ZIL". Their objects name texts and pictures in there.
class Companion {
 public:
  explicit Companion(const FSSpec& document) : fBefore(CurResFile()) {
    std::string name(PView(document.name));
    const size_t end = name.rfind('.');
    constexpr size_t kLongestExtension = 4;
    if (end != std::string::npos && name.size() - end <= kLongestExtension) name.resize(end);
    FSSpec beside;
    fFile = FSpOpenResFile(document, kPermRead);
    if (fFile == -1 &&
        FSMakeFSSpec(document.vRefNum, document.parID, PStr<255>(name + ".RSR"), &beside) == 0)
      fFile = OpenResourceForkOfFile(beside, kPermRead);
  }
  ~Companion() {
    if (fFile != -1) CloseResFile(fFile);
    UseResFile(fBefore);
  }
  Companion(const Companion&) = delete;
  Companion& operator=(const Companion&) = delete;

  bool IsOpen() const { return fFile != -1; }

  // What of it the objects name.
  ObjectAssets Read(const std::vector<ObjectRef>& objects) const {
    ObjectAssets found;
    UseResFile(fFile);
    for (const ObjectReference& named : ListReferences(objects)) {
      ObjectAsset asset{.reference = named, .name = {}, .bytes = {}, .settings = {}};
      if (named.type == "STR#"_4 && Get1Resource(named.type, named.id)) {
        Str255 text;
        GetIndString(text, named.id, named.item);
        asset.bytes = PView(text);
      } else if (named.isInFile) {
        if (const Handle picture = Get1Resource(named.type, named.id))
          asset.bytes = BytesOfHandle(picture);
      }
      if (!asset.bytes.empty()) found.assets.push_back(std::move(asset));
    }
    return found;
  }

 private:
  const int16_t fBefore;
  int16_t fFile = -1;
};

}  // namespace

// Libraries have one table, whose forms are the objects.
void CObjectLibDoc::ReadObjects() {
  const StLentStructure lent(fFile->Number());
  fObjects.clear();
  fFormList = 0;
  fIdentity = BytesIn(*fFile, kIdentity, 0);
  ByteReader settings(BytesIn(*fFile, "PRZv"_4, 0));
  settings.Skip(sizeof(StructurePrefs));
  const int16_t table = settings.Get<TableEntry>().definition;
  if (!settings.Ok()) return;
  ByteReader definition(BytesIn(*fFile, "FIZv"_4, table));
  definition.Skip(4);
  fFormList = definition.S16();
  for (const FormRecord& entry : ReadEntries(BytesIn(*fFile, kFormList, fFormList)))
    ReadForm(entry);
  const Companion companion(fDocument);
  for (LibraryObject& object : fObjects)
    if (companion.IsOpen()) TakeAssets(companion.Read(object.parts)).Apply(object.parts);
}

namespace {

bool HasMethods(const std::vector<ObjectRef>& objects) {
  return ForEachObject(objects, [](const ObjectRef& object) {
    return std::ranges::any_of(object->GetMethods(), [](int16_t id) { return id > 0; });
  });
}

// The names that are stored beside a form, one for each field that it shows.
std::vector<StoredObjects::Luggage> ReadFieldNames(const std::vector<ObjectRef>& objects,
                                                   std::string_view stored) {
  std::vector<StoredObjects::Luggage> names;
  ByteReader bytes(stored);
  ForEachObject(objects, [&](const ObjectRef& object) {
    if (object->GetRecordKind() != kFieldObject) return false;
    const std::string name(bytes.PString());
    if (!name.empty()) names.push_back({object->key, name});
    return false;
  });
  return names;
}

}  // namespace

void CObjectLibDoc::ReadForm(const FormRecord& entry) {
  const Handle stored = fFile->GetResource({kForm, entry.id});
  FormLayout form;
  if (!stored || FormLayout::Read(stored, form) == FormError::kDamaged) return;
  LibraryObject object{.name = entry.name.View(), .id = entry.id, .parts = form.pages[1]};
  object.fields = ReadFieldNames(object.parts, BytesIn(*fFile, kFieldNames, entry.id));
  object.hasMethods = HasMethods(object.parts);
  if (!object.parts.empty() && (IsWritable() || !object.hasMethods))
    fObjects.push_back(std::move(object));
}

// --- Taking out ---

ObjectParcel CObjectLibDoc::Pack(const LibraryObject& object) const {
  const StLentStructure lent(fFile->Number());
  const auto method = [this](int16_t id) { return std::string(BytesIn(*fFile, kMethod, id)); };
  const auto field = [&](const LayoutObject& part) {
    const auto named = std::ranges::find(object.fields, part.key, &StoredObjects::Luggage::object);
    return named == object.fields.end() ? std::string() : named->bytes;
  };
  const OwnedHandle stored =
      StoredObjects::Write(object.parts, {.methods = method, .fields = field});
  if (!stored) return {};
  return {std::string(BytesOfHandle(stored.get())), CollectAssets(object.parts)};
}

namespace {

// Fields as this database has them.
ObjectRef ForPreview(const ObjectRef& part, const LibraryObject& object) {
  std::shared_ptr<LayoutObject> shown = part->Clone();
  if (auto* group = dynamic_cast<GroupObject*>(shown.get()))
    for (ObjectRef& member : group->members) member = ForPreview(member, object);
  const auto named = std::ranges::find(object.fields, part->key, &StoredObjects::Luggage::object);
  if (auto* field = dynamic_cast<FieldObject*>(shown.get()); field && named != object.fields.end())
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

// Holds the document as it was, or will be again.
class CObjectLibDoc::Step final : public UndoStep {
 public:
  Step(CObjectLibDoc& library, std::string other) : fLibrary(library), fOther(std::move(other)) {}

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
  fStepError = 0;
  fSteps.Undo();
  return fStepError;
}
OSErr CObjectLibDoc::Redo() {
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

template <class Change>
OSErr CObjectLibDoc::Store(StepName name, const Change& change) {
  constexpr int16_t kTexts = 600;
  if (!IsWritable() || !fFile) return kErrReadOnly;
  OSErr error = 0;
  {
    const StLentStructure lent(fFile->Number());
    error = change();
  }
  std::string before = fBytes;
  if (error == 0) {
    fFile->Close(true);
    std::optional<std::string> bytes = ReadBytes(fCopyPath);
    if (!bytes)
      error = kErrDiskFull;
    else if ((error = Replace(std::move(*bytes))) != 0)
      return error;
  }
  if (error != 0)
    std::ignore = OpenCopy(before);
  else
    fSteps.Add(GetIndexedString(kTexts, name).View(),
               std::make_unique<Step>(*this, std::move(before)));
  return error;
}

OSErr CObjectLibDoc::ChangeEntries(const std::function<OSErr(std::vector<FormRecord>&)>& change) {
  const std::string_view stored = BytesIn(*fFile, kFormList, fFormList);
  std::vector<FormRecord> entries = ReadEntries(stored);
  if (const OSErr error = change(entries)) return error;
  auto head = ByteReader(stored).Get<FormListRecord>();
  head.count = static_cast<int16_t>(entries.size());
  ByteWriter out;
  out.Put(head);
  for (const FormRecord& entry : entries) out.Put(entry);
  return fFile->AddResourceData(out.View(), {kFormList, fFormList}) ? OSErr{0} : PseudoResError();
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
    const int16_t id = fFile.UniqueID(kMethod);
    return id != 0 && fFile.AddResourceData(code, {kMethod, id}) ? id : int16_t{0};
  }

  CPseudoResFile& fFile;
  const StoredObjects& fObjects;
};

std::string WriteFieldNames(const StoredObjects& objects) {
  ByteWriter out;
  ForEachObject(objects.objects, [&](const ObjectRef& object) {
    if (object->GetRecordKind() != kFieldObject) return false;
    const auto named =
        std::ranges::find(objects.fieldNames, object->key, &StoredObjects::Luggage::object);
    out.PString(named == objects.fieldNames.end() ? std::string() : named->bytes);
    return false;
  });
  return std::string(out.View());
}

}  // namespace

OSErr CObjectLibDoc::AddForm(const ObjectParcel& parcel) {
  constexpr int16_t kTexts = 600, kNameOfNew = 7;
  const auto objects = Unpack(parcel);
  if (!objects || objects->objects.empty()) return kNotAPseudoResFile;
  int16_t id = 1;
  while (fFile->FindEntry({kForm, id})) ++id;
  Storing storing(*fFile, *objects);
  FormLayout form;
  for (const ObjectRef& object : objects->objects) form.pages[1].push_back(storing.Store(object));
  const OwnedHandle stored = form.Write();
  if (!stored || !fFile->AddResourceData(BytesOfHandle(stored.get()), {kForm, id}) ||
      !fFile->AddResourceData(WriteFieldNames(*objects), {kFieldNames, id}))
    return PseudoResError() ? PseudoResError() : kErrDiskFull;
  return ChangeEntries([&](std::vector<FormRecord>& entries) {
    const std::string name =
        std::string(GetIndexedString(kTexts, kNameOfNew).View()) + " " + std::to_string(id);
    entries.push_back(NewEntry(name, id));
    return OSErr{0};
  });
}

OSErr CObjectLibDoc::Add(const ObjectParcel& parcel) {
  return Store(kAddStep, [&] { return AddForm(parcel); });
}

// What no other object names any more goes, too.
OSErr CObjectLibDoc::Remove(int16_t id) {
  const auto removed = std::ranges::find(fObjects, id, &LibraryObject::id);
  if (removed == fObjects.end()) return kPseudoResNotFound;
  return Store(kDeleteStep, [&] {
    std::vector<ObjectReference> named;
    for (const ObjectAsset& asset : CollectAssets(removed->parts).assets)
      named.push_back(asset.reference);
    ForEachObject(removed->parts, [&](const ObjectRef& part) {
      for (const int16_t method : part->GetMethods())
        if (method != 0) fFile->Forget({kMethod, method});
      return false;
    });
    fFile->Forget({kForm, id});
    fFile->Forget({kFieldNames, id});
    fObjects.erase(removed);
    ForgetUnused(named);
    return ChangeEntries([id](std::vector<FormRecord>& entries) {
      std::erase_if(entries, [id](const FormRecord& entry) { return entry.id == id; });
      return OSErr{0};
    });
  });
}

void CObjectLibDoc::ForgetUnused(const std::vector<ObjectReference>& candidates) {
  std::set<ObjectReference> used;
  for (const LibraryObject& object : fObjects)
    for (const ObjectAsset& asset : CollectAssets(object.parts).assets)
      used.insert(asset.reference);
  DesignChange change({}, nullptr);
  OSErr error = 0;
  for (const ObjectReference& reference : candidates) {
    const NamedTable* table = TableOfAssets(reference.type);
    if (used.contains(reference) || !table || error != 0) continue;
    error = RemoveNamedEntry(change, *table, {.id = reference.id, .name = {}, .bytes = {}});
    if (reference.type != kStyleTable.type) fFile->Forget({reference.type, reference.id});
    fFile->Forget({"PIWZ"_4, reference.id});
  }
  change.Finish(error == kPseudoResNotFound ? OSErr{0} : error);
}

OSErr CObjectLibDoc::Rename(int16_t id, PView name) {
  return Store(kRenameStep, [&] {
    return ChangeEntries([&](std::vector<FormRecord>& entries) {
      for (FormRecord& entry : entries)
        if (entry.id == id) entry.name = name.substr(0, 31);
      return OSErr{0};
    });
  });
}

}  // namespace zv
