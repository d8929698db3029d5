/*
 * Sets the limits for reading one XML document and decides where its parts may come from.
 * ParserPolicy counts levels and characters as the parser reports them and throws
 * BeyondParserLimits when there are too many; its BoundedMemory, which the parser allocates from,
 * throws the library's OutOfMemoryException instead. PartsResolver answers requests for external
 * parts from files within the given folders, and with an empty part otherwise. NewInputSource()
 * wraps a document that is already in memory.
 */
#include "shell/base/parser_policy.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <xercesc/framework/MemBufInputSource.hpp>
#include <xercesc/framework/MemoryManager.hpp>
#include <xercesc/util/OutOfMemoryException.hpp>
#include <xercesc/util/PlatformUtils.hpp>
#include <xercesc/util/SecurityManager.hpp>
#include <xercesc/util/XMLEntityResolver.hpp>
#include <xercesc/util/XMLResourceIdentifier.hpp>

#include "platform/files/whole_file.h"
#include "toolbox/core/string.h"

namespace zv {

void StartXmlLibrary() {
  // The static value makes the library start once, however often this is called. It has to run
  // before other objects of the library are made.
  static const bool isStarted = [] {
    xercesc::XMLPlatformUtils::Initialize();
    return true;
  }();
  (void)isStarted;
}

// Bounds what the parser holds, and, since its entities take a reader each, how often they can be
// used where the library doesn't count: in document types. What the library forgets when it stops
// in the middle is freed with this.
class ParserPolicy::BoundedMemory final : public xercesc::MemoryManager {
 public:
  // fRoom is what may be held at one time, fTurnover what may be asked for in total. With 1,000
  // bytes of document and 1,000,000 characters of added text the room is 64,000 + 6,000,000 =
  // 6,064,000 bytes.
  BoundedMemory(size_t documentBytes, size_t addedText)
      : fRoom(64 * documentBytes + 6 * addedText),
        fTurnover((size_t{64} << 30) + 4096 * documentBytes) {}
  ~BoundedMemory() override {
    // Spare blocks are no longer in the ring of used ones, so the two are freed separately and
    // none twice.
    for (Block* block : fSpare) std::free(block);
    while (fUsed.next != &fUsed) {
      Block* block = fUsed.next;
      TakeOut(*block);
      std::free(block);
    }
  }

  void* allocate(XMLSize_t size) override {
    // Tested before anything is changed, so a refused request leaves the counts as they were.
    if (size > fRoom || size > fTurnover) throw xercesc::OutOfMemoryException();
    Block* block = TakeSpare(size);
    if (!block) block = static_cast<Block*>(std::malloc(size + sizeof(Block)));
    if (!block) throw xercesc::OutOfMemoryException();
    *block = {&fUsed, fUsed.next, size};
    fUsed.next->previous = block;
    fUsed.next = block;
    fRoom -= size;
    // Never given back by deallocate(), and also charged for a spare block. This is what ends a
    // parse that takes and returns buffers endlessly without holding much.
    fTurnover -= size;
    // The caller gets the bytes behind the header; deallocate() steps back over it. Block has the
    // strictest alignment, so these bytes have it too.
    return block + 1;
  }
  void deallocate(void* bytes) override {
    if (!bytes) return;
    Block* block = static_cast<Block*>(bytes) - 1;
    TakeOut(*block);
    // Given back even when the block is kept as a spare, so spares don't count as held.
    fRoom += block->size;
    if (block->size < kLarge) return std::free(block);
    fSpare.push_back(block);
    if (fSpare.size() <= kMostSpare) return;
    // The oldest spare goes first, so that sizes no longer in use don't fill the places.
    std::free(fSpare.front());
    fSpare.erase(fSpare.begin());
  }
  // Exceptions take their memory from the library's common manager, so that one can still be made
  // when the room here is used up.
  xercesc::MemoryManager* getExceptionMemoryManager() override {
    return xercesc::XMLPlatformUtils::fgMemoryManager;
  }

  // Half of the largest number, so that deallocate() can add to fRoom without overflow.
  void Lift() { fRoom = fTurnover = SIZE_MAX / 2; }

 private:
  struct alignas(std::max_align_t) Block {
    Block* previous;
    Block* next;
    size_t size;
  };
  // The buffers of readers come and go with every entity.
  static constexpr size_t kLarge = 4096, kMostSpare = 8;

  // Works without tests for null because the blocks form a ring that is closed by fUsed.
  static void TakeOut(const Block& block) {
    block.previous->next = block.next;
    block.next->previous = block.previous;
  }
  Block* TakeSpare(size_t size) {
    // Only a block of exactly this size fits, since its size is what deallocate() gives back to
    // the room.
    const auto found = std::ranges::find(fSpare, size, &Block::size);
    if (found == fSpare.end()) return nullptr;
    Block* block = *found;
    fSpare.erase(found);
    return block;
  }

  size_t fRoom, fTurnover;
  // A head without bytes of its own. It points to itself while nothing is in use, which is how the
  // destructor knows the end.
  Block fUsed{&fUsed, &fUsed, 0};
  std::vector<Block*> fSpare;
};

// In UTF-8 a text has no more UTF-16 units than bytes, so the document's own text can't use up
// what is meant for entities: 1,000 bytes and an addedText of 500 allow 1,500 characters.
ParserPolicy::ParserPolicy(size_t documentBytes, const ParserLimits& limits)
    : fLimits(limits), fTextLeft(limits.addedText + static_cast<int64_t>(documentBytes)) {
  StartXmlLibrary();
  fMemory = std::make_unique<BoundedMemory>(documentBytes, limits.addedText);
  fExpansions = std::make_unique<xercesc::SecurityManager>();
  fExpansions->setEntityExpansionLimit(static_cast<XMLSize_t>(limits.expansions));
}

ParserPolicy::~ParserPolicy() = default;

xercesc::MemoryManager* ParserPolicy::Memory() const { return fMemory.get(); }

void ParserPolicy::EnterElement() {
  // With levels at 2, the second level still passes and the third throws.
  if (++fLevel > fLimits.levels) throw BeyondParserLimits();
}

void ParserPolicy::AddText(size_t characters) {
  fTextLeft -= static_cast<int64_t>(characters);
  if (fTextLeft < 0) throw BeyondParserLimits();
}

void ParserPolicy::LiftMemoryLimit() { fMemory->Lift(); }

namespace {

namespace fs = std::filesystem;

std::string Utf8Of(const XMLCh* text) {
  return text ? std::string(
                    std::string_view(ByteView(VText(std::u16string_view(text)), kUtf8CharSet)))
              : std::string();
}

std::u16string Utf16Of(const std::string& text) {
  return std::u16string(VText(text, kUtf8CharSet).GetView());
}

// Of a path, or a "file:" address.
fs::path PathOfSystemId(const std::string& id) {
  // An address of another kind gives an empty path, which LocalPath() takes as nothing to read.
  if (id.starts_with("file:")) return PathOfFileAddress(id);
  const bool isOtherAddress = id.find("://") != id.npos;
  return isOtherAddress ? fs::path() : fs::path(id);
}

// The file has to be canonical already, as the folder is made here. Whole names are compared, not
// characters: "/data/parts2/x" doesn't lie within "/data/parts". A folder that can't be found
// holds nothing.
bool LiesWithin(const fs::path& file, const std::string& folder) {
  if (folder.empty()) return false;
  std::error_code error;
  const fs::path top = fs::canonical(folder, error);
  if (error) return false;
  return std::mismatch(top.begin(), top.end(), file.begin(), file.end()).first == top.end();
}

class PartsResolver final : public xercesc::XMLEntityResolver {
 public:
  explicit PartsResolver(std::vector<std::string> folders) : fFolders(std::move(folders)) {}

  xercesc::InputSource* resolveEntity(xercesc::XMLResourceIdentifier* part) override {
    const std::string id = Utf8Of(part->getSystemId());
    const fs::path path = LocalPath(id, Utf8Of(part->getBaseURI()));
    std::string bytes;
    // A part that may not or can't be read becomes an empty one. Null would make the library look
    // for it by itself.
    if (!path.empty() && ReadWholeFile(path.string(), &bytes) != 0) bytes.clear();
    auto* copy = new XMLByte[bytes.size() + 1];
    std::ranges::copy(bytes, copy);
    // The source takes over the copy and frees it. The real path becomes its id, from which
    // relative ids inside the part are resolved.
    return new xercesc::MemBufInputSource(copy, bytes.size(),
                                          Utf16Of(path.empty() ? id : path.string()).c_str(), true);
  }

 private:
  fs::path LocalPath(const std::string& id, const std::string& base) const {
    fs::path path = PathOfSystemId(id);
    if (path.empty()) return {};
    // Relative to the file that names it: "parts/a.ent" in "/docs/main.xml" is
    // "/docs/parts/a.ent".
    if (path.is_relative()) path = PathOfSystemId(base).parent_path() / path;
    std::error_code error;
    // Resolves links and ".." before the comparison with the folders; otherwise a path could begin
    // in one of them and end elsewhere. It fails for a file that doesn't exist.
    path = fs::canonical(path, error);
    const bool mayBeRead =
        !error && fs::is_regular_file(path, error) &&
        std::ranges::any_of(fFolders, [&](const auto& folder) { return LiesWithin(path, folder); });
    return mayBeRead ? path : fs::path();
  }

  const std::vector<std::string> fFolders;
};

}  // namespace

std::string PathOfFileAddress(std::string address) {
  for (const std::string_view start : {"file://localhost/", "file:///", "file:/"}) {
    if (!address.starts_with(start)) continue;
    address.erase(0, start.size() - 1);
    break;
  }
  std::string path;
  for (size_t i = 0; i < address.size(); ++i) {
    // At the end of the text there are fewer than two digits, and the "%" stays as it is. The test
    // for digits also keeps std::stoi() from throwing.
    const std::string digits = address.substr(i + 1, 2);
    const bool isEscape = address[i] == '%' && digits.size() == 2 &&
                          digits.find_first_not_of("0123456789abcdefABCDEF") == digits.npos;
    path += isEscape ? static_cast<char>(std::stoi(digits, nullptr, 16)) : address[i];
    if (isEscape) i += 2;
  }
  return path;
}

// Without folders no file is read, and each part comes out empty.
std::unique_ptr<xercesc::XMLEntityResolver> NewPartsResolver(std::vector<std::string> folders) {
  return std::make_unique<PartsResolver>(std::move(folders));
}

// The caller owns the source, which points to the bytes of the input without copying them. The
// path serves as its id and so as the base for relative parts.
xercesc::InputSource* NewInputSource(const XmlInput& input) {
  auto* source =
      new xercesc::MemBufInputSource(reinterpret_cast<const XMLByte*>(input.bytes.data()),
                                     input.bytes.size(), Utf16Of(input.path).c_str());
  // Set on the source, this takes precedence over the encoding that the document declares.
  if (input.isUtf8) source->setEncoding(u"UTF-8");
  return source;
}

}  // namespace zv
