# The kinds of native target: library, test program and benchmark.

if(NOT VEXIL_GAME_ONLY)
    find_package(GTest REQUIRED)
    find_package(benchmark REQUIRED)
    include(GoogleTest)

    # All test programs share this one's precompiled header.
    file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/test_headers.cpp CONTENT "")
    add_library(test_headers OBJECT EXCLUDE_FROM_ALL ${PROJECT_BINARY_DIR}/test_headers.cpp)
    target_compile_options(test_headers PRIVATE $<$<CONFIG:Release>:-O1>)
    target_link_libraries(test_headers PRIVATE GTest::gmock)
    target_precompile_headers(test_headers PRIVATE <gmock/gmock.h>)
endif()

# All libraries share this one's precompiled header: what most of their sources include.
file(CONFIGURE OUTPUT ${PROJECT_BINARY_DIR}/standard_headers.cpp CONTENT "")
add_library(standard_headers OBJECT EXCLUDE_FROM_ALL ${PROJECT_BINARY_DIR}/standard_headers.cpp)
target_precompile_headers(standard_headers PRIVATE <algorithm> <array> <bit> <cmath> <functional> <map> <memory>
                                                   <optional> <span> <string> <vector>)

# Sets `out` to the given sources or, without any, to every .cpp file in and below the current folder.
function(vexil_sources out)
    set(sources ${ARGN})
    if(NOT sources)
        vexil_find_files(sources CONFIGURE_DEPENDS ${CMAKE_CURRENT_SOURCE_DIR}/*.cpp)
    endif()
    set(${out} ${sources} PARENT_SCOPE)
endfunction()

# vexil_library(<name> [DEPENDS <target>...] [USES <pkg-config module>...] [SOURCES <file>...])
function(vexil_library name)
    cmake_parse_arguments(ARG "" "" "DEPENDS;USES;SOURCES" ${ARGN})
    vexil_sources(sources ${ARG_SOURCES})
    add_library(${name} STATIC)
    vexil_batch(${name} ${sources})
    target_include_directories(${name} PUBLIC ${PROJECT_SOURCE_DIR})
    target_compile_features(${name} PUBLIC cxx_std_20)
    target_precompile_headers(${name} REUSE_FROM standard_headers)
    target_link_libraries(${name} PUBLIC ${ARG_DEPENDS})
    foreach(module IN LISTS ARG_USES)
        if(NOT TARGET PkgConfig::${module})
            pkg_check_modules(${module} REQUIRED QUIET IMPORTED_TARGET GLOBAL ${module})
        endif()
        target_link_libraries(${name} PUBLIC PkgConfig::${module})
    endforeach()
endfunction()

# vexil_test(<name> DEPENDS <target>... [SOURCES <file>...] [ENVIRONMENT <name>=<value>...])
# Builds build/tests/<name>. CTest runs each of its cases in a process of its own, labelled <name>.
function(vexil_test name)
    cmake_parse_arguments(ARG "" "" "DEPENDS;SOURCES;ENVIRONMENT" ${ARGN})
    vexil_sources(sources ${ARG_SOURCES})
    add_executable(${name})
    # Tests are long and run briefly: smaller batches and less optimising have them running soonest.
    set(VEXIL_BATCH_SIZE 3)
    vexil_batch(${name} ${sources})
    target_compile_options(${name} PRIVATE $<$<CONFIG:Release>:-O1>)
    set_target_properties(${name} PROPERTIES RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/tests)
    target_link_libraries(${name} PRIVATE ${ARG_DEPENDS} GTest::gmock GTest::gtest_main)
    target_precompile_headers(${name} REUSE_FROM test_headers)
    if(ARG_ENVIRONMENT)
        set_target_properties(${name} PROPERTIES CROSSCOMPILING_EMULATOR "env;${ARG_ENVIRONMENT}")
    endif()
    gtest_discover_tests(${name} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60 PROPERTIES LABELS ${name} TIMEOUT 300)
endfunction()

add_custom_target(benchmarks)

# vexil_benchmark(<name> DEPENDS <target>... [SOURCES <file>...])
# Builds build/bench/<name> as the target bench_<name>.
function(vexil_benchmark name)
    cmake_parse_arguments(ARG "" "" "DEPENDS;SOURCES" ${ARGN})
    vexil_sources(sources ${ARG_SOURCES})
    add_executable(bench_${name} EXCLUDE_FROM_ALL)
    vexil_batch(bench_${name} ${sources})
    set_target_properties(bench_${name} PROPERTIES OUTPUT_NAME ${name} RUNTIME_OUTPUT_DIRECTORY ${PROJECT_BINARY_DIR}/bench)
    target_link_libraries(bench_${name} PRIVATE ${ARG_DEPENDS} benchmark::benchmark_main)
    add_dependencies(benchmarks bench_${name})
endfunction()
