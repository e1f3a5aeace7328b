import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { ArtworkSnapshot } from '../../../shared/bridge/automations'
import { saveStepArtworkFillingPanelToTempFile } from './saveStepArtworkToTempFile'
import { createTestHost } from '../../testHost'

test('an automation’s photo that can’t be read leaves no copy in the temp folder', async () => {
  const host = createTestHost()
  const { pictures, temp } = host.desktop.paths
  const localPath = join(pictures, 'damaged.jpg')
  writeFileSync(localPath, 'damaged')
  const artwork = { localPath } as ArtworkSnapshot
  const file = saveStepArtworkFillingPanelToTempFile(host, artwork, { orientation: 'landscape' })
  await expect(file).rejects.toThrow('unsupported image format')
  expect(readdirSync(temp)).toEqual([])
})
