// A recogniser that hears what its play tells: {"program": "whisper-cli", "heard": [[0, 3.2, "안녕하세요"], …]}, from and
// to in seconds; its words take equal times. Steps come before that: a pause, or a failure with its status.
export default (words, play) => {
  const file = `${words[words.indexOf('-of') + 1]}.json`
  const transcription = (play?.heard ?? []).map(([from, to, text]) => ({
    offsets: { from: from * 1000, to: to * 1000 },
    text: ` ${text}`,
    tokens: text.split(' ').map((word, at, all) => ({
      text: ` ${word}`,
      t_dtw: Math.round(100 * (from + ((to - from) * at) / all.length)),
    })),
  }))
  const text = JSON.stringify({ result: { language: 'ko' }, transcription })
  return { ...play, steps: [...(play?.steps ?? []), ...(play?.status ? [] : [{ write: file, text }])] }
}
