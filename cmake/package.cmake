# Describes the Debian package, which tools/package builds.

set(identifier local.stage.Studio)
set(libraries lib/${CMAKE_LIBRARY_ARCHITECTURE}/stage)
set_target_properties(stage PROPERTIES INSTALL_RPATH "$ORIGIN/../${libraries}")
install(TARGETS stage DESTINATION bin)
get_target_property(webgpu_file webgpu IMPORTED_LOCATION)
install(PROGRAMS ${webgpu_file} DESTINATION ${libraries})
# Strips the library, which comes with its debugging symbols.
install(CODE "execute_process(COMMAND \"${CMAKE_STRIP}\" --strip-unneeded
  \"\$ENV{DESTDIR}\${CMAKE_INSTALL_PREFIX}/${libraries}/libwebgpu_wrapper.so\" COMMAND_ERROR_IS_FATAL ANY)")
install(TARGETS whisper-cli whisper-cli-v3 whisper-cli-v4 DESTINATION lib/stage)
# The first start copies them to the user's films.
install(CODE "execute_process(COMMAND \"${PROJECT_SOURCE_DIR}/tools/copy-examples\"
  \"\$ENV{DESTDIR}\${CMAKE_INSTALL_PREFIX}/share/stage/examples\" COMMAND_ERROR_IS_FATAL ANY)")
install(PROGRAMS app/editor_mcp/bridge/mivex-editor-mcp.mjs DESTINATION share/stage/mcp)
install(FILES app/shell/desktop/${identifier}.desktop DESTINATION share/applications)
install(FILES app/shell/desktop/${identifier}.svg DESTINATION share/icons/hicolor/scalable/apps)

# The licences of everything in the package. The pages include their own.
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
# Everything that the program itself starts or loads. Invisible pages run on a display of their own, pages play H.264
# and AAC through libav, Chromium's software driver draws films on machines without a GPU, and letters missing from a
# film's fonts (Hanja, kana) come from installed ones.
set(CPACK_DEBIAN_PACKAGE_DEPENDS "ffmpeg, xvfb, gstreamer1.0-plugins-good, gstreamer1.0-libav, espeak-ng, libvulkan1, \
chromium-common, fonts-noto-cjk, hunspell-ko")
# yt-dlp downloads videos for the library, whose search tools need a Python environment. The desktop's keyring stores
# the keys of services, and Mesa has the drivers of GPUs.
set(CPACK_DEBIAN_PACKAGE_RECOMMENDS "yt-dlp, python3-venv, gnome-keyring | libkf5wallet-bin, \
mesa-vulkan-drivers | vulkan-icd, fonts-noto-color-emoji")
# For agents that can't connect to a URL.
set(CPACK_DEBIAN_PACKAGE_SUGGESTS "nodejs")
include(CPack)
