// Another client beside the process of a test that shows forms.
#pragma once

#include <optional>

#include "tests/data/records/records_fixture.h"

namespace zv {

// Keeps a second client with its own link and record hosts, and puts these into the two globals
// while it works or goes. OwnHooks, the first local of each method, restores the test's hosts on
// the way out.
class Colleague {
 public:
  Colleague() {
    const OwnHooks own;
    fClient.emplace();
    fLink = gLinkHost, fRecords = gRecordHost;
  }
  ~Colleague() {
    const OwnHooks own;
    gLinkHost = fLink, gRecordHost = fRecords;
    // Still under the client's own hosts, before `own` restores the others.
    fClient.reset();
  }
  void Do(void (*work)()) {
    const OwnHooks own;
    gLinkHost = fLink, gRecordHost = fRecords;
    fClient->Do(work);
  }

 private:
  struct OwnHooks {
    const LinkHost link = gLinkHost;
    const RecordHost records = gRecordHost;
    ~OwnHooks() { gLinkHost = link, gRecordHost = records; }
  };
  std::optional<OtherClient> fClient;
  LinkHost fLink;
  RecordHost fRecords;
};

}  // namespace zv
