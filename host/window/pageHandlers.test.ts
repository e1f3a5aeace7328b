import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { describe, expect, test } from 'vitest'
import type { PageHandlers } from '../../platform/desktop'
import { fakeGrantForPath } from '../../platform/scripted/desktop'
import { createPageHandlers } from './pageHandlers'
import { createTestHostWithPage } from '../bridge/testHostWindow'

describe('Pictures from disk', () => {
  function createLibrary(script?: Parameters<typeof createTestHostWithPage>[0]) {
    const host = createTestHostWithPage(script)
    const folder = join(host.desktop.paths.pictures, 'Library')
    mkdirSync(folder)
    // Windows doesn't allow question marks in file names.
    const picture = join(folder, process.platform === 'win32' ? '50% #1.jpg' : '50% #1?.jpg')
    writeFileSync(picture, 'a picture')
    const show = async (path = picture) => {
      let served: string | null = null
      const answer = await createPageHandlers(host).onLocalFile(
        path,
        async (file) => void (served = file),
        null,
      )
      return answer?.status ?? served
    }
    return { ...host, folder, picture, show }
  }

  test('are served by their path; a missing one is 404', async () => {
    const { picture, show } = createLibrary()
    expect(await show()).toBe(picture)
    expect(await show(`${picture}.gone`)).toBe(404)
  })

  test('are served as small copies if the page names a width, unless they can’t be opened', async () => {
    const { folder, picture, ...host } = createLibrary()
    const photo = join(folder, 'photo.jpg')
    await sharp({ create: { width: 900, height: 600, channels: 3, background: '#2F6B80' } }).toFile(photo)
    const sizes: unknown[] = []
    for (const [path, part] of [[photo], [photo, '0.1,0.2,0.5,0.5'], [picture]] as const) {
      const serve: Parameters<PageHandlers['onLocalFile']>[1] = async (_file, shrink) => {
        const copy = await shrink!(() => true)
        const { width, height } = copy ? await sharp(copy.bytes).metadata() : {}
        sizes.push(width && `${width} × ${height}`)
      }
      await createPageHandlers(host).onLocalFile(path, serve, 480, part)
    }
    expect(sizes).toEqual(['480 × 320', '450 × 300', undefined])
  })

  test('need a folder grant on the Mac App Store build; a broken grant is replaced by choosing the folder again', async () => {
    const { desktop, files, folder, picture, show, ask } = createLibrary({
      buildKind: 'mac-app-store',
      platform: 'darwin',
      onOpenDialog: () => [folder],
    })
    expect(await show()).toBe(403)
    await ask('file.selectFolder')
    expect(await show()).toBe(picture)

    desktop.brokenGrants.add(fakeGrantForPath(folder))
    await expect(ask('file.readAsDataURL', picture)).rejects.toMatchObject({ code: 'LIBRARY_ACCESS_DENIED' })
    expect(files.getBookmarkEntry(picture)).toBeNull()
    expect(await show()).toBe(403)

    desktop.brokenGrants.clear()
    await ask('file.selectFolder')
    expect(await show()).toBe(picture)
    expect(await ask('file.readAsDataURL', picture)).toMatch(/^data:image\/jpeg;base64,/)
    expect(desktop.accessesHeld).toEqual([])
  })
})
