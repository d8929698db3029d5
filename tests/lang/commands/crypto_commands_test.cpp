/*
 * Makes two key pairs, then encrypts and decrypts BLOB variables in place and asks for a
 * certificate. SetBlob and Blob move bytes between the test and the variables of the interpreter.
 * The crypto bundle has to be loaded before the first key pair, so SetUp stops the test when that
 * fails.
 */
#include "lang/interp/process/error_dialogs.h"
#include "net/crypto/crypto_bundle.h"
#include "tests/lang/commands/commands_fixture.h"

namespace zv {
namespace {

class CryptoCommandsTest : public CommandsFixture {
 protected:
  void SetUp() override {
    SetErrorDisplay(false);
    ASSERT_TRUE(LoadCryptoBundle());
    ASSERT_EQ(ErrorOf("Generate key pair(mine;forAll)\nGenerate key pair(his;forHim;1024)"), 0);
    SetBlob("data", "secret");
    SetBlob("nothing", "");
  }
  void TearDown() override { UnloadCryptoBundle(); }

  static void SetBlob(PView name, std::string_view bytes) {
    OwnedValue blob;
    blob.type = kZvBlob;
    blob.bytes = {static_cast<int32_t>(bytes.size()), NewHandleOf(bytes.data(), bytes.size())};
    Set(name, std::move(blob));
  }
  static std::string Blob(PView name) {
    const ZvBytes& bytes = Variable(name).bytes;
    return {*bytes.data, static_cast<size_t>(bytes.size)};
  }
};

TEST_F(CryptoCommandsTest, EncryptAndDecryptInPlace) {
  EXPECT_EQ(ErrorOf("Encrypt BLOB(data;mine;forHim)"), 0);
  // The pair his has 1024 bits, which is 128 bytes; another length there changes this size.
  EXPECT_EQ(Blob("data").size(), 4u + 128);
  // It was encrypted for forHim, so forAll alone is not enough and his is needed as well.
  EXPECT_EQ(ErrorOf("Decrypt BLOB(data;forAll)"), 113);
  EXPECT_EQ(Number("OK"), 0);
  EXPECT_EQ(ErrorOf("Decrypt BLOB(data;forAll;his)"), 0);
  EXPECT_EQ(Blob("data"), "secret");
  EXPECT_EQ(Number("OK"), 1);
}

TEST_F(CryptoCommandsTest, FailuresLeaveTheData) {
  for (const char* line : {"Encrypt BLOB(nothing;mine)", "Encrypt BLOB(data;forAll)",
                           "Encrypt BLOB(data;mine;nothing)", "Encrypt BLOB(data;missing)"}) {
    EXPECT_EQ(ErrorOf(line), 113) << line;
    EXPECT_EQ(Blob("data"), "secret");
  }
  EXPECT_EQ(ErrorOf("Decrypt BLOB(nothing;forAll)"), 0);
  EXPECT_EQ(Number("OK"), 0);
  // TearDown calls this again, so unloading twice has to work.
  UnloadCryptoBundle();
  EXPECT_EQ(ErrorOf("Generate key pair(a;b)"), 113);
}

TEST_F(CryptoCommandsTest, AskForCertificates) {
  Run("Declare longint array(codes;0)\nDeclare string "
      "array(80;texts;1)\ntexts{1}:=\"example.org\"");
  // codes is still empty while texts has one element; the code appended below makes the counts
  // equal.
  EXPECT_EQ(ErrorOf("Generate certificate request(his;asked;codes;texts)"), 113);
  Run("Append to array(codes;" + std::to_string(kSLCommonName) + ")");
  EXPECT_EQ(ErrorOf("Generate certificate request(data;asked;codes;texts)"), 0);
  EXPECT_EQ(Number("OK"), 0) << "it is no key";
  EXPECT_EQ(ErrorOf("Generate certificate request(his;asked;codes;texts)"), 0);
  EXPECT_TRUE(Blob("asked").starts_with("-----BEGIN CERTIFICATE REQUEST-----"));
}

}  // namespace
}  // namespace zv
