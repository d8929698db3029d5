// What the commands on resources share.
#pragma once

#include <optional>
#include <string_view>

#include "lang/interp/process/resource_files.h"
#include "lang/interp/run/command_args.h"

namespace zv {

constexpr int16_t kResourceNotWritten = 112;  // messages
constexpr int16_t kPictureNotUsed = 111;

// None: the text has fewer than four characters.
std::optional<ResType> ResourceTypeOf(std::string_view code);

// Where a command works: in the file that its last argument names, and there alone, or else from
// the database's file on. That file is the current one meanwhile. When the named file isn't open
// (any more), commands still read from the others, but none is changed in its place.
class CommandResFile {
 public:
  CommandResFile(const CommandParams& params, int argument);

  // Numbers that no resource can have find nothing.
  Handle Find(ResType type, int32_t id) const;
  Handle FindNth(ResType type, int16_t n) const;
  int16_t Count(ResType type) const;
  std::vector<ResType> Types() const;

  // 0: a method may change the resource, which lies in a file of its own.
  OSErr MayChange(Handle resource) const;
  // Writes it in place of the one that is there. Ends with OK, or reports why it wasn't written.
  void Put(ResType type, int32_t id, std::string_view bytes) const;

 private:
  OSErr ChangeError(int16_t file) const;

  const StResFile fBefore{CurResFile()};
  bool fIsAlone = false, fIsClosed = false;
};

}  // namespace zv
