/*
 * Creates key pairs, encrypts and decrypts BLOBs and builds certificate requests. Each command
 * runs inside WithBundle, which checks that the crypto code is loaded and turns the returned truth
 * value into OK. Inputs are copied out of the arguments by BlobArg, and results go back through
 * StoreBlob, which treats an empty result as a failure.
 */
#include "lang/commands/crypto_commands.h"

#include <string>
#include <vector>

#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/run/bytes_args.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/values/array_value.h"
#include "net/crypto/blob_encryption.h"
#include "net/crypto/crypto_bundle.h"
#include "net/link/process_status.h"
#include "resources/lang/crypto_commands.h"

namespace zv {
namespace {

constexpr int16_t kCryptoMessage = 113, kCryptoError = 113;

// Returns false so that callers can report and give up in one statement.
bool Fail() {
  ReportError(kCryptoMessage, kCryptoError);
  return false;
}

// A copy: other processes run while it is worked on. Empty when the argument holds no BLOB.
std::string BlobArg(const CommandParams& params, int n) {
  // A missing argument and an empty BLOB look the same to the caller. Where the difference
  // matters, HasArg has to be asked as well.
  const Handle blob = HasArg(params, n) ? GetArgumentBlob(params, n) : nullptr;
  return blob ? std::string(*blob, static_cast<size_t>(GetHandleSize(blob))) : std::string();
}

// No bytes are what work that failed leaves.
bool StoreBlob(const CommandParams& params, int n, std::string_view bytes) {
  OwnedHandle blob(bytes.empty() ? nullptr : NewHandleOf(bytes.data(), bytes.size()));
  // Reached by an empty result and by a lack of memory alike; the argument keeps its old contents.
  if (!blob) return Fail();
  AssignBlobToArgument(params, n, std::move(blob));
  // The assignment can raise an error of its own, which must not count as success.
  return PendingRuntimeError() == 0;
}

bool GenerateKeyPair(const CommandParams& params) {
  const KeyPair keys = MakeKeyPair(ArgLongint(params, 3));
  // The private key goes first; if it cannot be stored, the second argument stays untouched.
  return StoreBlob(params, 1, keys.privateKey) && StoreBlob(params, 2, keys.publicKey);
}

// An empty key for the receiver must not pass for none: everybody could read the result.
bool LacksThirdKey(const CommandParams& params) {
  // True for a third argument that is passed but empty, false when there are only two arguments.
  return HasArg(params, 3) && BlobArg(params, 3).empty();
}

bool Encrypt(const CommandParams& params) {
  if (LacksThirdKey(params)) return Fail();
  // The result replaces the data in argument 1. All three inputs are copied before that, and a
  // failure leaves the original data in place.
  return StoreBlob(params, 1,
                   EncryptBlob(BlobArg(params, 1), BlobArg(params, 2), BlobArg(params, 3)));
}

bool Decrypt(const CommandParams& params) {
  const std::string data = BlobArg(params, 1);
  // Tested before the third key, so empty data gets this milder message even if that key is empty
  // too.
  if (data.empty()) {
    ShowErrorText(kCryptoMessage, kCryptoError);  // the method goes on
    return false;
  }
  if (LacksThirdKey(params)) return Fail();
  return StoreBlob(params, 1, DecryptBlob(data, BlobArg(params, 2), BlobArg(params, 3)));
}

std::vector<NameEntry> NameEntries(const TypedValue& codes, const TypedValue& texts) {
  std::vector<NameEntry> entries;
  // Codes and texts belong together by position, counted from 1; the length of codes decides how
  // many entries there are.
  for (int32_t i = 1; i <= GetArraySize(codes); ++i) {
    NameEntry& entry = entries.emplace_back(GetArrayElementAsLong(codes, i));
    GetTextArrayElement(texts, i, entry.text);
  }
  return entries;
}

bool GenerateRequest(const CommandParams& params) {
  const TypedValue* codes = ArgArray(params, 3, TargetUse::kRead);
  const TypedValue* texts = codes ? ArgArray(params, 4, TargetUse::kRead) : nullptr;
  if (!texts) return false;
  if (GetArraySize(*codes) == 0) return Fail();
  const std::string request =
      MakeCertificateRequest(BlobArg(params, 1), NameEntries(*codes, *texts));
  // An empty request ends here without Fail, which StoreBlob would call for it.
  return !request.empty() && StoreBlob(params, 2, request);
}

// OK tells what the work came to.
template <bool (*Work)(const CommandParams&)>
void WithBundle(CommandParams& params) {
  // Without the bundle Work does not run, so the arguments stay as they are.
  SetOK(IsCryptoBundleLoaded() ? Work(params) : Fail());
}

}  // namespace

void InstallCryptoCommands() {
  RegisterCommand(kGenerateKeyPairCommand, WithBundle<GenerateKeyPair>);
  RegisterCommand(kEncryptBLOBCommand, WithBundle<Encrypt>);
  RegisterCommand(kDecryptBLOBCommand, WithBundle<Decrypt>);
  RegisterCommand(kGenerateCertificateRequestCommand, WithBundle<GenerateRequest>);
}

}  // namespace zv
