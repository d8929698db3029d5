// What both kinds of lists have in common, and where they differ.
#include "toolbox/containers/list.h"

#include <gtest/gtest.h>

#include <vector>

#include "toolbox/containers/array_list.h"
#include "toolbox/containers/chain_list.h"

namespace zv {
namespace {

using Numbers = std::vector<int32_t>;

template <class List>
Numbers ElementsOf(const List& list) {
  Numbers elements;
  for (int32_t i = 1; i <= list.GetCount(); ++i) elements.push_back(list.GetAt(i));
  return elements;
}

// Notes its number when it is deleted, and takes itself out of its list as windows do.
class Noted : public VObject {
 public:
  Noted(VListOf<Noted*>& list, Numbers& deleted, int32_t number)
      : fList(list), fDeleted(deleted), fNumber(number) {
    list.Add(this);
  }
  ~Noted() override {
    // With true the list just forgets the object; false would delete it a second time. The list
    // has to outlive the object, which keeps a reference to it.
    fList.Remove(this, true);
    fDeleted.push_back(fNumber);
  }

 private:
  VListOf<Noted*>& fList;
  Numbers& fDeleted;
  int32_t fNumber;
};

// Stands for one kind of list in the tests below. kIsArray picks the expected result where the
// kinds differ.
struct ArrayKind {
  static constexpr bool kIsArray = true;
  using List = VArrayListOf<int32_t>;
  using OwningList = VArrayListPtrOf<Noted*>;
  using Iterator = VArrayIteratorOf<int32_t>;
};
struct ChainKind {
  static constexpr bool kIsArray = false;
  using List = VChainListOf<int32_t>;
  using OwningList = VChainListPtrOf<Noted*>;
  using Iterator = VChainIteratorOf<int32_t>;
};

// Each typed test runs once for each kind. `this->` is needed there because the base class depends
// on the kind.
template <class Kind>
class ListTest : public testing::Test {
 protected:
  typename Kind::List list;
  void Fill(const Numbers& elements) {
    list.RemoveAll(true);
    for (int32_t element : elements) list.Add(element);
  }
};
using Kinds = testing::Types<ArrayKind, ChainKind>;
TYPED_TEST_SUITE(ListTest, Kinds);

TYPED_TEST(ListTest, InsertsAtThePositionOrTheNearerEnd) {
  // Positions count from 1. Those below mean the front, those above 6 the end: with five elements,
  // 6 is the place behind the last.
  const struct {
    int32_t position;
    Numbers expected;
  } cases[] = {{-5, {9, 1, 2, 3, 4, 5}}, {0, {9, 1, 2, 3, 4, 5}}, {1, {9, 1, 2, 3, 4, 5}},
               {2, {1, 9, 2, 3, 4, 5}},  {5, {1, 2, 3, 4, 9, 5}}, {6, {1, 2, 3, 4, 5, 9}},
               {12, {1, 2, 3, 4, 5, 9}}};
  for (const auto& [position, expected] : cases) {
    this->Fill({1, 2, 3, 4, 5});
    this->list.Insert(9, position);
    EXPECT_EQ(ElementsOf(this->list), expected) << position;
    this->list.RemoveAll(true);
    this->list.Insert(9, position);
    EXPECT_EQ(ElementsOf(this->list), Numbers{9}) << position;
  }
}

TYPED_TEST(ListTest, FindsNeighboursOfTheFirstEqualElement) {
  // An array treats a missing element as if it stood before the first, whose value is 1 here; a
  // chain answers nothing.
  const int32_t afterAbsent = TypeParam::kIsArray ? 1 : 0;
  this->Fill({1, 2, 3, 2});
  EXPECT_EQ(this->list.Find(2), 2);
  EXPECT_EQ(this->list.Find(7), 0);
  EXPECT_EQ(this->list.GetEqual(7), 0);
  EXPECT_EQ(this->list.GetNextOf(2), 3);
  EXPECT_EQ(this->list.GetPreviousOf(2), 1);
  EXPECT_EQ(this->list.GetPreviousOf(1), 0);
  EXPECT_EQ(this->list.GetPreviousOf(7), 0);
  EXPECT_EQ(this->list.GetNextOf(7), afterAbsent);

  // Takes out the first 2 and leaves the one at the end; a missing 7 changes nothing.
  this->list.Remove(2, true);
  this->list.Remove(7, true);
  EXPECT_EQ(ElementsOf(this->list), (Numbers{1, 3, 2}));
  EXPECT_EQ(this->list.GetNextOf(2), 0);
}

TYPED_TEST(ListTest, InsertsBesideAnElementOrWhereItsKindPutsTheRest) {
  this->Fill({1, 2});
  this->list.InsertAfter(8, 2);
  this->list.InsertBefore(9, 1);
  EXPECT_EQ(ElementsOf(this->list), (Numbers{9, 1, 2, 8}));
  // Beside a missing element, an array inserts at the front: 8, then 9 before it. A chain adds at
  // the end: 8, then 9.
  this->Fill({1, 2});
  this->list.InsertAfter(8, 7);
  this->list.InsertBefore(9, 7);
  EXPECT_EQ(ElementsOf(this->list),
            TypeParam::kIsArray ? (Numbers{9, 8, 1, 2}) : (Numbers{1, 2, 8, 9}));
}

TYPED_TEST(ListTest, ReplacesAndRemovesOnlyWhatIsThere) {
  this->Fill({1, 2, 3, 4});
  for (int32_t outside : {-1, 0, 5}) {
    this->list.SetAt(9, outside);
    this->list.RemoveAt(outside, true);
    EXPECT_EQ(this->list.GetAt(outside), 0);
  }
  EXPECT_EQ(ElementsOf(this->list), (Numbers{1, 2, 3, 4}));
  this->list.SetAt(9, 3);
  this->list.RemoveAt(4, true);
  this->list.RemoveAt(1, true);
  EXPECT_EQ(ElementsOf(this->list), (Numbers{2, 9}));
  this->list.AddLast(7);
  EXPECT_EQ(this->list.GetLast(), 7);
}

TYPED_TEST(ListTest, UniqueListsRefuseWhatTheyHave) {
  // The two 1s are older than the rule and stay, for it is checked as elements come in.
  this->Fill({1, 1, 2});
  this->list.SetUnique(true);
  this->list.Add(1);
  this->list.AddFirst(2);
  this->list.Insert(2, 2);
  EXPECT_EQ(ElementsOf(this->list), (Numbers{1, 1, 2}));
  this->list.Add(3);
  // An array refuses the second 3; a chain doesn't check here and puts it behind the first 1.
  this->list.InsertAfter(3, 1);
  EXPECT_EQ(ElementsOf(this->list),
            TypeParam::kIsArray ? (Numbers{1, 1, 2, 3}) : (Numbers{1, 3, 1, 2, 3}));
}

TYPED_TEST(ListTest, RemovalDeletesObjectsThatLeaveTheirListThemselves) {
  typename TypeParam::OwningList owning;
  Numbers deleted;
  // Declared after the list and the notes that its destructor uses, so it ends before them. It
  // stands at position 1.
  auto kept = std::make_unique<Noted>(owning, deleted, 1);
  for (int32_t i = 2; i <= 5; ++i) new Noted(owning, deleted, i);
  owning.Add(nullptr);

  // Deletes number 3, whose destructor calls the list again while RemoveAt is still at work.
  owning.RemoveAt(3, false);
  EXPECT_EQ(deleted, Numbers{3});
  owning.RemoveAt(1, true);
  // 2, 4, 5 and null are left. An array deletes from the end, a chain from the front; null is
  // passed over.
  owning.RemoveAll(false);
  EXPECT_EQ(deleted, TypeParam::kIsArray ? (Numbers{3, 5, 4, 2}) : (Numbers{3, 2, 4, 5}));
  EXPECT_TRUE(owning.IsEmpty());

  {
    typename TypeParam::OwningList other;
    other.Add(kept.get());
  }
  EXPECT_EQ(deleted.size(), 4u) << "destroying a list deletes nothing";
}

TYPED_TEST(ListTest, IteratorsWalkBothWaysAndStopAtTheEnds) {
  this->Fill({10, 20, 30});
  typename TypeParam::Iterator walk(&this->list);
  EXPECT_EQ(walk.GetPosition(), kBeforeFirst);
  for (int32_t i = 1; i <= 3; ++i) {
    EXPECT_EQ(walk.Next(), i * 10);
    EXPECT_EQ(walk.Current(), i * 10);
    EXPECT_EQ(walk.GetPosition(), i);
  }
  EXPECT_EQ(walk.Next(), 0);
  EXPECT_EQ(walk.GetPosition(), kPastEnd);
  EXPECT_EQ(walk.Current(), 0);
  // From the end, Previous answers 0 in both kinds. Next then begins again at 10 in an array, but
  // still answers 0 in a chain.
  EXPECT_EQ(walk.Previous(), 0);
  EXPECT_EQ(walk.Next(), TypeParam::kIsArray ? 10 : 0);

  walk.Reset(&this->list);
  EXPECT_EQ(walk.Previous(), 30);
  EXPECT_EQ(walk.Previous(), 20);
  EXPECT_EQ(walk.GetPosition(), 2);
  EXPECT_EQ(walk.First(), 10);
  EXPECT_EQ(walk.Previous(), 0);

  walk.Reset(&this->list);
  // Asking a fresh iterator for its element puts it on the first, so Next goes on to 20 and not to
  // 10.
  EXPECT_EQ(walk.Current(), 10);
  EXPECT_EQ(walk.Next(), 20);
  EXPECT_EQ(walk.Last(), 30);
}

TYPED_TEST(ListTest, IteratorsGoToPositionsAndElements) {
  this->Fill({10, 20, 30, 20, 50});
  for (int32_t position = 1; position <= 5; ++position) {
    const auto walk = this->list.NewIterator(position);
    EXPECT_EQ(walk->GetPosition(), position);
    EXPECT_EQ(walk->Current(), this->list.GetAt(position));
  }
  for (int32_t outside : {-5, 0, 6}) {
    const auto walk = this->list.NewIterator(outside);
    EXPECT_EQ(walk->GetPosition(), kPastEnd);
    EXPECT_EQ(walk->Current(), 0);
  }
  const auto walk = this->list.NewIterator();
  walk->FindFirst(20);
  EXPECT_EQ(walk->GetPosition(), 2);
  walk->FindFirst(99);
  EXPECT_EQ(walk->GetPosition(), kPastEnd);
}

TYPED_TEST(ListTest, IteratorsWithoutElementsAnswerNothing) {
  typename TypeParam::Iterator overEmpty(&this->list), overNone(nullptr);
  for (auto* walk : {&overEmpty, &overNone}) {
    EXPECT_EQ(walk->Next(), 0);
    EXPECT_EQ(walk->Previous(), 0);
    EXPECT_EQ(walk->First(), 0);
    EXPECT_EQ(walk->Last(), 0);
    EXPECT_EQ(walk->Current(), 0);
    walk->FindFirst(1);
    walk->SetPosition(1);
    // FindFirst and SetPosition must not lead to an element; the exact value is left open.
    EXPECT_LE(walk->GetPosition(), kPastEnd);
  }
}

TYPED_TEST(ListTest, ItemReferencesKnowTheEnds) {
  this->Fill({10, 20, 30, 40});
  const auto item = this->list.NewItemRef(4, kMoveTo);
  EXPECT_TRUE(item->IsLast());
  const auto first = item->Clone();
  EXPECT_TRUE(first->Move(1, kMoveTo).IsFirst());
  EXPECT_EQ(item->GetPosition(), 4);
  this->list.Add(50);
  // Compared with the list as it is now, so the added 50 takes its place as the last.
  EXPECT_FALSE(item->IsLast());
}

TEST(ArrayListTest, GrowsWithTenPlacesToSpareAndKeepsItsElementsWithoutMemory) {
  VArrayListOf<int32_t> list;
  list.Add(1);
  TestMemoryLimit(0);
  // The first Add made room for 1 + 10 elements. So 2 to 11 fit without new memory and 12 is
  // dropped.
  for (int32_t i = 2; i <= 12; ++i) list.Add(i);
  TestMemoryLimit(-1);
  EXPECT_EQ(list.GetCount(), 11);
  // The 11 places are taken, so this needs a larger block, and the element must keep its value
  // during the move.
  list.AddFirst(list.GetLast());  // an element of the list itself
  EXPECT_EQ(list.GetFirst(), 11);
  const VArrayListOf<int32_t> copy = list;
  list.RemoveAll(true);
  EXPECT_EQ(copy.GetCount(), 12);
}

TEST(ChainListTest, TakesElementsOutAndOver) {
  VChainListOf<int32_t> queue, more;
  for (int32_t i : {1, 2}) queue.Add(i);
  for (int32_t i : {3, 4}) more.Add(i);
  queue.TakeAll(more);
  queue.TakeAll(more);
  EXPECT_TRUE(more.IsEmpty());
  more.TakeAll(queue);
  EXPECT_EQ(ElementsOf(more), (Numbers{1, 2, 3, 4}));
  EXPECT_EQ(more.TakeFirst(), 1);
  // Looks backwards, which shows that the links still fit after the lists were joined.
  EXPECT_EQ(more.GetPreviousOf(3), 2);
  EXPECT_EQ(queue.TakeFirst(), 0);
}

TEST(ChainListTest, SortsAndKeepsTheOrderOfEquals) {
  VChainListOf<int32_t> list;
  for (int32_t i : {31, 12, 30, 11, 22}) list.Add(i);
  // True means that `a` belongs behind `b`, so the tens rise. Equal tens give false and stay as
  // they were: 12 before 11, 31 before 30.
  list.Sort([](int32_t a, int32_t b) { return a / 10 > b / 10; });
  EXPECT_EQ(ElementsOf(list), (Numbers{12, 11, 22, 31, 30}));
}

TEST(ChainListTest, NullIsNeverRefused) {
  VChainListOf<VObject*> list;
  list.SetUnique(true);
  list.Add(nullptr);
  list.Add(nullptr);
  EXPECT_EQ(list.GetCount(), 2);
}

}  // namespace
}  // namespace zv
