// A document with parts of forms, and with the styles, tips, lists and pictures that they name. It
// is built like the structure of a database with one table, whose forms are its objects.
//
// It is worked on in a private copy. Each change replaces the document as a whole.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "data/pseudores/pseudo_res_file.h"
#include "design/common/object_parcel.h"
#include "net/protocol/structure_records.h"
#include "platform/base/undo_steps.h"
#include "toolbox/core/text_id.h"

namespace zv {

struct LibraryObject {
  PStr<31> name;
  int16_t id = 0;  // of its form
  std::vector<ObjectRef> parts;
  std::vector<StoredObjects::Luggage> fields;  // names of those that the parts show
  bool hasMethods = false;
};

enum class LibraryUse : uint8_t { kChange, kRead };  // without objects that have methods

class CObjectLibDoc {
 public:
  // An empty document, in place of one that is there, unless that is being changed.
  [[nodiscard]] static OSErr Create(const FSSpec& document);
  // Null: it can't be read.
  static std::unique_ptr<CObjectLibDoc> Open(const FSSpec& document, OSErr& error,
                                             LibraryUse use = LibraryUse::kChange);
  ~CObjectLibDoc();
  CObjectLibDoc(const CObjectLibDoc&) = delete;
  CObjectLibDoc& operator=(const CObjectLibDoc&) = delete;

  const FSSpec& GetDocument() const { return fDocument; }
  // Copies of a document under other names have the same; empty: it has none.
  const std::string& GetIdentity() const { return fIdentity; }
  // False: it is only read, or another program has it open for changes.
  bool IsWritable() const { return fLock >= 0; }

  const std::vector<LibraryObject>& GetObjects() const { return fObjects; }
  ObjectParcel Pack(const LibraryObject& object) const;
  OwnedHandle DrawPreview(const LibraryObject& object) const;  // 'PICT' data; null: nothing shows

  // Each answers 0 or an error, and then the document is as before. A new object is the last one.
  // All of them can be taken back. When somebody else has put another document in its place, that
  // one's objects are here afterwards, and only Add doesn't fail.
  [[nodiscard]] OSErr Add(const ObjectParcel& parcel);
  [[nodiscard]] OSErr Remove(int16_t id);
  [[nodiscard]] OSErr Rename(int16_t id, PView name);
  const UndoSteps& GetSteps() const { return fSteps; }
  [[nodiscard]] OSErr Undo();
  [[nodiscard]] OSErr Redo();

 private:
  class Step;

  explicit CObjectLibDoc(const FSSpec& document) : fDocument(document) {}

  [[nodiscard]] OSErr OpenCopy(std::string bytes);
  [[nodiscard]] OSErr Replace(std::string bytes);
  void CloseCopy();
  bool FollowDocument();
  void ReadObjects();
  void ReadForm(const FormRecord& entry);
  [[nodiscard]] OSErr AddForm(const ObjectParcel& parcel);
  [[nodiscard]] OSErr ChangeEntries(const std::function<OSErr(std::vector<FormRecord>&)>& change);
  void ForgetUnused(const std::vector<ObjectAsset>& candidates);
  template <class Change>
  OSErr Store(TextId name, const Change& change);

  const FSSpec fDocument;
  std::string fBytes;  // of the document, as it was read or stored last
  std::string fCopyPath;
  CPseudoResFile* fFile = nullptr;  // of the copy
  int fLock = -1;
  std::string fIdentity;
  int16_t fFormList = 0;  // id of the list of forms
  std::vector<LibraryObject> fObjects;
  UndoSteps fSteps;
  OSErr fStepError = 0;  // of the last one
};

}  // namespace zv
