// Keys, encryption and certificate requests for the database's own programs. Keys are PEM texts.
//
// Everything is empty when it fails: without the bundle, with a text that is no key, with data that
// the key doesn't fit. Long work gives other processes time, so arguments must not be what they can
// change.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "toolbox/core/pstring.h"

namespace zv {

struct KeyPair {
  std::string privateKey, publicKey;
};
KeyPair MakeKeyPair(int32_t bits);  // 0: 512, which protects little today

// For everybody who has the sender's public key; with a receiver's public key, for him alone.
std::string EncryptBlob(std::string_view data, std::string_view sendersPrivateKey,
                        std::string_view receiversPublicKey = {});
std::string DecryptBlob(std::string_view data, std::string_view sendersPublicKey,
                        std::string_view receiversPrivateKey = {});

struct NameEntry {
  int32_t part = 0;  // SLNamePart
  PStr<79> text;
};
std::string MakeCertificateRequest(std::string_view privateKey,
                                   const std::vector<NameEntry>& entries);

// Room that is enough for encrypted data, with a key of so many bytes.
int64_t EncryptedSize(int64_t length, int32_t keySize);

}  // namespace zv
