// Resources of a structure out of the client's own copy, beside blobs of SQLite in a file.

#include <benchmark/benchmark.h>
#include <sqlite3.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <string>

#include "data/pseudores/pseudo_res_file.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/folder.h"

namespace zv {
namespace {

// Times reading one resource at a time from a file of 2,000, beside reading blobs of the same
// sizes from an SQLite table. Resources and Blobs each fill a file in the shared temporary folder
// when constructed, before the timed loop starts. The loops then walk the ids in the scattered
// order of Next. A failed step ends the program through Require, so no time is reported for a
// broken setup.
constexpr int16_t kCount = 2000;
constexpr ResType kForm = "FOZv"_4;

// As forms and methods are: mostly small.
std::string DataOf(int16_t id) { return std::string(200 + id * 37 % 8000, 'x'); }
// 787 and 2000 have no common factor, so all ids come up before one repeats: 0, 787, 1574, 361.
int16_t Next(int16_t id) { return static_cast<int16_t>((id + 787) % kCount); }

void Require(bool isDone, const char* what) {
  if (isDone) return;
  std::fprintf(stderr, "%s failed\n", what);
  // std::exit still destroys static objects, so a finished temporary folder is removed.
  std::exit(1);
}

const std::string& Folder() {
  static const struct TemporaryFolder {
    TemporaryFolder() {
      // mkdtemp replaces the six X in place, so they must stay at the end of a writable string.
      path = std::filesystem::temp_directory_path() / "zvbench-XXXXXX";
      Require(mkdtemp(path.data()) != nullptr, "a folder");
    }
    ~TemporaryFolder() { std::filesystem::remove_all(path); }
    std::string path;
  } folder;
  return folder.path;
}

class Resources {
 public:
  Resources() {
    FSRef folder;
    FSSpec spec;
    Require(FSPathMakeRef(Folder(), &folder) == 0, "the folder");
    Require(VFile(VFolder(folder), VText(PView("resources"))).GetFSSpec(spec) == 0, "the name");
    fFile = std::make_unique<CPseudoResFile>(spec, false);
    Require(fFile->Create("Zv  "_4, "LOCZ"_4), "a file");
    for (int16_t id = 0; id < kCount; ++id)
      Require(fFile->AddResourceData(DataOf(id), {kForm, id}), "adding");
    // Written once, after all resources have been added.
    Require(fFile->Update(), "writing");
  }
  ~Resources() { fFile->Close(false); }
  // Gives access to a changeable file even from a const Resources, since the pointer doesn't pass
  // its constness on.
  CPseudoResFile& operator*() const { return *fFile; }

 private:
  std::unique_ptr<CPseudoResFile> fFile;
};

void ReadResource_Zv(benchmark::State& state) {
  const Resources resources;
  int16_t id = 0;
  for (auto _ : state) {
    uint32_t date;
    const OwnedHandle data = (*resources).ReadCopy({kForm, id = Next(id)}, date);
    benchmark::DoNotOptimize(**data);
  }
}

// It is in memory already.
void AskAgain_Zv(benchmark::State& state) {
  const Resources resources;
  // Asks for each resource once, so the timed calls don't include the first access.
  for (int16_t id = 0; id < kCount; ++id) (*resources).GetResource({kForm, id});
  int16_t id = 0;
  for (auto _ : state) benchmark::DoNotOptimize(**(*resources).GetResource({kForm, id = Next(id)}));
}

class Blobs {
 public:
  Blobs() {
    Require(sqlite3_open((Folder() + "/blobs").c_str(), &fDatabase) == SQLITE_OK, "SQLite");
    // The benchmark function may run several times in one process, and the file outlives each
    // Blobs.
    Run("DROP TABLE IF EXISTS res");
    Run("CREATE TABLE res(type INTEGER, id INTEGER, data BLOB, PRIMARY KEY(type, id))");
    // One transaction for all rows; otherwise each insert would be committed to the file by
    // itself.
    Run("BEGIN");
    sqlite3_stmt* insert = Prepare("INSERT INTO res VALUES(1, ?, ?)");
    for (int16_t id = 0; id < kCount; ++id) {
      const std::string data = DataOf(id);
      sqlite3_bind_int(insert, 1, id);
      // SQLITE_STATIC makes no copy, so `data` must live until the step is done.
      sqlite3_bind_blob(insert, 2, data.data(), static_cast<int>(data.size()), SQLITE_STATIC);
      Require(sqlite3_step(insert) == SQLITE_DONE, "inserting");
      sqlite3_reset(insert);
    }
    sqlite3_finalize(insert);
    Run("COMMIT");
  }
  ~Blobs() { sqlite3_close(fDatabase); }

  // The caller must finalize the statement before Blobs goes, since sqlite3_close refuses while
  // one is open.
  sqlite3_stmt* Prepare(const char* sql) const {
    sqlite3_stmt* statement;
    Require(sqlite3_prepare_v2(fDatabase, sql, -1, &statement, nullptr) == SQLITE_OK, sql);
    return statement;
  }

 private:
  void Run(const char* sql) {
    Require(sqlite3_exec(fDatabase, sql, nullptr, nullptr, nullptr) == SQLITE_OK, sql);
  }
  sqlite3* fDatabase = nullptr;
};

void ReadResource_SQLite(benchmark::State& state) {
  const Blobs blobs;
  sqlite3_stmt* select = blobs.Prepare("SELECT data FROM res WHERE type = 1 AND id = ?");
  int16_t id = 0;
  for (auto _ : state) {
    sqlite3_bind_int(select, 1, id = Next(id));
    Require(sqlite3_step(select) == SQLITE_ROW, "reading");
    const auto* data = static_cast<const char*>(sqlite3_column_blob(select, 0));
    // The column's memory is valid only until the statement is stepped or reset, and ReadCopy
    // gives a copy too.
    std::string copy(data, static_cast<size_t>(sqlite3_column_bytes(select, 0)));
    benchmark::DoNotOptimize(copy.data());
    sqlite3_reset(select);
  }
  sqlite3_finalize(select);
}

BENCHMARK(ReadResource_Zv);
BENCHMARK(AskAgain_Zv);
BENCHMARK(ReadResource_SQLite);

}  // namespace
}  // namespace zv
