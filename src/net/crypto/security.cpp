/*
 * Supplies the certificate and the private key for encrypted connections, as objects that the
 * bundle's functions make. An identity in the resources comes first; only without one are the
 * files used whose paths the bundle holds. Certificate and key are looked up separately, so each
 * falls back to its file by itself.
 */
#include "net/crypto/security.h"

#include <unistd.h>

#include "platform/base/memory.h"
#include "platform/files/resources.h"

namespace zv {
namespace {

constexpr int16_t kIdentityResource = 485;

}  // namespace

bool IsReadableFile(const std::string& path) {
  return !path.empty() && access(path.c_str(), R_OK) == 0;
}

SLCert* BundleSecurity::SSLCertificate() {
  const Handle bytes = GetResource("CERT"_4, kIdentityResource);
  if (!bytes) return FileCertificate();
  SLCert* certificate = fFunctions.SLCTx509(0);
  certificate->LoadBytes(*bytes, GetHandleSize(bytes));
  return certificate;
}

SLKey* BundleSecurity::SSLKey() {
  const Handle bytes = GetResource("PKEY"_4, kIdentityResource);
  if (!bytes) return FileKey();
  SLKey* key = fFunctions.SLCTRSAKey(0);
  key->ImportPrivate(*bytes, GetHandleSize(bytes));
  return key;
}

SLCert* BundleSecurity::FileCertificate() {
  SLCert* certificate = fFunctions.SLCTx509(0);
  // The object is returned even when there is no readable file, only with nothing loaded into it.
  if (IsReadableFile(fFiles.certificate)) certificate->LoadFile(fFiles.certificate.c_str());
  return certificate;
}

SLKey* BundleSecurity::FileKey() {
  SLKey* key = fFunctions.SLCTRSAKey(0);
  if (IsReadableFile(fFiles.key)) key->LoadFile(fFiles.key.c_str());
  return key;
}

}  // namespace zv
