import { mkdirSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, test } from 'vitest'
import type { CollectionSummary, FolderImage } from '../../shared/bridge/library'
import { guest, writeLibrary } from '../library/testLibrary'
import { startOrvella } from '../main'
import { testFolder } from '../storage/testFolder'
import { scriptedHostOptions } from '../testHost'
import { createTestHostWithPage } from './testHostWindow'

test('without access to the library’s folder, the user is asked for it once, and again on request', async () => {
  let chosen: string[] | null = null
  const { desktop, settings, library, ask, heard } = createTestHostWithPage({
    buildKind: 'mac-app-store',
    platform: 'darwin',
    onOpenDialog: () => chosen,
  })
  const saveFolder = join(desktop.paths.pictures, 'Art')
  await writeLibrary(saveFolder, { trip: { name: 'Trip', photos: [1] } })
  await settings.updateLibraryPreferences({ saveFolderPath: saveFolder })
  await library.configureLibrary(settings.current().library)
  expect(desktop.callsTo('showOpenDialog')).toHaveLength(0)

  expect(await ask('collections.getSummaries')).toEqual([])
  expect(await ask('collections.getDesktopStates', ['trip'])).toEqual({})
  expect(desktop.callsTo('showOpenDialog')).toHaveLength(1)
  const message = `Orvella lost access to "${saveFolder}". Re-select your save folder to continue.`
  expect(heard('library.onAccessMissing')).toEqual([
    { path: saveFolder, reason: 'prompt-canceled', message },
    { path: saveFolder, reason: 'missing-bookmark', message },
  ])

  chosen = [saveFolder]
  expect(await ask('library.requestAccess')).toEqual({ ok: true })
  expect(desktop.callsTo('showOpenDialog')).toHaveLength(2)
  const summaries = (await ask('collections.getSummaries')) as CollectionSummary[]
  expect(summaries.map(({ name }) => name)).toEqual(['Downloads', 'Trip'])
  expect(desktop.accessesHeld).toEqual([])
})

test('the window gets the progress of a conversion, and sees which sync is running', async () => {
  const { desktop, activeCollectionSync, library, ask, heard } = createTestHostWithPage()
  const localPath = join(desktop.paths.pictures, 'a.jpg')
  writeFileSync(localPath, 'a photo')
  const request = {
    collectionId: 'local-1',
    collectionMeta: guest,
    localInputs: [{ localPath }, { localPath }],
  }
  await ask('collections.convertToLocal', request)
  expect(heard('collections.onConversionProgress')).toMatchObject([
    { phase: 'import-local', currentItem: 1, totalItems: 2, collectionId: 'local-1', sourceKind: 'local' },
    { currentItem: 2 },
  ])

  await ask('settings.updateTvPreferences', {
    selectedTVs: ['hall', 'attic'].map((deviceKey) => ({ deviceKey })),
  })
  const run = { collectionId: 'local-1', tvKey: 'hall' }
  await library.updateTvSyncStatus('local-1', 'removed', { state: 'failed' })
  await library.updateTvSyncStatus('local-1', 'attic', { state: 'failed' })
  // The list is sorted by time. Without a pause, both updates could have the same time.
  await pause(2)
  await library.updateTvSyncStatus('local-1', run.tvKey, { state: 'syncing' })
  activeCollectionSync.registerActiveRun({ ...run, tvName: null, startedAt: '' })
  expect(await ask('collections.getActiveTvSyncs')).toMatchObject([
    { tvKey: 'hall', isRunning: true },
    { tvKey: 'attic', isRunning: false },
  ])
})

test('the next start opens the library at the same place, and lists no sync as running', async () => {
  const root = testFolder()
  const saveFolder = testFolder()
  await writeLibrary(saveFolder, { trip: { name: 'Trip', photos: [1] } })
  const { ask, library } = createTestHostWithPage({ root })
  await ask('settings.updateLibraryPreferences', { saveFolderPath: saveFolder })
  await ask('settings.updateTvPreferences', { selectedTVs: [{ deviceKey: 'hall' }] })
  await library.updateTvSyncStatus('trip', 'hall', { state: 'syncing' })

  const host = await startOrvella(scriptedHostOptions({ root }))
  const askNext = (name: string) => host!.handlers.call(name, { page: null, fromAssistant: false }, [])
  expect(await askNext('collections.getSummaries')).toMatchObject([{ name: 'Downloads' }, { name: 'Trip' }])
  expect(await askNext('collections.getActiveTvSyncs')).toMatchObject([
    { state: 'interrupted', isRunning: false },
  ])
})

test('the window can find out whether a folder has a library before the user chooses it', async () => {
  const { ask } = createTestHostWithPage()
  const folder = testFolder()
  const nothing = { exists: false, hasLibrary: false, collectionCount: 0 }
  expect(await ask('library.inspectFolder', folder)).toEqual(nothing)
  expect(await ask('library.inspectFolder', ' ')).toEqual(nothing)
  await writeLibrary(folder, { a: { photos: [] }, b: { photos: [] } })
  expect(await ask('library.inspectFolder', folder)).toEqual({
    exists: true,
    hasLibrary: true,
    collectionCount: 2,
  })
})

test('the pictures of a folder are listed with the newest first', async () => {
  const { ask } = createTestHostWithPage()
  const folder = testFolder()
  const files = ['old.jpg', 'new.PNG', 'notes.txt']
  for (const [i, name] of files.entries()) {
    writeFileSync(join(folder, name), 'abc')
    utimesSync(join(folder, name), 1000 + i, 1000 + i)
  }
  mkdirSync(join(folder, 'folder.jpg'))
  const path = join(folder, 'new.PNG')
  const images = (await ask('file.getImagesInFolder', folder)) as FolderImage[]
  expect(images.map(({ name }) => name)).toEqual(['new.PNG', 'old.jpg'])
  expect(images[0]).toMatchObject({ id: path, path, size: 3, modifiedAt: '1970-01-01T00:16:41.000Z' })
  expect(await ask('file.getImagesInFolder', join(folder, 'gone'))).toEqual([])
})
