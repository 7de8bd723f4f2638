// The pages by their address. Each is loaded when it is opened.
import type { Component } from 'svelte'

type Load = () => Promise<{ default: Component }>
type Route = [title: string, load: Load]

const routes: Record<string, Route> = {
  '/': ['처음', () => import('./pages/Home.svelte')],
  '/editor': ['영상 편집', () => import('./pages/Editor.svelte')],
  '/editor?project': ['컷 편집', () => import('./timeline/Editor.svelte')],
  '/design': ['디자인', () => import('./pages/Design.svelte')],
  '/design/gallery': ['디자인 파일', () => import('./pages/DesignGallery.svelte')],
  '/design/left-lab': ['디자인 레이어 시험', () => import('./pages/DesignLab.svelte')],
  '/design/panel-lab': ['디자인 속성 시험', () => import('./pages/DesignLab.svelte')],
  '/templates': ['템플릿', () => import('./templates/Templates.svelte')],
  '/brand': ['브랜드', () => import('./brand/Brand.svelte')],
  '/sound': ['소리', () => import('./pages/Sound.svelte')],
  '/sound/sfx': ['효과음', () => import('./pages/SoundSfx.svelte')],
  '/sound/bgm': ['음악', () => import('./pages/SoundBgm.svelte')],
  '/sound/voice': ['목소리', () => import('./pages/SoundVoice.svelte')],
  '/sound/pairs': ['짝지은 소리', () => import('./pages/SoundPairs.svelte')],
  '/sound/connect': ['소리 연결', () => import('./pages/SoundConnect.svelte')],
  '/video': ['영상 학습', () => import('./video/Video.svelte')],
  '/settings': ['설정', () => import('./pages/Settings.svelte')],
  '/mcp': ['도구 서버', () => import('./pages/Mcp.svelte')],
  '/stage2-lab': ['뷰어 측정', () => import('./pages/Lab.svelte')],
  '/window/menu': ['메뉴', () => import('./pages/Menu.svelte')],
  '/window/agent': ['에이전트', () => import('./pages/Agent.svelte')],
  '/window/html-render': ['HTML 그리기', () => import('./pages/HtmlRender.svelte')],
  '/window/render': ['타임라인 그리기', () => import('./timeline/Render.svelte')],
}

// A row may name what its address must carry behind "?": then it goes before the path alone.
export function routeOf(path: string, query: URLSearchParams): Route {
  const named = [...query.keys()].map(name => routes[`${path}?${name}`]).find(Boolean)
  return named ?? routes[path] ?? routes['/']!
}
