/*
 * Passes statements to the database and turns its errors into texts for users. `for_users` does so
 * for queries and for both ends of a transaction.
 */
#include "video_store/query.h"

#include "base/message.h"

namespace app {

using namespace stage;

namespace {

template <class T>
VideoAnswer<T> for_users(Result<T, std::string> answer) {
    if (!answer) return fail(video_db_error(answer.error()));
    return answer;
}

}  // namespace

std::string video_db_error(std::string_view text) {
    return fill("DB 오류: {}", text);
}

VideoAnswer<std::vector<SqlRow>> query_videos(Database& database, std::string_view statement,
                                              const std::vector<SqlValue>& values) {
    return for_users(database.query(statement, values));
}

VideoAnswer<void> in_video_transaction(Database& database, const std::function<VideoAnswer<void>()>& change) {
    Transaction transaction = TRY(for_users(Transaction::begin(database)));
    // A failed change returns here, so the commit is never reached. Its error is passed on as it
    // is, since it is already a text for users.
    TRY(change());
    return for_users(transaction.commit());
}

std::string wrong_column(size_t index) {
    return video_db_error(fill("column {} has a value of another type", index));
}

}  // namespace app
