/*
 * Stores the vectors of product pictures as blobs and loads them all back.
 */
#include "video_store/products/embeds.h"

namespace app {

using namespace stage;

VideoAnswer<void> store_image_vector(Database& database, const std::string& key, const ImageVector& image) {
    // When the key exists, only the picture and its vector are replaced. A key must therefore
    // always stand for the same job, kind and item.
    TRY(query_videos(
        database,
        "INSERT INTO video_embeds (key, job_id, kind, item, image, vec) VALUES (?1, ?2, ?3, ?4, "
        "?5, ?6) ON CONFLICT(key) DO UPDATE SET image = excluded.image, vec = excluded.vec",
        {key, image.job, image.kind, image.item, image.image, SqlBlob{vector_bytes(image.vector)}}));
    return {};
}

VideoAnswer<std::vector<ImageVector>> load_image_vectors(Database& database) {
    std::vector<ImageVector> images;
    // The row callback returns nothing, so a failure is remembered here and returned after the
    // query has ended.
    VideoAnswer<void> read;
    const auto on_row = [&](SqlRow& row) {
        ImageVector& image = images.emplace_back();
        // The vector is the fifth column; read_row takes just the four texts before it.
        const auto* blob = std::get_if<SqlBlob>(&row[4]);
        if (const auto texts = read_row(row, image.job, image.kind, image.item, image.image); !texts)
            read = texts;
        if (blob) image.vector = vector_from_bytes(blob->bytes);
        if (!blob) read = fail(wrong_column(4));
    };
    const auto rows =
        database.each_row("SELECT job_id, kind, item, image, vec FROM video_embeds", {}, on_row);
    if (!rows) return fail(video_db_error(rows.error()));
    TRY(std::move(read));
    return images;
}

}  // namespace app
