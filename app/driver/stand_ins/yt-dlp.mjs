// A yt-dlp that lists channels and comments: {"program": "yt-dlp", "asked": "/shorts", "steps": [{"print": …}]}. Films
// are downloaded by the real one.
export default (_, play) => play ?? { steps: [{ errors: 'ERROR: nothing to play\n' }], status: 1 }
