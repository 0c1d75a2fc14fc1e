# Makes the app's asset folder the same as its sources: cmake -D FROM=... -D DEPS=... -D TO=... -P copy_assets.cmake
# The files of FROM, the icons that FROM/icons.txt names, and the font's weights.

set(copied)
function(copy_asset source name)
  cmake_path(GET name PARENT_PATH folder)
  file(MAKE_DIRECTORY ${TO}/${folder})
  file(COPY_FILE ${source} ${TO}/${name} ONLY_IF_DIFFERENT)
  set(copied ${copied} ${name} PARENT_SCOPE)
endfunction()

file(GLOB_RECURSE names RELATIVE ${FROM} ${FROM}/*)
list(REMOVE_ITEM names icons.txt README.md)
foreach(name IN LISTS names)
  copy_asset(${FROM}/${name} ${name})
endforeach()

if(EXISTS ${FROM}/icons.txt)
  file(STRINGS ${FROM}/icons.txt icons REGEX "^[a-z0-9-]+$")
  foreach(icon IN LISTS icons)
    if(NOT EXISTS ${DEPS}/lucide/icons/${icon}.svg)
      message(FATAL_ERROR "assets/icons.txt: there is no icon ${icon}")
    endif()
    copy_asset(${DEPS}/lucide/icons/${icon}.svg icons/${icon}.svg)
  endforeach()
endif()

foreach(weight Regular Medium SemiBold Bold)
  copy_asset(${DEPS}/geist/dist/fonts/geist-sans/Geist-${weight}.ttf fonts/Geist-${weight}.ttf)
endforeach()

file(GLOB_RECURSE present RELATIVE ${TO} ${TO}/*)
list(REMOVE_ITEM present ${copied})
foreach(name IN LISTS present)
  file(REMOVE ${TO}/${name})
endforeach()
