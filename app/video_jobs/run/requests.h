// Queues work: analyses new videos, and processes analysed ones again.
#pragma once

#include "command/life.h"
#include "video_jobs/context.h"

namespace app {

// Informs the pages after the job is available again.
void enqueue_analysis(App& app, JobPlace place, std::string source);
void enqueue_enrichment(App& app, JobPlace place);

// Continues work from an earlier run of the program. Only the first call does anything.
VideoAnswer<void> recover_video_jobs(App& app, Database& database);
// Corrects rows of jobs that seem to be running but aren't.
VideoAnswer<void> mark_interrupted_work(App& app, Database& database);

extern const FolderLife video_jobs_life;

}  // namespace app
