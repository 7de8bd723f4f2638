// Texts that reveal a video's origin and must not leave the library. The program reports what they are, their position,
// and the words around them.

export interface Leak {
  what: string
  where: string
  text: string
  mark: [from: number, to: number] | null // the range of these words in `text`
}

// The program doesn't report the length, so the same words are searched again.
const broadcast = /유튜브|유튜버|구독자|구독과|좋아요와|이 영상|영상에서|영상 속|채널에서|진행자|시청자|댓글/
const address = /[a-z\d-]+(\.[a-z\d-]+)+(\/\S*)?/i

export function readLeak(warning: string, names: string[]): Leak {
  const [, what = '', where = '', text = warning] = /^(.+) · (\S+): …([^]*)…$/.exec(warning) ?? []
  return {
    what,
    where,
    text,
    mark: find(text, what === '방송 말' ? [broadcast] : what.endsWith('주소') ? [address] : names),
  }
}
function find(text: string, wanted: (RegExp | string)[]): Leak['mark'] {
  for (const each of wanted) {
    if (typeof each === 'string') {
      const at = each.length > 1 ? text.toLowerCase().indexOf(each.toLowerCase()) : -1
      if (at >= 0) return [at, at + each.length]
    } else {
      const found = each.exec(text)
      if (found) return [found.index, found.index + found[0].length]
    }
  }
  return null
}
