// What the library needs in addition to the program: other programs, a speech recognition model, and the user's
// settings.
import { tools } from '../kit/speech/tools.svelte'
import type { VideoSettings, VideoToolsStatus } from '../native/commands'
import { call } from '../native/native'
import { complain } from './faults'

export interface Need {
  name: string
  what: string
  there: boolean
  about: string // shown while it is missing
  command?: string // installs it
  must?: boolean // nothing works without it
  agents?: boolean // there are several
}

class Setup {
  status = $state.raw<VideoToolsStatus | null>(null)
  settings = $state.raw<VideoSettings | null>(null)

  needs = $derived.by((): Need[] => {
    if (!this.status) return []
    const { ffmpeg, yt_dlp, claude_cli, gemini_cli, codex_cli } = this.status
    const agents = [claude_cli && 'Claude', gemini_cli && 'Gemini', codex_cli && 'GPT'].filter(Boolean).join(', ')
    return [
      {
        name: '소리와 그림 나누기',
        what: 'ffmpeg',
        there: !!ffmpeg,
        about: '모든 영상에 쓰입니다',
        command: 'sudo apt install ffmpeg',
        must: true,
      },
      {
        name: '에이전트 계정',
        what: agents || 'Claude, Gemini, GPT 가운데 하나',
        there: !!agents,
        about: '영상을 읽는 일을 맡습니다',
        must: true,
        agents: true,
      },
      {
        name: '주소로 영상 받기',
        what: 'yt-dlp',
        there: !!yt_dlp,
        about: '없어도 가진 파일은 분석할 수 있습니다',
        command: 'sudo apt install pipx && pipx install yt-dlp',
      },
    ]
  })

  read = async () => {
    await Promise.all([
      call('video_tools_status').then(status => (this.status = status), complain),
      call('video_settings').then(settings => (this.settings = settings), complain),
      tools.read(),
    ])
  }
  // The new value is shown immediately, and removed if it is refused.
  async choose(change: { model: string } | { cookies_browser: string }) {
    const before = this.settings
    if (!before) return
    this.settings = { ...before, ...change }
    await (
      'model' in change
        ? call('video_set_model', change)
        : call('video_set_cookies_browser', { browser: change.cookies_browser })
    ).catch(failure => {
      this.settings = before
      complain(failure)
    })
  }
}
export const setup = new Setup()
