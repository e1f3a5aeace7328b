import { createHash } from 'node:crypto'
import { cpSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startHome } from '../../../simulators/home'
import type { SimulatedTv, TvOptions } from '../../../simulators/tv/simulatedTv'
import { createTestHostWithTvs } from '../../bridge/testHostWindow'
import { plainPicture } from '../../images/testPictures'
import { testFolder } from '../../storage/testFolder'

const tvKey = 'uuid:5f0c1a8e-3d52-4c6b-9e7a-a4307a0b1c15'
const sha256 = (file: Buffer) => createHash('sha256').update(file).digest('hex')

/**
 * Writes a photo in a colour that depends on its number. The thumbnails of photos with neighbouring numbers look
 * similar, so they are easily confused.
 */
async function writePhoto(path: string, number: number) {
  await plainPicture(3840, 2160, [90 + number * 3, 120 + number * 3, 160 + number * 3])
    .jpeg()
    .toFile(path)
}

/** Starts Orvella with the data in `root`. The TVs of `home` go on running, as after a crash of Orvella. */
async function startOrvella(home: Awaited<ReturnType<typeof startHome>>, root: string) {
  const limits = { uploadLook: 100, uploadConfirmation: 3000 }
  const window = createTestHostWithTvs(home.lan, { root, limits })
  await window.host.library.configureLibrary(window.host.settings.current().library)
  await window.saveTvs(...home.tvs.map(({ ip, name, id }) => ({ ip, name, deviceKey: id })))
  const sync = () => window.ask('collections.applyCollectionToConnectedTv', { collectionId: 'sea', tvKey })
  return { ...window, sync }
}

type Orvella = Awaited<ReturnType<typeof startOrvella>>

/** Waits until the TV has been asked to take the third photo (`request`), or has received it (`picture`). */
const when =
  (what: 'request' | 'picture') =>
  (_orvella: Orvella, { eventLog }: SimulatedTv) =>
    eventLog.waitUntil(
      () =>
        eventLog.events.filter(
          (one) => one.what === what && (what === 'picture' || one.name === 'send_image'),
        ).length === 3,
    )

/** Calls `kill` when the TV has confirmed the third photo, but Orvella hasn't recorded this yet. */
async function whenConfirmed({ host }: Orvella, _tv: SimulatedTv, kill: () => void) {
  const save = host.uploadLedger.saveEntry.bind(host.uploadLedger)
  let count = 0
  await new Promise<void>((resolve) => {
    vi.spyOn(host.uploadLedger, 'saveEntry').mockImplementation((...entry) => {
      if (++count !== 3) return save(...entry)
      kill()
      resolve()
      return Promise.resolve(false)
    })
  })
}

test.each<[string, (...given: Parameters<typeof whenConfirmed>) => Promise<void>, TvOptions]>([
  ['before a photo has arrived', when('request'), {}],
  ['when a photo has arrived', when('picture'), {}],
  ['when a photo is confirmed', whenConfirmed, {}],
  ['before a photo has arrived on a TV that lists no dates', when('request'), { dates: 'none' }],
  ['when a photo is confirmed by a TV that lists no dates', whenConfirmed, { dates: 'none' }],
])(
  'if Orvella is killed %s, each of several similar photos is on the TV once in the end',
  async (_moment, waitFor, tv) => {
    const home = await startHome({ tvs: [{ kind: 'frame-2022', person: 'allows', pieces: 3, ...tv }] })
    onTestFinished(() => home.stop())
    const { gallery, pictures } = home.tvs[0]!
    const [root, left] = [testFolder(), testFolder()]
    const killed = await startOrvella(home, root)
    const localInputs = Array.from({ length: 4 }, (_, index) => {
      const localPath = join(killed.desktop.paths.pictures, `${index}.jpg`)
      return { id: localPath, isLocal: true, localPath, title: `Photo ${index}` }
    })
    await Promise.all(localInputs.map(({ localPath }, index) => writePhoto(localPath, index)))
    const collectionMeta = { name: 'Sea', isLocalOnly: true, isSystemCollection: false, isProtected: false }
    await killed.ask('collections.appendToLocal', { collectionId: 'sea', localInputs, collectionMeta })
    // An upload that was never confirmed, from an earlier day.
    const lost = { tv: tvKey, date: null, hash: 'lost', others: [] }
    await killed.host.storage.atomicWrite('unconfirmedUploads', [lost])

    let isKilled = false
    const kill = () => {
      if (isKilled) return
      isKilled = true
      // Copies the data folder in the state in which a killed process leaves it.
      cpSync(root, left, { recursive: true })
      killed.close()
    }
    const moment = waitFor(killed, home.tvs[0]!, kill)
    const syncing = killed.sync().catch(() => {})
    await moment
    kill()
    await syncing

    const restarted = await startOrvella(home, left)
    onTestFinished(() => restarted.close())
    expect(await restarted.sync()).toMatchObject({ state: 'completed' })
    const own = gallery.pieces.filter(({ work }) => !work)
    const files = await Promise.all(own.map((piece) => pictures.originalFile(piece)))
    const photos = await restarted.host.library.getLocalArtifacts('sea')
    const wanted = photos.map(({ localPath }) => sha256(readFileSync(localPath)))
    expect(files.map(sha256).sort()).toEqual(wanted.sort())
  },
)
