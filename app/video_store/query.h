// Runs statements on the video library's tables. Errors are texts for users.
#pragma once

#include <functional>

#include "system/sql_row.h"

namespace app {

template <class T>
using VideoAnswer = stage::Result<T, std::string>;

std::string video_db_error(std::string_view text);

VideoAnswer<std::vector<SqlRow>> query_videos(Database& database, std::string_view statement,
                                              const std::vector<SqlValue>& values = {});

// What `change` reads stays valid until it has written. If it fails, everything is undone. Transactions can't
// be nested.
VideoAnswer<void> in_video_transaction(Database& database, const std::function<VideoAnswer<void>()>& change);

std::string wrong_column(size_t index);

// Reads the first columns of a row in order.
template <class... T>
VideoAnswer<void> read_row(const SqlRow& row, T&... to) {
    size_t index = 0;
    if ((read_value(row[index++], to) && ...)) return {};
    return stage::fail(wrong_column(index - 1));
}

}  // namespace app
