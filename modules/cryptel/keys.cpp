/*
 * Holds RSA keys: generates them, reads and writes them, and encrypts or decrypts data of any
 * length with either half. The four public operations differ just in the Operation they pass to
 * Run, which cuts the data into blocks that fit the key and joins the results. The functions after
 * the class serve the other sources: CopyText hands over text from an OpenSSL memory buffer, and
 * KeyOf lends out the key for signing requests and for TLS servers.
 */
#include <openssl/decoder.h>
#include <openssl/pem.h>
#include <openssl/rsa.h>

#include <algorithm>
#include <cstring>
#include <vector>

#include "modules/cryptel/openssl_objects.h"

namespace {

constexpr int32_t kMostBits = 16384;  // more would keep the program busy for hours
// PKCS #1 v1.5 padding takes at least 11 bytes of a block, so a 2048-bit key with blocks of 256
// bytes encrypts up to 245 bytes at a time.
constexpr int32_t kPaddingSize = 11;

using KeyContextPtr = std::unique_ptr<EVP_PKEY_CTX, FreeWith<EVP_PKEY_CTX_free>>;

// One direction of work with one half of the key. `prepare` has to run on a context before `run`
// does, and `encrypts` decides whether input blocks leave room for padding.
struct Operation {
  int (*prepare)(EVP_PKEY_CTX*);
  int (*run)(EVP_PKEY_CTX*, unsigned char* out, size_t* outLength, const unsigned char* in,
             size_t inLength);
  bool encrypts;
};
// A private key encrypts by signing the data as it stands.
constexpr Operation kEncryptWithPrivate = {EVP_PKEY_sign_init, EVP_PKEY_sign, true};
constexpr Operation kEncryptWithPublic = {EVP_PKEY_encrypt_init, EVP_PKEY_encrypt, true};
constexpr Operation kDecryptWithPrivate = {EVP_PKEY_decrypt_init, EVP_PKEY_decrypt, false};
// The counterpart of signing: it checks the padding and gives back the data that the private key
// had signed.
constexpr Operation kDecryptWithPublic = {EVP_PKEY_verify_recover_init, EVP_PKEY_verify_recover,
                                          false};

class RsaKey final : public SLKey {
 public:
  explicit RsaKey(int32_t bits) {
    // A size out of range, or a failed generation, leaves the key empty. An empty key can still be
    // filled by one of the imports.
    if (bits > 0 && bits <= kMostBits) fKey.reset(EVP_RSA_gen(static_cast<unsigned>(bits)));
  }

  EVP_PKEY* Get() const { return fKey.get(); }

  bool IsValid() const override { return fKey != nullptr; }
  // The modulus in bytes, which is also the size of an encrypted block: 256 for 2048 bits.
  int32_t Size() const override { return fKey ? EVP_PKEY_get_size(fKey.get()) : 0; }

  bool LoadFile(const char* path) override {
    const BioPtr file(BIO_new_file(path, "rb"));
    // Tried first as a key with its private half. A file with just a public key fails there, and
    // as the decoder has read from it by then, it must be rewound before the second try.
    return file && (Import(file.get(), EVP_PKEY_KEYPAIR) ||
                    (BIO_reset(file.get()) == 0 && Import(file.get(), EVP_PKEY_PUBLIC_KEY)));
  }

  bool ExportPublic(char* text, int32_t* length) const override {
    const BioPtr out(BIO_new(BIO_s_mem()));
    const bool written = fKey && PEM_write_bio_PUBKEY(out.get(), fKey.get());
    return CopyText(written ? out.get() : nullptr, text, length);
  }

  bool ExportPrivate(char* text, int32_t* length) const override {
    // Private text goes through OpenSSL's secure memory, which is wiped when it is freed.
    const BioPtr out(BIO_new(BIO_s_secmem()));
    // The traditional form, written without a cipher or passphrase, so the text itself is the
    // plain key.
    const bool written = fKey && PEM_write_bio_PrivateKey_traditional(
                                     out.get(), fKey.get(), nullptr, nullptr, 0, nullptr, nullptr);
    return CopyText(written ? out.get() : nullptr, text, length);
  }

  bool ImportPrivate(const void* bytes, int32_t length) override {
    const BioPtr in(BIO_new_mem_buf(bytes, length));
    return in && Import(in.get(), EVP_PKEY_KEYPAIR);
  }

  bool ImportPublic(const void* bytes, int32_t length) override {
    const BioPtr in(BIO_new_mem_buf(bytes, length));
    return in && Import(in.get(), EVP_PKEY_PUBLIC_KEY);
  }

  // `outLength` comes in as the room in `out` and leaves as the number of bytes produced. The
  // other three do the same.
  void EncryptWithPrivate(SLProgress progress, const void* data, int32_t length, void* out,
                          int32_t* outLength) const override {
    *outLength = Run(kEncryptWithPrivate, progress, data, length, out, *outLength);
  }
  void EncryptWithPublic(SLProgress progress, const void* data, int32_t length, void* out,
                         int32_t* outLength) const override {
    *outLength = Run(kEncryptWithPublic, progress, data, length, out, *outLength);
  }
  void DecryptWithPrivate(SLProgress progress, const void* data, int32_t length, void* out,
                          int32_t* outLength) const override {
    *outLength = Run(kDecryptWithPrivate, progress, data, length, out, *outLength);
  }
  void DecryptWithPublic(SLProgress progress, const void* data, int32_t length, void* out,
                         int32_t* outLength) const override {
    *outLength = Run(kDecryptWithPublic, progress, data, length, out, *outLength);
  }

 private:
  // Any text or binary form. The key stays as it was when there is none.
  bool Import(BIO* in, int selection) {
    // The decoder keeps the address of this variable and fills it in on success.
    EVP_PKEY* key = nullptr;
    const std::unique_ptr<OSSL_DECODER_CTX, FreeWith<OSSL_DECODER_CTX_free>> decoder(
        OSSL_DECODER_CTX_new_for_pkey(&key, nullptr, nullptr, nullptr, selection, nullptr,
                                      nullptr));
    if (!decoder || !OSSL_DECODER_from_bio(decoder.get(), in)) return false;
    fKey.reset(key);
    return true;
  }

  // Block by block; what was produced, 0 for any failure.
  int32_t Run(const Operation& operation, SLProgress progress, const void* data, int32_t length,
              void* out, int32_t room) const {
    // With a 256-byte key, 600 bytes are encrypted as 245, 245 and 110 and give 768 bytes;
    // decrypting takes those back in steps of 256. An empty key has size 0, so the block size is
    // not positive and the check below ends the call.
    const int32_t keySize = Size(), blockSize = keySize - (operation.encrypts ? kPaddingSize : 0);
    const KeyContextPtr context(fKey ? EVP_PKEY_CTX_new(fKey.get(), nullptr) : nullptr);
    if (!context || blockSize <= 0 || operation.prepare(context.get()) <= 0 ||
        EVP_PKEY_CTX_set_rsa_padding(context.get(), RSA_PKCS1_PADDING) <= 0)
      return 0;

    const auto* in = static_cast<const unsigned char*>(data);
    auto* produced = static_cast<unsigned char*>(out);
    // OpenSSL wants room for a whole key size even where the plain text turns out shorter. Going
    // through this block lets the caller's buffer be just as large as the real result.
    std::vector<unsigned char> block(static_cast<size_t>(keySize));
    int32_t total = 0;
    while (length > 0) {
      const int32_t taken = std::min(length, blockSize);
      // Goes in as the room and comes out as the size made, so it must be set anew for each block.
      size_t made = block.size();
      if (operation.run(context.get(), block.data(), &made, in, static_cast<size_t>(taken)) <= 0 ||
          made > static_cast<size_t>(room - total))
        return 0;
      // Blocks copied before a later one fails stay in `out`, although the answer is then 0.
      std::memcpy(produced + total, block.data(), made);
      total += static_cast<int32_t>(made);
      in += taken;
      length -= taken;
      if (progress) progress();
    }
    return total;
  }

  KeyPtr fKey;
};

}  // namespace

bool CopyText(BIO* written, char* text, int32_t* length) {
  char* bytes = nullptr;
  // `bytes` points into memory that belongs to the BIO, so the text must be copied before the
  // caller lets go of it. No end mark is added. A text of 451 bytes with room for 400 copies
  // nothing, sets the length to 0 and answers false.
  const auto size = written ? BIO_get_mem_data(written, &bytes) : 0;
  const bool fits = size > 0 && size <= *length;
  *length = fits ? static_cast<int32_t>(size) : 0;
  if (fits) std::memcpy(text, bytes, static_cast<size_t>(size));
  return fits;
}

// The cast relies on keys coming from SLCTRSAKey. The caller borrows the result and must not free
// it.
EVP_PKEY* KeyOf(const SLKey* key) { return key ? static_cast<const RsaKey*>(key)->Get() : nullptr; }

SLKey* SLCTRSAKey(int32_t bits) { return new RsaKey(bits); }
void SLDTRSAKey(SLKey* key) { delete key; }
