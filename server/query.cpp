/*
 * Turns the query block of a request into lines, and finds or sorts records by them. A search
 * makes a condition of each line, lets the indexes narrow the table down to candidates, and reads
 * only these when that succeeds. Candidates may be too many but never too few, so the conditions
 * are tried on each record unless the index has settled the matter. A line about another table is
 * searched there first and carried over to the related records. A sort takes its order from an
 * index or builds keys for each record.
 */
#include "server/query.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "toolbox/core/number_format.h"
#include "toolbox/core/text_keys.h"

namespace zv::server {
namespace {

constexpr int kMostLines = 4096;
constexpr size_t kLineSize = 96;
constexpr size_t kWaySize = 12;  // to a field of a subtable: a count and five fields
constexpr size_t kValueSize = 84;

// Of reals: as methods compare them, unless one has set another.
constexpr double kTolerance = 1e-6;

enum : uint8_t { kNoValue = 5 };
constexpr char kWildcard = '@';

// The number leads into a subtable and the way goes on from there, or the way leads to the number.
FieldPath PathOfLine(const Schema& schema, int table, int16_t field, ByteReader way) {
  // A number that isn't negative stands for a field of the table itself, and the way isn't read.
  if (field >= 0) return {field};
  FieldPath inner;
  const int depth = std::clamp<int>(way.S16(), 0, kMaxSubtableDepth);
  for (int i = 0; i < depth; ++i) inner.push_back(way.S16());
  // Both readings are tried, the subtable first. With the field -3 and a way of one field, 5, that
  // is {3, 5}; when the schema has no such field, or it is a subtable, the result is {5, 3}. The
  // caller still has to check that one.
  FieldPath path = {int16_t(-field)};
  path.insert(path.end(), inner.begin(), inner.end());
  const FieldDefinition* definition = schema.Field(table, path);
  if (definition && definition->type != kSubtableField) return path;
  inner.push_back(int16_t(-field));
  return inner;
}

Value ReadLineValue(uint8_t type, ByteReader bytes, std::endian order) {
  if (type == kNoValue) return {};
  // Texts carry their own length, all other types have the size that belongs to the type.
  if (type == kAlphaField || type == kTextField) return TextValue(std::string(bytes.PString()));
  return ReadValue(type, bytes.Bytes(size_t(FieldDataSize(type))), order);
}

// What a line asks of a text, as a pattern.
std::string PatternOf(const QueryLine& line) {
  const bool isInside = line.comparison == kContains || line.comparison == kContainsNot;
  // Asking whether a text contains "ann" becomes the pattern "@ann@".
  return isInside ? kWildcard + line.value.text + kWildcard : line.value.text;
}

// A text that lies on neither side of the line's may still match it as a pattern.
bool MatchesText(const QueryLine& line, std::string_view text) {
  // Both are worked out only when a case below calls them, as most comparisons need just one.
  const auto isEqual = [&] { return MatchesKey(text, PatternOf(line), line.wildcards); };
  const auto order = [&] { return OrderTexts(text, line.value.text); };
  switch (line.comparison) {
    case kIsEqual:
    case kContains: return isEqual();
    case kIsNotEqual:
    case kContainsNot: return !isEqual();
    case kIsGreater: return order() == kFirstTextAfter;
    case kIsGreaterOrEqual: return order() == kFirstTextAfter || isEqual();
    case kIsLess: return order() == kFirstTextBefore;
    case kIsLessOrEqual: return order() == kFirstTextBefore || isEqual();
    default: return false;
  }
}

// Negative, 0 or positive, as the value lies to that of the line.
int Compare(const Value& value, const QueryLine& line) {
  const auto order = [](const auto& x, const auto& y) { return (x > y) - (x < y); };
  if (value.kind == Value::kReal || line.value.kind == Value::kReal) {
    const double number = value.Number(), wanted = line.value.Number();
    // 2.0000005 counts as equal to 2, so it isn't greater, but it is greater or equal. What is no
    // number would come out as 0, since both comparisons in the order are false; Matches has to
    // deal with it before.
    return std::abs(number - wanted) <= kTolerance ? 0 : order(number, wanted);
  }
  return order(value.integer, line.value.integer);
}

bool AreComparable(const Value& a, const Value& b) {
  return a.kind == b.kind || (a.IsNumber() && b.IsNumber());
}

// One line, made ready for many records.
class Condition {
 public:
  // The line is kept by reference, so the query must outlive its conditions. The searching for a
  // line of another table is done here, once, and not for each record.
  Condition(SessionRecords& records, int table, const QueryLine& line, Progress& progress)
      : fLine(line), fReader(records.GetSchema(), line.table, line.field) {
    if (line.table == table) return;
    // The inner query is about the line's own table, so its condition returns at the check above,
    // and the recursion is one level deep.
    QueryBlock other{line.table, true, {line}};
    // The line's "or" or "except" belongs to the outer query, where Combine applies it. Left in
    // place, "except" would find here the records that don't match.
    other.lines[0].conjunction = kFirstLine;
    const RecordSet matching = FindRecords(records, other, nullptr, 0, progress);
    fRelated = RelatedRecords(records, line.table, matching, table, Direction::kToMany, progress);
  }

  bool Holds(int32_t number, std::string_view record) {
    // The record itself isn't looked at when the line is about another table.
    if (fRelated) return Contains(*fRelated, number);
    // One fitting value is enough. A record that has no values at all for the field fits no
    // comparison, not even "not equal".
    return std::ranges::any_of(fReader.Read(record),
                               [&](const Value& value) { return Matches(fLine, value); });
  }

  // Whether all of the candidates match.
  bool IsSettledByCandidates(SessionRecords& records) const {
    // Such a line wants the records that don't match, and the candidates are those that may.
    if (fLine.conjunction == kExceptLine) return false;
    if (fRelated) return true;
    Indexes& indexes = records.GetIndexes();
    const Indexes::Index* index = indexes.Find(fLine.table, fLine.field);
    // Greater and less are left out because Candidates widens their range to values that are equal
    // within the tolerance. Those have to be sorted out one by one.
    const bool includesEnds = fLine.comparison == kIsEqual ||
                              fLine.comparison == kIsGreaterOrEqual ||
                              fLine.comparison == kIsLessOrEqual;
    return index && includesEnds && indexes.IsExact(*index) && !records.MayDifferFromIndexes();
  }

  // The records that may match, when an index knows them.
  std::optional<RecordSet> Candidates(SessionRecords& records) const {
    if (fRelated) return fRelated;
    Indexes& indexes = records.GetIndexes();
    const Indexes::Index* index = indexes.Find(fLine.table, fLine.field);
    const FieldDefinition* field = records.GetSchema().Field(fLine.table, fLine.field);
    // An empty result means that nothing is known, not that nothing matches. Keys can be compared
    // only within one kind: a number sought in a text field takes the long way through Matches.
    if (!index || !index->isComplete || !field ||
        ConvertValue({}, field->type).kind != fLine.value.kind || std::isnan(fLine.value.Number()))
      return {};
    Value known = fLine.value;
    // For the pattern "Mei@er" only "Mei" is of use to the index. Just the copy is cut, so that
    // Holds still checks candidates against the whole pattern. Where the key of a beginning isn't
    // the beginning of the key, the index can't help.
    const size_t wildcard = known.text.find(kWildcard);
    if (wildcard != std::string::npos && fLine.wildcards != Wildcards::kNone) {
      if (known.kind == Value::kText && !HaveTextKeysBeginnings()) return {};
      known.text.resize(wildcard);
    }
    // The range for the real number 2 goes from 1.999999 to 2.000001, to agree with the tolerance
    // in Compare. A narrower one would lose records that Compare takes as equal.
    const auto keyAt = [&known](double distance) {
      return known.kind == Value::kReal ? RealValue(known.real + distance).Key() : known.Key();
    };
    std::optional<std::string> from, to;
    if (known.kind == Value::kReal) {  // what is no number lies beyond the ends
      from = RealValue(-HUGE_VAL).Key();
      to = RealValue(HUGE_VAL).Key();
    }
    switch (fLine.comparison) {
      case kIsEqual:
        from = keyAt(-kTolerance);
        to = keyAt(kTolerance);
        break;
      // The range starts a little too low for "greater", which does no harm: Holds rejects what is
      // equal.
      case kIsGreater:
      case kIsGreaterOrEqual: from = keyAt(-kTolerance); break;
      case kIsLess:
      case kIsLessOrEqual: to = keyAt(kTolerance); break;
      // "Not equal" and "contains" are no range of keys, so every record has to be looked at.
      default: return {};
    }
    // All keys begin with that of an empty text.
    const bool isEmptyText = fLine.comparison == kIsEqual && fLine.value.kind == Value::kText &&
                             fLine.value.text.empty();
    std::vector<int32_t> found = isEmptyText ? indexes.Holders({index->reference, known.Key()})
                                             : indexes.Search(*index, from, to);
    // The index may not tell the present values of these records. They become candidates whatever
    // they contain, and Holds decides.
    for (const int32_t record : records.Changed(fLine.table)) found.push_back(record);
    return MakeSet(std::move(found));
  }

 private:
  const QueryLine& fLine;
  FieldReader fReader;
  std::optional<RecordSet> fRelated;
};

// Lines are combined strictly from first to last, without precedence: A or B and C means (A or B)
// and C.
bool Combine(uint8_t conjunction, bool soFar, bool next) {
  switch (conjunction) {
    case kOrLine: return soFar || next;
    case kExceptLine: return soFar && !next;
    default: return soFar && next;
  }
}

// The first line has nothing before it to be combined with.
bool StartOf(uint8_t conjunction) { return conjunction != kOrLine; }

// Few enough to look at each; empty when every record must be looked at.
std::optional<RecordSet> CandidatesOf(SessionRecords& records, const QueryBlock& query,
                                      const std::vector<Condition>& conditions) {
  std::optional<RecordSet> soFar;
  // A first line with "or" starts from the empty set, so that the union is just its own
  // candidates. Otherwise the start is "unknown", which stands for all records.
  if (!StartOf(query.lines[0].conjunction)) soFar.emplace();
  for (size_t i = 0; i < conditions.size(); ++i) {
    const uint8_t conjunction = query.lines[i].conjunction;
    // "Except" can only take records away, so what has been gathered still includes all that may
    // match.
    if (conjunction == kExceptLine) continue;
    const auto next = conditions[i].Candidates(records);
    if (conjunction == kOrLine) {
      // A union is known only if both sides are: a line without an index may match any record.
      if (soFar && next)
        soFar = Union(*soFar, *next);
      else
        soFar.reset();
    } else if (next) {
      // An unknown side doesn't matter here, because the known one already includes every record
      // that fits both.
      soFar = soFar ? Intersection(*soFar, *next) : *next;
    }
  }
  return soFar;
}

// Without looking at a record. Empty when no index knows their order, or when reading all of it is
// more work than reading the records.
std::optional<std::vector<int32_t>> SortByIndex(SessionRecords& records, const QueryBlock& keys,
                                                const std::vector<int32_t>& given) {
  constexpr size_t kIndexReadsFaster = 8;  // times
  // The ranks give the order by one field only, and without what the session may see differently.
  if (keys.lines.size() != 1 || records.MayDifferFromIndexes()) return {};
  const QueryLine& key = keys.lines[0];
  Indexes& indexes = records.GetIndexes();
  const Indexes::Index* index = key.table == keys.table && key.field.size() == 1
                                    ? indexes.Find(key.table, key.field)
                                    : nullptr;
  // Of a table with 1000 records at least 125 must be given, as 125 * 8 reaches 1000. With 124 the
  // records are read instead.
  if (!index || !indexes.IsExact(*index) ||
      given.size() * kIndexReadsFaster < records.All(key.table).size())
    return {};
  const std::vector<int32_t> ranks = indexes.Ranks(*index);
  const auto isRanked = [&](int32_t record) {
    return record >= 0 && size_t(record) < ranks.size() && ranks[size_t(record)] >= 0;
  };
  // One record without a rank is enough to give up, since its place among the others is unknown.
  if (!std::ranges::all_of(given, isRanked)) return {};
  std::vector<int32_t> sorted = given;
  // To sort down, the comparison is turned round and not the result, else records with equal keys
  // would change their order.
  std::ranges::stable_sort(sorted, [&](int32_t a, int32_t b) {
    const int32_t first = ranks[size_t(a)], second = ranks[size_t(b)];
    return key.comparison == kSortDown ? first > second : first < second;
  });
  return sorted;
}

// The places of the records in the order of their numbers, in which they are read fastest.
std::vector<size_t> PlacesByNumber(const std::vector<int32_t>& records) {
  // For the records 30, 10, 20 the places are 1, 2, 0.
  std::vector<size_t> places(records.size());
  std::iota(places.begin(), places.end(), size_t(0));
  const auto number = [&](size_t place) { return records[place]; };
  if (!std::ranges::is_sorted(records)) std::ranges::sort(places, {}, number);
  return places;
}

// As a number that compares as the texts do.
uint64_t BeginningOf(std::string_view key) {
  // Takes up to eight bytes, the first one weighing most; a shorter key is filled up with zeros.
  // Equal numbers therefore don't prove equal keys, and the whole keys must be compared then.
  beu64 beginning{};
  std::copy_n(key.begin(), std::min(key.size(), sizeof beginning), beginning.b.begin());
  return beginning;
}

}  // namespace

Result ReadQueryBlock(const Schema& schema, ByteReader& body, std::endian order,
                      QueryBlock& block) {
  // Both signs carry a meaning: a negative count says that ways follow the lines, a negative table
  // that the query is internal.
  const int16_t signedCount = body.S16(), signedTable = body.S16();
  const int count = std::abs(signedCount);
  block = {std::abs(signedTable), signedTable < 0, {}};
  if (count > kMostLines) return kTooLarge;
  // Checked before anything is read from the lines: three lines with ways need 3 * (96 + 12) = 324
  // bytes.
  if (!body.Expect(count, kLineSize + (signedCount < 0 ? kWaySize : 0))) return kMalformed;
  if (!schema.HasTable(block.table)) return kOutOfRange;
  // A second reader runs ahead to what stands behind all lines, so that each line and its way can
  // be read in the same turn.
  ByteReader ways = body;
  ways.Skip(size_t(count) * kLineSize);
  for (int i = 0; i < count; ++i) {
    const int16_t field = body.S16(), table = body.S16();
    QueryLine line{table == 0 ? block.table : table, {}, body.U8(), 0, {}};
    body.Skip(1);
    const uint8_t type = body.U8();
    body.Skip(1);
    // The value always takes its 84 bytes, however short it is. With 8 bytes before it and 4 after
    // it, the line comes to 96, and the next one starts at the right place.
    line.value = ReadLineValue(type, body.Block(kValueSize), order);
    line.conjunction = body.U8();
    line.wildcards = Wildcards(body.U8());
    body.Skip(2);
    line.field =
        PathOfLine(schema, line.table, field,
                   signedCount < 0 ? ways.Block(kWaySize) : ByteReader(std::string_view()));
    // A subtable has no value of its own to compare, only its fields have.
    const FieldDefinition* definition = schema.Field(line.table, line.field);
    if (!definition || definition->type == kSubtableField) return kOutOfRange;
    // A line may do without a value, but not when it names a type that gives none.
    if (type != kNoValue && line.value.kind == Value::kNothing) return kOutOfRange;
    block.lines.push_back(std::move(line));
  }
  // Texts too long for their line come last and replace what stood there. One that belongs to no
  // line, or to a line without a text, is passed over.
  for (const LongQueryText& text : ReadLongTexts(ways))
    if (text.line < block.lines.size() && block.lines[text.line].value.kind == Value::kText)
      block.lines[text.line].value.text = text.text;
  return ways.Ok() ? kDone : kMalformed;
}

bool Matches(const QueryLine& line, const Value& value) {
  if (value.kind == Value::kBytes) return false;
  if (!AreComparable(value, line.value)) {
    // Somebody may look for a number in a text field.
    if (value.kind != Value::kText || line.value.kind == Value::kNothing) return false;
    // The wanted number is turned into text, and as both are texts then, the second call doesn't
    // come here again. The other way round, a text sought in a number field matches nothing, not
    // even with "not equal".
    QueryLine inText = line;
    inText.value = ConvertValue(line.value, kTextField);
    return Matches(inText, value);
  }
  // As in formulas, what is no number equals nothing, and lies nowhere.
  if (value.IsNumber() && (std::isnan(value.Number()) || std::isnan(line.value.Number())))
    return line.comparison == kIsNotEqual || line.comparison == kContainsNot;
  if (value.kind == Value::kText) return MatchesText(line, value.text);
  const int order = Compare(value, line);
  switch (line.comparison) {
    case kIsEqual:
    case kContains: return order == 0;  // the line may have been one for a text
    case kIsNotEqual:
    case kContainsNot: return order != 0;
    case kIsGreater: return order > 0;
    case kIsGreaterOrEqual: return order >= 0;
    case kIsLess: return order < 0;
    case kIsLessOrEqual: return order <= 0;
    default: return false;
  }
}

RecordSet FindRecords(SessionRecords& records, const QueryBlock& query,
                      const std::vector<int32_t>* within, int32_t limit, Progress& progress) {
  // The code below looks at the first line without asking whether there is one.
  if (query.lines.empty()) return {};
  std::vector<Condition> conditions;
  conditions.reserve(query.lines.size());
  for (const QueryLine& line : query.lines)
    conditions.emplace_back(records, query.table, line, progress);

  auto candidates = CandidatesOf(records, query, conditions);
  // With several lines the candidates of one say nothing about the others, so only a single
  // condition can be settled.
  const bool areSettled =
      candidates && conditions.size() == 1 && conditions[0].IsSettledByCandidates(records);
  if (within) {
    const RecordSet inside = MakeSet(*within);
    candidates = candidates ? Intersection(*candidates, inside) : inside;
  }
  // No record is read here. Confining the candidates to `within` has left them settled, and as the
  // set is ascending, the limit keeps the lowest numbers.
  if (areSettled) {
    if (limit > 0 && candidates->size() > size_t(limit)) candidates->resize(size_t(limit));
    return *std::move(candidates);
  }
  RecordSet found;
  for (const int32_t number : candidates ? *candidates : records.All(query.table)) {
    const std::string_view record = records.View(query.table, number);
    // A candidate may have no record to look at.
    if (record.empty()) continue;
    bool isFound = StartOf(query.lines[0].conjunction);
    for (size_t i = 0; i < conditions.size(); ++i)
      isFound = Combine(query.lines[i].conjunction, isFound, conditions[i].Holds(number, record));
    if (isFound) found.push_back(number);
    // The limit counts what was found, not what was read. After a stop the part found so far is
    // returned, so the caller has to ask whether the work was stopped. The record's view is used
    // up before Advance, in which other sessions may run.
    if (!progress.Advance() || (limit > 0 && found.size() >= size_t(limit))) break;
  }
  return found;
}

std::vector<int32_t> SortRecords(SessionRecords& records, const QueryBlock& keys,
                                 const std::vector<int32_t>& given, Progress& progress) {
  if (auto sorted = SortByIndex(records, keys, given)) return *std::move(sorted);
  std::vector<FieldSource> sources;
  for (const QueryLine& line : keys.lines)
    sources.emplace_back(records, progress, keys.table, line.table, line.field);
  // Case counts when all keys are equal without it, and traces of a calculation don't: else what
  // belongs together by the first key would be torn apart by the second one.
  const size_t width = sources.size();
  // With three keys, the second key of the record at place 2 lies at 2 * 3 + 1 = 7. The letters
  // stay empty when there is only one key.
  std::vector<std::string> letters(width > 1 ? given.size() * width : 0),
      values(given.size() * width);  // the keys of each record side by side
  // Records are read by number, but their keys are stored by place, so the given order isn't lost.
  for (const size_t place : PlacesByNumber(given)) {
    for (size_t i = 0; i < width; ++i) {
      // A key without a definition gives each record the same empty value and so doesn't affect
      // the order.
      Value value = sources[i].Definition() ? sources[i].ValueFor(given[place]) : Value();
      if (width > 1) value.real = MeantNumber(value.real);
      values[place * width + i] = value.SortKey();
      if (width > 1)
        letters[place * width + i] =
            value.kind == Value::kText ? TextGroupKey(value.text) : value.Key();
    }
    // Half of the keys would give a wrong order, so after a stop the records go back as they came.
    if (!progress.Advance()) return given;
  }
  // The first key that differs decides, and each key has its own direction.
  const auto compare = [&](const std::vector<std::string>& all, size_t a, size_t b) {
    for (size_t i = 0; i < width; ++i)
      if (const int difference = all[a * width + i].compare(all[b * width + i]); difference != 0)
        return keys.lines[i].comparison == kSortDown ? -difference : difference;
    return 0;
  };
  // Most records differ in the beginning of the first key, and numbers compare faster.
  struct Row {
    uint64_t beginning;
    size_t place;
  };
  std::vector<Row> rows;
  rows.reserve(given.size());
  for (size_t place = 0; place < given.size(); ++place) {
    // It must come from the same list that is compared first below, else the short comparison
    // could contradict the long one.
    const uint64_t beginning =
        width > 0 ? BeginningOf((width > 1 ? letters : values)[place * width]) : 0;
    // Inverting all bits reverses the order of the beginnings, as a key that is sorted down needs.
    const bool isDown = width > 0 && keys.lines[0].comparison == kSortDown;
    rows.push_back({isDown ? ~beginning : beginning, place});
  }
  // All keys are compared without case before case counts in any of them. Thus "anna" and "Anna"
  // stay together and are ordered by the second key; only when that is equal, too, does the case
  // decide. The sort is stable, so complete equals keep the given order.
  std::ranges::stable_sort(rows, [&](const Row& a, const Row& b) {
    if (a.beginning != b.beginning) return a.beginning < b.beginning;
    const int difference = letters.empty() ? 0 : compare(letters, a.place, b.place);
    return (difference != 0 ? difference : compare(values, a.place, b.place)) < 0;
  });
  std::vector<int32_t> sorted;
  sorted.reserve(given.size());
  for (const Row& row : rows) sorted.push_back(given[row.place]);
  return sorted;
}

}  // namespace zv::server
