/*
 * Opens serial devices under keys that callers choose and moves bytes through them. SerialOpen
 * decodes port and configuration, finds the device's path and sets the line up. SerialRead then
 * collects what has arrived in a buffer, and SerialReadBuffer takes it out from there. Buffers
 * belong to the decoded device number, so keys with the same number share one. The outcome is in a
 * single gState for all keys, so it has to be asked for before another call replaces it.
 */
#include "toolbox/system/host/serial_ports.h"

#include <asm/termbits.h>
#include <fcntl.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <map>
#include <string>
#include <utility>

#include "platform/files/process.h"
#include "platform/ui/outer.h"

namespace zv {
namespace {

constexpr int32_t kCantOpen = 27, kCantTransfer = 52;  // errors of the language
constexpr int32_t kNoPort = -28;
constexpr SerialState kNoDevice{kCantOpen, 0, "Pas de port trouv\x8E"};

constexpr size_t kBufferSize = 10240;
constexpr int32_t kLargestWrite = 1024;
constexpr int32_t kLastDevice = 97;

struct Port {
  int descriptor = -1;
  std::string* received = nullptr;  // shared by all who opened the same device
};
std::map<int16_t, Port> gPorts;
// Ports point at these strings. A map leaves its values in place when others are added, and no
// entry is ever removed, so the pointers stay good after a port is closed.
std::map<int32_t, std::string> gReceived;  // by the device of the settings
SerialState gState;

Port* OpenPortOf(int16_t key) {
  const auto found = gPorts.find(key);
  return found == gPorts.end() || found->second.descriptor < 0 ? nullptr : &found->second;
}

struct CodedSetting {
  int32_t code, value;
};

template <size_t N>
int32_t Decode(const CodedSetting (&table)[N], int32_t code, int32_t otherwise) {
  const auto* found = std::ranges::find(table, code, &CodedSetting::code);
  return found == std::end(table) ? otherwise : found->value;
}

std::string PathOfDevice(int32_t device) {
  constexpr SerialState kNoRegistry{kCantOpen, 0, "Erreure interne"};
  char name[1024];
  // The numbers -2 and -1 become 0 here, so they reach the first device while keeping buffers of
  // their own.
  const auto result = device > kLastDevice ? SerialDeviceResult::kPastEnd
                                           : SerialDeviceAt(std::max(device, 0), name, sizeof name);
  if (result == SerialDeviceResult::kFound) return std::string("/dev/") + name;
  gState = result == SerialDeviceResult::kNoRegistry ? kNoRegistry : kNoDevice;
  // An empty path tells OpenDevice that gState already has the reason.
  return {};
}

tcflag_t DataBitsFlag(int32_t bits) {
  switch (bits) {
    case 6: return CS6;
    case 7: return CS7;
    case 8: return CS8;
    default: return CS5;
  }
}

// Bytes pass as they are.
bool Configure(int descriptor, const SerialSettings& settings) {
  termios2 line;
  if (ioctl(descriptor, TCGETS2, &line) != 0) return false;
  // These bits are cleared before the settings add theirs, or flow control, parity or stop bits
  // from an earlier user of the device would remain.
  line.c_iflag &= ~(INLCR | IGNCR | ICRNL | IXON | IXOFF);
  line.c_iflag |= IMAXBEL;
  if (settings.softwareFlow) line.c_iflag |= IXON | IXOFF;
  line.c_oflag &= ~(OPOST | ONLCR | TABDLY);
  line.c_cflag &= ~(CSIZE | CSTOPB | PARENB | PARODD | CRTSCTS);
  // CLOCAL ignores the modem's control lines, CREAD turns the receiver on, and HUPCL drops the
  // lines at the last close.
  line.c_cflag |= CREAD | HUPCL | CLOCAL | DataBitsFlag(settings.dataBits);
  if (settings.parity != SerialSettings::kNone) line.c_cflag |= PARENB;
  if (settings.parity == SerialSettings::kOdd) line.c_cflag |= PARODD;
  if (settings.stopBits == 2) line.c_cflag |= CSTOPB;
  if (settings.hardwareFlow) line.c_cflag |= CRTSCTS;
  line.c_lflag &= ~(ECHOE | ECHO | ISIG | ICANON);
  // By these two a read would wait up to a second for the first byte, but the device is opened
  // with O_NONBLOCK, so reads return at once.
  line.c_cc[VMIN] = 0;
  line.c_cc[VTIME] = 10;
  if (settings.speed) {
    // BOTHER takes the speed as a plain number from c_ispeed and c_ospeed; the shifted copy is for
    // the input side. With a speed of 0, the device keeps the one it has.
    line.c_cflag &= ~(CBAUD | CBAUD << IBSHIFT);
    line.c_cflag |= BOTHER | BOTHER << IBSHIFT;
    line.c_ispeed = line.c_ospeed = static_cast<speed_t>(settings.speed);
  }
  return ioctl(descriptor, TCSETS2, &line) == 0;
}

// -1: the state says why.
int OpenDevice(const SerialSettings& settings) {
  const std::string path = PathOfDevice(settings.device);
  if (path.empty()) return -1;
  // O_NONBLOCK also keeps the opening from waiting for a carrier, O_NOCTTY keeps the device from
  // becoming our controlling terminal, and O_CLOEXEC keeps it from programs that we start.
  const int descriptor = open(path.c_str(), O_RDWR | O_NONBLOCK | O_NOCTTY | O_CLOEXEC);
  if (descriptor >= 0 && Configure(descriptor, settings)) {
    // Drops input that came in before the port was ours.
    ioctl(descriptor, TCFLSH, TCIFLUSH);
    return descriptor;
  }
  // errno is read before close, which could change it.
  gState = {kCantOpen, OldErrno(errno), "Error opening serial port"};
  if (descriptor >= 0) close(descriptor);
  return -1;
}

}  // namespace

// The lowest ten bits of the configuration are the speed, then come two each for data bits, parity
// and stop bits. 0xCC0A has speed code 10, so 9600, with 8 data bits, no parity and 2 stop bits.
SerialSettings DecodeSerialSettings(int32_t port, int32_t configuration) {
  constexpr CodedSetting kSpeeds[] = {{380, 300}, {189, 600},     {94, 1200},    {62, 1800},
                                      {46, 2400}, {30, 3600},     {22, 4800},    {14, 7200},
                                      {10, 9600}, {4, 19200},     {2, 28800},    {1, 38400},
                                      {0, 57600}, {1022, 115200}, {1021, 230400}};
  constexpr CodedSetting kDataBits[] = {{0x0800, 6}, {0x0400, 7}, {0x0C00, 8}};
  constexpr CodedSetting kParities[] = {{0x1000, SerialSettings::kOdd},
                                        {0x3000, SerialSettings::kEven}};
  constexpr int32_t kTwoStopBits = 0xC000;  // one and a half become one

  // Port 32 is the first device, 0, with hardware flow control; 30 is the same with number -2.
  // Port 205 is device 5 with software flow control.
  const bool isFirst = port < 100;
  const int32_t flow = port / (isFirst ? 10 : 100) % 10;
  return {.device = isFirst ? std::min(port % 10, 2) - 2 : port % 100,
          .speed = Decode(kSpeeds, configuration & 0x03FF, 0),
          .parity = static_cast<SerialSettings::Parity>(
              Decode(kParities, configuration & 0x3000, SerialSettings::kNone)),
          .dataBits = static_cast<int8_t>(Decode(kDataBits, configuration & 0x0C00, 5)),
          .stopBits = static_cast<int8_t>((configuration & 0xC000) == kTwoStopBits ? 2 : 1),
          .softwareFlow = flow == 2,
          .hardwareFlow = flow == 3};
}

SerialState SerialGetState() { return gState; }

void SerialOpen(int16_t key, int32_t port, int32_t configuration) {
  // This also clears gState, so kNoSerialPort just closes the key's port and leaves no error.
  SerialClose(key);
  if (port == kNoSerialPort) return;
  const SerialSettings settings = DecodeSerialSettings(port, configuration);
  const int descriptor = OpenDevice(settings);
  if (descriptor < 0) return;
  std::string& received = gReceived[settings.device];
  // Each opening starts with an empty buffer, also for other keys that share it.
  received.clear();
  gPorts[key] = {descriptor, &received};
}

void SerialClose(int16_t key) {
  gState = {};
  if (Port* port = OpenPortOf(key)) {
    close(port->descriptor);
    gPorts.erase(key);
  }
}

int32_t SerialRead(int16_t key) {
  const Port* port = OpenPortOf(key);
  if (!port) {
    gState = {kCantTransfer, kNoPort, "Read sans ports"};
    return 0;
  }
  std::string& received = *port->received;
  const size_t held = received.size();
  // The string is stretched so that read can write behind the held bytes, then cut to what really
  // came. With 100 held and 50 read, it ends at 150; a failed read leaves the 100. Once the buffer
  // is full, nothing is asked for until SerialReadBuffer makes room.
  received.resize(kBufferSize);
  const ssize_t count = read(port->descriptor, received.data() + held, kBufferSize - held);
  received.resize(held + static_cast<size_t>(std::max<ssize_t>(count, 0)));
  return static_cast<int32_t>(received.size());
}

int32_t SerialReadBuffer(int16_t key, void* bytes, int32_t count) {
  const Port* port = OpenPortOf(key);
  if (!port) return 0;
  std::string& received = *port->received;
  const size_t taken = std::min<size_t>(std::max(count, 0), received.size());
  std::memcpy(bytes, received.data(), taken);
  received.erase(0, taken);
  return static_cast<int32_t>(taken);
}

int32_t SerialWrite(int16_t key, const void* bytes, int32_t count) {
  const Port* port = OpenPortOf(key);
  if (!port) {
    gState = {kCantTransfer, kNoPort, "Send sans ports"};
    return -1;
  }
  // One call sends no more than 1024 bytes, so longer data needs further calls, each starting
  // behind what was sent.
  const auto sent = static_cast<int32_t>(
      write(port->descriptor, bytes, static_cast<size_t>(std::clamp(count, 0, kLargestWrite))));
  gState = {};
  // A port that is only busy gives -1 with a clear state, which tells the caller to try again.
  if (sent < 0 && errno != EAGAIN && errno != EINTR) gState = {kCantTransfer, OldErrno(errno)};
  return sent;
}

bool VSystem::ListSerialPorts(VArrayLong& numbers, VArrayString& names) {
  numbers.SetCount(0);
  names.SetCount(0);
  char name[1024];
  for (int32_t index = 0;; ++index) {
    const SerialDeviceResult result = SerialDeviceAt(index, name, sizeof name);
    if (result == SerialDeviceResult::kPastEnd) return true;
    if (result == SerialDeviceResult::kNoRegistry) return false;
    // Places without a device are passed over, so the numbers can have gaps: devices at 0 and 4
    // are listed as 0 and 4.
    if (result != SerialDeviceResult::kFound) continue;
    names.AppendString(VText(PView("/dev/" + std::string(name)), kUtf8CharSet));
    numbers.AppendLong(index);
  }
}

}  // namespace zv
