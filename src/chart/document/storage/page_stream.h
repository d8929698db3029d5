// Whole pages as bytes: as files of type 'CTDC', and as a block behind a picture (page_picture.h).
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "chart/document/chart_document.h"
#include "chart/document/storage/object_stream.h"

namespace zv {

// All that a stored page holds.
struct StoredPage {
  PageContents contents;
  PageSettings settings;
  int32_t lastId = 0;
};

std::string WritePage(const ChartDocument& document);
// On an error `page` is as it was.
PageError ReadPage(std::string_view bytes, StoredPage& page);
// The same into a document, which then counts as saved.
PageError LoadPage(std::string_view bytes, ChartDocument& document);

// The parts by themselves.
void WriteSettings(const ChartDocument& document, ByteWriter& bytes);
PageError ReadSettings(ByteReader& bytes, PageByteOrder from, StoredPage& page);
void WritePublications(const std::vector<ChartPublication>& publications, ByteWriter& bytes);
// Objects that aren't there are left out.
PageError ReadPublications(ByteReader& bytes, StoredPage& page);

}  // namespace zv
