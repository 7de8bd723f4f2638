// Draws the transparent film of a component.
#pragma once

#include "html_movies/render.h"

namespace app {

// Called after each frame with the number of frames written. If it fails, the film is abandoned.
using FrameProgress = std::function<HtmlResult<void>(uint32_t frames)>;

// Draws all frames of a component into a new file, and checks that the file contains them.
HtmlResult<void> write_html_movie(const HtmlRender& render, const std::filesystem::path& path,
                                  const FrameProgress& progress);

// Makes the film that is shown during editing, with its record. If it has motion blur, this is a draft, and
// exports make the final one. Returns the path in the folder of films.
HtmlResult<std::string> render_html_movie(App& app, const std::filesystem::path& projects,
                                          const std::string& id, const Component& component,
                                          const FrameProgress& progress);

// Agents can change files too, so an export only draws components in the form that the user last applied.
// This folder has their digests.
HtmlResult<std::filesystem::path> html_approvals_folder();
std::string component_digest(const Component& component);

}  // namespace app
