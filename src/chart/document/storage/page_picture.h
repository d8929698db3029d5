// Pages inside pictures: other programs see the picture, this one finds the objects behind it.
#pragma once

#include <string_view>

#include "chart/document/storage/page_stream.h"
#include "platform/base/memory.h"

namespace zv {

// Of the objects, as large as they are together. Null: memory is short.
OwnedHandle DrawPagePicture(const ChartObjectList& objects, bool showsValues = true);
// The same with the objects behind it, or with the whole page.
OwnedHandle MakeObjectsPicture(const ChartObjectList& objects);
OwnedHandle MakePagePicture(const ChartDocument& document);

struct PictureContents {
  PageError error = kPageIsSound;  // of a page that is there but can't be read
  bool hasObjects = false;
  bool isWholePage = false;  // with its settings
  StoredPage page;
};
PictureContents ReadPicture(std::string_view picture);
// What the picture is on a page: its own objects, else one that shows it. Empty: it is no picture.
ChartObjectList ObjectsOfPicture(std::string_view picture);
// For a page that the user works on: a photo comes no larger than one of its sheets.
ChartObjectList ObjectsOfPicture(std::string_view picture, const PageFormat& page);
// The picture without what stands behind it.
std::string_view StripPicture(std::string_view picture);

}  // namespace zv
