/*
 * Keeps a log of web requests, one line for each entry, in the common log format. An entry begins
 * with the client, the time and the request line, gets its status and size while the request is
 * answered, and is then turned into a line. Lines gather in gWaiting and reach the file when
 * enough of them wait or a flush is forced. While no file is open, entries are dropped.
 */
#include "web/handlers/web_log.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>

#include "platform/files/catalog.h"
#include "platform/files/date_time.h"
#include "resources/web/server.h"
#include "shell/base/locations.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/string.h"
#include "web/server/web_text.h"
#include "xml/http/http_text.h"

namespace zv {
namespace {

constexpr size_t kMuch = 2048;  // bytes

int gFile = -1;
std::string gWaiting;

// A blank or a line end in a name would be read as the next field.
std::string UserField(std::string_view name) {
  // "web guest" becomes "web_guest", and a missing name "-", so the number of fields stays the
  // same.
  std::string field(name.empty() ? "-" : name);
  for (char& c : field)
    if (static_cast<uint8_t>(c) <= ' ' || c == 0x7F) c = '_';
  return field;
}

// The field stands between quotation marks, so a mark inside would end it early, and a line end
// would look like another entry. Both are written as URL bytes instead.
std::string RequestField(std::string_view line) {
  std::string field;
  for (const char c : line) {
    if (static_cast<uint8_t>(c) < ' ' || c == '"')
      AppendURLByte(field, static_cast<uint8_t>(c));
    else
      field += c;
  }
  return field;
}

int HoursFromGreenwich() {
  constexpr int32_t kSignBit = 0x800000, kHour = 3600;
  int32_t location;
  ReadLocation(&location);
  // The low 24 bits hold a signed number of seconds, whose sign is extended here. For 0xFFB9B0 the
  // exclusive or gives 0x7FB9B0, and subtracting 0x800000 leaves -18000, which is -5 hours.
  const int32_t seconds = ((location & 0xFFFFFF) ^ kSignBit) - kSignBit;
  return seconds / kHour;
}

std::string LogPathIn(SpecialLocation where) {
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(where, false);
  if (!folder) return {};
  VStr<255> path;
  folder->GetPath(path);
  FSRef reference;
  std::string place;
  if (RefFromColonPath(path.GetView(), &reference) != 0 || FSRefMakePath(reference, &place) != 0)
    return {};
  return place + '/' + TextOf(kWebLogFileText);
}

// Who knows the key of a session can go on in it.
std::string WithoutSessionKey(std::string line) {
  constexpr std::string_view kMark = "%23%23";
  const size_t mark = line.find(kMark);
  if (mark == line.npos) return line;
  const size_t key = mark + kMark.size(),
               end = std::min(line.find_first_of("/ ?", key), line.size());
  return line.replace(key, end - key, "*");
}

}  // namespace

void WebLogBeginEntry(WebLogEntry& entry, uint32_t client, std::string_view requestLine) {
  constexpr size_t kLongest = 255;
  // Replaces the whole entry, so nothing of an earlier request stays in it.
  entry = {.isActive = true, .client = client};
  GetDateTime(&entry.time);
  entry.requestLine = WithoutSessionKey(std::string(requestLine)).substr(0, kLongest);
}

std::string WebLogLine(const WebLogEntry& entry) {
  constexpr const char* kMonths[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                     "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
  DateTimeRec time;
  SecondsToDate(entry.time, &time);
  char when[80];
  // The hours get a sign and two digits, and the minutes are a fixed "00": -5 gives "-0500" and 0
  // gives "+0000".
  std::snprintf(when, sizeof when, "[%02d/%s/%d:%02d:%02d:%02d %+03d00]", time.day,
                kMonths[time.month - 1], time.year, time.hour, time.minute, time.second,
                HoursFromGreenwich());
  return IPAddressToText(entry.client) + " - " + UserField(entry.user) + ' ' + when + " \"" +
         RequestField(entry.requestLine) + "\" " + std::to_string(entry.status) + ' ' +
         std::to_string(entry.bytes) + '\n';
}

void WebLogWriteEntry(const WebLogEntry& entry) {
  if (gFile < 0 || !entry.isActive) return;
  // Comes before the new line is added, so the newest line always waits. With 2040 bytes waiting,
  // a line of 80 is only added; the next entry then writes all 2120.
  WebLogFlush(WhenToFlush::kWhenMuchWaits);
  gWaiting += WebLogLine(entry);
}

void OpenWebLog() {
  CloseWebLog();
  // Beside an installed program only administrators may write. Addresses hold what visitors enter.
  for (const auto where : {kApplicationFolder, kPreferencesFolder})
    if (const std::string path = LogPathIn(where); !path.empty() && gFile < 0)
      gFile = open(path.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, S_IRUSR | S_IWUSR);
  // The mode given to open counts only for a file that it creates. This limits one that was
  // already there to its owner as well.
  if (gFile >= 0) fchmod(gFile, S_IRUSR | S_IWUSR);
}

void CloseWebLog() {
  WebLogFlush(WhenToFlush::kNow);
  if (gFile >= 0) close(gFile);
  gFile = -1;
  gWaiting.clear();
}

void WebLogFlush(WhenToFlush when) {
  if (gFile < 0 || gWaiting.empty() || (when != WhenToFlush::kNow && gWaiting.size() < kMuch))
    return;
  // A full disk loses lines of the log, nothing else.
  [[maybe_unused]] const ssize_t written = write(gFile, gWaiting.data(), gWaiting.size());
  gWaiting.clear();
}

}  // namespace zv
