/*
 * Loads the cryptography library from the extensions folder, resolves its functions by name and
 * hands them out through one global bundle. That global holds the library, the function table and
 * the paths of the certificate files; the security object in it refers to the last two, so it sees
 * new values without being rebuilt. The getters answer null until a load has succeeded completely,
 * and again after unloading. The paths are set and cleared independently of the library.
 */
#include "net/crypto/crypto_bundle.h"

#include <memory>

#include "net/crypto/security.h"
#include "platform/files/catalog.h"
#include "shell/base/locations.h"
#include "toolbox/core/extensions_folder.h"
#include "toolbox/core/stored_settings.h"
#include "toolbox/system/files/code_library.h"
#include "toolbox/system/files/folder.h"

namespace zv {
namespace {

constexpr char kBundleName[] = "Cryptel.bundle";

struct CryptoBundle {
  std::unique_ptr<VLibrary> library;
  CryptoFunctions functions;
  SecurityFiles files;
  // Refers to the two members above, so it is tied to this one struct: a copied or moved object
  // would still point at the original's table and paths.
  BundleSecurity security{functions, files};
  bool isLoaded = false;
};
CryptoBundle gBundle;

template <class Function>
bool Find(const VLibrary& library, const char* name, Function*& function) {
  function = reinterpret_cast<Function*>(library.GetProcAddress(name));
  return function != nullptr;
}

bool FindAll(const VLibrary& library, CryptoFunctions& f) {
  // The chain stops at the first name that is missing, so a bundle that lacks a single function is
  // refused as a whole.
  return Find(library, "SLInitialize", f.SLInitialize) && Find(library, "SLRelease", f.SLRelease) &&
         Find(library, "SLCTRSAKey", f.SLCTRSAKey) && Find(library, "SLDTRSAKey", f.SLDTRSAKey) &&
         Find(library, "SLCTx509CSR", f.SLCTx509CSR) &&
         Find(library, "SLDTx509CSR", f.SLDTx509CSR) && Find(library, "SLCTDigest", f.SLCTDigest) &&
         Find(library, "SLDTDigest", f.SLDTDigest) &&
         Find(library, "SLCTSSLSocket", f.SLCTSSLSocket) &&
         Find(library, "SLDTSSLSocket", f.SLDTSSLSocket) && Find(library, "SLCTx509", f.SLCTx509) &&
         Find(library, "SLDTx509", f.SLDTx509) &&
         Find(library, "SLCTSSLSocketFromSock", f.SLCTSSLSocketFromSock);
}

std::string FolderOfProgram() {
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(kApplicationFolder, false);
  VText path;
  if (!folder || !folder->GetPosixPath(path)) return {};
  // The closing slash lets callers append a bare file name.
  return std::string(std::string_view(ByteView(path, kUtf8CharSet))) + "/";
}

}  // namespace

bool LoadCryptoBundle() {
  if (gBundle.isLoaded) return true;
  FSRef place;
  if (FSPathMakeRef(ExtensionsFolder() + "/" + kBundleName, &place) != 0) return false;
  // Stays local until SLInitialize has succeeded, so each early return lets the library go.
  // Whatever FindAll has entered in the table by then stays hidden, because isLoaded is still
  // false.
  auto library = std::make_unique<VLibrary>(VFolder(place));
  if (!library->IsLoaded() || !FindAll(*library, gBundle.functions)) return false;
  if (gBundle.functions.SLInitialize() != 0) return false;
  gBundle.library = std::move(library);
  return gBundle.isLoaded = true;
}

void UnloadCryptoBundle() {
  if (!gBundle.isLoaded) return;
  // SLRelease is code inside the library, so it has to run before the library is let go.
  gBundle.functions.SLRelease();
  gBundle.library.reset();
  gBundle.isLoaded = false;
}

bool IsCryptoBundleLoaded() { return gBundle.isLoaded; }

const CryptoFunctions* GetCryptoFunctions() {
  return gBundle.isLoaded ? &gBundle.functions : nullptr;
}

Security* GetSecurity() { return gBundle.isLoaded ? &gBundle.security : nullptr; }

void SetSSLFilePaths() {
  const std::string folder = FolderOfProgram();
  gBundle.files = {folder + "cert.pem", folder + "key.pem"};
  gEncryption.server = kServerEncryptsSetting.IsOn();
}

void ClearSSLFilePaths() { gBundle.files = {}; }

std::string SSLAuthorityFile() {
  const std::string file = FolderOfProgram() + "ca.pem";
  return IsReadableFile(file) ? file : "";
}

}  // namespace zv
