# What `cmake --install build/release --prefix FOLDER` puts where. Programs find their libraries and
# data files from their own place, so any folder will do.
set(qmLibraries lib/quillomere)
install(TARGETS quillomere RUNTIME DESTINATION bin)
install(TARGETS platform_base engine LIBRARY DESTINATION ${qmLibraries})
set_target_properties(quillomere PROPERTIES INSTALL_RPATH "$ORIGIN/../${qmLibraries};$ORIGIN/../lib")
set_target_properties(platform_base engine PROPERTIES INSTALL_RPATH "$ORIGIN")
if(QM_WINDOWS)
    install(TARGETS platform_qt module qmsvc LIBRARY DESTINATION ${qmLibraries})
    set_target_properties(platform_qt module qmsvc PROPERTIES INSTALL_RPATH "$ORIGIN")
endif()
install(DIRECTORY resources/ DESTINATION share/quillomere)

# Desktops find the program and its icon here.
install(FILES resources/desktop/quillomere.desktop DESTINATION share/applications)
install(FILES resources/desktop/quillomere.svg DESTINATION share/icons/hicolor/scalable/apps)
foreach(size 16 24 32 48 64 128 256)
    install(FILES resources/desktop/quillomere-${size}.png
        DESTINATION share/icons/hicolor/${size}x${size}/apps RENAME quillomere.png)
endforeach()
