#include "net/link/connection_hold.h"

#include <tuple>

#include "net/components/network_call.h"
#include "net/link/link_host.h"
#include "net/link/server_session.h"
#include "platform/base/clock.h"

namespace zv {
namespace {

// A process that is ending still has things to give back to the server, but can't wait for ever;
// nor can one that keeps the others from running.
constexpr uint32_t kLastWaitTicks = 600;

// Which processes ended in the middle of an exchange. What they still have to say would have to
// wait for its end, so it isn't sent.
PerProcess<bool> gWasCutOff;

PerProcess<bool> gConnectsWhenNeeded;

int16_t OpenConnectionOfOwner() {
  if (&ConnectionOwner() == &gLinkHost.Application()) return OpenSharedConnection();
  const int16_t error = OpenServerConnection(gCurrentServer.address);
  if (error == 0)
    std::ignore = SendClientIdentity();  // without a user, the server refuses the rest
  return error;
}

bool IsCutOff() {
  const bool* isCutOff = gWasCutOff.Of(gLinkHost.Current().process);
  return isCutOff && *isCutOff;
}

bool MayKeepWaiting(uint32_t start) {
  if (!gProcesses.MustStop() && gProcesses.MaySwitch()) return true;
  return TickCount() - start < kLastWaitTicks;
}

void LetOthersRun() {
  if (gProcesses.MaySwitch())
    gProcesses.Yield();
  else
    NetworkIdleDefault();
}

bool IsInUse(const LinkState& owner) {
  return owner.connection && owner.connection->user != ServerConnection::kNobody;
}

// A request in the middle of another one of the same process would wait for itself.
bool IsNested() {
  const LinkState& owner = ConnectionOwner();
  return owner.connection && owner.connection->user == gProcesses.Current();
}

bool IsBeingOpened(const LinkState& owner) {
  return owner.opening.Owner() != ProcessLock::kFree && !owner.opening.IsMine();
}

}  // namespace

class HeldConnection final : public ProcessClaim {
 public:
  explicit HeldConnection(std::shared_ptr<ServerConnection> connection)
      : fConnection(std::move(connection)) {
    fConnection->user = gProcesses.Current();
    *gWasCutOff = false;  // makes the value
    NoteHeldBy(fConnection->user);
  }
  ~HeldConnection() override { fConnection->user = ServerConnection::kNobody; }

  ServerConnection* Connection() const { return fConnection.get(); }
  void ReleaseAllOf(ProcessNumber process) override {
    if (bool* isCutOff = gWasCutOff.Of(process)) *isCutOff = true;
    delete this;
  }

 private:
  const std::shared_ptr<ServerConnection> fConnection;
};

LinkState& ConnectionOwner() {
  LinkState& current = gLinkHost.Current();
  return current.connection || HasYetToConnect() ? current : gLinkHost.Application();
}

void ConnectWhenNeeded() { *gConnectsWhenNeeded = true; }

bool HasYetToConnect() {
  const LinkState& current = gLinkHost.Current();
  const bool* connects = gConnectsWhenNeeded.Of(current.process);
  return connects && *connects && !current.connection;
}

bool IsConnectionBusy() {
  const LinkState& owner = ConnectionOwner();
  return IsBeingOpened(owner) || IsInUse(owner);
}

int16_t ConnectionHold::Take() {
  Release();
  if (IsCutOff()) return kZvNetConnectionLost;
  const uint32_t start = TickCount();
  while (IsConnectionBusy()) {
    if (IsNested() || !MayKeepWaiting(start)) return kZvNetConnectionLost;
    LetOthersRun();
  }
  LinkState& owner = ConnectionOwner();
  if (!owner.connection || !owner.connection->isIdentified) {
    if (const int16_t error = OpenConnectionOfOwner(); error != 0) return error;
    return Take();
  }
  TakeNew(owner);
  int16_t error = fHeld->Connection()->Recover() ? 0 : kZvNetConnectionLost;
  if (error == 0 && fHeld->Connection()->hasOldUser) error = SendNewUser(*this, owner);
  if (error != 0) Release();
  return error;
}

void ConnectionHold::TakeNew(LinkState& owner) {
  Release();
  fHeld = new HeldConnection(owner.connection);
}

void ConnectionHold::Release() {
  delete fHeld;
  fHeld = nullptr;
}

ServerConnection* ConnectionHold::operator->() const { return fHeld->Connection(); }

}  // namespace zv
