// Tools that the program installs, which takes minutes. This continues if the page is closed.
import { refusal } from '../native/errors'
import { call, on } from '../native/native'
import { setup } from './setup.svelte'

type Name = 'embed' | 'textvec'
class Install {
  doing = $state('') // the current step
  fault = $state('')
  readonly there: boolean
  constructor(readonly name: Name) {
    this.there = $derived(setup.status?.[name] ?? false)
  }

  run = async () => {
    this.fault = ''
    this.doing = '준비하는 중'
    const off = on(`video-${this.name}-progress`, ({ label }: { label: string }) => (this.doing = label))
    await call(`video_${this.name}_install`).catch(failure => (this.fault = refusal(failure).message))
    off()
    await setup.read()
    this.doing = ''
  }
}
export const installs = {
  pictures: new Install('embed'),
  texts: new Install('textvec'),
}
