// Settings of the web server, which are stored with the database.
#pragma once

#include <array>
#include <cstdint>

#include "toolbox/core/pstring.h"

namespace zv {

// Of bytes 0 to 255.
using CharacterMap = std::array<uint8_t, 256>;

struct WebSettings {
  static constexpr int32_t kNever = INT32_MAX;
  static constexpr int32_t kUserDefinedSet = 4;

  // Where it listens.
  bool startsWithDatabase = false;
  uint16_t port = 80, sslPort = 443;
  uint32_t address = 0;  // 0: all of the machine's
  bool isSecure = true;  // also takes encrypted connections

  // Pages.
  PStr<255> folder;  // path of the web folder
  PStr<255> homePage;
  int32_t tagsAreComments = 1;  // 0: they stand in brackets
  bool usesCache = false;
  int32_t cacheSize = 524288;  // bytes
  bool removesSlash = false;   // from the addresses that methods get

  // Text.
  int32_t characterSet = 0;
  int32_t extendedCharacters = 0;  // bytes above 0x7E go out as they are
  CharacterMap fromWeb{}, toWeb{};

  // Visitors.
  bool checksPasswords = false;
  bool checksDatabaseUsers = false;  // by their names and passwords
  int32_t genericUser = 0;           // who works for visitors without a login
  int32_t isPlain = 1;               // 0: each visitor has a session with forms
  int32_t sessionTimeout = 18000;    // ticks
  int32_t usesCookies = 1;
  bool reusesContexts = false;
  int32_t checksWithScripts = 0;
  int32_t allowsConnect = 0;

  // Work and its limits.
  int32_t minimumIdle = 0, maximumIdle = 10, maximumProcesses = 100;
  int32_t maximumRequest = INT32_MAX;  // bytes
  int32_t priority = 4;
  bool keepsAlive = true;
  int32_t keepAliveMaximum = 100;
  int32_t keepAliveTimeout = 15;  // seconds
  bool writesLog = false;

  // Web services.
  bool allowsSoap = true;
  PStr<255> soapServiceName, soapNamespace, soapPrefix;

  bool operator==(const WebSettings&) const = default;
};
inline WebSettings gWebSettings;

// Answers whether encrypted connections are wanted. What isn't stored is as above.
bool LoadWebSettings();
// All but that.
bool SaveWebSettings();

// While somebody looks at them as they are stored, or changes some. The home page and the time that
// methods have chosen for the visitors of now stay, unless he chooses others.
class StoredWebSettings {
 public:
  StoredWebSettings();
  ~StoredWebSettings();
  StoredWebSettings(const StoredWebSettings&) = delete;
  StoredWebSettings& operator=(const StoredWebSettings&) = delete;

 private:
  const WebSettings fInUse;
  WebSettings fStored;
};

// The maps of the set that these name.
void ReadCharacterMaps(WebSettings& settings);

void SetWebSSLPort(int32_t port);
void SetWebKeepAliveTimeout(int32_t seconds);
void SetWebSessionTimeout(int32_t seconds);  // 0: they never end by themselves
void SetWebKeepAliveMax(int32_t count);      // at least 3
void SetWebPriority(int32_t priority);       // at most 4

}  // namespace zv
