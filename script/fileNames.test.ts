import { readdirSync } from 'node:fs'
import { join, parse } from 'node:path'
import { expect, it } from 'vitest'

// Most imports have no file extension. On systems that ignore case, "./photo" could therefore load "Photo.tsx" instead
// of "photo.ts".
it('no two files have names that macOS or Windows would confuse', () => {
  const stems = new Map<string, string>()
  const mistakable: string[][] = []
  for (const room of ['platform', 'host', 'shared', 'ui', 'simulators', 'bench', 'script']) {
    for (const path of readdirSync(room, { recursive: true, encoding: 'utf8' })) {
      const { dir, name } = parse(path)
      const stem = join(room, dir, name)
      const other = stems.get(stem.toLowerCase()) ?? stem
      if (other !== stem) mistakable.push([other, stem])
      stems.set(stem.toLowerCase(), stem)
    }
  }
  expect(mistakable).toEqual([])
})
