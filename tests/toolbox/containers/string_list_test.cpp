/*
 * Checks lists that keep many strings in one text and find them by an index from 0. The plain list
 * is followed by a sorted one, one with a number for each name, and one whose indexes stay when
 * strings are deleted.
 */
#include "toolbox/containers/string_list.h"

#include <gtest/gtest.h>

#include <string>

namespace zv {
namespace {

// The slots are given by the caller because a list with stable indexes has more of them than
// GetCount tells.
std::string TextOf(const VIndList& list, int32_t slots) {
  std::string text;
  for (int32_t i = 0; i < slots; ++i) text += std::string(list.GetText(i)) + "|";
  return text;
}

class StringListTest : public testing::Test {
 protected:
  VIndString list{kUnsortedArray};

  void Fill(std::initializer_list<std::string_view> strings) {
    list.Clear();
    for (std::string_view text : strings) list.Append(text);
  }
  std::string Text() const { return TextOf(list, list.GetCount()); }
};

TEST_F(StringListTest, KeepsTheStringsApartWhateverChanges) {
  Fill({"ab", "", "cde"});
  EXPECT_EQ(list.GetTextSize(), 5);
  EXPECT_EQ(Text(), "ab||cde|");
  // Room for two characters: the string is cut, and an index behind the last gives an empty one.
  PStr<2> name("??");
  list.GetPString(2, name);
  EXPECT_EQ(name.View(), "cd");
  list.GetPString(3, name);
  EXPECT_TRUE(name.IsEmpty());

  EXPECT_TRUE(list.InsertAt("xy", 1));
  // Index 4 equals the count and appends; 6 lies behind the five strings and is refused.
  EXPECT_TRUE(list.InsertAt("z", 4));
  EXPECT_FALSE(list.InsertAt("z", 6));
  EXPECT_FALSE(list.InsertAt("z", -1));
  EXPECT_EQ(Text(), "ab|xy||cde|z|");
  EXPECT_TRUE(list.Replace(1, "long text"));
  // The new text lies in the list's own memory, which moves while it is replaced.
  EXPECT_TRUE(list.Replace(3, list.GetText(0)));
  EXPECT_EQ(Text(), "ab|long text||ab|z|");
  list.Delete(0);
  list.DeleteLast();
  list.Delete(7);
  EXPECT_EQ(Text(), "long text||ab|");
}

TEST_F(StringListTest, DeletesOnlyRangesThatLieInside) {
  const struct {
    int32_t index, n;
    const char* left;
  } cases[] = {{1, 2, "a|dddd|"}, {2, 2, "a|bb|"},           {2, 5, "a|bb|ccc|dddd|"},
               {0, 4, ""},        {1, -1, "a|bb|ccc|dddd|"}, {-1, 2, "a|bb|ccc|dddd|"}};
  for (const auto& [index, n, left] : cases) {
    Fill({"a", "bb", "ccc", "dddd"});
    list.DeleteRange(index, n);
    EXPECT_EQ(Text(), left) << index << " " << n;
    // Appending and reading back shows that the ends of the strings still fit after the deletion.
    EXPECT_EQ(list.GetText(list.Append("e")), "e");
  }
}

TEST_F(StringListTest, WithoutMemoryOnlyAReplacedStringIsLost) {
  Fill({"a", "bb", "c"});
  const std::string large(1000, 'x');
  TestMemoryLimit(0);
  EXPECT_EQ(list.Add(large), -1);
  EXPECT_FALSE(list.InsertAt(large, 1));
  EXPECT_EQ(Text(), "a|bb|c|");
  // The old string is gone before the new one finds no room, so an empty one stays in its slot.
  EXPECT_FALSE(list.Replace(1, large));
  TestMemoryLimit(-1);
  EXPECT_EQ(Text(), "a||c|");
}

TEST_F(StringListTest, SortedListsFollowTheLanguage) {
  VIndString sorted;
  for (const char* text : {"b", "a", "B", "b", "\x8A"}) sorted.Add(text);  // the last one: a umlaut
  EXPECT_EQ(sorted.GetText(0), "a");
  EXPECT_EQ(sorted.GetText(1), "\x8A");
  EXPECT_TRUE(sorted.FindPosition("b").found);
  // The umlaut sorts with a, and b, B, b take indexes 2 to 4, so c would come at 5.
  EXPECT_EQ(sorted.FindPosition("c").index, 5);
}

TEST_F(StringListTest, TagsFollowTheirNames) {
  VTaggedIndString tagged;
  EXPECT_EQ(tagged.AddTagged("pears", 5), 0);
  EXPECT_EQ(tagged.GetTextSize(), 12);
  // fig goes before pears, whose tag must move along with it to index 1.
  EXPECT_EQ(tagged.AddTagged("fig", -7), 0);
  EXPECT_EQ(tagged.GetTextSize(), 20);
  PStr<3> name;
  EXPECT_EQ(tagged.GetTagged(0, name), -7);
  EXPECT_EQ(name.View(), "fig");
  EXPECT_EQ(tagged.GetTagged(1, name), 5);
  EXPECT_EQ(name.View(), "pea");
  EXPECT_EQ(tagged.GetTagged(2, name), 0);
  EXPECT_TRUE(name.IsEmpty());
}

TEST_F(StringListTest, StableIndexesOutliveDeletions) {
  VFIIndString stable;
  for (const char* text : {"x", "y", "z"}) stable.Add(text);
  stable.Delete(1);
  // The slot is empty already, and the count must not fall again.
  stable.Delete(1);
  stable.Delete(5);
  EXPECT_EQ(stable.GetCount(), 2);
  EXPECT_EQ(TextOf(stable, 3), "x||z|");
  // A free slot is used first; only then does the list grow, to index 3.
  EXPECT_EQ(stable.Add("new"), 1);
  EXPECT_EQ(stable.Add("more"), 3);
  EXPECT_EQ(TextOf(stable, 4), "x|new|z|more|");
}

}  // namespace
}  // namespace zv
