import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, it } from 'vitest'
import type { Artwork } from '../../shared/artwork'
import { startAccountServer } from '../../simulators/account/accountServer'
import type { Fault } from '../../simulators/web/faults'
import { startWebServer } from '../../simulators/web/webServer'
import { buildAll } from '../build.mjs'
import type { Computer, StoreState } from './computer'

/**
 * Two people use two computers and one account server at the same time. Their actions are random, the server sends
 * malformed lists, and processes are killed. Afterwards, everything that nobody has deleted must still be there. The
 * test takes minutes, so it runs only if the number of actions is given: ORVELLA_ACTIONS=360 npx vitest run
 * script/household
 */
const actions = Number(process.env.ORVELLA_ACTIONS) || 0

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
const people = ['ada', 'bea'].map((name) => ({
  email: `${name}@home.example`,
  password: `secret of ${name}`,
}))
/**
 * Whether a collection or picture must exist at the end. With "open", it may exist or not, for example after a change
 * that failed.
 */
type ExpectedState = 'there' | 'open' | 'gone'
interface Collection {
  name: string
  /** The email address of the user who created the collection. Null for a guest. */
  owner: string | null
  fate: ExpectedState
}
interface Picture {
  /** The picture's id in the art catalogue, or the title of a user's own photo. */
  id: string
  collection: Collection
  /**
   * The number of the computer that has the picture's file. Null for an uncropped catalogue picture, which every
   * computer can download again.
   */
  at: number | null
  fate: ExpectedState
}

const oddLists: Fault[] = [
  { body: { json: [] } },
  { body: { json: [{}, {}] } },
  { body: { json: { images: [{}], collections: [{}], tvs: [{}, { name: 'Salon' }], total: 1 } } },
  { body: { json: { images: [{ id: 'x' }, { id: 'y' }], total: 2 } } },
  { body: 'html' },
  { body: 'ok' },
  { body: 'cut off' },
  { status: 502 },
  { breaks: true },
]
const lists = [
  'GET /api/user-collections',
  'GET /api/user-collections/*',
  'GET /api/user-tvs',
  'POST /api/user-*',
]

it.runIf(actions > 0)(`${actions} actions of two people on two computers lose nothing`, async () => {
  await buildAll()
  const { Computer } = await import('./computer')
  const folder = mkdtempSync(join(tmpdir(), 'household-'))
  const server = await startAccountServer({ people })
  const painting = await sharp({ create: { width: 96, height: 54, channels: 3, background: '#a63' } })
    .jpeg()
    .toBuffer()
  const museum = await startWebServer(() => ({ body: painting }))
  const computers = [0, 1].map((number) => new Computer(join(folder, String(number)), server.origin))
  const collections: Collection[] = []
  const pictures: Picture[] = []
  const tvs: { ip: string; owner: string }[] = []
  const problems: string[] = []
  const log: string[] = []
  let left = actions
  let last = 0

  const oneOf = <T>(list: readonly T[]) => list[Math.floor(Math.random() * list.length)]
  const nameOf = (email: string | null) => email?.split('@')[0] ?? 'guest'

  /**
   * Reports collections that a computer must not show to its user: those of other users. The user's own collections and
   * those of guests are fine.
   */
  function reportForeignCollections(seen: StoreState, number: number) {
    const strange = seen.collections.filter(
      ({ name }) => !['Downloads', 'guest', nameOf(seen.user)].includes(name.split(' ')[0]!),
    )
    for (const { name } of strange) problems.push(`computer ${number} shows ${nameOf(seen.user)} ${name}`)
  }

  /**
   * Runs one step that changes a collection or picture. Records whether the collection or picture must exist
   * afterwards.
   */
  async function runStep(subject: Collection | Picture, success: ExpectedState, step: Promise<unknown>) {
    subject.fate = 'open'
    const what = 'id' in subject ? `${subject.id} of ${subject.collection.name}` : subject.name
    log.push(`${what} is to be ${success}`)
    await step.then(
      () => (subject.fate = success),
      (error: Error) => log.push(`${what}: ${error.message.split('\n')[0]}`),
    )
    log.push(`${what} is ${subject.fate}`)
  }

  async function addPicture(number: number, seen: StoreState, kind: 'art' | 'photo' | 'crop') {
    const shown = oneOf(seen.collections.filter(({ name, isMissing }) => name !== 'Downloads' && !isMissing))
    const collection = collections.find(({ name }) => name === shown?.name)
    if (!shown || !collection) return
    const id = `${kind}-${(last += 1)}`
    const original = { source: 'met', id }
    const remote = { id, original, source: 'met', urls: { full: `${museum.origin}/${id}` } }
    const localPath = join(computers[number]!.pictures, `${id}.jpg`)
    if (kind !== 'art') {
      const background = { r: last % 256, g: Math.floor(last / 256), b: 90 }
      await sharp({ create: { width: 64, height: 36, channels: 3, background } }).toFile(localPath)
    }
    const own = { id: localPath, isLocal: true, localPath, title: id, source: 'local' }
    const cropped = {
      ...own,
      originalRemoteEntry: remote,
      original,
      recipe: { recipeVersion: 1 },
      variantKey: `orvella:${id}`,
      processingMode: 'crop',
    }
    const picture: Picture = { id, collection, at: kind === 'art' ? null : number, fate: 'open' }
    pictures.push(picture)
    const imageData = { art: remote, photo: own, crop: cropped }[kind]
    const step = computers[number]!.callStoreAction('userCollections.addImageThunk', {
      collectionId: shown.id,
      imageData,
    })
    await runStep(picture, 'there', step)
  }

  async function removePicture(number: number, seen: StoreState) {
    const shown = oneOf(seen.collections.filter(({ rows, files }) => rows.length + files.length > 0))
    const row = shown && oneOf(shown.rows)
    const file = row
      ? shown.files.find(({ original }) => original?.id === row.art)
      : oneOf(shown?.files ?? [])
    const picture = pictures.find(({ id }) => id === (row?.art ?? file?.title))
    if (!shown || !picture) return
    const payload = { collectionId: shown.id, image: file ?? row }
    await runStep(
      picture,
      'gone',
      computers[number]!.callStoreAction('userCollections.removeImageThunk', payload),
    )
  }

  async function deleteCollection(number: number, seen: StoreState) {
    const shown = oneOf(seen.collections.filter(({ name }) => name !== 'Downloads'))
    const collection = collections.find(({ name }) => name === shown?.name)
    if (!shown || !collection) return
    const step = computers[number]!.callStoreAction('userCollections.deleteCollection', shown.id)
    await runStep(collection, 'gone', step)
    for (const picture of pictures.filter((one) => one.collection === collection && one.fate === 'there')) {
      // Deleting a collection must not delete photos whose files are on the other computer. All other pictures may
      // exist or not.
      if (!picture.id.startsWith('photo') || picture.at === number) picture.fate = 'open'
    }
  }

  const steps: Record<
    string,
    [weight: number, step: (number: number, seen: StoreState) => Promise<unknown>]
  > = {
    collection: [
      4,
      async (number, { user }) => {
        const name = `${nameOf(user)} ${(last += 1)}`
        const collection: Collection = { name, owner: user, fate: 'open' }
        collections.push(collection)
        const data = { name, emoji: '🌊', color: '#2F6B80' }
        await runStep(
          collection,
          'there',
          computers[number]!.callStoreAction('userCollections.saveCollection', data),
        )
      },
    ],
    art: [8, (number, seen) => addPicture(number, seen, 'art')],
    photo: [8, (number, seen) => addPicture(number, seen, 'photo')],
    crop: [6, (number, seen) => addPicture(number, seen, 'crop')],
    remove: [4, removePicture],
    delete: [1, deleteCollection],
    tv: [
      2,
      async (number, { user }) => {
        const ip = `192.168.77.${(last += 1) % 250}`
        const computer = computers[number]!
        await computer.callStoreAction('tvManagement.saveSelectedTV', { ip, name: ip })
        if (user && (await computer.readStoreState()).tvs.includes(ip)) tvs.push({ ip, owner: user })
      },
    ],
    'rename TV': [
      2,
      async (number, seen) => {
        const ip = oneOf(seen.tvs)
        if (ip)
          await computers[number]!.callStoreAction('tvManagement.saveSelectedTV', {
            ip,
            name: `TV ${(last += 1)}`,
          })
      },
    ],
    load: [
      8,
      (number) => computers[number]!.callStoreAction('userCollections.loadUserCollections', { force: true }),
    ],
    refresh: [
      4,
      (number) => computers[number]!.callStoreAction('userCollections.refreshCollectionsFromAccount'),
    ],
    'sign out': [3, (number) => computers[number]!.callStoreAction('auth.logout')],
    'sign in': [4, (number) => computers[number]!.callStoreAction('auth.login', oneOf(people))],
    'wrong list': [
      6,
      async () => {
        server.clearFaults()
        const [list, fault] = [oneOf(lists)!, { ...oneOf(oddLists)!, times: 1 }]
        log.push(`${list} gets ${JSON.stringify(fault)}`)
        server.fault(list, fault)
      },
    ],
    'drive away': [
      2,
      async (number, seen) => {
        const written = await computers[number]!.listFilesWrittenWithoutDrive(async () => {
          await addPicture(number, seen, 'photo')
          await removePicture(number, seen)
          if (Math.random() < 0.5)
            await computers[number]!.killOrvella().then(() => computers[number]!.startOrvella())
          await computers[number]!.callStoreAction('userCollections.loadUserCollections', { force: true })
        })
        if (written.length > 0)
          problems.push(`${written.join()} was written where the drive of ${number} had been`)
      },
    ],
    kill: [
      2,
      async (number, seen) => {
        const busy = addPicture(number, seen, oneOf(['art', 'photo', 'crop'] as const)!)
        await pause(Math.random() * 150)
        await computers[number]!.killOrvella()
        await busy
        await computers[number]!.startOrvella()
      },
    ],
  }
  const weighted = Object.entries(steps).flatMap(([name, [weight]]) => Array<string>(weight).fill(name))

  async function sitAt(number: number) {
    while ((left -= 1) >= 0) {
      const name = oneOf(weighted)!
      const seen = await computers[number]!.readStoreState()
      reportForeignCollections(seen, number)
      log.push(`${number} ${nameOf(seen.user)}: ${name}`)
      await steps[name]![1](number, seen).catch(() => {})
      await pause(Math.random() * 100)
    }
  }

  /** Signs a person in on a computer, and loads their data several times, so that everything is synced. */
  async function signInAndSync(number: number, person: (typeof people)[number]): Promise<StoreState> {
    const computer = computers[number]!
    await computer.callStoreAction('auth.logout')
    await computer.callStoreAction('auth.login', person)
    for (let load = 0; load < 3; load++)
      await computer.callStoreAction('userCollections.loadUserCollections', { force: true })
    await computer.callStoreAction('tvManagement.loadSelectedTVs')
    const seen = await computer.readStoreState()
    reportForeignCollections(seen, number)
    return seen
  }

  /**
   * Reports what a computer doesn't show although it must exist, and what it shows although the person has deleted it.
   */
  function reportDifferences(seen: StoreState, number: number, { email }: (typeof people)[number]) {
    const rows = new Set(seen.collections.flatMap((one) => one.rows.map(({ art }) => art)))
    const names = new Set(seen.collections.filter((one) => !one.isMissing).map(({ name }) => name))
    const check = (what: string, fate: ExpectedState, isSeen: boolean) => {
      if (fate === 'there' && !isSeen) problems.push(`${what} is lost on ${number}`)
      if (fate === 'gone' && isSeen) problems.push(`${what} is back on ${number}`)
    }
    for (const { name, fate } of collections.filter(({ owner }) => owner === email))
      check(name, fate, names.has(name))
    for (const { id, collection, fate } of pictures)
      if (collection.owner === email && collection.fate === 'there' && !id.startsWith('photo'))
        check(`${id} of ${collection.name}`, fate, rows.has(id))
    for (const { ip, owner } of tvs) if (owner === email) check(`TV ${ip}`, 'there', seen.tvs.includes(ip))
  }

  /**
   * Reports photos and crops that have no file or several files, and deleted ones that still have a file. Ignores
   * deleted pictures if their collection was deleted as well, because the other computer may still have the files.
   */
  function reportWrongFiles(files: Artwork[]) {
    for (const { id, collection, at, fate } of pictures) {
      if (at === null || fate === 'open' || (fate === 'gone' && collection.fate !== 'there')) continue
      const times = files.filter(({ title, localPath }) => title === id && existsSync(localPath!)).length
      if (times !== (fate === 'there' ? 1 : 0))
        problems.push(`The file ${id} of ${collection.name} is ${fate}, yet found ${times} times on ${at}`)
    }
  }

  try {
    await Promise.all(computers.map((computer) => computer.setUpAndStart()))
    await Promise.all([sitAt(0), sitAt(1)])
    server.clearFaults()
    log.push('Everybody looks at everything')
    const seats = people.flatMap((person) => computers.map((_, number) => ({ person, number })))
    // In the first round, the computers send their last changes to the account. Only the second round shows what
    // everybody sees in the end.
    for (const { person, number } of seats) await signInAndSync(number, person)
    const files: Artwork[] = []
    for (const { person, number } of seats) {
      const seen = await signInAndSync(number, person)
      reportDifferences(seen, number, person)
      files.push(...seen.collections.flatMap((one) => one.files))
    }
    reportWrongFiles(files)

    const [here, there] = computers as [Computer, Computer]
    const [ip] = (await here.readStoreState()).tvs
    if (ip) await here.callStoreAction('tvManagement.removeSelectedTVFromStorage', { ip })
    await there.callStoreAction('auth.resyncHostSession')
    if (ip && (await there.readStoreState()).tvs.includes(ip))
      problems.push(`TV ${ip} is still there on the other one`)

    console.log(`${pictures.length} pictures, ${collections.length} collections, ${tvs.length} TVs`)
    const file = join(tmpdir(), 'two-people.txt')
    writeFileSync(file, log.join('\n'))
    expect(problems, `What happened is told in ${file}`).toEqual([])
  } finally {
    await Promise.all(computers.map((computer) => computer.close().catch(() => {})))
    await Promise.all([server.close(), museum.close()])
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  }
})
