// The design environment, as the rooms below it see it. Each call works by itself until the room
// that it names fills it in.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "data/structure/table_definition.h"
#include "platform/draw/draw_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

class VFormObject;

// Of a user who is asked about one table after the other.
enum class DefaultFormsAnswer : uint8_t { kAskEachTime, kYesForAll, kNoForAll };
// Recipes for the forms; empty: those that designers chose last.
struct DefaultFormNames {
  PView output, input;
};

struct DesignHost {
  // Brings the design environment to the front. Default: there is none.
  void (*OpenDesign)() = [] {};
  // Shows all that has the text; an empty one: where to type it.
  void (*SearchEverywhere)(PView text) = [](PView) {};
  std::span<const PStr<255>> (*GetSearches)() = [] {  // the newest first
    return std::span<const PStr<255>>();
  };
  // A method by the id of its code, with the line and the message that stands beside it. Line 0: as
  // it was left.
  void (*OpenMethod)(int16_t code, int32_t line, PView error) = [](int16_t, int32_t, PView) {};
  // Before the program ends: what is being designed is saved and closed. False: something can't be,
  // which the user knows, and he goes on with it.
  bool (*LeaveDesign)() = [] { return true; };

  // A page of the toolkit, by the numbers of ToolKitPage (design/toolkit), with the object that is
  // shown there; 0: none in particular.
  void (*OpenToolKitPage)(int16_t page, int16_t selected) = [](int16_t, int16_t) {};
  // Users and groups, until the user closes their window.
  void (*EditUsers)() = [] {};

  // Gives a table its list and its entry form, where it has none. Without an answer to keep nobody
  // is asked. Default: it stays without.
  void (*EnsureDefaultForms)(TableDefinition table, DefaultFormsAnswer* answer,
                             const DefaultFormNames& recipes) =
      [](TableDefinition, DefaultFormsAnswer*, const DefaultFormNames&) {};

  // Help tips. That of the object, or of the field that it shows; empty: none.
  PStr<255> (*GetHelpTipText)(VFormObject&) = [](VFormObject&) { return PStr<255>(); };
  void (*ShowTipWindow)(PView text, const Rect& beside) = [](PView, const Rect&) {};  // local
};
inline constinit DesignHost gDesignHost;

}  // namespace zv
