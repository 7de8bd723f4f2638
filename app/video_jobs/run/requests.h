// The queue's work: new videos are analysed, and analysed ones gone over again.
#pragma once

#include "command/life.h"
#include "video_jobs/context.h"

namespace app {

// Tells the pages when it is done, after the job is free again.
void enqueue_analysis(App& app, JobPlace place, std::string source);
void enqueue_enrichment(App& app, JobPlace place);

// Takes up what an earlier run of the program has left. Only the first call does anything.
VideoAnswer<void> recover_video_jobs(App& app, Database& database);
// Rows that say that somebody works on them when nobody does.
VideoAnswer<void> mark_interrupted_work(App& app, Database& database);

extern const FolderLife video_jobs_life;

}  // namespace app
