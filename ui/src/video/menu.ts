// The menu for a video, both in the library and when it is open.
import { floating, type MenuEntry } from '../kit/floating/floating.svelte'
import type { VideoJobEntry } from '../native/commands'
import { call } from '../native/native'
import { hasFailed, isLearned } from './jobs'
import { library } from './library.svelte'
import { complain } from './faults'

export const copy = (text: string, said = '복사했습니다') =>
  void navigator.clipboard?.writeText(text).then(
    () => floating.say(said),
    () => floating.complain('복사하지 못했습니다'),
  )

export const menuOf = (job: VideoJobEntry): MenuEntry[] => [
  ...(isLearned(job)
    ? [
        {
          name: '다시 정리',
          icon: 'refresh-cw',
          disabled: !!library.work(job) || library.looking.has(job.id),
          run: () => void library.relearn([job.id]),
        },
      ]
    : []),
  ...(hasFailed(job)
    ? [
        { name: '다시 분석', icon: 'refresh-cw', run: () => void library.again([job]) },
        {
          name: '목록에서 치우기',
          icon: 'eye-off',
          run: () => void library.putAway([job]),
        },
      ]
    : []),
  ...(/^https?:/.test(job.source)
    ? [
        {
          name: '원본 보기',
          icon: 'external-link',
          run: () => void call('open_external', { url: job.source }).catch(complain),
        },
      ]
    : []),
  {
    name: '폴더 열기',
    icon: 'folder-open',
    run: () => void call('video_open_folder', { id: job.id }).catch(complain),
  },
]
