// Runs within the frame of a timeline's scene, and is served as /stage/stage.js.
import { Clock } from '../clock'
import { answerPage, failed, forgetFailure, goOn, shut, takeTime } from '../inside'
import { check } from './check'
import { tellElements } from './elements'
import { patient } from './media'
import { Picture } from './picture'
import { boxOf, under } from './places'
import type { AnswerOf, Asked, Mount, Problem, QuestionName } from './protocol'

let picture: Picture
const fonts = document.createElement('style')

// Text must not be measured before its font is loaded.
async function loadFonts(sheet: string) {
  fonts.textContent = sheet
  document.head.append(fonts)
  await patient(Promise.allSettled([...document.fonts].map(font => font.load())), 5000)
}

async function mount(given: Mount): Promise<Problem[]> {
  if (!picture) {
    document.body.style.cssText = 'margin: 0; overflow: hidden'
    takeTime(new Clock()) // stands still, so that only `seek` moves anything
    shut(given.question, goOn)
  }
  picture?.close()
  await loadFonts(given.fonts)
  picture = new Picture(given)
  return picture.tryModules()
}

// Returns errors that were thrown after a module's call had returned.
const late = (): Problem[] => {
  const message = failed()
  forgetFailure()
  return message === undefined ? [] : [{ phase: 'seek', pane: 'js', line: null, message }]
}

const visible = () =>
  [...picture.layers.values()]
    .filter(({ outer }) => outer.style.display !== 'none')
    .sort((a, b) => Number(b.outer.style.zIndex) - Number(a.outer.style.zIndex))

async function answer(asked: Asked): Promise<AnswerOf<QuestionName>> {
  if ('ready' in asked) return picture?.ready(asked.ready)
  forgetFailure()
  if ('mount' in asked) return mount(asked.mount)
  if (!picture) throw new Error('아직 장면이 없습니다')
  if ('change' in asked) {
    if (asked.change.fonts !== undefined) await loadFonts(asked.change.fonts)
    picture.change(asked.change)
    return [...(await picture.tryModules()), ...late()]
  }
  if ('draw' in asked) {
    const { problems, frame } = await picture.draw(asked.draw)
    return { problems: [...problems, ...late()], frame }
  }
  if ('pick' in asked) return under(visible(), asked.pick)
  if ('boxes' in asked)
    return asked.boxes.map(({ clip, element }) => {
      const layer = visible().find(layer => layer.clip.id === clip)
      return layer ? boxOf(layer, element) : null
    })
  if ('elements' in asked) {
    const clip = picture.scene.tracks.find(({ id }) => id === asked.elements.clip)
    if (!clip) throw new Error(`클립을 찾지 못했어요: ${asked.elements.clip}`)
    return tellElements(await picture.layerOf(clip), picture.frame, asked.elements)
  }
  return check(asked.check, picture)
}
answerPage<Asked>('모듈은', answer, asked => 'ready' in asked)
