// Objects of forms that hold objects of their own, each with a method: a list box with its columns.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "forms/model/runtime/form_object_ref.h"
#include "lang/interp/run/method_code.h"

namespace zv {

// Which methods one event runs, and what they are told.
struct VFrameScriptContext {
  static constexpr uint8_t kCallersEvent = 255;
  enum Mode : uint8_t {
    kAllSubObjects,
    kOneSubObject,  // `subObject`
    kFrameOnly,
  };

  uint8_t event = kCallersEvent;
  std::optional<VariableRef> currentObject;  // that methods find as the current one
  Mode mode = kAllSubObjects;
  int16_t subObject = 0;

  // Of the run that took it; 0: none yet.
  int32_t depth = 0;
};

// An object in the frame that has a method.
class VSubObjectScriptRef : public VObject {
 public:
  VSubObjectScriptRef(PView name, int16_t methodId, uint64_t eventMask,
                      std::optional<VariableRef> variable)
      : fName(name), fId(methodId), fEventMask(eventMask), fVariable(std::move(variable)) {}

  const PStr<31>& GetName() const { return fName; }
  int16_t GetId() const { return fId; }  // of its method, which stands for the object too
  uint64_t GetEventMask() const { return fEventMask; }
  virtual std::optional<VariableRef> GetVariableRef(int32_t /*event*/) { return fVariable; }
  const Counted<MethodCode>& LoadCode();  // null: it can't be loaded

  int32_t result = 0;  // of its method; good until the next event

 private:
  const PStr<31> fName;
  const int16_t fId;
  const uint64_t fEventMask;
  const std::optional<VariableRef> fVariable;
  Counted<MethodCode> fCode;
};

class IFrameOwner {
 public:
  // Runs the methods for what was noted with PushScriptContext; answers the result of the frame's
  // own.
  virtual int32_t RunScriptEvent(int32_t otherwise) = 0;

  // For the next run. One that is under way keeps its own.
  void PushScriptContext(VFrameScriptContext context) { fContexts.push_back(std::move(context)); }

  // They belong to the caller, who takes them out again.
  void AddSubObjectRef(VSubObjectScriptRef& subObject) { fSubObjects.push_back(&subObject); }
  void RemoveSubObjectRef(VSubObjectScriptRef& subObject) { std::erase(fSubObjects, &subObject); }
  std::optional<int32_t> FindSubObjectResult(int16_t id) const;

 protected:
  ~IFrameOwner() = default;

  std::vector<VSubObjectScriptRef*> fSubObjects;
  std::vector<VFrameScriptContext> fContexts;  // the last one belongs to the innermost run
};

}  // namespace zv
