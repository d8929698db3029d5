// What network components get to encrypt with, made of the cryptography bundle's functions.
#pragma once

#include <string>

#include "cryptel.h"
#include "net/crypto/crypto_bundle.h"

namespace zv {

// Paths; empty or missing files count as not there.
struct SecurityFiles {
  std::string certificate, key;
};
bool IsReadableFile(const std::string& path);

// Owns neither the function table nor the paths, so both must outlive it, and both may change
// while it exists. Sockets, certificates and keys are made by functions of the library and go back
// to it through the matching SLDT method.
class BundleSecurity final : public Security {
 public:
  BundleSecurity(const CryptoFunctions& functions, const SecurityFiles& files)
      : fFunctions(functions), fFiles(files) {}

  SLSocket* SLCTSSLSocket() override { return fFunctions.SLCTSSLSocket(this); }
  // Unlike the call above, this one passes only the descriptor on, not this object.
  SLSocket* SLCTSSLSocketFromSock(int descriptor) override {
    return fFunctions.SLCTSSLSocketFromSock(descriptor);
  }
  void SLDTSSLSocket(SLSocket* socket) override { fFunctions.SLDTSSLSocket(socket); }

  SLCert* SSLCertificate() override;
  SLKey* SSLKey() override;
  SLCert* FileCertificate() override;
  SLKey* FileKey() override;
  void SLDTx509(SLCert* certificate) override { fFunctions.SLDTx509(certificate); }
  void SLDTRSAKey(SLKey* key) override { fFunctions.SLDTRSAKey(key); }

  // The switches are read at each call, so a change to gEncryption shows at the next question.
  bool UsesServerSSL() const override { return gEncryption.server; }
  bool UsesClientSSL() const override { return gEncryption.client; }
  bool UsesWebSSL() const override { return gEncryption.web; }

 private:
  const CryptoFunctions& fFunctions;
  const SecurityFiles& fFiles;
};

}  // namespace zv
