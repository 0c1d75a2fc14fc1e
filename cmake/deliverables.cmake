# What the folders are put together to in build/bin: the engine library, the app with its assets and
# the host program.

# The engine library: every C export, with its inner calls bound to itself, since the host program
# exports engine functions of the same names.
set(exports)
foreach(folder native_core_capi native_core_solver_capi native_imaging_capi)
  if(TARGET ${folder})
    list(APPEND exports ${folder})
  endif()
endforeach()
quillo_write(rigbridge.cpp "// The library's code lies in the folders under native/.\n")
add_library(rigbridge SHARED ${CMAKE_BINARY_DIR}/rigbridge.cpp)
if(exports)
  list(JOIN exports "," whole)
  target_link_libraries(rigbridge PRIVATE "$<LINK_LIBRARY:WHOLE_ARCHIVE,${whole}>")
endif()
target_link_options(rigbridge PRIVATE -Wl,-Bsymbolic -Wl,-z,nodelete -Wl,--exclude-libs,libstdc++.a)
set_target_properties(rigbridge PROPERTIES
  LIBRARY_OUTPUT_DIRECTORY ${QUILLO_BIN}
  BUILD_RPATH "$ORIGIN")

# What the engine library needs and the distribution lacks lies beside it.
if(EXISTS ${QUILLO_DEPS}/onnxruntime)
  add_custom_command(TARGET rigbridge POST_BUILD
    COMMAND ${CMAKE_COMMAND} -E copy_if_different $<TARGET_FILE:onnxruntime> ${QUILLO_BIN}
    VERBATIM)
endif()

# The app, which the host program loads.
quillo_write(app.cpp "// The app's code lies in the folders under app/.\n")
add_library(app_so MODULE ${CMAKE_BINARY_DIR}/app.cpp)
target_link_libraries(app_so PRIVATE app_shell)
target_link_options(app_so PRIVATE -Wl,--undefined=quilloApp -Wl,--as-needed -Wl,--no-undefined)
add_dependencies(app_so check_levels)  # names a folder missing from USES, where the linker only lacks a symbol
set_target_properties(app_so PROPERTIES
  PREFIX ""
  OUTPUT_NAME app
  LIBRARY_OUTPUT_DIRECTORY ${QUILLO_BIN}/data)

add_custom_target(assets ALL
  COMMAND ${CMAKE_COMMAND} -D FROM=${CMAKE_SOURCE_DIR}/assets -D DEPS=${QUILLO_DEPS} -D TO=${QUILLO_BIN}/data/assets
    -P ${CMAKE_SOURCE_DIR}/cmake/copy_assets.cmake
  VERBATIM)

# The host program. It exports the engine's Core_ functions from a copy of its own.
add_executable(quillo-studio ${CMAKE_SOURCE_DIR}/runner/main.cpp)
target_link_libraries(quillo-studio PRIVATE runner)
target_link_options(quillo-studio PRIVATE -Wl,--as-needed)
set_target_properties(quillo-studio PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${QUILLO_BIN})
add_dependencies(quillo-studio app_so assets rigbridge)
if(TARGET native_core_capi)
  file(WRITE ${CMAKE_BINARY_DIR}/host_exports.txt "{ Core_*; };\n")
  target_link_libraries(quillo-studio PRIVATE "$<LINK_LIBRARY:WHOLE_ARCHIVE,native_core_capi>")
  target_link_options(quillo-studio PRIVATE -Wl,--dynamic-list=${CMAKE_BINARY_DIR}/host_exports.txt)
endif()

if(TARGET runner_test)
  add_dependencies(runner_test quillo-studio)
endif()
