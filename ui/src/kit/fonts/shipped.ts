// Fonts that come with the program, available in designs, films, brands and components.
import web from './shipped.json'

export interface ShippedFont {
  family: string
  file: string // its path for pages; commands of the program take it as `bundled`
  weight: readonly [least: number, most: number]
  italic?: true
}

const designFonts: ShippedFont[] = [
  { family: 'Pretendard', file: 'design-fonts/PretendardVariable.ttf', weight: [45, 930] },
  { family: 'Inter', file: 'design-fonts/Inter-3.19-roman.ttf', weight: [100, 900] },
  { family: 'Inter', file: 'design-fonts/Inter-3.19-italic.ttf', weight: [100, 900], italic: true },
]
const webFonts = Object.entries(web as Record<string, (number | number[])[]>).flatMap(([family, files]) =>
  files.map((weights): ShippedFont => {
    const [least, most = least] = [weights].flat() as [number, number?]
    const name = family.toLowerCase().replaceAll(' ', '')
    return { family, file: `google-fonts/${name}-${least}.woff2`, weight: [least, most] }
  }),
)
export const shippedFonts = [...designFonts, ...webFonts.filter(({ family }) => family !== 'Inter')]
export const shippedFamilies = [...new Set(shippedFonts.map(({ family }) => family))]

// The Korean names given by the fonts' makers.
export const koreanNames: Readonly<Record<string, string>> = {
  'Black And White Picture': '흑백사진',
  'Black Han Sans': '검은고딕',
  'Do Hyeon': '도현체',
  Dongle: '동글',
  Gaegu: '개구체',
  'Gamja Flower': '감자꽃마을',
  'Gowun Batang': '고운바탕',
  'Gowun Dodum': '고운돋움',
  Hahmlet: '함렡',
  Jua: '주아체',
  'Nanum Gothic': '나눔고딕',
  'Nanum Myeongjo': '나눔명조',
  'Noto Sans KR': '본고딕',
  'Noto Serif KR': '본명조',
  Pretendard: '프리텐다드',
  Sunflower: '해바라기',
}

// Makes the fonts available to the page. The browser only loads those that it shows.
export function wearFonts() {
  const href = '/google-fonts/index.css'
  if (document.querySelector(`link[href="${href}"]`)) return
  document.head.append(Object.assign(document.createElement('link'), { rel: 'stylesheet', href }))
}
