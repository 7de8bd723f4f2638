import './kit/tokens.css'
import './kit/kit.css'
import { keepUnfinished } from './kit/fields/unfinished'
import { floating } from './kit/floating/floating.svelte'
import { openMenusByKey } from './kit/floating/menukey'
import { mendPresses } from './kit/floating/presses'
import { host } from './native/native'
import { mount } from 'svelte'
import App from './App.svelte'

if (host.picture) document.documentElement.dataset.beneath = ''
mendPresses()
openMenusByKey()
// An update of the program replaces the parts that the running one hasn't loaded yet.
addEventListener('vite:preloadError', () =>
  floating.complain('프로그램이 새 판으로 바뀌어 열 수 없습니다. 저장하고 끝낸 뒤 다시 여세요'),
)
keepUnfinished()
mount(App, { target: document.body })
