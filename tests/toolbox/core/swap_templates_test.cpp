/*
 * Reverses the bytes of binary blocks as described by small text templates, and checks the result
 * in both directions. ParseByteSwapTemplates or LoadByteSwapTemplates has to run first; the swap
 * functions then find a template by its number. Swapped() is the common path: it swaps a block as
 * incoming, then a copy of the outcome as outgoing, and returns the bytes with the count of those
 * covered.
 */
#include "toolbox/core/swap_templates.h"

#include <gtest/gtest.h>

#include <random>

#include "platform/files/resources.h"

namespace zv {
namespace {

// The position in the list is the kind.
const std::vector<std::string> kKeywords = {
    "",  "byte", "short", "long",   "pstring", "skip",      "repeat",  "times", "end",
    "-", "-",    "real",  "switch", "case",    "endswitch", "endcase", "even",  "quad"};

// Only the result code of the outgoing call is checked here, not its bytes.
std::string Swapped(int32_t number, std::string data, int16_t result = 0) {
  int32_t covered = 0;
  std::string back = data;
  EXPECT_EQ(SwapDataByTemplate(number, data, &covered), result);
  back = data;
  EXPECT_EQ(SwapDataByTemplateOut(number, back), result);
  data += "|" + std::to_string(covered);
  return data;
}

// Template 12 covers 2 + 3 * 4 = 14 bytes. When the data ends early, whole values are still
// reversed and a rest too short for one stays as it is. A kind without a case, such as 7, goes on
// behind the switch, and an unknown number leaves the data alone.
TEST(SwapTemplatesTest, ReversesWhatTheLinesDescribe) {
  ParseByteSwapTemplates(
      "Plain 12\r\n short\r\n long [3]\r\nend\r\n\r\n"
      "Item 1\n byte\n short\nend\n"
      "List 2\n short n\n pstring\n repeat n Item\n skip 1\nend\n"
      "Choice 3\n long kind\n switch kind\n case 1\n  short\n endcase\n case 2\n  long\n endcase\n"
      " endswitch\n times 2 Item\nend",  // the last line may lack its end
      kKeywords);
  const struct {
    int32_t number;
    std::string data, swapped;
    int16_t result = 0;
  } cases[] = {
      {12, "abABCDABCDABCD", "baDCBADCBADCBA|14"},
      {12, "abABCDABCD", "baDCBADCBA|10", kSwapPastEnd},
      {12, "abABCDAB", "baDCBAAB|6", kSwapPastEnd},
      {2, std::string("\2\0\3xyz-ab-ab.", 13), std::string("\0\2\3xyz-ba-ba.|13", 16)},
      {2, std::string("\0\0\0.", 4), std::string("\0\0\0.|4", 6)},
      {3, std::string("\1\0\0\0ab-cd-ef", 12), std::string("\0\0\0\1ba-dc-fe|12", 15)},
      {3, std::string("\7\0\0\0-cd-ef", 10), std::string("\0\0\0\7-dc-fe|10", 13)},
      {99, "ab", "ab|0"},
      {0, "ab", "ab|0"},
  };
  for (const auto& [number, data, swapped, result] : cases)
    EXPECT_EQ(Swapped(number, data, result), swapped) << number;
}

// The count 2 is readable only while it has our order, "\0\2"; once reversed it would be 512.
// Incoming data needs the opposite order: reverse, then read.
TEST(SwapTemplatesTest, OutgoingBlocksAreReadBeforeTheyAreReversed) {
  ParseByteSwapTemplates("Item 1\n short\nend\nList 2\n short n\n repeat n Item\nend\n", kKeywords);
  const std::string ours("\0\2abcd", 6), theirs("\2\0badc", 6);
  std::string data = ours;
  SwapDataByTemplateOut(2, data);
  EXPECT_EQ(data, theirs);
  SwapDataByTemplate(2, data);
  EXPECT_EQ(data, ours);
}

TEST(SwapTemplatesTest, FaultyFilesAndDataDoNoHarm) {
  ParseByteSwapTemplates(
      "Wrong 70000\n short\nend\n"
      "Empty 1\nend\n"
      "Names 2\n long n\n repeat x Nobody\n repeat n Empty\n switch y\n endswitch\nend\n"
      "Cut 3\n short",
      kKeywords);
  // Reversed, this is the count 0x7FFFFFFF, for a template that consumes no data.
  std::string data("\xFF\xFF\xFF\x7F", 4);
  EXPECT_EQ(SwapDataByTemplate(2, data), 0);  // and comes back at all
  EXPECT_EQ(data, "\x7F\xFF\xFF\xFF");
  EXPECT_EQ(Swapped(3, "ab"), "ba|2");
  EXPECT_EQ(SwapDataByTemplate(70000, data), 0);
}

TEST(SwapTemplatesTest, ShippedFileStandsUpToAnyData) {
  ASSERT_NE(OpenProgramResources(), -1);
  testing::internal::CaptureStderr();
  ASSERT_EQ(LoadByteSwapTemplates(), 0);
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
  EXPECT_EQ(Swapped(88, "abABCD"), "baDCBA|6");

  // The fixed seed gives the same blocks in each run. Their outcome isn't looked at: each call
  // just has to return.
  std::minstd_rand random(1);
  for (int round = 0; round < 20000; ++round) {
    std::string data(random() % 200, 0);
    for (char& byte : data) byte = random() % 3 ? 0 : static_cast<char>(random());
    SwapDataByTemplate(static_cast<int32_t>(random() % 200), data);
  }
}

}  // namespace
}  // namespace zv
