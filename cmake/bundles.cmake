# zv_add_bundle(<name>.bundle SOURCES <files> [RESOURCES <.rtx files>] [HELP <.htm files>] [INFO <Info.plist>]
#               [FOLDER <folder>])
# The target of that name builds the bundle in the folder, as the program loads it. The pages of a plug-in join the
# program's menu Help under their names.
# Authors of plug-ins include this file in a project of their own; it needs `rescomp` on the search
# path and the headers of include/.

set(ZV_MODULE_HEADERS ${CMAKE_CURRENT_LIST_DIR}/../include)

function(zv_add_bundle bundle)
  cmake_parse_arguments(arg "" "FOLDER;INFO" "SOURCES;RESOURCES;HELP" ${ARGN})
  if(NOT arg_FOLDER)
    set(arg_FOLDER ${CMAKE_CURRENT_BINARY_DIR})
  endif()
  set(contents "${arg_FOLDER}/${bundle}/Contents")
  get_filename_component(name ${bundle} NAME_WE)

  add_library(${bundle} MODULE ${arg_SOURCES})
  target_include_directories(${bundle} PRIVATE ${ZV_MODULE_HEADERS})
  set_target_properties(${bundle} PROPERTIES PREFIX "" OUTPUT_NAME ${name} SUFFIX .so
    LIBRARY_OUTPUT_DIRECTORY "${contents}/Linux"
    C_VISIBILITY_PRESET hidden CXX_VISIBILITY_PRESET hidden)

  if(arg_INFO)
    configure_file(${arg_INFO} "${contents}/Info.plist" COPYONLY)
  endif()
  foreach(page ${arg_HELP})
    get_filename_component(page_name ${page} NAME)
    configure_file(${page} "${contents}/Linux/${page_name}" COPYONLY)
  endforeach()
  if(arg_RESOURCES)
    list(TRANSFORM arg_RESOURCES PREPEND ${CMAKE_CURRENT_SOURCE_DIR}/)
    file(MAKE_DIRECTORY "${contents}/Resources")
    add_custom_command(OUTPUT "${contents}/Resources/${name}.rsrc"
      COMMAND rescomp -o "${contents}/Resources/${name}.rsrc" ${arg_RESOURCES}
      DEPENDS ${arg_RESOURCES} VERBATIM)
    target_sources(${bundle} PRIVATE "${contents}/Resources/${name}.rsrc")
  endif()
endfunction()
