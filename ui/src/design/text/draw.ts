import type { Text } from '../document/schema'
import type { Stagger } from '../motion/sample'
import type { Layer } from '../picture/records'

export const drawText = (_text: Text, _stagger?: Stagger): Layer[] => []
