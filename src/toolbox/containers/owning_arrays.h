// Arrays that own what they point to, and arrays of bytes. Indexes count from 0.
#pragma once

#include <memory>
#include <string_view>

#include "toolbox/containers/array.h"

namespace zv {

// Objects, deleted when they leave the array. Each is taken out before it is deleted, so that its
// destructor may look at the array.
template <class T>
class VObjectArray : public VArrayOf<T*> {
 public:
  using VArrayOf<T*>::VArrayOf;
  ~VObjectArray() override { this->Clear(); }

  // These have an order of their own: objects come in through Append and InsertAt, which delete the
  // object when there is no room for it.
  int32_t Add(std::unique_ptr<T>) = delete;
  int32_t Append(std::unique_ptr<T> object) {
    return InsertAt(std::move(object), this->GetCount()) ? this->GetCount() - 1 : -1;
  }
  bool InsertAt(std::unique_ptr<T> object, int32_t index) {
    if (!VArrayOf<T*>::InsertAt(object.get(), index)) return false;
    object.release();
    return true;
  }
  // Out of the array, to the caller. Null when there is none.
  std::unique_ptr<T> TakeAt(int32_t index) {
    std::unique_ptr<T> taken(this->GetAt(index));
    VArray::DeleteRange(index, 1);
    return taken;
  }

  void DeleteRange(int32_t first, int32_t n) override {
    for (n = std::min(n, this->GetCount() - first); n > 0; --n) TakeAt(first);
  }

  bool CopyFrom(const VArrayOf<T*>&) = delete;  // an object has one owner
};

// The same, which may be sorted, deletes its last object first, and can be kept in a typed stream
// if its objects can.
template <class T>
class VObjectPtrArray : public VObjectArray<T> {
 public:
  using VObjectArray<T>::VObjectArray;
  ~VObjectPtrArray() override { this->Clear(); }

  int32_t Add(std::unique_ptr<T> object) {
    const int32_t index = VArrayOf<T*>::Add(object.get());
    if (index >= 0) object.release();
    return index;
  }

  void DeleteRange(int32_t first, int32_t n) override {
    if (first < 0) return;
    const int64_t end = std::min<int64_t>(int64_t{first} + n, this->GetCount());
    for (auto i = static_cast<int32_t>(end) - 1; i >= first; --i) DeleteElement(this->TakeAt(i));
  }

  int32_t WriteTo(VStreamVIT& stream) const override {
    if constexpr (std::derived_from<T, VStreamableObject>) {
      int32_t error = stream.PutLong(-GetStreamVersion());
      if (!error) error = stream.PutLong(this->GetCount());
      for (int32_t i = 0; i < this->GetCount() && !error; ++i)
        error = WriteElement(stream, *(*this)[i]);
      return error;
    } else {
      return VArrayOf<T*>::WriteTo(stream);
    }
  }

  // The array is empty after an error.
  int32_t ReadFrom(VStreamVIT& stream, int32_t context) override {
    if constexpr (std::derived_from<T, VStreamableObject>) {
      this->Clear();
      int32_t version = 0, count = 0;
      int32_t error = stream.GetLong(version);
      if (!error && (version >= 0 || !AcceptsStreamVersion(-version))) error = kNotAnObjectArray;
      if (!error) error = stream.GetLong(count);
      if (!error && count < 0) error = kNotAnObjectArray;
      for (; count > 0 && !error; --count) error = ReadElement(stream, context);
      if (error) this->Clear();
      return error;
    } else {
      return VArrayOf<T*>::ReadFrom(stream, context);
    }
  }

 protected:
  static constexpr int32_t kNotAnObjectArray = -1;

  // Each object that leaves the array to be deleted; none once the array itself is destroyed.
  virtual void DeleteElement(std::unique_ptr<T>) {}

  // An empty object to be read. The class is 0 unless the array stores classes. Null: unknown.
  virtual std::unique_ptr<T> CreateElement(int32_t /*elementClass*/) { return nullptr; }
  // Arrays of several classes store one of these numbers before each object.
  virtual bool StoresClasses() const { return false; }
  virtual int32_t GetElementClass(const T&) const { return 0; }
  virtual int32_t GetStreamVersion() const { return 1; }
  virtual bool AcceptsStreamVersion(int32_t) const { return true; }

 private:
  int32_t WriteElement(VStreamVIT& stream, const T& element) const {
    const int32_t error = StoresClasses() ? stream.PutLong(GetElementClass(element)) : 0;
    return error ? error : element.WriteTo(stream);
  }
  int32_t ReadElement(VStreamVIT& stream, int32_t context) {
    int32_t elementClass = 0;
    int32_t error = StoresClasses() ? stream.GetLong(elementClass) : 0;
    if (error) return error;
    std::unique_ptr<T> element = CreateElement(elementClass);
    if (!element) return kTypedStreamNoMemory;
    error = element->ReadFrom(stream, context);
    if (!error && Add(std::move(element)) < 0) error = kTypedStreamNoMemory;
    return error;
  }
};

// Handles. An owning array disposes of them when it is destroyed, not when they are removed.
class VHandleArray : public VArrayOf<Handle> {
 public:
  explicit VHandleArray(bool owning, int16_t growBy = 4) : VArrayOf(growBy), fOwning(owning) {}
  ~VHandleArray() override;
  void DisposeAll();  // leaves null in their places

 private:
  bool fOwning;
};

// Bytes, in a block that grows by whole steps.
class VDataArray : public VByteArray {
 public:
  using VArrayOf::VArrayOf;

  int32_t AppendBytes(std::string_view bytes);  // their offset, -1 when memory is short
  // An offset outside the array means its nearer end.
  bool InsertBytes(std::string_view bytes, int32_t offset);
  void DeleteBytes(int32_t offset, int32_t n);  // nothing unless all of them are there
  // Good until the next change; empty unless all of them are there.
  std::string_view GetBytes(int32_t offset, int32_t n) const;
  void Truncate(int32_t n) { DeleteBytes(GetCount() - n, n); }  // drops the last n

 private:
  bool MakeRoom(int64_t n);
};

}  // namespace zv
