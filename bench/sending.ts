import { artworkFromRecord } from '../shared/artwork/artworkRecords'
import { createHash, randomBytes } from 'node:crypto'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { createInProcessPictureWork } from '../host/images/process/pictureWork'
import { SentArtRecord } from '../host/sending/sentArt/sentArtRecord'
import { UploadLedger } from '../host/sending/uploadLedger'
import { createTestTvServices } from '../host/tv/testTvServices'
import { startHome } from '../simulators/home'
import { tvKeyOf } from '../shared/tvKeys'
import { createUploads } from './createUploads'
import { openStore } from './openStore'
import { compareWithBaseline, NotMeasurableError, type Comparison } from './compareWithBaseline'

const tv = { ip: '192.168.77.21', name: 'Living Room' }

const artworkOf = (number: number) =>
  artworkFromRecord({
    id: number,
    source: 'met',
    title: `Work ${number}`,
    urls: { full: `https://art.example/full/${number}.jpg`, regular: `https://art.example/${number}.jpg` },
  })

async function inNewFolder<T>(work: (folder: string) => Promise<T>): Promise<T> {
  const folder = mkdtempSync(join(tmpdir(), 'orvella-bench-'))
  try {
    return await work(folder)
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

/** Sending a new picture of 4 MB, and storing its records. Baseline: only sending such a picture. */
export const measureSendingNewPicture = (): Promise<Comparison> =>
  inNewFolder(async (folder) => {
    const home = await startHome({ tvs: [{ kind: 'frame-2022', person: 'allows', pieces: 0 }] })
    try {
      const link = createTestTvServices(home.lan)
      const connection = await link.connection().pair(tv)
      const { transfers } = link.services
      const images = createInProcessPictureWork()
      const uploads = createUploads({ folder, images, transfers, connectionTo: () => connection })

      const rounds = 20
      const create = { width: 3840, height: 2160, channels: 3, background: '#345' } as const
      const picture = await sharp({ create }).jpeg().toBuffer()
      const files = Array.from({ length: 2 * (rounds + 3) }, (_, i) => {
        const file = join(folder, `${i}.jpg`)
        writeFileSync(file, Buffer.concat([picture, randomBytes(4_000_000)]))
        return file
      })
      return await compareWithBaseline(
        rounds,
        () => uploads.sendUnlessOnTv(files.pop()!, tv, { artwork: artworkOf(files.length) }),
        () => transfers.uploadToTV(files.pop()!, tv, connection),
      )
    } finally {
      home.stop()
    }
  })

/** A record of sent art that contains the given number of pieces. Each record has a store of its own. */
async function createSentArtRecord(folder: string, pieces: number): Promise<SentArtRecord> {
  const sentArt = new SentArtRecord(openStore(join(folder, `${pieces}`)))
  await sentArt.recordPresent(artworkOf(0), tv, { contentId: 'MY_F0' })
  const { artworks, contentIndex } = await sentArt.readState()
  const records = Object.entries(artworks)
  const many = Array.from({ length: pieces }, (_, i) =>
    records.map(([key, record]) => [`${key} ${i}`, { ...record, artwork: artworkOf(i) }] as const),
  )
  await sentArt.writeState({ artworks: Object.fromEntries(many.flat()), contentIndex })
  return sentArt
}

const tiles = Array.from({ length: 200 }, (_, i) => artworkOf(i * 4))

/**
 * Finding out which of 200 pictures are on a TV, when 10,000 sent pieces are on record. Baseline: the same when 1,000
 * pieces are on record.
 */
export const measureFindingSentPictures = (): Promise<Comparison> =>
  inNewFolder(async (folder) => {
    const [many, some] = [await createSentArtRecord(folder, 10_000), await createSentArtRecord(folder, 1000)]
    return compareWithBaseline(
      100,
      () => many.findTvsWithAnyFraming(tiles),
      () => some.findTvsWithAnyFraming(tiles),
    )
  })

/** Recording a send, and then finding out which of 200 pictures are on a TV. Baseline: only recording the send. */
export const measureFindingSentPicturesAfterSend = (): Promise<Comparison> =>
  inNewFolder(async (folder) => {
    const sentArt = await createSentArtRecord(folder, 1000)
    let sent = 1000
    const send = () => sentArt.recordPresent(artworkOf(++sent), tv, { contentId: `MY_F${sent}` })
    return compareWithBaseline(
      50,
      async () => {
        await send()
        await sentArt.findTvsWithAnyFraming(tiles)
      },
      send,
    )
  })

const SENT_BEFORE = 10_000

/**
 * The megabytes that a send writes to disk when 10,000 pictures were sent before. Baseline: the megabytes of the first
 * send.
 */
export const measureMegabytesWrittenForSend = (): Promise<Comparison> =>
  inNewFolder(async (folder) => {
    if (process.platform !== 'linux')
      throw new NotMeasurableError('Only Linux tells how much a process writes')
    const storage = openStore(folder)
    const uploadLedger = new UploadLedger(storage)
    const sentArt = new SentArtRecord(storage)
    const megabytesWritten = () =>
      Number(/^wchar: (\d+)/m.exec(readFileSync('/proc/self/io', 'utf8'))![1]) / 1e6
    const hashOf = (number: number) => createHash('sha256').update(`${number}`).digest('hex')
    const pieceOf = (number: number) => ({ contentId: `MY_F${number}`, categoryId: 'MY-C0002' })
    const send = async (number: number) => {
      const before = megabytesWritten()
      await uploadLedger.saveEntry(tv, hashOf(number), pieceOf(number))
      await sentArt.recordPresent(artworkOf(number), tv, pieceOf(number))
      return megabytesWritten() - before
    }
    const baseline = await send(0)
    const others = Array.from({ length: SENT_BEFORE }, (_, i) => i + 1)
    const uploads = others.map((number) => [hashOf(number), { ...pieceOf(number), uploadedAt: '2026-01-01' }])
    await storage.atomicWrite('tvUploadDeduplication', { [tvKeyOf(tv)!]: Object.fromEntries(uploads) })
    await sentArt.recordAllPresent(
      others.map((number) => ({ artwork: artworkOf(number), piece: pieceOf(number) })),
      tv,
    )
    return { ours: await send(SENT_BEFORE + 1), baseline }
  })
