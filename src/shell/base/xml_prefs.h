// Small XML documents whose values are addressed by slash paths: "/ClientLocal/RequestClientLog".
//
// A value is the text of an element. Writing makes the elements that a path lacks; a path whose
// first name isn't the document's root reaches nothing. "Name[3]" is the third element of a name.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "shell/base/xml_library.h"
#include "toolbox/core/array_kinds.h"
#include "toolbox/core/memory.h"

namespace zv {

class DomParser;
class VFile;

// A path on its way through a document.
class VXmlNodePath {
 public:
  VXmlNodePath(const char* path);
  VXmlNodePath(const VString& path);
  VXmlNodePath(std::u16string path) : fRest(std::move(path)) {}

  bool NextComponent(std::u16string& name);  // false: the path has ended
  bool IsAtEnd() const { return fRest.empty(); }
  bool IsSingleName() const { return fRest.find(u'/') == fRest.npos; }
  VXmlNodePath operator/(std::u16string_view name) const;

 private:
  std::u16string fRest;
};

// A record that takes one element, with a child element for each of its fields. Fields count from
// 1; the calls answer false for others.
class VXmlComplexNode : public VObject {
 public:
  VXmlComplexNode(const char* elementName, int32_t fieldCount)
      : fElementName(elementName), fFieldCount(fieldCount) {}

  const VText& GetElementName() const { return fElementName; }
  int32_t GetFieldCount() const { return fFieldCount; }

  virtual std::unique_ptr<VXmlComplexNode> NewNode() const = 0;  // empty, of the same kind
  virtual bool GetFieldName(int32_t field, VString& name) const = 0;
  virtual bool GetFieldValue(int32_t field, VString& value) const = 0;
  virtual bool SetFieldValue(int32_t field, const VString& value) = 0;

 private:
  VText fElementName;
  int32_t fFieldCount;
};
using XmlRecords = std::vector<std::unique_ptr<VXmlComplexNode>>;

// What XML can't hold is left out, lest the whole document be lost.
std::u16string StorableXmlText(std::u16string_view text);

class VXmlPrefs : public VObject {
 public:
  // The path of the namespace that a document made by writing gets: "/reserved/2004/clientlocal".
  explicit VXmlPrefs(std::string_view namespacePath = {});
  ~VXmlPrefs() override;
  VXmlPrefs(const VXmlPrefs&) = delete;
  VXmlPrefs& operator=(const VXmlPrefs&) = delete;

  // False, and the value is empty, when there is no such element or it doesn't hold such a value.
  bool GetString(const VXmlNodePath& path, VString& text) const;
  bool GetBoolean(const VXmlNodePath& path, bool& value) const;
  bool GetLong(const VXmlNodePath& path, int32_t& value) const;

  bool SetString(const VXmlNodePath& path, const VString& text);
  bool SetBoolean(const VXmlNodePath& path, bool value);
  bool SetLong(const VXmlNodePath& path, int32_t value);
  bool SetTimeValue(const VXmlNodePath& path, const VHour& time);

  // Lists: a count and numbered items below the path. What a longer list left behind stays. Reading
  // ends with false at a missing item.
  bool GetStringList(const VXmlNodePath& path, VArrayString& list) const;
  bool GetLongList(const VXmlNodePath& path, VArrayLong& list) const;
  bool GetDate(const VXmlNodePath& path, VArrayDate& list) const;
  bool GetTime(const VXmlNodePath& path, VArrayHour& list) const;
  bool SetStringList(const VXmlNodePath& path, const VArrayString& list);
  bool SetLongList(const VXmlNodePath& path, const VArrayLong& list);
  bool SetDate(const VXmlNodePath& path, const VArrayDate& list);
  bool SetTime(const VXmlNodePath& path, const VArrayHour& list);

  // Records. In a list, each is the next element of its name below the path.
  bool ReadComplexNode(const VXmlNodePath& path, VXmlComplexNode& record) const;
  bool ReadComplexNodes(const VXmlNodePath& path, const VXmlComplexNode& prototype,
                        XmlRecords& records) const;
  bool WriteComplexNode(const VXmlNodePath& path, const VXmlComplexNode& record);
  void WriteComplexNodes(const VXmlNodePath& path, const XmlRecords& records);

  // The one comment of an element, in front of what it holds.
  bool SetComment(const VXmlNodePath& path, const VString& text);

  // The node at a path that begins at `start`, or at the document element when it is null.
  // `appendNew` makes a new element of the last name even if there is one. An empty path leads
  // nowhere else. Null: there is none.
  xercesc::DOMNode* SelectNodes(xercesc::DOMNode* start, const VXmlNodePath& path, bool create,
                                bool appendNew);

  // Replace the document. Nothing is an empty document. False: see GetErrorText.
  bool Parse(std::string_view bytes);
  const VText& GetErrorText() const { return fErrorText; }
  // A document that stays its owner's, who attaches null before this object goes.
  bool AttachDocument(xercesc::DOMDocument* document);
  xercesc::DOMDocument* GetDocument() const { return fDocument; }  // null: empty
  void ReleaseDocument();

  // Writes the document, or one node of it. The bytes are good until the next call; none: the
  // library doesn't know the encoding.
  void Serialize(bool prettyPrint, const xercesc::DOMNode* node = nullptr,
                 const VString& encoding = VText("UTF-8"));
  std::string_view GetBytes() const { return fBytes; }

 private:
  xercesc::DOMElement* Find(const VXmlNodePath& path) const;
  xercesc::DOMElement* FindOrMake(VXmlNodePath path);
  xercesc::DOMElement* MakeDocument(const std::u16string& rootName);

  xercesc::DOMDocument* fDocument = nullptr;
  bool fOwnsDocument = false;
  std::unique_ptr<DomParser> fParser;  // owns the document that it parsed
  std::u16string fNamespace;
  std::string fBytes;
  VText fErrorText;
};

// The file stays the caller's.
class VXmlPrefsFile final : public VXmlPrefs {
 public:
  explicit VXmlPrefsFile(VFile& file, std::string_view namespacePath = {})
      : VXmlPrefs(namespacePath), fFile(file) {}

  // A missing or empty file is an empty document. False: it can't be read, and stays as it is.
  bool Load();
  bool Save();  // false, too, after a failed Load

 private:
  VFile& fFile;
  bool fMaySave = true;
};

}  // namespace zv
