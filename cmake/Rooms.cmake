# A room is a folder below src/. Its own files belong to the engine, those in windows/ to the module.

# Adds the sources of the calling room to the libraries they belong to.
function(qm_room)
    file(GLOB engineSources CONFIGURE_DEPENDS *.cpp *.h)
    target_sources(engine PRIVATE ${engineSources})
    if(QM_WINDOWS)
        file(GLOB windowSources CONFIGURE_DEPENDS windows/*.cpp windows/*.h)
        target_sources(module PRIVATE ${windowSources})
    endif()
endfunction()

# Makes the test programs of the calling folder below tests/: ROOM_tests for the engine and, from
# windows/, ROOM_window_tests, which runs offscreen (tests/support/windows/window_main.cpp). Further arguments are libraries to link.
function(qm_tests)
    get_filename_component(room ${CMAKE_CURRENT_SOURCE_DIR} NAME)
    file(GLOB engineTests CONFIGURE_DEPENDS *.cpp *.h)
    if(engineTests)
        add_executable(${room}_tests ${engineTests})
        target_link_libraries(${room}_tests PRIVATE engine test_support GTest::gtest_main ${ARGN})
        add_test(NAME ${room} COMMAND ${room}_tests)
    endif()
    file(GLOB windowTests CONFIGURE_DEPENDS windows/*.cpp windows/*.h)
    if(QM_WINDOWS AND windowTests)
        add_executable(${room}_window_tests ${windowTests})
        target_link_libraries(${room}_window_tests PRIVATE module test_support window_test_main GTest::gtest ${ARGN})
        add_test(NAME ${room}_windows COMMAND ${room}_window_tests)
    endif()
endfunction()
