// Lists whose elements form a chain: quick to change at both ends and beside an iterator.
#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <vector>

#include "toolbox/containers/list.h"

namespace zv {

template <class T>
class VChainIteratorOf;

template <class T>
class VChainListOf : public VListOf<T> {
 public:
  VChainListOf() = default;
  VChainListOf(const VChainListOf&) = delete;
  VChainListOf& operator=(const VChainListOf&) = delete;
  ~VChainListOf() override { VChainListOf::RemoveAll(true); }

  int32_t GetCount() const override { return fCount; }

  void Add(const T& element) override { this->AddLast(element); }
  void AddFirst(const T& element) override {
    if (!IsRefused(element)) Link(element, fHead);
  }
  void AddLast(const T& element) override {
    if (!IsRefused(element)) Link(element, nullptr);
  }
  void Insert(const T& element, int32_t position) override {
    if (!IsRefused(element)) Link(element, position < 1 ? fHead : NodeAt(position));
  }
  // When `existing` is absent, the element becomes the last. Beside it, a unique list takes any.
  void InsertAfter(const T& element, const T& existing) override {
    if (Node* node = FindNode(existing)) {
      Link(element, node->next);
    } else {
      this->AddLast(element);
    }
  }
  void InsertBefore(const T& element, const T& existing) override {
    if (Node* node = FindNode(existing)) {
      Link(element, node);
    } else {
      this->AddLast(element);
    }
  }

  T GetAt(int32_t position) const override { return ElementOf(NodeAt(position)); }
  void SetAt(const T& element, int32_t position) override {
    if (Node* node = NodeAt(position)) node->element = element;
  }

  int32_t Find(const T& element) const override {
    int32_t position = 1;
    for (const Node* node = fHead; node; node = node->next, ++position)
      if (node->element == element) return position;
    return 0;
  }
  T GetNextOf(const T& element) const override {
    const Node* node = FindNode(element);
    return node ? ElementOf(node->next) : T{};
  }

  void RemoveAt(int32_t position, bool keep) override {
    if (Node* node = NodeAt(position)) Unlink(node, keep);
  }
  // Deletes the first element first.
  void RemoveAll(bool keep) override {
    while (fHead) Unlink(fHead, keep);
  }
  // Out of the list, to the caller.
  T TakeFirst() {
    const T first = this->GetFirst();
    RemoveAt(1, true);
    return first;
  }
  // Moves all elements of the other list behind these.
  void TakeAll(VChainListOf& other) {
    if (!other.fHead || this == &other) return;
    (fTail ? fTail->next : fHead) = other.fHead;
    other.fHead->previous = fTail;
    fTail = other.fTail;
    fCount += other.fCount;
    other.fHead = other.fTail = nullptr;
    other.fCount = 0;
  }

  // `comesBehind(a, b)`: a must stand behind b. Others keep their order.
  template <class ComesBehind>
  void Sort(ComesBehind comesBehind);

  std::unique_ptr<VIteratorOf<T>> NewIterator(int32_t position = kBeforeFirst) override;

 private:
  friend class VChainIteratorOf<T>;
  struct Node {
    Node* previous;
    Node* next;
    T element;
  };

  static T ElementOf(const Node* node) { return node ? node->element : T{}; }
  // A null pointer never counts as present.
  bool IsRefused(const T& element) const {
    return this->IsUnique() && !(element == T{}) && FindNode(element);
  }

  Node* NodeAt(int32_t position) const {  // from the nearer end
    if (position < 1 || position > fCount) return nullptr;
    Node* node;
    if (position > fCount / 2) {
      node = fTail;
      for (int32_t i = fCount; i > position; --i) node = node->previous;
    } else {
      node = fHead;
      for (int32_t i = 1; i < position; ++i) node = node->next;
    }
    return node;
  }
  Node* FindNode(const T& element) const {
    Node* node = fHead;
    while (node && !(node->element == element)) node = node->next;
    return node;
  }

  void Link(const T& element, Node* next) {  // null: at the end
    Node* previous = next ? next->previous : fTail;
    Node* made = new Node{previous, next, element};
    (previous ? previous->next : fHead) = made;
    (next ? next->previous : fTail) = made;
    ++fCount;
  }
  void Unlink(Node* node, bool keep) {
    (node->previous ? node->previous->next : fHead) = node->next;
    (node->next ? node->next->previous : fTail) = node->previous;
    --fCount;
    const std::unique_ptr<Node> removed(node);
    if (!keep) this->DisposeElement(removed->element);
  }

  Node* fHead = nullptr;
  Node* fTail = nullptr;
  int32_t fCount = 0;
};

template <class T>
template <class ComesBehind>
void VChainListOf<T>::Sort(ComesBehind comesBehind) {
  std::vector<T> sorted;
  for (const Node* node = fHead; node; node = node->next) sorted.push_back(node->element);
  std::stable_sort(sorted.begin(), sorted.end(),
                   [&](const T& a, const T& b) { return comesBehind(b, a); });
  auto next = sorted.begin();
  for (Node* node = fHead; node; node = node->next) node->element = *next++;
}

// Pointers to objects, which removals delete unless told to keep them. Destroying the list deletes
// none: its owner calls RemoveAll(false) first.
template <class T>
class VChainListPtrOf : public VChainListOf<T> {
 public:
  void DisposeElement(const T& element) override { delete element; }
};

// Keeps its element, whatever else is inserted or removed. When that element itself leaves the
// list, the iterator must be placed anew. Past the end it stays there.
template <class T>
class VChainIteratorOf final : public VIteratorOf<T> {
 public:
  explicit VChainIteratorOf(const VChainListOf<T>* list) { Reset(list); }
  void Reset(const VChainListOf<T>* list) {
    fList = list;
    GoTo(nullptr, kBeforeFirst);
  }

  T Next() override {
    if (fPosition == kBeforeFirst) return First();
    return fNode ? GoTo(fNode->next, fPosition + 1) : T{};
  }
  T Previous() override {
    if (fPosition == kBeforeFirst) return Last();
    return fNode ? GoTo(fNode->previous, fPosition - 1) : T{};
  }
  T Current() override {
    return fPosition == kBeforeFirst ? First() : VChainListOf<T>::ElementOf(fNode);
  }
  T First() override { return fList ? GoTo(fList->fHead, 1) : T{}; }
  T Last() override { return fList ? GoTo(fList->fTail, fList->fCount) : T{}; }

  void FindFirst(const T& element) override {
    First();
    while (fNode && !fList->IsEqual(element, fNode->element)) Next();
  }
  void SetPosition(int32_t position) override {
    if (fList) GoTo(fList->NodeAt(position), position);
  }
  int32_t GetPosition() const override { return fPosition; }

 private:
  using Node = typename VChainListOf<T>::Node;

  T GoTo(const Node* node, int32_t position) {
    fNode = node;
    fPosition = node || position == kBeforeFirst ? position : kPastEnd;
    return VChainListOf<T>::ElementOf(node);
  }

  const VChainListOf<T>* fList;
  const Node* fNode;
  int32_t fPosition;
};

template <class T>
std::unique_ptr<VIteratorOf<T>> VChainListOf<T>::NewIterator(int32_t position) {
  auto made = std::make_unique<VChainIteratorOf<T>>(this);
  made->SetPosition(position);
  return made;
}

}  // namespace zv
