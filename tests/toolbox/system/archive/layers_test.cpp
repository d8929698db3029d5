/*
 * Sends text through stacks of archive layers, for compression, redundancy and interlacing, and
 * looks at both the stored bytes and what comes back. Write builds a stack over a Handle and
 * returns the bytes at the bottom; Read builds the same stack over such bytes and goes on until an
 * error, where kStreamEnd is the good ending. The layers aren't taken from the stored bytes, so
 * both calls need the same FolderArchiveLayers. Damage is done to the string between the two.
 */
#include <gtest/gtest.h>

#include <random>
#include <string>

#include "toolbox/system/archive/compress_stream.h"
#include "toolbox/system/archive/folder_archive_format.h"
#include "toolbox/system/archive/interlace_stream.h"
#include "toolbox/system/archive/redundancy_stream.h"
#include "toolbox/system/files/file_errors.h"

namespace zv {
namespace {

std::string BytesOf(Handle handle) { return {*handle, static_cast<size_t>(GetHandleSize(handle))}; }

std::string Write(const FolderArchiveLayers& layers, const std::string& text) {
  VHandleStream bottom;
  const LayerStack stack(bottom, layers);
  EXPECT_EQ(stack.Top().DoOpenWriting(), 0);
  // Pieces of 5000 bytes, and 7000 in Read, don't fit the 2048 and 32768 of the layers, so the
  // streams have to gather and split.
  for (size_t at = 0; at < text.size(); at += 5000)
    stack.Top().PutData(text.data() + at,
                        static_cast<int32_t>(std::min<size_t>(5000, text.size() - at)));
  EXPECT_EQ(stack.Top().DoCloseWriting(true), 0);
  return BytesOf(bottom.TakeHandle().get());
}

// Reads until an error, which comes back.
std::string Read(const FolderArchiveLayers& layers, const std::string& stored,
                 int16_t* error = nullptr) {
  VPtrStream bottom(stored.data(), std::ssize(stored));
  const LayerStack stack(bottom, layers);
  EXPECT_EQ(stack.Top().DoOpenReading(), 0);
  std::string text;
  // Only an error ends this loop: a layer that gave nothing without setting one would hang the
  // test.
  while (stack.Top().GetError() == 0) {
    char bytes[7000];
    int32_t count = sizeof bytes;
    stack.Top().GetData(bytes, count);
    // The call that meets the error may still have brought bytes; count tells how many.
    text.append(bytes, static_cast<size_t>(count));
  }
  if (error) *error = stack.Top().GetError();
  stack.Top().DoCloseReading();
  return text;
}

std::string Text(size_t size) {
  std::mt19937 random(5);
  std::string text;
  while (text.size() < size) text += std::to_string(random() % 1000) + (random() % 9 ? " " : "\n");
  text.resize(size);
  return text;
}

const FolderArchiveLayers kAllLayers{true, 4, 3};

TEST(ArchiveLayersTest, GiveBackWhatWasWritten) {
  for (const bool compressed : {false, true}) {
    for (const int32_t groupSize : {0, 1, 4}) {
      for (const int32_t step : {0, 1, 2, 5}) {
        const FolderArchiveLayers layers{compressed, groupSize, step};
        // Besides nothing and a single byte, the sizes are edges: four full blocks of a group,
        // seven slices of a frame, and one whole block of the compressor.
        for (const size_t size : {0, 1, 2024 * 4, 2048 * 7, 32768, 100000}) {
          const std::string text = Text(size);
          int16_t error = 0;
          EXPECT_TRUE(Read(layers, Write(layers, text), &error) == text)
              << compressed << " " << groupSize << " " << step << " " << size;
          EXPECT_EQ(error, kStreamEnd);
        }
      }
    }
  }
}

TEST(ArchiveLayersTest, WriteTheFormats) {
  const std::string empty = Write({true, 0, 0}, "");
  // Even without any text the compressor writes its header of 48 bytes.
  EXPECT_EQ(empty.size(), 48u);
  EXPECT_EQ(empty.substr(0, 16), std::string("Comp") + std::string(12, '\0'));

  const std::string group = Write({false, 3, 0}, "abc");
  // Three blocks of data and one of parity follow the group's tag of four bytes, and they are
  // there in full even for "abc".
  EXPECT_EQ(group.size(), 4u + 4 * 2048);
  EXPECT_EQ(group.substr(0, 15), std::string("RDCYSCB2\0\0\0\3abc", 15));
  // A block of 2048 holds 2024 bytes of text. Text that fills all three to the last byte is still
  // followed by a second group.
  EXPECT_EQ(Write({false, 3, 0}, Text(3 * 2024)).size(), 2 * group.size());

  std::string slices;
  for (char slice = 'a'; slice < 'h'; ++slice) slices += std::string(2048, slice);
  const std::string frames = Write({false, 0, 2}, slices + "x");
  ASSERT_EQ(frames.size(), 2u * (12 + 7 * 2048));
  std::string places;
  for (int i = 0; i < 7; ++i) places += frames[12 + i * 2048];
  // With a step of 2, slice k goes to place 2k modulo 7: "b" to 2, "d" to 6, and "e" to 8 - 7 = 1.
  EXPECT_EQ(places, "aebfcgd");
  // The second frame has the step, 2, and the one byte of text it holds, but takes the full size
  // on disk.
  EXPECT_EQ(frames.substr(12 + 7 * 2048, 12), std::string("INTR\0\0\0\2\0\0\0\1", 12));
}

TEST(ArchiveLayersTest, ReadTheOtherByteOrder) {
  // Turns round the four bytes of each field, as a machine of the other byte order would have
  // written them.
  const auto reverse = [](std::string& bytes, size_t from, size_t fields) {
    for (; fields > 0; --fields, from += 4) std::reverse(&bytes[from], &bytes[from] + 4);
  };
  const std::string text = Text(1000);
  std::string block = Write({true, 0, 0}, text), frame = Write({false, 0, 1}, text),
              group = Write({false, 2, 0}, text);
  reverse(block, 0, 4);
  reverse(frame, 0, 3);
  reverse(group, 0, 2);  // tags alone
  EXPECT_EQ(Read({true, 0, 0}, block), text);
  EXPECT_EQ(Read({false, 0, 1}, frame), text);
  EXPECT_EQ(Read({false, 2, 0}, group), text);
}

TEST(ArchiveLayersTest, RebuildOneBlockOfEachGroup) {
  const std::string text = Text(2024 * 6);
  const std::string sound = Write({false, 3, 0}, text);
  // Flipping a bit changes the byte for certain, which writing a random value wouldn't. "damaged"
  // also demands that what was read before the error is right; anything else is "wrong".
  const auto readDamaged = [&](std::initializer_list<size_t> places) {
    std::string damaged = sound;
    for (const size_t place : places) damaged[place] ^= 0x40;
    int16_t error = 0;
    const std::string read = Read({false, 3, 0}, damaged, &error);
    return error == kStreamEnd && read == text                  ? "whole"
           : error == kArchiveDamaged && text.starts_with(read) ? "damaged"
                                                                : "wrong";
  };
  constexpr size_t kBlock = 2048, kGroup = 4 + 4 * kBlock;
  EXPECT_STREQ(readDamaged({0}), "whole");                       // the group's tag
  EXPECT_STREQ(readDamaged({4 + kBlock, kGroup + 4}), "whole");  // tags of blocks
  EXPECT_STREQ(readDamaged({4 + 4}), "whole");                   // a fill that can't be
  // One bad block in each of two groups can be rebuilt, since each group has its own parity.
  EXPECT_STREQ(readDamaged({4 + 1000, kGroup + 100}), "whole");
  EXPECT_STREQ(readDamaged({4 + kBlock - 1}), "whole");        // a digest
  EXPECT_STREQ(readDamaged({4 + 3 * kBlock + 100}), "whole");  // the parity alone
  // Two bad blocks in one group are too many for one parity. The next line is the same case, with
  // the parity as the second one.
  EXPECT_STREQ(readDamaged({4 + 1000, 4 + kBlock + 1000}), "damaged");
  EXPECT_STREQ(readDamaged({kGroup + 1000, kGroup + 3 * kBlock + 100}), "damaged");
  // The digest of the parity is bad, the parity itself isn't.
  EXPECT_STREQ(readDamaged({4 + 1000, kGroup - 1}), "whole");
}

// As pictures and archives are.
TEST(ArchiveLayersTest, TellOfDamageInWhatCantBeCompressed) {
  constexpr size_t kHeader = 48;
  std::mt19937 random(3);
  std::string noise(1000, '\0');
  for (char& byte : noise) byte = static_cast<char>(random());
  std::string stored = Write({true, 0, 0}, noise);
  stored[kHeader + 500] ^= 1;
  int16_t error = 0;
  // Noise is stored as it is, so one flipped bit would pass through unseen without a checksum. The
  // whole block is held back, not just the part after the damage.
  EXPECT_EQ(Read({true, 0, 0}, stored, &error), "");
  EXPECT_EQ(error, kArchiveDamaged);
}

TEST(ArchiveLayersTest, NeverGiveWrongBytesAsSoundOnes) {
  const std::string text = Text(60000);
  const std::string sound = Write(kAllLayers, text);
  std::mt19937 random(1);
  // A third of the rounds cut the end off, and up to four bytes are overwritten. Some rounds do no
  // harm at all, for which the rule holds as well.
  for (int i = 0; i < 300; ++i) {
    std::string damaged = sound;
    if (i % 3 == 0) damaged.resize(random() % damaged.size());
    for (int n = i % 5; n > 0 && !damaged.empty(); --n)
      damaged[random() % damaged.size()] = static_cast<char>(random());
    EXPECT_TRUE(text.starts_with(Read(kAllLayers, damaged))) << i;
  }
  // What isn't guarded by digests may be wrong, but the headers must not lead astray.
  for (const FolderArchiveLayers& layers :
       {FolderArchiveLayers{true, 0, 0}, FolderArchiveLayers{false, 0, 2}}) {
    const std::string stored = Write(layers, text);
    // 48 bytes are the whole header of the compressor; for the interlaced text they are the 12 of
    // the frame and some text.
    for (size_t place = 0; place < 48; ++place) {
      for (const int value : {0, 1, 0x7F, 0x80, 0xFF}) {
        std::string damaged = stored;
        damaged[place] = static_cast<char>(value);
        // The text has 60000 bytes. The bound catches a length in the header that is believed and
        // makes the reader run on.
        EXPECT_LE(Read(layers, damaged).size(), 200000u);
      }
    }
  }
}

TEST(ArchiveLayersTest, RefuseWhatTheyArentOpenFor) {
  VHandleStream bottom;
  VCompressStream layer(&bottom);
  char byte = 0;
  int32_t count = 1;
  EXPECT_EQ(layer.DoCloseReading(), kStreamNotOpen);
  EXPECT_EQ(layer.DoOpenWriting(), 0);
  EXPECT_EQ(layer.DoOpenReading(), kStreamAlreadyOpen);
  EXPECT_EQ(layer.DoCloseReading(), kStreamIsWriting);
  EXPECT_EQ(layer.GetData(&byte, count), kStreamIsWriting);
  // A refused read sets count to 0, so that a caller who goes by it, as Read does, adds nothing.
  EXPECT_EQ(count, 0);
  layer.DoCloseWriting(true);
  EXPECT_EQ(layer.DoOpenReading(), 0);
  EXPECT_EQ(layer.DoCloseWriting(true), kStreamIsReading);
  EXPECT_EQ(layer.SetPos(0), -2);
  EXPECT_EQ(VCompressStream(nullptr).DoOpenReading(), kStreamNothingThere);
}

}  // namespace
}  // namespace zv
