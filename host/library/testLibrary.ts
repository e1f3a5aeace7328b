import { mkdirSync, readFileSync, readdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import sharp from 'sharp'
import { vi } from 'vitest'
import type { CollectionState } from '../../shared/bridge/library'
import type { AtomicStorageService } from '../storage/atomicStorageService'
import { testFolder } from '../storage/testFolder'
import { createTestHost } from '../testHost'
import { LocalCollectionService } from './localCollectionService'
import { realDisks } from './location/moveFolder'
import type { Disks } from './location/moveFolder'

/** A small JPEG. Each number gives another colour. */
export const encodeNumberedPhoto = (number: number): Promise<Buffer> =>
  sharp({ create: { width: 32, height: 18, channels: 3, background: `hsl(${number * 47}, 70%, 50%)` } })
    .jpeg()
    .toBuffer()

/** The metadata that the window sends for a guest's new collection. */
export const guest = { name: 'Holidays', isLocalOnly: true, isSystemCollection: false, isProtected: false }

export interface LibraryStart {
  /** The folder with all data of the simulated computer. Passing the folder of an earlier call simulates a restart. */
  root?: string
  /** The save folder that the user chose before this start. */
  saveFolder?: string | null
  disks?: Disks
  script?: Parameters<typeof createTestHost>[0]
}

export async function startLibrary({ root = testFolder(), saveFolder, disks, script }: LibraryStart = {}) {
  const host = createTestHost({ root, ...script })
  const { desktop, settings, configuration } = host
  const { userData, pictures } = desktop.paths
  if (saveFolder !== undefined) await settings.updateLibraryPreferences({ saveFolderPath: saveFolder })
  const library = new LocalCollectionService({
    ...host,
    userData,
    places: desktop.paths,
    accountServer: configuration.accountServer,
    disks,
  })
  await library.configureLibrary(settings.current().library)
  return {
    ...host,
    library,
    root,
    /** Creates numbered photos and returns their records as the window sends them. */
    photos: async (...numbers: number[]) => {
      const taken = []
      for (const number of numbers) {
        const localPath = join(pictures, `photo-${number}.jpg`)
        writeFileSync(localPath, await encodeNumberedPhoto(number))
        taken.push({ id: localPath, original: null, localPath, title: `Photo ${number}` })
      }
      return taken
    },
  }
}

export interface FoundCollection extends Partial<CollectionState> {
  /** The numbers from which `encodeNumberedPhoto` makes the collection's photos. */
  photos: number[]
  /**
   * The collection's folder on the computer that wrote the manifest. By default, this is the folder into which
   * `writeLibrary` writes.
   */
  writtenAt?: string
}

/** Writes the folders, pictures and manifests of a library, as another computer or an older version would. */
export async function writeLibrary(
  saveFolder: string,
  collections: Record<string, FoundCollection>,
): Promise<void> {
  for (const [id, { photos, writtenAt, ...state }] of Object.entries(collections)) {
    const folder = join(saveFolder, 'Collections', id)
    mkdirSync(join(folder, 'artifacts'), { recursive: true })
    const localArtifacts = []
    for (const [order, number] of photos.entries()) {
      const name = `${number}.jpg`
      writeFileSync(join(folder, 'artifacts', name), await encodeNumberedPhoto(number))
      const separator = writtenAt?.includes('\\') ? '\\' : '/'
      const localPath = [writtenAt ?? folder, 'artifacts', name].join(separator)
      localArtifacts.push({
        assetId: `${id}-${number}`,
        localPath,
        thumbnailPath: localPath,
        order,
        sourceKind: 'local',
      })
    }
    writeFileSync(join(folder, 'manifest.json'), JSON.stringify({ version: 1, localArtifacts, ...state }))
  }
}

/**
 * Makes a write of the library's record fail if `isRefused` returns true for its number. The first write has the number
 * 1. Returns a function that makes all writes work again.
 */
export function refuseWrites(storage: AtomicStorageService, isRefused: (number: number) => boolean) {
  const write = storage.atomicWriteAllWithoutCopy.bind(storage)
  let count = 0
  const spy = vi.spyOn(storage, 'atomicWriteAllWithoutCopy').mockImplementation(async (values) => {
    if ('localCollectionsState' in values && isRefused((count += 1))) return false
    return write(values)
  })
  return () => spy.mockRestore()
}

/** Acts as if each folder were on a disk of its own, so that moving between folders needs a copy. */
export const otherDisks: Disks = {
  ...realDisks,
  rename: (from, to) =>
    dirname(from) === dirname(to)
      ? realDisks.rename(from, to)
      : Promise.reject(Object.assign(new Error('EXDEV: cross-device link not permitted'), { code: 'EXDEV' })),
  areOnSameDisk: () => Promise.resolve(false),
}

/** Returns the content of every file under a folder, so that tests can check that nothing has changed. */
export const readAllFiles = (folder: string): Record<string, string> =>
  Object.fromEntries(
    readdirSync(folder, { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile())
      .map((entry) => join(entry.parentPath, entry.name))
      .sort()
      .map((path) => [path.slice(folder.length + 1), readFileSync(path, 'base64')]),
  )
