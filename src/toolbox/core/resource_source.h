// Files with resources, whoever keeps them.
#pragma once

#include "platform/files/file_types.h"

namespace zv {

class VArrayString;
class VString;

// A file with resources: one of the platform's, or the structure of a database.
class ResourceSource {
 public:
  virtual int16_t GetIDByName(ResType type, const VString& name) = 0;  // -1: none
  // Borrowed; null when missing. `heldByOther`: asks for it to edit it, and learns whether somebody
  // else is doing so.
  virtual Handle GetResource(ResType type, int16_t id, bool* heldByOther = nullptr) = 0;
  virtual void ReleaseResource(Handle resource) = 0;
  // Text `item` of a list, or the single text when it is 0; empty when missing.
  virtual void GetString(VString& text, int16_t listId, int16_t item) = 0;
  // All texts of a list behind those that the array has.
  virtual void AppendStringList(int16_t id, VArrayString& texts) = 0;

 protected:
  ~ResourceSource() = default;
};

}  // namespace zv
