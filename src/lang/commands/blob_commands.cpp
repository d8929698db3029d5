/*
 * Reads and writes values inside BLOBs, changes their size and content, compresses them, and
 * exchanges them with documents. Writers build their bytes apart and give them to WriteBytes,
 * which places them in the target through a BlobEdit. Readers take a view of the BLOB, check the
 * offset against its size and move the offset variable on after success, so that calls can follow
 * one another. Most commands set OK to false at the start and to true at the end, so an early
 * return means failure.
 */
#include "lang/commands/blob_commands.h"

#include <algorithm>
#include <bit>
#include <optional>

#include "lang/commands/language_documents.h"
#include "lang/commands/list_commands.h"
#include "lang/interp/process/array_element.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/run/bytes_args.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/target_args.h"
#include "platform/base/bytes.h"
#include "resources/lang/blob_commands.h"
#include "toolbox/core/handle_buffer.h"
#include "toolbox/system/archive/blob_container.h"
#include "users/access/users_document.h"

namespace zv {
namespace {

constexpr int16_t kDocumentNotRead = 75, kDocumentNotWritten = 76, kNotWritten = 105,
                  kNotRead = 116;
constexpr int16_t kBadOffsetError = -111;

std::string_view BytesOf(Handle blob) {
  // The view points into the handle's memory, so it mustn't be used after the BLOB is resized or
  // replaced. No BLOB gives an empty view.
  return blob ? std::string_view(*blob, static_cast<size_t>(GetHandleSize(blob)))
              : std::string_view();
}

// Changing a BLOB: it is made when the target has none, and its own bytes change in place.
class BlobEdit {
 public:
  // fBlob is either the argument's own handle or the new empty one that fNew owns. If not even
  // that could be made it is null: Size is then 0 and Resize fails, so callers go on to Bytes only
  // after a successful Resize.
  BlobEdit(const CommandParams& params, int n) : fParams(params), fArgument(n) {
    fBlob = GetArgumentBlob(params, n);
    if (!fBlob) fBlob = (fNew = OwnedHandle(NewHandle(0))).get();
  }

  int64_t Size() const { return fBlob ? GetHandleSize(fBlob) : 0; }
  char* Bytes() const { return *fBlob; }  // good until the next Resize
  // New bytes are 0. False: there is no memory for them, and nothing changed.
  bool Resize(int64_t size) {
    const int64_t before = Size();
    // Handles have 32-bit sizes, so a larger one is refused before the cast could cut it. Callers
    // see to it that the size isn't negative.
    if (!fBlob || size > INT32_MAX) return false;
    SetHandleSize(fBlob, static_cast<int32_t>(size));
    if (MemError() != 0) return false;
    if (size > before) std::fill(*fBlob + before, *fBlob + size, '\0');
    return true;
  }
  // Tells by OK whether the target has it.
  void Store() {
    // Noted first, because the move empties fNew. From then on the argument has the handle.
    const bool isNew = fNew != nullptr;
    if (isNew) AssignBlobToArgument(fParams, fArgument, std::move(fNew));
    SetOK(isNew || StoreBlobInArgument(fParams, fArgument));
  }

 private:
  const CommandParams& fParams;
  const int fArgument;
  OwnedHandle fNew;
  Handle fBlob;
};

// Offsets stand in variables, which move on behind what was written or read.

int64_t ArgOffset(const CommandParams& params, int n) {
  // A missing offset counts as 0, the start of the BLOB.
  return HasArg(params, n) ? ValueToLongint(GetArgumentValue(params, n)) : 0;
}
void SetArgOffset(const CommandParams& params, int n, int64_t offset) {
  if (HasArg(params, n)) SetArgumentLongint(params, n, static_cast<int32_t>(offset));
}

// Into the BLOB in argument 2: at its end, at an offset, or in place of all that it has.
void WriteBytes(const CommandParams& params, std::string_view bytes, int placeArgument) {
  SetOK(false);
  // The star may stand in place of the offset, or already as argument 3 when the format before it
  // is left out.
  const bool appends = HasStar(params, placeArgument) || HasStar(params, 3);
  const bool hasOffset = !appends && HasArg(params, placeArgument);
  const int64_t offset = hasOffset ? ArgOffset(params, placeArgument) : 0;
  if (offset < 0) return ReportError(kNotWritten, kBadOffsetError);

  // The bytes have to lie outside the target, whose memory may move when it grows. The callers
  // build them in a ByteWriter or an HBuf.
  BlobEdit blob(params, 2);
  const int64_t before = blob.Size();
  const int64_t start = appends ? before : offset;
  const int64_t end = start + std::ssize(bytes);
  // With 4 bytes for a BLOB of 10, appending starts at 10 and makes it 14 long. Offset 8 ends at
  // 12, which becomes the size, and offset 2 ends at 6 but keeps the size of 10. Without a place
  // the bytes start at 0 and the size becomes 4, so the old rest is gone.
  if (!blob.Resize(hasOffset ? std::max(end, before) : end))
    return ReportError(kNotWritten, kMemoryFull);
  std::ranges::copy(bytes, blob.Bytes() + start);
  blob.Store();
  if (hasOffset) SetArgOffset(params, placeArgument, end);
}

// Of the BLOB in argument 1. Nothing: they aren't all there.
std::optional<std::string> ReadBytes(const CommandParams& params, int64_t count) {
  constexpr int kOffset = 3;
  SetOK(false);
  const std::string_view bytes = BytesOf(GetArgumentBlob(params, 1));
  // An empty or missing BLOB gives nothing without reporting an error, and OK stays false.
  if (bytes.empty()) return std::nullopt;
  const int64_t offset = ArgOffset(params, kOffset);
  // The sum is formed in 64 bits and can't overflow. In a BLOB of 10 bytes, 4 bytes at offset 6
  // end at 10 and are read, but at offset 7 they would end at 11 and are refused, with the offset
  // unchanged.
  if (offset < 0 || offset + count > std::ssize(bytes)) {
    ReportError(kNotRead, kBadOffsetError);
    return std::nullopt;
  }
  std::string read(bytes.substr(static_cast<size_t>(offset), static_cast<size_t>(count)));
  SetArgOffset(params, kOffset, offset + count);
  SetOK(true);
  return read;
}

// --- Numbers ---

std::endian ArgOrder(const CommandParams& params, int n) {
  constexpr int32_t kLowestFirst = 2;
  // Any number other than 2, and so any unknown one, means the highest byte first.
  return ArgLongint(params, n) == kLowestFirst ? std::endian::little : std::endian::big;
}

void WriteInteger(CommandParams& params) {
  ByteWriter bytes(ArgOrder(params, 3));
  // Only the low 16 bits are kept: 65537 is written as 1. ReadInteger takes them with their sign,
  // so 65535 comes back as -1.
  bytes.U16(static_cast<uint16_t>(ArgLongint(params, 1)));
  WriteBytes(params, bytes.View(), 4);
}

void WriteLongint(CommandParams& params) {
  ByteWriter bytes(ArgOrder(params, 3));
  bytes.U32(static_cast<uint32_t>(ArgLongint(params, 1)));
  WriteBytes(params, bytes.View(), 4);
}

void ReadInteger(CommandParams& params) {
  const std::string bytes = ReadBytes(params, 2).value_or("");
  SetResultNumber(params, ByteReader(bytes, ArgOrder(params, 2)).S16());
}

void ReadLongint(CommandParams& params) {
  const std::string bytes = ReadBytes(params, 4).value_or("");
  SetResultNumber(params, ByteReader(bytes, ArgOrder(params, 2)).S32());
}

enum RealFormat : int32_t { kExtendedReal = 1, kReversedReal = 3 };

void WriteReal(CommandParams& params) {
  const double real = ArgReal(params, 1);
  const int32_t format = ArgLongint(params, 3);
  ByteWriter bytes(format == kReversedReal ? std::endian::little : std::endian::big);
  // The extended form takes 10 bytes, the others 8. The reversed form has the lowest byte first,
  // and an unknown format is written like the plain one with the highest first.
  if (format == kExtendedReal) {
    uint8_t extended[10];
    ZvExtendedFromReal(extended, real);
    bytes.Bytes(extended, sizeof extended);
  } else {
    bytes.F64(real);
  }
  WriteBytes(params, bytes.View(), 4);
}

void ReadReal(CommandParams& params) {
  const int32_t format = ArgLongint(params, 2);
  const std::string bytes = ReadBytes(params, format == kExtendedReal ? 10 : 8).value_or("");
  const std::endian order = format == kReversedReal ? std::endian::little : std::endian::big;
  // Nothing read has to be caught first, since the conversion from the extended form takes 10
  // bytes through a bare pointer.
  SetResultNumber(params, bytes.empty() ? 0
                          : format == kExtendedReal
                              ? ZvRealFromExtended(reinterpret_cast<const uint8_t*>(bytes.data()))
                              : ByteReader(bytes, order).F64());
}

// --- Texts ---

enum TextFormat : int32_t { kZeroTerminated = 0, kShortLength = 1, kLongLength = 2, kBareText = 3 };
constexpr int64_t kLongestText = 32000;

void WriteText(CommandParams& params) {
  SetOK(false);
  std::string_view text = ArgText(params, 1);
  ByteWriter bytes;
  // The text abc becomes 4 bytes with a final 0, 4 with a length byte before it, 5 with a length
  // of two bytes, and 3 when bare. An unknown format is written bare.
  switch (ArgLongint(params, 3)) {
    case kZeroTerminated:
      bytes.Bytes(text);
      bytes.U8(0);
      break;
    // The length byte can't tell more than 255, so the text is cut to that.
    case kShortLength: bytes.PString(text.substr(0, 255)); break;
    case kLongLength: bytes.U16(static_cast<uint16_t>(text.size())); [[fallthrough]];
    default: bytes.Bytes(text);
  }
  WriteBytes(params, bytes.View(), 4);
}

void ReadText(CommandParams& params) {
  constexpr int kOffset = 3, kLength = 4;
  SetOK(false);
  SetResultText(params, {});
  const std::string_view bytes = BytesOf(GetArgumentBlob(params, 1));
  int64_t offset = ArgOffset(params, kOffset);
  // An offset just at the end is allowed and gives an empty text with OK true.
  if (offset < 0 || offset > std::ssize(bytes)) return;
  std::string_view rest = bytes.substr(static_cast<size_t>(offset));
  ByteReader reader(rest);
  int64_t length = 0;
  size_t ending = 0;
  switch (ArgLongint(params, 2)) {
    case kZeroTerminated: {
      const size_t end = rest.find('\0');
      // Is 1 if there is a final 0 to step over. Without one, the text is the whole rest.
      ending = end != rest.npos;
      length = std::ssize(rest.substr(0, end));
      break;
    }
    case kShortLength: length = reader.U8(); break;
    case kLongLength: length = rest.size() < 2 ? 0 : reader.S16(); break;
    case kBareText:
      length = HasArg(params, kLength) ? ArgLongint(params, kLength) : std::ssize(rest);
      break;
  }
  // The bytes of the length that the reader has passed: 1 or 2 for the forms with a length, 0 for
  // the others. If the length couldn't be read, nothing is skipped.
  const size_t start = reader.Ok() ? reader.Position() : 0;
  rest.remove_prefix(start);
  // A negative length becomes 0, and a length beyond the end stops at the end. No more than 32000
  // bytes are taken at once.
  const auto size = static_cast<size_t>(
      std::clamp<int64_t>(length, 0, std::min(std::ssize(rest), std::ptrdiff_t{kLongestText})));
  SetResultText(params, rest.substr(0, size));
  // The final 0 is passed only when the text was taken whole. Of 40000 bytes and a 0, the first
  // call takes 32000 and moves on by as much. The next takes the other 8000 and moves on by 8001,
  // behind the 0.
  const bool passesEnding = ending && std::ssize(rest.substr(0, size)) == length;
  SetArgOffset(params, kOffset,
               offset + static_cast<int64_t>(start + size + (passesEnding ? 1 : 0)));
  SetOK(true);
}

// --- Variables ---

constexpr int32_t kVariableTag = static_cast<int32_t>("BLVR"_4),
                  kSwappedTag = static_cast<int32_t>("RVLB"_4);

void WriteVariable(CommandParams& params) {
  SetOK(false);
  HBuf record;
  HBufInit(record, false);
  HBufAppendLong(record, kVariableTag);
  const OwnedValue value = GetArgumentValue(params, 1);
  if (value.type == kZvArray2D) return RaiseError(params, kWrongArgumentError);  // has no such form
  if (const OSErr error = HBufPutValue(record, value)) return ReportError(kNotWritten, error);
  // Of pointers and 8-byte integers, for instance, only the type can be kept.
  constexpr int32_t kBareType = sizeof kVariableTag + 1;
  // The tag has 4 bytes and the type 1, so a record of 5 holds no content. That is right for an
  // undefined value, while for another type the content would be lost unnoticed.
  if (HBufLength(record) == kBareType && value.type != kZvUndefined)
    return RaiseError(params, kWrongArgumentError);
  WriteBytes(params, {HBufLockedData(record), static_cast<size_t>(HBufLength(record))}, 3);
}

void ReadVariable(CommandParams& params) {
  constexpr int kOffset = 3;
  SetOK(false);
  const Handle blob = GetArgumentBlob(params, 1);
  const int64_t offset = ArgOffset(params, kOffset);
  if (!blob || offset < 0 || offset > GetHandleSize(blob)) return;
  HBuf record;
  HBufInitReader(record, false, blob, static_cast<int32_t>(offset));
  OSErr error = 0;
  const int32_t tag = HBufGetLong(record, error);
  // The tag with its bytes reversed shows that the record was written in the other byte order. The
  // numbers behind it are then swapped as they are read.
  if (error || (tag != kVariableTag && tag != kSwappedTag)) return;
  HBufSetSwap(record, tag == kSwappedTag);
  OwnedValue value;
  if (HBufGetValue(record, value) != 0) return;
  // Counted from the start of the BLOB, so the offset isn't added again. It is taken before the
  // value is stored, because argument 2 may name the variable that holds the BLOB.
  const int32_t end = HBufReadPos(record);
  // If the target can't take the type, the offset stays, and the same record can be read again
  // into another variable.
  if (!TrySetArgumentValue(params, 2, std::move(value)))
    return RaiseError(params, kDeclaredOtherwiseError);
  SetArgOffset(params, kOffset, end);
  SetOK(true);
}

// Lists: the tag, then the list as choice lists are stored.
constexpr uint32_t kListTag = "BLLS"_4, kSwappedListTag = "SLLB"_4;

void WriteList(CommandParams& params) {
  SetOK(false);
  HList* list = ArgList(params, 1);
  if (!list) return;
  ByteWriter record;
  record.U32(kListTag);
  WriteStoredList(record, ChoicesOfList(*list));
  WriteBytes(params, record.View(), 3);
}

void ReadList(CommandParams& params) {
  SetOK(false);
  SetResultNumber(params, 0);
  const std::string_view bytes = BytesOf(GetArgumentBlob(params, 1));
  const int64_t offset = ArgOffset(params, 2);
  if (offset < 0 || offset >= std::ssize(bytes)) return;
  ByteReader record(bytes.substr(static_cast<size_t>(offset)));
  const uint32_t tag = record.U32();
  if (tag != kListTag && tag != kSwappedListTag) return;
  const ChoiceList choices = ReadStoredList(record);
  // A list that is cut off gives 0, with the offset unchanged.
  if (!record.Ok()) return;
  // The record began at the offset, so its position is added to it.
  SetArgOffset(params, 2, offset + static_cast<int64_t>(record.Position()));
  SetResultLongint(params, AddrToRef(ListOfChoices(choices).release()));  // the method's
  SetOK(true);
}

// --- Runs of bytes ---

void BlobSize(CommandParams& params) {
  SetResultNumber(params, static_cast<double>(BytesOf(GetArgumentBlob(params, 1)).size()));
}

void SetBlobSize(CommandParams& params) {
  SetOK(false);
  BlobEdit blob(params, 1);
  const int64_t before = blob.Size(), size = ArgLongint(params, 2);
  if (size < 0 || !blob.Resize(size)) return ReportError(kNotWritten, kMemoryFull);
  // Resize has filled the new bytes with 0. They now get the low byte of argument 3, and those
  // from before are untouched.
  if (size > before)
    std::fill(blob.Bytes() + before, blob.Bytes() + size, static_cast<char>(ArgLongint(params, 3)));
  blob.Store();
}

void CopyBytes(CommandParams& params) {
  SetOK(false);
  const int64_t from = ArgLongint(params, 3), to = ArgLongint(params, 4),
                count = ArgLongint(params, 5);
  const std::string_view source = BytesOf(GetArgumentBlob(params, 1));
  // The source range has to lie wholly inside the BLOB. Otherwise nothing is copied, and only OK
  // tells it.
  if (count <= 0 || from < 0 || to < 0 || from + count > std::ssize(source)) return;
  // Of their own: the target may be the source.
  const std::string bytes(source.substr(static_cast<size_t>(from), static_cast<size_t>(count)));
  BlobEdit target(params, 2);
  // The target grows when the copy passes its end. With 4 bytes there, 3 bytes copied to 6 make it
  // 9 long, and bytes 4 and 5 in the gap are 0.
  if (!target.Resize(std::max(target.Size(), to + count)))
    return ReportError(kNotWritten, kMemoryFull);
  std::ranges::copy(bytes, target.Bytes() + to);
  target.Store();
}

void InsertBytes(CommandParams& params) {
  SetOK(false);
  const int64_t offset = ArgLongint(params, 2), count = ArgLongint(params, 3);
  if (count <= 0 || offset < 0) return;
  BlobEdit blob(params, 1);
  const int64_t before = blob.Size(), start = std::min(offset, before);
  // An offset behind the end widens the BLOB up to it first. With 5 bytes, 3 inserted at 2 make 8,
  // and bytes 2 to 4 move to 5 to 7. Inserted at 7 they make 10, nothing moves, and the filling
  // covers 5 to 9.
  if (!blob.Resize(std::max(offset, before) + count)) return ReportError(kNotWritten, kMemoryFull);
  char* const bytes = blob.Bytes();
  // Copied from the end, because the ranges may overlap and the bytes move up. From the front,
  // some would be overwritten before they were moved.
  std::copy_backward(bytes + start, bytes + before, bytes + blob.Size());
  std::fill(bytes + start, bytes + offset + count, static_cast<char>(ArgLongint(params, 4)));
  blob.Store();
}

void DeleteBytes(CommandParams& params) {
  SetOK(false);
  const int64_t offset = ArgLongint(params, 2);
  BlobEdit blob(params, 1);
  // Cut to what stands behind the offset. An offset at or behind the end leaves 0 or less, and the
  // command then ends with OK false.
  const int64_t count = std::min<int64_t>(ArgLongint(params, 3), blob.Size() - offset);
  if (offset < 0 || count <= 0) return;
  // The rest moves down, so copying from the front is right. Of 10 bytes with 4 deleted at 3,
  // bytes 7 to 9 move to 3 to 5, and the size becomes 6.
  std::copy(blob.Bytes() + offset + count, blob.Bytes() + blob.Size(), blob.Bytes() + offset);
  blob.Resize(blob.Size() - count);
  blob.Store();
}

// --- Compression ---

void Compress(CommandParams& params) {
  const Handle blob = GetArgumentBlob(params, 1);
  // Any method other than the fast one means the thorough one.
  const int16_t method = ArgInteger(params, 2) == kFastMethod ? kFastMethod : kThoroughMethod;
  // The handle is compressed in place, and storing it is tried only if that succeeded.
  const bool isDone = blob && CompressBlob(method, blob) > 0;
  SetOK(isDone && StoreBlobInArgument(params, 1));
}

void Expand(CommandParams& params) {
  constexpr int16_t kNotExpandableError = -10600;
  SetOK(false);
  const Handle blob = GetArgumentBlob(params, 1);
  const int32_t size = blob ? ExpandBlob(blob) : 0;
  // Only negative results down to kUnexpandableBlobChunk are reported. A lower one, like 0, ends
  // the command with just OK false.
  if (size < 0 && size >= kUnexpandableBlobChunk) return ReportError(kNotRead, kNotExpandableError);
  if (size <= 0) return;
  SetOK(StoreBlobInArgument(params, 1));
}

void CompressionState(CommandParams& params) {
  constexpr size_t kSmallestContainer = 29;
  const std::string_view bytes = BytesOf(GetArgumentBlob(params, 1));
  ByteReader head(bytes);
  // A shorter BLOB isn't taken for a container, whatever its first bytes are.
  const bool isMarked = bytes.size() >= kSmallestContainer && head.U32() == "JiVa"_4;
  const uint32_t method = isMarked ? head.U32() : 0;
  const int32_t number = method == "LZSS"_4   ? kThoroughMethod
                         : method == "LZ3a"_4 ? kFastMethod
                                              : 0;
  SetArgumentLongint(params, 2, number);
  // The reader stands behind mark and method here, so the next number is the size before
  // compression. A BLOB that isn't compressed, or by an unknown method, gives its present size
  // instead.
  if (HasArg(params, 3))
    SetArgumentLongint(params, 3, number ? head.S32() : static_cast<int32_t>(bytes.size()));
  if (HasArg(params, 4)) SetArgumentLongint(params, 4, static_cast<int32_t>(bytes.size()));
}

// --- Documents ---

void DocumentToBlob(CommandParams& params) {
  SetOK(false);
  const std::string_view path = ArgText(params, 1);
  FSSpec file;
  std::string bytes;
  OSErr error = FindDocument(path, file);
  // Each step runs only if those before it went well, so the first error is the one reported.
  if (!error) error = ReadDocument(file, bytes, HasStar(params, 3));
  OwnedHandle blob(error ? nullptr : NewHandleOf(bytes.data(), bytes.size()));
  if (!error && !blob) error = kMemoryFull;
  if (error) {
    // The target is emptied, so that bytes from an earlier document aren't taken for this one.
    EmptyVariableArgument(params, 2, kZvBlob);
    return ReportFileError(kDocumentNotRead, error, path);
  }
  AssignBlobToArgument(params, 2, std::move(blob));
  SetOK(true);
}

void BlobToDocument(CommandParams& params) {
  SetOK(false);
  const std::string_view path = ArgText(params, 1);
  const std::string_view bytes = BytesOf(GetArgumentBlob(params, 2));
  // Whether the document becomes private is decided by its content, not by the method.
  const DocumentFork fork{.isResourceFork = HasStar(params, 3), .isPrivate = HoldsUsers(bytes)};
  // An empty path is answered as not found and never reaches WriteDocument.
  const OSErr error = path.empty() ? kErrNotFound : WriteDocument(path, "BLOB"_4, bytes, fork);
  if (error) return ReportFileError(kDocumentNotWritten, error, path);
  SetOK(true);
}

}  // namespace

void InstallBlobCommands() {
  RegisterCommand(kBLOBSizeCommand, BlobSize);
  RegisterCommand(kSetBLOBSizeCommand, SetBlobSize);
  RegisterCommand(kIntegerToBLOBCommand, WriteInteger);
  RegisterCommand(kBLOBToIntegerCommand, ReadInteger);
  RegisterCommand(kLongintToBLOBCommand, WriteLongint);
  RegisterCommand(kBLOBToLongintCommand, ReadLongint);
  RegisterCommand(kRealToBLOBCommand, WriteReal);
  RegisterCommand(kBLOBToRealCommand, ReadReal);
  RegisterCommand(kTextToBLOBCommand, WriteText);
  RegisterCommand(kBLOBToTextCommand, ReadText);
  RegisterCommand(kListToBLOBCommand, WriteList);
  RegisterCommand(kBLOBToListCommand, ReadList);
  RegisterCommand(kVariableToBLOBCommand, WriteVariable);
  RegisterCommand(kBLOBToVariableCommand, ReadVariable);
  RegisterCommand(kCopyBytesCommand, CopyBytes);
  RegisterCommand(kInsertBytesCommand, InsertBytes);
  RegisterCommand(kDeleteBytesCommand, DeleteBytes);
  RegisterCommand(kCompressBLOBCommand, Compress);
  RegisterCommand(kExpandBLOBCommand, Expand);
  RegisterCommand(kCompressionStateCommand, CompressionState);
  RegisterCommand(kDocumentToBLOBCommand, DocumentToBlob);
  RegisterCommand(kBLOBToDocumentCommand, BlobToDocument);
}

}  // namespace zv
