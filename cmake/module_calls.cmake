# Modules call the program that loaded them. zv_export_module_calls(<program>) keeps and exports the
# functions that include/ declares for them, and no others.

file(STRINGS include/zvcalls.h declarations REGEX "^ZV_C ")
file(STRINGS include/zvplugin.h references REGEX "^ZV_C ")
set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS include/zvcalls.h include/zvplugin.h)

set(ZV_MODULE_CALLS "")
foreach(declaration ${declarations} ${references})
  string(REGEX REPLACE "^.* \\**([A-Za-z]+)\\(.*" "\\1" name "${declaration}")
  list(APPEND ZV_MODULE_CALLS ${name})
endforeach()
list(JOIN ZV_MODULE_CALLS ";\n" names)
file(CONFIGURE OUTPUT ${CMAKE_BINARY_DIR}/module_calls.txt CONTENT "{\n@names@;\n};\n" @ONLY)

function(zv_export_module_calls program)
  list(TRANSFORM ZV_MODULE_CALLS PREPEND "LINKER:--undefined=" OUTPUT_VARIABLE kept)
  target_link_options(${program} PRIVATE LINKER:--dynamic-list=${CMAKE_BINARY_DIR}/module_calls.txt ${kept})
endfunction()
