// The pages by their address. Each is loaded when it is opened.
import type { Component } from 'svelte'

type Load = () => Promise<{ default: Component }>
const later: Load = () => import('./pages/Later.svelte')

export const routes: Record<string, [title: string, load: Load]> = {
  '/': ['처음', () => import('./pages/Home.svelte')],
  '/editor': ['영상 편집', () => import('./pages/Editor.svelte')],
  '/design': ['디자인', () => import('./pages/Design.svelte')],
  '/design/gallery': ['디자인 파일', () => import('./pages/DesignGallery.svelte')],
  '/design/left-lab': ['디자인 레이어 시험', () => import('./pages/DesignLab.svelte')],
  '/design/panel-lab': ['디자인 속성 시험', () => import('./pages/DesignLab.svelte')],
  '/templates': ['템플릿', later],
  '/brand': ['브랜드', later],
  '/sound': ['소리', () => import('./pages/Sound.svelte')],
  '/sound/sfx': ['효과음', () => import('./pages/SoundSfx.svelte')],
  '/sound/bgm': ['음악', () => import('./pages/SoundBgm.svelte')],
  '/sound/voice': ['목소리', () => import('./pages/SoundVoice.svelte')],
  '/sound/pairs': ['짝지은 소리', () => import('./pages/SoundPairs.svelte')],
  '/sound/connect': ['소리 연결', () => import('./pages/SoundConnect.svelte')],
  '/video': ['영상 자료', later],
  '/settings': ['설정', () => import('./pages/Settings.svelte')],
  '/mcp': ['도구 서버', () => import('./pages/Mcp.svelte')],
  '/stage2-lab': ['뷰어 측정', () => import('./pages/Lab.svelte')],
  '/window/menu': ['메뉴', () => import('./pages/Menu.svelte')],
  '/window/agent': ['에이전트', () => import('./pages/Agent.svelte')],
  '/window/html-render': ['HTML 그리기', () => import('./pages/HtmlRender.svelte')],
  '/window/render': ['타임라인 그리기', later],
}
