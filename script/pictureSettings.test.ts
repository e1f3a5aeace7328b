// @vitest-environment jsdom
import { createHash } from 'node:crypto'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import sharp, { type Sharp } from 'sharp'
import { expect, onTestFinished, test } from 'vitest'
import { computeFileHash } from '../host/storage/fileHash'
import { artworkFromRecord } from '../shared/artwork/artworkRecords'
import { pictureSettings, type PicturePreferences } from '../shared/bridge/settings'
import { DEFAULT_MAT_COLOR, getTargetDimensions } from '../shared/frameMatting'
import { startArtServer } from '../simulators/art/artServer'
import { works } from '../simulators/art/works'
import { appStore } from '../ui/appStore'
import { startHomeWithLibrary, wayNames, ways, type Way } from './waysToTv'

type SettingName = keyof PicturePreferences

/**
 * For each setting, the ways of sending on which it has no effect. Each needs a reason that a user would agree with.
 */
const unconcerned: { [Name in SettingName]?: Way[] } = {
  // New scenes and walls know the orientation of each TV, so they don't need this setting.
  orientationMode: ['a new scene', 'a picture across a wall', 'a picture for each TV of a wall'],
}

test('each picture setting has an effect on all ways by which pictures get to a TV', async () => {
  const home = await startHomeWithoutKnownOrientation()
  const usual = await sendOnAllWays(home)
  expect(wayNames.filter((way) => !usual[way].isNewOnTv)).toEqual([])

  for (const [key, [usualValue, ...otherValues]] of Object.entries<readonly unknown[]>(pictureSettings)) {
    const name = key as SettingName
    for (const value of otherValues) {
      await home.changeSetting(name, value)
      expectEffectOnAllWays(name, value, usual, await sendOnAllWays(home))
    }
    await home.changeSetting(name, usualValue)
  }
})

/** Photos that aren't stored as red, green and blue with 8 bits each. */
const unusualPhotos = {
  'a black and white photo': (photo) => photo.toColourspace('b-w').jpeg(),
  'a transparent picture': (photo) => photo.ensureAlpha(0.5).png(),
  'a picture with 16 bits per colour': (photo) => photo.toColourspace('rgb16').png(),
  'a picture for print': (photo) => photo.toColourspace('cmyk').jpeg(),
} satisfies Record<string, (photo: Sharp) => Sharp>

test('each picture setting changes unusual photos like usual ones with the same colours', async () => {
  const home = await startHomeWithoutKnownOrientation()
  const photo = sharp({ create: { ...getTargetDimensions('landscape'), channels: 3, background: '#b07850' } })
  const colorOnTv = async (localPath: string) => {
    for (const { contentId } of [...home.tv.gallery.pieces]) home.tv.deletePiece(contentId)
    await ways['an automation for one TV'](home, { id: localPath, original: null, localPath })
    const file = await home.tv.pictures.originalFile(home.tv.gallery.pieces[0]!)
    return [...(await sharp(file).resize(1, 1).raw().toBuffer())]
  }
  for (const [kind, encode] of Object.entries(unusualPhotos)) {
    const unusual = join(home.desktop.paths.pictures, kind)
    const usual = `${unusual}, as a usual JPEG`
    await encode(photo.clone()).toFile(unusual)
    await sharp(unusual).flatten({ background: DEFAULT_MAT_COLOR }).jpeg({ quality: 100 }).toFile(usual)
    for (const [name, values] of Object.entries<readonly unknown[]>(pictureSettings)) {
      // The default comes last, so that it is in effect for the next setting.
      for (const value of values.toReversed()) {
        await home.changeSetting(name as SettingName, value)
        const expected = (await colorOnTv(usual)).map((channel) => expect.closeTo(channel, -1))
        expect.soft(await colorOnTv(unusual), `${kind}, if ${name} is ${value}`).toEqual(expected)
      }
    }
  }
})

function expectEffectOnAllWays(name: SettingName, value: unknown, usual: Outcomes, changed: Outcomes) {
  const isSentDifferently = (way: Way) => changed[way].isNewOnTv
  const isSavedDifferently = (way: Way) => `${changed[way].saved}` !== `${usual[way].saved}`
  const changesTvs = wayNames.some(isSentDifferently)
  if (!changesTvs && !wayNames.some(isSavedDifferently)) {
    const problem = `If ${name} is ${value}, TVs get the same files as before, and the same copies are saved.`
    return expect.soft(null, `${problem} ${advice}`).toBe('an effect')
  }
  const without = changesTvs
    ? wayNames.filter((way) => !isSentDifferently(way))
    : wayNames.filter((way) => usual[way].saved.length > 0 && !isSavedDifferently(way))
  const rule = `If ${name} is ${value}, this must change the pictures on all ways.`
  const exception = "If a setting doesn't concern a way, add the reason to `unconcerned`."
  expect
    .soft(without, `${rule} It changes nothing on the ways listed here. ${advice} ${exception}`)
    .toEqual(unconcerned[name] ?? [])
}

const advice = 'The comment of `pictureSettings` (shared/bridge/settings.ts) says where its rule belongs.'

type Home = Awaited<ReturnType<typeof startHomeWithoutKnownOrientation>>

/** Starts a home with a TV that can't tell how it hangs, so that `orientationMode` counts. */
async function startHomeWithoutKnownOrientation() {
  const [art, home] = await Promise.all([
    startArtServer(),
    startHomeWithLibrary({ answers: { get_current_rotation: { error: '-1' } } }),
  ])
  onTestFinished(() => art.close())
  const { ask, library } = home
  const [ofCollection, ...pictures] = works.map(({ id, title }) => {
    const urls = { full: `${art.origin}/works/${id}.jpg?w=400` }
    return artworkFromRecord({ id: `row ${id}`, image_id: id, source: 'met', title, urls })
  })
  await ask('collections.appendToLocal', { collectionId: 'files', remoteImages: [ofCollection] })

  const changeSetting = async (name: SettingName, value: unknown) => {
    appStore.getActions()[name].set(value as never)
    await ask('settings.updatePicturePreferences', { [name]: value })
  }
  for (const [name, [usual]] of Object.entries(pictureSettings))
    await changeSetting(name as SettingName, usual)
  return {
    ...home,
    ...{ pictures, changeSetting },
    /** The hashes of all files that the TV has got so far. */
    sent: new Set<string>(),
    listSavedFiles: () =>
      readdirSync(library, { recursive: true, encoding: 'utf8' })
        .filter((file) => file.endsWith('.jpg'))
        .map((file) => join(library, file)),
  }
}

type Outcomes = Record<
  Way,
  {
    /** Whether the TV got a file that it never had before. */
    isNewOnTv: boolean
    /** The hashes of the copies that were saved on this computer. */
    saved: string[]
  }
>

/** Sends a picture with each function in `ways`. Each function has its own picture, which is the same in all calls. */
async function sendOnAllWays(home: Home): Promise<Outcomes> {
  const { ask, tv, tvKey, sent, pictures, listSavedFiles } = home
  const outcomes = {} as Outcomes
  // Orvella doesn't send pictures that the TV still has.
  for (const { contentId } of [...tv.gallery.pieces]) tv.deletePiece(contentId)
  for (const [index, way] of wayNames.entries()) {
    const earlier = { sent: sent.size, saved: listSavedFiles() }
    await ways[way](home, pictures[index]!)
    for (const piece of tv.gallery.pieces)
      sent.add(
        createHash('sha1')
          .update(await tv.pictures.originalFile(piece))
          .digest('hex'),
      )
    const files = listSavedFiles()
    expect(files, `${way}: a send must not delete files of the library`).toEqual(
      expect.arrayContaining(earlier.saved),
    )
    const added = files.filter((file) => !earlier.saved.includes(file))
    const saved = await Promise.all(added.map(computeFileHash))
    const presences = await ask(
      'tvTracking.getStatuses',
      saved.map((fileHash) => ({ fileHash })),
    )
    expect(presences, `${way}: saved copies must be marked as on the TV`).toEqual(
      saved.map(() => ({ tvs: [expect.objectContaining({ tvKey })] })),
    )
    outcomes[way] = { isNewOnTv: sent.size > earlier.sent, saved }
  }
  return outcomes
}
