/*
 * Runs the chunk functions over a toolbox stream and remembers the innermost open context, so that
 * callers needn't name it. Opening, beginning or entering a level makes the lent context current
 * if it succeeds; ending or leaving goes back to its parent. Without a current context the calls
 * answer kIFFClientError. Texts are stored as their size in bytes, their character set and the
 * characters, and the reading methods expect that same order.
 */
#include "iff/iff_file.h"

#include <algorithm>
#include <limits>
#include <vector>

#include "platform/files/file_types.h"

namespace zv {

// Positions count from where the document begins.
class CIFF_File::Stream final : public IFFStream {
 public:
  explicit Stream(VStream& stream) : fStream(stream) {}

  int32_t Read(void* buffer, int32_t count) override {
    const int16_t error = fStream.GetData(buffer, count);
    return error != 0 && error != kStreamEnd ? -error : count;
  }
  OSErr Write(const void* bytes, int32_t count) override { return fStream.PutData(bytes, count); }
  // Offsets are the document's and the toolbox stream's positions are absolute: with start at 100,
  // offset 10 from the start goes to 110. A target before the document is refused without moving.
  OSErr Seek(int32_t offset, IFFSeek mode) override {
    int64_t position = start + int64_t{offset};
    if (mode == IFFSeek::kStay) position = fStream.GetPos();
    if (mode == IFFSeek::kFromEnd) position = fStream.GetSize() + offset;
    if (mode == IFFSeek::kFromHere) position = fStream.GetPos() + offset;
    if (position < start) return kErrPosition;
    return fStream.SetPos(position);
  }
  // A start behind the end of the stream gives 0, which IFFOpenReadContext answers with
  // kIFFNotIFF.
  int32_t Length() override {
    const int64_t length = fStream.GetSize() - start;
    return static_cast<int32_t>(
        std::clamp<int64_t>(length, 0, std::numeric_limits<int32_t>::max()));
  }
  OSErr Close() override { return 0; }  // it stays its owner's

  bool IsEmpty() const { return fStream.GetSize() <= 0; }

  // To be set before OpenWrite or OpenRead, which seek to it; contexts count their positions from
  // there.
  int32_t start = 0;

 private:
  VStream& fStream;
};

CIFF_File::CIFF_File(VStream& stream) : fStream(std::make_unique<Stream>(stream)) {}
// Defined here because the unique_ptr needs the complete Stream to delete it, and the header only
// declares that class.
CIFF_File::~CIFF_File() = default;

void CIFF_File::SetStart(int32_t position) { fStream->start = position; }

// --- Writing ---

int32_t CIFF_File::OpenWrite(IFFContext& top, int32_t size) {
  const int32_t status = IFFOpenWriteContext(*fStream, top, size);
  if (status == kIFFContinue) fCurrent = &top;
  return status;
}

int32_t CIFF_File::BeginGroup(int32_t groupId, int32_t size, int32_t type, IFFContext& child) {
  if (!fCurrent) return kIFFClientError;
  const int32_t status = IFFBeginGroup(*fCurrent, groupId, size, type, child);
  if (status == kIFFContinue) fCurrent = &child;
  return status;
}

int32_t CIFF_File::EndGroup() {
  if (!fCurrent || !fCurrent->parent) return kIFFClientError;
  IFFContext& child = *fCurrent;
  // Moved before the group is ended, so that even after a failure fCurrent doesn't point to the
  // child, whose storage its caller may give up.
  fCurrent = child.parent;
  return IFFEndGroup(child);
}

// For a group begun with BeginChunk, whose type the caller has written itself. EndGroup closes it
// like any other.
int32_t CIFF_File::OpenNestedContext(IFFContext& child) {
  if (!fCurrent) return kIFFClientError;
  const int32_t status = IFFOpenNestedWriteContext(*fCurrent, child);
  if (status == kIFFContinue) fCurrent = &child;
  return status;
}

int32_t CIFF_File::BeginChunk(int32_t id, int32_t size) {
  return fCurrent ? IFFBeginChunk(*fCurrent, id, size) : int32_t{kIFFClientError};
}
int32_t CIFF_File::EndChunk() {
  return fCurrent ? IFFEndChunk(*fCurrent) : int32_t{kIFFClientError};
}
int32_t CIFF_File::WriteChunk(int32_t id, int32_t size, const void* data) {
  return fCurrent ? IFFWriteChunk(*fCurrent, id, size, data) : int32_t{kIFFClientError};
}
int32_t CIFF_File::WriteBytes(const void* data, int32_t count) {
  return fCurrent ? IFFWriteBytes(*fCurrent, data, count) : int32_t{kIFFClientError};
}

int32_t CIFF_File::WriteShort(int16_t value) {
  const be16 stored(value);
  return WriteBytes(&stored, sizeof stored);
}
int32_t CIFF_File::WriteLong(int32_t value) {
  const be32 stored(value);
  return WriteBytes(&stored, sizeof stored);
}

// `size` is in bytes. Two 16-bit characters store a 4, the character set and 4 bytes, each
// character turned to big-endian in a copy. No pad byte follows an odd size here; EndChunk adds
// one for the chunk as a whole.
int32_t CIFF_File::WriteText(int32_t charSet, const void* bytes, int32_t size) {
  if (const int32_t status = WriteLong(size)) return status;
  if (const int32_t status = WriteLong(charSet)) return status;
  if (charSet != kUniCharSet) return WriteBytes(bytes, size);
  std::vector<be16> stored(static_cast<size_t>(size) / sizeof(be16));
  const auto* characters = static_cast<const UniChar*>(bytes);
  std::ranges::transform(characters, characters + stored.size(), stored.begin(),
                         [](UniChar one) { return be16(static_cast<int16_t>(one)); });
  return WriteBytes(stored.data(), size);
}

int32_t CIFF_File::WriteString(const VString& text) {
  return WriteText(text.GetCharSet(), text.GetCPointer(), text.GetLength() * text.GetCharSize());
}

int32_t CIFF_File::WriteUniString(const UString& text) {
  // Keeps the size in bytes within int32_t: at most 1,073,741,823 characters, which take
  // 2,147,483,646 bytes.
  constexpr int32_t kLongest = std::numeric_limits<int32_t>::max() / int32_t{sizeof(UniChar)};
  if (text.Length() > kLongest) return kIFFClientError;
  return WriteText(kUniCharSet, text.Chars(), text.Length() * int32_t{sizeof(UniChar)});
}

// --- Reading ---

int32_t CIFF_File::OpenRead(IFFContext& top) {
  // An empty stream is an I/O error, unlike one that has some bytes but too few for a header,
  // which is kIFFNotIFF.
  if (fStream->IsEmpty()) return kIFFIOError;
  const int32_t status = IFFOpenReadContext(*fStream, top, *this);
  if (status == kIFFContinue) fCurrent = &top;
  return status;
}

// The overrides are called with `top` current and the group's header and type read; they call
// EnterGroup to get at its members.
int32_t CIFF_File::Parse() {
  IFFContext top;
  if (const int32_t status = OpenRead(top)) return status;
  int32_t status = ReadChunkHeader();
  switch (status) {
    case "FORM"_4: status = Form(top); break;
    case "CAT "_4: status = Cat(top); break;
    case "LIST"_4: status = List(top); break;
    default: break;
  }
  fCurrent = nullptr;  // the contexts of a reader that failed are gone
  return status > 0 ? int32_t{kIFFNotIFF} : status;
}

int32_t CIFF_File::ReadChunkHeader() {
  return fCurrent ? IFFReadChunkHeader(*fCurrent) : int32_t{kIFFClientError};
}
// Nested groups come back to this object's own Form, List and Cat while the same context is
// current. An override that enters the group has to leave it again, or the next call reads at the
// wrong level.
int32_t CIFF_File::NextChunk() {
  return fCurrent ? IFFParseNestedGroup(*fCurrent) : int32_t{kIFFClientError};
}

int32_t CIFF_File::EnterGroup(IFFContext& child) {
  if (!fCurrent) return kIFFClientError;
  const int32_t status = IFFEnterGroup(*fCurrent, child);
  if (status == kIFFContinue) fCurrent = &child;
  return status;
}

int32_t CIFF_File::LeaveGroup() {
  if (!fCurrent) return kIFFClientError;
  IFFContext& child = *fCurrent;
  fCurrent = child.parent;
  return IFFLeaveGroup(child);
}

int32_t CIFF_File::ReadBytes(void* buffer, int32_t count) {
  return fCurrent ? IFFReadBytes(*fCurrent, buffer, count) : int32_t{kIFFClientError};
}
int32_t CIFF_File::ReadShorts(void* buffer, int32_t count) {
  return fCurrent ? IFFReadShorts(*fCurrent, buffer, count) : int32_t{kIFFClientError};
}
int32_t CIFF_File::ReadLongs(void* buffer, int32_t count) {
  return fCurrent ? IFFReadLongs(*fCurrent, buffer, count) : int32_t{kIFFClientError};
}

int32_t CIFF_File::ReadText(StoredText& text) {
  struct {
    int32_t size, charSet;
  } head{};
  if (const int32_t status = ReadLongs(&head, sizeof head)) return status;
  const bool isWide = head.charSet == kUniCharSet;
  // Checked before the resize, so that a damaged size can't ask for more memory than the chunk has
  // bytes. Wide text needs whole 16-bit characters.
  if (head.size < 0 || head.size > Current().BytesLeft() || (isWide && head.size % 2 != 0))
    return kIFFMalformed;
  text.charSet = head.charSet;
  text.bytes.resize(static_cast<size_t>(head.size));
  return isWide ? ReadShorts(text.bytes.data(), head.size)
                : ReadBytes(text.bytes.data(), head.size);
}

// A failed read leaves `text` as it was. With a character set that isn't handled here the text
// ends up empty and the call succeeds; the bytes are consumed, so what follows is still read from
// its right place.
int32_t CIFF_File::ReadString(VString& text) {
  StoredText stored;
  if (const int32_t status = ReadText(stored)) return status;
  text.Clear();
  if (stored.charSet == kUniCharSet) {
    text.SetUniChars({reinterpret_cast<const UniChar*>(stored.bytes.data()),
                      stored.bytes.size() / sizeof(UniChar)});
  } else if (stored.charSet == kMacCharSet || stored.charSet == kAnsiCharSet) {
    text.SetChars(stored.bytes, static_cast<CharSet>(stored.charSet));
  }
  return kIFFContinue;
}

// Unlike ReadString, this hands bytes of any set other than kUniCharSet to AssignBytes together
// with the set's number.
int32_t CIFF_File::ReadUniString(UString& text) {
  StoredText stored;
  if (const int32_t status = ReadText(stored)) return status;
  const auto size = static_cast<int32_t>(stored.bytes.size());
  text.Empty();
  if (size == 0) return kIFFContinue;
  if (stored.charSet == kUniCharSet)
    text.SetChars(size / 2, reinterpret_cast<const UniChar*>(stored.bytes.data()));
  else
    text.AssignBytes(stored.bytes.data(), size, stored.charSet);
  return kIFFContinue;
}

}  // namespace zv
