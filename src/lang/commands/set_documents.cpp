/*
 * Writes a named set to a document and reads one back into a table. Saving fetches the set,
 * refuses one with records of the open transaction, and writes the bytes that BytesOfSet lays out.
 * Loading refreshes the table, lets ReadSet fit the stored bits to its present number of records,
 * and stores the result under the given name. Both commands set OK to false before a document is
 * chosen, so leaving without one counts as failure.
 */
#include "lang/commands/set_documents.h"

#include "data/records/named_sets.h"
#include "data/records/selection.h"
#include "data/structure/tables.h"
#include "lang/commands/language_documents.h"
#include "lang/commands/table_args.h"
#include "lang/interp/process/document_choice.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/run/command_args.h"
#include "platform/base/bytes.h"
#include "resources/lang/set_documents.h"
#include "toolbox/core/bits.h"

namespace zv {
namespace {

constexpr OSType kSetDocument = "SETT"_4;
constexpr int16_t kSetNotRead = 31, kSetNotWritten = 32;
constexpr int16_t kNoLastingNumber = -10610;

// The record that was current, the number of bits, and the bits with one or two bytes more than
// they need.

std::string BytesOfSet(const NamedSet& set) {
  ByteWriter bytes;
  bytes.U32(static_cast<uint32_t>(set.currentRecord));
  bytes.U32(static_cast<uint32_t>(set.bitCount));
  RecordBits bits = set.bits;
  // Division rounds down before the 2 is added: 16 bits need 2 bytes and get 4, 17 bits need 3 and
  // get 4. ReadSet skips this surplus, since it computes the size from the count.
  bits.resize(static_cast<size_t>(set.bitCount) / 8 + 2);
  bytes.Bytes(bits.data(), bits.size());
  return std::string(bytes.View());
}

// The table may have grown or shrunk since. False: the document is no sound set.
bool ReadSet(std::string_view document, int16_t table, NamedSet& set) {
  ByteReader reader(document);
  set.currentRecord = reader.S32();
  const int32_t count = reader.S32();
  // Rounded up to whole bytes, so 9 bits take 2. The sum is made in 64 bits because a count near
  // the largest int32_t would overflow when 7 is added.
  const int64_t size = (int64_t{count} + 7) / 8;
  // Checked before the bytes are taken: a negative count or a document shorter than its count
  // promises is refused, and the caller gets false.
  if (count < 0 || !reader.Expect(size)) return false;
  const std::string_view bits = reader.Bytes(static_cast<size_t>(size));
  set.table = table;
  set.bits.assign(bits.begin(), bits.end());
  // Sized to the stored count first, and only then to the table's. With 100 stored records, 13
  // bytes hold 104 bits, and the last 4 stand for no record, even if the table now has 120.
  ResizeRecordBits(set.bits, count);
  set.bitCount = GetRecordsInTable(table);
  ResizeRecordBits(set.bits, set.bitCount);
  return true;
}

// A document can't name records that were created in the open transaction.
int16_t GetLastingSet(PView name, NamedSet& set) {
  NamedSet created;
  int16_t error = GetNamedSet(name, set);
  // Asked only when the set itself was found; a single bit in this second set is enough to refuse
  // the whole.
  if (error == 0) error = GetCreatedInSet(name, created);
  return error == 0 && CountBits(created.bits, created.bitCount) > 0 ? kNoLastingNumber : error;
}

void SaveSet(CommandParams& params) {
  SetOK(false);
  NamedSet set;
  const int16_t missing = GetLastingSet(GetValueText80(ArgValue(params, 1)), set);
  // Negative errors get a message here. A positive one ends the command without a message from
  // here, with OK false.
  if (missing < 0) ReportError(kSetNotWritten, missing);
  if (missing != 0) return;
  const auto document =
      ChooseNewDocument({.path = ArgText(params, 2), .type = kSetDocument}, kSetNotWritten);
  if (!document) return;
  const OSErr error = WriteDocument(document->path, kSetDocument, BytesOfSet(set));
  if (error) ReportFileError(kSetNotWritten, error, document->path);
  SetOK(error == 0);
}

OSErr LoadSetOfTable(PView name, int16_t table, const ChosenDocument& document) {
  std::string bytes;
  if (const OSErr error = ReadDocument(document.file, bytes)) return error;
  // Must come before ReadSet, which takes the length of the set from the table's number of
  // records.
  if (const int16_t error = RefreshRecordsInTable(table)) return error;
  NamedSet set{.name = name};
  // A document that is too short or has a negative count is reported like one that ended too
  // early. Nothing has been stored by then.
  if (!ReadSet(bytes, table, set)) return kErrEndOfFile;
  return StoreNamedSet(std::move(set));
}

void LoadSet(CommandParams& params) {
  const auto [table, next] = ArgLeadingTable(params);
  if (table == 0) return RaiseError(params, kNoTableError);
  SetOK(false);
  // The path follows the name, so both move by one when a table is given.
  const auto document =
      ChooseDocument({.path = ArgText(params, next + 1), .kind = kSetDocument}, kSetNotRead);
  if (!document) return;
  const PStr<80> name = GetValueText80(ArgValue(params, next));
  const OSErr error = LoadSetOfTable(name, table, *document);
  if (error) {
    NoteUnmade(name);  // an older one stays
    ReportFileError(kSetNotRead, error, document->path);
  }
  SetOK(error == 0);
}

}  // namespace

void InstallSetDocuments() {
  RegisterCommand(kSaveSetCommand, SaveSet);
  RegisterCommand(kLoadSetCommand, LoadSet);
}

}  // namespace zv
