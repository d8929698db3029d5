// Who is connected, and what the server tells about itself.

#include <netinet/in.h>

#include <algorithm>
#include <memory>
#include <optional>

#include "platform/base/clock.h"
#include "platform/files/date_time.h"
#include "platform/files/res_file.h"
#include "server/requests.h"
#include "server/server.h"
#include "shell/base/backup_settings.h"
#include "toolbox/core/stream.h"

namespace zv::server {
namespace {

constexpr size_t kNameWidth = 32;

uint32_t Now() {
  uint32_t seconds;
  GetDateTime(&seconds);
  return seconds;
}

// Closing a connection is answered by this as well: both requests get an empty reply.
Result Hello(Call&) { return kDone; }

Result DescribeProcess(Call& call) {
  const Session* session = call.server.FindSession(call.body.S16());
  // An unknown process is no error; the client sees it by the empty reply.
  if (!session) return kDone;
  call.reply.PStringSlot(session->loginName, kNameWidth);
  call.reply.U16(uint16_t(session->user));
  call.reply.PStringSlot(session->processName, kNameWidth);
  return kDone;
}

Result FindProcess(Call& call) {
  const std::string_view name = call.body.PString();
  // Stays 0 if nobody has the name. Among several with the same name, the last one in the order of
  // the sessions wins.
  int16_t process = 0;
  for (const auto& [number, session] : call.server.Sessions())
    if (session->processName == name) process = number;
  call.reply.U16(uint16_t(process));
  return kDone;
}

Result CountClients(Call& call) {
  call.reply.U16(uint16_t(call.server.Clients().size()));
  return kDone;
}

Result CountProcesses(Call& call) {
  call.reply.U16(uint16_t(call.server.Sessions().size()));
  return kDone;
}

// With a body the date and the time, without one the time alone.
Result CurrentTime(Call& call) {
  DateTimeRec now;
  GetTime(&now);
  // Seconds since midnight: 14:30:05 gives 52205.
  const int32_t ofDay = now.hour * 3600 + now.minute * 60 + now.second;
  call.reply.U32(call.body.Left() > 0 ? Now() : static_cast<uint32_t>(ofDay));
  return kDone;
}

Result CurrentDate(Call& call) {
  DateTimeRec date;
  GetTime(&date);
  for (const int16_t part : {date.day, date.month, date.year}) call.reply.U16(uint16_t(part));
  return kDone;
}

Result DatabaseParameter(Call& call) {
  constexpr int32_t kPatienceSelector = 13, kMostSelectors = 1000;
  const bool isSet = call.body.U8() != 0;
  call.body.Skip(1);
  const int16_t table = call.body.S16();
  // Read in this order, as one declarator is finished before the next begins. With the flag, the
  // skipped byte and the table they make up the 12 bytes of the request.
  const int32_t selector = call.body.S32(), value = call.body.S32();
  const bool hasTable = table == 0 || call.server.schema.HasTable(table);
  if (!hasTable || selector < 0 || selector >= kMostSelectors) return kOutOfRange;
  // Selector 20 of table 3 is kept as "parameter 3 20". One that was never set counts as 0.
  const std::string name = "parameter " + std::to_string(table) + ' ' + std::to_string(selector);
  const std::string stored = call.server.store.Meta(name.c_str(), "0");
  // The reply holds the value from before the request, also when a new one is set below.
  call.reply.U32(uint32_t(std::stol(stored)));
  // The client announces that it will be silent, which nobody minds here.
  const bool isPause = selector == kPatienceSelector && value < 0;
  if (isSet && !isPause) call.server.store.SetMeta(name.c_str(), std::to_string(value));
  return kDone;
}

Result IsDatabaseLocked(Call& call) {
  call.reply.U8(0);
  return kDone;
}

Result DataName(Call& call) {
  const std::string& path = call.server.options.database;
  // Without a slash rfind returns npos, and npos + 1 is 0, so the whole path is taken as the name.
  call.reply.Bytes(std::string_view(path).substr(path.rfind('/') + 1).substr(0, 255));
  return kDone;
}

Result LogName(Call& call) {
  call.reply.Bytes(std::string_view(call.server.store.Meta("log")).substr(0, 255));
  return kDone;
}

Result SetLogFile(Call& call) {
  const std::string_view path = call.body.PString();
  // Checked before anything is stored, so that a string that was cut short doesn't replace the old
  // name.
  if (!call.body.Ok()) return kMalformed;
  call.server.store.SetMeta("log", path);
  return kDone;
}

Result ServerUsage(Call& call) {
  const auto [percent, requests] = call.server.MeasureLoad();
  call.reply.U32(uint32_t(percent));
  call.reply.U32(uint32_t(requests));
  return kDone;
}

Result FlushCache(Call& call) {
  call.server.store.Checkpoint();
  return kDone;
}

Result FullBackup(Call& call) {
  constexpr auto kLookEvery = std::chrono::seconds(1);
  // Shared with the callback, which then has a place to write to even if this call is over before
  // the backup is.
  const auto outcome = std::make_shared<std::optional<int16_t>>();
  call.server.backups.BackUpNow([outcome](int16_t status) { *outcome = status; });
  while (!*outcome) call.session.Pause(kLookEvery);
  return **outcome == kBackupIsWhole ? kDone : kStorageFailed;
}

template <class Write>
void ReplyWithStream(Call& call, Write write) {
  VHandleStream stream;
  stream.DoOpenWriting();
  stream.SetFormat(kBigEndian, kLittleEndian);
  write(stream);
  stream.DoCloseWriting(true);
  // Taken after the stream is closed. The handle belongs to this function and is freed at its end,
  // so the reply gets the bytes before that.
  const OwnedHandle bytes = stream.TakeHandle();
  call.reply.Bytes({*bytes.get(), static_cast<size_t>(GetHandleSize(bytes.get()))});
}

// Only clients of this machine can write settings beside the database.
Result DescribeBackups(Call& call) {
  Backups& backups = call.server.backups;
  // The constant is in host byte order, and Address() has to be as well. A client that reaches
  // this machine by another of its addresses counts as distant and gets an empty path.
  const bool isNear = call.session.GetClient().Address() == INADDR_LOOPBACK;
  ReplyWithStream(call, [&](VStream& stream) {
    WriteBackupReply(stream, backups.Describe(), isNear ? backups.GetDatabase() : std::string());
  });
  return kDone;
}

Result DescribeRestore(Call& call) {
  ReplyWithStream(call, [&](VStream& stream) {
    WriteBackupMoment(stream, call.server.backups.GetLastRestore());
  });
  return kDone;
}

Result NothingKnown(Call&) { return kDone; }

Result DescribePlugins(Call& call) {
  call.reply.Bytes(call.server.store.Meta("plugins"));
  return kDone;
}

// Files that clients keep copies of: plug-ins, archives, extras.
Result ListFiles(Call& call) {
  // Just the lowest four bits tell the kind: 18 is taken as 2.
  const int32_t kind = call.body.S32() & 15;
  // Gathered apart from the reply, because the count stands before the entries and is known only
  // after the last row. They need the session's byte order, as the client reads both as one.
  ByteWriter entries(call.session.Order());
  uint16_t count = 0;
  Rows rows = call.server.store.Query(
      "SELECT name, ask, type, creator, date, length(data), length(rsrc) FROM file WHERE kind = ? "
      "ORDER BY name",
      kind);
  for (; rows.Next(); ++count) {
    entries.PStringSlot(rows.Bytes(0), kNameWidth);
    entries.PStringSlot(rows.Bytes(1), kNameWidth);
    for (int column = 2; column <= 5; ++column) entries.U32(uint32_t(rows.Int(column)));
    // UINT32_MAX tells that there is no such part; an empty one has length 0.
    entries.U32(rows.IsNull(6) ? UINT32_MAX : uint32_t(rows.Int(6)));
  }
  call.reply.U16(count);
  call.reply.PStringSlot(call.server.DatabaseName(), 64);
  call.reply.Bytes(entries.View());
  return kDone;
}

// Clients read what follows a reply in pieces of a fixed size.
void SendInPieces(Session& session, std::string_view bytes, size_t size) {
  // 5000 bytes in pieces of 2048 go out as 2048, 2048 and 904; for no bytes nothing is sent. The
  // last step needs the min, as a view can't be shortened by more than it has.
  for (; !bytes.empty(); bytes.remove_prefix(std::min(size, bytes.size())))
    session.Send(bytes.substr(0, size));
}

Result SendFile(Call& call) {
  constexpr size_t kPiece = 2048;
  const int32_t kind = call.body.S32() & 15;
  const std::string_view name = call.body.PStringSlot(kNameWidth);
  // Copied out of the row, so that the query ends with the block below, before anything is sent.
  std::string data, fork;
  {
    // A file that has an `ask` is found by that alone; its name counts only when `ask` is empty.
    Rows row = call.server.store.Query(
        "SELECT data, rsrc FROM file WHERE kind = ? AND (ask = ? OR (ask = x'' AND name = ?))",
        kind, name, name);
    const bool isThere = row.Next();
    if (isThere) {
      data = row.Bytes(0);
      fork = row.Bytes(1);
    }
    // Both lengths go ahead, so the client knows how many bytes to read behind the reply.
    // UINT32_MAX stands for a file or a part that isn't there, and no pieces follow for it.
    call.reply.U32(isThere ? uint32_t(data.size()) : UINT32_MAX);
    call.reply.U32(isThere && !row.IsNull(1) ? uint32_t(fork.size()) : UINT32_MAX);
  }
  // The reply has to leave before the pieces that it announces. It is moved away here and can't be
  // filled any further.
  call.session.Answer(kDone, std::move(call.reply));
  SendInPieces(call.session, data, kPiece);
  SendInPieces(call.session, fork, kPiece);
  return kDone;
}

// The classic resources of the database, as the file that clients keep beside it.
std::string StructureImage(Server& server) {
  std::string image = server.store.Meta("image");
  // Without a stored image an empty resource file takes its place. The check and the sending both
  // come through here, so the check fits the bytes that a client gets.
  if (image.empty()) WriteResFile({}, image);
  return image;
}

Result StructureCheck(Call& call) {
  uint32_t check = 1;  // never 0
  // The product wraps at 32 bits, then the byte is mixed in. Without the cast, bytes above 0x7F
  // would be negative where char is signed, and change the upper bits too: the check would depend
  // on the platform.
  for (const char byte : StructureImage(call.server))
    check = check * 16777619 ^ static_cast<unsigned char>(byte);
  // Setting the lowest bit keeps the result from being 0, at the price that 16777618 and 16777619
  // look the same.
  call.reply.U32(check | 1);
  return kDone;
}

Result SendStructure(Call& call) {
  constexpr size_t kPiece = 512;
  const std::string image = StructureImage(call.server);
  // The size goes first, as the client needs it to know where the pieces end: 1300 bytes come as
  // 512, 512 and 276.
  call.reply.U32(uint32_t(image.size()));
  call.session.Answer(kDone, std::move(call.reply));
  SendInPieces(call.session, image, kPiece);
  return kDone;
}

Result TellOfStructureChange(Call& call) {
  // Passed on as it came to the clients other than the sender; nothing is stored here.
  const auto record = call.body.Get<StructureChangeRecord>();
  for (const auto& [id, client] : call.server.Clients())
    if (client.get() != &call.session.GetClient()) client->NotifyStructureChange(record);
  return kDone;
}

// The numbers agree with what the handlers read: SendFile takes 4 bytes for the kind and a slot of
// 32, together 36. A string of variable length counts as 1, for its length byte, and CurrentTime
// has 0 because its body may be missing. Whoever changes what a handler reads has to change its
// number too.
constexpr Request kRequests[] = {
    {req_closeconnect, Right::kNone, 0, Hello},
    {req_flushcache, Right::kLogin, 0, FlushCache},
    {req_hello, Right::kNone, 0, Hello},
    {req_userinfo, Right::kLogin, 2, DescribeProcess},
    {req_gettabpack, Right::kIdentity, 0, DescribePlugins},
    {req_nbusers, Right::kLogin, 0, CountClients},
    {req_nbuserprocess, Right::kLogin, 0, CountProcesses},
    {req_setlogfile, Right::kLogin, 1, SetLogFile},
    {req_fullbackup, Right::kLogin, 0, FullBackup},
    {req_getcheckres, Right::kIdentity, 0, StructureCheck},
    {req_getindresstruct, Right::kIdentity, 0, SendStructure},
    {req_currentdate, Right::kLogin, 0, CurrentDate},
    {req_currenttime, Right::kIdentity, 0, CurrentTime},
    {req_updatemodulepass, Right::kLogin, 0, NothingKnown},
    {req_GetZvXCatInfo, Right::kIdentity, 4, ListFiles},
    {req_GetFileFinder, Right::kIdentity, 36, SendFile},
    {req_findtask, Right::kLogin, 1, FindProcess},
    {req_addinfostruct, Right::kDesign, sizeof(StructureChangeRecord), TellOfStructureChange},
    {req_dbparam, Right::kLogin, 12, DatabaseParameter},
    {req_dataname, Right::kLogin, 0, DataName},
    {req_serverusage, Right::kLogin, 0, ServerUsage},
    {req_isdatabaselocked, Right::kLogin, 0, IsDatabaseLocked},
    {req_GetBackupInfo, Right::kLogin, 0, DescribeBackups},
    {req_GetRestoreInfo, Right::kLogin, 0, DescribeRestore},
    {req_logname, Right::kLogin, 0, LogName},
};

}  // namespace

std::span<const Request> InformationRequests() { return kRequests; }

}  // namespace zv::server
