# What the folders are put together to: the engine library, the app and the host program in build/bin.

# The engine library: every C export, with its inner calls bound to itself, since the host program
# exports engine functions of the same names.
set(exports)
foreach(folder native_core_capi native_core_solver_capi native_imaging_capi)
  if(TARGET ${folder})
    list(APPEND exports ${folder})
  endif()
endforeach()
if(exports)
  file(WRITE ${CMAKE_BINARY_DIR}/rigbridge.cpp.in "// The library's code lies in the folders under native/.\n")
  configure_file(${CMAKE_BINARY_DIR}/rigbridge.cpp.in ${CMAKE_BINARY_DIR}/rigbridge.cpp COPYONLY)
  add_library(rigbridge SHARED ${CMAKE_BINARY_DIR}/rigbridge.cpp)
  list(JOIN exports "," whole)
  target_link_libraries(rigbridge PRIVATE "$<LINK_LIBRARY:WHOLE_ARCHIVE,${whole}>")
  target_link_options(rigbridge PRIVATE -Wl,-Bsymbolic -Wl,-z,nodelete -Wl,--exclude-libs,libstdc++.a)
  set_target_properties(rigbridge PROPERTIES
    LIBRARY_OUTPUT_DIRECTORY ${QUILLO_BIN}
    BUILD_RPATH "$ORIGIN")
endif()
