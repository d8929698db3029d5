#pragma once

// Code from files: fragments, which are shared objects, and bundles, which are folders with a
// shared object and what belongs to it:
//   X.bundle/Contents/Info.plist                 CFBundleExecutable, CFBundlePackageType
//                    /Linux/<executable>.so
//                    /Resources/<executable>.rsrc
//                    /SharedSupport/
// Without an Info.plist the executable is named like the folder and the type is 'BNDL'.
//
// Code stays in memory until the program ends, so that entry points stay good after closing. Loaded
// a second time it finds its old data: modules reset themselves in their first call.

#include "platform/base/core_foundation.h"
#include "platform/files/file_types.h"

namespace zv {

constexpr OSErr kFragmentNoFile = -2804;
constexpr OSErr kFragmentNotLoadable = -2806;

struct Fragment;
using FragmentConnection = Fragment*;

// `mainAddress` is the exported function ZvFragmentMain, null without one. `errorText` says why a
// fragment didn't load. The outputs may be null but `connection`.
OSErr GetDiskFragment(const FSSpec& file, FragmentConnection* connection, void** mainAddress,
                      Str255 errorText);
OSErr CloseConnection(FragmentConnection* connection);

enum SymbolClass : uint8_t {
  kCodeSymbol = 0,
  kDataSymbol = 1,
  kTransitionVectorSymbol = 2,  // of older fragments, like the next two
  kTableOfContentsSymbol = 3,
  kGlueSymbol = 4,
};
// kErrNotFound: the fragment exports no such name.
OSErr FindSymbol(FragmentConnection connection, ConstStr255Param name, void** address,
                 SymbolClass* symbolClass);

// Null for anything but a folder with Contents in it.
CFOwned<CFBundle> CFBundleCreate(const CFURL* url);
// `errorText` says why there is no code.
Boolean CFBundleLoadExecutable(CFBundle* bundle, Str255 errorText = nullptr);
void* CFBundleGetFunctionPointerForName(const CFBundle* bundle, const CFString* name);

void CFBundleGetPackageInfo(const CFBundle* bundle, OSType* type, OSType* creator);
const CFDictionary* CFBundleGetInfoDictionary(const CFBundle* bundle);  // null without one

// The number of the bundle's own resource file, -1 when it has none.
int16_t CFBundleOpenBundleResourceMap(const CFBundle* bundle);

}  // namespace zv
