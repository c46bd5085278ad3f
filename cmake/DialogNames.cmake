# Gives sources and tests the names of controls from the templates in resources/dialogs: for
#     edit 1212 Strength w=44
# of 516_contrast.dlg the header dialogs/contrast.h says `kStrength = 1212` in qm::dialogs::contrast.
function(qm_dialog_names target)
    set(folder ${CMAKE_BINARY_DIR}/dialog_names)
    file(GLOB templates CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/resources/dialogs/*.dlg)
    set_property(DIRECTORY APPEND PROPERTY CMAKE_CONFIGURE_DEPENDS ${templates})
    foreach(template ${templates})
        get_filename_component(file ${template} NAME_WE)
        string(REGEX REPLACE "^([0-9]+)_(.*)" "\\1;\\2" parts ${file})
        list(GET parts 0 number)
        list(GET parts 1 dialog)
        set(names "inline constexpr int kDialog = ${number};\n")
        file(STRINGS ${template} lines REGEX "^ +[a-z]+ [0-9]+ [A-Z]")
        foreach(line ${lines})
            string(REGEX REPLACE "^ +[a-z]+ ([0-9]+) ([A-Za-z0-9]+).*" "inline constexpr int k\\2 = \\1;" name "${line}")
            string(APPEND names "${name}\n")
        endforeach()
        file(CONFIGURE OUTPUT ${folder}/dialogs/${dialog}.h CONTENT
            "// The controls of ${file}.dlg.\n#pragma once\n\nnamespace qm::dialogs::${dialog} {\n\n${names}\n}  // namespace qm::dialogs::${dialog}\n"
            @ONLY)
    endforeach()
    target_include_directories(${target} PUBLIC ${folder})
endfunction()
