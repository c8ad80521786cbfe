# Compiler options, and the tools that shorten the way from an edit to its tests.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/bin)
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/lib)
# A new body in a shared library is no reason to link every test program again.
set(CMAKE_LINK_DEPENDS_NO_SHARED ON)

add_compile_options(-Wall -Wextra -fno-semantic-interposition -fvisibility-inlines-hidden)
# A handle is two words that a query returns in two registers. Optimized, GCC 12 joins these in memory
# to store them as one, and the processor waits for that longer than the whole query takes.
add_compile_options($<$<NOT:$<CONFIG:Debug>>:-fno-tree-slp-vectorize>)

if(KIV_SANITIZE)
  set(KIV_SANITIZERS -fsanitize=address,undefined)
  add_compile_options(${KIV_SANITIZERS} -fno-sanitize-recover=all)
  # The checks that the sanitizers insert mislead its search for unset variables.
  add_compile_options($<$<CXX_COMPILER_ID:GNU>:-Wno-maybe-uninitialized>)
  # Checks at every use of a pointer cost a quarter of the build, and a bad access is caught anyway.
  add_compile_options(-fno-sanitize=alignment,null,pointer-overflow)
  add_compile_definitions(_GLIBCXX_ASSERTIONS KIV_NO_SLABS)
  add_link_options(${KIV_SANITIZERS})
endif()

find_program(MOLD_PROGRAM mold)
if(MOLD_PROGRAM)
  add_link_options(-fuse-ld=mold)
endif()

find_program(CCACHE_PROGRAM ccache)
if(CCACHE_PROGRAM)
  # These settings let several checkouts share one cache, precompiled headers included. Those of
  # clang are shared by builds at the same path.
  add_compile_options("$<$<CXX_COMPILER_ID:Clang>:SHELL:-Xclang -fno-pch-timestamp>")
  set(CMAKE_CXX_COMPILER_LAUNCHER env
    CCACHE_BASEDIR=${PROJECT_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1 CCACHE_INODECACHE=1
    CCACHE_SLOPPINESS=pch_defines,time_macros,include_file_mtime,include_file_ctime
    ${CCACHE_PROGRAM})
endif()
