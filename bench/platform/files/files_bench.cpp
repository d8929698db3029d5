/*
 * Times finding resources, reading a file in small records and listing a folder through the
 * program's file layer, beside std::map, POSIX calls and std::filesystem. The test files are made
 * on first use, each by a static in its helper, so that several calls of a benchmark share them.
 * They lie in one temporary folder, which the static in Folder() removes when the program ends.
 */
#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <string>

#include "platform/files/catalog.h"
#include "platform/files/forks.h"
#include "platform/files/res_file.h"
#include "platform/files/resources.h"

namespace {

namespace fs = std::filesystem;
using zv::operator""_4;

// A folder that goes when the program ends.
const fs::path& Folder() {
  struct Temporary {
    // The process id keeps two runs at the same time out of each other's folder.
    Temporary() : path(fs::temp_directory_path() / ("zvbench-" + std::to_string(getpid()))) {
      fs::create_directories(path);
    }
    ~Temporary() { fs::remove_all(path); }
    fs::path path;
  };
  static const Temporary folder;
  return folder.path;
}

zv::FSRef RefOf(const fs::path& path) {
  zv::FSRef ref;
  zv::FSPathMakeRef(path.string(), &ref);
  return ref;
}

constexpr int kResources = 3000;

// As many resources as the program's own file has.
void OpenResources() {
  // Opened once and not closed here, so the lookups of every later call find the file open.
  static const bool opened = [] {
    zv::ResFile file;
    // Every third id is a "STR ", from 0 to 2997, which makes 1000 of them among 2000 "PICT".
    for (int id = 0; id < kResources; ++id)
      file.resources.push_back(
          {id % 3 ? "PICT"_4 : "STR "_4, static_cast<int16_t>(id), 0, "", std::string("\5hello")});
    std::string bytes;
    zv::WriteResFile(file, bytes);
    // The unnamed stream closes at the end of this statement, so the bytes are written out before
    // the file is opened below.
    std::ofstream(Folder() / "resources", std::ios::binary) << bytes;
    zv::HFSUniStr255 fork;
    int16_t number;
    zv::FSGetDataForkName(&fork);
    return zv::FSOpenResourceFile(RefOf(Folder() / "resources"), fork, 1, &number) == 0;
  }();
  benchmark::DoNotOptimize(opened);
}

void FindResource(benchmark::State& state) {
  OpenResources();
  int id = 0;
  for (auto _ : state) {
    // Both 999 and 3000 divide by 3, so each id met is that of a "STR " and every lookup has a
    // match. The walk goes 999, 1998, 2997, 996 and takes in all 1000 before it repeats.
    id = (id + 999) % kResources;
    benchmark::DoNotOptimize(zv::GetResource("STR "_4, static_cast<int16_t>(id)));
  }
}
BENCHMARK(FindResource);

void FindResourceInStdMap(benchmark::State& state) {
  // The same types and ids as in the resource file, ordered by type and then id.
  std::map<std::pair<uint32_t, int16_t>, std::string> resources;
  for (int id = 0; id < kResources; ++id)
    resources[{id % 3 ? "PICT"_4 : "STR "_4, static_cast<int16_t>(id)}] = "\5hello";
  int id = 0;
  for (auto _ : state) {
    id = (id + 999) % kResources;
    benchmark::DoNotOptimize(resources.find({"STR "_4, static_cast<int16_t>(id)}));
  }
}
BENCHMARK(FindResourceInStdMap);

constexpr int kRecordSize = 64;
// 1,048,576 bytes, exactly 16,384 records of 64, so no read ends in the middle of a record.
constexpr int64_t kFileSize = 1 << 20;

const fs::path& DataFile() {
  static const fs::path path = [] {
    std::ofstream(Folder() / "data") << std::string(kFileSize, 'x');
    return Folder() / "data";
  }();
  return path;
}

void ReadFork(benchmark::State& state) {
  zv::HFSUniStr255 name;
  zv::FSGetDataForkName(&name);
  int16_t fork;
  zv::FSOpenFork(RefOf(DataFile()), name, zv::kPermRead, &fork);
  char record[kRecordSize];
  int64_t read;
  // At the end of the file the read fails and the position goes back to the start, so one pass in
  // 16,385 rewinds instead of reading.
  for (auto _ : state)
    if (zv::FSReadFork(fork, sizeof record, record, &read) != 0) zv::SetFPos(fork, 1, 0);
  zv::FSCloseFork(fork);
}
BENCHMARK(ReadFork);

void ReadWithPosix(benchmark::State& state) {
  const int file = open(DataFile().c_str(), O_RDONLY);
  char record[kRecordSize];
  // Rewinds at the same point as ReadFork: the read after the last record returns 0.
  for (auto _ : state)
    if (read(file, record, sizeof record) != sizeof record) lseek(file, 0, SEEK_SET);
  close(file);
}
BENCHMARK(ReadWithPosix);

constexpr int kFiles = 1000;

const fs::path& FullFolder() {
  static const fs::path path = [] {
    fs::create_directories(Folder() / "full");
    for (int i = 0; i < kFiles; ++i)
      std::ofstream(Folder() / "full" / ("file " + std::to_string(i)));
    return Folder() / "full";
  }();
  return path;
}

void ListFolder(benchmark::State& state) {
  const zv::FSRef folder = RefOf(FullFolder());
  zv::FSCatalogInfo infos[50];
  zv::FSRef refs[50];
  for (auto _ : state) {
    // A new iterator for each pass, since one that has reached the end has nothing more to give.
    zv::FSIterator iterator;
    zv::FSOpenIterator(folder, &iterator);
    int32_t count;
    // The loop needs no body: each call overwrites the last batch of up to 50, and a result other
    // than 0 ends it.
    while (zv::FSGetCatalogInfoBulk(iterator, 50, &count,
                                    zv::kCatNodeFlags | zv::kCatFinderInfo | zv::kCatDataSize,
                                    infos, refs, nullptr) == 0) {
    }
    zv::FSCloseIterator(iterator);
  }
  state.SetItemsProcessed(state.iterations() * kFiles);
}
BENCHMARK(ListFolder);

void ListWithStdFilesystem(benchmark::State& state) {
  for (auto _ : state) {
    std::map<std::string, uintmax_t> files;
    // Asks for the size of each file too, as the bulk call above does with kCatDataSize.
    for (const auto& entry : fs::directory_iterator(FullFolder()))
      files[entry.path().filename()] = entry.file_size();
    benchmark::DoNotOptimize(files);
  }
  state.SetItemsProcessed(state.iterations() * kFiles);
}
BENCHMARK(ListWithStdFilesystem);

}  // namespace
