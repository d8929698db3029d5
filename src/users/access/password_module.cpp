/*
 * Loads a password module and passes messages between it and the server until the server names a
 * user. OpenPasswordModule fills gModule only when the module has opened and its version fits.
 * IdentifyUser calls the entry without a test, so it needs an active module.
 * CloseExternalPasswordModule ends that state.
 */
#include "users/access/password_module.h"

#include <memory>
#include <string>
#include <string_view>

#include "net/link/request_link.h"
#include "platform/base/bytes.h"
#include "platform/files/modules.h"
#include "shell/base/locations.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/folder.h"
#include "zvpassword.h"

namespace zv {
namespace {

struct {
  FragmentConnection connection = nullptr;
  KeywardenEntry entry = nullptr;  // null: the module isn't active
} gModule;

int16_t Call(KeywardenEntry entry, KeywardenBlock& block) {
  return static_cast<int16_t>(entry(&block));
}

// The module keeps what it says until it is told to release it.
class ModuleMessage {
 public:
  ModuleMessage() : fError(Ask({.selector = kKeywardenFirstMessage})) {}
  ~ModuleMessage() { Release(); }
  ModuleMessage(const ModuleMessage&) = delete;
  ModuleMessage& operator=(const ModuleMessage&) = delete;

  int16_t Error() const { return fError; }
  bool IsEmpty() const { return fBlock.outData == nullptr || fBlock.outLength <= 0; }
  // Ask IsEmpty first: a negative length would turn into a huge size_t. The text belongs to the
  // module and is good until the next Release.
  std::string_view Text() const {
    return {static_cast<const char*>(fBlock.outData), static_cast<size_t>(fBlock.outLength)};
  }

  void AnswerTo(std::string_view server) {
    Release();
    fError = Ask({.selector = kKeywardenNextMessage,
                  .inLength = static_cast<int16_t>(server.size()),
                  .inData = server.data()});
  }

 private:
  int16_t Ask(const KeywardenBlock& question) {
    fBlock = question;
    return Call(gModule.entry, fBlock);
  }
  static void Release() {
    KeywardenBlock block{.selector = kKeywardenReleaseMessage};
    Call(gModule.entry, block);
  }

  // Has to stand before fError: members are initialised in this order, and fError's initialiser
  // runs Ask, whose answer in fBlock would otherwise be wiped.
  KeywardenBlock fBlock{};
  int16_t fError;
};

// 0: any, or none.
int16_t RequiredVersion() {
  const Handle resource = gStructure.GetResource("PWxx"_4, 0);
  if (!resource) return 0;
  return ByteReader(*resource, static_cast<size_t>(GetHandleSize(resource))).S16();
}

KeywardenEntry LoadModule(FragmentConnection& connection) {
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(kPreferencesFolder, false);
  if (!folder) return nullptr;
  const VFile file(*folder, VText(PView("Keywarden.ppc")));
  FSSpec spec;
  void* entry = nullptr;
  if (!file.Exists() || file.GetFSSpec(spec) != 0) return nullptr;
  GetDiskFragment(spec, &connection, &entry, nullptr);
  return reinterpret_cast<KeywardenEntry>(entry);
}

}  // namespace

bool IsPasswordModuleActive() { return gModule.entry != nullptr; }

int16_t OpenPasswordModule() {
  gModule = {};
  const int16_t required = RequiredVersion();
  FragmentConnection connection = nullptr;
  const KeywardenEntry entry = LoadModule(connection);
  // A missing module is an error only if the database asks for a certain version.
  if (!entry) return required != 0 ? kWrongPasswordModule : int16_t{0};
  KeywardenBlock block{.selector = kKeywardenOpen};
  int16_t error = Call(entry, block);
  if (error == 0 && required != 0 && static_cast<int16_t>(block.version) != required)
    error = kWrongPasswordModule;
  if (error == 0)
    gModule = {connection, entry};
  else
    CloseConnection(&connection);
  return error;
}

void CloseExternalPasswordModule() {
  if (!gModule.entry) return;
  KeywardenBlock block{.selector = kKeywardenClose};
  // The module's code goes with the connection, so it has to hear of the end before that.
  Call(gModule.entry, block);
  CloseConnection(&gModule.connection);
  gModule = {};
}

int16_t IdentifyUser(int16_t& user) {
  constexpr int kMostRounds = 100;  // they may have nothing to say that ends it
  constexpr size_t kLongestAnswer = INT16_MAX;
  // Its destructor releases the last message on each way out below.
  ModuleMessage message;
  if (message.Error() != 0) return message.Error();
  for (int round = 0; round < kMostRounds && !message.IsEmpty() && !gProcesses.MustStop();
       ++round) {
    const ServerReply reply = sendxrequest(req_ValidateIdentInfo, message.Text());
    if (reply.Error() != 0) return reply.Error();
    // The answer holds the user's number and then, if that is 0, the text for the module's next
    // round.
    ByteReader answer = reply.Reader();
    user = answer.S16();
    // inLength has 16 bits, so a longer text couldn't be passed on whole.
    if (!answer.Ok() || answer.Left() > kLongestAnswer) return kNotIdentified;
    if (user != 0) return 0;
    const std::string rest(answer.Rest());
    message.AnswerTo(rest);
    if (message.Error() != 0) return message.Error();
  }
  // Reached when the module falls silent, the rounds run out or the process must stop; user holds
  // no identified user then.
  return kNotIdentified;
}

}  // namespace zv
