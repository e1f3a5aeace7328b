import { randomBytes, randomUUID } from 'node:crypto'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { copyFile, mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { LocalCollectionService } from '../host/library/localCollectionService'
import type { PictureOperations } from '../host/images/panelFiles'
import { AppSettingsService } from '../host/storage/appSettingsService'
import { computeFileHash } from '../host/storage/fileHash'
import { FileSystemService } from '../host/storage/fileSystemService'
import { ScriptedDesktop } from '../platform/scripted/desktop'
import { SentArtRecord } from '../host/sending/sentArt/sentArtRecord'
import { UploadLedger } from '../host/sending/uploadLedger'
import type { CollectionState, LocalArtifact, SyncStatusItem } from '../shared/bridge/library'
import { compareWithBaseline } from './compareWithBaseline'
import type { Comparison } from './compareWithBaseline'
import { openStore } from './openStore'
import { tvKeyOf } from '../shared/tvKeys'

const COLLECTIONS = 100
const PICTURES_EACH = 50
const PHOTOS = 50
const PHOTO_SIZE = 2 * 1024 * 1024

/** Listing the collections, as the window does at every start. Baseline: only reading and parsing their manifests. */
export const measureListingCollections = () =>
  withLargeLibrary((library) => library.getCollectionSummaries(), readManifest)

/**
 * Reading the collections, and looking for missing files and for other versions of the manifests. Baseline: only
 * reading the manifests and listing the folders.
 */
export const measureFindingMissingFiles = () =>
  withLargeLibrary(
    (library, ids) => library.getCollectionStates(ids),
    (folder) => Promise.all([readdir(folder), readManifest(folder), readdir(join(folder, 'artifacts'))]),
  )

const readManifest = async (folder: string) =>
  JSON.parse(await readFile(join(folder, 'manifest.json'), 'utf8')) as unknown

async function withLargeLibrary(
  ask: (library: LocalCollectionService, ids: string[]) => Promise<unknown>,
  readFolder: (folder: string) => Promise<unknown>,
): Promise<Comparison> {
  const { library, storage, base, close } = await openLibrary()
  try {
    const ids = Array.from({ length: COLLECTIONS }, () => randomUUID())
    const collections = Object.fromEntries(ids.map((id) => [id, describeCollection(id, join(base, id))]))
    for (const id of ids) {
      mkdirSync(join(base, id, 'artifacts'), { recursive: true })
      for (const { localPath } of collections[id]!.localArtifacts ?? []) writeFileSync(localPath, '')
      writeFileSync(join(base, id, 'manifest.json'), JSON.stringify(collections[id], null, 2))
    }
    await storage.atomicWrite('localCollectionsState', { collections, tvSync: {} })
    return await compareWithBaseline(
      20,
      () => ask(library, ids),
      () => Promise.all(ids.map((id) => readFolder(join(base, id)))),
    )
  } finally {
    close()
  }
}

/**
 * Storing the records that a sync makes for one picture, with 5,000 files in the library and 1,000 pieces on TVs.
 * Baseline: writing the complete records of the library and of all sent art again, which Orvella avoids.
 */
export async function measureRecordingSyncedPicture(): Promise<Comparison> {
  const { library, storage, base, close } = await openLibrary()
  try {
    const ids = Array.from({ length: COLLECTIONS }, () => randomUUID())
    const collections = Object.fromEntries(ids.map((id) => [id, describeCollection(id, join(base, id))]))
    await storage.atomicWrite('localCollectionsState', { collections, tvSync: {} })
    const tv = { ip: '192.168.77.21', name: 'Living Room' }
    const tvKey = tvKeyOf(tv)!
    const sentArt = new SentArtRecord(storage)
    const uploadLedger = new UploadLedger(storage)
    const pieceOf = (number: number) => ({
      artwork: {
        id: number,
        original: { source: 'met', id: `${number}` },
        urls: { full: `https://art.example/full/${number}.jpg` },
      },
      piece: { contentId: `MY_F${number}` },
    })
    await sentArt.recordAllPresent(
      Array.from({ length: 1000 }, (_, number) => pieceOf(number)),
      tv,
    )
    let sent = 1000
    await library.updateTvSyncStatus(ids[0]!, tvKey, { state: 'syncing' })
    return await compareWithBaseline(
      40,
      async () => {
        const { artwork, piece } = pieceOf(++sent)
        const item = {
          itemId: `${sent}`,
          syncItemId: `${sent}`,
          status: 'uploaded',
          ...piece,
        } as SyncStatusItem
        await library.updateExistingTvSyncStatus(ids[0]!, tvKey, {
          uploadedCount: sent,
          items: { [sent]: item },
        })
        await uploadLedger.saveEntry(tv, randomBytes(32).toString('hex'), piece)
        await sentArt.recordPresent(artwork, tv, piece)
      },
      async () => {
        for (const key of ['localCollectionsState', 'tvUploadDeduplication', 'tvArtworkTracking'])
          await storage.atomicWrite(`copy of ${key}`, { ...storage.view<object>(key), sent })
      },
    )
  } finally {
    close()
  }
}

/**
 * Adding 50 photos of 2 MB at once. Baseline: only copying and hashing the same photos, and then flushing two lists of
 * them to the disk, because Orvella records them in the collection's folder and in its own data folder. Without these
 * flushes, the result would depend on how slow the disk is.
 */
export async function measureAddingPhotos(): Promise<Comparison> {
  const { library, pictures, base, close } = await openLibrary()
  try {
    const photos = Array.from({ length: PHOTOS }, (_, i) => join(pictures, `${i}.jpg`))
    for (const photo of photos) writeFileSync(photo, randomBytes(PHOTO_SIZE))
    const localInputs = photos.map((localPath) => ({ localPath, original: null }))
    return await compareWithBaseline(
      9,
      () =>
        library.appendToLocalCollection({
          collectionId: randomUUID(),
          localInputs,
          imageProcessor: {} as PictureOperations,
        }),
      async () => {
        const folder = join(base, randomUUID())
        await mkdir(folder)
        const hashes: string[] = []
        for (const [i, photo] of photos.entries()) {
          await copyFile(photo, join(folder, `${i}.jpg`))
          hashes.push(await computeFileHash(join(folder, `${i}.jpg`)))
        }
        for (const list of ['manifest.json', 'store.json'])
          await writeFile(join(folder, list), JSON.stringify(hashes), { flush: true })
      },
    )
  } finally {
    close()
  }
}

async function openLibrary() {
  const root = mkdtempSync(join(tmpdir(), 'orvella-bench-'))
  const desktop = new ScriptedDesktop({ root })
  const { userData, pictures } = desktop.paths
  const storage = openStore(userData)
  const library = new LocalCollectionService({
    storage,
    settings: new AppSettingsService(storage),
    files: new FileSystemService(desktop, storage),
    installation: { getInstallationId: () => 'bench' },
    userData,
    places: desktop.paths,
    accountServer: '',
  })
  await library.configureLibrary({ saveFolderPath: pictures })
  return {
    library,
    storage,
    pictures,
    base: join(pictures, 'Collections'),
    close: () => rmSync(root, { recursive: true }),
  }
}

function describeCollection(collectionId: string, folder: string): Partial<CollectionState> {
  const localArtifacts = Array.from({ length: PICTURES_EACH }, (_, order): LocalArtifact => {
    const localPath = join(folder, 'artifacts', `${order}-${randomUUID()}.jpg`)
    return {
      assetId: randomUUID(),
      collectionId,
      sourceKind: 'remote',
      sourceItemId: randomUUID(),
      variantKey: null,
      recipe: null,
      trackAsDistinctVariant: false,
      processingMode: null,
      sourceImageId: randomUUID(),
      localPath,
      thumbnailPath: localPath,
      fileHash: randomBytes(32).toString('hex'),
      fileSize: 4_000_000,
      mtimeMs: 0,
      createdAt: new Date().toISOString(),
      ready: true,
      order,
      title: `Picture ${order}`,
      source: 'museum',
      originalRemoteEntry: {
        id: randomUUID(),
        urls: {
          full: `https://pictures.example/${order}/full.jpg`,
          thumb: 'https://pictures.example/thumb.jpg',
        },
      },
      localUrl: `local-file://${encodeURIComponent(localPath)}`,
    }
  })
  return {
    collectionId,
    name: `Collection ${collectionId}`,
    type: 'local',
    shareDisabled: true,
    localArtifacts,
  }
}
