#include "net/link/patient_link.h"

#include <utility>

#include "net/link/connection_hold.h"
#include "net/link/link_host.h"
#include "net/link/network_alert.h"
#include "net/link/request_link.h"
#include "net/link/server_connection.h"
#include "net/link/server_session.h"
#include "zvnet.h"

namespace zv {
namespace {

bool IsLost() {
  const LinkState& owner = ConnectionOwner();
  return !owner.connection || owner.connection->IsGivenUp() || owner.connection->Failure() != 0;
}

bool ConnectAgain() {
  if (!gLinkHost.Current().connection && !HasYetToConnect()) return OpenSharedConnection() == 0;
  return OpenServerConnection(gCurrentServer.address) == 0 && SendClientIdentity();
}

}  // namespace

PatientLink::PatientLink() : fMayAlert(std::exchange(gLinkHost.Current().alertsAllowed, false)) {}

PatientLink::~PatientLink() {
  gLinkHost.Current().alertsAllowed = fMayAlert;
  if (!fWasLost && !IsLost()) return;
  if (IsLost()) {
    ReportRequestError(kZvNetConnectionLost);
  } else {
    ConnectionOwner().connection->GiveUp();
    ReportForgottenSession();
  }
}

bool PatientLink::HasServer() {
  if (!IsLost() && sendxrequest(req_hello).Error() == 0 && !IsLost()) return true;
  fWasLost = true;
  return ConnectAgain();
}

}  // namespace zv
