/*
 * Checks encryption of blobs, key pairs and certificate requests, which depend on a crypto bundle
 * loaded at run time. The fixture loads the bundle before a test and unloads it afterwards. Wrong
 * keys and a missing bundle show up as empty strings, so the tests compare with "" for failure.
 */
#include "net/crypto/crypto_bundle.h"

#include <gtest/gtest.h>

#include "net/crypto/blob_encryption.h"

namespace zv {
namespace {

class CryptoBundleTest : public testing::Test {
 protected:
  void SetUp() override { ASSERT_TRUE(LoadCryptoBundle()); }
  void TearDown() override {
    ClearSSLFilePaths();
    UnloadCryptoBundle();
  }
};

TEST_F(CryptoBundleTest, EncryptsForThoseWhoHaveTheKeys) {
  // Size 0 gives the default, 512 bits, as the block size below shows.
  const KeyPair sender = MakeKeyPair(0), receiver = MakeKeyPair(1024);
  const std::string data(200, 'x');

  const std::string open = EncryptBlob(data, sender.privateKey);
  EXPECT_EQ(open.substr(0, 4), std::string("\1\1\0\0", 4));
  // 200 bytes at 53 to a block need four blocks, so 4 + 256 = 260 bytes with the header.
  EXPECT_EQ(open.size(), 4 + 4 * 64) << "512 bits carry 53 bytes in each 64";
  EXPECT_EQ(DecryptBlob(open, sender.publicKey), data);
  EXPECT_EQ(DecryptBlob("\1\2\1" + open.substr(4), sender.publicKey), data) << "the older header";

  const std::string closed = EncryptBlob(data, sender.privateKey, receiver.publicKey);
  EXPECT_EQ(DecryptBlob(closed, sender.publicKey, receiver.privateKey), data);
  // The sender's public key is not enough for a blob closed for a receiver: without the receiver's
  // private key, or with another one, the result is empty.
  EXPECT_EQ(DecryptBlob(closed, sender.publicKey), "");
  EXPECT_EQ(DecryptBlob(closed, sender.publicKey, sender.privateKey), "");

  EXPECT_EQ(EncryptBlob("", sender.privateKey), "");
  EXPECT_EQ(EncryptBlob(data, sender.publicKey), "");
  EXPECT_EQ(DecryptBlob("\1", sender.publicKey), "");
  EXPECT_EQ(EncryptedSize(10, 64), 75);
}

TEST_F(CryptoBundleTest, AsksForCertificates) {
  const KeyPair key = MakeKeyPair(1024);
  // \x9A is an o with an umlaut in Mac Roman.
  const std::string request = MakeCertificateRequest(
      key.privateKey, {{kSLCommonName, "example.org"}, {kSLLocality, "K\x9Aln"}});
  EXPECT_TRUE(request.starts_with("-----BEGIN CERTIFICATE REQUEST-----")) << request;
  EXPECT_EQ(MakeCertificateRequest("no key", {{kSLCommonName, "example.org"}}), "");
}

TEST_F(CryptoBundleTest, IsMissedWhereItIsNeeded) {
  EXPECT_NE(GetSecurity(), nullptr);
  // TearDown unloads once more, so unloading has to bear being called twice.
  UnloadCryptoBundle();
  EXPECT_EQ(GetSecurity(), nullptr);
  EXPECT_EQ(MakeKeyPair(0).privateKey, "");
  EXPECT_EQ(EncryptBlob("data", "key"), "");
  EXPECT_EQ(MakeCertificateRequest("key", {}), "");
}

}  // namespace
}  // namespace zv
