// Owners of OpenSSL's objects, and texts in their memory.
#pragma once

#include <openssl/bio.h>
#include <openssl/evp.h>
#include <openssl/ssl.h>
#include <openssl/x509.h>

#include <cstdint>
#include <memory>

#include "cryptel.h"

template <auto kFree>
struct FreeWith {
  template <class Object>
  void operator()(Object* object) const {
    kFree(object);
  }
};

using BioPtr = std::unique_ptr<BIO, FreeWith<BIO_free>>;
using KeyPtr = std::unique_ptr<EVP_PKEY, FreeWith<EVP_PKEY_free>>;
using CertificatePtr = std::unique_ptr<X509, FreeWith<X509_free>>;
using ContextPtr = std::unique_ptr<SSL_CTX, FreeWith<SSL_CTX_free>>;

// What was written, as SLKey::ExportPublic hands texts over.
bool CopyText(BIO* written, char* text, int32_t* length);

// The objects behind the interface, for those that take them as arguments.
EVP_PKEY* KeyOf(const SLKey* key);  // null: empty
// Gives a server its certificate with the chain. False: empty.
bool UseCertificate(SSL_CTX* context, const SLCert* certificate);
