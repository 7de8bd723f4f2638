# The Debian package: tools/package builds it.

set(identifier local.stage.Studio)
set(libraries lib/${CMAKE_LIBRARY_ARCHITECTURE}/stage)
set_target_properties(stage PROPERTIES INSTALL_RPATH "$ORIGIN/../${libraries}")
install(TARGETS stage DESTINATION bin)
get_target_property(webgpu_file webgpu IMPORTED_LOCATION)
install(PROGRAMS ${webgpu_file} DESTINATION ${libraries})
# Comes with all it was built with.
install(CODE "execute_process(COMMAND \"${CMAKE_STRIP}\" --strip-unneeded
  \"\$ENV{DESTDIR}\${CMAKE_INSTALL_PREFIX}/${libraries}/libwebgpu_wrapper.so\" COMMAND_ERROR_IS_FATAL ANY)")
install(TARGETS whisper-cli whisper-cli-v3 whisper-cli-v4 DESTINATION lib/stage)
# The first start puts them among the user's films.
install(CODE "execute_process(COMMAND \"${PROJECT_SOURCE_DIR}/tools/copy-examples\"
  \"\$ENV{DESTDIR}\${CMAKE_INSTALL_PREFIX}/share/stage/examples\" COMMAND_ERROR_IS_FATAL ANY)")
install(PROGRAMS app/editor_mcp/bridge/mivex-editor-mcp.mjs DESTINATION share/stage/mcp)
install(FILES app/shell/desktop/${identifier}.desktop DESTINATION share/applications)
install(FILES app/shell/desktop/${identifier}.svg DESTINATION share/icons/hicolor/scalable/apps)

# What it is made of, with everybody's terms. The pages bring theirs along.
set(copyright ${CMAKE_CURRENT_BINARY_DIR}/copyright)
install(CODE "execute_process(COMMAND \"${PROJECT_SOURCE_DIR}/tools/licenses\" \"${copyright}\" COMMAND_ERROR_IS_FATAL ANY)")
install(FILES ${copyright} DESTINATION share/doc/stage)
set(changelog ${CMAKE_CURRENT_BINARY_DIR}/changelog)
file(WRITE ${changelog} "stage (0.1.0) unstable; urgency=medium\n\n  * First version.\n\n"
  " -- Stage <stage@example.org>  Fri, 01 Jan 2027 00:00:00 +0000\n")
execute_process(COMMAND gzip -9nf ${changelog})
install(FILES ${changelog}.gz DESTINATION share/doc/stage)
set(manual ${CMAKE_CURRENT_BINARY_DIR}/stage.1)
configure_file(app/shell/desktop/stage.1 ${manual} COPYONLY)
execute_process(COMMAND gzip -9nkf ${manual})
install(FILES ${manual}.gz DESTINATION share/man/man1)

set(CPACK_GENERATOR DEB)
set(CPACK_PACKAGE_NAME stage)
set(CPACK_PACKAGE_VERSION 0.1.0)
set(CPACK_PACKAGE_CONTACT "Stage <stage@example.org>")
set(CPACK_PACKAGE_DESCRIPTION_SUMMARY "Compose motion graphics and video")
set(CPACK_PACKAGE_DESCRIPTION "An editor for films made of shapes, text, pictures, video and sound, with a\ndesign canvas, a video library, and tools for agents.")
set(CPACK_PACKAGING_INSTALL_PREFIX /usr)
set(CPACK_STRIP_FILES ON)
set(CPACK_DEBIAN_FILE_NAME DEB-DEFAULT)
set(CPACK_DEBIAN_PACKAGE_SECTION video)
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS ON)
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS_PRIVATE_DIRS ${webgpu_folder})
# What the program starts or loads by itself. Pages that nobody sees have a display of their own; pages play H.264 and AAC
# through libav; Chromium's software driver draws films on machines without a GPU; letters that a film's fonts lack
# (Hanja, kana) come from the machine's.
set(CPACK_DEBIAN_PACKAGE_DEPENDS "ffmpeg, xvfb, gstreamer1.0-plugins-good, gstreamer1.0-libav, espeak-ng, libvulkan1, \
chromium-common, fonts-noto-cjk, hunspell-ko")
# Videos for the library come by yt-dlp, and the tools that search it want an environment; the desktop's keyring holds
# the keys of services; GPUs have their drivers in Mesa.
set(CPACK_DEBIAN_PACKAGE_RECOMMENDS "yt-dlp, python3-venv, gnome-keyring | libkf5wallet-bin, \
mesa-vulkan-drivers | vulkan-icd, fonts-noto-color-emoji")
# For agents that can't use an address.
set(CPACK_DEBIAN_PACKAGE_SUGGESTS "nodejs")
include(CPack)
