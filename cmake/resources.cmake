# The sources below resources/ become the program's own resource file and the tip lines of the language. The
# forms come last: their methods are written in the words that the other resources hold.

file(GLOB_RECURSE resource_sources CONFIGURE_DEPENDS resources/*.rtx)

# The numbers of the language's commands, of menu items and of texts, as constants for the program. They change only
# with their own source.
foreach(source ${resource_sources})
  file(RELATIVE_PATH path ${CMAKE_SOURCE_DIR} ${source})
  string(REGEX REPLACE "\\.rtx$" ".h" header ${CMAKE_BINARY_DIR}/${path})
  get_filename_component(folder ${header} DIRECTORY)
  file(MAKE_DIRECTORY ${folder})
  add_custom_command(OUTPUT ${header} COMMAND rescomp --numbers ${header} ${source} DEPENDS rescomp ${source}
                     COMMENT "Numbering what ${path} names" VERBATIM)
  target_sources(zv_toolbox_core PRIVATE ${header})
  # The commands of charts are those of a plug-in.
  if(path MATCHES "^resources/lang/" AND NOT path MATCHES "/chart_commands")
    list(APPEND command_sources ${source})
  endif()
endforeach()
set(last_command ${CMAKE_BINARY_DIR}/resources/lang/last_command.h)
add_custom_command(OUTPUT ${last_command} COMMAND rescomp --last-command ${last_command} ${command_sources}
                   DEPENDS rescomp ${command_sources} COMMENT "Looking for the last command" VERBATIM)
target_sources(zv_lang_interp_run PRIVATE ${last_command})
target_include_directories(zv_toolbox_core PUBLIC ${CMAKE_BINARY_DIR})

file(GLOB_RECURSE resource_parts CONFIGURE_DEPENDS resources/*.png resources/*.txt)
file(GLOB_RECURSE form_sources CONFIGURE_DEPENDS resources/forms/*.form resources/forms/*.def
     resources/forms/*.contract resources/forms/*.png)

set(program_resources ${ZV_APP}/Resources/ZvClient.rsrc)
set(help_resources "${ZV_APP}/Zv Extensions/Zv Help.rsr")
set(plain_resources ${CMAKE_BINARY_DIR}/resources/plain.rsrc)
set(form_resources ${CMAKE_BINARY_DIR}/resources/forms.rsrc)
file(MAKE_DIRECTORY ${ZV_APP}/Resources "${ZV_APP}/Zv Extensions" ${CMAKE_BINARY_DIR}/resources)
add_custom_command(
  OUTPUT ${plain_resources} ${help_resources}
  COMMAND rescomp -o ${plain_resources} -h ${help_resources} ${resource_sources}
  DEPENDS rescomp ${resource_sources} ${resource_parts}
  COMMENT "Compiling resources"
  VERBATIM)
add_custom_command(
  OUTPUT ${form_resources}
  COMMAND formcomp build --language ${plain_resources} -o ${form_resources}
          ${CMAKE_SOURCE_DIR}/resources/forms
  DEPENDS formcomp ${plain_resources} ${form_sources}
  COMMENT "Compiling forms"
  VERBATIM)
add_custom_command(
  OUTPUT ${program_resources}
  COMMAND rescomp -o ${program_resources} ${plain_resources} ${form_resources}
  DEPENDS rescomp ${plain_resources} ${form_resources}
  COMMENT "Merging resources"
  VERBATIM)
# Help holds the pages of the handbook that users and authors of methods need.
set(help_page "${ZV_APP}/Resources/ZvClient Help.htm")
set(help_parts ${CMAKE_SOURCE_DIR}/resources/help/head.htm ${CMAKE_BINARY_DIR}/resources/handbook.htm)
set(help_sources ${CMAKE_SOURCE_DIR}/docs/using.md ${CMAKE_SOURCE_DIR}/docs/methods.md)
add_custom_command(
  OUTPUT ${help_page}
  COMMAND cmark-gfm -e table ${help_sources} > ${CMAKE_BINARY_DIR}/resources/handbook.htm
  COMMAND ${CMAKE_COMMAND} -E cat ${help_parts} > ${CMAKE_BINARY_DIR}/resources/help.htm
  COMMAND formcomp help --language ${plain_resources} -o ${help_page} ${CMAKE_BINARY_DIR}/resources/help.htm
  DEPENDS formcomp ${plain_resources} resources/help/head.htm ${help_sources}
  COMMENT "Writing the program's help"
  VERBATIM)
add_custom_target(resources ALL DEPENDS ${program_resources} ${help_resources} ${help_page})
