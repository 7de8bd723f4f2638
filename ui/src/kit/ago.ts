// Times as people say them.

// "방금", "3분 전", "어제", "12월 27일"
export function agoText(time: number, now = Date.now()): string {
  const minutes = Math.floor((now - time) / 60000)
  if (minutes < 1) return '방금'
  if (minutes < 60) return `${minutes}분 전`
  const [then, today] = [new Date(time), new Date(now)]
  const days = Math.round(
    (new Date(today.toDateString()).getTime() - new Date(then.toDateString()).getTime()) / 86400000,
  )
  if (days === 0) return `${Math.floor(minutes / 60)}시간 전`
  if (days === 1) return '어제'
  return `${then.getFullYear() === today.getFullYear() ? '' : `${then.getFullYear()}년 `}${then.getMonth() + 1}월 ${then.getDate()}일`
}
