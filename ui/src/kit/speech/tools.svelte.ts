// What speech recognition needs: a recognizer, which comes with the program, and its model, which is downloaded once.
import { refusal } from '../../native/errors'
import { call, on } from '../../native/native'

class SpeechTools {
  whisper = $state<boolean | null>(null) // null: not known yet
  model = $state(false)
  loading = $state.raw<{ downloaded: number; total: number | null } | null>(null)
  fault = $state('')
  ready = $derived(!!this.whisper && this.model)

  read = () =>
    call('video_tools_status').then(
      status => {
        this.whisper = !!status.whisper
        this.model = status.model
      },
      failure => {
        this.fault = refusal(failure).message
      },
    )
  // Continues if the dialog is closed.
  async download() {
    if (this.loading) return
    this.fault = ''
    this.loading = { downloaded: 0, total: null }
    const off = on(
      'video-model-progress',
      (progress: { downloaded: number; total: number | null }) => (this.loading = progress),
    )
    await call('video_model_download').catch(failure => (this.fault = refusal(failure).message))
    off()
    this.loading = null
    await this.read()
  }
}
export const tools = new SpeechTools()
