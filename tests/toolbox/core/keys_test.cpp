/*
 * Key tables and the loading of shortcuts are checked. Virtual key codes become characters, and
 * special characters become the numbers of their names, with 0 for plain ones such as A. Shortcuts
 * hands out one handle as a resource, so that LoadKeyShortcuts can be given short and damaged
 * bytes.
 */
#include "toolbox/core/keys.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/base/memory.h"
#include "tests/support/damage.h"
#include "toolbox/core/resource_source.h"
#include "toolbox/core/string.h"

namespace zv {
namespace {

TEST(KeysTest, HaveNumbersAndNames) {
  const struct {
    uint8_t virtualKey;
    int16_t key, name;
  } cases[] = {{122, 158, 5}, {111, 169, 16}, {105, 155, 17}, {0, 'A', 0},
               {18, '1', 0},  {89, 135, 0},   {91, 136, 0},   {126, 144, 28},
               {36, 13, 37},  {51, 149, 33},  {41, 0, 0},     {76, 152, 34}};
  for (const auto& c : cases) {
    EXPECT_EQ(VirtualKeyToChar(c.virtualKey), c.key) << int{c.virtualKey};
    EXPECT_EQ(CharToVirtualKey(c.key), c.name) << c.key;
  }
  EXPECT_EQ(ControlCharToKeyCode(8), 37);
  EXPECT_EQ(ControlCharToKeyCode('x'), 0);
}

class Shortcuts final : public ResourceSource {
 public:
  explicit Shortcuts(const std::string& bytes) : fHandle(NewHandleOf(bytes.data(), bytes.size())) {}
  int16_t GetIDByName(ResType, const VString&) override { return -1; }
  Handle GetResource(ResType type, int16_t id, bool*) override {
    // Any other id gives null, which has to read as an empty list.
    return type == "XKEY"_4 && id == 5 ? fHandle.get() : nullptr;
  }
  void ReleaseResource(Handle) override {}
  void GetString(VString&, int16_t, int16_t) override {}
  void AppendStringList(int16_t, VArrayString&) override {}

 private:
  OwnedHandle fHandle;
};

TEST(KeysTest, ShortcutsAreReadAsFarAsTheyGo) {
  // The count says 3, and an entry takes six bytes: 0 0 1 2 is command 258, then come K and the
  // flags 80. Behind two entries just two bytes remain, so the third is left out.
  Shortcuts source(std::string("\0\3\0\0\1\2K\x80\0\0\0\1L\0\0\0", 16));
  const std::vector<KeyShortcut> shortcuts = LoadKeyShortcuts(source, 5);
  ASSERT_EQ(shortcuts.size(), 2u);
  EXPECT_EQ(shortcuts[0].command, 258);
  EXPECT_EQ(shortcuts[0].key, 'K');
  EXPECT_EQ(shortcuts[0].flags, 0x80);
  EXPECT_TRUE(LoadKeyShortcuts(source, 6).empty());
}

TEST(KeysTest, DamagedShortcutsDoNoHarm) {
  std::mt19937 random(1);
  const std::string whole("\0\3\0\0\1\2K\x80\0\0\0\1L\0\0\0\0\2M\0", 20);
  for (int round = 0; round < 500; ++round) {
    const std::string damaged = Damaged(whole, random);
    Shortcuts source(damaged);
    // However large a damaged count is, no more six-byte entries may come back than the bytes have
    // room for.
    EXPECT_LE(LoadKeyShortcuts(source, 5).size() * 6, damaged.size());
  }
}

}  // namespace
}  // namespace zv
