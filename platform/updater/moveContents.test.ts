import { mkdirSync, mkdtempSync, readdirSync, renameSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { moveContents } from './moveContents'

test('a folder in which a program runs moves file by file, or not at all', () => {
  const folder = mkdtempSync(join(tmpdir(), 'pieces-'))
  const [from, to] = [join(folder, 'from'), join(folder, 'to')]
  for (const part of ['app', 'bin', 'icons']) {
    mkdirSync(join(from, part), { recursive: true })
    writeFileSync(join(from, part, 'file'), part)
  }
  const files = (place: string) =>
    readdirSync(place, { recursive: true }).filter((name) => String(name).endsWith('file'))
  const all = files(from)
  /** Returns a function that renames files, but fails for some paths, as Windows does while a file is in use. */
  const except = (refused: RegExp) => (source: unknown, target: unknown) => {
    if (refused.test(String(source))) throw new Error('EPERM')
    renameSync(String(source), String(target))
  }
  expect(() => moveContents(from, to, except(/from.icons/))).toThrow('EPERM')
  expect([files(from), files(to)]).toEqual([all, []])
  // If a file can't be moved back, the next try completes the move.
  expect(() => moveContents(from, to, except(/from.icons|to.app/))).toThrow('EPERM')
  expect(files(to)).toHaveLength(1)
  moveContents(from, to, except(/bin$/))
  expect([files(from), files(to)]).toEqual([[], all])
})
