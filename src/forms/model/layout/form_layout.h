// A form as it is designed: its pages, and the settings that its stored document holds beside them.
// It is a value. Copies share the objects, which nobody changes any more.
//
//   FormLayout form;
//   if (FormLayout::Read(stored, form) == FormError::kNone) ...
//   auto button = std::make_unique<VarObject>();
//   form.pages[1].push_back(std::move(button));
//   OwnedHandle changed = form.Write();
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "data/assets/default_events.h"
#include "forms/model/layout/layout_object.h"
#include "platform/base/memory.h"

namespace zv {

// Why a stored form isn't all there.
enum class FormError : uint8_t {
  kNone,
  kDamaged,
  kUnknownObject,  // of a later version
  kNestedTooDeep,
};

using PageObjects = std::vector<ObjectRef>;  // from the back to the front
using PageTable = std::vector<PageObjects>;  // page 0 shows behind every other one

struct FormLayer {
  PStr<31> name;
  bool isVisible = true, isActive = true;  // in the editor

  bool operator==(const FormLayer&) const = default;
};
constexpr size_t kFormLayers = 10;

struct FormPropertiesBlock {
  uint64_t events = GetDefaultFormOptionBits();  // that the form's method gets
  int16_t look = 0;
  PStr<31> windowTitle;
  int16_t inheritedTable = 0;  // 0: none
  PStr<31> inheritedForm;
  bool keepsDirection = false;   // whatever the direction of the program's texts
  bool keepsEntryOrder = false;  // else that follows the places of the objects

  // Size of the window. Above 0: fixed; else the extent of the objects and this much more.
  int16_t width = 0, height = 0;
  PStr<31> sizeObject;  // whose bottom right corner stands for the extent; empty: none
  bool isResizable = true, hasFixedWidth = true, hasFixedHeight = true;
  bool hasAutomaticLimits = true;  // kept for the editor's dialog; windows don't look at it
  int16_t minimumWidth = 0, maximumWidth = 32767, minimumHeight = 0, maximumHeight = 32767;

  int32_t userStamp = 0;  // 0: only designers change it; another number with each version
  // Of the printer that the form was laid out for. Empty: not known yet.
  int16_t horizontalResolution = 0, verticalResolution = 0;
  Rect paper{};

  std::array<FormLayer, kFormLayers> layers;
  uint8_t currentLayer = 0;  // of new objects

  bool operator==(const FormPropertiesBlock&) const = default;
};

// The last numbers that default names had, by kind of object.
constexpr size_t kNameCounters = 21;
using NameCounters = std::array<int32_t, kNameCounters>;

struct FormLayout {
  PageTable pages{2};
  FormPropertiesBlock properties;
  NameCounters nameCounters{};
  bool isProgramForm = false;  // one of the program's own dialogs

  // As far as it is sound, also with an error. Then nobody should write it back.
  static FormError Read(Handle stored, FormLayout& form, bool isProgramForm = false);
  OwnedHandle Write() const;  // null: something can't be stored

  int32_t LastPage() const { return static_cast<int32_t>(pages.size()) - 1; }
  FormTraits Traits() const;

  bool operator==(const FormLayout&) const = default;
};

// Copied objects, as they lie on the clipboard and in libraries.
struct StoredObjects {
  std::vector<ObjectRef> objects;
  // What they brought along; methods in the order of the object's. Nobody has looked at the code
  // yet.
  struct Luggage {
    ObjectKey object = 0;
    std::string bytes;
  };
  std::vector<Luggage> methods, fieldNames;

  static FormError Read(Handle stored, StoredObjects& objects);
  static OwnedHandle Write(const std::vector<ObjectRef>& objects,
                           const ObjectStreamWriter::Luggage& luggage);
};

// Groups before their members; true ends the walk.
bool ForEachObject(const PageObjects& objects, const std::function<bool(const ObjectRef&)>& visit);
bool ForEachObject(const PageTable& pages, const std::function<bool(const ObjectRef&)>& visit);
// Objects for which `change` answers true are replaced by their next version, members of groups,
// too. False: none was.
bool ChangeObjects(PageTable& pages, const std::function<bool(LayoutObject&)>& change);

}  // namespace zv
