/*
 * Writes IFF documents into memory handles and parses documents given as bytes, checking layout,
 * limits, byte order and error codes. Writers open a document context, nest groups and chunks in
 * it and must end them from the inside out. Readers derive from IFFClientFrame: IFFParse calls
 * them for a group, and they enter it, step through its members and leave it. Collector serves the
 * tests that compare contents or statuses, while small local frames check single read calls.
 */
#include "iff/iff_chunks.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

namespace zv {
namespace {

using namespace std::string_literals;

// Takes the length from the handle, as the bytes contain zeros that would end a C string.
std::string BytesOf(Handle handle) {
  return std::string(*handle, static_cast<size_t>(GetHandleSize(handle)));
}

// Collects the chunks of all groups as "path/ID=data".
class Collector final : public IFFClientFrame {
 public:
  int32_t Form(IFFContext& context) override { return ReadMembers(context); }
  // Lists and cats come back to this same frame for their members and add nothing to the path
  // themselves.
  int32_t List(IFFContext& context) override { return IFFParseGroup(context, *this); }
  int32_t Cat(IFFContext& context) override { return IFFParseGroup(context, *this); }
  int32_t Prop(IFFContext& context) override { return ReadMembers(context); }

  std::vector<std::string> chunks;

 private:
  static std::string Name(int32_t id) {
    // Puts the id into big-endian order in memory, so that its four characters come out in reading
    // order on any machine.
    const be32 stored(id);
    return std::string(reinterpret_cast<const char*>(&stored), sizeof stored);
  }
  int32_t ReadMembers(IFFContext& context) {
    std::string before = fPath;
    fPath += Name(context.groupType) + "/";
    IFFContext group;
    int32_t status = IFFEnterGroup(context, group);
    while (status == kIFFContinue) {
      // An id above zero is a data chunk. Anything else is a status: kIFFContinue after a nested
      // group, which keeps the loop going, or the end or an error, which stops it.
      int32_t id = IFFParseNestedGroup(group);
      if (id <= 0) {
        status = id;
        continue;
      }
      // Takes at most 64 bytes, so that a huge declared size cannot ask for a huge string.
      std::string data(static_cast<size_t>(std::min(group.chunkSize, 64)), 0);
      status = IFFReadBytes(group, data.data(), static_cast<int32_t>(data.size()));
      chunks.push_back(fPath + Name(id) + "=" + data);
    }
    IFFLeaveGroup(group);
    // Gives the parent its path back, so that LAST after the nested OBJG is listed as "LAYO/LAST".
    fPath = before;
    // The end of this group is no reason for the parent to stop, but errors are passed up.
    return status == kIFFEndOfGroup ? kIFFContinue : status;
  }

  std::string fPath;
};

int32_t Parse(std::string_view bytes, Collector& reader) {
  OwnedHandle handle(NewHandleOf(bytes.data(), bytes.size()));
  auto stream = IFFOpenHandleStream(handle.get());
  int32_t status = IFFParse(*stream, reader);
  // Closes the stream while the handle it works on still exists.
  IFFCloseStream(std::move(stream));
  return status;
}

TEST(IFFChunksTest, WriteNestedGroupsAndReadThemAgain) {
  OwnedHandle handle(NewHandle(0));
  auto stream = IFFOpenHandleStream(handle.get());
  IFFContext document, form, group;
  EXPECT_EQ(IFFOpenWriteContext(*stream, document, kIFFSizeUnknown), 0);
  EXPECT_EQ(IFFBeginGroup(document, "FORM"_4, kIFFSizeUnknown, "LAYO"_4, form), 0);
  EXPECT_EQ(IFFWriteChunk(form, "NAME"_4, 3, "abc"), 0);
  EXPECT_EQ(IFFBeginGroup(form, "FORM"_4, kIFFSizeUnknown, "OBJG"_4, group), 0);
  EXPECT_EQ(IFFBeginChunk(group, "TEXT"_4, kIFFSizeUnknown), 0);
  EXPECT_EQ(IFFWriteBytes(group, "he", 2), 0);
  EXPECT_EQ(IFFWriteBytes(group, "llo", 3), 0);
  // A refused call leaves the writer as it was: the chunk and then the group can still be ended
  // properly.
  EXPECT_EQ(IFFEndGroup(group), kIFFClientError) << "its chunk is still open";
  EXPECT_EQ(IFFEndChunk(group), 0);
  EXPECT_EQ(IFFEndGroup(group), 0);
  EXPECT_EQ(IFFWriteChunk(form, "LAST"_4, 0, ""), 0);
  EXPECT_EQ(IFFEndGroup(form), 0);
  EXPECT_EQ(IFFBeginChunk(document, "FORM"_4, 0), kIFFClientError) << "one group at the top";
  EXPECT_EQ(IFFCloseStream(std::move(stream)), 0);

  // Sizes left unknown were filled in at the end, counting pad bytes of members but not a chunk's
  // own. The inner group has 4 + 8 + 5 + 1 = 18 (0x12), the outer 4 + 12 + 26 + 8 = 50 (0x32).
  EXPECT_EQ(BytesOf(handle.get()),
            "FORM\0\0\0\x32LAYONAME\0\0\0\3abc\0"
            "FORM\0\0\0\x12OBJGTEXT\0\0\0\5hello\0LAST\0\0\0\0"s);
  Collector reader;
  EXPECT_EQ(Parse(BytesOf(handle.get()), reader), 0);
  EXPECT_EQ(reader.chunks,
            (std::vector<std::string>{"LAYO/NAME=abc", "LAYO/OBJG/TEXT=hello", "LAYO/LAST="}));
}

TEST(IFFChunksTest, HoldWritersToWhatTheyDeclared) {
  OwnedHandle handle(NewHandle(0));
  auto stream = IFFOpenHandleStream(handle.get());
  IFFContext document, form;
  ASSERT_EQ(IFFOpenWriteContext(*stream, document, kIFFSizeUnknown), 0);
  EXPECT_EQ(IFFWriteChunk(document, "NAME"_4, 1, "a"), kIFFClientError);
  // The 16 bytes are 4 for LAYO, 8 for a chunk header, 3 of data and 1 of padding. With 5 bytes of
  // data it would take 18.
  ASSERT_EQ(IFFBeginGroup(document, "FORM"_4, 16, "LAYO"_4, form), 0);
  EXPECT_EQ(IFFWriteChunk(form, "NAME"_4, kIFFSizeUnknown, ""), kIFFClientError);
  EXPECT_EQ(IFFWriteChunk(form, "NAME"_4, 5, "12345"), kIFFClientError) << "larger than its group";
  ASSERT_EQ(IFFBeginChunk(form, "NAME"_4, 3), 0);
  // The refused write must store nothing: "12" and "3" afterwards fill the declared 3 bytes
  // exactly, and ending the chunk after "12" is still too early.
  EXPECT_EQ(IFFWriteBytes(form, "1234", 4), kIFFClientError);
  ASSERT_EQ(IFFWriteBytes(form, "12", 2), 0);
  EXPECT_EQ(IFFEndChunk(form), kIFFClientError);
  ASSERT_EQ(IFFWriteBytes(form, "3", 1), 0);
  EXPECT_EQ(IFFEndChunk(form), 0);
  EXPECT_EQ(IFFEndGroup(form), 0);
  IFFCloseStream(std::move(stream));
  // The group's 16 bytes and its own header of 8.
  EXPECT_EQ(GetHandleSize(handle.get()), 24);
}

TEST(IFFChunksTest, ReadBothByteOrders) {
  class Numbers final : public IFFClientFrame {
   public:
    int32_t Form(IFFContext& context) override {
      IFFContext form;
      IFFEnterGroup(context, form);
      EXPECT_EQ(IFFParseNestedGroup(form), int32_t{"NUMS"_4});
      int16_t shorts[2];
      EXPECT_EQ(IFFReadShorts(form, shorts, sizeof shorts), 0);
      int32_t number;
      EXPECT_EQ(IFFReadLongs(form, &number, sizeof number), 0);
      // The two shorts and the long have used up the 8 bytes of the chunk. The refused read leaves
      // number at 3, which is checked below.
      EXPECT_EQ(IFFReadLongs(form, &number, sizeof number), kIFFPastChunk);
      EXPECT_EQ(shorts[0], 1);
      EXPECT_EQ(shorts[1], -2);
      EXPECT_EQ(number, 3);
      return IFFLeaveGroup(form);
    }
  };
  // In the second document ids, sizes and numbers are all reversed; MROF at the start tells the
  // reader so.
  for (const std::string& bytes : {"FORM\0\0\0\x14LAYONUMS\0\0\0\x8\0\1\xFF\xFE\0\0\0\3"s,
                                   "MROF\x14\0\0\0OYALSMUN\x8\0\0\0\1\0\xFE\xFF\3\0\0\0"s}) {
    OwnedHandle handle(NewHandleOf(bytes.data(), bytes.size()));
    Numbers reader;
    EXPECT_EQ(IFFParse(*IFFOpenHandleStream(handle.get()), reader), 0);
  }
}

TEST(IFFChunksTest, RefuseWhatIsNoDocument) {
  // The last two cases hold the same members in a different order: a PROP has to come before the
  // FORM it serves. Their size 0x1C is 4 for the type and twice 12 for the members.
  const std::pair<std::string, int32_t> cases[] = {
      {"FORM\0\0\0"s, kIFFNotIFF},
      {"PICT\0\0\0\4abcd"s, kIFFNotIFF},
      {"FORM\0\0\0\x40LAYO"s, kIFFMalformed},                      // longer than it is
      {"FORM\0\0\0\x10LAYONAME\0\0\1\0abcd"s, kIFFMalformed},      // longer than its group
      {"FORM\0\0\0\x10LAYO\0\0\0\0\0\0\0\4abcd"s, kIFFMalformed},  // no id
      {"CAT \0\0\0\x10LAYOPROP\0\0\0\4LAYO"s, kIFFMalformed},      // only lists have these
      {"LIST\0\0\0\x1CLAYOFORM\0\0\0\4LAYOPROP\0\0\0\4LAYO"s, kIFFMalformed},  // too late
      {"LIST\0\0\0\x1CLAYOPROP\0\0\0\4LAYOFORM\0\0\0\4LAYO"s, kIFFContinue},
  };
  for (const auto& [bytes, status] : cases) {
    Collector reader;
    EXPECT_EQ(Parse(bytes, reader), status) << bytes;
  }
}

TEST(IFFChunksTest, ReadPaddedTexts) {
  class Texts final : public IFFClientFrame {
   public:
    int32_t Form(IFFContext& context) override {
      IFFContext form;
      IFFEnterGroup(context, form);
      IFFParseNestedGroup(form);
      // Room for the length byte, 255 characters and a pad byte.
      unsigned char text[257];
      EXPECT_EQ(IFFReadPString(form, text), 0);
      EXPECT_EQ(text[0], 2);
      EXPECT_EQ(IFFReadPString(form, text), 0);
      EXPECT_EQ(text[0], 3);
      // "\2ab" takes 3 bytes and a pad byte, "\3abc" takes 4 and needs none. Together they are the
      // 8 of the chunk, so nothing may be left.
      EXPECT_EQ(form.BytesLeft(), 0);
      return IFFLeaveGroup(form);
    }
  };
  std::string bytes = "FORM\0\0\0\x14LAYOTEXT\0\0\0\x8\2ab\0\3abc"s;
  OwnedHandle handle(NewHandleOf(bytes.data(), bytes.size()));
  Texts reader;
  EXPECT_EQ(IFFParse(*IFFOpenHandleStream(handle.get()), reader), 0);
}

}  // namespace
}  // namespace zv
