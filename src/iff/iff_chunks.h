// Documents made of typed chunks, in the interchange format EA IFF 85: forms, their objects on the
// clipboard, and labels.
//
// A chunk has a four-character id, its size and its data; groups of chunks are chunks themselves
// and have a type. Numbers are big-endian. Documents of machines with the other order are read too.
//
// A context stands for one level of nesting, and lives in its caller's frame:
//
//   auto stream = IFFOpenHandleStream(handle);
//   IFFContext document, form;
//   IFFOpenWriteContext(*stream, document, kIFFSizeUnknown);
//   IFFBeginGroup(document, "FORM"_4, kIFFSizeUnknown, "LAYO"_4, form);
//   IFFWriteChunk(form, "NAME"_4, 5, "Hello");
//   IFFEndGroup(form);
//   IFFCloseStream(std::move(stream));
//
// Readers derive from IFFClientFrame and call IFFParse. All calls answer an IFFStatus; after a
// failure the document is given up.
#pragma once

#include <cstdint>

#include "iff/iff_stream.h"

namespace zv {

enum IFFStatus : int32_t {
  kIFFContinue = 0,
  kIFFEndOfGroup = -1,
  kIFFDone = -2,  // a reader has what it needs; counts as success
  kIFFIOError = -3,
  kIFFNotIFF = -4,
  kIFFClientError = -6,  // not allowed at this place
  kIFFPastChunk = -8,
  kIFFMalformed = -9,
};

constexpr int32_t kIFFSizeUnknown = static_cast<int32_t>(0x80000001);  // filled in at the end

// What readers and writers keep with the contexts of a document.
class IFFClient {
 protected:
  ~IFFClient() = default;
};

struct IFFContext {
  IFFContext* parent = nullptr;  // null: the whole document
  IFFClient* client = nullptr;   // nested contexts take it over
  IFFStream* stream = nullptr;
  int32_t position = 0;
  int32_t bound = 0;    // where it ends
  int32_t chunkId = 0;  // 0: none is open; below 0: the status of the last header
  int32_t chunkSize = 0;
  int32_t groupType = 0;
  int32_t bytesSoFar = 0;  // of the chunk
  bool isSwapped = false;  // stored in the other byte order

  int32_t BytesLeft() const { return chunkSize - bytesSoFar; }
};

// Called with the context whose current chunk is the group. What a reader doesn't override, it
// ignores.
class IFFClientFrame : public IFFClient {
 public:
  virtual int32_t List(IFFContext&) { return kIFFContinue; }
  virtual int32_t Prop(IFFContext&) { return kIFFContinue; }
  virtual int32_t Form(IFFContext&) { return kIFFContinue; }
  virtual int32_t Cat(IFFContext&) { return kIFFContinue; }

 protected:
  ~IFFClientFrame() = default;
};

// --- Writing ---

int32_t IFFOpenWriteContext(IFFStream& stream, IFFContext& top, int32_t size);
int32_t IFFBeginGroup(IFFContext& parent, int32_t groupId, int32_t size, int32_t type,
                      IFFContext& child);
int32_t IFFEndGroup(IFFContext& child);
int32_t IFFOpenNestedWriteContext(IFFContext& parent, IFFContext& child);
int32_t IFFWriteChunk(IFFContext& context, int32_t id, int32_t size, const void* data);
int32_t IFFBeginChunk(IFFContext& context, int32_t id, int32_t size);
int32_t IFFWriteBytes(IFFContext& context, const void* data, int32_t count);
int32_t IFFEndChunk(IFFContext& context);

// --- Reading ---

int32_t IFFParse(IFFStream& stream, IFFClientFrame& frame);
// The next member of a group: those that are groups go to the client, the id of any other is
// answered, and its data can be read.
int32_t IFFParseNestedGroup(IFFContext& context);
int32_t IFFParseGroup(IFFContext& parent, IFFClientFrame& frame);  // all members of a LIST or CAT

int32_t IFFOpenReadContext(IFFStream& stream, IFFContext& top, IFFClientFrame& frame);
int32_t IFFReadChunkHeader(IFFContext& context);  // skips what is left of the chunk before
int32_t IFFEnterGroup(IFFContext& parent, IFFContext& child);
int32_t IFFLeaveGroup(IFFContext& child);

// `count` is in bytes. Numbers come in the order of this machine.
int32_t IFFReadBytes(IFFContext& context, void* buffer, int32_t count);
int32_t IFFReadShorts(IFFContext& context, void* buffer, int32_t count);
int32_t IFFReadLongs(IFFContext& context, void* buffer, int32_t count);
// Padded to an even length, with its length byte. The buffer has 257 bytes.
int32_t IFFReadPString(IFFContext& context, unsigned char* buffer);
int32_t IFFSkipBytes(IFFContext& context, int32_t count);

}  // namespace zv
