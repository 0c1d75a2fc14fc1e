# quillo_folder([QT | UI] [USES <folder>...] [LIBS <target>...] [TEST_USES <folder>...] [TEST_NEEDS <target>...])
#
# Makes the calling folder one library of the house, with one program for its tests and one for its
# benchmarks. Sources are found by their endings. USES names the folders whose headers may be
# included; quillo_check_levels() refuses every other include. main.cpp is left out, for a program.
# TEST_NEEDS names what must be built before the tests run, such as the engine library.
#   QT  Qt without widgets; moc runs
#   UI  Qt with widgets; tests run on a screen of their own, with the studio's assets
#   SANITIZED  the tests also run in the sanitized build, which otherwise makes folders with Qt only where asked for

# quillo_panel([ALSO_USES <folder>...] [TESTS_ALSO_USE <folder>...]): a folder of panels, with what all panels use.
macro(quillo_panel)
  quillo_folder(UI
    USES app/base app/document/commands app/document/model app/engine/context app/l10n app/settings/theme app/ui/kit
      app/ui/view
    TEST_USES app/engine/bindings app/engine/session
    TEST_NEEDS rigbridge
    ${ARGN})
endmacro()

set(QUILLO_QT Qt6::Core Qt6::Gui Qt6::Network Qt6::Concurrent QCoro6::Core QCoro6::Network)
set(QUILLO_UI ${QUILLO_QT} Qt6::Widgets Qt6::OpenGL Qt6::OpenGLWidgets Qt6::Svg)

function(quillo_folder)
  cmake_parse_arguments(PARSE_ARGV 0 arg "QT;UI;SANITIZED" "" "USES;LIBS;TEST_USES;TEST_NEEDS;ALSO_USES;TESTS_ALSO_USE")
  list(APPEND arg_USES ${arg_ALSO_USES})
  list(APPEND arg_TEST_USES ${arg_TESTS_ALSO_USE})
  if(arg_UI)
    list(APPEND arg_TEST_NEEDS assets)
  endif()
  if(arg_UNPARSED_ARGUMENTS)
    message(FATAL_ERROR "quillo_folder: unknown arguments ${arg_UNPARSED_ARGUMENTS}")
  endif()
  if(QUILLO_SANITIZE AND (arg_QT OR arg_UI) AND NOT arg_SANITIZED)
    set(on_demand ON)
  else()
    set(on_demand OFF)
  endif()
  file(RELATIVE_PATH folder ${CMAKE_SOURCE_DIR} ${CMAKE_CURRENT_SOURCE_DIR})
  string(REPLACE "/" "_" name ${folder})

  set(libs ${arg_LIBS} Threads::Threads)
  if(arg_UI)
    list(APPEND libs ${QUILLO_UI})
  elseif(arg_QT)
    list(APPEND libs ${QUILLO_QT})
  endif()
  list(TRANSFORM arg_USES REPLACE "/" "_" OUTPUT_VARIABLE uses)
  list(TRANSFORM arg_TEST_USES REPLACE "/" "_" OUTPUT_VARIABLE test_uses)

  file(GLOB sources CONFIGURE_DEPENDS *.cpp *.c)
  file(GLOB headers CONFIGURE_DEPENDS *.h)
  set(tests ${sources})
  set(benches ${sources})
  list(FILTER tests INCLUDE REGEX "_test\\.cpp$")
  list(FILTER benches INCLUDE REGEX "_bench\\.cpp$")
  list(FILTER sources EXCLUDE REGEX "(_test|_bench|/main)\\.cpp$")

  if(sources)
    add_library(${name} STATIC ${sources} ${headers})
    set(scope PUBLIC)
  else()
    add_library(${name} INTERFACE)
    set(scope INTERFACE)
  endif()
  target_include_directories(${name} ${scope} ${CMAKE_SOURCE_DIR})
  target_link_libraries(${name} ${scope} ${uses} ${libs})
  quillo_prepare_target(${name} "${arg_QT}" "${arg_UI}")
  set_target_properties(${name} PROPERTIES EXCLUDE_FROM_ALL ${on_demand})
  if(sources AND (arg_QT OR arg_UI))
    set_target_properties(${name} PROPERTIES AUTOMOC ON)
    # Most folders have no moc output: an empty file, which is quicker without the precompiled header.
    set_source_files_properties(${CMAKE_CURRENT_BINARY_DIR}/${name}_autogen/mocs_compilation.cpp
      PROPERTIES SKIP_PRECOMPILE_HEADERS ON)
  endif()

  string(REPLACE ";" "," row_uses "${arg_USES}")
  string(REPLACE ";" "," row_test_uses "${arg_TEST_USES}")
  set_property(GLOBAL APPEND PROPERTY quillo_levels "${folder}|${row_uses}|${row_test_uses}|${arg_UI}")

  if(tests)
    set(main GTest::gmock_main)
    if(arg_UI)
      set(main test_main_ui)
    elseif(arg_QT)
      set(main test_main_qt)
    endif()
    quillo_program(${name}_test tests "${tests}" ${main} ${name} ${test_uses} GTest::gmock)
    quillo_prepare_target(${name}_test "${arg_QT}" "${arg_UI}" _test)
    target_compile_options(${name}_test PRIVATE ${QUILLO_QUICK})
    if(arg_TEST_NEEDS)
      add_dependencies(${name}_test ${arg_TEST_NEEDS})
    endif()
    set_target_properties(${name}_test PROPERTIES EXCLUDE_FROM_ALL ${on_demand})
  endif()
  if(tests AND NOT on_demand)
    if(arg_UI)
      add_test(NAME ${folder} COMMAND ${CMAKE_SOURCE_DIR}/scripts/with_screen $<TARGET_FILE:${name}_test>)
    else()
      add_test(NAME ${folder} COMMAND ${name}_test)
    endif()
    set_tests_properties(${folder} PROPERTIES TIMEOUT 300)
    if(QUILLO_SANITIZE AND arg_UI)
      # The desktop's own libraries leak, and tell no names.
      set_tests_properties(${folder} PROPERTIES ENVIRONMENT ASAN_OPTIONS=detect_leaks=0)
    endif()
  endif()
  if(benches)
    quillo_program(${name}_bench bench "${benches}" ${name} ${test_uses} benchmark::benchmark_main)
    quillo_prepare_target(${name}_bench "${arg_QT}" "${arg_UI}")
    if(arg_TEST_NEEDS)
      add_dependencies(${name}_bench ${arg_TEST_NEEDS})
    endif()
    if(QUILLO_SANITIZE)
      set_target_properties(${name}_bench PROPERTIES EXCLUDE_FROM_ALL ON)
    endif()
  endif()
endfunction()

function(quillo_program name place sources)
  add_executable(${name} ${sources})
  target_link_libraries(${name} PRIVATE ${ARGN})
  set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/${place})
endfunction()

# The precompiled header, for folders with Qt; moc runs over the folders' own sources, not over their tests.
function(quillo_prepare_target name qt ui)
  get_target_property(type ${name} TYPE)
  if(type STREQUAL "INTERFACE_LIBRARY" OR NOT (qt OR ui))
    return()
  endif()
  target_compile_definitions(${name} PRIVATE QT_NO_KEYWORDS)
  target_compile_options(${name} PRIVATE ${QUILLO_QT_OPTIONS})
  if(ui)
    target_precompile_headers(${name} REUSE_FROM precompiled_ui${ARGN})
  else()
    target_precompile_headers(${name} REUSE_FROM precompiled_qt${ARGN})
  endif()
endfunction()

# Writes a file of the build folder, unless it holds that text already: what includes it isn't built anew.
function(quillo_write file text)
  file(WRITE ${CMAKE_BINARY_DIR}/${file}.in "${text}")
  configure_file(${CMAKE_BINARY_DIR}/${file}.in ${CMAKE_BINARY_DIR}/${file} COPYONLY)
endfunction()

# One precompiled header for folders without widgets, one for those with them, and the same for their tests.
function(quillo_precompiled name)
  cmake_parse_arguments(PARSE_ARGV 1 arg "" "" "LIBS;HEADERS;OPTIONS")
  quillo_write(${name}.cpp "// carries the precompiled header\n")
  add_library(${name} STATIC EXCLUDE_FROM_ALL ${CMAKE_BINARY_DIR}/${name}.cpp)
  target_link_libraries(${name} PRIVATE ${arg_LIBS} Threads::Threads)
  target_compile_definitions(${name} PRIVATE QT_NO_KEYWORDS)
  target_compile_options(${name} PRIVATE ${arg_OPTIONS} ${QUILLO_QT_OPTIONS} -fpch-preprocess)
  target_include_directories(${name} BEFORE PRIVATE ${CMAKE_BINARY_DIR}/quick)
  target_precompile_headers(${name} PRIVATE ${arg_HEADERS})
endfunction()

# Tests take longer to compile than to run. The folders of a test, which Qt defines, would part it from the common
# precompiled header.
set(QUILLO_QUICK -O0 -UQT_TESTCASE_BUILDDIR -UQT_TESTCASE_SOURCEDIR)

# The JSON library defines a literal, which nobody here uses, and for which the compiler builds a whole parser in
# every file: a second for each. The precompiled headers take it without its body.
find_file(QUILLO_JSON_HEADER nlohmann/json.hpp REQUIRED)
file(READ ${QUILLO_JSON_HEADER} json)
string(REPLACE "{\n    return nlohmann::json::parse(s, s + n);\n}" ";" json "${json}")
quillo_write(quick/nlohmann/json.hpp "${json}")

set(common <algorithm> <cmath> <functional> <map> <memory> <optional> <span> <string> <unordered_map> <vector>
  <nlohmann/json.hpp> <QByteArray> <QFile> <QHash> <QImage> <QObject> <QPointer> <QString> <QStringList> <QTimer>)
set(widgets <QWidget> <QPainter> <QPainterPath> <QMouseEvent>)
set(testing <gmock/gmock.h> <QTest> ${CMAKE_SOURCE_DIR}/cmake/print_texts.h)
quillo_precompiled(precompiled_qt LIBS ${QUILLO_QT} HEADERS ${common})
quillo_precompiled(precompiled_ui LIBS ${QUILLO_UI} HEADERS ${common} ${widgets})
quillo_precompiled(precompiled_qt_test LIBS ${QUILLO_QT} Qt6::Test GTest::gmock HEADERS ${common} ${testing}
  OPTIONS ${QUILLO_QUICK})
quillo_precompiled(precompiled_ui_test LIBS ${QUILLO_UI} Qt6::Test GTest::gmock HEADERS ${common} ${widgets} ${testing}
  OPTIONS ${QUILLO_QUICK})

# What runs the tests of folders with Qt.
add_library(test_main_qt STATIC EXCLUDE_FROM_ALL ${CMAKE_SOURCE_DIR}/cmake/test_main_qt.cpp)
target_link_libraries(test_main_qt PUBLIC Qt6::Test GTest::gmock)
add_library(test_main_ui STATIC EXCLUDE_FROM_ALL ${CMAKE_SOURCE_DIR}/cmake/test_main_ui.cpp)
target_link_libraries(test_main_ui PUBLIC Qt6::Widgets Qt6::Test GTest::gmock)

# Writes the table of folders and lets every full build check the includes against it.
function(quillo_check_levels)
  get_property(rows GLOBAL PROPERTY quillo_levels)
  set(text "")
  foreach(row IN LISTS rows)
    string(APPEND text "${row}\n")
  endforeach()
  file(GENERATE OUTPUT ${CMAKE_BINARY_DIR}/levels.txt CONTENT "${text}")
  add_custom_target(check_levels ALL
    COMMAND ${CMAKE_SOURCE_DIR}/scripts/check_levels ${CMAKE_BINARY_DIR}/levels.txt ${CMAKE_SOURCE_DIR}
    VERBATIM)
endfunction()
