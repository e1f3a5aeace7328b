/*
 * Checks `computeFileHash` against the known SHA-256 of the three bytes `abc`, and that a missing
 * file rejects with ENOENT instead of giving a hash.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { computeFileHash } from './fileHash'
import { testFolder } from './testFolder'

test('the hash of a file depends on its content', async () => {
  const file = join(testFolder(), 'abc.jpg')
  writeFileSync(file, 'abc')
  expect(await computeFileHash(file)).toBe('ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad')
  await expect(computeFileHash(`${file}.gone`)).rejects.toThrow('ENOENT')
})
