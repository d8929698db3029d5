/*
 * Keeps the recipes from which forms are made, reads them into samples and writes them back. Ids
 * above 0 are resources of the program and are never written here; negative ones belong to the
 * structure, where the opposite number holds the recipe and a list gives its kind and name.
 * Loading a recipe loads its style set too, and fails without it. Each save or deletion gathers
 * its steps in one DesignChange, stops at the first error and leaves the outcome to Finish. The
 * last part keeps the ids chosen last in the preferences.
 */
#include "design/wizard/sample_store.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "data/pseudores/pseudo_res_store.h"
#include "design/common/design_change.h"
#include "design/wizard/stored_lists.h"
#include "platform/base/bytes.h"
#include "platform/base/text_memory.h"
#include "resources/design/form_wizard.h"
#include "toolbox/core/preferences.h"
#include "toolbox/graphics/printing/print_record.h"

namespace zv {
namespace {

constexpr ResType kListType = "FGS#"_4, kStyleType = "StyS"_4, kDefaultsType = "FGdf"_4;
constexpr int16_t kListId = 128, kDefaultsId = 851;
constexpr int16_t kFirstOffered = 700;  // lower ones are made for the program's own use

// Good for kinds 1 to 4 only, as the kind less 1 is the index: 3 gives FGpp.
ResType TypeOf(FormKind kind) {
  constexpr ResType kTypes[] = {"FGps"_4, "FGls"_4, "FGpp"_4, "FGlp"_4};
  return kTypes[static_cast<size_t>(kind) - 1];
}

// The structure's recipes: what isn't listed doesn't exist.
struct ListEntry {
  be16 kind, id;
  std::array<uint8_t, 32> name;
};
// Entries are copied byte for byte from and to the stored list, so another layout would make
// existing lists unreadable.
static_assert(sizeof(ListEntry) == 36);

std::vector<ListEntry> EntriesOf(std::string_view list) {
  ByteReader bytes(list);
  const int16_t count = list.empty() ? int16_t{0} : bytes.S16();
  std::vector<ListEntry> entries;
  // A count that Expect refuses gives no entries at all, not a part of them.
  if (!bytes.Expect(count, sizeof(ListEntry))) return entries;
  for (int16_t i = 0; i < count; ++i) entries.push_back(bytes.Get<ListEntry>());
  return entries;
}

// The reverse of EntriesOf: the count, then the entries. Three of them take 2 + 3 * 36 = 110
// bytes.
std::string ListOf(const std::vector<ListEntry>& entries) {
  ByteWriter bytes;
  bytes.U16(static_cast<uint16_t>(entries.size()));
  for (const ListEntry& entry : entries) bytes.Put(entry);
  return std::string(bytes.View());
}

PStr<31> NameOf(const ListEntry& entry) {
  return ByteReader(entry.name.data(), entry.name.size()).PStringSlot(entry.name.size());
}

std::vector<ListEntry> StoredEntries() {
  // GetStoredList looks in the structure for numbers that aren't above 0, so the negated id finds
  // its list 128.
  const Handle list = GetStoredList(kListType, -kListId);
  return list ? EntriesOf(BytesOfHandle(list)) : std::vector<ListEntry>();
}

// --- One recipe ---

constexpr size_t kButtonLabel = 64;

ButtonBar ReadButtons(ByteReader& bytes) {
  // Two numbers of 2 bytes and the label's slot of 64.
  constexpr size_t kEntrySize = 68;
  // Values in braces are evaluated from left to right, so family is read before position. The
  // window in ReadSample relies on this too.
  ButtonBar bar{.family = bytes.S16(), .position = bytes.S16()};
  const int16_t count = bytes.S16();
  if (!bytes.Expect(count, kEntrySize)) return bar;
  for (int16_t i = 0; i < count; ++i) {
    ButtonBar::Button button{.action = bytes.S16()};
    const bool hasLabel = bytes.S16() != 0;
    // The slot is there even without a label and must be read, or the next button would start in
    // the wrong place.
    const PStr<63> label = bytes.PStringSlot(kButtonLabel);
    if (hasLabel) button.label = label;
    bar.buttons.push_back(button);
  }
  return bar;
}

void WriteButtons(const ButtonBar& bar, ByteWriter& bytes) {
  for (const size_t number : {static_cast<size_t>(static_cast<uint16_t>(bar.family)),
                              static_cast<size_t>(bar.position), bar.buttons.size()})
    bytes.U16(static_cast<uint16_t>(number));
  for (const ButtonBar::Button& button : bar.buttons) {
    bytes.U16(static_cast<uint16_t>(button.action));
    // The flag tells a button without a label from one whose label is empty, since both write an
    // empty slot.
    bytes.U16(button.label.has_value());
    bytes.PStringSlot(button.label.value_or(PStr<63>()).View(), kButtonLabel);
  }
}

// Odd numbers, because AStyleSet::Find takes the next even one for what isn't a field: kind 3
// gives 5, and 6 goes with it.
int16_t UsualElement(FormKind kind) {  // of fields
  constexpr int16_t kElements[] = {1, 3, 5, 7};
  return kElements[static_cast<size_t>(kind) - 1];
}

// Reads in the order in which WriteSample writes. Id and name are left to LoadSample, which knows
// them from the caller and the list or resource.
std::optional<AFormSample> ReadSample(FormKind kind, std::string_view stored) {
  ByteReader bytes(stored);
  AFormSample sample{.kind = kind};
  bytes.Skip(2);
  sample.decorator = bytes.S16();
  const int16_t styles = bytes.S16();
  sample.options = bytes.U16();
  bytes.Skip(2);  // its id
  sample.picture = bytes.S16();
  if (sample.IsOnPaper()) {
    // A record that is too short is taken as far as it goes.
    sample.paper = bytes.Bytes(std::min<size_t>(kClassicPrintRecordSize, bytes.Left()));
    // WriteSample fills a missing paper with zeros, so nothing but zeros means that the recipe has
    // none.
    const bool isBlank = std::ranges::all_of(sample.paper, [](char byte) { return byte == 0; });
    if (isBlank) sample.paper.clear();
  } else {
    // A list has no height, but a second width in its place.
    sample.window = {bytes.S16(), bytes.S16()};
    // Only entry forms store this number. Reading it for a list would take the first number of the
    // buttons.
    if (kind == FormKind::kEntry) sample.menuBar = bytes.S16();
    sample.buttons = ReadButtons(bytes);
  }
  std::optional<AStyleSet> set = LoadStyleSet(styles);
  if (!bytes.Ok() || !set) return {};
  sample.styles = std::move(*set);
  // Not stored with the set, which several kinds may share, so it follows from the kind at each
  // load.
  sample.styles.defaultElement = UsualElement(kind);
  return sample;
}

std::string WriteSample(const AFormSample& sample) {
  ByteWriter bytes;
  for (const int16_t number : {int16_t{0}, sample.decorator, sample.styles.number,
                               static_cast<int16_t>(sample.options), sample.id, sample.picture})
    bytes.U16(static_cast<uint16_t>(number));
  if (sample.IsOnPaper()) {
    bytes.Bytes(sample.paper);
    // Fills up to the fixed size. The minimum keeps the unsigned difference from wrapping round
    // when the paper is longer; then no zeros follow.
    bytes.Zeros(kClassicPrintRecordSize -
                std::min<size_t>(sample.paper.size(), kClassicPrintRecordSize));
    return std::string(bytes.View());
  }
  bytes.U16(static_cast<uint16_t>(sample.window.width));
  bytes.U16(static_cast<uint16_t>(sample.window.height));
  if (sample.kind == FormKind::kEntry) bytes.U16(static_cast<uint16_t>(sample.menuBar));
  WriteButtons(sample.buttons, bytes);
  return std::string(bytes.View());
}

// What is there without any resource.
AFormSample PlainSample(FormKind kind) {
  constexpr int16_t kPlainEntry = 864, kPlain = 862;
  // The ids are those that LoadSampleOrPlain looks up before it falls back on this sample.
  AFormSample sample{.kind = kind, .id = kind == FormKind::kEntry ? kPlainEntry : kPlain};
  sample.options = sample.IsList() ? kLabelsAbove | kLimitsWidth
                                   : kLabelsLeft | kOneFieldPerRow | kColonLabels | kSeveralPages;
  constexpr int16_t kSystemBorder = 6;
  const bool isInList = sample.IsList();
  sample.styles = {.defaultElement = 1,
                   .elements = {{.number = 1,
                                 .font = 1,
                                 .size = 12,
                                 .border = isInList ? int16_t{0} : kSystemBorder,
                                 .isTransparent = isInList},
                                {.number = 2,
                                 .font = 1,
                                 .size = 12,
                                 .alignment = isInList ? kJustOfSystem : kJustRight,
                                 .isTransparent = true}}};
  return sample;
}

// The styles first, then the recipe, and last the list that names it.
OSErr StoreStyles(DesignChange& change, AFormSample& sample, bool asNew) {
  AStyleSet& styles = sample.styles;
  // A set of the program can't be overwritten, so it is added to the structure as a new one. The
  // new number goes into the sample, negated: an id of 130 becomes -130. The recipe must therefore
  // be written after this.
  if (styles.number > 0 || asNew) {
    int16_t id = 0;
    const OSErr error = change.Add(kStyleType, WriteStyleSet(styles), id);
    styles.number = static_cast<int16_t>(-id);
    return error;
  }
  return change.Write(kStyleType, static_cast<int16_t>(-styles.number), WriteStyleSet(styles));
}

AFormSample WithChanges(AFormSample stored, const AFormSample& before, const AFormSample& after) {
  const auto take = [&](auto AFormSample::*member) {
    // Takes over only what differs between the two versions, so a member that the designer left
    // alone keeps what is stored now.
    if (after.*member != before.*member) stored.*member = after.*member;
  };
  take(&AFormSample::decorator);
  take(&AFormSample::picture);
  take(&AFormSample::styles);
  take(&AFormSample::window);
  take(&AFormSample::menuBar);
  take(&AFormSample::buttons);
  take(&AFormSample::paper);
  int changed = after.options ^ before.options;
  constexpr int kLabels = kLabelsAbove | kLabelsLeft;  // of which one is on at most
  // If either bit changed, both are taken from after. Say neither was on before, the designer
  // chose kLabelsLeft, and kLabelsAbove has been stored meanwhile: without this line both would
  // end up on.
  if (changed & kLabels) changed |= kLabels;
  stored.options = static_cast<uint16_t>((stored.options & ~changed) | (after.options & changed));
  return stored;
}

// True as well when the set can't be loaded. Equal elements mean that the stored set can go on
// being used by its number.
bool HasOwnStyles(const AFormSample& sample) {
  const std::optional<AStyleSet> stored = LoadStyleSet(sample.styles.number);
  return !stored || stored->elements != sample.styles.elements;
}

}  // namespace

std::vector<SampleName> ListSamples(FormKind kind) {
  std::vector<SampleName> samples;
  for (const NamedResource& resource : ListNamedResources(TypeOf(kind)))
    if (resource.id >= kFirstOffered) samples.push_back({resource.name, resource.id});
  // The structure's recipes are loaded on trial, and those that can't be read aren't offered.
  for (const ListEntry& entry : StoredEntries())
    if (entry.kind == static_cast<int16_t>(kind) && entry.id < 0 && LoadSample(kind, entry.id))
      samples.push_back({NameOf(entry), entry.id});
  return samples;
}

std::optional<AFormSample> LoadSample(FormKind kind, int16_t id) {
  PStr<31> name;
  // A recipe of the structure needs its entry in the list, even if its data is there.
  if (id <= 0) {
    const std::vector<ListEntry> entries = StoredEntries();
    const auto entry = std::ranges::find_if(entries, [&](const ListEntry& known) {
      return known.kind == static_cast<int16_t>(kind) && known.id == id;
    });
    if (entry == entries.end()) return {};
    name = NameOf(*entry);
  }
  const Handle stored = GetStoredList(TypeOf(kind), id);
  if (!stored) return {};
  if (id > 0) name = NameOfResource(stored);
  // A copy, so that loading the style set on the way can't disturb the bytes being read.
  std::optional<AFormSample> sample = ReadSample(kind, std::string(BytesOfHandle(stored)));
  if (!sample) return {};
  sample->id = id;
  sample->name = name;
  return sample;
}

// Tries the wanted id, then the kind's plain id in the store, and last the sample built in code,
// so there is a result in any case.
AFormSample LoadSampleOrPlain(FormKind kind, int16_t id) {
  const AFormSample plain = PlainSample(kind);
  if (std::optional<AFormSample> sample = LoadSample(kind, id)) return *sample;
  return LoadSample(kind, plain.id).value_or(plain);
}

bool SaveSampleOverStored(const AFormSample& sample, const AFormSample& before) {
  if (sample.id >= 0) return true;  // those of the program stay
  // Loaded again, so that the changes are laid over what is stored now and not over the older
  // reading.
  const std::optional<AFormSample> now = LoadSample(sample.kind, sample.id);
  if (!now) return false;
  DesignChange change(kChangeTemplateStepText);
  AFormSample stored = WithChanges(*now, before, sample);
  // Styles go first, because StoreStyles may give the set another number, which the recipe then
  // has to name.
  OSErr error = HasOwnStyles(stored) ? StoreStyles(change, stored, false) : OSErr{0};
  if (error == 0)
    error =
        change.Write(TypeOf(sample.kind), static_cast<int16_t>(-sample.id), WriteSample(stored));
  return change.Finish(error);
}

int16_t SaveSampleAsNew(const AFormSample& sample, PView name) {
  DesignChange change(kNewTemplateStepText);
  AFormSample stored = sample;
  // An unchanged set of the program is shared by its number. One of the structure is copied even
  // if unchanged, because DeleteSample removes it together with its recipe and would take it from
  // the other one.
  OSErr error = HasOwnStyles(stored) || stored.styles.number <= 0
                    ? StoreStyles(change, stored, true)
                    : OSErr{0};
  int16_t id = 0;
  // The id is known only after Add, so 0 is written. ReadSample skips it anyway.
  stored.id = 0;
  if (error == 0) error = change.Add(TypeOf(sample.kind), WriteSample(stored), id);
  if (error == 0)
    error = change.ChangeTable(kListType, kListId, [&](std::string& list) {
      std::vector<ListEntry> entries = EntriesOf(list);
      ListEntry& entry = entries.emplace_back();
      entry.kind = static_cast<int16_t>(sample.kind);
      entry.id = static_cast<int16_t>(-id);
      PBuffer(entry.name.data(), static_cast<int32_t>(entry.name.size())).Assign(name);
      list = ListOf(entries);
      return OSErr{0};
    });
  return change.Finish(error) ? static_cast<int16_t>(-id) : int16_t{0};
}

bool DeleteSample(FormKind kind, int16_t id) {
  if (id >= 0) return true;
  // Loaded before its entry goes, since LoadSample wouldn't find it afterwards and the number of
  // its styles would be lost.
  const std::optional<AFormSample> sample = LoadSample(kind, id);
  DesignChange change(kDeleteTemplateStepText);
  OSErr error = change.ChangeTable(kListType, kListId, [&](std::string& list) {
    std::vector<ListEntry> entries = EntriesOf(list);
    std::erase_if(entries, [&](const ListEntry& entry) {
      return entry.kind == static_cast<int16_t>(kind) && entry.id == id;
    });
    list = ListOf(entries);
    return OSErr{0};
  });
  if (error == 0) error = change.Remove(TypeOf(kind), static_cast<int16_t>(-id));
  // Sets of the program stay. If the recipe couldn't be read, its set is unknown and stays too.
  if (error == 0 && sample && sample->styles.number < 0)
    error = change.Remove(kStyleType, static_cast<int16_t>(-sample->styles.number));
  return change.Finish(error);
}

// --- What designers chose last ---

namespace {

// Laid out as in the preferences file, 14 numbers of 2 bytes each. The lengths must match those in
// SampleDefaults, as whole arrays are copied.
struct StoredDefaults {
  be16 samples[8], emptyFormSamples[6];
};

}  // namespace

SampleDefaults ReadSampleDefaults() {
  SampleDefaults defaults;
  StoredDefaults stored;
  // Any error leaves the ids that SampleDefaults starts with.
  if (ReadPrefResource(kDefaultsType, kDefaultsId, &stored, sizeof stored, kPreferencesFile) != 0)
    return defaults;
  std::ranges::copy(stored.samples, defaults.samples.begin());
  std::ranges::copy(stored.emptyFormSamples, defaults.emptyFormSamples.begin());
  return defaults;
}

void WriteSampleDefaults(const SampleDefaults& defaults) {
  StoredDefaults stored;
  std::ranges::copy(defaults.samples, stored.samples);
  std::ranges::copy(defaults.emptyFormSamples, stored.emptyFormSamples);
  NotePreferenceFailure(
      WritePrefResource(kDefaultsType, kDefaultsId, &stored, sizeof stored, kPreferencesFile));
}

}  // namespace zv
