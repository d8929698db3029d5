// The block coders beside zlib, and unpacking a folder beside tar.
#include <benchmark/benchmark.h>
#include <zlib.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "platform/files/catalog.h"
#include "toolbox/system/archive/folder_archive.h"
#include "toolbox/system/archive/folder_archive_writer.h"
#include "toolbox/system/archive/lz3a.h"
#include "toolbox/system/archive/lzss.h"

namespace {

namespace fs = std::filesystem;

constexpr int32_t kChunk = 32000;  // as BLOBs are coded

// Machine code, tables and texts: the beginning of this program.
const std::string& Sample() {
  // Read once, so all coders get the same 3200000 bytes. Where the program is shorter, the rest of
  // the string keeps its zeros.
  static const std::string bytes = [] {
    std::ifstream program("/proc/self/exe", std::ios::binary);
    std::string text(100 * kChunk, '\0');
    program.read(text.data(), std::ssize(text));
    return text;
  }();
  return bytes;
}

using Coded = std::vector<std::string>;

// Codes the sample in chunks of 32000 bytes, each on its own. The sample is exactly 100 chunks
// long, so the coders can be given kChunk as the length without a shorter last one.
template <class Compress>
Coded CompressAll(Compress compress) {
  Coded coded;
  for (size_t at = 0; at < Sample().size(); at += kChunk) {
    // Data that can't be compressed may grow, so the buffer has twice the size of the chunk. The
    // coder returns the bytes it used, and the string is cut to them.
    std::string chunk(2 * kChunk, '\0');
    chunk.resize(compress(Sample().data() + at, chunk.data()));
    coded.push_back(std::move(chunk));
  }
  return coded;
}

template <class Compress>
void MeasureCompress(benchmark::State& state, Compress compress) {
  size_t size = 0;
  for (auto _ : state) {
    // Starts again in each round, so the percentage describes one pass and not the sum of all.
    // 1600000 coded bytes would show as 50, and less is better.
    size = 0;
    for (const std::string& chunk : CompressAll(compress)) size += chunk.size();
  }
  state.SetBytesProcessed(state.iterations() * std::ssize(Sample()));
  state.counters["percent"] =
      100.0 * static_cast<double>(size) / static_cast<double>(Sample().size());
}

template <class Compress, class Expand>
void MeasureExpand(benchmark::State& state, Compress compress, Expand expand) {
  // Compressed before the loop, so just the expanding is timed. Each chunk expands over the one
  // before in the same buffer of 32000 bytes.
  const Coded coded = CompressAll(compress);
  std::string chunk(kChunk, '\0');
  for (auto _ : state) {
    for (const std::string& bytes : coded) expand(bytes, chunk.data());
    benchmark::DoNotOptimize(chunk.data());
  }
  // Counts the expanded bytes, as MeasureCompress counts the bytes before coding, so the speeds of
  // both directions can be compared.
  state.SetBytesProcessed(state.iterations() * std::ssize(Sample()));
}

// Compressing and expanding functions have the same BlockCoder type. The last argument is 0 here
// and the length of the coded data in ExpandBy, so a coder passed to the wrong one of the two
// would still compile.
auto CompressBy(zv::BlockCoder coder) {
  return [=](const char* from, char* to) { return coder(from, to, kChunk, 0); };
}
auto ExpandBy(zv::BlockCoder coder) {
  return [=](const std::string& from, char* to) {
    return coder(from.data(), to, kChunk, static_cast<int32_t>(from.size()));
  };
}
auto CompressByZlib(int level) {
  return [=](const char* from, char* to) {
    // compress2 reads size as the room in the buffer and sets it to the bytes written. 64000 is
    // well above the 32021 that zlib can need for 32000 bytes.
    uLongf size = 2 * kChunk;
    compress2(reinterpret_cast<Bytef*>(to), &size, reinterpret_cast<const Bytef*>(from), kChunk,
              level);
    return size;
  };
}
void ExpandByZlib(const std::string& from, char* to) {
  // The room for the result is exactly one chunk, which is what each coded string expands to.
  uLongf size = kChunk;
  uncompress(reinterpret_cast<Bytef*>(to), &size, reinterpret_cast<const Bytef*>(from.data()),
             from.size());
}

void Compress_LZSS(benchmark::State& state) {
  MeasureCompress(state, CompressBy(zv::CompressBlockLZSS));
}
BENCHMARK(Compress_LZSS)->Unit(benchmark::kMillisecond);
void Compress_zlib6(benchmark::State& state) { MeasureCompress(state, CompressByZlib(6)); }
BENCHMARK(Compress_zlib6)->Unit(benchmark::kMillisecond);
void Compress_LZ3a(benchmark::State& state) {
  MeasureCompress(state, CompressBy(zv::CompressBlockLZ3a));
}
BENCHMARK(Compress_LZ3a)->Unit(benchmark::kMillisecond);
void Compress_zlib1(benchmark::State& state) { MeasureCompress(state, CompressByZlib(1)); }
BENCHMARK(Compress_zlib1)->Unit(benchmark::kMillisecond);

void Expand_LZSS(benchmark::State& state) {
  MeasureExpand(state, CompressBy(zv::CompressBlockLZSS), ExpandBy(zv::ExpandBlockLZSS));
}
BENCHMARK(Expand_LZSS)->Unit(benchmark::kMillisecond);
void Expand_zlib6(benchmark::State& state) {
  MeasureExpand(state, CompressByZlib(6), ExpandByZlib);
}
BENCHMARK(Expand_zlib6)->Unit(benchmark::kMillisecond);
void Expand_LZ3a(benchmark::State& state) {
  MeasureExpand(state, CompressBy(zv::CompressBlockLZ3a), ExpandBy(zv::ExpandBlockLZ3a));
}
BENCHMARK(Expand_LZ3a)->Unit(benchmark::kMillisecond);
void Expand_zlib1(benchmark::State& state) {
  MeasureExpand(state, CompressByZlib(1), ExpandByZlib);
}
BENCHMARK(Expand_zlib1)->Unit(benchmark::kMillisecond);

// A folder with some files, as an archive of ours and as one of tar, for the time of the program.
class Archives {
 public:
  // Builds the folder "from" with ten files of three samples each, and packs it once in each
  // format. A failure ends the program, as there would be nothing to measure.
  Archives() {
    std::string pattern = fs::temp_directory_path() / "zvbench-XXXXXX";
    if (!mkdtemp(pattern.data())) std::abort();
    path = pattern;
    fs::create_directories(path / "from");
    for (int i = 0; i < 10; ++i)
      std::ofstream(path / "from" / std::to_string(i), std::ios::binary)
          << Sample() << Sample() << Sample();
    zv::VFile archive(Path("archive.mac"));
    if (zv::WriteFolderArchive(zv::VFolder(Path("from:")), archive, {true, 16, 4})) std::abort();
    Run("tar -czf archive.tgz from");
  }
  ~Archives() { fs::remove_all(path); }

  // Puts the name behind the toolbox's own text for the folder, while Run and the file streams use
  // the plain path.
  zv::VText Path(const char* name) const {
    zv::FSRef ref;
    zv::FSPathMakeRef(path.string(), &ref);
    zv::VText text(zv::VFolder(ref).GetPathText());
    text.AppendCString(name);
    return text;
  }
  void Run(const char* command) const {
    // The command runs inside the folder, so it can use relative names. The cd takes place in the
    // shell and leaves this program's working directory alone.
    if (std::system(("cd " + path.string() + " && " + command).c_str())) std::abort();
  }

  fs::path path;
};

// Ten files of three samples of 100 chunks: 30 * 100 * 32000 = 96000000 bytes. It must follow the
// files made by Archives, or the speeds shown will be wrong.
constexpr int64_t kFolderBytes = int64_t{30} * 100 * kChunk;

void UnpackFolder(benchmark::State& state) {
  const Archives archives;
  for (auto _ : state) {
    zv::VFileFolderUnStream reader;
    reader.SetArchivePath(archives.Path("archive.mac"));
    reader.SetDestinationFolder(archives.Path("to"));
    // Extract gives 0 on success, and anything else marks the benchmark as failed.
    if (reader.Extract()) state.SkipWithError("the archive can't be read");
  }
  state.SetBytesProcessed(state.iterations() * kFolderBytes);
}
BENCHMARK(UnpackFolder)->Unit(benchmark::kMillisecond)->UseRealTime();

// Both put the files on the disk before they are done.
void UnpackFolder_tar(benchmark::State& state) {
  const Archives archives;
  // The && lets sync run just when tar has succeeded, and Run aborts on a failure of either. The
  // files in "from" are written over in each round.
  for (auto _ : state) archives.Run("tar -xzf archive.tgz && sync from/*");
  state.SetBytesProcessed(state.iterations() * kFolderBytes);
}
BENCHMARK(UnpackFolder_tar)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
