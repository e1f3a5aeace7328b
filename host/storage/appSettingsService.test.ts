import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, it } from 'vitest'
import { AppSettingsService } from './appSettingsService'
import { AtomicStorageService } from './atomicStorageService'
import { testFolder } from './testFolder'

let folder: string
let settings: AppSettingsService

function openSettings(): AppSettingsService {
  const storage = new AtomicStorageService({ folder, key: 'some-key' })
  storage.openForWriting()
  return new AppSettingsService(storage)
}

beforeEach(() => {
  folder = testFolder()
  settings = openSettings()
})

const hall = { ip: '192.168.77.21' }
const attic = { ip: '192.168.77.22' }

it('changes one block and keeps the others, also for the next start', async () => {
  await settings.updateTvPreferences({ selectedTVs: [hall, attic], primaryTvIp: attic.ip })
  await settings.updateStartupPreferences({ startHidden: false })
  await settings.replaceWalls([{ id: 'w', name: 'Hall', gapCm: 5, bezel: 'teak', panels: [] }])
  await settings.updateSessionUser({ id: 'u', email: null })
  const next = openSettings()
  expect(await next.getSettings()).toMatchObject({
    tv: { selectedTVs: [hall, attic] },
    startup: { startHidden: false },
    walls: [{ id: 'w' }],
  })
  expect(await next.getPrimaryTv()).toMatchObject(attic)
  expect(next.current().auth.sessionUser).toEqual({ id: 'u', email: null })
  await next.clearSessionUser()
  expect(next.current().auth.sessionUser).toBeNull()
})

it('keeps both of two simultaneous updates', async () => {
  const both = [
    settings.updateTvPreferences({ selectedTVs: [hall] }),
    settings.updateStartupPreferences({ launchAtLogin: true }),
  ]
  await Promise.all(both)
  expect(await settings.getSettings()).toMatchObject({
    tv: { selectedTVs: [hall] },
    startup: { launchAtLogin: true },
  })
})

it('keeps the stored values of members that are undefined in a patch', async () => {
  await settings.updateTvPreferences({ selectedTVs: [hall], primaryTvIp: hall.ip })
  const { tv } = await settings.updateTvPreferences({ selectedTVs: undefined, autoReconnectEnabled: true })
  expect(tv).toMatchObject({ selectedTVs: [hall], primaryTvIp: hall.ip, autoReconnectEnabled: true })
  const replaced = await settings.replaceTvPreferences({ selectedTVs: [attic] })
  expect(replaced.tv).toMatchObject({ selectedTVs: [attic], primaryTvIp: null, autoReconnectEnabled: false })
})

it.each([
  [{ saveFolderPath: ' /new ' }, '/new'],
  [{ saveFolderPath: '' }, '/old'],
  [{ saveFolderPath: undefined }, '/old'],
  [{ saveFolderPath: null }, null],
  [{ migrationVersion: NaN, defaultDownloadsCollectionId: ' ' }, '/old'],
])('updates the save folder by %j', async (patch, saveFolderPath) => {
  const before = { saveFolderPath: '/old', defaultDownloadsCollectionId: 'mine', migrationVersion: 3 }
  await settings.updateLibraryPreferences(before)
  expect((await settings.updateLibraryPreferences(patch)).library).toEqual({ ...before, saveFolderPath })
})

it('throws when nothing was saved, but only for requests of the user', async () => {
  await settings.updateTvPreferences({ selectedTVs: [hall] })
  const obstacle = join(folder, 'orvella-storage.tmp')
  mkdirSync(obstacle)
  const both = { selectedTVs: [hall, attic] }
  await expect(settings.throwingIfNotSaved().updateTvPreferences(both)).rejects.toThrow(
    "Orvella couldn't save your settings. Try again.",
  )
  expect((await settings.updateTvPreferences(both)).tv.selectedTVs).toHaveLength(2)
  expect((await settings.getSettings()).tv.selectedTVs).toHaveLength(1)
  expect((await openSettings().getSettings()).tv.selectedTVs).toHaveLength(1)
  rmSync(obstacle, { recursive: true })
  await settings.throwingIfNotSaved().updateTvPreferences(both)
  expect((await openSettings().getSettings()).tv.selectedTVs).toHaveLength(2)
})
