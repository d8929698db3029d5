/* The cryptography bundle, "Cryptel.bundle" in the extensions folder: RSA keys, certificates and
 * encrypted sockets. The program resolves the functions at the end by name and works without the
 * bundle when one is missing.
 *
 * Objects are made and destroyed by the bundle's functions only. Operations say by their answer
 * whether they succeeded; nothing throws. */
#ifndef CRYPTEL_H
#define CRYPTEL_H

#include "zvmodule.h"

/* Runs after every block of a long calculation and may let others work meanwhile. May be null. */
typedef void (*SLProgress)();

/* An RSA key, or an empty one to be loaded. Texts are PEM; what is imported may be PEM or DER. */
class SLKey {
 public:
  virtual ~SLKey() {}
  virtual bool IsValid() const = 0;
  virtual int32_t Size() const = 0; /* bytes */
  virtual bool LoadFile(const char* path) = 0;

  /* `length` goes in as the room at `text` and comes out as the length of the text, which has no
   * zero at its end; 0 when it failed. 8192 bytes hold every key. */
  virtual bool ExportPublic(char* text, int32_t* length) const = 0;
  virtual bool ExportPrivate(char* text, int32_t* length) const = 0;
  virtual bool ImportPrivate(const void* bytes, int32_t length) = 0;
  virtual bool ImportPublic(const void* bytes, int32_t length) = 0;

  /* What one half of the key encrypts, the other decrypts. Every Size() - 11 bytes give Size()
   * bytes. `outLength` goes in as room and comes out as what was produced, 0 for any failure. The
   * data must stay where it is, also while `progress` runs. */
  virtual void EncryptWithPrivate(SLProgress progress, const void* data, int32_t length, void* out,
                                  int32_t* outLength) const = 0;
  virtual void EncryptWithPublic(SLProgress progress, const void* data, int32_t length, void* out,
                                 int32_t* outLength) const = 0;
  virtual void DecryptWithPrivate(SLProgress progress, const void* data, int32_t length, void* out,
                                  int32_t* outLength) const = 0;
  virtual void DecryptWithPublic(SLProgress progress, const void* data, int32_t length, void* out,
                                 int32_t* outLength) const = 0;
};

/* Parts of the name in a certificate request. */
enum SLNamePart {
  kSLCommonName = 13,
  kSLCountry = 14, /* two letters */
  kSLLocality = 15,
  kSLProvince = 16,
  kSLOrganisation = 17,
  kSLUnit = 18,
  kSLMail = 48
};

class SLRequest {
 public:
  virtual ~SLRequest() {}
  virtual bool AddEntry(int32_t part, const char* text, int32_t length) = 0; /* UTF-8 */
  virtual bool Sign(const SLKey* key) = 0;
  virtual bool Export(char* text, int32_t* length) const = 0; /* as SLKey::ExportPublic */
};

/* A certificate with those that lead to its authority, as far as they were loaded with it. */
class SLCert {
 public:
  virtual ~SLCert() {}
  virtual bool LoadFile(const char* path) = 0;
  virtual bool LoadBytes(const void* bytes, int32_t length) = 0;
};

class SLDigest {
 public:
  virtual ~SLDigest() {}
  virtual void Add(const void* data, int32_t length) = 0;
  virtual int32_t Finish(uint8_t* digest) = 0; /* 32 bytes; the digest then starts anew */
};

enum { kSLFramedLink = 5 };

struct sockaddr;

/* A TCP socket whose bytes are encrypted. Ports and IPv4 addresses are in network order, as in a
 * sockaddr_in. Operations answer 0 when done and -1 when not; LastError then says why. */
class SLSocket {
 public:
  virtual ~SLSocket() {} /* tells the peer and closes, without waiting */
  virtual int32_t SetNonBlocking() = 0;
  virtual int32_t Bind(const sockaddr* address, int32_t length) = 0;
  virtual int32_t Bind(uint16_t port, uint32_t address) = 0;
  virtual int32_t Listen(const SLKey* key, const SLCert* certificate, int32_t backlog) = 0;
  /* Null when nobody waits. The lengths go in as room; both addresses may be null. The first
   * receives and sends of the new socket agree on the encryption. */
  virtual SLSocket* Accept(sockaddr* peer, int32_t* peerLength, sockaddr* local,
                           int32_t* localLength) = 0;
  /* To be repeated while the error is '#', '$' or '%'. Port and address 0: the socket is connected
   * already and only agrees on the encryption. */
  virtual int32_t Connect(uint16_t port, uint32_t address) = 0;
  virtual int32_t Receive(void* buffer, int32_t size, int32_t flags) = 0;    /* count, 0 closed */
  virtual int32_t Send(const void* data, int32_t length, int32_t flags) = 0; /* count */
  /* '#' nothing has come yet, '$' in progress: it can't send yet, '%' already in progress, '6'
   * connection lost or refused by one side, '7' no room, '8' connected already, '9' not connected,
   * 'P' the authority file doesn't vouch for the peer. */
  virtual char LastError() const = 0;

  /* kSLFramedLink: the peer needs no certificate that others vouch for. */
  virtual void SetMode(int32_t mode) = 0;
  /* Before connecting. The host name or IPv4 address that the peer's certificate must be for;
   * without one only framed links connect. */
  virtual void SetPeerName(const char* name) = 0;
  /* Before connecting. PEM file of the only authorities that may have signed the peer's
   * certificate, in place of the system's. */
  virtual void SetAuthorityFile(const char* path) = 0;
  /* The system's socket, to wait for it. */
  virtual int32_t Descriptor() const = 0;
};

/* What the program hands to network components in NetworkCallBlock::security. */
class Security {
 public:
  virtual ~Security() {}
  virtual SLSocket* SLCTSSLSocket() = 0;
  virtual SLSocket* SLCTSSLSocketFromSock(int descriptor) = 0;
  virtual void SLDTSSLSocket(SLSocket* socket) = 0;

  /* For framed links: from the program's resources, else from the files. The caller gives keys and
   * certificates back. */
  virtual SLCert* SSLCertificate() = 0;
  virtual SLKey* SSLKey() = 0;
  /* For web listeners: from the files alone; empty without them. */
  virtual SLCert* FileCertificate() = 0;
  virtual SLKey* FileKey() = 0;
  virtual void SLDTx509(SLCert* certificate) = 0;
  virtual void SLDTRSAKey(SLKey* key) = 0;

  virtual bool UsesServerSSL() const = 0;
  virtual bool UsesClientSSL() const = 0;
  virtual bool UsesWebSSL() const = 0;
};

/* The bundle's functions. */
ZV_EXPORT int32_t SLInitialize(void); /* 0 when done */
ZV_EXPORT void SLRelease(void);
ZV_EXPORT SLKey* SLCTRSAKey(int32_t bits); /* a new pair; 0: empty */
ZV_EXPORT void SLDTRSAKey(SLKey* key);
ZV_EXPORT SLRequest* SLCTx509CSR(void);
ZV_EXPORT void SLDTx509CSR(SLRequest* request);
ZV_EXPORT SLDigest* SLCTDigest(int32_t kind); /* SHA-256, whatever the kind */
ZV_EXPORT void SLDTDigest(SLDigest* digest);
ZV_EXPORT SLSocket* SLCTSSLSocket(Security* security); /* null: no socket could be made */
ZV_EXPORT void SLDTSSLSocket(SLSocket* socket);
ZV_EXPORT SLCert* SLCTx509(int32_t reserved); /* empty */
ZV_EXPORT void SLDTx509(SLCert* certificate);
ZV_EXPORT SLSocket* SLCTSSLSocketFromSock(int descriptor); /* takes the connected socket over */

#endif
