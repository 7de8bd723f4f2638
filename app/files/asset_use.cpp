/*
 * Tries out a new file in the way a film would use it, by handing it to the decoder or prober for
 * its kind, and turns a failure into a message for the user. Pictures get a second look after a
 * failure, to tell one that is too large from one that is damaged. For fonts, family_in_font
 * settles which family name the film should use.
 */
#include "files/asset_use.h"

#include <algorithm>
#include <fstream>

#include "files/asset_probe.h"
#include "stage-media/audio/plan.h"
#include "stage-media/still/decode.h"
#include "stage-media/still/size.h"
#include "stage-media/video/probe.h"
#include "stage-text/fonts/fonts.h"
#include "system/tools.h"

namespace app {

using namespace stage;

namespace {

ToolError unusable(std::string_view reason) {
    return tool_error("invalid_asset", reason, "원본을 다시 복사하거나 다른 파일을 고르세요.");
}

}  // namespace

// A size that can't be read also gives false, so false doesn't mean that the picture is usable.
bool has_too_many_pixels(std::string_view picture) {
    const auto size = read_picture_size(picture);
    return size && !check_image_size(size->width, size->height);
}

bool is_too_large_picture(const std::filesystem::path& file) {
    // Metadata such as the colour profile can take megabytes in pictures for printing.
    std::string head(4 << 20, '\0');
    std::ifstream in(file, std::ios::binary);
    in.read(head.data(), std::streamsize(head.size()));
    // Most pictures are shorter than the buffer. Without the cut, zeros would follow the real
    // bytes. A file that can't be opened leaves nothing.
    head.resize(size_t(in.gcount()));
    return has_too_many_pixels(head);
}

// Fonts pass without a test here.
ToolResult<void> check_asset_use(const std::filesystem::path& path, AssetKind kind) {
    const Ffmpeg ffmpeg = {find_ffmpeg().value_or("")};
    // The size is examined only after decoding has failed, and merely chooses the message.
    if (kind == AssetKind::Image && !decode_image_file(ffmpeg, path)) {
        return fail(unusable(is_too_large_picture(path) ? too_large_picture
                                                        : "그림이 손상되었거나 끝까지 저장되지 않았습니다."));
    }
    if (kind == AssetKind::Audio && !check_sound(ffmpeg, path))
        return fail(unusable("재생할 수 있는 소리가 없는 파일입니다."));
    if (kind == AssetKind::Video && !probe_video(ffmpeg, path)) return fail(unusable(cut_off_film));
    return {};
}

ToolResult<std::string> family_in_font(std::string_view file, const std::string& wanted) {
    FontRegistry fonts = new_font_registry();
    const auto faces =
        register_font_data(fonts, std::make_shared<const std::vector<uint8_t>>(file.begin(), file.end()));
    if (!faces || faces->empty()) return fail(unusable("글꼴 파일을 읽을 수 없습니다."));
    const auto is_wanted = [&](const FontFaceInfo& face) { return face.family == wanted; };
    const auto is_like_first = [&](const FontFaceInfo& face) { return face.family == faces->front().family; };
    // With a single family in the file there is no doubt which one is meant, so the wanted name is
    // returned even if the font calls itself something else.
    if (std::ranges::all_of(*faces, is_like_first) || std::ranges::any_of(*faces, is_wanted)) return wanted;
    // East Asian font collections have a family for each country.
    const auto korean =
        std::ranges::find_if(*faces, [](const FontFaceInfo& face) { return face.family.ends_with(" KR"); });
    // If the wanted "X" isn't among "X JP" and "X KR", the result is "X KR". Without a Korean
    // family it is the first one.
    return korean == faces->end() ? faces->front().family : korean->family;
}

}  // namespace app
