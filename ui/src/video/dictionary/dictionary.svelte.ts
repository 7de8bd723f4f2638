// The dictionary for all videos, and the search for terms in its explanations.
import { floating } from '../../kit/floating/floating.svelte'
import { refusal } from '../../native/errors'
import { call } from '../../native/native'
import type { Entry } from './entries'
import { complain } from '../faults'

class Words {
  entries = $state.raw<Entry[] | null>(null)
  expanding = $state(false) // continues if the page is closed
  fault = $state('')

  read = async () => {
    try {
      this.entries = (await call('video_dict')) as Entry[]
      this.fault = ''
    } catch (failure) {
      this.fault = refusal(failure).message
    }
  }
  async expand() {
    this.expanding = true
    try {
      const found = await call('video_dict_expand')
      floating.say(found ? `말 ${found}개를 사전에 더했습니다` : '더할 말이 없습니다')
    } catch (failure) {
      complain(failure)
    }
    this.expanding = false
    await this.read()
  }
}
export const words = new Words()
