/*
 * Runs two block coders over the same sample texts, forth and back, and holds their output against
 * fixed bytes and an outside program. Compress and Expand wrap the common BlockCoder signature, in
 * which the last two arguments are the text size and 0 for compressing, the room and the coded
 * size for expanding. A negative return value is an error. The parameterized tests cover what both
 * coders share; the others pin down one format each, and some of them pick samples by index, so
 * the order in Samples matters.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <fstream>
#include <random>
#include <string>
#include <vector>

#include "platform/base/bytes.h"
#include "tests/support/test_places.h"
#include "toolbox/system/archive/lz3a.h"
#include "toolbox/system/archive/lzss.h"
#include "toolbox/system/host/process_launcher.h"

namespace zv {
namespace {

std::string Compress(BlockCoder coder, std::string_view text) {
  std::string coded(text.size() * 2 + 100, '\xEE');
  const int32_t size = coder(text.data(), coded.data(), static_cast<int32_t>(text.size()), 0);
  EXPECT_GE(size, 0);
  // A negative size has been reported above; it is clamped since resize would take it as a huge
  // number.
  coded.resize(std::max(size, 0));
  return coded;
}

// With the coded bytes and the room at the ends of their blocks, where the sanitizers see any step
// too far.
std::string Expand(BlockCoder coder, std::string_view coded, int32_t room, int32_t* result = {}) {
  const std::vector<char> source(coded.begin(), coded.end());
  std::vector<char> text(room);
  const int32_t size = coder(source.data(), text.data(), room, static_cast<int32_t>(coded.size()));
  // The text returned can't tell an error from an empty result, so the raw value goes out here.
  if (result) *result = size;
  EXPECT_LE(size, room);
  return {text.data(), static_cast<size_t>(std::max(size, 0))};
}

std::string Hex(std::string_view bytes) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  std::string text;
  for (const char byte : bytes)
    text.append({kDigits[static_cast<uint8_t>(byte) >> 4], kDigits[byte & 15]});
  return text;
}

std::vector<std::string> Samples() {
  std::mt19937 random(7);
  // New samples belong at the end: 5 is the long noise and 7 the words, and tests ask for them by
  // these numbers.
  std::vector<std::string> samples = {"", "a", "ab", "aaaa", std::string(1000, '\0')};
  std::string noise(40000, '\0'), words, rare, far;
  std::ranges::generate(noise, [&] { return static_cast<char>(random()); });
  while (words.size() < 32000) words += "word" + std::to_string(random() % 500) + ' ';
  // Frequencies like those of Fibonacci's numbers ask for codes that are too long.
  for (int i = 0, a = 1, b = 1; i < 21; ++i, b = std::exchange(a, a + b)) rare.append(a, char(i));
  // In order, the equal bytes would form runs and be coded as copies. Shuffled, they are mostly
  // coded one by one, and their counts of 1, 2, 3, 5, 8 up to 17711 shape the code.
  std::ranges::shuffle(rare, random);
  // The 300 bytes repeat what is exactly 8192 back, the size of the LZSS window. The last part
  // begins at 8492 and, after 200 bytes that are also found nearby, repeats only what is 8392
  // back, which is out of reach.
  far = noise.substr(0, 8192) + noise.substr(0, 300) + noise.substr(100, 8000);
  std::string steps;  // each text of the tree is greater than the one before
  for (int i = 0; i < 10000; ++i) steps += {'a', 'b', char(i / 100), char(i % 100)};
  samples.insert(samples.end(), {noise, noise.substr(0, 33), words, rare, far, steps});
  return samples;
}

struct CoderPair {
  BlockCoder compress, expand;
};
class BlockCodersTest : public testing::TestWithParam<CoderPair> {};

TEST_P(BlockCodersTest, ExpandWhatTheyCompressed) {
  const auto [compress, expand] = GetParam();
  for (const std::string& text : Samples()) {
    const std::string coded = Compress(compress, text);
    EXPECT_TRUE(Expand(expand, coded, static_cast<int32_t>(text.size())) == text) << text.size();
  }
}

// Nothing is said about the text that comes out. What counts is that the coder ends, reports no
// more than the room, and stays within its blocks.
TEST_P(BlockCodersTest, SurviveDamage) {
  const auto [compress, expand] = GetParam();
  std::mt19937 random(11);
  for (const std::string& text : Samples()) {
    const std::string coded = Compress(compress, text.substr(0, 3000));
    for (int i = 0; i < 300; ++i) {
      std::string damaged = coded.substr(0, random() % (coded.size() + 1));
      // One bit flips in three rounds of four; the fourth round only cuts off the end. The room is
      // random too, so it may be smaller or larger than the text.
      if (!damaged.empty() && i % 4) damaged[random() % damaged.size()] ^= char(1 << random() % 8);
      Expand(expand, damaged, static_cast<int32_t>(random() % 4000));
    }
  }
}

INSTANTIATE_TEST_SUITE_P(All, BlockCodersTest,
                         testing::Values(CoderPair{CompressBlockLZ3a, ExpandBlockLZ3a},
                                         CoderPair{CompressBlockLZSS, ExpandBlockLZSS}));

// Coding and expanding could change together without the round trip noticing, so the first bytes
// and the whole size are fixed here. Text that doesn't shrink costs four bytes: 1 becomes 5, and
// 40000 become 40004.
TEST(LZ3aTest, WritesTheFormat) {
  const struct {
    std::string text, begin;
    size_t size;
  } kCases[] = {
      {"", "00000000", 4},
      {"x", "0100000078", 5},
      {"123456789012345678" + std::string(300, 'x'), "00000000F1FF7F80787878", 54},
      {std::string(1000, '\0'), "00000000F8FF0000000F00", 134},
  };
  for (const auto& expected : kCases) {
    const std::string coded = Compress(CompressBlockLZ3a, expected.text);
    EXPECT_EQ(Hex(coded).substr(0, expected.begin.size()), expected.begin);
    EXPECT_EQ(coded.size(), expected.size);
  }
  EXPECT_EQ(Compress(CompressBlockLZ3a, Samples()[5]).size(), 40004u);
}

// In the coded "a", 0001 is the number of items. After it come 19 zero bits, then nine bits with
// 0x61, the letter itself, then zeros to the end.
TEST(LZSSTest, WritesTheFormat) {
  // One item; its code, that of the lengths and that of the distances have a single symbol.
  EXPECT_EQ(Hex(Compress(CompressBlockLZSS, "a")), "00010000061000");
  // Three items: "x", and copies of 256 and 43 bytes from the byte before.
  const std::string run = Compress(CompressBlockLZSS, std::string(300, 'x'));
  EXPECT_EQ(Hex(run).substr(0, 4), "0003");
  EXPECT_LT(run.size(), 24u);
}

// The CRC that LHA keeps of the expanded text: it starts at 0 and takes the lowest bit first,
// hence the mirrored polynomial 0xA001.
uint16_t Crc16(std::string_view text) {
  uint32_t crc = 0;
  for (const char byte : text) {
    crc ^= static_cast<uint8_t>(byte);
    for (int i = 0; i < 8; ++i) crc = crc >> 1 ^ (crc & 1 ? 0xA001 : 0);
  }
  return static_cast<uint16_t>(crc);
}

// One file, with the oldest kind of header.
std::string LhaArchive(std::string_view text, std::string_view coded) {
  ByteWriter fields(std::endian::little);
  fields.Bytes("-lh5-");
  fields.U32(static_cast<uint32_t>(coded.size()));
  fields.U32(static_cast<uint32_t>(text.size()));
  fields.U32(0);       // time
  fields.U16(0x0020);  // an ordinary file, header level 0
  fields.PString("text");
  fields.U16(Crc16(text));
  // The size leaves out the two bytes that stand before the fields, itself and the checksum.
  std::string archive = {static_cast<char>(fields.Size()), '\0'};
  // The checksum is the sum of the fields' bytes, kept to its low eight bits.
  for (const char byte : fields.View()) archive[1] = static_cast<char>(archive[1] + byte);
  // The zero at the end stands where the size of another header would be, and so ends the archive.
  return archive.append(fields.View()).append(coded) + '\0';
}

TEST(LZSSTest, IsReadByOthers) {
  const std::string path = TestHomeFolder() + "/text.lzh";
  for (const std::string& text : Samples()) {
    if (text.empty()) continue;  // extractors don't look at the coded bytes then
    // The stream is a temporary, so the file is written and closed before the program starts.
    std::ofstream(path, std::ios::binary) << LhaArchive(text, Compress(CompressBlockLZSS, text));
    VProcessLauncher lha;
    lha.SetProgramPath("lha");
    lha.SetArgumentVector({"lha", "pq", path});
    ASSERT_EQ(lha.Launch(), 0);
    std::string extracted;
    char bytes[4096];
    // The output is read to its end before Wait, or a child with much to say could be stuck
    // writing. Zero bytes don't end the loop, a negative count does.
    for (int32_t n; (n = lha.ReadFromChild(bytes, sizeof bytes)) >= 0;) extracted.append(bytes, n);
    EXPECT_EQ(lha.Wait(), 0);
    EXPECT_TRUE(extracted == text) << text.size();
  }
}

TEST(LZSSTest, GivesAsMuchAsIsAskedFor) {
  const std::string text = Samples()[7], coded = Compress(CompressBlockLZSS, text);
  EXPECT_EQ(Expand(ExpandBlockLZSS, coded, 100), text.substr(0, 100));
  // Asking for nine bytes too many is no error: they count in the size and are zero.
  const std::string more = Expand(ExpandBlockLZSS, coded, static_cast<int32_t>(text.size()) + 9);
  EXPECT_TRUE(more == text + std::string(9, '\0'));
}

// The second input is the coded "a" with 0x100 in place of 0x61 in its nine bits. That is the
// first value above the bytes, so it calls for a copy.
TEST(LZSSTest, RefusesWhatIsNoCode) {
  int32_t result = 0;
  Expand(ExpandBlockLZSS, std::string(20, '\xFF'), 100, &result);
  EXPECT_EQ(result, kDamagedBlock);
  // One match, where there is nothing yet to be copied.
  Expand(ExpandBlockLZSS, {"\0\1\0\0\x10\0\0", 7}, 100, &result);
  EXPECT_EQ(result, kDamagedBlock);
}

}  // namespace
}  // namespace zv
