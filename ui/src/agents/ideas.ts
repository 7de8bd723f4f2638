// Suggestions for a conversation that hasn't begun.
import type { ChatSurface } from './guidance'

export const ideas: Record<ChatSurface, readonly string[]> = {
  app: [
    '신제품을 소개하는 15초 영상을 만들어 주세요',
    '제목이 한 글자씩 나타나게 해 주세요',
    '끝에 로고가 나오는 장면을 더해 주세요',
  ],
  stage: [
    '제목이 한 글자씩 나타나게 해 주세요',
    '고른 레이어를 천천히 떠오르게 해 주세요',
    '전체 색을 저녁 분위기로 바꿔 주세요',
  ],
  design: [
    '행사를 알리는 세로 포스터를 만들어 주세요',
    '글자 크기와 간격을 고르게 맞춰 주세요',
    '색만 다른 시안을 세 개 만들어 주세요',
  ],
  html: ['숫자가 0부터 올라가게 해 주세요', '모서리를 더 둥글게 해 주세요', '배경을 투명하게 해 주세요'],
}
