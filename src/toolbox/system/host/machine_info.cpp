/*
 * Answers questions about the machine by kind: the computer name and the login name have calls of
 * their own, and the rest come from one uname record.
 */
#include "toolbox/system/host/machine_info.h"

#include <sys/utsname.h>

#include "platform/base/core_foundation.h"
#include "platform/base/text_encodings.h"

namespace zv {
namespace {

// The pointer leads into the caller's record and is good only as long as that is.
const char* FieldOf(const utsname& system, uint8_t kind) {
  switch (kind) {
    case kSystemName: return system.sysname;
    case kSystemRelease: return system.release;
    case kSystemVersion: return system.version;
    case kNetworkNodeName: return system.nodename;
    default: return nullptr;
  }
}

}  // namespace

bool GetSystemInfoString(uint8_t kind, PBuffer text) {
  text.Assign("");
  if (kind == kComputerName) {
    PStr<255> name;
    CFStringGetPascalString(CSCopyMachineName().get(), name.bytes, sizeof name.bytes,
                            kTextEncodingMacRoman);
    text.Assign(name);
    return true;
  }
  utsname system;
  const char* found = nullptr;
  if (kind == kLoginName) {
    found = LoginName();
  } else if (uname(&system) == 0) {
    found = FieldOf(system, kind);
  }
  // An unknown kind ends here as well, with the text already emptied.
  if (!found) return false;
  text.Assign(found);
  return true;
}

}  // namespace zv
