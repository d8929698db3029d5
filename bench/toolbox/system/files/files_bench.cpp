// Files, folders and texts of resource files, beside stdio, the C++ library and gettext.
#include <benchmark/benchmark.h>
#include <libintl.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "platform/base/bytes.h"
#include "platform/files/catalog.h"
#include "toolbox/core/file_stream.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/folder.h"
#include "toolbox/system/files/folder_iterator.h"
#include "toolbox/system/files/mac_resource_file.h"

namespace {

using zv::operator""_4;
namespace fs = std::filesystem;

// 100 MB is 104857600 bytes, which isn't a multiple of 1000: 104857 full blocks leave 600 bytes.
constexpr int kFileSize = 100 << 20, kBlock = 1000;
constexpr int kFiles = 10000;
constexpr int kTexts = 100;

// A folder for the time of the program.
class Place {
 public:
  Place() {
    std::string pattern = fs::temp_directory_path() / "zvbench-XXXXXX";
    if (!mkdtemp(pattern.data())) std::abort();
    fPath = pattern;
  }
  ~Place() { fs::remove_all(fPath); }
  // The name is put behind a slash, so an empty name gives the folder itself with a slash at its
  // end.
  std::string operator/(const char* name) const { return fPath + "/" + name; }

  zv::VFolder Folder(const char* name = "") const {
    zv::FSRef ref;
    // The folder must exist before a reference to it can be made. One that is already there is
    // left as it is.
    fs::create_directories(*this / name);
    zv::FSPathMakeRef(*this / name, &ref);
    return zv::VFolder(ref);
  }

 private:
  std::string fPath;
};
// Made before main and removed with all its files when the program ends. The benchmarks share it,
// so each uses its own names in it, apart from the input that two of them read or list together.
const Place kPlace;
const std::string kBytes(kBlock, 'x');

void WriteFile(benchmark::State& state) {
  zv::VFile file(kPlace.Folder(), zv::VText(zv::PView("stream")));
  for (auto _ : state) {
    file.Create(true);
    // The stream works on the file through a pointer, so the file is declared outside the loop and
    // closed after the stream has finished writing.
    zv::VFileStream stream(&file);
    stream.DoOpenWriting();
    for (int at = 0; at < kFileSize; at += kBlock) stream.PutData(kBytes.data(), kBlock);
    stream.DoCloseWriting(true);
    file.Close();
  }
  state.SetBytesProcessed(state.iterations() * kFileSize);
}
// Waiting for the disk takes no CPU time, so real time is measured.
BENCHMARK(WriteFile)->Unit(benchmark::kMillisecond)->UseRealTime();

// Both put the file on the disk before they are done.
void WriteFile_stdio(benchmark::State& state) {
  for (auto _ : state) {
    std::FILE* file = std::fopen((kPlace / "stdio").c_str(), "w");
    for (int at = 0; at < kFileSize; at += kBlock) std::fwrite(kBytes.data(), 1, kBlock, file);
    // fflush hands the buffer of stdio to the system, and fsync then puts it on the disk. In the
    // other order the last bytes would miss the fsync.
    std::fflush(file);
    fsync(fileno(file));
    std::fclose(file);
  }
  state.SetBytesProcessed(state.iterations() * kFileSize);
}
BENCHMARK(WriteFile_stdio)->Unit(benchmark::kMillisecond)->UseRealTime();

// Written at the first need and then kept, so both reading benchmarks read the same file, and a
// repeated call doesn't write it again.
void PrepareFile(const std::string& path) {
  if (!fs::exists(path)) std::ofstream(path) << std::string(kFileSize, 'x');
}

void ReadFile(benchmark::State& state) {
  PrepareFile(kPlace / "read");
  char bytes[kBlock];
  for (auto _ : state) {
    zv::VFile file(kPlace.Folder(), zv::VText(zv::PView("read")));
    zv::VFileStream stream(&file);
    stream.DoOpenReading();
    // Reads until GetData returns something other than 0. After 104857 full blocks just 600 bytes
    // are left, too few for another.
    for (int32_t count = kBlock; stream.GetData(bytes, count) == 0;)
      benchmark::DoNotOptimize(bytes);
    stream.DoCloseReading();
  }
  state.SetBytesProcessed(state.iterations() * kFileSize);
}
BENCHMARK(ReadFile)->Unit(benchmark::kMillisecond);

void ReadFile_stdio(benchmark::State& state) {
  PrepareFile(kPlace / "read");
  char bytes[kBlock];
  for (auto _ : state) {
    std::FILE* file = std::fopen((kPlace / "read").c_str(), "r");
    while (std::fread(bytes, 1, kBlock, file) == kBlock) benchmark::DoNotOptimize(bytes);
    std::fclose(file);
  }
  state.SetBytesProcessed(state.iterations() * kFileSize);
}
BENCHMARK(ReadFile_stdio)->Unit(benchmark::kMillisecond);

const std::string& ManyFiles() {
  // The lambda runs once, at the first call. Each temporary ofstream creates an empty file and
  // closes it at once.
  static const std::string folder = [] {
    fs::create_directory(kPlace / "many");
    for (int i = 0; i < kFiles; ++i) std::ofstream(kPlace / "many" + "/file" + std::to_string(i));
    return kPlace / "many";
  }();
  return folder;
}

void ListFolder(benchmark::State& state) {
  // Called for its effect: without it, Folder below would make an empty folder if this benchmark
  // ran first.
  ManyFiles();
  const zv::VFolder folder = kPlace.Folder("many");
  for (auto _ : state) {
    zv::VFileIterator files(folder, zv::kWalkFiles);
    while (const auto file = files.Next()) benchmark::DoNotOptimize(file.get());
  }
  state.SetItemsProcessed(state.iterations() * kFiles);
}
BENCHMARK(ListFolder)->Unit(benchmark::kMillisecond);

// With what tells files from folders, and sorted like ours.
void ListFolder_filesystem(benchmark::State& state) {
  ManyFiles();
  for (auto _ : state) {
    std::vector<fs::path> paths;
    // symlink_status asks the file system about each entry again and doesn't follow links, so a
    // link to a file isn't counted as a file.
    for (const auto& entry : fs::directory_iterator(ManyFiles()))
      if (fs::is_regular_file(fs::symlink_status(entry.path()))) paths.push_back(entry.path());
    std::sort(paths.begin(), paths.end());
    benchmark::DoNotOptimize(paths.data());
  }
  state.SetItemsProcessed(state.iterations() * kFiles);
}
BENCHMARK(ListFolder_filesystem)->Unit(benchmark::kMillisecond);

std::string TextNumber(int i) { return "The text with the number " + std::to_string(i); }

void GetString(benchmark::State& state) {
  zv::VMacResFile file(zv::VFile(kPlace.Folder(), zv::VText(zv::PView("texts"))), true);
  // As many lists as the program has.
  for (int16_t id = 1000; id < 1200; ++id) {
    // A list is a 16-bit count followed by that many Pascal strings. 200 lists of 100 texts make
    // 20000, as many as the catalog for gettext has.
    zv::ByteWriter list;
    list.U16(kTexts);
    for (int i = 0; i < kTexts; ++i) list.PString(TextNumber(i));
    file.AddResource("STR#"_4, id, {}, list.Data(), static_cast<int32_t>(list.Size()));
  }
  zv::VStr<255> text;
  int16_t item = 0;
  for (auto _ : state) {
    // Reads from the last of the lists. Items count from 1, so item runs from 0 to 99 and 1 is
    // added.
    file.GetString(text, 1199, static_cast<int16_t>(item + 1));
    benchmark::DoNotOptimize(text);
    item = static_cast<int16_t>((item + 1) % kTexts);
  }
}
BENCHMARK(GetString);

// A catalog in the machine's byte order: header, tables of originals and translations, texts.
void WriteCatalog(const fs::path& path) {
  zv::ByteWriter catalog(std::endian::native);
  // The header has seven fields of 4 bytes, so the first table is at 28. A table entry is a length
  // and an offset, 8 bytes, which puts the translations at 160028 and the texts at 320028.
  constexpr uint32_t kTable = 28, kAllTexts = 20000;
  for (const uint32_t field :
       {0x950412deu, 0u, kAllTexts, kTable, kTable + 8 * kAllTexts, 0u, kTable + 16 * kAllTexts})
    catalog.U32(field);
  std::vector<std::string> keys;
  // Without a hash table gettext finds a key by binary search, so the keys must be sorted.
  // Starting at 100000 gives them all six digits, and the order of the numbers is then also the
  // order of the texts.
  for (uint32_t i = 0; i < kAllTexts; ++i) keys.push_back("key" + std::to_string(100000 + i));
  uint32_t at = kTable + 16 * kAllTexts;
  // The first pass writes the table of keys, the second that of translations, and at runs on
  // through both. The texts below must follow in the same order. A length leaves out the closing
  // zero, but the offset steps over it: the first key has length 9 at 320028, the second is at
  // 320038.
  for (int pass = 0; pass < 2; ++pass) {
    for (uint32_t i = 0; i < kAllTexts; ++i) {
      const std::string text = pass ? TextNumber(static_cast<int>(i)) : keys[i];
      catalog.U32(static_cast<uint32_t>(text.size()));
      catalog.U32(at);
      at += static_cast<uint32_t>(text.size()) + 1;
    }
  }
  for (const std::string& key : keys) catalog.CString(key);
  for (uint32_t i = 0; i < kAllTexts; ++i) catalog.CString(TextNumber(static_cast<int>(i)));
  fs::create_directories(path.parent_path());
  std::ofstream(path, std::ios::binary)
      .write(catalog.Data(), static_cast<std::streamsize>(catalog.Size()));
}

void GetString_gettext(benchmark::State& state) {
  WriteCatalog(kPlace / "en_US/LC_MESSAGES/bench.mo");
  setenv("LANGUAGE", "en_US", 1);
  if (!setlocale(LC_ALL, "C.UTF-8")) state.SkipWithError("no locale");
  // gettext looks for the language, LC_MESSAGES and the domain's name with .mo below this folder,
  // which is the path that WriteCatalog was given.
  bindtextdomain("bench", (kPlace / "").c_str());
  textdomain("bench");
  std::vector<std::string> keys;
  // These are the last hundred keys of the catalog, key119900 to key119999, as GetString reads the
  // last of its lists.
  for (int i = 0; i < kTexts; ++i) keys.push_back("key" + std::to_string(119900 + i));
  // gettext returns the key itself when it finds no translation. Without this check the benchmark
  // could time failed lookups.
  if (gettext(keys[0].c_str()) == keys[0]) state.SkipWithError("the catalog isn't found");
  size_t item = 0;
  std::string text;
  for (auto _ : state) {
    // Copies the translation into a string, as GetString puts its result into the caller's text.
    text = gettext(keys[item].c_str());
    benchmark::DoNotOptimize(text);
    item = (item + 1) % keys.size();
  }
}
BENCHMARK(GetString_gettext);

}  // namespace
