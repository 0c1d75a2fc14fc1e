# Compiler settings that hold for every folder.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_C_STANDARD 11)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_CXX_VISIBILITY_PRESET hidden)
set(CMAKE_C_VISIBILITY_PRESET hidden)
set(CMAKE_VISIBILITY_INLINES_HIDDEN ON)

if(NOT CMAKE_BUILD_TYPE)
  set(CMAKE_BUILD_TYPE RelWithDebInfo CACHE STRING "" FORCE)
endif()
set(CMAKE_CXX_FLAGS_RELWITHDEBINFO "-O2 -g1")
set(CMAKE_C_FLAGS_RELWITHDEBINFO "-O2 -g1")

# The host program and the engine library hold the same engine code; unique symbols would make
# the dynamic linker merge their statics. A member that a switch forgets ends the build.
add_compile_options(-Wall -Wextra -Werror=switch -fno-gnu-unique)

# ON: address and undefined behaviour, the latter in folders without Qt only, since it takes long to compile; thread:
# data races.
set(QUILLO_SANITIZE OFF CACHE STRING "Sanitized build (OFF, ON, thread)")
set(QUILLO_QT_OPTIONS "")
if(QUILLO_SANITIZE STREQUAL "thread")
  add_compile_options(-fsanitize=thread -O1)
  add_link_options(-fsanitize=thread)
elseif(QUILLO_SANITIZE)
  # The compiler takes the sanitizer's own code for uses of unset values.
  add_compile_options(-fsanitize=address,undefined -fno-sanitize-recover=undefined -O1 -Wno-maybe-uninitialized)
  add_link_options(-fsanitize=address,undefined)
  set(QUILLO_QT_OPTIONS -fno-sanitize=undefined)
endif()

# The compiler takes several files of a folder in one go, which halves the time of a clean build: names in unnamed
# namespaces differ within a folder. -DCMAKE_UNITY_BUILD=OFF suits whoever changes single files.
set(CMAKE_UNITY_BUILD ON CACHE BOOL "Compile several files in one go")
set(CMAKE_UNITY_BUILD_BATCH_SIZE 12)
if(CMAKE_UNITY_BUILD)
  # It tells of every type in an unnamed namespace that isn't in the compiler's main file.
  add_compile_options($<$<COMPILE_LANGUAGE:CXX>:-Wno-subobject-linkage>)
endif()

find_program(ccache ccache)
if(ccache)
  # Precompiled headers are only cached with this sloppiness. Checkouts in other folders share what one has compiled.
  set(launcher ${CMAKE_COMMAND} -E env CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime
    CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 ${ccache})
  set(CMAKE_CXX_COMPILER_LAUNCHER ${launcher})
  set(CMAKE_C_COMPILER_LAUNCHER ${launcher})
endif()

# Links in a third of the time.
find_program(lld ld.lld)
if(lld)
  add_link_options(-fuse-ld=lld)
endif()

set(QUILLO_BIN ${CMAKE_BINARY_DIR}/bin)
