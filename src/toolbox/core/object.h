// The root of the class library, and objects that several owners share.
#pragma once

#include <cstdint>
#include <utility>

#include "platform/base/memory.h"

namespace zv {

class VStream;
class VHandleStream;

constexpr int32_t kNotStreamable = -2;

// Tag given to WriteToStream when a value shall write its kind first.
constexpr int32_t kWithValueKind = "VVAL"_4;

class VObject {
 public:
  virtual ~VObject() = default;

  // Both answer 0 or an error. The tag passes through to the class, which gives it a meaning.
  virtual int32_t ReadFromStream(VStream& stream, int32_t tag = 0);
  virtual int32_t WriteToStream(VStream& stream, int32_t tag = 0) const;

  // The same from and into memory; they answer the first error of opening, transfer and closing.
  int32_t LoadFromHandle(Handle handle, int32_t tag = 0);
  int32_t LoadFromPtr(const void* bytes, int32_t length, int32_t tag = 0);
  // The handle is cut to what was written. An empty owner receives a new one, also on an error.
  int32_t SaveToHandle(OwnedHandle& handle, int32_t tag = 0) const;
  int32_t SaveToHandle(Handle handle, int32_t tag = 0) const;

 protected:
  VObject() = default;
  VObject(const VObject&) = default;
  VObject& operator=(const VObject&) = default;

 private:
  int32_t Load(VStream& stream, int32_t tag);
  int32_t Save(VHandleStream& stream, int32_t tag) const;
};

// Base of objects with several owners. The creator is the first; the last to release it destroys
// it.
class IRefCountable {
 public:
  void Retain() const { ++fReferences; }
  void Release() const;

 protected:
  IRefCountable() = default;
  IRefCountable(const IRefCountable&) {}  // a copy has an owner of its own
  IRefCountable& operator=(const IRefCountable&) { return *this; }
  virtual ~IRefCountable() = default;

 private:
  mutable int32_t fReferences = 1;
};

// An owner of a shared object.
template <class T>
class Counted {
 public:
  Counted() = default;
  // Takes over the reference that the caller holds, such as that of a new object.
  explicit Counted(T* held) : fObject(held) {}
  // Becomes one more owner.
  static Counted Share(T* object) {
    if (object) object->Retain();
    return Counted(object);
  }

  Counted(const Counted& other) : Counted(Share(other.fObject)) {}
  Counted(Counted&& other) noexcept : fObject(std::exchange(other.fObject, nullptr)) {}
  Counted& operator=(Counted other) noexcept {
    std::swap(fObject, other.fObject);
    return *this;
  }
  ~Counted() {
    if (fObject) fObject->Release();
  }

  T* get() const { return fObject; }
  T* operator->() const { return fObject; }
  T& operator*() const { return *fObject; }
  explicit operator bool() const { return fObject != nullptr; }

 private:
  T* fObject = nullptr;
};

template <class T, class... Arguments>
Counted<T> MakeCounted(Arguments&&... arguments) {
  return Counted<T>(new T(std::forward<Arguments>(arguments)...));
}

}  // namespace zv
