// The machine's serial devices. Each process talks to one at a time, under a key of its own choice.
#pragma once

#include <cstdint>

#include "toolbox/core/array_kinds.h"

namespace zv {

// Ports below 100 are the first device, those from 100 on the device at the last two digits, from
// 0. The tens of the first and the hundreds of the others say who stops whom: 2 XON and XOFF, 3 RTS
// and CTS. 11 is no port.
constexpr int32_t kNoSerialPort = 11;

// How a port is opened. Configurations are the words of the old serial driver, which methods hold.
struct SerialSettings {
  int32_t device = 0;  // its place in the list; -2 and -1: the first one too, with its own buffer
  int32_t speed = 0;   // bits for each second; 0: as the device has it
  enum Parity : uint8_t { kNone, kOdd, kEven } parity = kNone;
  int8_t dataBits = 5, stopBits = 1;
  bool softwareFlow = false, hardwareFlow = false;
  bool operator==(const SerialSettings&) const = default;
};
SerialSettings DecodeSerialSettings(int32_t port, int32_t configuration);

// How the latest call ended; reading from the buffer doesn't count.
struct SerialState {
  int32_t code = 0;          // of the language's errors; 0: well
  int32_t subCode = 0;       // the system's number for the error
  const char* message = "";  // in the Mac character set
  bool IsFailure() const { return code != 0 || subCode != 0; }
};
SerialState SerialGetState();

void SerialOpen(int16_t key, int32_t port, int32_t configuration);  // closes the key's port first
void SerialClose(int16_t key);

// What has come so far waits in a buffer of 10240 bytes. Answers how much that is.
int32_t SerialRead(int16_t key);
int32_t SerialReadBuffer(int16_t key, void* bytes, int32_t count);  // takes it out; how much

// Answers how much was sent, 1024 bytes at most; -1: nothing, and SerialGetState knows whether the
// port is only busy.
int32_t SerialWrite(int16_t key, const void* bytes, int32_t count);

namespace VSystem {
// The devices by their place from 0, and their paths. False: the machine has no list of them.
bool ListSerialPorts(VArrayLong& numbers, VArrayString& names);
}  // namespace VSystem

}  // namespace zv
