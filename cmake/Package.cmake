# The installed package: find_package(KIVProduct), then link KIV::product.

include(CMakePackageConfigHelpers)

# The platform library finds data/ relative to its own file. The build tree has the same shape as
# an installation, so it does so in one way everywhere.
set(KIV_DATA_DIR share/KIVProduct)
file(MAKE_DIRECTORY ${PROJECT_BINARY_DIR}/${KIV_DATA_DIR})
file(CREATE_LINK ${PROJECT_SOURCE_DIR}/data ${PROJECT_BINARY_DIR}/${KIV_DATA_DIR}/data SYMBOLIC)

# Programs and plug-ins of release 0.1.0 ask the loader for "libKIVProduct.so", and would run with
# another release. So no file has that name, also none of that release; CMake links by full names.
install(TARGETS platform product EXPORT KIVProduct LIBRARY DESTINATION lib NAMELINK_SKIP)
install(CODE [[
  foreach(name KIVPlatform KIVProduct)
    file(REMOVE "$ENV{DESTDIR}${CMAKE_INSTALL_PREFIX}/lib/lib${name}.so")
  endforeach()]])
install(DIRECTORY data DESTINATION ${KIV_DATA_DIR})
install(DIRECTORY platform product DESTINATION ${CMAKE_INSTALL_INCLUDEDIR}/KIVProduct
  FILES_MATCHING PATTERN *.h PATTERN tests EXCLUDE PATTERN testing EXCLUDE)

# The pages lie to each other as they do here, so that their links hold.
file(GLOB_RECURSE pages RELATIVE ${PROJECT_SOURCE_DIR} README.md CHANGELOG.md docs/* examples/*
  bench/README.md fuzz/README.md platform/README.md product/README.md)
foreach(page IN LISTS pages)
  cmake_path(GET page PARENT_PATH folder)
  install(FILES ${page} DESTINATION ${CMAKE_INSTALL_DOCDIR}/${folder})
endforeach()

install(EXPORT KIVProduct NAMESPACE KIV:: FILE KIVProductConfig.cmake DESTINATION lib/cmake/KIVProduct)
write_basic_package_version_file(KIVProductConfigVersion.cmake COMPATIBILITY SameMinorVersion)
install(FILES ${PROJECT_BINARY_DIR}/KIVProductConfigVersion.cmake DESTINATION lib/cmake/KIVProduct)
