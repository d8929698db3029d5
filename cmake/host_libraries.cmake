# Libraries of the host system, and the only rooms that may use them.
find_package(PkgConfig REQUIRED)

function(zv_use_host_libraries target)
  foreach(module ${ARGN})
    string(MAKE_C_IDENTIFIER "HOST_${module}" name)
    pkg_check_modules(${name} REQUIRED IMPORTED_TARGET GLOBAL ${module})
    target_link_libraries(${target} PUBLIC PkgConfig::${name})
  endforeach()
endfunction()

set(ZV_HOST_LIBRARIES_platform/base icu-uc icu-i18n)
set(ZV_PLAIN_LIBRARIES_platform/base boost_context)
set(ZV_PLAIN_LIBRARIES_platform/files dl)
set(ZV_HOST_LIBRARIES_platform/draw cairo pangocairo pangoft2 freetype2 fontconfig pixman-1 libpng libjpeg libtiff-4)
set(ZV_PLAIN_LIBRARIES_platform/draw gif)
set(ZV_HOST_LIBRARIES_platform/ui sdl2)

set(ZV_HOST_LIBRARIES_shell/base xerces-c)  # and so in all rooms above
set(ZV_PLAIN_LIBRARIES_xml xalan-c xalanMsg)
