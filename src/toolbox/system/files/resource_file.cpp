#include "toolbox/system/files/resource_file.h"

#include "platform/base/bytes.h"

namespace zv {
namespace {

constexpr ResType kStringList = "STR#"_4, kSingleString = "STR "_4;

ByteReader ReaderOf(Handle resource) { return ByteReader(*resource, GetHandleSize(resource)); }

int32_t NumberIn(std::string_view text) { return VMacText(PView(text)).GetLong(); }

}  // namespace

int16_t VResourceFile::AddResourceFromHandle(OwnedHandle data, ResType type, int16_t id,
                                             PView name) {
  if (!data) return kNewResourceID;
  const StLock lock(data.get());
  return AddResource(type, id, name, *data, GetHandleSize(data.get()));
}

bool VResourceFile::RemoveResourceByName(ResType type, const VString& name) {
  const Handle resource = GetResourceByPName(type, PView(ByteView(name)));
  return resource && RemoveResourceHandle(resource);
}

int16_t VResourceFile::GetIDByName(ResType type, const VString& name) {
  return GetIDByPName(type, PView(ByteView(name)));
}

void VResourceFile::GetString(VString& text, int16_t id, int16_t index) {
  text.Empty();
  const Handle resource = GetResource(index > 0 ? kStringList : kSingleString, id);
  if (!resource) return;
  ByteReader reader = ReaderOf(resource);
  if (index > 0 && reader.U16() < index) reader.Skip(reader.Left());
  for (int16_t skipped = 1; skipped < index; ++skipped) reader.PString();
  text.SetChars(reader.PString(), GetTextCharSet());
  DoneReading(resource);
}

void VResourceFile::GetStringByName(VString& text, const VString& name, int16_t index) {
  text.Empty();
  const PStr<255> wanted = PView(PView(ByteView(name)));
  const ResType type = index > 0 ? kStringList : kSingleString;
  if (const Handle resource = GetResourceByPName(type, wanted))
    GetString(text, GetIDOfHandle(resource), index);
}

void VResourceFile::GetStringByRef(VString& text, PView reference) {
  if (!reference.starts_with(':')) {
    text.SetChars(reference, GetTextCharSet());
    return;
  }
  const std::string_view numbers = reference.substr(1);
  const size_t comma = numbers.find(',');
  const int32_t index = comma == numbers.npos ? 0 : NumberIn(numbers.substr(comma + 1));
  GetString(text, static_cast<int16_t>(NumberIn(numbers.substr(0, comma))),
            static_cast<int16_t>(index));
}

void VResourceFile::AppendStringList(int16_t id, VArrayString& list) {
  const Handle resource = GetResource(kStringList, id);
  if (!resource) return;
  ByteReader reader = ReaderOf(resource);
  for (int count = reader.U16(); count > 0; --count) {
    const std::string_view text = reader.PString();
    if (!reader.Ok()) break;
    list.AppendObject(std::make_unique<VStr<255>>(PView(text), GetTextCharSet()));
  }
  DoneReading(resource);
}

void VResourceFile::LoadStringList(int16_t id, VArrayString& list) {
  list.SetCount(0);
  AppendStringList(id, list);
}

std::unique_ptr<VArrayString> VResourceFile::GetStringList(int16_t id) {
  auto list = std::make_unique<VArrayString>();
  AppendStringList(id, *list);
  return list->GetCount() ? std::move(list) : nullptr;
}

std::unique_ptr<VArrayString> VResourceFile::GetStringListByName(const VString& name) {
  const Handle resource = GetResourceByPName(kStringList, PView(ByteView(name)));
  return resource ? GetStringList(GetIDOfHandle(resource)) : nullptr;
}

}  // namespace zv
