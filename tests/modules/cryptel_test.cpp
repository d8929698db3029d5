/*
 * Loads the Cryptel bundle and tests its RSA keys, certificate requests and TLS sockets through
 * functions found by name. Keys and requests are checked against each other and against OpenSSL,
 * which parses what the bundle exports. For the sockets a listener and a client run in the same
 * thread, both without blocking, and take turns until the handshake is over. SLInitialize has to
 * come before any other call, and every object is handed back to the bundle's own delete function.
 */
#include "cryptel.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <openssl/pem.h>
#include <openssl/x509v3.h>
#include <sys/socket.h>

#include <csignal>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <memory>
#include <vector>

#include "tests/modules/module_fixture.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

// Room for the exported texts and as the default for results. The calls take the room in a length
// variable and put the real length there.
constexpr int32_t kRoom = 8192;

// The bundle is declared first, since members are set up in that order and the function pointers
// are looked up in it. It also goes last, after any object whose code lies in it.
class Cryptel : public testing::Test {
 protected:
  using KeyOwner = std::unique_ptr<SLKey, void (*)(SLKey*)>;
  using SocketOwner = std::unique_ptr<SLSocket, void (*)(SLSocket*)>;

  void SetUp() override {
    // Writing to a socket that the other side has closed would otherwise end the whole test
    // program.
    signal(SIGPIPE, SIG_IGN);
    ASSERT_EQ(fBundle.Find<decltype(SLInitialize)>("SLInitialize")(), 0);
  }

  // A size of 0 makes an empty key that isn't valid until something is imported or loaded.
  KeyOwner MakeKey(int32_t bits) const { return {fMakeKey(bits), fDeleteKey}; }
  SocketOwner Own(SLSocket* socket) const { return {socket, fDeleteSocket}; }

  const LoadedBundle fBundle{TestExtensionsFolder() + "/Cryptel.bundle"};
  decltype(SLCTRSAKey)* const fMakeKey = fBundle.Find<decltype(SLCTRSAKey)>("SLCTRSAKey");
  decltype(SLDTRSAKey)* const fDeleteKey = fBundle.Find<decltype(SLDTRSAKey)>("SLDTRSAKey");
  decltype(SLCTSSLSocket)* const fMakeSocket =
      fBundle.Find<decltype(SLCTSSLSocket)>("SLCTSSLSocket");
  decltype(SLDTSSLSocket)* const fDeleteSocket =
      fBundle.Find<decltype(SLDTSSLSocket)>("SLDTSSLSocket");
};

// Find itself reports a missing name, so looking the function up is the whole check.
TEST_F(Cryptel, HasAllFunctions) {
  fBundle.Find<decltype(SLRelease)>("SLRelease");
  fBundle.Find<decltype(SLCTx509CSR)>("SLCTx509CSR");
  fBundle.Find<decltype(SLDTx509CSR)>("SLDTx509CSR");
  fBundle.Find<decltype(SLCTDigest)>("SLCTDigest");
  fBundle.Find<decltype(SLDTDigest)>("SLDTDigest");
  fBundle.Find<decltype(SLCTx509)>("SLCTx509");
  fBundle.Find<decltype(SLDTx509)>("SLDTx509");
  fBundle.Find<decltype(SLCTSSLSocketFromSock)>("SLCTSSLSocketFromSock");
}

using Operation = void (SLKey::*)(SLProgress, const void*, int32_t, void*, int32_t*) const;

// The room goes in as the size of the buffer and comes back as the number of bytes written. A
// refused operation leaves 0 there and so gives an empty string, which the tests take as failure.
std::string Apply(const SLKey& key, Operation operation, const std::string& data,
                  int32_t room = kRoom, SLProgress progress = nullptr) {
  std::string out(static_cast<size_t>(room), '\0');
  (key.*operation)(progress, data.data(), static_cast<int32_t>(data.size()), out.data(), &room);
  return out.substr(0, static_cast<size_t>(room));
}

TEST_F(Cryptel, KeysUndoWhatTheirOtherHalfDid) {
  const KeyOwner key = MakeKey(512), other = MakeKey(512), publicKey = MakeKey(0);
  char text[kRoom];
  int32_t length = kRoom;
  EXPECT_FALSE(publicKey->IsValid());
  ASSERT_TRUE(key->ExportPublic(text, &length));
  ASSERT_TRUE(publicKey->ImportPublic(text, length));
  EXPECT_EQ(publicKey->Size(), 64);

  // Static, because the progress function is a plain function pointer and its lambda can't capture
  // anything.
  static int blocks;
  blocks = 0;
  // A key of 512 bits works on 64 bytes, 11 of which go to padding. So 120 bytes split into 53, 53
  // and 14, and give 3 * 64 = 192 bytes.
  const std::string data(120, 'x');  // three blocks of at most 53 bytes
  const std::string signedData =
      Apply(*key, &SLKey::EncryptWithPrivate, data, 3 * 64, [] { ++blocks; });
  EXPECT_EQ(signedData.size(), 3u * 64);
  EXPECT_EQ(blocks, 3);
  EXPECT_EQ(Apply(*publicKey, &SLKey::DecryptWithPublic, signedData), data);
  const std::string secret = Apply(*publicKey, &SLKey::EncryptWithPublic, data);
  // Room for the 120 bytes of plain text is enough, although the input has 192.
  EXPECT_EQ(Apply(*key, &SLKey::DecryptWithPrivate, secret, 120), data);

  // Four refusals: a key of another pair, room for 191 bytes where 192 are needed, a key without
  // its private half, and input that is not a whole number of 64-byte blocks.
  EXPECT_EQ(Apply(*other, &SLKey::DecryptWithPublic, signedData), "");
  EXPECT_EQ(Apply(*key, &SLKey::EncryptWithPrivate, data, 3 * 64 - 1), "");
  EXPECT_EQ(Apply(*publicKey, &SLKey::EncryptWithPrivate, data), "");
  EXPECT_EQ(Apply(*key, &SLKey::DecryptWithPrivate, secret.substr(1)), "");
}

TEST_F(Cryptel, KeysComeInAllForms) {
  const KeyOwner key = MakeKey(1024), copy = MakeKey(0);
  char text[kRoom];
  // Too little room for the text. The call fails and sets the length to 0, so it must be set again
  // before the next try.
  int32_t length = 100;
  EXPECT_FALSE(key->ExportPrivate(text, &length));
  EXPECT_EQ(length, 0);
  length = kRoom;
  ASSERT_TRUE(key->ExportPrivate(text, &length));
  const std::string pem(text, static_cast<size_t>(length));

  // The BIO reads from the array without copying it, so the text must stay unchanged while it is
  // parsed.
  const std::unique_ptr<BIO, decltype(&BIO_free)> bio(BIO_new_mem_buf(text, length), BIO_free);
  EVP_PKEY* parsed = PEM_read_bio_PrivateKey(bio.get(), nullptr, nullptr, nullptr);
  // With a null pointer i2d_PrivateKey allocates the buffer itself, and OPENSSL_free has to
  // release it. The key thus goes in as DER here, and as PEM from the file below.
  unsigned char* der = nullptr;
  const int derLength = i2d_PrivateKey(parsed, &der);
  EXPECT_TRUE(copy->ImportPrivate(der, derLength));
  OPENSSL_free(der);
  EVP_PKEY_free(parsed);

  const std::string path = TestHomeFolder() + "/key";
  // The stream is a temporary and closes at the end of the statement, so the file is complete
  // before LoadFile opens it.
  std::ofstream(path) << pem;
  EXPECT_TRUE(copy->LoadFile(path.c_str()));
  EXPECT_EQ(Apply(*copy, &SLKey::DecryptWithPrivate, Apply(*key, &SLKey::EncryptWithPublic, "hi")),
            "hi");
  EXPECT_FALSE(copy->ImportPrivate("nonsense", 8));
  EXPECT_FALSE(copy->LoadFile((path + "-missing").c_str()));
  EXPECT_TRUE(copy->IsValid());  // still the old one
}

TEST_F(Cryptel, RequestsNameTheirOwner) {
  SLRequest* request = fBundle.Find<decltype(SLCTx509CSR)>("SLCTx509CSR")();
  EXPECT_TRUE(request->AddEntry(kSLCommonName, "example.org", 11));
  // The length counts bytes: the two-byte letter makes five of four letters. X509_NAME_oneline
  // writes those two bytes as escapes.
  EXPECT_TRUE(request->AddEntry(kSLLocality, "K\xC3\xB6ln", 5));
  // A country is a code of two letters, so this entry is refused. It must not show up in the name
  // below either.
  EXPECT_FALSE(request->AddEntry(kSLCountry, "Germany", 7));
  // An empty key can't sign, but the failure must leave the request usable for the next line.
  EXPECT_FALSE(request->Sign(MakeKey(0).get()));
  ASSERT_TRUE(request->Sign(MakeKey(1024).get()));
  char text[kRoom];
  int32_t length = kRoom;
  ASSERT_TRUE(request->Export(text, &length));
  fBundle.Find<decltype(SLDTx509CSR)>("SLDTx509CSR")(request);

  const std::unique_ptr<BIO, decltype(&BIO_free)> bio(BIO_new_mem_buf(text, length), BIO_free);
  X509_REQ* parsed = PEM_read_bio_X509_REQ(bio.get(), nullptr, nullptr, nullptr);
  ASSERT_NE(parsed, nullptr);
  // The request carries its public key, and the signature must fit that key.
  EXPECT_EQ(X509_REQ_verify(parsed, X509_REQ_get0_pubkey(parsed)), 1);
  char* name = X509_NAME_oneline(X509_REQ_get_subject_name(parsed), nullptr, 0);
  EXPECT_STREQ(name, "/CN=example.org/L=K\\xC3\\xB6ln");
  OPENSSL_free(name);
  X509_REQ_free(parsed);
}

// A server for "localhost" whose certificate only its own file vouches for.
class CryptelSockets : public Cryptel {
 protected:
  // Runs once, before the first test of the suite. Every test then loads the same key and
  // certificate from the two files.
  static void SetUpTestSuite() {
    MakeCertificate();
    setenv("SSL_CERT_FILE", CertificatePath().c_str(), 1);  // in place of the system's authorities
  }

  void SetUp() override {
    // The base comes first, because it initialises the library that all calls below rely on.
    Cryptel::SetUp();

    const KeyOwner key = MakeKey(0);
    ASSERT_TRUE(key->LoadFile(KeyPath().c_str()));
    SLCert* certificate = fBundle.Find<decltype(SLCTx509)>("SLCTx509")(0);
    ASSERT_TRUE(certificate->LoadFile(CertificatePath().c_str()));
    const int descriptor = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t length = sizeof address;
    // The port is still 0, so the system picks a free one and getsockname reads it back. It stays
    // in network byte order, the form in which the client gets it.
    ASSERT_EQ(bind(descriptor, reinterpret_cast<sockaddr*>(&address), length), 0);
    getsockname(descriptor, reinterpret_cast<sockaddr*>(&address), &length);
    fPort = address.sin_port;
    fListener =
        Own(fBundle.Find<decltype(SLCTSSLSocketFromSock)>("SLCTSSLSocketFromSock")(descriptor));
    // Without this Accept would wait for a client that the same thread has yet to start.
    ASSERT_EQ(fListener->SetNonBlocking(), 0);
    ASSERT_EQ(fListener->Listen(key.get(), certificate, 5), 0);
    // Both the certificate and the local key are gone when this function ends, while the listener
    // goes on using what Listen was given.
    fBundle.Find<decltype(SLDTx509)>("SLDTx509")(certificate);
  }

  static void MakeCertificate() {
    EVP_PKEY* key = EVP_RSA_gen(2048);
    X509* certificate = X509_new();
    X509_set_version(certificate, X509_VERSION_3);
    ASN1_INTEGER_set(X509_get_serialNumber(certificate), 1);
    // Valid from an hour ago until an hour from now, so small differences between clocks don't
    // matter.
    X509_gmtime_adj(X509_getm_notBefore(certificate), -3600);
    X509_gmtime_adj(X509_getm_notAfter(certificate), 3600);
    X509_set_pubkey(certificate, key);
    X509_NAME_add_entry_by_txt(X509_get_subject_name(certificate), "CN", MBSTRING_ASC,
                               reinterpret_cast<const unsigned char*>("localhost"), -1, -1, 0);
    // The issuer is copied from the subject, so the name must be filled in first. Being the same,
    // it makes the certificate its own authority.
    X509_set_issuer_name(certificate, X509_get_subject_name(certificate));
    X509_EXTENSION* names =
        X509V3_EXT_conf_nid(nullptr, nullptr, NID_subject_alt_name, "DNS:localhost");
    X509_add_ext(certificate, names, -1);
    X509_EXTENSION_free(names);
    // Signing comes last, since the signature covers everything set before it.
    X509_sign(certificate, key, EVP_sha256());

    FILE* file = fopen(CertificatePath().c_str(), "w");
    PEM_write_X509(file, certificate);
    fclose(file);
    file = fopen(KeyPath().c_str(), "w");
    PEM_write_PrivateKey(file, key, nullptr, nullptr, 0, nullptr, nullptr);
    fclose(file);
    X509_free(certificate);
    EVP_PKEY_free(key);
  }

  // Both sides take turns until the client is connected or refuses.
  bool Connect(SLSocket* client) {
    client->SetNonBlocking();
    // Drops the server side of an earlier connection, so that the loop accepts a new one.
    fServer.reset();
    char byte;
    // The limit ends a handshake that gets nowhere, instead of letting the test hang.
    for (int turn = 0; turn < 1000000; ++turn) {
      if (client->Connect(fPort, htonl(INADDR_LOOPBACK)) == 0) return true;
      // These three codes mean that the handshake is still under way. strchr also finds the
      // terminator, so an error of 0 counts as going on too. Anything else is a refusal.
      if (!strchr("#$%", client->LastError())) return false;
      // Accept gives null until the client has arrived. After that, asking for a byte moves the
      // server's half of the handshake along. The client sends no data before it is connected, so
      // none is lost here.
      if (!fServer)
        fServer = Own(fListener->Accept(nullptr, nullptr, nullptr, nullptr));
      else
        fServer->Receive(&byte, 1, 0);
    }
    return false;
  }

  static std::string CertificatePath() { return TestHomeFolder() + "/cert.pem"; }
  static std::string KeyPath() { return TestHomeFolder() + "/key.pem"; }

  // Both are declared in the derived class and so are deleted before the bundle in the base is let
  // go.
  SocketOwner fListener{nullptr, fDeleteSocket}, fServer{nullptr, fDeleteSocket};
  uint16_t fPort = 0;
};

TEST_F(CryptelSockets, CarryBytesBothWays) {
  const SocketOwner client = Own(fMakeSocket(nullptr));
  client->SetPeerName("localhost");
  ASSERT_TRUE(Connect(client.get()));

  // More than the socket takes at once, continued from another buffer.
  const std::string sent(3000000, 'z');
  std::string received;
  size_t done = 0;
  std::vector<char> buffer(30000);
  while (received.size() < sent.size()) {
    // Starts at the first byte not yet taken. When everything is sent, done equals the size,
    // substr gives an empty string and Send is called with a length of 0, which must not count as
    // an error.
    const std::string rest = sent.substr(done, 100000);
    const int32_t written = client->Send(rest.data(), static_cast<int32_t>(rest.size()), 0);
    if (written > 0) done += static_cast<size_t>(written);
    // '#' means that the call would have had to wait, so the loop just tries again.
    ASSERT_TRUE(written >= 0 || client->LastError() == '#');
    const int32_t read = fServer->Receive(buffer.data(), 30000, 0);
    if (read > 0) received.append(buffer.data(), static_cast<size_t>(read));
    ASSERT_TRUE(read > 0 || fServer->LastError() == '#');
  }
  EXPECT_EQ(received, sent);

  // Deleting the server's socket closes the connection. The client may be told to wait a few
  // times, then must get 0, which marks the end and not an error.
  fServer.reset();
  int32_t read;
  do {
    read = client->Receive(buffer.data(), 10, 0);
  } while (read < 0 && client->LastError() == '#');
  EXPECT_EQ(read, 0);
}

TEST_F(CryptelSockets, GoOnWhenAKeyHasBeenRefused) {
  const SocketOwner client = Own(fMakeSocket(nullptr));
  client->SetPeerName("localhost");
  ASSERT_TRUE(Connect(client.get()));
  const KeyOwner key = MakeKey(512);
  // OpenSSL collects errors in a queue for each thread and consults it when it judges a socket's
  // result. An entry left behind by this failed decryption could make an idle connection look
  // broken.
  EXPECT_EQ(Apply(*key, &SLKey::DecryptWithPrivate, std::string(64, 'x')), "");
  char byte;
  EXPECT_EQ(fServer->Receive(&byte, 1, 0), -1);
  EXPECT_EQ(fServer->LastError(), '#') << "there is nothing to read yet";
}

TEST_F(CryptelSockets, RefuseServersThatNobodyVouchesFor) {
  struct Case {
    const char* name;
    int32_t mode;
    std::string authorities;
    bool connects;
  };
  // In mode 0 the name must be given and must match the certificate. With kSLFramedLink it may be
  // empty, and an authority file is consulted if one is set: the certificate vouches for itself,
  // but the key's file holds no certificate and so lets nobody in.
  const Case cases[] = {
      {"localhost", 0, "", true},
      {"example.org", 0, "", false},
      {"127.0.0.1", 0, "", false},  // the certificate is for the name alone
      {"", 0, "", false},
      {"", kSLFramedLink, "", true},
      {"", kSLFramedLink, CertificatePath(), true},
      {"", kSLFramedLink, KeyPath(), false},
  };
  for (const Case& test : cases) {
    // Each case needs a fresh socket, and mode, name and authorities have to be set before it
    // connects.
    const SocketOwner client = Own(fMakeSocket(nullptr));
    client->SetMode(test.mode);
    client->SetPeerName(test.name);
    client->SetAuthorityFile(test.authorities.c_str());
    EXPECT_EQ(Connect(client.get()), test.connects) << test.name << test.authorities;
  }
}

}  // namespace
}  // namespace zv
