// Methods that work on the records of a fixture's database.
#pragma once

#include <initializer_list>

#include "data/records/record_host.h"
#include "net/link/link_host.h"
#include "tests/lang/interp/run/test_methods.h"

namespace zv {

template <class Fixture>
class WithRecordMethods : public WithMethods<Fixture> {
 protected:
  // The process keeps the connection and the records of the fixture, whatever `others` install.
  static void StartLanguage(std::initializer_list<void (*)()> others = {}) {
    const LinkHost link = gLinkHost;
    const RecordHost records = gRecordHost;
    WithMethods<Fixture>::StartLanguage();
    for (const auto install : others) install();
    gLinkHost.Current = link.Current;
    gLinkHost.Application = link.Application;
    gLinkHost.ForEach = link.ForEach;
    gRecordHost = records;
  }
};

}  // namespace zv
