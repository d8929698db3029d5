/*
 * Reads a whole older form into a FormLayout, one list of elements for each page. ReadList
 * recurses into groups and stops at the first unknown kind, because nothing behind such an element
 * can be found. What was read until then stays in the form, and Error turns the state of the
 * reader and the two flags into the result.
 */
#include "forms/model/layout/compact_reader.h"

#include "forms/model/layout/compact_object.h"

namespace zv {
namespace {

constexpr int kMaxNesting = 63;

class CompactReader {
 public:
  CompactReader(std::string_view data, FormLayout& form) : fBytes(data), fForm(form) {
    fForm = {};
    fForm.properties.events = kEvents;
    // Not above 0, so ComputeFormSize goes by the objects and adds the absolute value: an extent
    // of 300 by 200 gives 301 by 201.
    fForm.properties.width = fForm.properties.height = kMargin;
    fForm.properties.isResizable = fForm.properties.hasAutomaticLimits = false;
  }

  FormError ReadPages();
  FormError ReadOnlyPage();

 private:
  static constexpr uint64_t kEvents = 0x1EBD3FFF;
  static constexpr int16_t kMargin = -1;

  void ReadList(PageObjects& objects, int nesting);
  FormError Error() const;

  ByteReader fBytes;
  FormLayout& fForm;
  bool fHasUnknownKind = false;  // nobody knows where the next element begins
  bool fIsTooDeep = false;
};

FormError CompactReader::ReadPages() {
  constexpr size_t kShortestList = 2;
  fBytes.Skip(2);
  const int16_t pages = fBytes.S16();
  if (pages < 1 || !fBytes.Expect(pages, kShortestList)) return FormError::kDamaged;
  // A count of 3 makes four pages: 0 stays empty, and 1 to 3 get the lists.
  fForm.pages.resize(static_cast<size_t>(pages) + 1);
  for (int16_t page = 1; page <= pages && !fHasUnknownKind; ++page) ReadList(fForm.pages[page], 0);
  return Error();
}

FormError CompactReader::ReadOnlyPage() {
  ReadList(fForm.pages[1], 0);
  return fForm.pages[1].empty() ? FormError::kDamaged : Error();
}

void CompactReader::ReadList(PageObjects& objects, int nesting) {
  if (nesting > kMaxNesting) {
    fIsTooDeep = true;
    return fBytes.Fail();
  }
  CompactElement element;
  while (ReadCompactElement(fBytes, element)) {
    auto object = MakeCompactObject(element);
    object->AdaptToStreamVersion({});
    auto* group = dynamic_cast<GroupObject*>(object.get());
    if (!group) {
      objects.push_back(std::move(object));
      continue;
    }
    // Members of an inner group go straight into the outermost one, and the inner group is
    // dropped: A{x, B{y}, z} becomes A{x, y, z}.
    ReadList(nesting == 0 ? group->members : objects, nesting + 1);
    if (nesting == 0) objects.push_back(std::move(object));
    if (fHasUnknownKind) return;
  }
  // Kind 0 is the regular end of a list.
  fHasUnknownKind = element.kind != 0;
}

FormError CompactReader::Error() const {
  // Comes first, because ReadList also makes the reader fail at that point, which would pass for
  // damage.
  if (fIsTooDeep) return FormError::kNestedTooDeep;
  if (!fBytes.Ok()) return FormError::kDamaged;
  return fHasUnknownKind ? FormError::kUnknownObject : FormError::kNone;
}

}  // namespace

FormError ReadCompactForm(std::string_view data, FormLayout& form) {
  return CompactReader(data, form).ReadPages();
}

FormError ReadSinglePageForm(std::string_view data, FormLayout& form) {
  return CompactReader(data, form).ReadOnlyPage();
}

}  // namespace zv
