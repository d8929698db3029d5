/*
 * Exercises loading of native code in two forms, as plain fragments and as bundles. The fragment
 * tests turn a path into an FSSpec, open it with GetDiskFragment and look up symbols through the
 * connection that comes back. The bundle tests share a fixture that builds a folder tree on disk
 * and opens it afresh with Open, so what a bundle offers depends on the files written before that
 * call or, for resources, before the request.
 */
#include "platform/files/modules.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "platform/files/catalog.h"
#include "platform/files/res_file.h"
#include "platform/files/resources.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

namespace fs = std::filesystem;

FSSpec SpecOf(const std::string& path) {
  FSRef ref;
  FSSpec spec;
  EXPECT_EQ(FSPathMakeRef(path, &ref), 0) << path;
  EXPECT_EQ(FSGetCatalogInfo(ref, kCatNone, nullptr, nullptr, &spec), 0);
  return spec;
}

TEST(Fragments, HaveAMainFunctionAndSymbols) {
  FragmentConnection connection;
  void *main, *address;
  Str255 error;
  ASSERT_EQ(GetDiskFragment(SpecOf(TestModuleFolder() + "/SampleLib"), &connection, &main, error),
            0)
      << error + 1;
  // The fragment's main gets a pointer to the block, here 21, and must return 42.
  int32_t block = 21;
  EXPECT_EQ(reinterpret_cast<int32_t (*)(int32_t*)>(main)(&block), 42);

  SymbolClass symbolClass;
  ASSERT_EQ(FindSymbol(connection, "SampleCount"_p, &address, &symbolClass), 0);
  EXPECT_EQ(symbolClass, kDataSymbol);
  // A C library function isn't reported as a symbol of the fragment.
  EXPECT_EQ(FindSymbol(connection, "printf"_p, &address, &symbolClass), kErrNotFound);
  ASSERT_EQ(FindSymbol(connection, "SampleNext"_p, &address, &symbolClass), 0);
  EXPECT_EQ(symbolClass, kCodeSymbol);
  EXPECT_EQ(CloseConnection(&connection), 0);
  // The first close leaves a connection that can't be closed again.
  EXPECT_EQ(CloseConnection(&connection), kErrParameter);
  EXPECT_EQ(reinterpret_cast<int32_t (*)()>(address)(), 41);  // handed out, so still good
}

TEST(Fragments, ThatDontLoadSayWhy) {
  const std::string path = TestHomeFolder() + "/text";
  std::ofstream(path) << "no code";
  const FSSpec spec = SpecOf(path);
  FragmentConnection connection;
  void* main;
  Str255 error;
  EXPECT_EQ(GetDiskFragment(spec, &connection, &main, error), kFragmentNotLoadable);
  EXPECT_GT(error[0], 0);
  EXPECT_EQ(connection, nullptr);
  fs::remove(path);
  // The spec still names the removed file, so this tells a missing file from an unloadable one.
  // The error text may be null.
  EXPECT_EQ(GetDiskFragment(spec, &connection, &main, nullptr), kFragmentNoFile);
}

TEST(Fragments, ThatWereCopiedInPartDontLoad) {
  const std::string path = TestHomeFolder() + "/part";
  fs::copy(TestModuleFolder() + "/SampleLib", path);
  const auto whole = fs::file_size(path);
  FragmentConnection connection;
  Str255 error;
  // One file is cut again and again, so the sizes must fall.
  for (const auto size : {whole / 2, whole / 4, uintmax_t{100}}) {
    fs::resize_file(path, size);
    EXPECT_EQ(GetDiskFragment(SpecOf(path), &connection, nullptr, error), kFragmentNotLoadable);
    EXPECT_GT(error[0], 0) << size;
  }
}

class Bundles : public testing::Test {
 protected:
  void SetUp() override {
    fs::create_directories(fContents + "/Linux");
    fs::create_directories(fContents + "/Resources");
  }
  void TearDown() override { fs::remove_all(fPath); }

  CFOwned<CFBundle> Open() {
    CFURL url;
    url.path = fPath;
    return CFBundleCreate(&url);
  }

  // Members are initialised in this order, and fContents is built from fPath.
  const std::string fPath = fs::canonical(TestHomeFolder()).string() + "/Sample.bundle";
  const std::string fContents = fPath + "/Contents";
};

TEST_F(Bundles, LoadTheCodeThatTheirInfoNames) {
  fs::copy(TestModuleFolder() + "/SampleLib", fContents + "/Linux/Other.so");
  // The library is in place, but without Info.plist nothing names it.
  EXPECT_FALSE(CFBundleLoadExecutable(Open().get()));
  std::ofstream(fContents + "/Info.plist")
      << "<plist><dict><key>CFBundleExecutable</key><string>Other</string>"
         "<key>CFBundlePackageType</key><string>ZvCB</string></dict></plist>";
  const auto bundle = Open();
  OSType type, creator;
  CFBundleGetPackageInfo(bundle.get(), &type, &creator);
  EXPECT_EQ(type, "ZvCB"_4);
  // The plist gives a package type but no signature, so the creator is 0.
  EXPECT_EQ(creator, 0u);

  EXPECT_EQ(CFBundleGetFunctionPointerForName(bundle.get(), CFSTR("SampleNext")), nullptr);
  ASSERT_TRUE(CFBundleLoadExecutable(bundle.get()));
  EXPECT_NE(CFBundleGetFunctionPointerForName(bundle.get(), CFSTR("SampleNext")), nullptr);
  // SampleCount is data, and only functions are handed out here.
  EXPECT_EQ(CFBundleGetFunctionPointerForName(bundle.get(), CFSTR("SampleCount")), nullptr);
}

TEST_F(Bundles, HaveAResourceFile) {
  const auto bundle = Open();
  EXPECT_EQ(CFBundleOpenBundleResourceMap(bundle.get()), -1);
  ResFile resources;
  resources.resources.push_back({"TEXT"_4, 128, 0, "", "hello"});
  std::string bytes;
  WriteResFile(resources, bytes);
  std::ofstream(fContents + "/Resources/Sample.rsrc", std::ios::binary) << bytes;
  // The bundle that failed above finds the file now, so the failure wasn't remembered.
  const int16_t number = CFBundleOpenBundleResourceMap(bundle.get());
  ASSERT_NE(number, -1);
  EXPECT_NE(Get1Resource("TEXT"_4, 128), nullptr);

  fs::remove_all(fContents);
  // The bundle folder itself still exists, but without Contents it is no bundle.
  EXPECT_EQ(Open(), nullptr);
}

}  // namespace
}  // namespace zv
