// @ts-expect-error Pages know no Node.
import { execFileSync } from 'node:child_process'
// @ts-expect-error Pages know no Node.
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
// @ts-expect-error Pages know no Node.
import { tmpdir } from 'node:os'
// @ts-expect-error Pages know no Node.
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { zip } from './zip'

test('other programs unpack what was packed', () => {
  const folder = mkdtempSync(join(tmpdir(), 'zip-'))
  try {
    const files = [
      { name: '바다.png', bytes: Uint8Array.from({ length: 70_000 }, (_, at) => at * 7).buffer },
      { name: 'b.txt', bytes: new TextEncoder().encode('숲').buffer as ArrayBuffer },
    ]
    writeFileSync(join(folder, 'all.zip'), new Uint8Array(zip(files)))
    execFileSync('python3', [
      '-c',
      `import sys, zipfile
z = zipfile.ZipFile(sys.argv[1])
assert z.testzip() is None
assert all(file.create_system == 3 for file in z.infolist()) # or unzip garbles their names
z.extractall(sys.argv[2])`,
      join(folder, 'all.zip'),
      folder,
    ])
    for (const { name, bytes } of files)
      expect(new Uint8Array(readFileSync(join(folder, name)))).toEqual(new Uint8Array(bytes))
  } finally {
    rmSync(folder, { recursive: true })
  }
}, 30_000)
