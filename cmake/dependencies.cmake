# Outside libraries. What Debian lacks is unpacked by scripts/setup into build/deps.

set(QUILLO_DEPS ${CMAKE_SOURCE_DIR}/build/deps CACHE PATH "Unpacked dependencies")

find_package(Threads REQUIRED)
find_package(ZLIB REQUIRED)
find_package(Eigen3 REQUIRED NO_MODULE)
find_package(nlohmann_json REQUIRED)
find_package(GTest REQUIRED)
find_package(benchmark REQUIRED)

find_package(Qt6 6.4 REQUIRED COMPONENTS Core Gui Widgets Network Concurrent OpenGL OpenGLWidgets Svg Test)
find_package(QCoro6 REQUIRED COMPONENTS Core Network)
find_package(OpenSSL REQUIRED)
find_package(SQLite3 REQUIRED)
find_package(yaml-cpp REQUIRED)
find_package(PkgConfig REQUIRED)
pkg_check_modules(films REQUIRED IMPORTED_TARGET GLOBAL libavformat libavcodec libavutil libswscale)

add_library(onnxruntime SHARED IMPORTED GLOBAL)
if(EXISTS ${QUILLO_DEPS}/onnxruntime)
  set_target_properties(onnxruntime PROPERTIES
    IMPORTED_LOCATION ${QUILLO_DEPS}/onnxruntime/lib/libonnxruntime.so.1
    INTERFACE_INCLUDE_DIRECTORIES ${QUILLO_DEPS}/onnxruntime/include)
else()
  find_library(onnxruntime_library onnxruntime REQUIRED)
  find_path(onnxruntime_headers onnxruntime_c_api.h PATH_SUFFIXES onnxruntime REQUIRED)
  set_target_properties(onnxruntime PROPERTIES
    IMPORTED_LOCATION ${onnxruntime_library}
    INTERFACE_INCLUDE_DIRECTORIES ${onnxruntime_headers})
endif()

# The HTTP server. Debian ships it compiled with these switches.
add_library(httplib INTERFACE)
target_link_libraries(httplib INTERFACE cpp-httplib OpenSSL::SSL)
target_compile_definitions(httplib INTERFACE CPPHTTPLIB_OPENSSL_SUPPORT CPPHTTPLIB_ZLIB_SUPPORT CPPHTTPLIB_BROTLI_SUPPORT)
