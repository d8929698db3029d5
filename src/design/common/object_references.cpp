/*
 * Finds the styles, help tips, choice lists, formats, pictures and list texts that form objects
 * name, and carries them into another structure. ForEachReference is the walk for both directions:
 * ListReferences uses it to gather, AssetNumbers::Apply to put in what the references have become.
 * In between, CollectAssets fetches the contents, ObjectAssets::Write and Read turn them into
 * bytes and back, and TakeAssets looks for equal ones here or adds them. Pictures that a choice
 * list shows must stand before the list, because its bytes are adapted to their new numbers.
 */
#include "design/common/object_references.h"

#include <algorithm>
#include <cstring>
#include <set>
#include <utility>

#include "data/assets/help_tips.h"
#include "data/assets/style_sheets.h"
#include "data/lists/choice_lists.h"
#include "data/pseudores/lent_structure.h"
#include "data/pseudores/pseudo_res_manager.h"
#include "design/common/design_change.h"
#include "design/common/format_uses.h"
#include "design/common/named_tables.h"
#include "forms/grid/list_box_object.h"
#include "forms/look/format_parts.h"
#include "lang/interp/process/resource_files.h"
#include "lang/interp/values/string_list_reference.h"
#include "net/link/request_link.h"
#include "net/protocol/resource_types.h"
#include "platform/base/bytes.h"
#include "platform/base/numbers.h"
#include "platform/base/text_memory.h"
#include "platform/files/file_types.h"
#include "platform/files/resources.h"
#include "resources/design/toolkit.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/value_text.h"
#include "toolbox/views/lists/icon_ref.h"

namespace zv {
namespace {

constexpr ResType kPicture = "PICT"_4, kText = "STR#"_4;
constexpr char kFormatMark = '|';

// --- What an object names ---

ObjectReference FormatNamed(std::string_view name) {
  ObjectReference reference{.type = kFormatsType, .name = std::string(name)};
  // Capitals make "|Phone" and "|PHONE" the same key in the sets and maps of references.
  UppercaseTextInBuffer(reference.name.data(), static_cast<int32_t>(reference.name.size()));
  return reference;
}

std::string_view ViewOf(const std::string& text) { return text; }
std::string_view ViewOf(const PStr<255>& text) { return text.View(); }

class References {
 public:
  explicit References(const ReferenceVisitor& visit) : fVisit(visit) {}

  void Number(ResType type, int16_t& id) const {
    // Zero and negative numbers name nothing to carry, so the visitor isn't called for them.
    if (id <= 0) return;
    ObjectReference reference{type, id};
    fVisit(reference);
    id = reference.id;
  }

  // A text that stands for an item of a list, ":15000,3".
  template <class Text>
  void Resolved(Text& text) const {
    const TextId named = ParseHelpTipStringRef(ViewOf(text));
    if (named.list == 0) return;
    ObjectReference reference{kText, named.list, named.item};
    // Only a text that the visitor returns has an effect here; changes to the reference itself are
    // ignored.
    if (const std::optional<std::string> now = fVisit(reference)) text = *now;
  }

  // "|Phone".
  void Format(PStr<255>& text) const {
    if (text.Length() < 2 || text.View().front() != kFormatMark) return;
    const ObjectReference before = FormatNamed(text.View().substr(1));
    ObjectReference now = before;
    fVisit(now);
    // Compared first because the reference holds the name in capitals: writing it back unchanged
    // would turn "|Phone" into "|PHONE". An empty name clears the text, mark included.
    if (now != before) text = now.name.empty() ? std::string() : kFormatMark + now.name;
  }

  // "?7" of the library, ":7" beside the structure.
  void PicturePart(PStr<255>& format, int32_t part) const {
    const PStr<255> named = GetFormatPart(format, part);
    const std::string_view text = named.View();
    if (text.size() < 2 || (text[0] != '?' && text[0] != ':')) return;
    const auto id = static_cast<int16_t>(PStringToLong(text.substr(1)));
    if (id <= 0) return;
    const ObjectReference before{kPicture, id, 0, text[0] == ':'};
    ObjectReference reference = before;
    fVisit(reference);
    // Leaves the format as it was written unless the visitor changed something.
    if (reference == before) return;
    // The mark follows the reference: when a picture beside the structure has come into the
    // library as 12, ":7" becomes "?12".
    const std::string now = (reference.isInFile ? ":" : "?") + std::to_string(reference.id);
    format = SetFormatPart(format, now, part, CountFormatParts(format), "0");
  }

  void Header(GridHeader& header) const {
    Number(kStylesType, header.font.styleSheet);
    Number(kTipType, header.helpTip.tip);
    // The picture then comes from a variable, so there is no number to follow.
    if (header.pictureSource == GridHeader::kVariable) return;
    const auto id = static_cast<int16_t>(PStringToLong(header.pictureName));
    if (id <= 0) return;
    ObjectReference reference{kPicture, id, 0, header.pictureSource == GridHeader::kResource};
    fVisit(reference);
    header.pictureName = std::to_string(reference.id);
    // Number and source are set together, since a picture from the file may have moved to the
    // library.
    header.pictureSource = reference.isInFile ? GridHeader::kResource : GridHeader::kLibrary;
  }

 private:
  // Held by reference, so the visitor must outlive this object; ForEachReference keeps both within
  // one call.
  const ReferenceVisitor& fVisit;
};

// Which parts of its format name pictures.
std::vector<int32_t> PictureParts(const EditableObject& object) {
  const auto* variable = dynamic_cast<const VarObject*>(&object);
  // What isn't a VarObject counts as a plain entry field and has no picture parts.
  switch (variable ? variable->displayType : kEntryDisplay) {
    case kBevelButtonDisplay:
    case kBevelCheckBoxDisplay:
    case kBevelRadioButtonDisplay: return {2, 3};
    case kPictureMenuDisplay:
    case kPictureButtonDisplay: return {3};
    default: return {};
  }
}

void VisitControl(EditableObject& object, const References& references) {
  references.Number(kStylesType, object.styleSheet);
  references.Number(kTipType, object.helpTip.tip);
  // Objects without entry settings have no lists and no filter.
  if (object.entry) {
    references.Number(kChoiceListType, object.entry->choiceList);
    references.Number(kChoiceListType, object.entry->requiredList);
    references.Number(kChoiceListType, object.entry->excludedList);
    references.Format(object.entry->filter);
  }
  // Goes part by part; the two calls after it take the format as a whole, which may itself stand
  // for a list text or a named format.
  for (const int32_t part : PictureParts(object)) references.PicturePart(object.format, part);
  references.Resolved(object.format);
  references.Format(object.format);
}

void VisitListBox(ListBoxSettings& settings, const References& references) {
  references.Number(kStylesType, settings.font.styleSheet);
  for (GridColumn& column : settings.columns) {
    references.Number(kStylesType, column.font.styleSheet);
    references.Number(kChoiceListType, column.choiceList);
    references.Number(kChoiceListType, column.requiredList);
    references.Number(kChoiceListType, column.excludedList);
    for (PStr<255>* text : {&column.format.text, &column.format.number, &column.filter})
      references.Format(*text);
    references.Header(column.header);
  }
}

}  // namespace

// Changes the object in place, so callers that only want to look must pass a clone. Members of a
// GroupObject aren't visited here; Apply goes down to them itself.
void ForEachReference(LayoutObject& object, const ReferenceVisitor& visit) {
  const References references(visit);
  if (auto* text = dynamic_cast<StaticTextObject*>(&object)) {
    references.Number(kStylesType, text->styleSheet);
    references.Resolved(text->text);
  } else if (auto* control = dynamic_cast<EditableObject*>(&object)) {
    VisitControl(*control, references);
  } else if (auto* box = dynamic_cast<VLayoutGrid*>(&object)) {
    VisitListBox(box->settings, references);
  } else if (auto* picture = dynamic_cast<LibraryImageObject*>(&object)) {
    references.Number(kPicture, picture->libraryId);
  }
}

std::vector<ObjectReference> ListReferences(const std::vector<ObjectRef>& objects) {
  std::set<ObjectReference> found;
  ForEachObject(objects, [&](const ObjectRef& object) {
    // The walk writes back even what the visitor leaves alone, such as the picture name of a
    // header, hence the clone.
    ForEachReference(*object->Clone(), [&](ObjectReference& reference) {
      found.insert(reference);
      return std::nullopt;
    });
    return false;
  });
  // The set has removed duplicates and put the references in order.
  return {found.begin(), found.end()};
}

// --- What lies behind ---

const NamedTable* TableOfAssets(ResType type) {
  switch (type) {
    case kStylesType: return &kStyleTable;
    case kTipType: return &kTipTable;
    case kChoiceListType: return &kChoiceListTable;
    case kFormatsType: return &kFormatTable;
    case kPicture: return &kPictureTable;
    default: return nullptr;
  }
}

namespace {

// Must not be called for kText, for which TableOfAssets gives null.
const NamedTable& TableOf(ResType type) { return *TableOfAssets(type); }

std::string ReadStored(ResType type, int16_t id) {
  const StPseudoResFile structure(StructurePseudoResFile());
  const Handle stored = GetPseudoResource(type, id);
  return std::string(stored ? BytesOfHandle(stored) : std::string_view());
}

// Without its name and number, and without what means nothing.
std::string BytesOfStyle(const NamedEntry& entry) {
  StyleSheetEntry style{};
  // Copies no more than both sides hold; what a shorter entry lacks stays zero.
  std::memcpy(&style, entry.bytes.data(), std::min(entry.bytes.size(), sizeof style));
  style.name = {};
  // Name and number are cleared so that two styles of the same look compare equal whatever they
  // are called.
  style.id = 0;
  for (StoredStyleFont& font : style.fonts) {
    font.number = 0;
    // Clears leftovers behind the font name, which would make equal styles differ. A length of 5
    // keeps five characters and zeroes the bytes from index 6 on. A first byte that is neither a
    // mark nor a length that fits leaves the rest as it is.
    const size_t length = font.name[0] < font.name.size() ? font.name[0] : size_t{0};
    const bool isMark = font.name[0] == kSystemFontMark || font.name[0] == kApplicationFontMark;
    if (isMark || length != 0 || font.name[0] == 0)
      std::fill(font.name.begin() + 1 + static_cast<ptrdiff_t>(length), font.name.end(),
                uint8_t{0});
  }
  return {reinterpret_cast<const char*>(&style), sizeof style};
}

std::string BytesOfList(const ChoiceList& list) {
  ByteWriter out;
  WriteStoredList(out, list);
  return std::string(out.View());
}

// Alike in all structures. Empty: there is no such thing.
std::string BytesOfAsset(const NamedEntry& entry, ResType type) {
  // Styles and formats are complete in their table entry; for the others the entry just leads to a
  // resource with its number.
  if (type == kStylesType) return BytesOfStyle(entry);
  if (type == kFormatsType) return PatternOfFormat(entry);
  if (type != kChoiceListType) return ReadStored(type, entry.id);
  ChoiceList list;
  // A list that can't be loaded counts as missing, like an empty resource.
  return LoadChoiceList(entry.id, list) == 0 ? BytesOfList(list) : std::string();
}

std::optional<NamedEntry> FindEntry(const ObjectReference& reference) {
  // Formats are referred to by name, the other assets by number. The name in a reference is in
  // capitals, so it isn't compared with ==.
  const bool hasNumber = reference.name.empty();
  for (NamedEntry& entry : ListNamedEntries(TableOf(reference.type)))
    if (hasNumber ? entry.id == reference.id : AreTextsEqual(entry.name.View(), reference.name))
      return std::move(entry);
  return {};
}

uint64_t TokenOfStructure() {
  // Drawn once per run, so that a parcel from another run isn't taken for one from here even if
  // the file number is the same.
  static const uint64_t program = [] {
    uint64_t token = 0;
    while (token <= UINT16_MAX) SecureRandom(&token, sizeof token);
    return token;
  }();
  // The file number tells structures apart within one run. A lent structure gets 0, which IsAtHome
  // treats as an unknown origin.
  return IsStructureLent() ? 0 : program + static_cast<uint64_t>(StructurePseudoResFile());
}

// Pictures that items show are assets, too.
void ForEachIcon(std::vector<ChoiceItem>& items, const std::function<void(int16_t& id)>& visit) {
  for (ChoiceItem& item : items) {
    auto id = static_cast<int16_t>(item.icon & 0xFFFF);
    // The low 16 bits are the picture's number, the rest tells the kind of icon. Other kinds are
    // passed over, but their sublists are still searched.
    if ((item.icon & ~0xFFFF) == kStructurePictureIcon && id > 0) {
      visit(id);
      item.icon = kStructurePictureIcon + id;
    }
    ForEachIcon(item.sublist, visit);
  }
}

// Gathers the content behind references. Add calls itself for the pictures of a choice list, and
// fKnown keeps a picture from being packed twice when an object names it as well.
class Collecting {
 public:
  explicit Collecting(ObjectAssets& assets) : fAssets(assets) {}

  void Add(const ObjectReference& reference) {
    if (!fKnown.insert(reference).second) return;
    ObjectAsset asset{.reference = reference, .name = {}, .bytes = {}, .settings = {}};
    if (reference.type == kText) {
      const std::string named =
          ":" + std::to_string(reference.id) + "," + std::to_string(reference.item);
      // The one item is resolved into its text, so the list itself needn't travel.
      asset.bytes = ResolveStringListReference(named).View();
    } else if (reference.isInFile) {
      asset.bytes = PictureInFile(reference.id);
    } else if (const auto entry = FindEntry(reference)) {
      asset.name = entry->name.View();
      asset.bytes = BytesOfAsset(*entry, reference.type);
      if (reference.type == kPicture)
        asset.settings = ReadStored(kPictureSettingsType, reference.id);
      // Must run before the list is appended below: the recursive calls append its pictures first,
      // which is the order that Taking::UseIcons relies on.
      if (reference.type == kChoiceListType) AddIcons(reference.id);
    }
    // What has no content is left out; its reference then stays as it is on arrival, for lack of
    // an entry in AssetNumbers.
    if (!asset.bytes.empty()) fAssets.assets.push_back(std::move(asset));
  }

 private:
  static std::string PictureInFile(int16_t id) {
    const StStructureResFile classic;
    const Handle picture = GetResource(kPicture, id);
    // The resource file comes first, the stored pictures are the fallback.
    return picture ? std::string(BytesOfHandle(picture)) : ReadStored(kPicture, id);
  }

  // In front of the list, which is to name them.
  void AddIcons(int16_t id) {
    ChoiceList list;
    if (LoadChoiceList(id, list) != 0) return;
    // Works on a loaded copy and leaves the numbers alone; it is used just to find the pictures.
    ForEachIcon(list.items, [this](int16_t& picture) { Add({kPicture, picture}); });
  }

  ObjectAssets& fAssets;
  std::set<ObjectReference> fKnown;
};

}  // namespace

ObjectAssets CollectAssets(const std::vector<ObjectRef>& objects) {
  ObjectAssets assets{.origin = TokenOfStructure(), .assets = {}};
  Collecting collecting(assets);
  // The sorted list may bring a choice list before pictures that objects name; Add still puts the
  // list's own pictures ahead of it.
  for (const ObjectReference& reference : ListReferences(objects)) collecting.Add(reference);
  return assets;
}

// --- On the way ---

std::string ObjectAssets::Write() const {
  // Read takes the fields in exactly this order, so the two must be changed together. The name in
  // a format's reference isn't written, since the asset's own name can restore it.
  ByteWriter out;
  out.U64(origin);
  for (const ObjectAsset& asset : assets) {
    out.U32(asset.reference.type);
    out.U16(static_cast<uint16_t>(asset.reference.id));
    out.U16(static_cast<uint16_t>(asset.reference.item));
    out.U8(asset.reference.isInFile);
    out.PString(asset.name.View());
    for (const std::string* bytes : {&asset.bytes, &asset.settings}) {
      // Lengths go before the bytes, so an empty `settings` takes four bytes and still reads back
      // as empty.
      out.U32(static_cast<uint32_t>(bytes->size()));
      out.Bytes(*bytes);
    }
  }
  return std::string(out.View());
}

ObjectAssets ObjectAssets::Read(std::string_view bytes) {
  constexpr ResType kTypes[] = {kStylesType,  kTipType, kChoiceListType,
                                kFormatsType, kPicture, kText};
  ByteReader in(bytes);
  ObjectAssets read{.origin = in.U64(), .assets = {}};
  while (in.Left() > 0) {
    ObjectAsset asset;
    asset.reference.type = in.U32();
    asset.reference.id = in.S16();
    asset.reference.item = in.S16();
    asset.reference.isInFile = in.U8() != 0;
    asset.name = in.PString();
    asset.bytes = in.Bytes(in.U32());
    asset.settings = in.Bytes(in.U32());
    // Bytes that end in the middle of an asset end the reading; the complete assets before it are
    // kept.
    if (!in.Ok()) break;
    // Rebuilds the key in capitals, so that it equals the one ForEachReference makes from the
    // objects.
    if (asset.reference.type == kFormatsType) asset.reference = FormatNamed(asset.name.View());
    // Other types have no table, and TableOf would follow a null pointer for them.
    const bool isKnown = std::ranges::find(kTypes, asset.reference.type) != std::end(kTypes);
    const bool isStyle = asset.reference.type == kStylesType;  // which becomes an entry of a table
    // Add stores a style's bytes directly as an entry, so they must have the exact entry size, or
    // the entries behind it would shift.
    if (isKnown && (!isStyle || std::ssize(asset.bytes) == kStyleTable.shape.entry))
      read.assets.push_back(std::move(asset));
  }
  return read;
}

// --- Where they arrive ---

namespace {

// Brings in one asset at a time within a single change and notes in fNumbers what its reference
// turns into. References that stay valid get no note.
class Taking {
 public:
  Taking(DesignChange& change, AssetNumbers& numbers) : fChange(change), fNumbers(numbers) {}

  OSErr Take(ObjectAsset asset) {
    const ObjectReference before = asset.reference;
    if (before.type == kText) {
      // The reference stays and the text goes with it: ":15000,3" in an object is replaced by the
      // words it stood for.
      fNumbers.now[before] = {before, asset.bytes};
      return 0;
    }
    if (before.type == kFormatsType) return TakeFormat(asset);
    // Before the search, as a list can equal one here only once its icons have the numbers of this
    // structure.
    if (before.type == kChoiceListType) UseIcons(asset.bytes);
    int16_t id = FindEqual(asset);
    if (id == 0)
      if (const OSErr error = Add(asset, id)) return error;
    // A picture from a file is noted even if the number happens to agree, because it now lies in
    // the library: ":7" must become "?7".
    if (id != before.id || before.isInFile) fNumbers.now[before] = {{before.type, id}, {}};
    return 0;
  }

 private:
  // Objects know it by its name, which may be that of another format here.
  OSErr TakeFormat(const ObjectAsset& asset) {
    // A free name is used as it is. If the name is here with the same pattern, nothing is to do.
    // With another pattern, an equal format under a different name is used, or else a new one is
    // added, such as "Phone 2" for "Phone", and the objects are told the new name.
    const auto here = FindEntry(asset.reference);
    if (here && PatternOfFormat(*here) == asset.bytes) return 0;
    const PStr<31> equal = here ? NameOfEqualFormat(asset) : PStr<31>();
    const PStr<31> name = !here ? asset.name : equal.IsEmpty() ? FreeName(asset) : equal;
    if (here)
      fNumbers.now[asset.reference] = {{.type = kFormatsType, .name = std::string(name.View())},
                                       {}};
    if (!equal.IsEmpty()) return 0;
    std::string entry = NewNamedEntry(kFormatTable, name);
    SetPatternOfFormat(entry, asset.bytes);
    return AddNamedEntry(fChange, kFormatTable, entry);
  }

  // Such as the one that has come along with another copy of the object. Empty: there is none.
  static PStr<31> NameOfEqualFormat(const ObjectAsset& asset) {
    for (const NamedEntry& entry : ListNamedEntries(kFormatTable))
      if (PatternOfFormat(entry) == asset.bytes) return entry.name.View();
    return {};
  }

  void UseIcons(std::string& bytes) const {
    ByteReader in(bytes);
    ChoiceList list = ReadStoredList(in);
    ForEachIcon(list.items, [this](int16_t& id) {
      // Pictures that kept their number have no note and stay as they are.
      const auto now = fNumbers.now.find({kPicture, id});
      if (now != fNumbers.now.end()) id = now->second.reference.id;
    });
    // Damaged bytes are left alone rather than replaced by a list that was read in part.
    if (in.Ok()) bytes = BytesOfList(list);
  }

  // The one of that name or number, if there are several. 0: there is none.
  static int16_t FindEqual(const ObjectAsset& asset) {
    const ResType type = asset.reference.type;
    int16_t found = 0;
    for (const NamedEntry& entry : ListNamedEntries(TableOf(type))) {
      if (entry.id <= 0 || !MayBeEqual(asset, entry)) continue;
      if (BytesOfAsset(entry, type) != asset.bytes) continue;
      // A match in both content and name wins at once. Otherwise the one with the asset's own
      // number is preferred, then the first found: with equal ones at 3, 5 and 9, an asset
      // numbered 9 gets 9 unless its name matches another.
      if (entry.name.View() == asset.name.View()) return entry.id;
      if (found == 0 || entry.id == asset.reference.id) found = entry.id;
    }
    return found;
  }

  // Others aren't fetched from the server.
  static bool MayBeEqual(const ObjectAsset& asset, const NamedEntry& entry) {
    // Styles lie in the table that has just been read, so comparing them costs no fetching.
    if (asset.reference.type == kStylesType) return true;
    const StPseudoResFile structure(StructurePseudoResFile());
    // Different sizes rule out equal content without loading it.
    return GetPseudoResourceSize(asset.reference.type, entry.id) == std::ssize(asset.bytes);
  }

  OSErr Add(const ObjectAsset& asset, int16_t& id) {
    const ResType type = asset.reference.type;
    const NamedTable& table = TableOf(type);
    if (type == kStylesType) {
      std::string entry = asset.bytes;
      SetNameOfEntry(table, entry, FreeName(asset));
      // The table itself gives styles their numbers; there is no separate resource to add.
      return AddNumberedEntry(fChange, table, entry, id);
    }
    // The resource goes first because it yields the number under which the settings and the table
    // entry are then stored.
    OSErr error =
        fChange.Add(type, type == kChoiceListType ? InOrderOfFile(asset.bytes) : asset.bytes, id);
    if (error == 0 && !asset.settings.empty())
      error = fChange.Write(kPictureSettingsType, id, asset.settings);
    return error ? error : AddNamedEntry(fChange, table, NewNamedEntry(table, FreeName(asset), id));
  }

  // Lists travel in the default byte order of ByteWriter but are stored in that of the server, or
  // big-endian if the structure is lent.
  static std::string InOrderOfFile(std::string_view bytes) {
    ByteReader in(bytes);
    ByteWriter out(IsStructureLent() ? std::endian::big : ServerByteOrder());
    WriteStoredList(out, ReadStoredList(in));
    return std::string(out.View());
  }

  // Its own, or one with a number.
  static PStr<31> FreeName(const ObjectAsset& asset) {
    const NamedTable& table = TableOf(asset.reference.type);
    // Without the length byte: 31 characters in a room of 32, 15 for help tips.
    const auto room = static_cast<size_t>(table.shape.nameRoom - 1);
    const std::vector<NamedEntry> entries = ListNamedEntries(table);
    const bool isStyle = asset.reference.type == kStylesType;
    std::string name(asset.name.View().substr(0, room));
    // The asset's own name is tried first. Once a number is needed, styles take the general text
    // for new styles instead of their name.
    const std::string beginning = isStyle || name.empty() ? TextOf(kNewStyleNameText) : name;
    int number = 2;
    for (const NamedEntry& entry : entries)
      if (isStyle) number = std::max(number, entry.id + 1);
    for (; name.empty() || IsTaken(entries, name); ++number) {
      const std::string end = " " + std::to_string(number);
      // The beginning is shortened so that the number fits: 31 characters and " 2" keep the first
      // 29.
      name = beginning.substr(0, room - end.size()) + end;
    }
    return name;
  }
  static bool IsTaken(const std::vector<NamedEntry>& entries, std::string_view name) {
    return std::ranges::any_of(
        entries, [&](const NamedEntry& entry) { return AreTextsEqual(entry.name.View(), name); });
  }

  DesignChange& fChange;
  AssetNumbers& fNumbers;
};

// What is here already, under the number that the objects know.
bool IsAtHome(const ObjectAssets& assets, const ObjectAsset& asset) {
  // Zero is an unknown origin, so two lent structures aren't taken for the same one.
  if (assets.origin == 0 || assets.origin != TokenOfStructure()) return false;
  const ObjectReference& reference = asset.reference;
  // Same structure, but an entry may have been removed since the copy was made; then it has to be
  // taken in again. Texts and pictures in files aren't looked up.
  return reference.type == kText || reference.isInFile || FindEntry(reference);
}

}  // namespace

// Assets that are at home get no note, so their references stay untouched. After the first error
// the remaining assets are skipped. The fifth clash of names is handled like other errors.
AssetNumbers TakeAssets(const ObjectAssets& assets) {
  constexpr int kMostTrials = 5;
  AssetNumbers numbers;
  for (int trial = 1;; ++trial) {
    // Numbers from the previous trial belong to a change that was never finished.
    numbers = {};
    DesignChange change({}, nullptr);
    Taking taking(change, numbers);
    OSErr error = 0;
    for (const ObjectAsset& asset : assets.assets)
      if (error == 0 && !IsAtHome(assets, asset)) error = taking.Take(asset);
    // Another designer has just taken the same things, which are found then.
    if (error == kErrExists && trial < kMostTrials) continue;
    if (change.Finish(error)) return numbers;
    break;
  }
  // Their numbers mean something else here.
  for (const ObjectAsset& asset : assets.assets)
    if (asset.reference.type != kText && !IsAtHome(assets, asset))
      numbers.now[asset.reference] = {{asset.reference.type, 0}, {}};
  // Each foreign reference except texts now leads to 0 and an empty name, so Apply clears it
  // instead of letting it point to an unrelated asset.
  return numbers;
}

void AssetNumbers::Apply(std::vector<ObjectRef>& objects) const {
  if (now.empty()) return;
  for (ObjectRef& object : objects) {
    // Works on a clone and then swaps it in, so others who share the old object don't see it
    // change.
    std::shared_ptr<LayoutObject> next = object->Clone();
    ForEachReference(*next, [this](ObjectReference& reference) -> std::optional<std::string> {
      const auto found = now.find(reference);
      // Without a note the reference is still valid here.
      if (found == now.end()) return {};
      reference = found->second.reference;
      return found->second.text;
    });
    // Group members are shared objects as well, and get the same treatment inside the cloned
    // group.
    if (auto* group = dynamic_cast<GroupObject*>(next.get())) Apply(group->members);
    object = std::move(next);
  }
}

}  // namespace zv
