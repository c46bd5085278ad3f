# Compiler settings that hold for every target. Warnings are errors only where CMake is told so, as
# .ci/run does: newer compilers have new warnings, and those must keep nobody from the program.
include(CheckCXXCompilerFlag)

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/lib)
# Left to itself, CMake makes room for a longer search path with empty pieces, and for each of them
# the system looks for libraries in the current folder, which may be full of other people's files.
set(CMAKE_BUILD_WITH_INSTALL_RPATH ON)
set(CMAKE_INSTALL_RPATH "$ORIGIN/../lib")

# Floating-point results must be the same in every build, so neither contraction nor fast-math.
# Fields left out of an initialiser have their default values, which is what they are there for.
add_compile_options(-Wall -Wextra -Wno-missing-field-initializers -ffp-contract=off)
# Changes no result: nobody traps floating-point exceptions, and without them loops with choices in
# them can use vector instructions.
add_compile_options(-fno-trapping-math)
# Some compilers use vector instructions for loops of any length only when asked to.
check_cxx_compiler_flag(-fvect-cost-model=dynamic QM_HAS_VECTOR_COSTS)
set(CMAKE_CXX_FLAGS_RELEASE "-O2 -g1")
set(CMAKE_C_FLAGS_RELEASE "-O2 -g1")

if(QM_SANITIZE)
    add_compile_options(-fsanitize=address,undefined -fno-sanitize-recover=all -fno-omit-frame-pointer)
    add_link_options(-fsanitize=address,undefined)
    add_compile_definitions(_GLIBCXX_ASSERTIONS)
    set(CMAKE_CXX_FLAGS_RELEASE "-O1 -g1")
    set(CMAKE_C_FLAGS_RELEASE "-O1 -g1")
endif()

if(QM_FUZZ)
    add_compile_options(-fsanitize=address,fuzzer-no-link -fno-omit-frame-pointer)
    add_link_options(-fsanitize=address)
    add_compile_definitions(_GLIBCXX_ASSERTIONS)
endif()

find_program(CCACHE ccache)
if(CCACHE)
    set(CMAKE_C_COMPILER_LAUNCHER ${CCACHE})
    set(CMAKE_CXX_COMPILER_LAUNCHER ${CCACHE})
endif()
