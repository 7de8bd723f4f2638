// The built-in modules, in the order in which the library shows them.
import { basicPath } from './basic/path'
import { basicPattern } from './basic/pattern'
import { basicShape } from './basic/shape'
import { wireframeSlotBox } from './basic/slot'
import { basicText } from './basic/text'
import { closer } from './cameras/closer'
import { areas } from './data/areas'
import { bars } from './data/bars'
import { counter } from './data/counter'
import { dots } from './data/dots'
import { gauge } from './data/gauge'
import { ring } from './data/ring'
import { route } from './data/route'
import { travelling } from './cameras/travelling'
import { turning } from './cameras/turning'
import type { BuiltIn } from './module'
import { drawers } from './scenes/drawers'
import { islandMap } from './scenes/island-map'
import { light } from './scenes/light'
import { logo } from './scenes/logo'
import { button } from './things/button'
import { field } from './things/field'
import { phone } from './things/phone'
import { calendar } from './things/calendar'
import { codeWindow } from './things/code-window'
import { seats } from './things/seats'
import { steps } from './things/steps'
import { checklist } from './things/checklist'
import { noticeCard } from './things/notice-card'
import { plans } from './things/plans'
import { postcard } from './things/postcard'
import { postcardBack } from './things/postcard-back'
import { priceTable } from './things/price-table'
import { barcode } from './things/barcode'
import { ticket } from './things/ticket'
import { tick } from './things/tick'
import { ticketStub } from './things/ticket-stub'
import { typedButton } from './things/typed-button'
import { wordCard } from './things/word-card'
import { bigLetters } from './words/big-letters'
import { bubble } from './words/bubble'
import { caption } from './words/caption'
import { nameStrap } from './words/name-strap'
import { quote } from './words/quote'
import { repeat } from './words/repeat'
import { timePlace } from './words/time-place'
import { wheel } from './words/wheel'

export const modules: BuiltIn[] = [
  basicText,
  basicShape,
  basicPath,
  basicPattern,
  wireframeSlotBox,
  caption,
  timePlace,
  nameStrap,
  quote,
  bigLetters,
  bubble,
  wheel,
  repeat,
  field,
  button,
  typedButton,
  phone,
  noticeCard,
  ticket,
  barcode,
  ticketStub,
  checklist,
  priceTable,
  plans,
  postcard,
  postcardBack,
  wordCard,
  calendar,
  seats,
  steps,
  tick,
  codeWindow,
  drawers,
  islandMap,
  light,
  logo,
  route,
  gauge,
  counter,
  bars,
  ring,
  dots,
  areas,
  ...closer,
  ...turning,
  ...travelling,
]
