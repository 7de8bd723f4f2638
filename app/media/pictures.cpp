/*
 * Builds ffmpeg commands whose single filter chain deinterlaces, retimes, scales and converts
 * colours, in that order. `picture_command` puts the chain together from the probe and the wanted
 * form. For HDR it also has `hdr_table` write a conversion table, once for each transfer, and runs
 * ffmpeg in that folder. JPEG and PNG get their encoders here, while callers add those for the
 * other forms.
 */
#include "media/pictures.h"

#include <vector>

#include "base/files.h"
#include "base/message.h"
#include "base/text/number_text.h"
#include "stage-media/video/convert.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

namespace {

// ffmpeg can't convert HDR as the program's own films do, so it gets the conversion as a table. The file is
// in the folder where ffmpeg runs.
Result<std::string, std::string> hdr_table(const fs::path& folder, std::string_view transfer) {
    constexpr int side = 33;  // accurate to 2 of 255 levels
    std::string name = fill("{}.cube", transfer);
    std::error_code error;
    // An existing table is reused unchecked, so a changed conversion needs a new file name.
    if (fs::exists(folder / name, error)) return name;

    std::vector<uint16_t> coded;
    for (int i = 0; i < side * side * side; ++i) {
        // Red changes fastest, as the format requires, and the last value is full opacity. For i =
        // 34 the steps are 1, 1, 0 and 32, stored as 2047, 2047, 0 and 65535.
        for (int step : {i % side, i / side % side, i / side / side, side - 1}) {
            coded.push_back(uint16_t(step * 65535 / (side - 1)));
        }
    }
    std::vector<uint8_t> shown(coded.size());
    hdr_to_rgba({reinterpret_cast<const uint8_t*>(coded.data()), coded.size() * 2}, transfer, shown);
    std::string table = fill("LUT_3D_SIZE {}\n", side);
    for (size_t i = 0; i < shown.size(); i += 4) {
        for (size_t channel = 0; channel < 3; ++channel)
            table += fixed_number(shown[i + channel] / 255.0, 4) + ' ';
        table += '\n';
    }
    TRY(write_file(folder / name, table));
    return name;
}

// Returns what follows the size in the "scale" filter.
std::string color_filters(PictureForm form, std::string_view matrix, std::string_view hdr_table) {
    if (!hdr_table.empty()) {
        return fill(":in_color_matrix=bt2020:out_range=pc,format=rgb48le,lut3d={},scale={}", hdr_table,
                    form == PictureForm::Film
                        ? fill("out_color_matrix=bt709:out_range=tv,format=yuv420p{}", film_colors)
                        : "out_color_matrix=bt601:out_range=pc,format=yuvj420p");
    }
    // These forms stay in RGB to keep the transparency.
    if (form == PictureForm::Png || form == PictureForm::Clear)
        return fill(":in_color_matrix={}:out_range=pc,format={}", matrix,
                    form == PictureForm::Png ? "rgba" : "bgra");
    if (form == PictureForm::Film) {
        return fill(":out_range=tv,format=yuv420p{}{}",
                    matrix == "bt709" ? "" : fill(",colormatrix={}:bt709", matrix), film_colors);
    }
    if (matrix == "bt601") return ":out_range=pc,format=yuvj420p";
    // The pictures must be labelled with their new matrix, or the second "scale" could convert
    // them again by the old label.
    return fill(
        ":out_range=tv,format=yuv420p,colormatrix={}:bt601,setparams=colorspace=bt470bg,"
        "scale=in_range=tv:out_range=pc,format=yuvj420p",
        matrix);
}

}  // namespace

std::string scale_filter(uint32_t height) {
    // Both sides are even and at least 2, as yuv420p needs. The width follows from the display
    // shape: 720x576 shown at 16:9 becomes 1024x576. The quotes keep the commas from ending the
    // filter.
    return fill("scale='max(round(oh*dar/2),1)*2':'max(trunc(min({},ih)/2),1)*2'", height);
}

PictureForm picture_form(const MediaProbe& probe) {
    return probe.has_alpha ? PictureForm::Png : PictureForm::Jpeg;
}

Result<ChildCommand, std::string> picture_command(const MediaJob& job, PictureForm form, uint32_t height,
                                                  std::initializer_list<std::string_view> before,
                                                  std::string_view timing) {
    const MediaProbe& probe = job.probe();
    std::vector<std::string_view> options(before);
    // Keeps the filters running when a recording changes its size, as calls and recorded windows do. New
    // filters would count the pictures from there. The one that joins interlaced fields can't continue.
    if (!probe.is_interlaced) options.insert(options.end(), {"-reinit_filter", "0"});
    // Must be among the input's options, since after the input "-c:v" would choose an encoder.
    if (const auto decoder = clear_decoder(probe.codec); probe.has_alpha && !decoder.empty())
        options.insert(options.end(), {"-c:v", decoder});
    ChildCommand command = TRY(media_command(job.film(), options));
    std::string table;
    if (!probe.transfer.empty()) {
        // The filter names the table without its folder, so ffmpeg has to run there.
        command.folder = TRY(editor_cache_dir());
        table = TRY(hdr_table(command.folder, probe.transfer));
    }
    // The capital V skips cover pictures. `timing` must end with a comma, and the colour part must
    // directly follow the scale filter, whose options it continues.
    command.add({"-map", "0:V:0", "-vf",
                 fill("{}{}{}{}", probe.is_interlaced ? "bwdif=send_frame:deint=interlaced," : "", timing,
                      scale_filter(height), color_filters(form, probe.matrix, table))});
    if (form == PictureForm::Jpeg) command.add({"-f", "image2pipe", "-c:v", "mjpeg"});
    if (form == PictureForm::Png)
        command.add({"-f", "image2pipe", "-c:v", "png", "-compression_level", "1", "-pred", "up"});
    return command;
}

}  // namespace app
