// The name and folder of the next export. Until somebody types a name, a free one is suggested.
import { refusal } from '../../native/errors'
import { call } from '../../native/native'
import { fileStem, filmStem, firstFree } from './exporting'

interface Folder {
  folder: string
  custom: boolean
  suggestion: string | null // null if no file has the name
  unavailable: boolean
}

export class Output {
  name = $state('')
  folder = $state.raw<Folder | null>(null)
  fault = $state('')
  #typed = false
  #wanted: string // the film's name, or what was typed last
  #end: () => string
  #isWaiting: (file: string, folder: string) => boolean

  // `end` returns the name's ending, which depends on the format. Names of waiting exports count as taken.
  constructor(film: string, end: () => string, isWaiting: (file: string, folder: string) => boolean) {
    this.name = this.#wanted = filmStem(film)
    this.#end = end
    this.#isWaiting = isWaiting
  }

  get #stem() {
    return fileStem(this.name) || '영상'
  }
  get file() {
    return this.#stem + this.#end()
  }
  get path() {
    return `${this.folder!.folder}/${this.file}`
  }

  type(name: string) {
    this.name = name
    this.#typed = true
    this.fault = ''
  }
  async look(action: 'info' | 'choose' | 'reset' = 'info') {
    if (this.#typed) this.name = this.#wanted = this.#stem
    await this.#check(this.#wanted, action)
  }
  // Returns whether an export can begin. It gets the name that is shown if that is still free.
  async isReady() {
    await this.#check(this.#stem)
    return !this.fault
  }
  // Suggests a name for another export.
  async next() {
    this.#typed = false
    await this.look()
  }

  async #check(wanted: string, action = 'info') {
    const isFree = async (stem: string) => {
      const name = stem + this.#end()
      const found = await call<Folder>('stage_output', { action: 'info', name })
      this.folder = found
      return !found.suggestion && !this.#isWaiting(name, found.folder)
    }
    try {
      if (action !== 'info' && !(await call('stage_output', { action }))) return
      let free = true
      if (this.#typed) free = await isFree(wanted)
      else {
        const name = await firstFree(wanted, isFree)
        if (!this.#typed) this.name = name
      }
      this.fault = this.folder!.unavailable
        ? '저장 폴더를 찾을 수 없습니다. 다시 골라 주세요.'
        : free
          ? ''
          : '같은 이름의 파일이 있습니다'
    } catch (failure) {
      this.fault = refusal(failure).message
    }
  }
}
