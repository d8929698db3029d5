#include "data/pseudores/pseudo_res_custom.h"

#include <tuple>

#include "data/pseudores/written_resources.h"

namespace zv {
namespace {

constexpr ResType kCustomKind = "AlDB"_4;

// "Contacts.res" has "Contacts.REA" beside it.
FSSpec SpecBeside(const FSSpec& owner) {
  constexpr size_t kExtension = 3, kLongestName = 63;
  FSSpec spec = owner;
  const PStr<63> ownName(PView(owner.name));
  const size_t stop = ownName.View().rfind('.');
  const std::string name(ownName.View().substr(0, std::min(stop + 1, kLongestName - kExtension)));
  PBuffer(spec.name).Assign(name + "REA");
  return spec;
}

}  // namespace

bool CPseudoCustResFile::EnsureCreated() { return IsOpen() || Create(fCreator, GetFileType()); }

bool CPseudoCustResFile::IsProtected(Handle resource) {
  PseudoResKey key;
  return GetInfo(resource, key) && FindHandle(resource)->Is(kPseudoResProtected);
}

bool CPseudoCustResFile::AddResource(OwnedHandle&& data, PseudoResKey key, bool isOurs) {
  return EnsureCreated() && CPseudoResFile::AddResource(std::move(data), key, isOurs);
}

bool CPseudoCustResFile::AddResourceData(std::string_view data, PseudoResKey key, uint32_t date) {
  return EnsureCreated() && CPseudoResFile::AddResourceData(data, key, date);
}

CPseudoCustResFile& OpenCustomPseudoResFile(CPseudoResFile& owner, OSType creator) {
  if (!owner.CustomFile()) {
    auto file = std::make_unique<CPseudoCustResFile>(SpecBeside(owner.Spec()), creator);
    // One that can't be opened is made when it is needed.
    if (gServerPseudoResFiles.custom != 0)
      std::ignore = file->OpenOnServer(gServerPseudoResFiles.custom);
    file->SetKind(kCustomKind);
    owner.SetCustomFile(std::move(file));
  }
  PseudoResError() = 0;
  return *owner.CustomFile();
}

}  // namespace zv
