// What the server answers to a request that it doesn't carry out.
#pragma once

#include <cstdint>

namespace zv {

struct ServerResult {
  enum Code : int16_t {
    kDone = 0,
    kNoSuchResource = -5,
    kHeldElsewhere = -4444,  // the only failure whose reply has a body
    kBusy = -9976,           // the client sends the request again
    kWrongPassword = -9978,
    kRecordInUse = -9986,
    kNotAllowed = -9991,
    kNoSuchRecord = -10011,
    kNotServed = -10600,
    kMalformed = -10601,
    kDuplicateValue = -10602,
    kOutOfRange = -10603,  // no such table, field, index or position
    kNotLocked = -10604,
    kStorageFailed = -10605,
    kTooLarge = -10606,
    kReadOnlyDatabase = -10607,
    kUnfitValue = -10608,    // a value that the field can't hold
    kKeepsTooMuch = -10609,  // the client, in selections, sets and transactions
    kDifferentTables = -30035,
    kNoSuchSet = -30039,
  };
};

}  // namespace zv
