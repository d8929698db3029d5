// Clients that run methods for others, and files that plug-ins keep on the server.

#include <algorithm>

#include "server/requests.h"
#include "server/server.h"
#include "server/values.h"
#include "toolbox/core/text_compare.h"

namespace zv::server {
namespace {

constexpr size_t kNameWidth = 32;
// The first limit is for one registered name, the second for all names of a client together. Both
// are checked before a call is added, so the last one may go past the bytes.
constexpr size_t kMostWaitingCalls = 1000, kMostWaitingBytes = 64 << 20;
constexpr size_t kMostNames = 100;  // of one client

struct Waiting {
  size_t names = 0, bytes = 0;
};
// What is kept for a client that may never fetch it.
Waiting WaitingFor(const Client& client) {
  // Helpers know only their process, so the server's whole list is gone through for each session
  // of the client. Names count even when no call waits for them.
  Waiting waiting;
  for (const auto& [channel, session] : client.Sessions()) {
    for (const Helper& helper : session->GetServer().helpers) {
      if (helper.process != session->Process()) continue;
      ++waiting.names;
      for (const std::string& call : helper.calls) waiting.bytes += call.size();
    }
  }
  return waiting;
}

Result Register(Call& call) {
  call.body.Skip(kNameWidth);  // the computer's name
  const std::string_view name = call.body.PStringSlot(kNameWidth);
  if (!call.body.Ok() || name.empty()) return kMalformed;
  if (WaitingFor(call.session.GetClient()).names >= kMostNames) return kTooLarge;
  // The name is kept as it was sent, for ListHelpers; comparisons go through TextKey. One name may
  // stand here several times, and CallMethod then queues a call for each entry.
  call.server.helpers.push_back({std::string(name), call.session.Process(), {}});
  return kDone;
}

Result Unregister(Call& call) {
  call.body.Skip(kNameWidth);
  const std::string name = TextKey(call.body.PStringSlot(kNameWidth));
  // Calls that still wait under the name go with it. A name that isn't registered is no error.
  std::erase_if(call.server.helpers, [&](const Helper& helper) {
    return helper.process == call.session.Process() && TextKey(helper.name) == name;
  });
  return kDone;
}

// The oldest call that waits for the session. No body: none does.
Result SendMethodCall(Call& call) {
  for (Helper& helper : call.server.helpers) {
    // Within a name the oldest call goes first; of several names of one session, the one
    // registered first is emptied before the next gets its turn. Each request fetches one call at
    // most.
    if (helper.process != call.session.Process() || helper.calls.empty()) continue;
    call.reply.Bytes(helper.calls.front());
    helper.calls.pop_front();
    break;
  }
  return kDone;
}

// Parameters may come with a reference to the variable that they were taken from.
bool CopyParameter(ByteReader& in, ByteWriter& out) {
  constexpr size_t kReferenceSize = 46;
  constexpr std::string_view kReferenceMark("\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\x03", 9);
  // Looks ahead with a copy, so that `in` stays put when there is no reference. With one, the mark
  // lies behind the first 32 bytes and all 46 are left out: before a value of 10 bytes, `in` moves
  // by 56 and `out` gets 10.
  ByteReader ahead = in;
  ahead.Skip(kNameWidth);
  if (ahead.Bytes(kReferenceMark.size()) == kReferenceMark) in.Skip(kReferenceSize);
  const ByteReader start = in;
  if (!SkipValue(in)) return false;
  out.Bytes(ByteReader(start).Bytes(in.Position() - start.Position()));
  return true;
}

// The head is passed on as it came. The name to call is in its second slot, at bytes 32 to 63, and
// the number of parameters in its last two bytes, at 132. All parameters are copied before any
// helper is touched, so a malformed call leaves nothing queued.
Result CallMethod(Call& call) {
  constexpr size_t kHeadSize = 134;
  const std::string_view head = call.body.Bytes(kHeadSize);
  ByteReader names(head, call.session.Order());
  names.Skip(kNameWidth);
  const std::string name = TextKey(names.PStringSlot(kNameWidth));
  names.Seek(kHeadSize - 2);
  const int16_t parameters = names.S16();
  ByteWriter method;
  method.Bytes(head);
  for (int i = 0; i < parameters; ++i)
    if (!CopyParameter(call.body, method)) return kMalformed;
  // The pointers hold because the loop neither adds nor removes helpers. Each of them has the new
  // call at its end, so pop_back takes back just that one.
  std::vector<Helper*> called;
  for (Helper& helper : call.server.helpers) {
    if (TextKey(helper.name) != name) continue;
    // Relies on every helper's process still having a session: an entry must go when its session
    // does.
    const Client& client = call.server.FindSession(helper.process)->GetClient();
    if (helper.calls.size() >= kMostWaitingCalls || WaitingFor(client).bytes >= kMostWaitingBytes) {
      // All of that name run it, or none: whoever hears of an error calls again.
      for (Helper* other : called) other->calls.pop_back();
      return kTooLarge;
    }
    helper.calls.emplace_back(method.View());
    called.push_back(&helper);
  }
  return called.empty() ? kOutOfRange : kDone;
}

Result ListHelpers(Call& call) {
  call.reply.U16(uint16_t(call.server.helpers.size()));
  for (const Helper& helper : call.server.helpers) {
    call.reply.PStringSlot(helper.name, kNameWidth);
    call.reply.U32(uint32_t(helper.calls.size()));
  }
  return kDone;
}

// The language isn't spoken here.
Result StartNoProcess(Call& call) {
  call.reply.U32(0);
  return kDone;
}

// A plug-in's file is known by a name and two numbers, its data blocks by three numbers.
struct FileKey {
  std::string name;
  int32_t first, second;
};

std::optional<std::string> ReadFile(Store& store, const FileKey& key) {
  Rows row = store.Query("SELECT data FROM part WHERE name = ? AND a = ? AND b = ?",
                         std::string_view(key.name), key.first, key.second);
  // No row gives nullopt, while a row without data gives an empty string, so an empty file still
  // exists.
  if (!row.Next()) return {};
  return std::string(row.Bytes(0));
}

void WriteFile(Store& store, const FileKey& key, std::string_view data) {
  store.Run("REPLACE INTO part VALUES(?, ?, ?, ?)", std::string_view(key.name), key.first,
            key.second, data);
}

FileKey ReadFileHeader(Call& call) {
  call.body.Skip(34);
  const int32_t first = call.body.S32(), second = call.body.S32();
  const bool hasName = call.body.U8() == kZvText;
  const std::string_view name = call.body.Bytes(call.body.U16());
  // Marks the body as failed, which SendPart and ReceivePart then answer with kMalformed.
  if (!hasName) call.body.Fail();
  return {"file " + TextKey(name), first, second};
}

FileKey ReadDataHeader(Call& call) {
  const int16_t number = call.body.S16();
  const int32_t first = call.body.S32();
  return {"data " + std::to_string(number), first, call.body.S16()};
}

Result SendPart(Call& call, const FileKey& key) {
  if (!call.body.Ok()) return kMalformed;
  const auto data = ReadFile(call.server.store, key);
  if (!data) return kNoSuchResource;
  call.reply.Bytes(*data);
  return kDone;
}

Result ReceivePart(Call& call, const FileKey& key) {
  if (!call.body.Ok()) return kMalformed;
  // The data is whatever the header has left, so the header's reader must stop exactly at its end.
  WriteFile(call.server.store, key, call.body.Rest());
  return kDone;
}

Result SendFile(Call& call) { return SendPart(call, ReadFileHeader(call)); }
Result ReceiveFile(Call& call) { return ReceivePart(call, ReadFileHeader(call)); }
Result SendData(Call& call) { return SendPart(call, ReadDataHeader(call)); }
Result ReceiveData(Call& call) { return ReceivePart(call, ReadDataHeader(call)); }

// Clients take the failure for a yes.
Result TellWhetherFileExists(Call& call) {
  constexpr auto kExists = Result(-1);
  // Must build the same key as ReadFileHeader, or files that were written wouldn't be found.
  const std::string name = "file " + TextKey(call.body.PStringSlot(34));
  const int32_t first = call.body.S32(), second = call.body.S32();
  return ReadFile(call.server.store, {name, first, second}) ? kExists : kDone;
}

// The numbers agree with the fixed bytes that the handlers read: 34 + 4 + 4 + 1 + 2 = 45 for a
// file's header, 2 + 4 + 2 = 8 for a data block's. Change them together.
constexpr Request kRequests[] = {
    {req_readfile, Right::kLogin, 45, SendFile},
    {req_writefile, Right::kLogin, 45, ReceiveFile},
    {req_readdata, Right::kLogin, 8, SendData},
    {req_writedata, Right::kLogin, 8, ReceiveData},
    {req_existfile, Right::kLogin, 42, TellWhetherFileExists},
    {req_ExecOnServer, Right::kLogin, 0, StartNoProcess},
    {req_registerclient, Right::kLogin, 64, Register},
    {req_unregisterclient, Right::kLogin, 64, Unregister},
    {req_getregclients, Right::kLogin, 0, ListHelpers},
    {req_execonclient, Right::kLogin, 134, CallMethod},
    {req_getproctoexec, Right::kLogin, 0, SendMethodCall},
};

}  // namespace

std::span<const Request> ClientRequests() { return kRequests; }

}  // namespace zv::server
