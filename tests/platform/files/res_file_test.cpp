/*
 * Pins down the byte layout of resource files and the behaviour of their reader and writer. A
 * small sample is written and compared byte for byte, then read back and written again to the same
 * bytes. The remaining tests cover the limits of the format's offsets, the split form that gets
 * round them, and damaged input, where a failed read must leave no resources behind.
 */
#include "platform/files/res_file.h"

#include <gtest/gtest.h>

#include "platform/base/types.h"

namespace zv {
namespace {

std::string Stored(const ResFile& file) {
  std::string bytes;
  EXPECT_EQ(WriteResFile(file, bytes), 0);
  return bytes;
}

// The two "STR " resources are kept apart by a "TEXT", so that the writer has to regroup them.
// -32768 is the lowest possible id.
ResFile Sample() {
  return {0x0080,
          {{"STR "_4, 128, kResPurgeable, "Greeting", "\2Hi"},
           {"TEXT"_4, -32768, 0, "", ""},
           {"STR "_4, 129, kResChanged, "", "\1!"}}};
}

TEST(ResFile, StoresResourcesOfOneTypeTogether) {
  using namespace std::string_literals;
  const std::string bytes = Stored(Sample());
  // Data starts at 0x100 and the map at 0x111. The data takes 0x11 bytes: three lengths of 4 bytes
  // each, plus 3, 2 and 0 bytes of content. The map takes 0x5B.
  EXPECT_EQ(bytes.substr(0, 16), "\0\0\1\0\0\0\1\x11\0\0\0\x11\0\0\0\x5B"s);
  EXPECT_EQ(bytes.substr(256, 17), "\0\0\0\3\2Hi\0\0\0\2\1!\0\0\0\0"s);
  // Counts are stored less one, so \0\1 means two types. The references of "STR " start 18 bytes
  // into the type list (2 + 2 * 8) and those of "TEXT" at 42, after two references of 12 bytes.
  EXPECT_EQ(bytes.substr(256 + 17 + 22, 24), "\0\x80\0\x1C\0\x52\0\1STR \0\1\0\x12TEXT\0\0\0\x2A"s);
  // 0xFFFF stands for no name. The second reference has attributes 0, since kResChanged isn't
  // stored.
  EXPECT_EQ(bytes.substr(256 + 17 + 46),
            "\0\x80\0\0\x20\0\0\0\0\0\0\0"
            "\0\x81\xFF\xFF\0\0\0\7\0\0\0\0"
            "\x80\0\xFF\xFF\0\0\0\x0D\0\0\0\0"
            "\x08Greeting"s);
}

TEST(ResFile, ReadsBackWhatItWrote) {
  ResFile file;
  ASSERT_EQ(ReadResFile(Stored(Sample()), file), 0);
  ASSERT_EQ(file.resources.size(), 3u);
  EXPECT_EQ(file.attributes, 0x0080);
  // Index 1 was the "TEXT" in the sample; grouping has moved the second "STR " there.
  EXPECT_EQ(file.resources[1].data, "\1!");
  EXPECT_EQ(file.Find("TEXT"_4, -32768)->data, "");
  EXPECT_EQ(file.Find("STR "_4, 128)->name, "Greeting");
  EXPECT_EQ(file.Find("STR "_4, 130), nullptr);
  EXPECT_EQ(Stored(file), Stored(Sample()));
}

TEST(ResFile, EmptyMapAndEmptyFork) {
  const std::string bytes = Stored({});
  // 256 bytes come before the map, which needs 30 even without types.
  EXPECT_EQ(bytes.size(), 286u);
  ResFile file = Sample();
  EXPECT_EQ(ReadResFile(bytes, file), 0);
  EXPECT_TRUE(file.resources.empty());
  EXPECT_EQ(ReadResFile("", file), kErrEndOfFile);
}

TEST(ResFile, RefusesWhatTheFormatCannotAddress) {
  std::string bytes = "kept";
  ResFile file;
  // One byte more than three bytes can count, and data offsets have three.
  file.resources.push_back({"DATA"_4, 1, 0, "", std::string(1 << 24, 'x')});
  EXPECT_EQ(WriteResFile(file, bytes), kErrParameter);
  // 5500 references of 12 bytes make 66000, beyond a 16-bit offset.
  file.resources.assign(5500, {"DATA"_4, 1, 0, "", ""});
  EXPECT_EQ(WriteResFile(file, bytes), kErrParameter);
  // Each name takes 256 bytes with its length, so the last would start at 299 * 256 = 76544, again
  // beyond 16 bits.
  file.resources.assign(300, {"DATA"_4, 1, 0, std::string(255, 'n'), ""});
  EXPECT_EQ(WriteResFile(file, bytes), kErrParameter);
  EXPECT_EQ(bytes, "kept");
  // WriteResFiles accepts the very list that was just refused.
  EXPECT_EQ(WriteResFiles(file, bytes), 0);
  ResFile read;
  EXPECT_EQ(ReadResFiles(bytes, read), 0);
  EXPECT_EQ(read.resources.size(), file.resources.size());
  EXPECT_EQ(ReadResFiles(bytes.substr(0, bytes.size() - 1), read), kErrResMapDamaged);
}

// Every cut and every single wrong byte either reads as some map or is refused; the sanitizers
// watch that nothing past the end is touched.
TEST(ResFile, SurvivesDamage) {
  const std::string bytes = Stored(Sample());
  ResFile file;
  // Starts at 1 because empty input has an error of its own, kErrEndOfFile.
  for (size_t size = 1; size < bytes.size(); ++size) {
    const std::string cut = bytes.substr(0, size);
    EXPECT_EQ(ReadResFile(cut, file), kErrResMapDamaged) << size;
    EXPECT_TRUE(file.resources.empty());
  }
  for (size_t i = 0; i < bytes.size(); ++i) {
    // Flips the lowest bit, the highest bit and then all bits of the byte.
    for (const int wrong : {0x01, 0x80, 0xFF}) {
      std::string damaged = bytes;
      damaged[i] = char(damaged[i] ^ wrong);
      EXPECT_TRUE(ReadResFile(damaged, file) == 0 || file.resources.empty());
    }
  }
}

}  // namespace
}  // namespace zv
