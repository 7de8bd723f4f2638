// A menu of ready-made movements.
import type { MenuItem } from '../../kit/floating/floating.svelte'
import { clock } from '../clock.svelte'
import { desk } from '../desk.svelte'
import type { Node, Preset, Style } from '../document/schema'
import { presetLabels } from './labels'
import { presetsOf, setPresets } from '../motion/tracks'

export const addPreset = (nodes: readonly Node[]): MenuItem[] =>
  (Object.keys(presetLabels) as Style[])
    .map(style => ({ style, moved: nodes.filter(({ kind }) => style !== 'TextStagger' || kind === 'text') }))
    .filter(({ moved }) => moved.length)
    .map(({ style, moved }) => ({
      name: presetLabels[style],
      run: () => {
        const start = Math.round(Math.min(clock.time ?? 0, Math.max(0, clock.length - 500)))
        const preset = {
          style,
          ...(start && { start }),
          ...(style === 'TextStagger' && { duration: 800 }),
          ...(style === 'Path' && { props: { path: 'M 0 0 Q 100 -100 200 0' } }),
        } as Preset
        desk.change(
          `${presetLabels[style]} 더하기`,
          moved.map(node => setPresets(node, [...presetsOf(node), preset])),
        )
      },
    }))
