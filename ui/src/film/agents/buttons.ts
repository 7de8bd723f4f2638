// Lets agents find and press the editor's buttons: the actions and everything else on the screen.
import { action, actions, type ActionId } from '../actions/actions'
import { film } from '../film.svelte'

export interface ButtonOptions {
  query?: string
  offset?: number
  button?: string
  base_revision?: number
  dx?: number
  dy?: number
}
interface Button {
  button: string
  name: string
  area: string
  action: 'click' | 'drag'
  enabled: boolean
  keys?: string
  press: () => unknown
  element?: HTMLElement
}

const page = 20
const drags = /^(spinbutton|slider|separator)$/
const controls =
  'button, summary, input, [role=button], [role=tab], [role=radio], [role=switch], [role=option], [role=menuitem], [role=treeitem], [role=spinbutton], [role=slider], [role=separator]'
const nameOf = (element: HTMLElement) =>
  (element.getAttribute('aria-label') ?? element.innerText ?? '').replace(/\s+/g, ' ').trim().slice(0, 80)
const sleep = (ms: number) => new Promise(done => setTimeout(done, ms))

const listed = (Object.keys(actions) as ActionId[]).map((id): (() => Button) => () => {
  const { name, area, keys, enabled, run } = action(id)
  return { button: id, name, area, action: 'click', enabled: enabled?.() ?? true, keys, press: run }
})

// Buttons with the same name are numbered, so that each keeps its id as long as the screen doesn't change.
function onScreen(): Button[] {
  const seen = new Map<string, number>()
  const open = document.querySelector('dialog[open]')
  return [...document.querySelectorAll<HTMLElement>(controls)].flatMap(element => {
    const name = nameOf(element)
    if (!name || element.dataset.action || !element.getClientRects().length || (open && !open.contains(element)))
      return []
    const area = element.closest<HTMLElement>('[data-area]')?.dataset.area ?? 'editor'
    const id = `${area}:${name}`
    const count = (seen.get(id) ?? 0) + 1
    seen.set(id, count)
    const enabled = !(element as HTMLButtonElement).disabled && element.getAttribute('aria-disabled') !== 'true'
    return [
      {
        button: count > 1 ? `${id}:${count}` : id,
        name,
        area,
        enabled,
        element,
        action: drags.test(element.getAttribute('role') ?? '') ? 'drag' : 'click',
        press: () => move(element, 0, 0),
      },
    ]
  })
}
const all = () => [...listed.map(make => make()), ...onScreen()]

// Agents may send anything, and bad numbers would break the editor.
export function checkNumbers(options: Record<string, unknown>) {
  const wrong = Object.keys(options).find(name => options[name] !== undefined && !Number.isFinite(options[name]))
  if (wrong) throw new Error(`${wrong}에 숫자를 적으세요.`)
}

// Words for the same thing, since agents can't know which one a button has.
const alike = [
  ['추가', '더하기', '넣기', '새'],
  ['삭제', '지우기', '빼기', '없애기'],
  ['복제', '복사'],
  ['취소', '되돌리기'],
]
const wordsFor = (word: string) => alike.find(words => words.includes(word)) ?? [word]

export function findButtons({ query = '', offset = 0 }: ButtonOptions) {
  checkNumbers({ offset })
  const words = `${query}`.toLowerCase().split(/\s+/).filter(Boolean)
  const hits = ({ name, button }: Button) =>
    words.filter(word => wordsFor(word).some(each => `${name} ${button}`.toLowerCase().includes(each))).length
  const buttons = all().map(button => ({ button, count: hits(button) }))
  const most = Math.max(...buttons.map(({ count }) => count))
  const found = words.length && !most ? [] : buttons.flatMap(({ button, count }) => (count === most ? [button] : []))
  return {
    revision: film.revision,
    buttons: found.slice(offset, offset + page).map(({ press: _, element: __, ...told }) => told),
    next_offset: offset + page < found.length ? offset + page : null,
    ...(!found.length && { hint: '그런 버튼이 없습니다. 낱말을 바꾸거나 query 없이 모두 보세요.' }),
    ...(found.length && most < words.length && { hint: '낱말이 모두 든 버튼은 없어 비슷한 것을 보여 줍니다.' }),
  }
}

// Drags an element as the pointer would. Made-up pointers can't be captured, which isn't necessary either.
async function move(element: HTMLElement, dx: number, dy: number) {
  const box = element.getBoundingClientRect()
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]
  const send = (type: string, part: number, buttons: number) =>
    element.dispatchEvent(
      new PointerEvent(type, {
        bubbles: true,
        cancelable: true,
        pointerId: 1,
        isPrimary: true,
        button: type === 'pointermove' ? -1 : 0,
        buttons,
        clientX: x + dx * part,
        clientY: y + dy * part,
        movementX: type === 'pointermove' ? dx / 4 : 0,
        movementY: type === 'pointermove' ? dy / 4 : 0,
      }),
    )
  const capture = Element.prototype.setPointerCapture
  Element.prototype.setPointerCapture = () => {}
  try {
    send('pointerdown', 0, 1)
    if (dx || dy) {
      for (const part of [0.25, 0.5, 0.75, 1]) (send('pointermove', part, 1), await sleep(20))
    }
    send('pointerup', 1, 0)
  } finally {
    Element.prototype.setPointerCapture = capture
  }
  if (!dx && !dy) element.click()
}

export async function press({ button, base_revision, dx = 0, dy = 0 }: ButtonOptions) {
  checkNumbers({ dx, dy })
  if (base_revision !== film.revision)
    throw new Error(`문서가 바뀌었습니다. 다시 조회하세요. 현재 개정은 ${film.revision}입니다.`)
  const found = all().find(each => each.button === button)
  if (!found) throw new Error('버튼이 없거나 바뀌었습니다. query로 다시 조회하세요.')
  if (!found.enabled) throw new Error(`지금은 쓸 수 없는 버튼입니다: ${found.name}`)
  const drag = dx !== 0 || dy !== 0
  if (drag && found.action !== 'drag') throw new Error('끌 수 없는 버튼입니다.')
  await (drag ? move(found.element!, dx, dy) : found.press())
  await sleep(150) // until its effect is visible
  for (let left = 100; left > 0 && film.busy; --left) await sleep(50)
  return { pressed: found.name, area: found.area, revision: film.revision }
}
