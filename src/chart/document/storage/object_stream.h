// Objects as pages store them, and as they travel inside pictures.
#pragma once

#include <bit>
#include <cstdint>
#include <string>

#include "chart/document/chart_object.h"
#include "platform/base/bytes.h"

namespace zv {

enum PageError : int16_t {
  kPageIsSound = 0,
  kNoPage = 17,
  kPageTooOld = 18,
  kPageTooNew = 19,
  kDamagedPage = 1000,
  kPageEndsEarly = 1001,
};
constexpr uint32_t kOldestPage = 7, kNewestPage = 9;  // versions

struct PageByteOrder {
  std::endian order = std::endian::big;
  uint32_t version = kNewestPage;
};

std::string StoredObject(const ChartObject& object);
void WriteObjects(const ChartObjectList& objects, ByteWriter& bytes);

// What can't be shown soundly is left out; bytes that are no objects are an error. Afterwards no
// two objects have one id, and `lastId` is the highest.
PageError ReadObjects(ByteReader& bytes, PageByteOrder from, ChartObjectList& objects);
void NumberObjects(ChartObjectList& objects, int32_t& lastId);

}  // namespace zv
