# How folders become targets. No list of files is kept anywhere: a source belongs to the folder
# it lies in, and is a test when it lies below that folder's tests/.

set(KIV_STANDARD_HEADERS
  <algorithm> <array> <cmath> <cstdint> <cstdio> <cstring> <functional> <map> <memory> <optional>
  <span> <stdexcept> <string> <string_view> <unordered_map> <unordered_set> <utility> <vector>)

# A target that only precompiles the given headers, for others to reuse.
function(kiv_add_precompiled_headers name)
  file(CONFIGURE OUTPUT ${name}.cpp CONTENT "")
  add_library(${name} OBJECT ${CMAKE_CURRENT_BINARY_DIR}/${name}.cpp)
  target_precompile_headers(${name} PRIVATE ${ARGN})
endfunction()

kiv_add_precompiled_headers(standard_headers ${KIV_STANDARD_HEADERS})

# One shared library from the given folders of `layer`. Their objects are linked in whole: an
# archive would drop the sources that do nothing but register an extension.
function(kiv_add_library layer output)
  file(CONFIGURE OUTPUT ${layer}.cpp CONTENT "")
  add_library(${layer} SHARED ${PROJECT_BINARY_DIR}/${layer}.cpp)
  add_library(KIV::${layer} ALIAS ${layer})
  set_target_properties(${layer} PROPERTIES
    OUTPUT_NAME ${output} VERSION ${PROJECT_VERSION} SOVERSION ${PROJECT_VERSION}
    INSTALL_RPATH $ORIGIN KIV_FOLDERS "${ARGN}")
  target_compile_features(${layer} PUBLIC cxx_std_20)
  target_include_directories(${layer} PUBLIC
    $<BUILD_INTERFACE:${PROJECT_SOURCE_DIR}>
    $<INSTALL_INTERFACE:${CMAKE_INSTALL_INCLUDEDIR}/KIVProduct>)

  foreach(folder ${ARGN})
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS RELATIVE ${PROJECT_SOURCE_DIR} ${layer}/${folder}/*.cpp)
    list(FILTER sources EXCLUDE REGEX "/tests/")
    if(sources)
      add_library(${layer}_${folder} OBJECT ${sources})
      target_include_directories(${layer}_${folder} PRIVATE ${PROJECT_SOURCE_DIR})
      target_precompile_headers(${layer}_${folder} REUSE_FROM standard_headers)
      target_sources(${layer} PRIVATE $<TARGET_OBJECTS:${layer}_${folder}>)
    endif()
  endforeach()
endfunction()
