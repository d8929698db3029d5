# The application's folder: ZvClient.app/Contents with the program in Linux/ and what it reads beside it.

configure_file(resources/Info.plist ${ZV_APP}/Info.plist COPYONLY)

file(GLOB_RECURSE extensions RELATIVE ${CMAKE_SOURCE_DIR}/resources CONFIGURE_DEPENDS
     "resources/Zv Extensions/*")
foreach(file ${extensions})
  configure_file("resources/${file}" "${ZV_APP}/${file}" COPYONLY)
endforeach()

# Tools and tests run out of the folder too, but stay behind.
install(DIRECTORY ${CMAKE_BINARY_DIR}/ZvClient.app DESTINATION lib USE_SOURCE_PERMISSIONS
        PATTERN "rescomp" EXCLUDE PATTERN "check_unused" EXCLUDE PATTERN "test_*" EXCLUDE)
