/*
 * Finds the plug-in areas among a form's objects and describes one for its plug-in, from the
 * variable that holds it. AsDesignedArea makes the choice, and its result is what DescribeArea
 * takes.
 */
#include "forms/model/layout/layout_areas.h"

#include "forms/model/records/area_settings.h"
#include "lang/tokens/token_text.h"

namespace zv {

const VarObject* AsDesignedArea(const LayoutObject& object) {
  const auto* variable = dynamic_cast<const VarObject*>(&object);
  return variable && variable->displayType == kAreaDisplay ? variable : nullptr;
}

// The object's format names the plug-in command. The rectangle is that of the design, so whoever
// draws elsewhere has to replace it. Without a table, the number is 0.
DesignedArea DescribeArea(const VarObject& object, TableDefinition formTable) {
  return {.command = FindStoredPluginCommand(object.format),
          .name = object.variable,
          .isInterprocess = object.isInterprocess,
          .rect = object.bounds,
          .look = {.font = object.text.font,
                   .alignment = object.text.justification,
                   .size = static_cast<uint8_t>(object.text.size),
                   .face = object.text.face,
                   .foreColour = object.text.foreColour,
                   .backColour = object.text.backColour,
                   .table = formTable ? formTable->number : int16_t{0},
                   .isDraggable = object.drag.draggable,
                   .isDroppable = object.drag.droppable,
                   .look = object.look},
          .settings = GetAreaSettings(object)};
}

}  // namespace zv
