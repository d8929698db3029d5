#include "net/link/request_log.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <ctime>
#include <iomanip>
#include <sstream>

#include "net/protocol/resource_types.h"
#include "platform/base/clock.h"
#include "platform/files/catalog.h"
#include "shell/base/locations.h"
#include "shell/base/xml_prefs.h"
#include "toolbox/system/files/file.h"

namespace zv {
namespace {

constexpr char kPreferencesFile[] = "ClientLocalPrefs.xml";
constexpr char kModePath[] = "/ClientLocal/RequestClientLog";
constexpr int32_t kFullFile = 10485760;
constexpr size_t kShownBytes = 1000, kLineBytes = 16, kHexColumns = 43;

std::unique_ptr<VRequestClientLogger> gLogger;

// With passwords, scrambled or not.
bool IsSecret(RequestCode request) {
  return (request >= req_testpass && request <= req_ecrisgroups) ||
         (request >= req_ecrisgroupsu && request <= req_putpaZv) ||
         request == req_ValidateIdentInfo || request == req_sendid2;
}

// Resources are named in the body: a file, then the type.
bool IsSecretResource(const ServerRequest& request) {
  switch (request.code) {
    case req_getres:
    case req_addres:
    case req_writeres:
    case req_getreslock: break;
    default: return false;
  }
  ByteReader body(request.body);
  body.Skip(4);
  const ResType type = body.U32();
  return type == kUsersType || type == "PKEY"_4;
}

std::string Now(const char* format) {
  uint32_t seconds;
  GetDateTime(&seconds);
  const time_t local = static_cast<time_t>(seconds) - kSecondsFrom1904To1970;
  tm parts{};
  gmtime_r(&local, &parts);
  std::ostringstream text;
  text << std::put_time(&parts, format);
  return text.str();
}

std::string EntryTime() { return Now("%m/%d/%y, %X"); }

int32_t SizeOnWire(const ServerReply& reply) {
  return static_cast<int32_t>(reply.Bytes().size()) + kMessageHeaderSize;
}

uint64_t ClockMicroseconds() {
  uint64_t now;
  Microseconds(&now);
  return now;
}

}  // namespace

std::string VRequestClientLogger::GetLogPath() {
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(kClientLocalFolder, false);
  if (!folder) return {};
  VFile file(*folder, VText(kPreferencesFile));
  VXmlPrefsFile preferences(file);
  int32_t mode = kOff;
  if (!preferences.Load() || !preferences.GetLong(kModePath, mode) || mode < kOneLineEach)
    return {};
  fMode = mode == kOneLineEach ? kOneLineEach : kDetailed;

  FSRef place;
  std::string path;
  if (!folder->GetFSRef(place) || FSRefMakePath(place, &path) != 0) return {};
  std::string lower = path;
  std::transform(lower.begin(), lower.end(), lower.begin(),
                 [](unsigned char c) { return tolower(c); });
  if (lower.find("clientlocal") == lower.npos) return {};
  return path + "/ZvClientRequestsLog_" + std::to_string(fFileNumber) + ".txt";
}

void VRequestClientLogger::OpenLog() {
  const std::string path = GetLogPath();
  if (path.empty()) return;
  // Replies hold the data of the database: the file is its user's alone.
  unlink(path.c_str());
  const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
  if (file < 0) return;
  fFile.reset(fdopen(file, "w"));
  std::fprintf(fFile.get(), "%d nth log opened on %s\n\n", fFileNumber,
               Now("%A, %B %d, %Y %I:%M:%S %p").c_str());
  if (fMode == kOneLineEach)
    std::fputs("time\trequest name\trequest number\tbytes\tduration\n", fFile.get());
}

void VRequestClientLogger::StartNextFileWhenFull() {
  if (std::ftell(fFile.get()) <= kFullFile) return;
  fFile.reset();
  ++fFileNumber;
  OpenLog();
}

void VRequestClientLogger::LogRequest(const ServerRequest& request, bool isSecret) {
  StartNextFileWhenFull();
  if (!fFile || fMode == kOneLineEach) return;
  const bool isDumped = !request.body.empty() && !isSecret;
  std::fprintf(fFile.get(), "%s\tCall sendxrequest\n\tRequest: %s (%d)\n\tRequest Length: %d\n%s",
               EntryTime().c_str(), RequestName(request.code), request.code,
               static_cast<int>(request.body.size()), isDumped ? "\tData:\n" : "\n");
  if (isDumped) DumpHex(request.body);
  if (isDumped) std::fputc('\n', fFile.get());
}

void VRequestClientLogger::LogReply(RequestCode request, const MessageHeader& header,
                                    const ServerReply& reply, uint32_t microseconds,
                                    bool isSecret) {
  StartNextFileWhenFull();
  if (!fFile) return;
  if (fMode == kOneLineEach) {
    std::fprintf(fFile.get(), "%s\t%s\t%d\t%d\t%u\n", EntryTime().c_str(), RequestName(request),
                 request, SizeOnWire(reply), microseconds);
    return;
  }
  std::fprintf(fFile.get(),
               "%s\tReturn sendxrequest\n\tRequest: %s (%d)\n\tReturn Length: %d bytes\n"
               "\tTime spent: %u micro\n\tData:\n",
               EntryTime().c_str(), RequestName(request), request, SizeOnWire(reply), microseconds);
  ByteWriter head;
  head.U16(static_cast<uint16_t>(header.code));
  head.U32(static_cast<uint32_t>(header.length));
  DumpHex(head.View());
  if (reply.HasBody() && !isSecret)
    DumpHex(reply.Bytes());
  else
    std::fputc('\n', fFile.get());
  std::fputc('\n', fFile.get());
}

void VRequestClientLogger::DumpHex(std::string_view bytes) {
  const std::string_view shown = bytes.substr(0, kShownBytes);
  for (size_t start = 0; start < shown.size(); start += kLineBytes) {
    const std::string_view line = shown.substr(start, kLineBytes);
    std::string hex, characters;
    for (size_t i = 0; i < line.size(); ++i) {
      const auto byte = static_cast<unsigned char>(line[i]);
      char digits[4];
      std::snprintf(digits, sizeof digits, i > 0 && i % 2 == 0 ? " %02X" : "%02X", byte);
      hex += digits;
      characters += std::isprint(byte) ? line[i] : '.';
    }
    hex.resize(kHexColumns, ' ');
    std::fprintf(fFile.get(), "\t\t%s %s \n", hex.c_str(), characters.c_str());
  }
  if (bytes.size() > kShownBytes) std::fputs("\t\tWarning: More than 1000 Bytes\n", fFile.get());
}

void OpenRequestLog() {
  if (!gLogger) gLogger = std::make_unique<VRequestClientLogger>();
}

void CloseRequestLog() { gLogger.reset(); }

RequestLogEntry::RequestLogEntry(const ServerRequest& request) : fRequest(request.code) {
  if (!gLogger || !gLogger->IsOpen()) return;
  fIsSecret = IsSecret(request.code) || IsSecretResource(request);
  gLogger->LogRequest(request, fIsSecret);
  fStart = ClockMicroseconds();
}

void RequestLogEntry::Answered(const MessageHeader& header, const ServerReply& reply) const {
  if (!gLogger || !gLogger->IsOpen()) return;
  const uint64_t spent = fStart == 0 ? 0 : ClockMicroseconds() - fStart;
  gLogger->LogReply(fRequest, header, reply, static_cast<uint32_t>(spent), fIsSecret);
}

}  // namespace zv
