#pragma once

// What lies outside the program: documents and URLs that others open, the network settings, sound,
// serial devices. Apple events have a header of their own.

#include <string>
#include <string_view>

#include "platform/files/file_types.h"
#include "platform/ui/apple_events.h"
#include "platform/ui/sound.h"

namespace zv {

// Nobody sees or hears what the program does.
bool IsHeadless();

// Opened by whatever the host has for it. An error: it has nothing. ZV_OPEN_LOG names a file that
// notes instead what would be opened; without a display it is said on stderr.
OSStatus OpenFileOutside(const std::string& path);
// http, https, ftp, mailto and file; kErrParameter for every other scheme.
OSStatus OpenURLOutside(const std::string& url);

// Network preferences. A session needs no state, so the instance is only checked.
using ICInstance = int32_t;
OSStatus ICStart(ICInstance* instance, OSType creator);
OSStatus ICStop(ICInstance instance);

constexpr OSStatus kICPrefNotFound = -666;
// `size` goes in as room and comes out as length. From http_proxy and no_proxy:
//   "UseHTTPProxy"    one byte, 1
//   "HTTPProxyHost"   length-prefixed text "host:port"
//   "NoProxyDomains"  big-endian 16-bit count, so many length-prefixed patterns such as
//   "*.example.org"
OSStatus ICGetPref(ICInstance instance, std::string_view name, void* buffer, int32_t* size);

// Help files open in the browser, so there is no book to register.
inline OSStatus AHRegisterHelpBook(const FSRef&) { return 0; }

// The serial devices of the machine by index from 0, as paths without "/dev/".
enum class SerialDeviceResult { kNoRegistry = -2, kPastEnd = -1, kNoName = 0, kFound = 1 };
SerialDeviceResult SerialDeviceAt(int32_t index, char* name, size_t size);
// Devices in place of the machine's, "pts/3:pts/4"; null: the machine's again.
void TestSerialDevices(const char* names);

}  // namespace zv
