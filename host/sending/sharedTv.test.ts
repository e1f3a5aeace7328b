import { mkdirSync, readFileSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import sharp from 'sharp'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { artworkFromRecord } from '../../shared/artwork/artworkRecords'
import type { Artwork } from '../../shared/artwork'
import type { ClearScope } from '../../shared/bridge/library'
import type { ArtworkPresence, UploadResult } from '../../shared/bridge/sending'
import type { Scene } from '../../shared/bridge/scenesAndWalls'
import type { LabelledTvArtItem } from '../../shared/bridge/tv'
import { startAccountServer } from '../../simulators/account/accountServer'
import { startSession } from '../../simulators/account/sessions'
import { startHome, type SimulatedHome } from '../../simulators/home'
import type { TvOptions } from '../../simulators/tv/simulatedTv'
import { createTestHostWithTvs, type TestWindowOptions } from '../bridge/testHostWindow'
import { plainPicture } from '../images/testPictures'
import { testFolder } from '../storage/testFolder'
import { eventually } from '../../script/eventually'

// In these tests, a phone or another computer uses the same TV as Orvella. The TV reuses the ids of deleted pieces.

const hall = { ip: '192.168.77.21', name: 'Hall' }
const hills = artworkFromRecord({ id: 7, source: 'met', title: 'Hills' })
const photo = await sharp({ create: { width: 384, height: 216, channels: 3, background: '#345' } })
  .jpeg()
  .toBuffer()
let photos = 0
/** Makes a photo that differs from all others. */
const newPhoto = () => Buffer.concat([photo, Buffer.from(`${++photos}`)])

const startHomeWithTv = (behaviour: TvOptions) =>
  startHome({ tvs: [{ kind: 'frame-2022', person: 'allows', pieces: 3, ...behaviour }] })

async function openWindow(behaviour: TvOptions = {}, options: TestWindowOptions = {}) {
  return openWindowIn(await startHomeWithTv(behaviour), options)
}

async function openWindowIn(home: SimulatedHome, options: TestWindowOptions = {}) {
  const window = createTestHostWithTvs(home.lan, options)
  onTestFinished(() => {
    window.close()
    home.stop()
  })
  const { ask } = window
  await window.saveTvs(hall)
  await ask('tvConnection.connect', hall)
  const tv = home.tvs[0]!
  return {
    ...window,
    tv,
    send(picture = newPhoto(), artwork: Artwork | null = null) {
      const path = join(testFolder(), 'picture.jpg')
      writeFileSync(path, picture)
      return ask('image.upload', path, hall, artwork) as Promise<UploadResult>
    },
    picturesOnTv: () =>
      Promise.all(
        tv.gallery.pieces.filter(({ work }) => !work).map((piece) => tv.pictures.originalFile(piece)),
      ),
    async listed(contentId: string | undefined) {
      const artList = (await ask('tvArt.getArtList', hall)) as LabelledTvArtItem[]
      return artList.find((item) => item.content_id === contentId)
    },
    async isHeld(artwork: Artwork) {
      const [{ tvs }] = (await ask('tvTracking.getStatuses', [artwork])) as [ArtworkPresence]
      return tvs.length > 0
    },
  }
}

test.each<TvOptions>([{ confirmsWithId: true }, { confirmsWithId: false }])(
  'while a phone sends pictures too, each picture arrives and is recorded with its own id: %o',
  async (behaviour) => {
    const { tv, host, send } = await openWindow(behaviour)
    await send()
    for (let sent = 1; sent <= 20; sent++) {
      const picture = newPhoto()
      const sending = send(picture)
      await eventually(() => expect(tv.receivedRequests('send_image')).toHaveLength(sent + 1))
      await tv.receivePictureFromPhone(newPhoto())
      const { content_id: contentId, image_hash: hash } = await sending
      const piece = tv.gallery.find(contentId)!
      expect(await tv.pictures.originalFile(piece)).toEqual(picture)
      expect(
        (await host.uploadLedger.getEntries(host.tvConnections.savedRecordOrGiven(hall)))[hash],
      ).toMatchObject({
        contentId,
        version: piece.imageDate,
      })
    }
  },
)

test.each([
  // The list is read twice: when the TV is connected, and before the first picture is sent.
  { dates: 'none', reads: 2 },
  // This TV gives each new piece a date from its own clock. To find this date, Orvella reads the list after each
  // picture.
  { dates: 'own clock', clockOffBySeconds: 3 * 3600, reads: 12 },
] as const)(
  'a TV that doesn’t list the dates of uploads gets each picture once, and its list is read only when needed: %o',
  async ({ reads, ...behaviour }) => {
    const { tv, send, picturesOnTv } = await openWindow(behaviour)
    const pictures = Array.from({ length: 10 }, newPhoto)
    for (const picture of pictures) expect(await send(picture)).toMatchObject({ skippedDuplicate: false })
    expect(tv.receivedRequests('get_content_list')).toHaveLength(reads)
    for (const picture of pictures) expect(await send(picture)).toMatchObject({ skippedDuplicate: true })
    expect(await picturesOnTv()).toEqual(pictures)
  },
)

const coloured = (background: string) =>
  sharp({ create: { width: 384, height: 216, channels: 3, background } })
    .jpeg()
    .toBuffer()

test.each<Pick<TvOptions, 'dates'> & { hasDeleted: boolean }>([
  { hasDeleted: false },
  { hasDeleted: true },
  { hasDeleted: false, dates: 'none' },
])(
  'on a TV that says neither which upload it confirms nor its date, a phone’s photo isn’t taken for Orvella’s: %o',
  async ({ hasDeleted, ...dates }) => {
    const { tv, send } = await openWindow({ kind: 'frame-2019', confirmAfterMs: 50, ...dates })
    await send()
    for (const shade of ['1', '5', '9', 'd']) {
      const [picture, phones] = await Promise.all([`#${shade}48`, `#4${shade}c`].map(coloured))
      // Deletes a piece as another device would, so that Orvella's cached list of the TV's art is outdated.
      if (hasDeleted) tv.deletePiece(tv.gallery.pieces[0]!.contentId)
      await new Promise((resolve) => setTimeout(resolve, 30))
      const before = tv.gallery.pieces.length
      await tv.receivePictureFromPhone(phones!)
      const { content_id: id } = await send(picture)
      expect(await tv.pictures.originalFile(tv.gallery.find(id)!)).toEqual(picture)
      expect(tv.gallery.pieces).toHaveLength(before + 2)
    }
  },
)

test('a phone’s photo that an old TV reports while it is still storing Orvella’s isn’t taken for Orvella’s', async () => {
  const { tv, send } = await openWindow({ kind: 'frame-2019' })
  await send()
  const [picture, phones] = await Promise.all(['#148', '#41c'].map(coloured))
  Object.assign(tv.behaviour, { listAfterMs: 500, confirmAfterMs: 500 })
  const sending = send(picture)
  const received = () => tv.eventLog.events.filter(({ what }) => what === 'picture')
  await eventually(() => expect(received()).toHaveLength(2))
  Object.assign(tv.behaviour, { listAfterMs: 0, confirmAfterMs: 0 })
  await tv.receivePictureFromPhone(phones!)
  const { content_id: id } = await sending
  expect(await tv.pictures.originalFile(tv.gallery.find(id)!)).toEqual(picture)
})

test('a phone’s photo that an old TV reports before it lists Orvella’s isn’t taken for Orvella’s', async () => {
  const { tv, send } = await openWindow({ kind: 'frame-2019' }, { limits: { uploadLook: 300 } })
  await send()
  const [picture, phones] = await Promise.all(['#148', '#41c'].map(coloured))
  tv.behaviour.listAfterMs = 1000
  const sending = send(picture)
  const received = () => tv.eventLog.events.filter(({ what }) => what === 'picture')
  await eventually(() => expect(received()).toHaveLength(2))
  await tv.receivePictureFromPhone(phones!)
  const { content_id: id } = await sending
  expect(await tv.pictures.originalFile(tv.gallery.find(id)!)).toEqual(picture)
})

test.each<TvOptions & { isFirst: boolean }>([
  { isFirst: true, kind: 'frame-2019', dates: 'none' },
  { isFirst: false, kind: 'frame-2019' },
  { isFirst: true, dates: 'none' },
  { isFirst: false, dates: 'own clock' },
])(
  'a picture that a TV has taken without a date or a confirmation is there once, beside a phone’s photo: %o',
  async ({ isFirst, ...behaviour }) => {
    const { tv, send, picturesOnTv } = await openWindow(behaviour)
    const [earlier, phones, lost, kept] = await Promise.all(['#345', '#a64', '#a84', '#284'].map(coloured))
    const expected = isFirst ? [] : [earlier]
    if (!isFirst) await send(earlier)
    await tv.receivePictureFromPhone(phones!)
    tv.behaviour.uploadFault = 'drops the channel with the picture kept'
    const { content_id: id } = await send(kept)
    expect(await tv.pictures.originalFile(tv.gallery.find(id)!)).toEqual(kept)
    expect(await picturesOnTv()).toEqual([...expected, phones, kept])

    // The TV closes the connection without keeping the picture, so the picture must be sent again.
    tv.behaviour.uploadFault = 'drops the channel'
    const sending = send(lost).catch(() => null)
    await eventually(() => expect(tv.receivedRequests('send_image').length).toBeGreaterThan(isFirst ? 1 : 2))
    tv.behaviour.uploadFault = null
    await sending
    await send(lost)
    expect(await picturesOnTv()).toEqual([...expected, phones, kept, lost])
  },
)

test.each<TvOptions>([{ kind: 'frame-2019' }, { dates: 'own clock' }])(
  'a phone’s photo with the id of a deleted piece is recognised as another piece by the TV’s date: %o',
  async (behaviour) => {
    const { tv, ask, send, picturesOnTv } = await openWindow(behaviour)
    const [picture, photo] = [newPhoto(), newPhoto()]
    const { content_id: id, version } = await send(picture)
    tv.deletePiece(id!)
    tv.behaviour.clockOffBySeconds += 60
    expect(await tv.receivePictureFromPhone(photo)).toMatchObject({ contentId: id })
    expect(await ask('tvArt.deleteArtList', hall, [id], { [id!]: version })).toMatchObject({ gone: [id] })
    expect(await send(picture)).toMatchObject({ skippedDuplicate: false })
    expect(await picturesOnTv()).toEqual([photo, picture])
  },
)

async function openSignedIn() {
  const server = await startAccountServer({
    people: [{ email: 'anna@example.com', password: 'a-quiet-evening' }],
  })
  onTestFinished(() => server.close())
  const window = await openWindow({}, { accountServer: server.origin })
  const anna = server.person('anna@example.com')
  const { access_token } = startSession(server.state, anna, 60)
  window.host.account.setSession({ id: anna.id, email: anna.email }, access_token)
  return { ...window, server, anna }
}

test('a phone’s photo with the id of a deleted piece doesn’t get the deleted piece’s title or mark from the account', async () => {
  const { tv, host, send, listed, isHeld, server, anna } = await openSignedIn()
  const picture = newPhoto()
  const { content_id: id } = await send(picture, hills)
  expect([(await listed(id))?.display_title, await isHeld(hills)]).toEqual(['Hills', true])
  await eventually(() => expect(anna.tvArt[tv.id]).toHaveLength(1))

  tv.deletePiece(id!)
  expect(await tv.receivePictureFromPhone(newPhoto())).toMatchObject({ contentId: id })
  await eventually(async () => expect((await listed(id))?.display_title).toBe('Uploaded photo'))
  const reads = () => server.requests.filter(({ method }) => method === 'GET').length
  const before = reads()
  await tv.receivePictureFromPhone(newPhoto())
  await eventually(async () => {
    await listed(id)
    expect(reads()).toBeGreaterThan(before)
  })
  await host.sentArtCloudSync.flush()
  expect([(await listed(id))?.display_title, await isHeld(hills)]).toEqual(['Uploaded photo', false])
  // The account keeps its entry for this id, because the entry may describe the phone's photo.
  expect(anna.tvArt[tv.id]).toMatchObject([{ contentId: id }])

  expect(await send(picture, hills)).toMatchObject({ skippedDuplicate: false })
  expect(await isHeld(hills)).toBe(true)
})

test('a scene shows its own art, not a phone’s photo that has the id of the deleted art', async () => {
  const { tv, host, ask, send, anna } = await openSignedIn()
  host.sentArt.setListener(host.sentArtCloudSync)
  const { content_id: id } = await send(newPhoto(), hills)
  await eventually(() => expect(anna.tvArt[tv.id]).toHaveLength(1))

  // The scene has the same artwork in another file, so only the account knows that the TV has it.
  const localPath = join(testFolder(), 'hills.jpg')
  writeFileSync(localPath, newPhoto())
  const source = { kind: 'local', localPath, recipe: null, title: 'Hills', artwork: hills }
  const items = [{ tvKey: tv.id, tvName: null, source }]
  const scene = (await ask('scenes.save', { name: 'Evening', items })) as Scene
  const show = () => ask('scenes.show', scene.id)
  expect(await show()).toMatchObject([{ success: true }])
  expect(tv.gallery.current).toBe(id)

  tv.deletePiece(id!)
  expect(await tv.receivePictureFromPhone(newPhoto())).toMatchObject({ contentId: id })
  expect(await show()).toMatchObject([{ success: true, reuploaded: true }])
  expect(tv.gallery.current).not.toBe(id)
})

test('deleting pieces from an outdated list doesn’t delete a phone’s photo that has one of their ids now', async () => {
  const { tv, host, ask, send, listed, isHeld } = await openWindow()
  const [old, kept] = [await send(newPhoto(), hills), await send()]
  const versions = Object.fromEntries(
    await Promise.all(
      [old, kept].map(async ({ content_id: id }) => [id, (await listed(id))!.image_date] as const),
    ),
  )
  tv.deletePiece(old.content_id!)
  const { contentId } = await tv.receivePictureFromPhone(newPhoto())
  expect(contentId).toBe(old.content_id)
  expect(await ask('tvArt.deleteArtList', hall, [contentId, kept.content_id], versions)).toEqual({
    deleted: [kept.content_id],
    failed: [],
    gone: [contentId],
  })
  expect(tv.gallery.find(contentId)).toBeDefined()
  expect(await isHeld(hills)).toBe(false)
  expect(await host.uploadLedger.getEntry(hall, kept.image_hash)).toBeNull()
})

test('if two computers send pictures in the same second, each knows which piece is its own', async () => {
  const home = await startHomeWithTv({ confirmAfterMs: 400 })
  const [one, other] = [await openWindowIn(home), await openWindowIn(home)]
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() })
  onTestFinished(() => void vi.useRealTimers())
  const pictures = [newPhoto(), newPhoto()]
  const first = one.send(pictures[0])
  await pause(200)
  const sent = await Promise.all([first, other.send(pictures[1])])
  const pieces = sent.map(({ content_id: id }) => one.tv.gallery.find(id)!)
  expect(await Promise.all(pieces.map((piece) => one.tv.pictures.originalFile(piece)))).toEqual(pictures)
})

describe('If two computers share a library', () => {
  /** Opens two windows in a home with a TV, and returns them with functions for the library's collections. */
  async function openDesktopAndLaptop(behaviour: TvOptions = {}) {
    const home = await startHomeWithTv(behaviour)
    const saveFolderPath = join(testFolder(), 'Dropbox')
    mkdirSync(saveFolderPath)
    const open = async () => {
      const window = await openWindowIn(home)
      const { settings, library, sentFilesOfComputers } = window.host
      await settings.updateLibraryPreferences({ saveFolderPath })
      await library.configureLibrary(settings.current().library)
      sentFilesOfComputers.keepShared(10)
      const tvKey = settings.current().tv.selectedTVs[0]!.deviceKey
      return {
        ...window,
        sync: (collectionId = 'sea', clearScope: ClearScope = 'none') =>
          window.ask('collections.applyCollectionToConnectedTv', { collectionId, tvKey, clearScope }),
        async add(red: number, collectionId = 'sea') {
          const localPath = join(testFolder(), 'photo.jpg')
          await plainPicture(3840, 2160, [red, 99, 99]).jpeg().toFile(localPath)
          const localInputs = [{ id: localPath, isLocal: true, localPath }]
          await window.ask('collections.appendToLocal', { collectionId, localInputs })
        },
        async sendPhoto(index: number) {
          const photo = (await library.getLocalArtifacts('sea'))[index]!
          return window.ask('image.upload', photo.localPath, hall, artworkFromRecord(photo))
        },
      }
    }
    const desktop = await open()
    const ownRecord = `sent-to-tvs-${desktop.host.installation.getInstallationId()}.json`
    await eventually(() => expect(readdirSync(join(saveFolderPath, 'Collections'))).toContain(ownRecord))
    expect(await desktop.ask('library.hasOtherComputers')).toBe(false)
    const laptop = await open()
    return {
      desktop,
      laptop,
      /** Waits until one of the computers has told the other about this piece or collection. */
      isShared: (id = desktop.tv.gallery.pieces.at(-1)!.contentId) =>
        eventually(() => {
          const library = join(saveFolderPath, 'Collections')
          const records = readdirSync(library).filter((name) => name.endsWith('.json'))
          const texts = records.map((name) => readFileSync(join(library, name), 'utf8'))
          expect(texts.join()).toContain(`"${id}"`)
        }),
    }
  }

  test('the TV gets each photo once, whichever of them sends it or syncs its collection', async () => {
    const { desktop, laptop, isShared } = await openDesktopAndLaptop()
    const { tv } = desktop
    await desktop.add(0)
    await desktop.add(100)
    expect(await desktop.sync()).toMatchObject({ uploadedCount: 2 })
    await desktop.add(150)
    await desktop.add(170)
    for (const index of [2, 3])
      expect(await desktop.sendPhoto(index)).toMatchObject({ skippedDuplicate: false })
    await isShared()
    expect(await laptop.ask('library.hasOtherComputers')).toBe(true)
    expect(await laptop.sendPhoto(2)).toMatchObject({ skippedDuplicate: true })
    await laptop.add(200)
    expect(await laptop.sync()).toMatchObject({ uploadedCount: 1, skippedDuplicateCount: 4 })

    // The laptop is switched off. The TV gives the id of its photo to one from a phone, so its record is outdated.
    await isShared()
    laptop.host.uploadLedger.onChanged = null
    tv.deletePiece(tv.gallery.pieces.at(-1)!.contentId)
    await tv.receivePictureFromPhone(newPhoto())
    expect(await desktop.sync()).toMatchObject({ uploadedCount: 1, skippedDuplicateCount: 4 })
  })

  test('a photo that one removes from a collection stays on the TV if the other needs it for another', async () => {
    const { desktop, laptop, isShared } = await openDesktopAndLaptop()
    await desktop.add(0)
    await desktop.add(100)
    await desktop.sync()
    await isShared()
    expect(await laptop.sync()).toMatchObject({ skippedDuplicateCount: 2 })
    await desktop.add(0, 'family')
    await desktop.sync('family')
    await isShared('family')
    const [photo] = await laptop.host.library.getLocalArtifacts('sea')
    await laptop.host.library.removeLocalArtifact('sea', photo!.assetId)
    expect(await laptop.sync('sea', 'collection')).toMatchObject({ uploadedCount: 1, deletedCount: 1 })
  })

  test('a photo that is imported on both gets to the TV once', async () => {
    const { desktop, laptop, isShared } = await openDesktopAndLaptop()
    const picture = newPhoto()
    const photo = { id: 'photo', original: null, localPath: '/Pictures/photo.jpg' }
    expect(await desktop.send(picture, photo)).toMatchObject({ skippedDuplicate: false })
    await isShared()
    expect(await laptop.send(picture, photo)).toMatchObject({ skippedDuplicate: true })
  })

  test('a sync doesn’t repeat a photo that the other has sent to an upright TV by itself', async () => {
    const { desktop, laptop, isShared } = await openDesktopAndLaptop({ hangs: 'portrait' })
    await desktop.add(0)
    const photo = artworkFromRecord((await laptop.host.library.getLocalArtifacts('sea'))[0]!)
    const upright = await laptop.host.tvFiles.make(photo, { orientation: 'portrait' })
    expect(await laptop.ask('image.upload', upright, hall, photo)).toMatchObject({ skippedDuplicate: false })
    await isShared()
    for (let syncs = 0; syncs < 2; syncs++)
      expect(await desktop.sync()).toMatchObject({ uploadedCount: 0, skippedDuplicateCount: 1 })
  })

  test('after an upright TV was turned, only the first of them to sync sends the photos again', async () => {
    const { desktop, laptop, isShared } = await openDesktopAndLaptop({ hangs: 'portrait' })
    const { tv } = desktop
    await desktop.add(0)
    await desktop.sync()
    await isShared()
    expect(await laptop.sync()).toMatchObject({ skippedDuplicateCount: 1 })
    tv.behaviour.hangs = 'landscape'
    for (const { ask, host } of [desktop, laptop]) {
      // Without stored picture settings, the TV's first orientation counts as the user's choice.
      await host.settings.updatePicturePreferences({})
      await ask('tvConnection.reach', hall)
    }
    expect(await desktop.sync()).toMatchObject({ uploadedCount: 1 })
    await isShared()
    expect(await laptop.sync()).toMatchObject({ uploadedCount: 0, skippedDuplicateCount: 1 })
  })
})
