import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, it } from 'vitest'
import { startAccountServer } from '../../simulators/account/server'
import type { Fault } from '../../simulators/web/faults'
import { buildAll } from '../build.mjs'
import { Computer, type Seen } from './computer'

/**
 * Two people use two computers and one account server, all at once and as they please, while lists come back wrong,
 * people sign out and processes are killed. Nothing that nobody has deleted may be gone afterwards. It takes minutes,
 * so it only runs when it is told for how many actions: ORVELLA_ACTIONS=360 npx vitest run script/household
 */
const actions = Number(process.env.ORVELLA_ACTIONS) || 0

const people = ['ada', 'bea'].map((name) => ({
  email: `${name}@home.example`,
  password: `secret of ${name}`,
}))
/** What became of something: "open" where its last step got no answer. */
type Fate = 'there' | 'open' | 'gone'
interface Collection {
  name: string
  /** Null until somebody signs in after the guest who made it. */
  owner: string | null
  fate: Fate
}
interface Picture {
  /** The catalogue's id, or the title of a photo of somebody's own. */
  id: string
  collection: Collection
  /** The computer that has its file; null for a catalogue picture. */
  at: number | null
  fate: Fate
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
  const folder = mkdtempSync(join(tmpdir(), 'household-'))
  const server = await startAccountServer({ people })
  const computers = [0, 1].map((number) => new Computer(join(folder, String(number)), server.origin))
  const collections: Collection[] = []
  const pictures: Picture[] = []
  const tvs: { ip: string; owner: string }[] = []
  const problems: string[] = []
  /** Everything that happened, in its order. */
  const story: string[] = []
  let left = actions
  let last = 0

  const oneOf = <T>(list: readonly T[]) => list[Math.floor(Math.random() * list.length)]
  const nameOf = (email: string | null) => email?.split('@')[0] ?? 'guest'

  /** Whoever sits there sees their own collections, and those that guests have left. */
  function judge(seen: Seen, number: number) {
    const strange = seen.collections.filter(
      ({ name }) => !['Downloads', 'guest', nameOf(seen.user)].includes(name.split(' ')[0]!),
    )
    for (const { name } of strange) problems.push(`computer ${number} shows ${nameOf(seen.user)} ${name}`)
  }

  /** Runs one step, and notes what became of its subject. */
  async function attempt(subject: Collection | Picture, success: Fate, step: Promise<unknown>) {
    subject.fate = 'open'
    const what = 'id' in subject ? `${subject.id} of ${subject.collection.name}` : subject.name
    story.push(`${what} is to be ${success}`)
    await step.then(
      () => (subject.fate = success),
      (error: Error) => story.push(`${what}: ${error.message.split('\n')[0]}`),
    )
    story.push(`${what} is ${subject.fate}`)
  }

  async function addPicture(number: number, seen: Seen, kind: 'art' | 'photo' | 'crop') {
    const shown = oneOf(seen.collections.filter(({ name, isMissing }) => name !== 'Downloads' && !isMissing))
    const collection = collections.find(({ name }) => name === shown?.name)
    if (!shown || !collection) return
    const id = `${kind}-${(last += 1)}`
    const remote = { id, image_id: id, source: 'met', urls: { full: `${server.origin}/${id}.jpg` } }
    const localPath = join(computers[number]!.pictures, `${id}.jpg`)
    if (kind !== 'art') {
      const background = { r: last % 256, g: Math.floor(last / 256), b: 90 }
      await sharp({ create: { width: 64, height: 36, channels: 3, background } }).toFile(localPath)
    }
    const own = { id: localPath, isLocal: true, localPath, title: id, source: 'local' }
    const cropped = {
      ...own,
      originalRemoteEntry: remote,
      remoteImageId: id,
      remoteImageSource: 'met',
      recipe: { recipeVersion: 1 },
      variantKey: `orvella:${id}`,
      processingMode: 'crop',
    }
    const picture: Picture = { id, collection, at: kind === 'art' ? null : number, fate: 'open' }
    pictures.push(picture)
    const imageData = { art: remote, photo: own, crop: cropped }[kind]
    const step = computers[number]!.act('userCollections.addImageThunk', {
      collectionId: shown.id,
      imageData,
    })
    await attempt(picture, 'there', step)
  }

  async function removePicture(number: number, seen: Seen) {
    const shown = oneOf(seen.collections.filter(({ rows, files }) => rows.length + files.length > 0))
    const row = shown && oneOf(shown.rows)
    const file = row
      ? shown.files.find(({ remoteImageId }) => remoteImageId === row.art)
      : oneOf(shown?.files ?? [])
    const picture = pictures.find(({ id }) => id === (row?.art ?? file?.title))
    if (!shown || !picture) return
    const payload = { collectionId: shown.id, imageId: row?.id ?? file?.id, imageData: file }
    await attempt(picture, 'gone', computers[number]!.act('userCollections.removeImageThunk', payload))
  }

  async function deleteCollection(number: number, seen: Seen) {
    const shown = oneOf(seen.collections.filter(({ name }) => name !== 'Downloads'))
    const collection = collections.find(({ name }) => name === shown?.name)
    if (!shown || !collection) return
    const step = computers[number]!.act('userCollections.deleteCollection', shown.id)
    await attempt(collection, 'gone', step)
    for (const picture of pictures.filter((one) => one.collection === collection && one.fate === 'there')) {
      // A photo on the other computer is nobody's to delete from here.
      if (!picture.id.startsWith('photo') || picture.at === number) picture.fate = 'open'
    }
  }

  const steps: Record<string, [weight: number, step: (number: number, seen: Seen) => Promise<unknown>]> = {
    collection: [
      4,
      async (number, { user }) => {
        const name = `${nameOf(user)} ${(last += 1)}`
        const collection: Collection = { name, owner: user, fate: 'open' }
        collections.push(collection)
        const data = { name, emoji: '🌊', color: '#2F6B80' }
        await attempt(collection, 'there', computers[number]!.act('userCollections.saveCollection', data))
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
        await computer.act('tvManagement.saveSelectedTV', { ip, name: ip })
        if (user && (await computer.look()).tvs.includes(ip)) tvs.push({ ip, owner: user })
      },
    ],
    'rename TV': [
      2,
      async (number, seen) => {
        const ip = oneOf(seen.tvs)
        if (ip) await computers[number]!.act('tvManagement.saveSelectedTV', { ip, name: `TV ${(last += 1)}` })
      },
    ],
    load: [8, (number) => computers[number]!.act('userCollections.loadUserCollections', { force: true })],
    refresh: [4, (number) => computers[number]!.act('userCollections.refreshExternalCollectionImages')],
    'sign out': [3, (number) => computers[number]!.act('auth.logout')],
    'sign in': [4, (number) => computers[number]!.act('auth.login', oneOf(people))],
    'wrong list': [
      6,
      async () => {
        server.clearFaults()
        const [list, fault] = [oneOf(lists)!, { ...oneOf(oddLists)!, times: 1 }]
        story.push(`${list} gets ${JSON.stringify(fault)}`)
        server.fault(list, fault)
      },
    ],
    kill: [
      2,
      async (number, seen) => {
        const busy = addPicture(number, seen, oneOf(['art', 'photo', 'crop'] as const)!)
        await new Promise((resolve) => setTimeout(resolve, Math.random() * 150))
        await computers[number]!.kill()
        await busy
        await computers[number]!.start()
      },
    ],
  }
  const weighted = Object.entries(steps).flatMap(([name, [weight]]) => Array<string>(weight).fill(name))

  async function sitAt(number: number) {
    while ((left -= 1) >= 0) {
      const name = oneOf(weighted)!
      const seen = await computers[number]!.look()
      judge(seen, number)
      story.push(`${number} ${nameOf(seen.user)}: ${name}`)
      await steps[name]![1](number, seen).catch(() => {})
    }
  }

  /** Somebody sits down and waits until everything has settled. */
  async function sitDown(number: number, person: (typeof people)[number]): Promise<Seen> {
    const computer = computers[number]!
    await computer.act('auth.logout')
    await computer.act('auth.login', person)
    for (let load = 0; load < 3; load++)
      await computer.act('userCollections.loadUserCollections', { force: true })
    await computer.act('tvManagement.loadSelectedTVs')
    const seen = await computer.look()
    judge(seen, number)
    return seen
  }

  try {
    await Promise.all(computers.map((computer) => computer.begin()))
    await Promise.all([sitAt(0), sitAt(1)])
    server.clearFaults()
    const files = new Map<string, number>()
    for (const [number] of computers.entries()) {
      for (const person of people) {
        const seen = await sitDown(number, person)
        const rows = new Set(seen.collections.flatMap((one) => one.rows.map(({ art }) => art)))
        for (const { title } of seen.collections.flatMap((one) => one.files))
          files.set(title!, (files.get(title!) ?? 0) + 1)
        for (const { id, collection, fate } of pictures) {
          if (id.startsWith('photo') || collection.owner !== person.email) continue
          if (fate === 'there' && !rows.has(id))
            problems.push(`${id} of ${collection.name} is lost on ${number}`)
          if (fate === 'gone' && rows.has(id))
            problems.push(`${id} of ${collection.name} is back on ${number}`)
        }
        for (const { name, owner, fate } of collections) {
          const isSeen = seen.collections.some((one) => one.name === name && !one.isMissing)
          if (owner === person.email && fate === 'there' && !isSeen)
            problems.push(`${name} is lost on ${number}`)
          if (fate === 'gone' && isSeen) problems.push(`${name} is back on ${number}`)
        }
        for (const { ip, owner } of tvs)
          if (owner === person.email && !seen.tvs.includes(ip)) problems.push(`TV ${ip} is lost on ${number}`)
      }
    }
    for (const { id, fate, collection } of pictures.filter((one) => one.id.startsWith('photo'))) {
      const times = files.get(id) ?? 0
      if (fate === 'there' && times !== 1)
        problems.push(`${id} of ${collection.name} is there ${times} times`)
      if (fate === 'gone' && times > 0) problems.push(`${id} of ${collection.name} is back`)
    }
    console.log(`${pictures.length} pictures, ${collections.length} collections, ${tvs.length} TVs`)
    const file = join(tmpdir(), 'two-people.txt')
    if (problems.length > 0) writeFileSync(file, story.join('\n'))
    expect(problems, `What happened is told in ${file}`).toEqual([])
  } finally {
    await Promise.all(computers.map((computer) => computer.end().catch(() => {})))
    await server.close()
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  }
})
