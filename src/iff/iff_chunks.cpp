/*
 * Writes and reads nested chunks over an IFFStream, with one IFFContext for each level. A writer
 * begins a chunk, writes its bytes and ends it; a group is a chunk whose members go through a
 * child context, and leaving the child adds what it covered to the parent's counts. A reader goes
 * from header to header and hands groups to the virtual methods of its frame. All levels share the
 * stream's one position, so a parent must rest while its child is open.
 */
#include "iff/iff_chunks.h"

#include <bit>

#include "toolbox/core/byte_order.h"

namespace zv {
namespace {

constexpr int32_t kForm = "FORM"_4, kList = "LIST"_4, kCat = "CAT "_4, kProp = "PROP"_4;
constexpr int32_t kHeaderSize = 8;

struct ChunkHeader {
  be32 id, size;
};
static_assert(sizeof(ChunkHeader) == kHeaderSize);

bool IsTopLevelGroup(int32_t id) { return id == kForm || id == kList || id == kCat; }
bool IsGroup(int32_t id) { return IsTopLevelGroup(id) || id == kProp; }
int32_t PadOf(int32_t size) { return size & 1; }

// 0, or the status of a write or seek that failed while writing.
int32_t WriteStatus(OSErr error) { return error ? kIFFIOError : kIFFContinue; }

bool IsSwappedGroup(int32_t id) { return IsTopLevelGroup(ReverseBytes(id)); }

// Whether numbers of the document have to be reversed on this machine.
bool NeedsReversing(const IFFContext& context) {
  // On a little-endian machine this is false, and so is isSwapped for a big-endian document: equal
  // values mean that the orders differ.
  constexpr bool kNativeIsBig = std::endian::native == std::endian::big;
  return context.isSwapped == kNativeIsBig;
}

// Ids are positive and failures negative, so one number carries either. Whatever isn't a group
// comes back unchanged, including the status of a header that failed.
int32_t CallClient(IFFClientFrame& frame, IFFContext& context, int32_t id) {
  switch (id) {
    case kForm: return frame.Form(context);
    case kList: return frame.List(context);
    case kCat: return frame.Cat(context);
    case kProp: return frame.Prop(context);
    default: return id;
  }
}

IFFClientFrame& FrameOf(IFFContext& context) {
  return *static_cast<IFFClientFrame*>(context.client);
}

}  // namespace

// Bounds have to be even. Chunks begin at even positions, so one of odd size that fits under an
// even bound has room for its pad byte, which IFFEndChunk writes without checking the bound.
int32_t IFFOpenWriteContext(IFFStream& stream, IFFContext& top, int32_t size) {
  top = {.stream = &stream, .bound = size};
  if (stream.Seek(0, IFFSeek::kFromStart)) return kIFFIOError;
  return size != kIFFSizeUnknown && PadOf(size) ? kIFFClientError : kIFFContinue;
}

int32_t IFFBeginGroup(IFFContext& parent, int32_t groupId, int32_t size, int32_t type,
                      IFFContext& child) {
  if (int32_t status = IFFBeginChunk(parent, groupId, size)) return status;
  const be32 storedType(type);
  if (int32_t status = IFFWriteBytes(parent, &storedType, sizeof storedType)) return status;
  return IFFOpenNestedWriteContext(parent, child);
}

int32_t IFFOpenNestedWriteContext(IFFContext& parent, IFFContext& child) {
  child = {.parent = &parent,
           .client = parent.client,
           .stream = parent.stream,
           .position = parent.position,
           .bound = parent.bound};
  if (parent.chunkId == 0 || PadOf(child.position)) return kIFFClientError;
  // The child ends where a group of known size does. A FORM of 18 bytes at 0 stands at 12 after
  // its type, with 14 bytes left, so the bound is 26. With an unknown size the parent's bound
  // stays in force.
  if (parent.chunkSize != kIFFSizeUnknown) {
    int32_t end = parent.position + parent.BytesLeft();
    if (parent.bound == kIFFSizeUnknown || end <= parent.bound) child.bound = end;
  }
  return child.bound != kIFFSizeUnknown && PadOf(child.bound) ? kIFFClientError : kIFFContinue;
}

// The child has to be left first: that brings the parent's counts up to date, and IFFEndChunk
// takes the size from them. A chunk still open in the child is refused.
int32_t IFFEndGroup(IFFContext& child) {
  if (child.chunkId != 0 || !child.parent) return kIFFClientError;
  IFFLeaveGroup(child);
  return IFFEndChunk(*child.parent);
}

int32_t IFFWriteChunk(IFFContext& context, int32_t id, int32_t size, const void* data) {
  if (size == kIFFSizeUnknown) return kIFFClientError;
  if (int32_t status = IFFBeginChunk(context, id, size)) return status;
  if (int32_t status = IFFWriteBytes(context, data, size)) return status;
  return IFFEndChunk(context);
}

int32_t IFFBeginChunk(IFFContext& context, int32_t id, int32_t size) {
  // Zero and below are kept for "none" and for statuses. A top context takes one group, at
  // position 0; other chunks belong in a child.
  if (context.chunkId != 0 || id <= 0) return kIFFClientError;
  if (!context.parent && (!IsTopLevelGroup(id) || context.position != 0)) return kIFFClientError;
  if (size < 0 && size != kIFFSizeUnknown) return kIFFClientError;
  // The sum can exceed 32 bits. An unknown size reserves only the header here, and IFFWriteBytes
  // checks the bound as data comes.
  int64_t end = int64_t{context.position} + kHeaderSize + (size == kIFFSizeUnknown ? 0 : size);
  if (context.bound != kIFFSizeUnknown && end > context.bound) return kIFFClientError;

  context.chunkId = id;
  context.chunkSize = size;
  context.bytesSoFar = 0;
  const ChunkHeader header{be32(id), be32(size)};
  if (context.stream->Write(&header, sizeof header)) return kIFFIOError;
  context.position += kHeaderSize;
  return kIFFContinue;
}

int32_t IFFWriteBytes(IFFContext& context, const void* data, int32_t count) {
  if (context.chunkId == 0 || count < 0) return kIFFClientError;
  if (context.bound != kIFFSizeUnknown && int64_t{context.position} + count > context.bound)
    return kIFFClientError;
  if (context.chunkSize != kIFFSizeUnknown && count > context.BytesLeft()) return kIFFClientError;
  if (context.stream->Write(data, count)) return kIFFIOError;
  context.bytesSoFar += count;
  context.position += count;
  return kIFFContinue;
}

int32_t IFFEndChunk(IFFContext& context) {
  if (context.chunkId == 0) return kIFFClientError;
  if (context.chunkSize == kIFFSizeUnknown) {
    // The stream stands behind the data, so the size field begins bytesSoFar + 4 bytes back. With
    // 5 bytes of data: 9 back, 4 written, 5 forward, and the stream is at the end of the data
    // again.
    const be32 size(context.bytesSoFar);
    IFFStream& stream = *context.stream;
    if (stream.Seek(-(context.bytesSoFar + int32_t{sizeof size}), IFFSeek::kFromHere) ||
        stream.Write(&size, sizeof size) || stream.Seek(context.bytesSoFar, IFFSeek::kFromHere))
      return kIFFIOError;
  } else if (context.BytesLeft() != 0) {
    // A size given in advance has to be filled exactly; until then the chunk stays open.
    return kIFFClientError;
  }
  // The pad byte moves the position but isn't part of the size: 5 bytes of data take up 14 with
  // header and pad.
  if (PadOf(context.bytesSoFar)) {
    if (int32_t status = WriteStatus(context.stream->Write("", 1))) return status;
    ++context.position;
  }
  context.chunkId = context.chunkSize = context.bytesSoFar = 0;
  return kIFFContinue;
}

int32_t IFFParse(IFFStream& stream, IFFClientFrame& frame) {
  IFFContext context;
  if (int32_t status = IFFOpenReadContext(stream, context, frame)) return status;
  int32_t status = CallClient(frame, context, IFFReadChunkHeader(context));
  return status > 0 ? kIFFNotIFF : status;
}

// Answers 0 after a group was handled, an id for a plain chunk, or a negative status that ends the
// caller's loop. A PROP is malformed here; IFFParseGroup is what accepts one.
int32_t IFFParseNestedGroup(IFFContext& context) {
  int32_t id = IFFReadChunkHeader(context);
  int32_t status = id == kProp ? kIFFMalformed : CallClient(FrameOf(context), context, id);
  context.chunkId = status;
  return status;
}

int32_t IFFParseGroup(IFFContext& parent, IFFClientFrame& frame) {
  IFFContext group;
  if (int32_t status = IFFEnterGroup(parent, group)) return status;
  // Shared properties stand before all other members of a list.
  bool mayHaveProps = parent.chunkId != kCat;
  // Direct members go to `frame` either way. This sets whom the groups nested in them inherit as
  // client; in a CAT that stays the parent's.
  if (mayHaveProps) group.client = &frame;

  int32_t status = kIFFContinue;
  while (status == kIFFContinue) {
    int32_t id = IFFReadChunkHeader(group);
    bool isProp = id == kProp;
    // Members have to be groups: the id of a plain chunk is positive, ends the loop and becomes
    // kIFFMalformed below. kIFFEndOfGroup is the regular end and turns into success, while
    // kIFFDone reaches the caller as it is.
    status = isProp && !mayHaveProps ? kIFFMalformed : CallClient(frame, group, id);
    if (!isProp) mayHaveProps = false;
  }
  IFFLeaveGroup(group);
  if (status > 0) return kIFFMalformed;
  return status == kIFFEndOfGroup ? kIFFContinue : status;
}

int32_t IFFOpenReadContext(IFFStream& stream, IFFContext& top, IFFClientFrame& frame) {
  top = {.client = &frame, .stream = &stream, .bound = stream.Length()};
  if (top.bound < 0) return kIFFIOError;
  if (top.bound < kHeaderSize) return kIFFNotIFF;
  return stream.Seek(0, IFFSeek::kFromStart) ? kIFFIOError : kIFFContinue;
}

int32_t IFFReadChunkHeader(IFFContext& context) {
  // Passes over what wasn't read of the last chunk, and its pad byte: of 5 bytes with 2 read, 3 +
  // 1 are skipped. A new context has zeros here and skips nothing.
  int64_t left = int64_t{context.BytesLeft()} + PadOf(context.chunkSize);
  if (left > 0) {
    if (int32_t status = IFFSkipBytes(context, static_cast<int32_t>(left))) return status;
  }
  context.chunkId = kIFFMalformed;
  context.groupType = context.bytesSoFar = 0;

  int32_t remaining = context.bound - context.position;
  if (remaining <= 0) {
    context.chunkSize = 0;
    return context.chunkId = kIFFEndOfGroup;
  }
  if (remaining < kHeaderSize) {
    context.chunkSize = remaining;
    return kIFFMalformed;
  }
  ChunkHeader header;
  int32_t read = context.stream->Read(&header, sizeof header);
  if (read < kHeaderSize) return context.chunkId = read < 0 ? kIFFIOError : kIFFMalformed;
  context.position += kHeaderSize;

  // Only the first header of the document can tell the byte order; children copy it in
  // IFFEnterGroup.
  if (!context.parent) context.isSwapped = IsSwappedGroup(header.id);
  context.chunkId = context.isSwapped ? ReverseBytes(int32_t{header.id}) : int32_t{header.id};
  context.chunkSize = context.isSwapped ? ReverseBytes(int32_t{header.size}) : int32_t{header.size};
  if (!context.parent && !IsTopLevelGroup(context.chunkId)) return context.chunkId = kIFFNotIFF;

  if (context.chunkId <= 0) context.chunkId = kIFFMalformed;
  // A size that leads past the bound is cut to what is there, so that BytesLeft stays within the
  // enclosing group. The chunk counts as malformed all the same.
  if (context.chunkSize < 0 || context.chunkSize > remaining - kHeaderSize) {
    context.chunkSize = remaining - kHeaderSize;
    context.chunkId = kIFFMalformed;
  }
  if (IsGroup(context.chunkId)) {
    // The type counts as data already read, so IFFEnterGroup starts the child at the first member.
    // A group too short to hold a type gets kIFFPastChunk as its id.
    int32_t status = IFFReadLongs(context, &context.groupType, sizeof context.groupType);
    if (status) context.chunkId = status;
  }
  return context.chunkId;
}

int32_t IFFEnterGroup(IFFContext& parent, IFFContext& child) {
  child = {.parent = &parent,
           .client = parent.client,
           .stream = parent.stream,
           .position = parent.position,
           .bound = parent.position + parent.BytesLeft(),
           .isSwapped = parent.isSwapped};
  return child.bound > parent.bound || PadOf(child.bound) ? kIFFMalformed : kIFFContinue;
}

// A parent at 12 with 4 bytes counted, whose child has reached 26, goes to 26 with 18 bytes. A
// reader may leave early, because the parent's next IFFReadChunkHeader skips the rest.
int32_t IFFLeaveGroup(IFFContext& child) {
  if (IFFContext* parent = child.parent) {
    parent->bytesSoFar += child.position - parent->position;
    parent->position = child.position;
  }
  return kIFFContinue;
}

int32_t IFFReadBytes(IFFContext& context, void* buffer, int32_t count) {
  if (count < 0) return kIFFClientError;
  if (count > context.BytesLeft()) return kIFFPastChunk;
  if (count == 0) return kIFFContinue;
  int32_t read = context.stream->Read(buffer, count);
  if (read < 0) return kIFFIOError;
  if (read < count) return kIFFMalformed;
  context.position += count;
  context.bytesSoFar += count;
  return kIFFContinue;
}

int32_t IFFReadShorts(IFFContext& context, void* buffer, int32_t count) {
  int32_t status = IFFReadBytes(context, buffer, count);
  if (!status && NeedsReversing(context)) SwapShortArray(buffer, count);
  return status;
}

int32_t IFFReadLongs(IFFContext& context, void* buffer, int32_t count) {
  int32_t status = IFFReadBytes(context, buffer, count);
  if (!status && NeedsReversing(context)) SwapLongArray(buffer, count);
  return status;
}

int32_t IFFReadPString(IFFContext& context, unsigned char* buffer) {
  if (int32_t status = IFFReadBytes(context, buffer, 1)) return status;
  int32_t length = buffer[0];
  // Length byte and text together are made even: a length of 5 reads 5 more bytes, a length of 4
  // reads 4 and a pad byte, 6 in all both times.
  return IFFReadBytes(context, buffer + 1, length + 1 - PadOf(length));
}

int32_t IFFSkipBytes(IFFContext& context, int32_t count) {
  if (count <= 0) return kIFFContinue;
  if (context.stream->Seek(count, IFFSeek::kFromHere)) return kIFFMalformed;
  context.position += count;
  return kIFFContinue;
}

}  // namespace zv
