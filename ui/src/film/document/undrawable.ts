// Why the program refuses a film, as users understand it. It describes that for agents, who see its documents. A test
// names findings without a reason here.
import { Refusal } from '../../native/errors'

interface Told {
  message: string
}
interface Found {
  finding?: Told
  issues?: Told[]
}
const reasons: [finding: RegExp, reason: string][] = [
  [/3D 평면과 뒤 그림/, '3D 레이어는 뒤에 있는 그림을 바꿀 수 없습니다'],
  [/연속 래스터화/, '선명하게 키우기는 효과, 마스크, 3D, 조정과 함께 쓸 수 없습니다'],
  [/펼친 그림판 안/, '그림판 안에 매트, 3D, 뒤 그림을 쓰는 효과가 있으면 선명하게 키울 수 없습니다'],
  [/조정 레이어는 기본 블렌드만/, '조정 레이어는 다른 방법으로 섞을 수 없습니다'],
  [/그룹 조정/, '그룹은 조정 레이어가 될 수 없습니다'],
  [/통과 그룹/, '따로 섞지 않는 그룹으로는 오릴 수 없습니다'],
  [/시간 설정/, '그림과 그룹에는 빠르기가 없습니다'],
  [/효과 수 한도/, '효과가 너무 많습니다'],
  [/영역이 너무 크다|캔버스 크기|좌표 또는 원소 수 초과|너무 크다|유한하지|넘었다/, '그리기에는 너무 커집니다'],
  [/여야 한다\(받은 값/, '값이 너무 크거나 작습니다'],
  [/열린 선의 안팎 정렬/, '열린 선은 한쪽으로 옮길 수 없습니다'],
  [/면별 굵기는/, '면마다 굵기가 다른 선은 사각형에만 쓸 수 있습니다'],
  [/등록한 글꼴에서 찾지 못했다/, '글꼴에 없는 글자가 있습니다'],
  [/원본의 CPU 색/, '입자는 아직 레이어의 색을 쓸 수 없습니다'],
  [/방출기가 둘 이상/, '입자는 한 곳에서만 뿜을 수 있습니다'],
  [/입자 모양은 하나/, '입자 모양은 하나만 쓸 수 있습니다'],
  [/입자가 참조한 레이어/, '입자가 쓰는 레이어는 같은 그림판에 있는 다른 레이어여야 합니다'],
  [/입자 조각을 읽을 텍스처/, '입자로 쓸 레이어를 먼저 고르세요'],
  [/텍스처 입자/, '감마로 섞는 영상에서는 레이어를 입자로 쓸 수 없습니다'],
  [/도형이 참조한|원본 ID 오류/, '도형이 쓰는 그림이 없습니다'],
  [/식 오류|식에는/, '식이 잘못됐습니다'],
  [/그림판 중첩은/, '그림판이 너무 여러 겹입니다'],
  [/한 프레임의 레이어는/, '레이어가 너무 많습니다'],
  [/배경색의 알파/, '영상의 바탕색은 투명할 수 없습니다'],
  [/cloud 레이어|프로젝트 카메라|의 부품|시뮬레이션/, '아직 그릴 수 없는 것입니다'],
  [/마스크 .*경로가 열려/, '마스크는 닫혀 있어야 합니다'],
  [/고를 수 없다/, '여기서는 고를 수 없습니다'],
  [/없는 대상이다/, '이미 지워졌습니다'],
  [/레이어에는 .* 속성이 없다/, '이 레이어에는 없는 값입니다'],
  [/부모와 마스크가 섞인 순환/, '안에 있는 레이어로는 오릴 수 없습니다'],
  [/마스크 순환/, '서로를 오릴 수는 없습니다'],
  [/부모 순환/, '안에 있는 레이어는 부모가 될 수 없습니다'],
  [/그림판 순환/, '그림판이 자기 안에 들어갈 수는 없습니다'],
]

const ownWords = (told: string) => reasons.find(([pattern]) => pattern.test(told))?.[1]

export const whyUndrawable = (finding: string): string => ownWords(finding) ?? '이렇게 바꾸면 영상을 그릴 수 없습니다'

// An edit after which the film couldn't be drawn has a finding, an unsound one has issues. Everything else begins with
// the names of commands and properties.
export function forUsers(why: Refusal): Refusal {
  const detail = (why.detail ?? {}) as Found & { error?: Found }
  const { finding, issues } = detail.error ?? detail // a design's refusal contains that of the film
  const told = issues?.[0]?.message ?? why.message.replace(/^([a-z][\w.-]*: )+/, '')
  const message = finding
    ? whyUndrawable(finding.message)
    : (ownWords(told) ?? told.replace(/이\(가\) 쓰고 있어 지울 수 없다$/, '에서 쓰고 있어 지울 수 없습니다'))
  return new Refusal(why.code, message, why.hint, why.detail)
}
