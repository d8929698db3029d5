/*
 * Writes and reads IFF data through CIFF_File on memory streams, with or without other bytes in
 * front. Written sets up one group with one chunk, lets the test fill it and returns the bytes.
 * Read parses such bytes with TextReader, which collects the strings of the chunk and passes on
 * the status of the first read that fails. Both must be told with SetStart where the IFF data
 * begins.
 */
#include "iff/iff_file.h"

#include <gtest/gtest.h>

#include <string>

namespace zv {
namespace {

using namespace std::string_literals;

// A FORM 'TEST' with one chunk.
template <class Fill>
std::string Written(const Fill& fill, std::string_view prefix = {}) {
  VHandleStream stream;
  stream.DoOpenWriting();
  stream.PutData(prefix.data(), static_cast<int32_t>(prefix.size()));
  CIFF_File file(stream);
  file.SetStart(static_cast<int32_t>(prefix.size()));
  IFFContext document, form;
  EXPECT_EQ(file.OpenWrite(document, kIFFSizeUnknown), kIFFContinue);
  EXPECT_EQ(file.BeginGroup("FORM"_4, kIFFSizeUnknown, "TEST"_4, form), kIFFContinue);
  EXPECT_EQ(file.WriteLong(1), kIFFClientError) << "no chunk is open";
  EXPECT_EQ(file.BeginChunk("DATA"_4, kIFFSizeUnknown), kIFFContinue);
  fill(file);
  EXPECT_EQ(file.EndChunk(), kIFFContinue);
  EXPECT_EQ(file.EndGroup(), kIFFContinue);
  stream.DoCloseWriting(true);
  // The handle is taken after writing has been closed, and is freed once its bytes are copied into
  // the result.
  const OwnedHandle bytes = stream.TakeHandle();
  return {*bytes.get(), static_cast<size_t>(GetHandleSize(bytes.get()))};
}

// Reads the texts of the chunk.
class TextReader final : public CIFF_File {
 public:
  using CIFF_File::CIFF_File;
  int32_t Form(IFFContext&) override {
    IFFContext form;
    int32_t status = EnterGroup(form);
    if (status == kIFFContinue) status = NextChunk();
    // NextChunk gives an id or a status in the same number, so what is not DATA can be returned as
    // it is.
    if (status != "DATA"_4) return status;
    while (form.BytesLeft() > 0) {
      VText text;
      if ((status = ReadString(text)) != kIFFContinue) return status;
      // The bar makes an empty text visible: it adds just "|".
      texts += std::string(std::string_view(ByteView(text))) + "|";
    }
    EXPECT_EQ(NextChunk(), kIFFEndOfGroup);
    return LeaveGroup();
  }
  std::string texts;
};

int32_t Read(std::string_view bytes, std::string& texts, int32_t start = 0) {
  VPtrStream stream(bytes.data(), static_cast<int64_t>(bytes.size()));
  stream.DoOpenReading();
  TextReader reader(stream);
  reader.SetStart(start);
  const int32_t status = reader.Parse();
  texts = reader.texts;
  return status;
}

TEST(IFFFileTest, NumbersAndTextsBehindAPrefix) {
  const std::string bytes = Written(
      [](CIFF_File& file) {
        file.WriteByte(1);
        file.WriteShort(0x1234);
        file.WriteLong(1);
        file.WriteUniString(UString(u"ab"));
      },
      "mark");
  // A text is stored as its length in bytes, its character set and its characters, so "ab" in
  // two-byte characters has length 4. The chunk holds 1 + 2 + 4 + 12 = 19 bytes (0x13), the group
  // 4 + 8 + 19 + 1 = 32 (0x20).
  EXPECT_EQ(bytes,
            "mark"
            "FORM\0\0\0\x20TESTDATA\0\0\0\x13\x01\x12\x34\0\0\0\1\0\0\0\4\0\0\0\2\0a\0b\0"s);
}

TEST(IFFFileTest, TextsOfEachSetComeBack) {
  const std::string bytes = Written(
      [](CIFF_File& file) {
        file.WriteString(VMacText("odd"));
        file.WriteUniString(UString(u"wide"));
        file.WriteString(VAnsiText("ansi"));
        file.WriteString(VText());
      },
      "mark");
  std::string texts;
  EXPECT_EQ(Read(bytes, texts, 4), kIFFContinue);
  EXPECT_EQ(texts, "odd|wide|ansi||");
  // Behind the prefix are 7 bytes, one less than a chunk header.
  EXPECT_EQ(Read("mark1234567", texts, 4), kIFFNotIFF);
}

// Four bytes follow each length. 5 is more than there is, and 3 is odd for the two-byte characters
// of set 2. In set 0 a length of 3 is read, but the one byte left is too short for the next
// length. Set 5 is not known: its bytes are passed over and the text is empty.
TEST(IFFFileTest, LengthsThatCannotBeAreRefused) {
  struct {
    int32_t length, charSet;
    int32_t status;
  } const cases[] = {{-1, 0, kIFFMalformed}, {5, 0, kIFFMalformed}, {INT32_MAX, 2, kIFFMalformed},
                     {3, 2, kIFFMalformed},  {3, 0, kIFFPastChunk}, {4, 5, kIFFContinue}};
  for (const auto& one : cases) {
    const std::string bytes = Written([&](CIFF_File& file) {
      file.WriteLong(one.length);
      file.WriteLong(one.charSet);
      file.WriteBytes("text", 4);
    });
    std::string texts;
    EXPECT_EQ(Read(bytes, texts), one.status) << one.length << ' ' << one.charSet;
    if (one.charSet == 5) {
      EXPECT_EQ(texts, "|");
    }
  }
}

}  // namespace
}  // namespace zv
