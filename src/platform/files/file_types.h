#pragma once

// Records, constants and error numbers shared by the file services.

#include <cstring>

#include "platform/base/clock.h"
#include "platform/base/types.h"

namespace zv {

// Names an item by its volume, its folder's directory number and an 8-bit name; the item need not
// exist. An empty name means the folder itself. Never leaves the program.
struct FSSpec {
  int16_t vRefNum = 0;
  int32_t parID = 0;
  Str63 name = {};

  bool operator==(const FSSpec& other) const {
    return vRefNum == other.vRefNum && parID == other.parID &&
           std::memcmp(name, other.name, 1u + name[0]) == 0;
  }
};

// Names an existing item whatever its name or folder becomes. Equal bytes mean the same item.
struct FSRef {
  unsigned char hidden[80] = {};

  bool operator==(const FSRef&) const = default;
};

struct HFSUniStr255 {
  uint16_t length = 0;
  UniChar unicode[255] = {};
};

// Directory numbers with a meaning of their own; all others come from the node table.
constexpr int32_t kParentOfRootID = 1;
constexpr int32_t kRootID = 2;

enum FinderFlag : uint16_t {
  kFlagStationery = 0x0800,
  kFlagHasBundle = 0x2000,
  kFlagInvisible = 0x4000,
  kFlagAlias = 0x8000,
};

struct FInfo {
  OSType fdType = 0;
  OSType fdCreator = 0;
  uint16_t fdFlags = 0;
  Point fdLocation = {};
  int16_t fdFldr = 0;
};
static_assert(sizeof(FInfo) == 16);

enum NodeFlag : uint16_t { kNodeLocked = 0x01, kNodeFolder = 0x10 };

// Which fields of FSCatalogInfo a call reads or sets; all others stay untouched.
enum CatalogField : uint32_t {
  kCatNone = 0,
  kCatNodeFlags = 1u << 0,
  kCatVolume = 1u << 1,
  kCatParentDirID = 1u << 2,
  kCatNodeID = 1u << 3,
  kCatSharingFlags = 1u << 4,
  kCatCreateDate = 1u << 5,
  kCatContentModDate = 1u << 6,
  kCatPermissions = 1u << 7,
  kCatFinderInfo = 1u << 8,
  kCatDataSize = 1u << 10,
  kCatResourceSize = 1u << 11,
  kCatAll = (1u << 12) - 1,
  kCatSettable =
      kCatNodeFlags | kCatCreateDate | kCatContentModDate | kCatPermissions | kCatFinderInfo,
};

struct FSPermissionInfo {
  uint32_t user = 0;
  uint32_t group = 0;
  uint16_t mode = 0;  // POSIX permission bits
};

struct FSCatalogInfo {
  uint16_t nodeFlags = 0;
  int16_t volume = 0;
  int32_t parentDirID = 0;
  int32_t nodeID = 0;
  uint8_t sharingFlags = 0;
  UTCDateTime createDate = {};
  UTCDateTime contentModDate = {};
  FSPermissionInfo permissions;
  FInfo finderInfo;
  int64_t dataLogicalSize = 0;
  int64_t rsrcLogicalSize = 0;
};

enum ForkPermission : int8_t {
  kPermCurrent = 0,  // the widest that the item allows
  kPermRead = 1,
  kPermWrite = 2,
  kPermReadWrite = 3,
  kPermSharedReadWrite = 4,
};

enum ForkPosition : uint16_t {
  kPosAtMark = 0,
  kPosFromStart = 1,
  kPosFromEnd = 2,
  kPosFromMark = 3,
};

// The results of the file services; 0 is success and no other number is given.
constexpr OSErr kErrDiskFull = -34;
constexpr OSErr kErrNoSuchVolume = -35;
constexpr OSErr kErrInputOutput = -36;
constexpr OSErr kErrBadName = -37;
constexpr OSErr kErrFileNotOpen = -38;
constexpr OSErr kErrEndOfFile = -39;
constexpr OSErr kErrPosition = -40;  // before the start of the fork
constexpr OSErr kErrTooManyFiles = -42;
constexpr OSErr kErrNotFound = -43;
constexpr OSErr kErrFileLocked = -45;
constexpr OSErr kErrVolumeLocked = -46;
constexpr OSErr kErrBusy = -47;  // also: the folder isn't empty
constexpr OSErr kErrExists = -48;
constexpr OSErr kErrParameter = -50;
constexpr OSErr kErrBadFileNumber = -51;
constexpr OSErr kErrAccessConflict = -54;  // the fork is already open for writing
constexpr OSErr kErrReadOnly = -61;
constexpr OSErr kErrNoMemory = -108;
constexpr OSErr kErrNoSuchFolder = -120;
constexpr OSErr kErrCancelled = -128;
constexpr OSErr kErrNoSuchProcess = -600;
constexpr OSErr kErrInvalidRef = -1401;
constexpr OSErr kErrNoMoreItems = -1417;
constexpr OSErr kErrAccessDenied = -5000;

}  // namespace zv
