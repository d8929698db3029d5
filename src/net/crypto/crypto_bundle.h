// The cryptography bundle of the extensions folder, and what encrypts connections.
#pragma once

#include <string>

#include "cryptel.h"

namespace zv {

// The bundle's functions, by their names there.
struct CryptoFunctions {
  decltype(::SLInitialize)* SLInitialize;
  decltype(::SLRelease)* SLRelease;
  decltype(::SLCTRSAKey)* SLCTRSAKey;
  decltype(::SLDTRSAKey)* SLDTRSAKey;
  decltype(::SLCTx509CSR)* SLCTx509CSR;
  decltype(::SLDTx509CSR)* SLDTx509CSR;
  decltype(::SLCTDigest)* SLCTDigest;
  decltype(::SLDTDigest)* SLDTDigest;
  decltype(::SLCTSSLSocket)* SLCTSSLSocket;
  decltype(::SLDTSSLSocket)* SLDTSSLSocket;
  decltype(::SLCTx509)* SLCTx509;
  decltype(::SLDTx509)* SLDTx509;
  decltype(::SLCTSSLSocketFromSock)* SLCTSSLSocketFromSock;
};

// False: there is no bundle, or it lacks something; then nothing can be encrypted.
bool LoadCryptoBundle();
void UnloadCryptoBundle();
bool IsCryptoBundleLoaded();
const CryptoFunctions* GetCryptoFunctions();  // null without the bundle
Security* GetSecurity();                      // for network components; null without the bundle

// What is encrypted, as far as the bundle is there.
struct EncryptionSwitches {
  bool server = false;  // what we publish for other clients
  bool client = false;  // our connections to a server
  bool web = false;     // the web server has a port for it
};
inline EncryptionSwitches gEncryption;

// At database open: finds "cert.pem" and "key.pem" beside the program, and reads whether we publish
// encrypted.
void SetSSLFilePaths();
void ClearSSLFilePaths();
// "ca.pem" there has the only authority whose servers are trusted; empty: there is none, and
// connections to servers are encrypted without asking who the other side is.
std::string SSLAuthorityFile();

}  // namespace zv
