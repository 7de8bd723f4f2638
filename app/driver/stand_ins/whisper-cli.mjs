// A speech recogniser that returns what its play says: {"program": "whisper-cli", "heard": [[0, 3.2, "안녕하세요"], …]},
// with start and end in seconds. All words get equal times. Steps come first, such as a pause or a failure with its
// status.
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
