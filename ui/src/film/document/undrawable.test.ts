import { expect, test } from 'vitest'
import { refusal } from '../../native/errors'
import { forUsers, whyUndrawable } from './undrawable'

test('users read refusals without names of commands, properties and checks', () => {
  const told = (error: object) => forUsers(refusal({ error: { code: 'any', message: 'x', ...error } })).message
  expect(told({ finding: { message: '아직 지원하지 않음. 그룹 조정' } })).toBe('그룹은 조정 레이어가 될 수 없습니다')
  expect(told({ finding: { message: '처음 보는 것' } })).toBe('이렇게 바꾸면 영상을 그릴 수 없습니다')
  expect(told({ detail: { error: { finding: { message: '그룹 조정' } } } })).toBe('그룹은 조정 레이어가 될 수 없습니다')
  expect(told({ issues: [{ message: '부모 순환이다: a → b → a' }] })).toBe('안에 있는 레이어는 부모가 될 수 없습니다')
  expect(told({ issues: [{ message: '격리는 그룹에만 쓴다' }] })).toBe('격리는 그룹에만 쓴다')
  expect(told({ message: 'sea: box이(가) 쓰고 있어 지울 수 없다' })).toBe('box에서 쓰고 있어 지울 수 없습니다')
  expect(told({ message: 'part-1: size.width: 0은(는) 범위 1~9를 벗어난다' })).toBe('0은(는) 범위 1~9를 벗어난다')
})

test('every finding of the program has a reason of its own', () => {
  const rules = import.meta.glob<string>(
    [
      '../../../../engine/stage-engine/support/{layer,parts,nesting,support}.cpp',
      '../../../../engine/stage-engine/scene/stages.h',
      '../../../../engine/stage-3d/instances.h',
    ],
    { query: '?raw', import: 'default', eager: true },
  )
  const findings = [
    ...Object.values(rules)
      .join('\n')
      .matchAll(/"([^"\n]*[가-힣][^"\n]*)"/g),
  ]
    .map(([, text]) => text!)
    .filter(text => !/^아직 지원하지 않음. {}$|^파일이 없다$/.test(text)) // edits aren't refused because of files
  expect(findings.length).toBeGreaterThan(20)
  expect(findings.filter(text => whyUndrawable(text) === whyUndrawable(''))).toEqual([])
})
