/*
 * Makes certificate requests, loads certificates with their chains, and computes SHA-256 digests,
 * all on OpenSSL objects behind the interfaces that the functions at the end create and delete. A
 * request is filled part by part, then signed with a key from keys.cpp, then exported as PEM text.
 * A certificate is loaded first and later handed to a server's TLS context through UseCertificate,
 * which Listen in sockets.cpp calls.
 */
#include <openssl/pem.h>

#include <vector>

#include "modules/cryptel/openssl_objects.h"

namespace {

class Request final : public SLRequest {
 public:
  bool AddEntry(int32_t part, const char* text, int32_t length) override {
    // `part` is an OpenSSL NID. The length is checked first because OpenSSL would take a negative
    // one as a request to measure the text itself. The -1 and 0 append the entry as a name part of
    // its own, so the order of calls is the order in the subject.
    return length > 0 && X509_NAME_add_entry_by_NID(
                             X509_REQ_get_subject_name(fRequest.get()), part, MBSTRING_UTF8,
                             reinterpret_cast<const unsigned char*>(text), length, -1, 0);
  }

  bool Sign(const SLKey* key) override {
    // Signing comes last because the signature covers the version, the subject and the public key.
    // Entries added later need another call. X509_REQ_sign answers with the size of the signature,
    // hence the comparison with 0.
    return KeyOf(key) && X509_REQ_set_version(fRequest.get(), X509_REQ_VERSION_1) &&
           X509_REQ_set_pubkey(fRequest.get(), KeyOf(key)) &&
           X509_REQ_sign(fRequest.get(), KeyOf(key), EVP_sha256()) > 0;
  }

  bool Export(char* text, int32_t* length) const override {
    const BioPtr out(BIO_new(BIO_s_mem()));
    const bool written = PEM_write_bio_X509_REQ(out.get(), fRequest.get());
    return CopyText(written ? out.get() : nullptr, text, length);
  }

 private:
  std::unique_ptr<X509_REQ, FreeWith<X509_REQ_free>> fRequest{X509_REQ_new()};
};

class Certificate final : public SLCert {
 public:
  bool LoadFile(const char* path) override { return Load(BioPtr(BIO_new_file(path, "rb"))); }

  bool LoadBytes(const void* bytes, int32_t length) override {
    return Load(BioPtr(BIO_new_mem_buf(bytes, length)));
  }

  bool Use(SSL_CTX* context) const {
    if (fChain.empty() || !SSL_CTX_use_certificate(context, fChain[0].get())) return false;
    // The context takes references of its own to these certificates, so this object may be deleted
    // afterwards.
    for (size_t i = 1; i < fChain.size(); ++i)
      if (!SSL_CTX_add1_chain_cert(context, fChain[i].get())) return false;
    return true;
  }

 private:
  bool Load(const BioPtr& in) {
    fChain.clear();
    if (!in) return false;
    while (X509* next = PEM_read_bio_X509(in.get(), nullptr, nullptr, nullptr))
      fChain.emplace_back(next);
    // Without any PEM block the input is read again from its start as one binary certificate.
    // BIO_reset answers 0 for a file but 1 for memory, so both count as success.
    if (fChain.empty() && BIO_reset(in.get()) >= 0)
      if (X509* only = d2i_X509_bio(in.get(), nullptr)) fChain.emplace_back(only);
    return !fChain.empty();
  }

  std::vector<CertificatePtr> fChain;  // the certificate first
};

class Digest final : public SLDigest {
 public:
  Digest() { Start(); }

  void Add(const void* data, int32_t length) override {
    EVP_DigestUpdate(fContext.get(), data, static_cast<size_t>(length));
  }

  int32_t Finish(uint8_t* digest) override {
    unsigned length = 0;
    EVP_DigestFinal_ex(fContext.get(), digest, &length);
    // Starts over at once, so the same object can take the next message. `digest` needs room for
    // 32 bytes.
    Start();
    return static_cast<int32_t>(length);
  }

 private:
  void Start() { EVP_DigestInit_ex(fContext.get(), EVP_sha256(), nullptr); }

  std::unique_ptr<EVP_MD_CTX, FreeWith<EVP_MD_CTX_free>> fContext{EVP_MD_CTX_new()};
};

}  // namespace

bool UseCertificate(SSL_CTX* context, const SLCert* certificate) {
  return certificate && static_cast<const Certificate*>(certificate)->Use(context);
}

SLRequest* SLCTx509CSR(void) { return new Request; }
void SLDTx509CSR(SLRequest* request) { delete request; }

SLCert* SLCTx509(int32_t) { return new Certificate; }
void SLDTx509(SLCert* certificate) { delete certificate; }

SLDigest* SLCTDigest(int32_t) { return new Digest; }
void SLDTDigest(SLDigest* digest) { delete digest; }
