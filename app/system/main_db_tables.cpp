// The history of the database's tables. Steps that were ever released must never change.
#include "system/database.h"

namespace app {

// The entry at index i takes a database from version i to i + 1; main_db.cpp runs it and sets
// user_version in the same transaction. A new file at 0 gets all five, one at version 3 only the
// last two. New steps go at the end, along with a higher `main_db_version`. SQLite refuses to add
// a column twice, so the ALTER steps rely on the version check. In the last step existing jobs get
// 'fashion' from the column's default, then those with done = 0 become 'auto'. Rows in
// claude_calls don't reference video_jobs, so they stay when a job is deleted.
const std::string_view main_db_steps[main_db_version] = {
    R"sql(
CREATE TABLE IF NOT EXISTS video_jobs (
  id TEXT PRIMARY KEY,
  source TEXT NOT NULL,
  title TEXT NOT NULL DEFAULT '',
  channel TEXT NOT NULL DEFAULT '',
  webpage_url TEXT NOT NULL DEFAULT '',
  duration REAL NOT NULL DEFAULT 0,
  dir TEXT NOT NULL DEFAULT '',
  frames_dir TEXT NOT NULL DEFAULT '',
  frame_count INTEGER NOT NULL DEFAULT 0,
  model TEXT NOT NULL DEFAULT '',
  via TEXT NOT NULL DEFAULT '',
  notes TEXT NOT NULL DEFAULT '[]',
  step TEXT NOT NULL DEFAULT 'download',
  label TEXT NOT NULL DEFAULT '',
  done INTEGER NOT NULL DEFAULT 0,
  error TEXT,
  created_at INTEGER NOT NULL,
  finished_at INTEGER
);
CREATE TABLE IF NOT EXISTS video_transcript (
  job_id TEXT NOT NULL REFERENCES video_jobs(id) ON DELETE CASCADE,
  idx INTEGER NOT NULL,
  start REAL NOT NULL,
  end REAL NOT NULL,
  text TEXT NOT NULL,
  PRIMARY KEY (job_id, idx)
);
CREATE TABLE IF NOT EXISTS video_moments (
  job_id TEXT NOT NULL REFERENCES video_jobs(id) ON DELETE CASCADE,
  idx INTEGER NOT NULL,
  start REAL NOT NULL,
  end REAL NOT NULL,
  summary TEXT NOT NULL DEFAULT '',
  mentioned TEXT NOT NULL DEFAULT '[]',
  frames TEXT NOT NULL DEFAULT '[]',
  error TEXT,
  PRIMARY KEY (job_id, idx)
);
CREATE TABLE IF NOT EXISTS video_items (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  job_id TEXT NOT NULL REFERENCES video_jobs(id) ON DELETE CASCADE,
  moment_idx INTEGER NOT NULL,
  category TEXT NOT NULL DEFAULT '',
  name TEXT NOT NULL DEFAULT '',
  brand TEXT NOT NULL DEFAULT '',
  color TEXT NOT NULL DEFAULT '',
  material TEXT NOT NULL DEFAULT '',
  fit TEXT NOT NULL DEFAULT '',
  details TEXT NOT NULL DEFAULT '',
  evidence TEXT NOT NULL DEFAULT '',
  frame_second REAL NOT NULL DEFAULT 0,
  confidence REAL NOT NULL DEFAULT 0,
  search_query TEXT NOT NULL DEFAULT ''
);
CREATE INDEX IF NOT EXISTS video_items_job ON video_items(job_id, moment_idx);
CREATE INDEX IF NOT EXISTS video_items_brand ON video_items(brand);
CREATE INDEX IF NOT EXISTS video_items_category ON video_items(category);
)sql",
    R"sql(
ALTER TABLE video_items ADD COLUMN box TEXT;
CREATE TABLE IF NOT EXISTS video_enrich (
  job_id TEXT PRIMARY KEY REFERENCES video_jobs(id) ON DELETE CASCADE,
  state TEXT NOT NULL DEFAULT 'idle',
  step TEXT NOT NULL DEFAULT '',
  label TEXT NOT NULL DEFAULT '',
  error TEXT,
  data TEXT NOT NULL DEFAULT '{}',
  updated_at INTEGER NOT NULL DEFAULT 0
);
CREATE TABLE IF NOT EXISTS dict_entries (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  kind TEXT NOT NULL,
  key TEXT NOT NULL,
  name TEXT NOT NULL,
  name_en TEXT NOT NULL DEFAULT '',
  name_native TEXT NOT NULL DEFAULT '',
  country TEXT NOT NULL DEFAULT '',
  category TEXT NOT NULL DEFAULT '',
  meaning TEXT NOT NULL DEFAULT '',
  aliases TEXT NOT NULL DEFAULT '[]',
  sources TEXT NOT NULL DEFAULT '[]',
  status TEXT NOT NULL DEFAULT '확인 필요',
  updated_at INTEGER NOT NULL DEFAULT 0,
  UNIQUE (kind, key)
);
CREATE TABLE IF NOT EXISTS video_terms (
  job_id TEXT NOT NULL REFERENCES video_jobs(id) ON DELETE CASCADE,
  entry_id INTEGER NOT NULL REFERENCES dict_entries(id) ON DELETE CASCADE,
  said TEXT NOT NULL DEFAULT '[]',
  PRIMARY KEY (job_id, entry_id)
);
CREATE TABLE IF NOT EXISTS video_embeds (
  key TEXT PRIMARY KEY,
  job_id TEXT NOT NULL REFERENCES video_jobs(id) ON DELETE CASCADE,
  kind TEXT NOT NULL,
  item TEXT NOT NULL,
  image TEXT NOT NULL,
  vec BLOB NOT NULL
);
CREATE INDEX IF NOT EXISTS video_embeds_job ON video_embeds(job_id);
CREATE TABLE IF NOT EXISTS channels (
  id TEXT PRIMARY KEY,
  title TEXT NOT NULL DEFAULT '',
  handle TEXT NOT NULL DEFAULT '',
  fetched_at INTEGER NOT NULL DEFAULT 0,
  prev_fetched_at INTEGER NOT NULL DEFAULT 0
);
CREATE TABLE IF NOT EXISTS channel_videos (
  channel_id TEXT NOT NULL REFERENCES channels(id) ON DELETE CASCADE,
  video_id TEXT NOT NULL,
  kind TEXT NOT NULL,
  title TEXT NOT NULL DEFAULT '',
  url TEXT NOT NULL DEFAULT '',
  duration REAL,
  views INTEGER,
  thumb TEXT NOT NULL DEFAULT '',
  position INTEGER NOT NULL DEFAULT 0,
  first_seen INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (channel_id, video_id)
);
)sql",
    R"sql(
CREATE TABLE IF NOT EXISTS dict_links (
  from_id INTEGER NOT NULL REFERENCES dict_entries(id) ON DELETE CASCADE,
  to_id INTEGER NOT NULL REFERENCES dict_entries(id) ON DELETE CASCADE,
  label TEXT NOT NULL DEFAULT '',
  PRIMARY KEY (from_id, to_id)
);
)sql",
    R"sql(
CREATE TABLE IF NOT EXISTS claude_calls (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  job_id TEXT NOT NULL DEFAULT '',
  step TEXT NOT NULL DEFAULT '',
  label TEXT NOT NULL DEFAULT '',
  via TEXT NOT NULL DEFAULT '',
  requested TEXT NOT NULL DEFAULT '',
  model TEXT NOT NULL DEFAULT '',
  input INTEGER NOT NULL DEFAULT 0,
  output INTEGER NOT NULL DEFAULT 0,
  cache_read INTEGER NOT NULL DEFAULT 0,
  cache_write INTEGER NOT NULL DEFAULT 0,
  web_search INTEGER NOT NULL DEFAULT 0,
  web_fetch INTEGER NOT NULL DEFAULT 0,
  cost REAL NOT NULL DEFAULT 0,
  turns INTEGER NOT NULL DEFAULT 0,
  duration_ms INTEGER NOT NULL DEFAULT 0,
  web INTEGER NOT NULL DEFAULT 0,
  error TEXT,
  created_at INTEGER NOT NULL DEFAULT 0
);
CREATE INDEX IF NOT EXISTS claude_calls_job ON claude_calls(job_id, created_at);
)sql",
    R"sql(
ALTER TABLE video_jobs ADD COLUMN domain TEXT NOT NULL DEFAULT 'fashion';
ALTER TABLE video_jobs ADD COLUMN user_tags TEXT NOT NULL DEFAULT '[]';
UPDATE video_jobs SET domain = 'auto' WHERE done = 0;
)sql"};

const std::string_view local_knowledge_tables = R"sql(
CREATE TABLE IF NOT EXISTS local_videos (
  job_id TEXT PRIMARY KEY REFERENCES video_jobs(id) ON DELETE CASCADE,
  title TEXT NOT NULL DEFAULT '',
  channel TEXT NOT NULL DEFAULT '',
  domain TEXT NOT NULL DEFAULT '',
  category TEXT NOT NULL DEFAULT '',
  ad INTEGER NOT NULL DEFAULT 0,
  summary TEXT NOT NULL DEFAULT '',
  tags TEXT NOT NULL DEFAULT '[]',
  model TEXT NOT NULL,
  dims INTEGER NOT NULL,
  chunks INTEGER NOT NULL,
  built_at INTEGER NOT NULL
);
CREATE TABLE IF NOT EXISTS local_knowledge (
  mcp TEXT NOT NULL,
  position INTEGER NOT NULL,
  kind TEXT NOT NULL,
  title TEXT NOT NULL DEFAULT '',
  about TEXT NOT NULL DEFAULT '',
  body TEXT NOT NULL,
  questions TEXT NOT NULL DEFAULT '[]',
  vec BLOB,
  built_at INTEGER NOT NULL,
  PRIMARY KEY (mcp, position)
);
CREATE TABLE IF NOT EXISTS local_mcps (
  slug TEXT PRIMARY KEY,
  public_id TEXT NOT NULL DEFAULT '',
  data TEXT NOT NULL,
  at INTEGER NOT NULL
);
CREATE TABLE IF NOT EXISTS local_chat (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  room TEXT NOT NULL,
  role TEXT NOT NULL,
  body TEXT NOT NULL,
  tools TEXT NOT NULL DEFAULT '[]',
  mcp TEXT NOT NULL DEFAULT '',
  created_at INTEGER NOT NULL
);
CREATE INDEX IF NOT EXISTS local_chat_room ON local_chat(room, id);
CREATE TABLE IF NOT EXISTS local_images (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  path TEXT NOT NULL UNIQUE,
  label TEXT NOT NULL DEFAULT '',
  outfit TEXT NOT NULL DEFAULT '',
  model TEXT NOT NULL DEFAULT '',
  created_at INTEGER NOT NULL
);
CREATE TABLE IF NOT EXISTS local_chunks (
  job_id TEXT NOT NULL REFERENCES video_jobs(id) ON DELETE CASCADE,
  chunk_id TEXT NOT NULL,
  kind TEXT NOT NULL,
  label TEXT NOT NULL DEFAULT '',
  text TEXT NOT NULL,
  hash TEXT NOT NULL,
  vec BLOB NOT NULL,
  PRIMARY KEY (job_id, chunk_id)
);
)sql";

}  // namespace app
