/*
 * Reads a stored stream of IFF chunks into either a form with its pages or a list of copied
 * objects. The parser calls Form for the outermost group and again for each group of members, and
 * every other chunk passes through ReadChunk in stored order. That order matters: chunks with
 * shared state come before the objects that use it, and chunks that extend an object come after
 * it. Finished objects gather in fList until the end of a page, a group or the stream takes them.
 * Damage ends the reading but leaves in the form what was read until then, and Outcome turns what
 * happened into one error.
 */
#include "forms/model/layout/layout_reader.h"

#include <algorithm>
#include <utility>

#include "forms/model/layout/text_styles.h"
#include "forms/model/records/area_settings.h"
#include "iff/iff_chunks.h"
#include "net/protocol/resource_types.h"

namespace zv {
namespace {

// The outermost group counts too, so groups of objects can nest 62 deep. Each level costs a
// recursion through Form, ReadMembers and ReadChunks.
constexpr int kMaxNesting = 63;
constexpr int kLongestName = 31;

class LayoutReader final : public IFFClientFrame {
 public:
  // One of them: what it reads.
  LayoutReader(int32_t size, FormLayout* form, StoredObjects* objects)
      : fSize(size), fForm(form), fObjects(objects) {
    fState.isProgramForm = form && form->isProgramForm;
  }

  // Groups of another type are passed over with kIFFContinue. If the expected one never comes,
  // fIsWhole stays false and Outcome reports damage.
  int32_t Form(IFFContext& context) override;
  FormError Outcome(int32_t status) const;

 private:
  int32_t ReadMembers(IFFContext& group);
  int32_t ReadChunks(IFFContext& group);
  void ReadChunk(int32_t id, ByteReader& chunk);
  bool ReadSettings(int32_t id, ByteReader& chunk);

  void ReadVersion(ByteReader& chunk);
  void ReadPrinter(ByteReader& chunk);
  void ReadLayers(ByteReader& chunk);
  void ReadCounters(ByteReader& chunk);
  void ReadFlags(ByteReader& chunk);
  void ReadSizeRule(ByteReader& chunk);
  void ReadPageCount(ByteReader& chunk);
  void EndPage(ByteReader& chunk);

  void ReadObject(std::shared_ptr<LayoutObject> object, ByteReader& chunk);
  void CompleteObject();
  void ReadThemes(ByteReader& chunk);

  const int32_t fSize;  // of all that is stored
  FormLayout* const fForm;
  StoredObjects* const fObjects;
  // Carried from chunk to chunk: version, byte order and the shared attributes that later objects
  // take.
  ObjectStreamReadState fState;
  bool fIsWhole = false, fHasUnknownChunk = false, fIsTooDeep = false;
  // Set by the page count, without which a form accepts no objects and isn't whole.
  bool fHasPages = false;
  size_t fPage = 0;                     // that is being filled
  std::vector<ObjectRef> fList;         // what has come of the page, or group, so far
  std::shared_ptr<LayoutObject> fLast;  // what stands behind it belongs to it; null: none
  int fNesting = 0;
};

// --- Groups ---

int32_t LayoutReader::Form(IFFContext& context) {
  const bool isGroup = context.groupType == int32_t{"OBJG"_4};
  const int32_t expected = fForm ? "LAYO"_4 : "OBJS"_4;
  if (!isGroup && context.groupType != expected) return kIFFContinue;
  if (fNesting == kMaxNesting) {
    fIsTooDeep = true;
    return kIFFMalformed;
  }
  fState.isSwapped = context.isSwapped;
  ++fNesting;
  IFFContext chunks;
  int32_t status = IFFEnterGroup(context, chunks);
  if (!status) status = isGroup ? ReadMembers(chunks) : ReadChunks(chunks);
  IFFLeaveGroup(chunks);
  --fNesting;
  if (isGroup) return status;

  // Objects of a page that has no end are there all the same.
  if (fForm && fPage < fForm->pages.size()) {
    std::ranges::move(fList, std::back_inserter(fForm->pages[fPage]));
    // Every page needs its own end chunk, so a form that stops before the last one counts as
    // damaged even when its chunks were all readable.
    if (!status) return kIFFMalformed;
  }
  if (fObjects) fObjects->objects = std::move(fList);
  fIsWhole = !status && (fObjects || fHasPages);
  return status;
}

// The members follow the chunk of their group object, which therefore has to be the last object
// read. That object is in the outer list already, and the list shares it, so members set here show
// up there too.
int32_t LayoutReader::ReadMembers(IFFContext& group) {
  const auto owner = std::dynamic_pointer_cast<GroupObject>(fLast);
  if (!owner) return kIFFMalformed;
  std::vector<ObjectRef> outer = std::exchange(fList, {});
  const int32_t status = ReadChunks(group);
  // Done whatever the status is: after an error the group keeps the members read so far, and the
  // outer list is back for Form to store.
  owner->members = std::exchange(fList, std::move(outer));
  // Otherwise chunks behind the group, such as its themes, would go to its last member.
  fLast = owner;
  return status;
}

int32_t LayoutReader::ReadChunks(IFFContext& group) {
  while (true) {
    const int32_t id = IFFParseNestedGroup(group);
    // An object that still waits for chunks isn't in fList yet and would be lost without notice.
    if (id == kIFFEndOfGroup)
      return fLast && fLast->NeedsFurtherChunk() ? kIFFMalformed : kIFFContinue;
    if (id < 0) return id;
    if (id == kIFFContinue) continue;

    // Checked before the buffer is made, so that a damaged size can't ask for more memory than the
    // whole stream takes up.
    if (group.chunkSize > fSize) return kIFFPastChunk;
    std::string data(static_cast<size_t>(group.chunkSize), 0);
    if (int32_t status = IFFReadBytes(group, data.data(), group.chunkSize)) return status;
    ByteReader chunk(data, group.isSwapped ? std::endian::little : std::endian::big);
    ReadChunk(id, chunk);
    if (!chunk.Ok()) return kIFFPastChunk;
  }
}

void LayoutReader::ReadChunk(int32_t id, ByteReader& chunk) {
  // An incomplete object gets the next chunk whatever its id is, even one that the switch below
  // knows.
  if (fLast && fLast->NeedsFurtherChunk()) {
    fLast->ReadFurtherChunk(id, chunk);
    if (!fLast->NeedsFurtherChunk()) CompleteObject();
    return;
  }
  switch (id) {
    case "Vers"_4: return ReadVersion(chunk);
    case "DRAW"_4: return ReadDrawState(chunk, fState);
    case "FONT"_4: return ReadFontState(chunk, fState);
    case "SATT"_4: return ReadEntryAttributes(chunk, fState);
    case "DfSt"_4:
      if (auto* variable = dynamic_cast<VarObject*>(fLast.get())) {
        // The same chunk holds settings for an area and a list of choices for other variables, so
        // the display type must have been read before.
        if (variable->displayType == kAreaDisplay)
          SetAreaSettings(*variable, chunk.Rest());
        else
          variable->choices = ReadStringList(chunk);
      }
      return;
    case "Thm#"_4: return ReadThemes(chunk);
    case kCodeType:
      // The key ties the code to its object. When a form is read, the chunk is accepted but its
      // content is dropped, as with field names below.
      if (fObjects && fLast) fObjects->methods.push_back({fLast->key, std::string(chunk.Rest())});
      return;
    case kFieldNameChunk:
      if (fObjects && fLast)
        fObjects->fieldNames.push_back({fLast->key, std::string(chunk.Rest())});
      return;
    case "FON#"_4: return;
  }
  if (auto object = NewObjectForChunk(id)) {
    ReadObject(std::move(object), chunk);
  } else if (!fForm || !ReadSettings(id, chunk)) {
    // Reading goes on, and the rest of the form is still filled. Outcome reports this only if
    // nothing worse happened.
    fHasUnknownChunk = true;
  }
}

// --- Objects ---

void LayoutReader::ReadObject(std::shared_ptr<LayoutObject> object, ByteReader& chunk) {
  // Objects need a page that is still open: they fail before the page count and after the last
  // page has ended.
  if (fForm && (!fHasPages || fPage == fForm->pages.size())) return chunk.Fail();
  object->ReadObjectChunk(chunk, fState);
  if (!chunk.Ok()) return;
  // Only after a successful read, so a broken object never reaches fLast or fList.
  fLast = std::move(object);
  if (!fLast->NeedsFurtherChunk()) CompleteObject();
}

void LayoutReader::CompleteObject() {
  fLast->AdaptToStreamVersion(fState);
  if (fForm) FitToStyle(*fLast, fState);  // copied objects have the numbers of another database
  // Entry attributes serve one field or variable. Shapes and texts in between leave them for the
  // next one.
  if (dynamic_cast<EditableObject*>(fLast.get())) fState.entry.reset();
  // fLast still shares the object, so that themes, choices and members can be added to it after
  // this.
  fList.push_back(fLast);
}

void LayoutReader::ReadThemes(ByteReader& chunk) {
  const int32_t count = chunk.S32();
  if (!fLast || !chunk.Expect(count, sizeof(int32_t))) return;
  for (int32_t n = 0; n < count; ++n) fLast->themes.push_back(chunk.S32());
  std::ranges::reverse(fLast->themes);  // the last one is stored first
}

// --- The form ---

bool LayoutReader::ReadSettings(int32_t id, ByteReader& chunk) {
  switch (id) {
    case "KhPr"_4: ReadPrinter(chunk); return true;
    case "Layr"_4: ReadLayers(chunk); return true;
    case "Nam#"_4: ReadCounters(chunk); return true;
    case "FLAG"_4: ReadFlags(chunk); return true;
    case "PAG#"_4: ReadPageCount(chunk); return true;
    case "PAGE"_4: EndPage(chunk); return true;
    default: return false;
  }
}

// Has to come before the flags and objects, whose meaning depends on the version.
void LayoutReader::ReadVersion(ByteReader& chunk) {
  fState.version = chunk.S16();
  if (fForm && chunk.Left()) fForm->properties.userStamp = chunk.S32();
}

void LayoutReader::ReadPrinter(ByteReader& chunk) {
  FormPropertiesBlock& properties = fForm->properties;
  properties.horizontalResolution = chunk.S16();
  properties.verticalResolution = chunk.S16();
  FieldSource(chunk).Bounds(properties.paper);
}

void LayoutReader::ReadLayers(ByteReader& chunk) {
  FormPropertiesBlock& properties = fForm->properties;
  chunk.Skip(sizeof(int16_t));
  properties.currentLayer = chunk.U8();
  if (properties.currentLayer >= kFormLayers) properties.currentLayer = 0;
  for (FormLayer& layer : properties.layers) {
    layer.isVisible = chunk.U8() != 0;
    layer.isActive = chunk.U8() != 0;
    layer.name = chunk.PString();
  }
}

// A shorter chunk leaves the remaining counters as they are.
void LayoutReader::ReadCounters(ByteReader& chunk) {
  for (int32_t& counter : fForm->nameCounters) {
    if (chunk.Left()) counter = chunk.S32();
  }
}

// The chunk grew at its end, so each later part is read only if bytes are left, and otherwise
// keeps its value.
void LayoutReader::ReadFlags(ByteReader& chunk) {
  FormPropertiesBlock& properties = fForm->properties;
  properties.keepsEntryOrder = chunk.U8() != 0;
  properties.events = chunk.U32();
  if (fState.version < 2) properties.events &= GetDefaultFormOptionBits();
  // The oldest chunks end after the events and have no size rule.
  if (!chunk.Left()) {
    constexpr int16_t kOlderMargin = -5;
    properties.width = properties.height = kOlderMargin;
    properties.isResizable = properties.hasAutomaticLimits = false;
    return;
  }
  ReadSizeRule(chunk);
  if (chunk.Left()) properties.windowTitle = chunk.PString();
  if (chunk.Left()) properties.look = static_cast<int16_t>(chunk.S32());
  if (chunk.Left()) {
    properties.inheritedTable = chunk.S16();
    properties.inheritedForm = chunk.PString();
  }
  if (chunk.Left()) FieldSource(chunk).EventMask(properties.events);
  if (chunk.Left()) properties.keepsDirection = chunk.U8() != 0;
}

void LayoutReader::ReadSizeRule(ByteReader& chunk) {
  FormPropertiesBlock& properties = fForm->properties;
  properties.minimumWidth = chunk.S16();
  properties.maximumWidth = chunk.S16();
  properties.minimumHeight = chunk.S16();
  properties.maximumHeight = chunk.S16();
  properties.width = chunk.S16();
  properties.height = chunk.S16();
  // 0: fixed size; 1: resizable; 2 or more: resizable with automatic limits.
  const uint8_t resizing = chunk.U8();
  properties.isResizable = resizing != 0;
  properties.hasAutomaticLimits = resizing > 1;
  properties.hasFixedWidth = chunk.U8() != 0;
  properties.hasFixedHeight = chunk.U8() != 0;
  if (!properties.isResizable) properties.hasFixedWidth = properties.hasFixedHeight = true;
  const PStr<255> name = chunk.PString();
  if (name.Length() <= kLongestName) {
    properties.sizeObject = name.View();
  } else {
    // With nothing left, ReadFlags also skips the title and all that follows, instead of taking
    // them from the wrong bytes.
    chunk.Skip(chunk.Left());  // an older chunk, which has something else here
  }
}

// Stores the number of the last page, counted from 0: 0 makes one page, 3 makes four. A second
// count fails, as it would discard pages already filled.
void LayoutReader::ReadPageCount(ByteReader& chunk) {
  const int16_t lastPage = chunk.S16();
  if (fHasPages || lastPage < 0) return chunk.Fail();
  fHasPages = true;
  fForm->pages.assign(static_cast<size_t>(lastPage) + 1, {});
}

// Stands behind the objects of its page. With two pages, the second call brings fPage to 2, and a
// further page or object fails.
void LayoutReader::EndPage(ByteReader& chunk) {
  if (!fHasPages || fPage == fForm->pages.size()) return chunk.Fail();
  fForm->pages[fPage++] = std::exchange(fList, {});
  // Chunks that follow mustn't attach to an object of the page just closed.
  fLast = nullptr;
}

// Excess depth also ends as malformed, so it is asked first to keep its own error. Damage outranks
// unknown chunks.
FormError LayoutReader::Outcome(int32_t status) const {
  if (fIsTooDeep) return FormError::kNestedTooDeep;
  if ((status && status != kIFFDone) || !fIsWhole) return FormError::kDamaged;
  return fHasUnknownChunk ? FormError::kUnknownObject : FormError::kNone;
}

// Exactly one of form and objects is given; the reader takes from this which outer group to
// expect.
FormError Read(Handle stored, FormLayout* form, StoredObjects* objects) {
  LayoutReader reader(GetHandleSize(stored), form, objects);
  const auto stream = IFFOpenHandleStream(stored);
  return reader.Outcome(IFFParse(*stream, reader));
}

// A form whose end is missing, with the size that it has. Null: it is as long as it says.
OwnedHandle WithItsOwnSize(Handle stored) {
  constexpr size_t kHeader = 8;
  const std::string_view bytes(*stored, static_cast<size_t>(GetHandleSize(stored)));
  if (bytes.size() < kHeader) return nullptr;
  const std::endian order = bytes.starts_with("FORM") ? std::endian::big : std::endian::little;
  // With 107 bytes stored and a header that says 200, 99 follow the header and are cut to 98. The
  // copy then has 106 bytes and says 98.
  const size_t size = (bytes.size() - kHeader) & ~size_t{1};  // chunks have even sizes
  if (ByteReader(bytes.substr(4, 4), order).U32() <= size) return nullptr;
  ByteWriter header(order);
  header.U32(static_cast<uint32_t>(size));
  std::string whole(bytes.substr(0, kHeader + size));
  whole.replace(4, 4, header.View());
  return OwnedHandle(NewHandleOf(whole.data(), whole.size()));
}

}  // namespace

FormError ReadStoredForm(Handle stored, FormLayout& form) {
  const OwnedHandle shorter = WithItsOwnSize(stored);
  if (!shorter) return Read(stored, &form, nullptr);
  // The result doesn't matter: even if the shortened copy reads well, its end is missing. The form
  // keeps what could be read.
  Read(shorter.get(), &form, nullptr);
  return FormError::kDamaged;
}

FormError ReadStoredObjects(Handle stored, StoredObjects& objects) {
  return Read(stored, nullptr, &objects);
}

}  // namespace zv
