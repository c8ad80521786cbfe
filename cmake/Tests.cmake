# One test program for each folder that has tests/, such as bin/product_naming_tests.

find_package(GTest CONFIG REQUIRED)
include(GoogleTest)

kiv_add_precompiled_headers(test_headers
  $<$<CXX_COMPILER_ID:Clang>:${PROJECT_SOURCE_DIR}/platform/testing/OlderClang.h>
  ${KIV_STANDARD_HEADERS} <filesystem> <fstream> <random> <gmock/gmock.h> <gtest/gtest.h>)
target_link_libraries(test_headers PRIVATE GTest::gmock)

function(kiv_add_test_objects name layer)
  add_library(${name} OBJECT ${ARGN})
  target_link_libraries(${name} PUBLIC ${layer} GTest::gmock SQLite::SQLite3)
  target_precompile_headers(${name} REUSE_FROM test_headers)
endfunction()

function(kiv_add_test_program name layer prefix)
  kiv_add_test_objects(${name}_objects ${layer} ${ARGN})
  add_executable(${name})
  target_link_libraries(${name} PRIVATE ${name}_objects ${support} source_dir)
  if(KIV_SANITIZE AND NOT name STREQUAL product_tests)
    # To start a program under the sanitizers takes longer than most tests.
    add_test(NAME ${prefix} COMMAND ${name} --gtest_brief=1)
    return()
  endif()
  gtest_discover_tests(${name} TEST_PREFIX ${prefix}:
    DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60 NO_PRETTY_VALUES)
endfunction()

set(support)
foreach(layer platform product)
  # The tests of a layer get its testing/ folder and that of the layer below.
  file(GLOB sources CONFIGURE_DEPENDS ${layer}/testing/*.cpp)
  if(sources)
    kiv_add_test_objects(${layer}_testing ${layer} ${sources})
    list(APPEND support ${layer}_testing)
  endif()

  get_target_property(folders ${layer} KIV_FOLDERS)
  foreach(folder ${folders})
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS RELATIVE ${PROJECT_SOURCE_DIR} ${layer}/${folder}/*.cpp)
    list(FILTER sources INCLUDE REGEX "/tests/")
    if(sources)
      kiv_add_test_program(${layer}_${folder}_tests ${layer} ${layer}/${folder} ${sources})
    endif()
  endforeach()
endforeach()

# A language with a decimal comma, an "i" whose capital has a dot, and a code page of its own.
set(locale ${PROJECT_BINARY_DIR}/locale/tr_TR.ISO-8859-9)
add_custom_command(OUTPUT ${locale}/LC_NUMERIC
  COMMAND ${CMAKE_COMMAND} -E make_directory ${PROJECT_BINARY_DIR}/locale
  COMMAND localedef -i tr_TR -f ISO-8859-9 ${locale})
add_custom_target(locale ALL DEPENDS ${locale}/LC_NUMERIC)

# The module as a whole.
file(GLOB sources CONFIGURE_DEPENDS RELATIVE ${PROJECT_SOURCE_DIR} product/tests/*.cpp)
kiv_add_test_program(product_tests product product ${sources})

# Its plug-ins, built as outside of this project.
foreach(company acme beta)
  foreach(kind named bare)
    add_library(${company}_${kind} MODULE product/tests/plug_ins/${company}.cpp)
    set_target_properties(${company}_${kind} PROPERTIES PREFIX "")
    target_link_libraries(${company}_${kind} PRIVATE product)
    target_compile_options(${company}_${kind} PRIVATE -fno-visibility-inlines-hidden)
    add_dependencies(product_tests ${company}_${kind})
  endforeach()
  target_compile_definitions(${company}_named PRIVATE IN_NAMESPACE)
endforeach()

# Counts requests of memory, for which the sanitizers have their own allocators.
if(NOT KIV_SANITIZE)
  kiv_add_test_program(bench_tests product bench bench/Allocations.cpp bench/tests/growth_test.cpp)
endif()

# The only object that knows where this checkout lies, so that all others can come from a cache.
file(CONFIGURE OUTPUT source_dir.cpp
  CONTENT "extern const char* const KIV_SOURCE_DIR = \"${PROJECT_SOURCE_DIR}\";\n")
add_library(source_dir OBJECT ${PROJECT_BINARY_DIR}/source_dir.cpp)

# The system's own interpreter first: it is the one that has the system's packages.
find_program(PYTHON_PROGRAM python3 HINTS /usr/bin REQUIRED)
add_test(NAME layers COMMAND ${PYTHON_PROGRAM} ${PROJECT_SOURCE_DIR}/tools/check_includes.py)
add_test(NAME messages COMMAND ${PYTHON_PROGRAM} ${PROJECT_SOURCE_DIR}/tools/check_messages.py)
add_test(NAME examples:assembly
  COMMAND ${PYTHON_PROGRAM} ${PROJECT_SOURCE_DIR}/examples/tests/assembly_test.py $<TARGET_FILE:assembly>)
add_test(NAME examples:package
  COMMAND ${CMAKE_COMMAND} -E env CXX=${CMAKE_CXX_COMPILER}
    ${PROJECT_SOURCE_DIR}/examples/tests/package_test.sh ${PROJECT_BINARY_DIR} ${KIV_SANITIZERS})
