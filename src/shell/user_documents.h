// What users keep in documents of the program's own: formulas, queries, tables of characters,
// labels.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string_view>

#include "platform/base/types.h"
#include "platform/files/file_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

// What a document had when somebody's work was read from it, or last stored there. Others may have
// it open, too.
class DocumentVersion {
 public:
  void Take(std::string_view bytes);
  // False: the document has other bytes now, and the user doesn't want to write over them.
  bool MayReplace(const FSSpec& file) const;

 private:
  std::optional<size_t> fHash;
};

struct UserDocument {
  OSType type = 0;
  int16_t readError = 0, writeError = 0;  // messages for a document that can't be read or written
  PView path = {};                        // none: the user chooses it
  bool isPrivate = false;                 // only its owner may read it
  DocumentVersion* version = nullptr;     // of the work that is read or stored
};

// `take` answers whether the bytes are such a document; if not, it leaves all
// as it was. False: the user cancelled, or was told what is wrong.
// `path` then tells which it was.
bool ReadUserDocument(const UserDocument& kind,
                      const std::function<bool(std::string_view bytes)>& take,
                      PStr<255>* path = nullptr);
// The same with the path by which a method names the document.
enum class NamedDocument : uint8_t { kRead, kMissing, kFailed };  // the last one: the user was told
NamedDocument ReadNamedDocument(const UserDocument& kind, PView path,
                                const std::function<bool(std::string_view bytes)>& take);
// `name` is offered, and becomes that of the document. One that is there stays as it is until the
// new one is complete.
bool WriteUserDocument(const UserDocument& kind, PStr<63>& name, std::string_view bytes,
                       PStr<255>* path = nullptr);

}  // namespace zv
