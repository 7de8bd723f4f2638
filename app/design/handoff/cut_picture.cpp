// Saves a design as a picture for films made of clips.
#include "base/files.h"
#include "base/sha256.h"
#include "design/handoff/handoff.h"
#include "design/store/asset_kind.h"
#include "design/store/names.h"
#include "system/tools.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

// Films refer to the file from then on, so it isn't removed when the design changes. Equal pictures are
// stored once.
DesignResult<std::string> keep_cut_picture(const std::string& name, std::string_view png) {
    TRY(check_design_name(name));
    if (!png_size(png)) return fail(DesignError("invalid_asset", "PNG 그림이 아닙니다."));
    const auto data = make_app_data_dir();
    if (!data) return fail(DesignError("io", data.error()));
    const fs::path folder = *data / "design-pictures" / digest_hex(sha256(png)).substr(0, 16);
    std::error_code error;
    fs::create_directories(folder, error);
    const fs::path file = folder / (name + ".png");
    if (!error && fs::exists(file, error)) return file.string();
    if (error) return fail(error);
    if (auto written = write_file(file, png); !written) {
        return fail(DesignError("io", written.error()));
    }
    return file.string();
}

}  // namespace app
