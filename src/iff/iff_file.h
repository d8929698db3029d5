// The same documents as in iff_chunks.h, over a stream of the toolbox. The file keeps the contexts,
// whose storage its caller lends it, so that calls need none:
//
//   CIFF_File file(stream);
//   IFFContext document, form;
//   file.OpenWrite(document, kIFFSizeUnknown);
//   file.BeginGroup("FORM"_4, kIFFSizeUnknown, "REPT"_4, form);
//   file.BeginChunk("NAME"_4, kIFFSizeUnknown);
//   file.WriteString(name);
//   file.EndChunk();
//   file.EndGroup();
//
// Readers derive from it, override Form and call Parse. The stream is open, in its usual order.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "iff/iff_chunks.h"
#include "toolbox/core/stream.h"
#include "toolbox/core/string.h"
#include "toolbox/core/ustring.h"

namespace zv {

class CIFF_File : public IFFClientFrame {
 public:
  explicit CIFF_File(VStream& stream);
  virtual ~CIFF_File();
  CIFF_File(const CIFF_File&) = delete;
  CIFF_File& operator=(const CIFF_File&) = delete;

  // Where the document begins in the stream; 0 unless it is set.
  void SetStart(int32_t position);
  bool IsOpen() const { return fCurrent != nullptr; }

  // --- Writing ---

  int32_t OpenWrite(IFFContext& top, int32_t size);
  int32_t BeginGroup(int32_t groupId, int32_t size, int32_t type, IFFContext& child);
  int32_t EndGroup();
  int32_t OpenNestedContext(IFFContext& child);
  int32_t BeginChunk(int32_t id, int32_t size);
  int32_t EndChunk();
  int32_t WriteChunk(int32_t id, int32_t size, const void* data);
  int32_t WriteBytes(const void* data, int32_t count);
  int32_t WriteByte(uint8_t value) { return WriteBytes(&value, sizeof value); }
  int32_t WriteShort(int16_t value);
  int32_t WriteLong(int32_t value);
  // With their length and their set of characters.
  int32_t WriteString(const VString& text);
  int32_t WriteUniString(const UString& text);

  // --- Reading ---

  int32_t Parse();
  int32_t OpenRead(IFFContext& top);
  int32_t ReadChunkHeader();
  int32_t NextChunk();  // the next member of a group; groups go to Form, List and Cat
  int32_t EnterGroup(IFFContext& child);
  int32_t LeaveGroup();
  int32_t ReadBytes(void* buffer, int32_t count);
  int32_t ReadShorts(void* buffer, int32_t count);  // both count bytes
  int32_t ReadLongs(void* buffer, int32_t count);
  int32_t ReadString(VString& text);
  int32_t ReadUniString(UString& text);

 protected:
  IFFContext& Current() { return *fCurrent; }

 private:
  class Stream;
  struct StoredText {
    int32_t charSet = kMacCharSet;
    std::string bytes;  // 16-bit characters are those of this machine
  };
  int32_t WriteText(int32_t charSet, const void* bytes, int32_t size);
  int32_t ReadText(StoredText& text);

  const std::unique_ptr<Stream> fStream;
  IFFContext* fCurrent = nullptr;  // the innermost one
};

}  // namespace zv
