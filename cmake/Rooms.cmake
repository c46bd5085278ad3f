# A room is a folder below src/engine/ or src/windows/; its sources belong to the engine or the module.
# Rooms are found by themselves, and so are their sources, also those in folders by subject.

# The library of the rooms below a folder.
function(qm_rooms_of floor library)
    file(GLOB rooms CONFIGURE_DEPENDS ${floor}/*/CMakeLists.txt)
    foreach(file ${rooms})
        get_filename_component(room ${file} DIRECTORY)
        set(qmLibrary ${library})
        add_subdirectory(${room})
    endforeach()
endfunction()

# Adds the sources of the calling room.
function(qm_room)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp *.h)
    target_sources(${qmLibrary} PRIVATE ${sources})
endfunction()

# For sources of the calling room, given by name or pattern, that are full of long loops over plain
# arrays: these gain most from vector instructions.
function(qm_quick_sources)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${ARGN})
    set_source_files_properties(${sources} TARGET_DIRECTORY engine PROPERTIES COMPILE_OPTIONS "-O3")
endfunction()

# Makes the test program of the calling folder, which has the place of what it tests: ROOM_tests
# below tests/engine/, ROOM_window_tests below tests/windows/. The latter run offscreen
# (tests/support/windows/window_main.cpp). Further arguments are libraries to link.
function(qm_tests)
    get_filename_component(room ${CMAKE_CURRENT_SOURCE_DIR} NAME)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS *.cpp *.h)
    if(CMAKE_CURRENT_SOURCE_DIR MATCHES "/tests/engine/")
        add_executable(${room}_tests ${sources})
        target_link_libraries(${room}_tests PRIVATE engine test_support GTest::gtest_main ${ARGN})
        add_test(NAME ${room} COMMAND ${room}_tests)
    else()
        add_executable(${room}_window_tests ${sources})
        target_link_libraries(${room}_window_tests PRIVATE module test_support window_test_main GTest::gtest ${ARGN})
        add_test(NAME ${room}_windows COMMAND ${room}_window_tests)
    endif()
endfunction()
