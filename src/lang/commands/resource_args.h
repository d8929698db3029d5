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
// the database's file on. That file is the current one meanwhile.
class CommandResFile {
 public:
  CommandResFile(const CommandParams& params, int argument);

  // Numbers that no resource can have find nothing.
  Handle Find(ResType type, int32_t id) const;
  Handle FindNth(ResType type, int16_t n) const;
  int16_t Count(ResType type) const;
  std::vector<ResType> Types() const;

 private:
  const StResFile fBefore{CurResFile()};
  bool fIsAlone = false;
};

// Whether a method may change the resource: it lies in a file of its own.
bool MayMethodChange(Handle resource);
// Writes it in the current file, in place of the one that is there. Ends with OK, or reports why it
// wasn't written.
void PutResource(ResType type, int32_t id, std::string_view bytes);

}  // namespace zv
