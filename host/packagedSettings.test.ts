import { readFileSync, writeFileSync } from 'node:fs'
import type * as fileSystem from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { readPackagedSettings } from './packagedSettings'
import { testFolder } from './storage/testFolder'

vi.mock('node:fs', async (importOriginal) => {
  const fs = await importOriginal<typeof fileSystem>()
  return { ...fs, readFileSync: vi.fn(fs.readFileSync) }
})

test('a packaged copy never starts without its settings, not even if their file is locked or damaged', () => {
  const folder = testFolder()
  expect(readPackagedSettings(folder)).toBeNull()

  writeFileSync(join(folder, 'packaged.json'), '{"ORVELLA_STORE_KEY":"secret"}')
  vi.mocked(readFileSync).mockImplementationOnce(() => {
    throw Object.assign(new Error('held'), { code: 'EBUSY' })
  })
  expect(readPackagedSettings(folder)).toEqual({ ORVELLA_STORE_KEY: 'secret' })

  writeFileSync(join(folder, 'packaged.json'), '{"ORVELLA_ST')
  expect(() => readPackagedSettings(folder)).toThrow()
})
