/*
 * Encrypts and decrypts data with RSA keys given as text, and makes key pairs and certificate
 * requests, all through the functions of the crypto bundle. EncryptBlob applies the sender's
 * private key and then, if given, the receiver's public key; DecryptBlob takes these layers off in
 * the opposite order. Keys are imported anew for each call and freed after it. A missing bundle, a
 * bad key or a failed export ends as an empty string, which the later steps pass on.
 */
#include "net/crypto/blob_encryption.h"

#include <climits>
#include <memory>

#include "net/crypto/crypto_bundle.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/string.h"

namespace zv {
namespace {

constexpr int32_t kLongestKeyText = 8192;  // also of certificate requests
constexpr int32_t kUsualBits = 512;
constexpr std::string_view kHeader("\1\1\0\0", 4);

using KeyOwner = std::unique_ptr<SLKey, decltype(CryptoFunctions::SLDTRSAKey)>;
using Import = bool (SLKey::*)(const void*, int32_t);
using Export = bool (SLKey::*)(char*, int32_t*) const;
using Cipher = void (SLKey::*)(SLProgress, const void*, int32_t, void*, int32_t*) const;

int32_t LengthOf(std::string_view text) { return static_cast<int32_t>(text.size()); }

KeyOwner NewKey(int32_t bits) {
  const CryptoFunctions* functions = GetCryptoFunctions();
  // Without the bundle there is no function to free a key with, so the empty owner gets one that
  // does nothing.
  if (!functions) return {nullptr, [](SLKey*) {}};
  return {functions->SLCTRSAKey(bits), functions->SLDTRSAKey};
}

KeyOwner ImportKey(std::string_view text, Import import) {
  // 0 bits: the key is only a container that the import fills.
  KeyOwner key = NewKey(0);
  if (key && !((*key).*import)(text.data(), LengthOf(text))) key.reset();
  return key;
}

template <class Object>
std::string ExportText(const Object& object, bool (Object::*exportText)(char*, int32_t*) const) {
  std::string text(kLongestKeyText, '\0');
  // Goes in as the room in the buffer and comes out as the length of the text.
  int32_t length = kLongestKeyText;
  const bool isDone = (object.*exportText)(text.data(), &length);
  text.resize(isDone ? static_cast<size_t>(length) : 0);
  return text;
}

std::string Apply(const KeyOwner& key, Cipher cipher, std::string_view data, int64_t room) {
  // The room is computed in 64 bits because the encrypted size of long data can exceed what the
  // cipher's 32-bit length holds; such data gives an empty result. Empty input ends here too,
  // which carries a failed first layer through the second.
  if (!key || data.empty() || room > INT32_MAX) return {};
  std::string result(static_cast<size_t>(room), '\0');
  auto length = static_cast<int32_t>(room);
  ((*key).*cipher)(gProcesses.YieldIfSliceElapsed, data.data(), LengthOf(data), result.data(),
                   &length);
  result.resize(static_cast<size_t>(length));
  return result;
}

std::string Encrypt(const KeyOwner& key, Cipher cipher, std::string_view data) {
  // The key is tested before its size is asked for, as a failed import leaves none.
  return key ? Apply(key, cipher, data, EncryptedSize(LengthOf(data), key->Size())) : "";
}

std::string Decrypt(const KeyOwner& key, Cipher cipher, std::string_view data) {
  // RSA with padding makes data longer, so the decrypted text fits into as many bytes as came in.
  return Apply(key, cipher, data, LengthOf(data));
}

// Older data has a header of three bytes.
std::string_view WithoutHeader(std::string_view data) {
  constexpr char kShortHeader = 2;
  const size_t length = data.size() > 1 && data[1] == kShortHeader ? 3 : kHeader.size();
  // Data shorter than its header gives an empty view, where substr would otherwise throw. Beyond
  // the second byte the header isn't examined.
  return data.substr(std::min(length, data.size()));
}

}  // namespace

int64_t EncryptedSize(int64_t length, int32_t keySize) {
  constexpr int32_t kPadding = 11;
  const int64_t block = keySize - kPadding;
  // An upper estimate for the buffer, which Apply cuts to the real length. With a key size of 64 a
  // block takes 53 bytes: 50 bytes get 75, and 100 bytes get (1 + 1) * 75 = 150. The key size must
  // be above 11, or the block would be empty or negative.
  return length < block ? keySize + kPadding : (length / block + 1) * (keySize + kPadding);
}

KeyPair MakeKeyPair(int32_t bits) {
  const KeyOwner key = NewKey(bits > 0 ? bits : kUsualBits);
  if (!key) return {};
  return {ExportText(*key, &SLKey::ExportPrivate), ExportText(*key, &SLKey::ExportPublic)};
}

std::string EncryptBlob(std::string_view data, std::string_view sendersPrivateKey,
                        std::string_view receiversPublicKey) {
  std::string result = Encrypt(ImportKey(sendersPrivateKey, &SLKey::ImportPrivate),
                               &SLKey::EncryptWithPrivate, data);
  if (!receiversPublicKey.empty())
    result = Encrypt(ImportKey(receiversPublicKey, &SLKey::ImportPublic), &SLKey::EncryptWithPublic,
                     result);
  // A failure stays empty instead of becoming a bare header, so callers can recognize it.
  return result.empty() ? result : std::string(kHeader) + result;
}

std::string DecryptBlob(std::string_view data, std::string_view sendersPublicKey,
                        std::string_view receiversPrivateKey) {
  // Declared out here because `data` points into it after the first layer and is still read below.
  std::string inner;
  data = WithoutHeader(data);
  if (!receiversPrivateKey.empty()) {
    inner = Decrypt(ImportKey(receiversPrivateKey, &SLKey::ImportPrivate),
                    &SLKey::DecryptWithPrivate, data);
    data = inner;
  }
  return Decrypt(ImportKey(sendersPublicKey, &SLKey::ImportPublic), &SLKey::DecryptWithPublic,
                 data);
}

std::string MakeCertificateRequest(std::string_view privateKey,
                                   const std::vector<NameEntry>& entries) {
  const KeyOwner key = ImportKey(privateKey, &SLKey::ImportPrivate);
  if (!key) return {};
  // Not null: the key could not have been made without the bundle.
  const CryptoFunctions& functions = *GetCryptoFunctions();
  const std::unique_ptr<SLRequest, decltype(functions.SLDTx509CSR)> request(functions.SLCTx509CSR(),
                                                                            functions.SLDTx509CSR);
  for (const NameEntry& entry : entries) {
    const VText mac(entry.text);
    const ByteView text(mac, kUtf8CharSet);
    // Only a view into the converted text, which must therefore live until the entry is added.
    const std::string_view utf8 = text;
    // One refused entry gives up the whole request; the owners free request and key on this way
    // out too.
    if (!request->AddEntry(entry.part, utf8.data(), LengthOf(utf8))) return {};
  }
  return request->Sign(key.get()) ? ExportText(*request, &SLRequest::Export) : "";
}

}  // namespace zv
