#pragma once

// Mounted volumes: the start-up disk at "/", then whatever is mounted below /media, /run/media and
// /mnt, then those that ZV_VOLUMES adds ("Name=/path;...").

#include <string>
#include <string_view>
#include <vector>

#include "platform/files/file_types.h"

namespace zv {

constexpr int16_t kDefaultVolume = 0;  // the one that holds the working directory
constexpr int16_t kStartUpVolume = -100;

struct VolumeInfo {
  int16_t volume = 0;
  HFSUniStr255 name;
  int64_t totalBytes = 0;
  int64_t freeBytes = 0;
};

// By number or, with an index from 1, by place among the mounted volumes.
OSErr FSGetVolumeInfo(int16_t volume, int32_t index, VolumeInfo* info);

// Ignores case and a ":" at the end.
OSErr VolumeByName(ConstStr255Param name, int16_t* volume);

// The working directory.
OSErr HGetVol(int16_t* volume, int32_t* folder);

OSErr FlushVol(int16_t volume);

struct VolumeFlush {
  int16_t volume = 0;
  OSErr result = 0;                            // 1 while the flush is pending
  void (*completion)(VolumeFlush*) = nullptr;  // may free the block
};
// Returns at once; the next event wait flushes, sets the result and calls the completion routine.
OSErr PBFlushVolAsync(VolumeFlush* flush);

// Where a volume lies on disk, for the sources of the file services. Records live as long as the
// program, also those of volumes that were unmounted.
struct MountedVolume {
  int16_t number;
  std::u16string name;
  std::string root;  // without links and, but for "/", without a "/" at the end
  bool isRemote;
};
std::vector<const MountedVolume*> MountedVolumes();
const MountedVolume* FindVolume(int16_t volume);             // null: no such volume
const MountedVolume* FindVolume(std::u16string_view name);   // ignores case
const MountedVolume& VolumeOfPath(const std::string& path);  // of an absolute path without links

}  // namespace zv
