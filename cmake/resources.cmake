# All sources below resources/ become the program's own resource file and the tip lines of the language.

file(GLOB_RECURSE resource_sources CONFIGURE_DEPENDS resources/*.rtx)
file(GLOB_RECURSE resource_parts CONFIGURE_DEPENDS resources/*.png resources/*.txt)

set(program_resources ${ZV_APP}/Resources/ZvClient.rsrc)
set(help_resources "${ZV_APP}/Zv Extensions/Zv Help.rsr")
file(MAKE_DIRECTORY ${ZV_APP}/Resources "${ZV_APP}/Zv Extensions")
add_custom_command(
  OUTPUT ${program_resources} ${help_resources}
  COMMAND rescomp -o ${program_resources} -h ${help_resources} ${resource_sources}
  DEPENDS rescomp ${resource_sources} ${resource_parts}
  COMMENT "Compiling resources"
  VERBATIM)
add_custom_target(resources ALL DEPENDS ${program_resources} ${help_resources})
