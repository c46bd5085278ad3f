# JPEG samples of 12 bits. libjpeg-turbo has them itself from version 3 on. Earlier ones are built a
# second time, once, when CMake first runs, and kept in build/jpeg12 for all presets. Where Debian's
# sources can't be reached everything else still builds, and 12-bit JPEG answers that it isn't
# available.
include(CheckCXXSymbolExists)
set(CMAKE_REQUIRED_LIBRARIES JPEG::JPEG)
check_cxx_symbol_exists(jpeg12_read_scanlines "cstdio;jpeglib.h" QM_JPEG_HAS_12_BITS)
unset(CMAKE_REQUIRED_LIBRARIES)
if(QM_JPEG_HAS_12_BITS)
    function(qm_use_jpeg12 sourceFile)
        set_source_files_properties(${sourceFile} TARGET_DIRECTORY engine PROPERTIES
            COMPILE_DEFINITIONS "QM_HAS_JPEG12;QM_JPEG12_IN_LIBRARY")
    endfunction()
    return()
endif()
option(QM_JPEG12 "Build the 12-bit copy of the JPEG library" ON)

set(jpeg12Folder ${CMAKE_SOURCE_DIR}/build/jpeg12)
if(QM_JPEG12 AND NOT QM_JPEG12_TRIED AND NOT EXISTS ${jpeg12Folder}/libjpeg12.a)
    message(STATUS "Building the JPEG library for 12 bits")
    execute_process(COMMAND ${CMAKE_SOURCE_DIR}/cmake/build_jpeg12.sh ${jpeg12Folder}
        RESULT_VARIABLE jpeg12Failed OUTPUT_QUIET ERROR_FILE ${CMAKE_BINARY_DIR}/jpeg12.log TIMEOUT 600)
    if(jpeg12Failed)
        message(STATUS "  not available, see ${CMAKE_BINARY_DIR}/jpeg12.log; try again with -U QM_JPEG12_TRIED")
    endif()
    set(QM_JPEG12_TRIED ON CACHE INTERNAL "")
endif()

# Lets one source file of the engine use the copy in place of the system's library.
function(qm_use_jpeg12 sourceFile)
    if(QM_JPEG12 AND EXISTS ${jpeg12Folder}/libjpeg12.a)
        set_source_files_properties(${sourceFile} TARGET_DIRECTORY engine PROPERTIES
            INCLUDE_DIRECTORIES ${jpeg12Folder}/include COMPILE_DEFINITIONS QM_HAS_JPEG12)
        target_link_libraries(engine PRIVATE ${jpeg12Folder}/libjpeg12.a)
    endif()
endfunction()
