import { join } from 'node:path'
import sharp from 'sharp'
import type { Fault } from '../../simulators/web/faults'
import type { Computer, StoreState } from './computer'
import { nameFromEmail, people, type Collection, type Household, type Picture } from './household'

interface Turn {
  household: Household
  computer: Computer
  /** What the computer showed before the action. */
  seen: StoreState
}

/** The actions that `runRandomActions` chooses from. An action with a higher weight is chosen more often. */
const actions: Record<string, [weight: number, act: (turn: Turn) => Promise<unknown>]> = {
  collection: [4, createCollection],
  art: [8, (turn) => addPicture(turn, 'art')],
  photo: [8, (turn) => addPicture(turn, 'photo')],
  crop: [6, (turn) => addPicture(turn, 'crop')],
  remove: [4, removePicture],
  delete: [1, deleteCollection],
  tv: [2, addTv],
  'rename TV': [2, renameTv],
  load: [8, ({ computer }) => loadCollections(computer)],
  refresh: [4, ({ computer }) => computer.callStoreAction('userCollections.refreshCollectionsFromAccount')],
  'sign out': [3, ({ computer }) => computer.callStoreAction('auth.logout')],
  'sign in': [4, ({ computer }) => computer.callStoreAction('auth.login', randomItemOf(people))],
  'wrong list': [6, breakNextList],
  'drive away': [2, workWithoutDrive],
  kill: [2, killWhileAdding],
}
const weightedNames = Object.entries(actions).flatMap(([name, [weight]]) => Array<string>(weight).fill(name))

const lists = [
  'GET /api/user-collections',
  'GET /api/user-collections/*',
  'GET /api/user-tvs',
  'POST /api/user-*',
]
const oddAnswers: Fault[] = [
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

/**
 * Runs random actions on both computers at the same time. `count` is the number of actions on both computers together.
 */
export async function runRandomActions(household: Household, count: number): Promise<void> {
  let left = count
  const useComputer = async (computer: Computer) => {
    while ((left -= 1) >= 0) {
      const name = randomItemOf(weightedNames)!
      const seen = await computer.readStoreState()
      household.reportForeignCollections(seen, computer)
      household.log.push(`${computer.name}, ${nameFromEmail(seen.user)}: ${name}`)
      await actions[name]![1]({ household, computer, seen }).catch(() => {})
      await pause(Math.random() * 100)
    }
  }
  await Promise.all(household.computers.map(useComputer))
}

async function createCollection({ household, computer, seen }: Turn) {
  const name = `${nameFromEmail(seen.user)} ${household.nextNumber()}`
  const collection: Collection = { name, owner: seen.user, expected: 'open' }
  household.collections.push(collection)
  const data = { name, emoji: '🌊', color: '#2F6B80' }
  const change = computer.callStoreAction('userCollections.saveCollection', data)
  await household.recordChange(collection, 'there', change)
}

async function addPicture({ household, computer, seen }: Turn, kind: 'art' | 'photo' | 'crop') {
  const shown = randomItemOf(
    seen.collections.filter(({ name, isMissing }) => name !== 'Downloads' && !isMissing),
  )
  const collection = household.collections.find(({ name }) => name === shown?.name)
  if (!shown || !collection) return
  const number = household.nextNumber()
  const id = `${kind}-${number}`
  const localPath = join(computer.pictures, `${id}.jpg`)
  if (kind !== 'art') {
    const background = { r: number % 256, g: Math.floor(number / 256), b: 90 }
    await sharp({ create: { width: 64, height: 36, channels: 3, background } }).toFile(localPath)
  }
  const picture: Picture = { id, collection, computer: kind === 'art' ? null : computer, expected: 'open' }
  household.pictures.push(picture)
  const imageData = describePicture(kind, id, localPath, household.museum.origin)
  const payload = { collectionId: shown.id, imageData }
  await household.recordChange(
    picture,
    'there',
    computer.callStoreAction('userCollections.addImageThunk', payload),
  )
}

/** The picture as the window's store expects it. */
function describePicture(kind: 'art' | 'photo' | 'crop', id: string, localPath: string, museum: string) {
  const original = { source: 'met', id }
  const art = { id, original, source: 'met', urls: { full: `${museum}/${id}` } }
  if (kind === 'art') return art
  const photo = { id: localPath, isLocal: true, localPath, title: id, source: 'local' }
  if (kind === 'photo') return photo
  return {
    ...photo,
    originalRemoteEntry: art,
    original,
    recipe: { recipeVersion: 1 },
    variantKey: `orvella:${id}`,
    processingMode: 'crop',
  }
}

async function removePicture({ household, computer, seen }: Turn) {
  const shown = randomItemOf(seen.collections.filter(({ rows, files }) => rows.length + files.length > 0))
  if (!shown) return
  const row = randomItemOf(shown.rows)
  const file = row ? shown.files.find(({ original }) => original?.id === row.art) : randomItemOf(shown.files)
  const picture = household.pictures.find(({ id }) => id === (row?.art ?? file?.title))
  if (!picture) return
  const payload = { collectionId: shown.id, image: file ?? row }
  await household.recordChange(
    picture,
    'gone',
    computer.callStoreAction('userCollections.removeImageThunk', payload),
  )
}

async function deleteCollection({ household, computer, seen }: Turn) {
  const shown = randomItemOf(seen.collections.filter(({ name }) => name !== 'Downloads'))
  const collection = household.collections.find(({ name }) => name === shown?.name)
  if (!shown || !collection) return
  const change = computer.callStoreAction('userCollections.deleteCollection', shown.id)
  await household.recordChange(collection, 'gone', change)
  for (const picture of household.pictures) {
    if (picture.collection !== collection || picture.expected !== 'there') continue
    // Deleting a collection must not delete photos whose files are on the other computer. All other pictures may exist
    // or not.
    if (!picture.id.startsWith('photo') || picture.computer === computer) picture.expected = 'open'
  }
}

async function addTv({ household, computer, seen }: Turn) {
  const ip = `192.168.77.${household.nextNumber() % 250}`
  await computer.callStoreAction('tvManagement.saveSelectedTV', { ip, name: ip })
  if (seen.user && (await computer.readStoreState()).tvs.includes(ip))
    household.tvs.push({ ip, owner: seen.user })
}

async function renameTv({ household, computer, seen }: Turn) {
  const ip = randomItemOf(seen.tvs)
  const name = `TV ${household.nextNumber()}`
  if (ip) await computer.callStoreAction('tvManagement.saveSelectedTV', { ip, name })
}

/** Makes the account server give a wrong answer to the next request for one of its lists. */
async function breakNextList({ household: { server, log } }: Turn) {
  server.clearFaults()
  const [list, fault] = [randomItemOf(lists)!, { ...randomItemOf(oddAnswers)!, times: 1 }]
  log.push(`${list} gets ${JSON.stringify(fault)}`)
  server.fault(list, fault)
}

async function workWithoutDrive(turn: Turn) {
  const { household, computer } = turn
  const written = await computer.listFilesWrittenWithoutDrive(async () => {
    await addPicture(turn, 'photo')
    await removePicture(turn)
    if (Math.random() < 0.5) {
      await computer.killOrvella()
      await computer.startOrvella()
    }
    await loadCollections(computer)
  })
  if (written.length > 0)
    household.problems.push(`${written.join()} was written where the drive of the ${computer.name} had been`)
}

async function killWhileAdding(turn: Turn) {
  const addition = addPicture(turn, randomItemOf(['art', 'photo', 'crop'] as const)!)
  await pause(Math.random() * 150)
  await turn.computer.killOrvella()
  await addition
  await turn.computer.startOrvella()
}

function loadCollections(computer: Computer) {
  return computer.callStoreAction('userCollections.loadUserCollections', { force: true })
}

function randomItemOf<T>(list: readonly T[]): T | undefined {
  return list[Math.floor(Math.random() * list.length)]
}

function pause(ms: number) {
  return new Promise((resolve) => setTimeout(resolve, ms))
}
