// Small drawings of modules, 96 by 54. The classes are .l for lines, .f for areas, .w for what is there already and .t
// for what the module adds.
import type { TimelineModule } from '../scene/modules'

const picture = '<rect x="18" y="12" width="60" height="36" class="w"/>'
const corners = 'M18,12L33,21M78,12L63,21M18,48L33,39M78,48L63,39'
const dots = Array.from({ length: 24 }, (_, at) => [20.5 + (at % 6) * 11, 13.5 + Math.floor(at / 6) * 11])

const drawings: Record<string, string> = {
  'basic-text': '<text x="48" y="37" class="b" text-anchor="middle">가나</text>',
  'basic-shape':
    '<circle cx="40" cy="28" r="12" class="l"/><rect x="48" y="24" width="20" height="18" rx="2" class="f" opacity=".6"/>',
  'basic-path': '<path d="M16,42C32,10 46,54 80,20" class="l"/>',
  'basic-pattern': dots.map(([x, y]) => `<circle cx="${x}" cy="${y}" r="2.2" class="f"/>`).join(''),
  'wireframe-slot-box':
    '<rect x="18" y="13" width="60" height="34" class="w" stroke-dasharray="3 2.5"/><path d="M18,13L78,47M78,13L18,47" class="w" opacity=".5"/>',

  caption: `${picture}<path d="M30,36H66M38,42H58" class="t" stroke-width="2.4"/>`,
  'time-place':
    '<text x="14" y="20" class="s">솔섬</text><path d="M14,25H56" class="l"/><text x="13" y="45" class="b">06:10</text>',
  'name-strap':
    '<path d="M15,23V43" class="l" stroke-width="2.4"/><text x="21" y="32" class="m">김해원</text><text x="21" y="42.5" class="s">등대지기</text>',
  quote: '<text x="14" y="31" class="b" font-size="26">“</text><path d="M15,32H80M15,39H68M15,46H46" class="l"/>',
  'big-letters': '<text x="48" y="45" class="b" font-size="40" text-anchor="middle">가</text>',
  bubble: '<path d="M22,16H74V38H44L36,46V38H22Z" class="l"/><path d="M30,24H64M30,30H54" class="f l"/>',
  wheel:
    '<text x="48" y="19" class="s" text-anchor="middle" opacity=".5">어제</text><text x="48" y="36" class="b" font-size="17" text-anchor="middle">오늘</text><text x="48" y="48" class="s" text-anchor="middle" opacity=".5">내일</text>',
  repeat: [18, 27, 36, 45]
    .map(
      (y, at) =>
        `<text x="${12 + (at % 2) * 6}" y="${y}" class="s" opacity="${1 - at * 0.22}">가나다 가나다 가나다</text>`,
    )
    .join(''),
  field: '<rect x="14" y="21" width="68" height="18" rx="9" class="l"/><path d="M24,30H56M62,25.5V34.5" class="l"/>',
  button:
    '<rect x="22" y="19" width="52" height="18" rx="5" class="f" opacity=".75"/><path d="M58,30L69,41L63,42L60,48Z" class="f" stroke="var(--well)" stroke-width="1.4"/>',
  'typed-button':
    '<path d="M24,18H54M60,12V24" class="l"/><rect x="24" y="31" width="48" height="16" rx="5" class="f" opacity=".75"/>',
  phone:
    '<rect x="35" y="8" width="26" height="44" rx="5" class="l"/><path d="M44,12H52M40,22H56M40,28H51" class="l"/><rect x="40" y="40" width="16" height="6" rx="2" class="f"/>',
  'notice-card':
    '<rect x="14" y="18" width="68" height="24" rx="5" class="l"/><rect x="20" y="24" width="12" height="12" rx="3" class="f"/><path d="M38,27H64M38,34H74" class="l"/>',
  ticket:
    '<path d="M14,16H82V25A5,5 0 0 0 82,35V44H14V35A5,5 0 0 0 14,25Z" class="l"/><path d="M62,18V42" class="l" stroke-dasharray="2 3"/><path d="M23,25H50M23,33H42" class="l"/>',
  'ticket-stub':
    '<g transform="rotate(7 48 30)"><path d="M35,11H63V49H35L38,45L35,41L38,37L35,33L38,29L35,25L38,21L35,17Z" class="l"/><circle cx="50" cy="23" r="5" class="f"/><path d="M44,36H57" class="l"/></g>',
  checklist: [18, 30, 42]
    .map(
      (y, at) =>
        `<rect x="22" y="${y - 4}" width="8" height="8" rx="2" class="${at < 2 ? 'f' : 'l'}"/><path d="M37,${y}H${74 - at * 8}" class="l"/>`,
    )
    .join(''),
  'price-table': [18, 27, 36, 45].map(y => `<path d="M18,${y}H46M66,${y}H78" class="l"/>`).join(''),
  plans: [12, 37, 62]
    .map(
      (x, at) =>
        `<rect x="${x}" y="${at === 1 ? 12 : 16}" width="22" height="${at === 1 ? 36 : 28}" rx="3" class="${at === 1 ? 't' : 'l'}"/><path d="M${x + 5},24H${x + 17}M${x + 5},31H${x + 13}" class="l"/>`,
    )
    .join(''),
  postcard:
    '<rect x="22" y="9" width="52" height="42" class="l" transform="rotate(-4 48 30)"/><path d="M26,38L39,24L49,33L57,26L70,36" class="l" transform="rotate(-4 48 30)"/>',
  'postcard-back':
    '<rect x="16" y="12" width="64" height="36" class="l"/><path d="M48,17V43M54,30H74M54,37H74M22,20H40M22,27H42M22,34H36" class="l"/><rect x="66" y="16" width="9" height="10" class="f"/>',
  'word-card':
    '<rect x="18" y="13" width="60" height="34" rx="3" class="l" transform="rotate(-3 48 30)"/><path d="M26,24H68M26,31H58M26,40H36" class="l" transform="rotate(-3 48 30)"/>',
  barcode:
    '<path d="M22,16V44M31,16V44M36,16V44M50,16V44M59,16V44M73,16V44" class="l"/><path d="M26,16V44M43,16V44M66,16V44" class="l" stroke-width="3.4"/>',
  tick: '<path d="M30,30L43,43L68,15" class="t" stroke-width="5"/>',
  calendar:
    '<rect x="26" y="10" width="44" height="40" rx="3" class="l"/><path d="M26,20H70" class="l"/>' +
    Array.from(
      { length: 12 },
      (_, at) =>
        `<circle cx="${33 + (at % 4) * 10}" cy="${27 + Math.floor(at / 4) * 8}" r="${at === 6 ? 3.2 : 1.5}" class="${at === 6 ? 'tf' : 'f'}"/>`,
    ).join(''),
  seats: Array.from(
    { length: 15 },
    (_, at) =>
      `<rect x="${22 + (at % 5) * 11 + (at % 5 > 1 ? 4 : 0)}" y="${12 + Math.floor(at / 5) * 13}" width="8" height="9" rx="2" class="${at === 7 ? 'tf' : at % 4 ? 'l' : 'f'}"/>`,
  ).join(''),
  steps:
    '<path d="M18,30H78" class="l"/><circle cx="18" cy="30" r="4" class="f"/><circle cx="48" cy="30" r="6" class="tf"/><circle cx="78" cy="30" r="4" class="f"/>',
  'code-window':
    '<rect x="16" y="11" width="64" height="38" rx="4" class="l"/><path d="M16,19H80M24,27H44M30,34H62M24,41H36" class="l"/>',
  drawers:
    '<rect x="20" y="11" width="56" height="38" rx="3" class="l"/><path d="M20,23.5H76M20,36.5H76M44,17H52M44,30H52M44,43H52" class="l"/>',
  'island-map':
    '<path d="M30,46C18,38 26,16 44,13S76,22 72,35S42,54 30,46Z" class="l"/><path d="M36,40C42,30 52,38 60,24" class="t" stroke-dasharray="2.5 3"/><circle cx="60" cy="24" r="2.6" class="tf"/>',
  light:
    '<circle cx="48" cy="30" r="9" class="f"/><path d="M48,11V15M48,45V49M29,30H33M63,30H67M34.5,16.5L37.5,19.5M58.5,40.5L61.5,43.5M61.5,16.5L58.5,19.5M37.5,40.5L34.5,43.5" class="l"/>',
  logo: '<circle cx="48" cy="24" r="10" class="l"/><path d="M38,24A10,10 0 0 1 58,24Z" class="f"/><path d="M34,43H62" class="l"/>',
  route:
    '<path d="M16,44C32,18 50,52 78,18" class="l" stroke-dasharray="3 3"/><circle cx="16" cy="44" r="3" class="f"/><circle cx="78" cy="18" r="4.5" class="l"/>',
  gauge:
    '<path d="M24,44A24,24 0 0 1 72,44" class="l"/><path d="M48,44L61,27" class="t"/><circle cx="48" cy="44" r="2.5" class="f"/>',
  counter: '<text x="48" y="38" class="b" text-anchor="middle">4,180</text>',
  bars: [14, 20, 17, 28, 34]
    .map(
      (high, at) =>
        `<rect x="${22 + at * 11}" y="${47 - high}" width="7" height="${high}" rx="1" class="${at === 4 ? 'tf' : 'f'}"/>`,
    )
    .join(''),
  ring: '<circle cx="48" cy="30" r="16" class="w" stroke-width="5"/><path d="M48,14A16,16 0 1 1 32.8,25" class="t" stroke-width="5"/>',
  dots: Array.from(
    { length: 40 },
    (_, at) =>
      `<circle cx="${21 + (at % 10) * 6}" cy="${18 + Math.floor(at / 10) * 8}" r="2" class="${at < 13 ? 'tf' : 'f'}"/>`,
  ).join(''),
  areas:
    '<rect x="18" y="12" width="36" height="36" class="l"/><rect x="62" y="32" width="16" height="16" class="tf"/>',

  'cam-push-in': `${picture}<rect x="33" y="21" width="30" height="18" class="t"/><path d="${corners}" class="w"/>`,
  'cam-pull-out': `<rect x="33" y="21" width="30" height="18" class="w"/><rect x="18" y="12" width="60" height="36" class="t"/><path d="M32,20L24,15.5M64,20L72,15.5M32,40L24,44.5M64,40L72,44.5" class="t"/>`,
  'cam-punch-in': `${picture}<rect x="27" y="17.5" width="42" height="25" class="t" opacity=".45"/><rect x="34" y="21.5" width="28" height="17" class="t"/>`,
  'cam-crash-zoom': `${picture}<rect x="38" y="24" width="20" height="12" class="t"/><path d="M10,7L31,19.5M86,7L65,19.5M10,53L31,40.5M86,53L65,40.5" class="t"/>`,
  'cam-ken-burns': `${picture}<rect x="22" y="15" width="30" height="18" class="t" opacity=".45"/><rect x="44" y="27" width="30" height="18" class="t"/>`,
  'cam-target': `${picture}<circle cx="56" cy="27" r="7" class="t"/><path d="M56,16V22M56,32V38M45,27H51M61,27H67" class="t"/>`,
  'cam-orbit': `${picture}<path d="M30,34C34,42 62,42 66,32S52,21 42,23M47,18.5L42,23L47,27.5" class="t"/>`,
  'cam-angle': `${picture}<path d="M24,19L72,9V45L24,41Z" class="t"/>`,
  'cam-hero': `${picture}<path d="M36,16H60L74,44H22Z" class="t"/>`,
  'cam-aerial': `${picture}<path d="M22,16H74L60,44H36Z" class="t"/>`,
  'cam-fpv': `${picture}<path d="M12,46C34,46 32,24 48,28S66,26 78,14M70,14H78V22" class="t"/>`,
  'cam-roll-cut': `${picture}<rect x="24" y="16" width="48" height="28" class="t" transform="rotate(16 48 30)"/>`,
  'cam-pan-tilt': `${picture}<rect x="22" y="20" width="26" height="16" class="t"/><path d="M54,28H72M67,23L72,28L67,33" class="t"/>`,
  'cam-whip-pan': `<path d="M14,20H40M10,30H40M14,40H40" class="w"/><rect x="46" y="16" width="36" height="28" class="t"/>`,
  'cam-robo': `${picture}<path d="M24,42V20H46V36H70" class="t"/><circle cx="24" cy="42" r="2" class="tf"/><circle cx="70" cy="36" r="2" class="tf"/>`,
  'cam-multicam':
    '<path d="M18,12H46V28H18ZM50,32H78V48H50ZM18,32H46V48H18Z" class="w"/><rect x="50" y="12" width="28" height="16" class="t"/>',
  'cam-handheld': `${picture}<rect x="20" y="13" width="56" height="34" class="t" transform="rotate(-4 48 30)"/>`,
}

const byKind: Record<string, string> = {
  'anim-plugin':
    '<path d="M14,44C30,44 34,16 50,16" class="l" stroke-dasharray="3 3"/><circle cx="62" cy="18" r="8" class="f"/>',
  'three-3d': '<path d="M48,12L66,21V40L48,49L30,40V21ZM30,21L48,30L66,21M48,30V49" class="l"/>',
  'vfx-shader':
    '<circle cx="40" cy="30" r="15" class="f" opacity=".3"/><circle cx="56" cy="30" r="15" class="f" opacity=".3"/>',
  transition:
    '<rect x="14" y="16" width="32" height="28" class="w"/><path d="M50,16H82V44H50ZM58,30H72M67,25L72,30L67,35" class="t"/>',
  camera: `${picture}<rect x="30" y="19" width="36" height="22" class="t"/>`,
}
const others =
  '<rect x="22" y="14" width="52" height="32" rx="3" class="l"/><path d="M30,24H58M30,31H66M30,38H48" class="l"/>'

// Returns constant markup only. Text from the module itself is drawn by `saidBy`.
export const drawingOf = ({ id, kind }: TimelineModule): string => drawings[id] ?? byKind[kind] ?? others

// Returns the first texts that a module shows, for modules without a drawing.
export function saidBy(module: TimelineModule): { text: string; size: number }[] {
  if (drawings[module.id] || module.kind === 'camera') return []
  const texts = module.params_schema
    .filter(({ field_type }) => field_type === 'string' || field_type === 'textarea')
    .map(({ key, default_value }) => `${module.default_params[key] ?? default_value ?? ''}`.split('\n')[0]!.trim())
    // Markup and tables aren't readable text.
    .filter(text => text && /\p{L}{2}|^[\d:,.%]+$/u.test(text) && !/^(https?:|data:)|[|<>{}]/.test(text))
    .slice(0, 2)
  return texts.map((text, at) => {
    // Korean letters are as wide as they are high, others take about half of that.
    const wide = [...text].reduce((sum, letter) => sum + (letter > '\u1100' ? 1 : 0.58), 0)
    return { text, size: Math.max(6, Math.min(at ? 8 : 17, 76 / wide)) }
  })
}
