/*
 * Translates platform results into the program's file errors and keeps a record of what the
 * platform said.
 */
#include "toolbox/system/files/file_errors.h"

namespace zv {
namespace {

int32_t CodeOf(OSErr platformResult) {
  switch (platformResult) {
    case 0: return kFileOk;
    case kErrDiskFull: return kFileDiskFull;
    case kErrEndOfFile: return kFileAtEnd;
    // Several results share one code, so the exact reason survives only in the VFileError on the
    // stack.
    case kErrNotFound:
    case kErrInvalidRef: return kFileNotFound;
    case kErrFileLocked:
    case kErrVolumeLocked:
    case kErrAccessDenied: return kFileLocked;
    case kErrAccessConflict: return kFileInUse;
    case kErrNoMemory: return kFileNoMemory;
    case kErrCancelled: return kFileCancelled;
    default: return kFileFailed;
  }
}

}  // namespace

VFileError::VFileError(OSErr platformResult, int32_t code)
    : fMessage(PView("OSErr =")), fPlatformResult(platformResult), fCode(code) {
  // A result of -43 reads "OSErr =-43".
  fMessage.AppendLong(platformResult);
}

const VFileError* VFileErrorStack::GetAt(int32_t position) const {
  // Position 1 is index 0; 0, negative numbers and those past the end give null.
  return position >= 1 && position <= GetCount() ? &fErrors[position - 1] : nullptr;
}

int32_t FileErrorFromOSError(OSErr platformResult, VFileErrorStack* stack) {
  const int32_t code = CodeOf(platformResult);
  if (code && stack) stack->Push(VFileError(platformResult, code));
  return code;
}

}  // namespace zv
