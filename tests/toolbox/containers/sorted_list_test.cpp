/*
 * A sorted list decides by itself where an element goes, whatever position the caller names.
 * Positions count from 1, and 0 means that nothing was found.
 */
#include "toolbox/containers/sorted_list.h"

#include <gtest/gtest.h>

#include <string>

namespace zv {
namespace {

struct Numbered {
  int32_t key, number;
  bool operator==(const Numbered&) const = default;
};

class ByKey final : public VSortedListOf<Numbered> {
 public:
  int32_t Compare(const Numbered& stored, const Numbered& other) const override {
    return CompareKey(stored, other.key);
  }
  int32_t CompareKey(const Numbered& stored, int32_t key) const override {
    return (stored.key > key) - (stored.key < key);
  }
};

std::string TextOf(const ByKey& list) {
  std::string text;
  for (const Numbered& e : list) text += std::to_string(e.key) + char('a' + e.number) + " ";
  return text;
}

TEST(SortedListTest, PutsElementsWhereTheyBelongWhateverIsAsked) {
  ByKey list;
  EXPECT_EQ(list.FindKey(5), 0);
  list.Add({5, 0});
  list.AddLast({3, 0});
  list.AddFirst({9, 0});
  list.Insert({7, 0}, 1);
  list.SetAt({1, 0}, 2);
  list.InsertAfter({8, 0}, {1, 0});
  list.Add({3, 1});
  // Seven calls give seven elements: even SetAt replaces none. Among equal keys the newer one
  // comes first, so 3b is before 3a.
  EXPECT_EQ(TextOf(list), "1a 3b 3a 5a 7a 8a 9a ");
  EXPECT_EQ(list.FindKey(8), 6);
  EXPECT_EQ(list.FindKey(4), 0);
  EXPECT_EQ(list.Find({9, 4}), 7) << "the key alone decides";
  EXPECT_EQ(list.GetNextOf({5, 3}).key, 7);

  list.SetUnique(true);
  // Key 5 is there already, so the unique list leaves this one out.
  list.Add({5, 1});
  EXPECT_EQ(list.GetCount(), 7);
}

}  // namespace
}  // namespace zv
