import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createTestHostWithPage } from './testHostWindow'

test('a development build uses a separate folder inside Downloads', async () => {
  const { desktop, ask } = createTestHostWithPage({}, { developmentMode: true })
  const folder = await ask('file.getDownloadsPath')
  expect(folder).toBe(join(desktop.paths.downloads, 'Orvella Dev'))
  expect(existsSync(folder as string)).toBe(true)
})
