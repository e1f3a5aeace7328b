/*
 * Checks in a temporary folder how a program's path is chosen among real folders, links to them
 * and the start command.
 */
import { mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { expect, test } from 'vitest'
import { stableProgramPath } from './nodeProgram'

test('stableProgramPath prefers a path on the PATH or in the start command, if it leads to the running program', () => {
  const home = mkdtempSync(join(tmpdir(), 'node-program-'))
  const [old, real, bin, ofThisShell] = ['old', 'node-24.1.0', 'bin', 'fnm_multishells'].map((name) =>
    join(home, name),
  ) as [string, string, string, string]
  for (const folder of [old, real]) {
    mkdirSync(folder)
    writeFileSync(join(folder, 'node'), '')
  }
  // Both links lead to `real`. Windows creates junctions without special rights.
  for (const folder of [bin, ofThisShell]) symlinkSync(real, folder, 'junction')
  const named = (folders: string[], startedAs = 'node') =>
    stableProgramPath(join(real, 'node'), { PATH: folders.join(delimiter) }, startedAs)
  // `old` holds another program, and `ofThisShell` is skipped although it comes before `bin` and
  // leads to the right one.
  expect(named([old, ofThisShell, bin])).toBe(join(bin, 'node'))
  expect(named([old, ofThisShell])).toBe(join(real, 'node'))
  expect(named([old], join(bin, 'node'))).toBe(join(bin, 'node'))
})
