#pragma once

// Open forks. Every item has a data fork and a resource fork; the latter lies in its side file,
// reads as empty while it is missing and is made by the first write.

#include <string>
#include <string_view>

#include "platform/files/file_types.h"

namespace zv {

OSErr FSGetDataForkName(HFSUniStr255* name);
OSErr FSGetResourceForkName(HFSUniStr255* name);

// Numbers of open forks lie between these; others have meanings of their own.
constexpr int16_t kFirstForkNumber = 4;
constexpr int16_t kLastForkNumber = 31999;

// `permission` is a ForkPermission. A fork that is open for writing isn't opened for writing again
// (kErrAccessConflict) unless it is shared; one that can't be written gives kErrAccessConflict,
// kErrReadOnly or kErrAccessDenied.
OSErr FSOpenFork(const FSRef& item, const HFSUniStr255& forkName, int8_t permission, int16_t* fork);
OSErr FSpOpenDF(const FSSpec& item, int8_t permission, int16_t* fork);
OSErr FSpOpenRF(const FSSpec& item, int8_t permission, int16_t* fork);

// At the mark, which moves on. kErrEndOfFile: fewer bytes were there; `read` says how many.
OSErr FSReadFork(int16_t fork, int64_t count, void* buffer, int64_t* read);
OSErr FSWriteFork(int16_t fork, int64_t count, const void* buffer, int64_t* written = nullptr);
// The same with the count going in and out.
OSErr FSRead(int16_t fork, int64_t* count, void* buffer);
OSErr FSWrite(int16_t fork, int64_t* count, const void* buffer);

// `mode` is a ForkPosition. Before the start: kErrPosition, the mark stays. Past the end:
// kErrEndOfFile, the mark is at the end.
OSErr FSSetForkPosition(int16_t fork, uint16_t mode, int64_t offset);
OSErr SetFPos(int16_t fork, uint16_t mode, int64_t offset);
OSErr GetFPos(int16_t fork, int64_t* position);

OSErr FSGetForkSize(int16_t fork, int64_t* size);
OSErr FSSetForkSize(int16_t fork, int64_t size);  // growing fills with zeros
OSErr GetEOF(int16_t fork, int64_t* size);
OSErr SetEOF(int16_t fork, int64_t size);

OSErr FSFlushFork(int16_t fork);
OSErr FSCloseFork(int16_t fork);
OSErr FSClose(int16_t fork);

// For resource files: the whole contents, and new ones that take the place of the old only when
// they are complete. The number stays open, its mark at the start.
OSErr ReadWholeFork(int16_t fork, std::string* bytes);
OSErr ReplaceWholeFork(int16_t fork, std::string_view bytes);

// The item of an open fork, and whether it may be written.
OSErr GetForkInfo(int16_t fork, FSRef* item, HFSUniStr255* forkName, bool* mayWrite);

}  // namespace zv
