# importer_folder(tessellation/data USES foundation geometry/core)
#
# Declares the sources of one folder as an object library; they are found by themselves.
# Files named *_test.cpp go to the test program.  USES tells which other folders this
# one may include, and .ci/run fails where it includes another; it is no link, since some folders
# need each other.
set_property(GLOBAL PROPERTY IMPORTER_OBJECTS "")
set_property(GLOBAL PROPERTY IMPORTER_TEST_SOURCES "")

function(importer_folder folder)
  cmake_parse_arguments(ARG "" "" "USES" ${ARGN})
  file(GLOB sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.cpp)
  set(tests ${sources})
  list(FILTER sources EXCLUDE REGEX "_test\\.cpp$")
  list(FILTER tests INCLUDE REGEX "_test\\.cpp$")
  set_property(GLOBAL APPEND PROPERTY IMPORTER_TEST_SOURCES ${tests})
  if(sources)
    string(REPLACE "/" "_" target ${folder})
    add_library(${target} OBJECT ${sources})
    target_include_directories(${target} PRIVATE ${PROJECT_SOURCE_DIR}/src)
    target_include_directories(${target} SYSTEM PRIVATE ${OCCT_INCLUDE_DIR})
    set_property(GLOBAL APPEND PROPERTY IMPORTER_OBJECTS $<TARGET_OBJECTS:${target}>)
  endif()
endfunction()

# importer_program(NAME source.cpp...)
#
# A program that stands on all folders at once: the tests, a benchmark, a fuzzer.
function(importer_program name)
  get_property(objects GLOBAL PROPERTY IMPORTER_OBJECTS)
  add_executable(${name} ${ARGN} ${objects})
  target_include_directories(${name} PRIVATE ${PROJECT_SOURCE_DIR}/src ${PROJECT_SOURCE_DIR})
  target_include_directories(${name} SYSTEM PRIVATE ${OCCT_INCLUDE_DIR}
    ${PROJECT_SOURCE_DIR}/tests/support/opencascade)  # a header that its package lacks
  target_link_libraries(${name} PRIVATE ZLIB::ZLIB ${FREETYPE_LIBRARIES} ${Fontconfig_LIBRARIES}
    ${OCCT_LIBRARIES} Threads::Threads ${CMAKE_DL_LIBS})
endfunction()
