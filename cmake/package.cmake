# The Debian package: configure with -DSTAGE_PACK_PAGES=ON, build, and run cpack.

set(identifier local.stage.Studio)
set_target_properties(stage PROPERTIES INSTALL_RPATH "$ORIGIN/../lib/stage")
install(TARGETS stage DESTINATION bin)
get_target_property(webgpu_file webgpu IMPORTED_LOCATION)
install(PROGRAMS ${webgpu_file} DESTINATION lib/stage)
install(PROGRAMS app/editor_mcp/bridge/mivex-editor-mcp.mjs DESTINATION share/stage/mcp)
install(FILES app/shell/desktop/${identifier}.desktop DESTINATION share/applications)
install(FILES app/shell/desktop/${identifier}.svg DESTINATION share/icons/hicolor/scalable/apps)

set(CPACK_GENERATOR DEB)
set(CPACK_PACKAGE_NAME stage)
set(CPACK_PACKAGE_VERSION 0.1.0)
set(CPACK_PACKAGE_CONTACT "Stage <stage@localhost>")
set(CPACK_PACKAGE_DESCRIPTION_SUMMARY "Compose motion graphics and video")
set(CPACK_PACKAGING_INSTALL_PREFIX /usr)
set(CPACK_STRIP_FILES ON)
set(CPACK_DEBIAN_FILE_NAME DEB-DEFAULT)
set(CPACK_DEBIAN_PACKAGE_SECTION video)
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS ON)
set(CPACK_DEBIAN_PACKAGE_SHLIBDEPS_PRIVATE_DIRS ${webgpu_folder})
# Pages that nobody sees have a display of their own; pages play H.264 and AAC through libav.
set(CPACK_DEBIAN_PACKAGE_DEPENDS "ffmpeg, xvfb, gstreamer1.0-plugins-good, gstreamer1.0-libav, espeak-ng")
# Its software driver serves machines without a GPU; videos for the library come by yt-dlp; the desktop's keyring
# holds the keys of services.
set(CPACK_DEBIAN_PACKAGE_RECOMMENDS "chromium-common, yt-dlp, gnome-keyring | libkf5wallet-bin")
include(CPack)
