/*
 * Gives objects 32-bit numbers that stand for their pointers, with one map for each direction.
 * Numbers rise in steps of 4 and are not used again after being freed; 0 stands for no object.
 */
#include "zvplugin.h"

#include <unordered_map>

namespace {

constexpr int32_t kFirstReference = 0x10000000, kReferencesEnd = 0x20000000, kStep = 4;

struct References {
  std::unordered_map<int32_t, void*> objects;
  std::unordered_map<void*, int32_t> numbers;
  int32_t next = kFirstReference;
};

// Never destroyed: modules may free references while the program ends.
References& TheReferences() {
  static auto& references = *new References;
  return references;
}

}  // namespace

int32_t ZvRefMake(void* object) {
  References& references = TheReferences();
  if (!object || references.next == kReferencesEnd) return 0;
  const auto [known, isNew] = references.numbers.try_emplace(object, references.next);
  if (isNew) {
    references.objects[references.next] = object;
    references.next += kStep;
  }
  return known->second;
}

void* ZvRefGet(int32_t reference) {
  const auto known = TheReferences().objects.find(reference);
  return known == TheReferences().objects.end() ? nullptr : known->second;
}

void ZvRefFree(int32_t reference) {
  // The number must still be known here, as it leads to the object. An unknown number yields null,
  // which is never a key.
  TheReferences().numbers.erase(ZvRefGet(reference));
  TheReferences().objects.erase(reference);
}
