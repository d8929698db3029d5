#include "forms/model/layout/form_reader.h"

#include <algorithm>
#include <vector>

#include "data/assets/compact_element.h"
#include "data/assets/default_events.h"
#include "forms/look/look_manager.h"
#include "forms/model/layout/compact_reader.h"
#include "forms/model/layout/layout_object.h"
#include "forms/model/records/array_group.h"
#include "forms/model/runtime/form_loader.h"
#include "iff/iff_chunks.h"

namespace zv {
namespace {

constexpr int kMaxNesting = 63;
constexpr int kLongestName = 31;
constexpr int16_t kProgramLook = 6;

class FormReader final : public IFFClientFrame {
 public:
  FormReader(int32_t size, bool isProgramForm) : fSize(size) {
    fState.isProgramForm = isProgramForm;
  }

  int32_t Form(IFFContext& context) override;
  std::unique_ptr<FormPageTable> TakeForm() { return fIsWhole ? std::move(fForm) : nullptr; }

 private:
  int32_t ReadChunks(IFFContext& group);
  void ReadChunk(int32_t id, ByteReader& chunk);
  int32_t ReadGroupMembers(IFFContext& group);
  void LinkGroupMembers();

  void ReadVersion(ByteReader& chunk) { fState.version = chunk.S16(); }
  void ReadFlags(ByteReader& chunk);
  void ReadSizeRule(ByteReader& chunk);
  void ReadPageCount(ByteReader& chunk);
  void EndPage(ByteReader& chunk);
  void ReadObject(std::unique_ptr<LayoutObject> object, ByteReader& chunk);
  void AddRecordOf(LayoutObject& object);

  const int32_t fSize;  // of all that is stored
  ObjectStreamReadState fState;
  std::unique_ptr<FormPageTable> fForm = std::make_unique<FormPageTable>();
  int16_t fLook = 0;
  bool fHasPages = false, fIsWhole = false;
  size_t fPage = 0;                           // that is being filled
  std::unique_ptr<LayoutObject> fUnfinished;  // the next chunks are its own; null: none
  std::vector<FormObjectRecord*> fMembers;    // of the group that is being read
  ActiveObjectRecord* fLastActive = nullptr;  // null: the last object is another one
  int fNesting = 0, fGroups = 0;
};

int32_t FormReader::Form(IFFContext& context) {
  const bool isGroup = context.groupType == int32_t{"OBJG"_4};
  if (!isGroup && context.groupType != int32_t{"LAYO"_4}) return kIFFContinue;
  if (fNesting == kMaxNesting) return kIFFMalformed;

  fState.isSwapped = context.isSwapped;
  ++fNesting;
  IFFContext chunks;
  int32_t status = IFFEnterGroup(context, chunks);
  if (!status) status = isGroup ? ReadGroupMembers(chunks) : ReadChunks(chunks);
  IFFLeaveGroup(chunks);
  --fNesting;
  if (!isGroup && !status) {
    if (!fHasPages || fPage < fForm->parts.size()) return kIFFMalformed;
    if (fForm->PageCount() == 0) fForm->parts.emplace_back();
    if (fState.isProgramForm) fLook = kProgramLook;
    fForm->look = &LookManager().GetHandler(fLook);
    fIsWhole = true;
  }
  return status;
}

int32_t FormReader::ReadChunks(IFFContext& group) {
  while (true) {
    const int32_t id = IFFParseNestedGroup(group);
    if (id == kIFFEndOfGroup) return fUnfinished ? kIFFMalformed : kIFFContinue;
    if (id < 0) return id;
    if (id == kIFFContinue) continue;

    if (group.chunkSize > fSize) return kIFFPastChunk;
    std::string data(static_cast<size_t>(group.chunkSize), 0);
    if (int32_t status = IFFReadBytes(group, data.data(), group.chunkSize)) return status;
    ByteReader chunk(data, group.isSwapped ? std::endian::little : std::endian::big);
    ReadChunk(id, chunk);
    if (!chunk.Ok()) return kIFFPastChunk;
  }
}

void FormReader::ReadChunk(int32_t id, ByteReader& chunk) {
  if (fUnfinished) {
    fUnfinished->ReadFurtherChunk(id, chunk);
    if (!fUnfinished->NeedsFurtherChunk()) AddRecordOf(*std::exchange(fUnfinished, nullptr));
    return;
  }
  switch (id) {
    case "Vers"_4: return ReadVersion(chunk);
    case "FLAG"_4: return ReadFlags(chunk);
    case "PAG#"_4: return ReadPageCount(chunk);
    case "PAGE"_4: return EndPage(chunk);
    case "DRAW"_4: return ReadDrawState(chunk, fState);
    case "FONT"_4: return ReadFontState(chunk, fState);
    case "SATT"_4: return ReadEntryAttributes(chunk, fState);
    case "DfSt"_4:
      if (fLastActive) fLastActive->choices = ReadStringList(chunk);
      return;
  }
  if (auto object = NewObjectForChunk(id)) ReadObject(std::move(object), chunk);
}

int32_t FormReader::ReadGroupMembers(IFFContext& group) {
  std::vector<FormObjectRecord*> outer = std::exchange(fMembers, {});
  const int32_t status = ReadChunks(group);
  LinkGroupMembers();
  fMembers = std::move(outer);
  fLastActive = nullptr;
  return status;
}

void FormReader::LinkGroupMembers() {
  constexpr DisplayType kRadios[] = {kRadioButtonDisplay, kRadioPictureDisplay,
                                     kBevelRadioButtonDisplay};
  ++fGroups;
  std::vector<ActiveObjectRecord*> areas;
  for (FormObjectRecord* member : fMembers) {
    ActiveObjectRecord* active = AsActiveRecord(member);
    if (!active) continue;
    if (active->displayType == kArrayDisplay) areas.push_back(active);
    if (std::ranges::find(kRadios, active->displayType) != std::end(kRadios))
      active->radioGroup = fGroups;
  }
  LinkScrollableAreas(areas);
}

void FormReader::ReadFlags(ByteReader& chunk) {
  chunk.Skip(1);  // whether the editor keeps the order of entry
  fForm->eventMask = chunk.U32();
  if (fState.version < 2) fForm->eventMask &= GetDefaultFormOptionBits();
  if (!chunk.Left()) {
    constexpr int16_t kOlderMargin = -5;
    fForm->size.horizontal = fForm->size.vertical = kOlderMargin;
    return;
  }
  ReadSizeRule(chunk);
  if (chunk.Left()) fForm->windowTitle = chunk.PString();
  if (chunk.Left()) fLook = static_cast<int16_t>(chunk.S32());
  if (chunk.Left()) {
    fForm->inheritedTable = chunk.S16();
    fForm->inheritedForm = chunk.PString();
  }
  if (chunk.Left()) {
    ByteReader mask = chunk.Block(chunk.U32());
    const uint64_t low = mask.U32();
    fForm->eventMask = low | uint64_t{mask.U32()} << 32;
  }
  if (chunk.Left()) fForm->keepsDirection = chunk.U8() != 0;
}

void FormReader::ReadSizeRule(ByteReader& chunk) {
  FormSizeRule& size = fForm->size;
  size.minimumWidth = chunk.S16();
  size.maximumWidth = std::max(chunk.S16(), size.minimumWidth);
  size.minimumHeight = chunk.S16();
  size.maximumHeight = std::max(chunk.S16(), size.minimumHeight);
  size.horizontal = chunk.S16();
  size.vertical = chunk.S16();
  size.isResizable = chunk.U8() != 0;
  const bool hasFixedWidth = chunk.U8() != 0, hasFixedHeight = chunk.U8() != 0;
  size.hasFixedWidth = hasFixedWidth || !size.isResizable;
  size.hasFixedHeight = hasFixedHeight || !size.isResizable;
  const PStr<255> name = chunk.PString();
  if (name.Length() <= kLongestName) {
    size.sizeObject = name.View();
  } else {
    chunk.Skip(chunk.Left());  // an older chunk, which has something else here
  }
}

void FormReader::ReadPageCount(ByteReader& chunk) {
  const int16_t lastPage = chunk.S16();
  if (fHasPages || lastPage < 0) return chunk.Fail();
  fHasPages = true;
  fForm->parts.resize(static_cast<size_t>(lastPage) + 1);
}

void FormReader::EndPage(ByteReader& chunk) {
  if (!fHasPages || fPage == fForm->parts.size()) return chunk.Fail();
  ++fPage;
  fLastActive = nullptr;
}

void FormReader::ReadObject(std::unique_ptr<LayoutObject> object, ByteReader& chunk) {
  if (!fHasPages || fPage == fForm->parts.size()) return chunk.Fail();
  object->ReadObjectChunk(chunk, fState);
  if (!chunk.Ok()) return;
  if (object->NeedsFurtherChunk()) {
    fUnfinished = std::move(object);
  } else {
    AddRecordOf(*object);
  }
}

void FormReader::AddRecordOf(LayoutObject& object) {
  object.AdaptToStreamVersion(fState);
  if (object.look == 0) object.look = fState.isProgramForm ? kProgramLook : fLook;

  auto record = object.MakeRecord();
  if (!record) return;
  if (AsControlRecord(record.get())) fState.entry.reset();
  fLastActive = AsActiveRecord(record.get());
  fMembers.push_back(record.get());
  fForm->parts[fPage].push_back(std::move(record));
}

}  // namespace

std::unique_ptr<FormPageTable> ReadFormFromIFF(Handle data, bool isProgramForm) {
  FormReader reader(GetHandleSize(data), isProgramForm);
  auto stream = IFFOpenHandleStream(data);
  const int32_t status = IFFParse(*stream, reader);
  return status && status != kIFFDone ? nullptr : reader.TakeForm();
}

void InstallFormReader() {
  gFormReader = [](Handle data, bool isProgramForm) {
    const std::string_view bytes(*data, static_cast<size_t>(GetHandleSize(data)));
    return IsCompactForm(bytes) ? ReadCompactForm(bytes) : ReadFormFromIFF(data, isProgramForm);
  };
}

}  // namespace zv
