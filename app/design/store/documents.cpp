/*
 * Reads, lists, writes, renames and copies designs as files of one folder, whose "thumbnails"
 * subfolder holds a picture for a design under the same name. The functions that take a folder
 * path and a name check the name first, then open the folder and go through the shared file
 * helpers, which refuse links. Those that change files hold one lock from their first look at a
 * file to their last step, so what they checked still holds among the threads of this program.
 * Other programs don't take that lock, so a new name is also claimed by a move that refuses to
 * replace.
 */
#include "design/store/documents.h"

#include <algorithm>

#include "base/json/fault.h"
#include "base/message.h"
#include "base/sha256.h"
#include "base/text/unicode.h"
#include "design/store/asset_kind.h"
#include "design/store/place.h"

namespace app {

using namespace stage;
namespace fs = std::filesystem;

// Upper-case digits are refused because write_design compares hashes as text: "AB..." and "ab..."
// would count as two versions.
bool is_design_hash(std::string_view text) {
    return text.size() == hash_length && text.find_first_not_of("0123456789abcdef") == text.npos;
}

// The mutex is shared by all callers and isn't recursive, so code that holds the returned lock
// must not call write_design, rename_design or another function that takes it.
std::unique_lock<std::mutex> lock_designs() {
    static std::mutex lock;
    return std::unique_lock(lock);
}

// An error is swallowed here, so that a thumbnails folder that can't be opened doesn't fail the
// listing, renaming or copying of the designs themselves.
DesignFolder thumbnails_of(const DesignFolder& root) {
    auto folder = DesignFolder::open(root / "thumbnails");
    return folder ? *std::move(folder) : DesignFolder();
}

// Replaces a picture left over under the new name. If the move fails, the old picture is removed,
// because it would otherwise turn up on the next design that gets the old name.
void move_thumbnail(const DesignFolder& from, std::string_view name, const DesignFolder& to,
                    std::string_view new_name) {
    const fs::path file = from / thumbnail_file(name);
    const auto found = check_design_file(file);
    // A result around an optional: the first test catches a failed check, such as a link, and the
    // second a missing file.
    if (!found || !*found) return;
    std::error_code error;
    fs::rename(file, to / thumbnail_file(new_name), error);
    if (error) remove_design_file(file);
}

namespace {

// A missing design is an error, but a thumbnail that is missing or can't be checked only clears
// the flag.
DesignResult<DesignFileInfo> info_of(const DesignFolder& root, const DesignFolder& thumbnails,
                                     const std::string& name) {
    const auto facts = TRY(check_design_file(root / design_file(name)));
    if (!facts) return fail(design_not_found_error(name));
    const auto thumbnail = check_design_file(thumbnails / thumbnail_file(name));
    return DesignFileInfo{name, facts->size, facts->modified_ms, thumbnail && *thumbnail};
}

}  // namespace

DesignResult<DesignFileInfo> design_file_info(const DesignFolder& root, const std::string& name) {
    return info_of(root, thumbnails_of(root), name);
}

// A folder that doesn't exist yet gives an empty list, since an unopened DesignFolder has no
// names.
DesignResult<std::vector<DesignFileInfo>> list_designs(const fs::path& path) {
    const DesignFolder root = TRY(DesignFolder::open(path));
    const DesignFolder thumbnails = thumbnails_of(root);
    std::vector<DesignFileInfo> designs;
    for (std::string& name : TRY(root.names())) {
        if (!name.ends_with(design_ending)) continue;
        // "poster.design.json" becomes "poster".
        name.resize(name.size() - design_ending.size());
        if (!check_design_name(name)) continue;
        // Skips a file that is a link or was removed since names() ran, so that one such file
        // doesn't fail the whole list.
        if (auto info = info_of(root, thumbnails, name)) designs.push_back(*std::move(info));
    }
    std::ranges::sort(designs, {}, &DesignFileInfo::name);
    return designs;
}

DesignResult<ReadDesign> read_design(const fs::path& path, const std::string& name) {
    TRY(check_design_name(name));
    const DesignFolder root = TRY(DesignFolder::open(path));
    // Reads the time first. If the file is replaced in between, the page notices when it next checks.
    const auto facts = TRY(check_design_file(root / design_file(name)));
    // Tested before reading, so that a file over the limit isn't loaded.
    if (facts && facts->size > max_design_bytes) return fail(design_too_large_error());
    auto bytes = TRY(read_design_file(root / design_file(name)));
    // Both are needed, since the file can appear or vanish between the check and the read.
    if (!facts || !bytes) return fail(design_not_found_error(name));
    // Must come before the move below, as hash and size are taken from `bytes`. The size is that
    // of the text read, while the time is from the earlier check.
    DesignFileMeta meta = {name, digest_hex(sha256(*bytes)), bytes->size(), facts->modified_ms};
    return ReadDesign{*std::move(bytes), std::move(meta)};
}

// ---- Writing

DesignError design_too_large_error() {
    return {"too_large", "디자인 파일이 512MB를 넘습니다. 그림은 자산으로 따로 저장하세요."};
}

namespace {

// The cheap checks come first, so a text over the limit is never scanned. The text must be exactly
// one JSON value of any kind: "1" passes, "{} {}" doesn't.
DesignResult<void> check_content(const std::optional<std::string>& base_hash, std::string_view bytes) {
    if (bytes.size() > max_design_bytes) return fail(design_too_large_error());
    if (base_hash && !is_design_hash(*base_hash)) {
        return fail(DesignError("bad_args", "baseHash는 64자리 소문자 16진 SHA-256이어야 합니다."));
    }
    if (const auto tree = scan_json(bytes); !tree) {
        const std::string fault = message_at(tree.error().message, json_place(bytes, tree.error().end));
        return fail(DesignError("invalid_json", fill("JSON이 아닙니다: {}", fault)));
    }
    return {};
}

// Fails unless the version on disk is the one that the page knows.
DesignResult<void> check_version(const std::string& name, const std::optional<std::string>& current,
                                 const std::optional<std::string>& base_hash) {
    // Equal means that both are empty, for a new design under a free name, or that both hold the
    // same hash. What is left: a hash without a file is "missing", a file without a hash "exists",
    // and two different hashes are a "conflict".
    if (current == base_hash) return {};
    if (!current) {
        return fail(DesignError("missing", "읽은 뒤에 파일이 지워졌거나 이름이 바뀌었습니다.",
                                "baseHash 없이 쓰면 이 이름으로 새로 만듭니다."));
    }
    // Both errors below carry the hash on disk, the one that a later write must name to replace
    // this version.
    const JsonValue detail = JsonValue::Object{{"currentHash", *current}};
    if (!base_hash) return fail(design_exists_error(name, detail));
    return fail(DesignError("conflict", "읽은 뒤에 파일이 바뀌었습니다. 덮어쓰지 않았습니다.",
                            "파일을 다시 읽어 합치거나, 다른 이름으로 저장하세요.", detail));
}

// With `false`, a file that another program created after the check is kept and the write fails.
DesignResult<void> write_new(const DesignFolder& root, const std::string& name, std::string_view bytes) {
    const auto written = write_design_file_atomic(root / design_file(name), bytes, false);
    if (!written) return fail(write_error_to_design(name, written.error()));
    return {};
}

}  // namespace

DesignResult<DesignFileMeta> write_design(const fs::path& path, const std::string& name,
                                          const std::optional<std::string>& base_hash,
                                          std::string_view bytes) {
    TRY(check_design_name(name));
    TRY(check_content(base_hash, bytes));
    // Checking and hashing the new text can take long, so both are done before the lock is taken.
    const std::string hash = digest_hex(sha256(bytes));
    const DesignFolder root = TRY(DesignFolder::make(path));
    const fs::path file = root / design_file(name);

    const auto lock = lock_designs();
    // The file is hashed again under the lock; a hash taken earlier could belong to a version that
    // another thread has replaced since.
    const auto current = TRY(hash_design_file(file));
    TRY(check_version(name, current, base_hash));
    if (!current) {
        TRY(write_new(root, name, bytes));
    } else if (current != hash) {
        // Reached only if the bytes differ. Writing what is already there leaves the file and its
        // time alone, so nobody sees a change.
        TRY(write_design_file_atomic(file, bytes, true));
    }
    const auto facts = TRY(check_design_file(file));
    if (!facts) return fail(design_not_found_error(name));
    return DesignFileMeta{name, hash, facts->size, facts->modified_ms};
}

DesignResult<DesignFileInfo> rename_design(const fs::path& path, const std::string& from,
                                           const std::string& to) {
    TRY(check_design_name(from));
    TRY(check_design_name(to));
    const DesignFolder root = TRY(DesignFolder::open(path));
    // Nothing to move, but a design that doesn't exist is still reported.
    if (from == to) return design_file_info(root, from);

    const auto lock = lock_designs();
    if (!TRY(check_design_file(root / design_file(from)))) return fail(design_not_found_error(from));
    const auto moved = rename_design_path(root / design_file(from), root / design_file(to));
    // Told about `to`, since `from` was found just before and a taken name is the failure to
    // expect.
    if (!moved) return fail(write_error_to_design(to, moved.error()));
    sync_folder(root.path());
    const DesignFolder thumbnails = thumbnails_of(root);
    // Only after the design itself has moved, so that a refused rename leaves the picture with its
    // design.
    move_thumbnail(thumbnails, from, thumbnails, to);
    return design_file_info(root, to);
}

DesignResult<DesignFileInfo> duplicate_design(const fs::path& path, const std::string& name,
                                              const std::optional<std::string>& new_name) {
    TRY(check_design_name(name));
    if (new_name) TRY(check_design_name(*new_name));
    const DesignFolder root = TRY(DesignFolder::open(path));

    const auto lock = lock_designs();
    const auto bytes = TRY(read_design_file(root / design_file(name)));
    if (!bytes) return fail(design_not_found_error(name));
    // Leaves room within the 100 characters of a name: " 사본" takes 3, so 7 remain for a space and
    // a number.
    constexpr size_t kept_chars = 90;
    // Without the trimming, a name cut right after a space would get two spaces before the suffix.
    const std::string_view base = trim_white_space_end(truncate_chars(name, kept_chars));
    const std::string target = new_name ? *new_name : TRY(free_design_name(root, base, " 사본"));
    TRY(write_new(root, target, *bytes));
    const DesignFolder thumbnails = thumbnails_of(root);
    const auto thumbnail = read_design_file(thumbnails / thumbnail_file(name));
    // The copy already exists by now, so a picture that can't be read or written is left out
    // rather than reported. It may replace one left over under the target name.
    if (thumbnail && *thumbnail) {
        (void)write_design_file_atomic(thumbnails / thumbnail_file(target), **thumbnail, true);
    }
    return design_file_info(root, target);
}

// ---- Thumbnails

DesignError thumbnail_too_large_error() {
    return {"too_large", "썸네일이 16MB를 넘습니다."};
}

DesignResult<std::string> read_thumbnail(const fs::path& path, const std::string& name) {
    TRY(check_design_name(name));
    const DesignFolder root = TRY(DesignFolder::open(path));
    const DesignFolder thumbnails = TRY(DesignFolder::open(root / "thumbnails"));
    // The design itself isn't looked up, so a name without a design isn't told apart from one
    // without a picture.
    return TRY(read_design_file(thumbnails / thumbnail_file(name))).value_or("");
}

DesignResult<void> write_thumbnail(const fs::path& path, const std::string& name, std::string_view png) {
    TRY(check_design_name(name));
    if (png.size() > max_thumbnail_bytes) return fail(thumbnail_too_large_error());
    if (!png_size(png)) return fail(DesignError("invalid_image", "썸네일은 PNG여야 합니다."));
    const DesignFolder root = TRY(DesignFolder::open(path));

    const auto lock = lock_designs();
    // Checked under the lock, so that rename_design can't take the design away before its picture
    // is written.
    if (!TRY(check_design_file(root / design_file(name)))) return fail(design_not_found_error(name));
    const DesignFolder thumbnails = TRY(DesignFolder::make(root / "thumbnails"));
    TRY(write_design_file_atomic(thumbnails / thumbnail_file(name), png, true));
    return {};
}

}  // namespace app
