import { existsSync } from 'node:fs'
import type { Artwork } from '../../shared/artwork'
import type { Computer, StoreState } from './computer'
import { people, type ExpectedState, type Household } from './household'

type Person = (typeof people)[number]

/**
 * Signs each person in on each computer. Then reports collections, pictures and TVs that were lost, and deleted
 * collections and pictures that are still shown. At the end, removes a TV on one computer, and checks that it
 * disappears on the other one, too.
 */
export async function syncAndReportProblems(household: Household): Promise<void> {
  const seats = people.flatMap((person) => household.computers.map((computer) => ({ person, computer })))
  // In the first round, the computers send their last changes to the account. Only the second round shows what
  // everybody sees in the end.
  for (const { person, computer } of seats) await signInAndSync(household, computer, person)
  const files: Artwork[] = []
  for (const { person, computer } of seats) {
    const seen = await signInAndSync(household, computer, person)
    reportDifferences(household, seen, computer, person)
    files.push(...seen.collections.flatMap((one) => one.files))
  }
  reportWrongFiles(household, files)
  await reportTvThatStays(household)
}

/** Signs a person in on a computer, and loads their data several times, so that everything is synced. */
async function signInAndSync(household: Household, computer: Computer, person: Person): Promise<StoreState> {
  await computer.callStoreAction('auth.logout')
  await computer.callStoreAction('auth.login', person)
  for (let load = 0; load < 3; load++)
    await computer.callStoreAction('userCollections.loadUserCollections', { force: true })
  await computer.callStoreAction('tvManagement.loadSelectedTVs')
  const seen = await computer.readStoreState()
  household.reportForeignCollections(seen, computer)
  return seen
}

/**
 * Reports what a computer doesn't show although it must exist, and what it shows although the person has deleted it.
 */
function reportDifferences(household: Household, seen: StoreState, computer: Computer, { email }: Person) {
  const { collections, pictures, tvs, problems } = household
  const check = (what: string, expected: ExpectedState, isSeen: boolean) => {
    if (expected === 'there' && !isSeen) problems.push(`${what} is lost on the ${computer.name}`)
    if (expected === 'gone' && isSeen) problems.push(`${what} is back on the ${computer.name}`)
  }
  const seenNames = new Set(seen.collections.filter((one) => !one.isMissing).map(({ name }) => name))
  for (const { name, owner, expected } of collections)
    if (owner === email) check(name, expected, seenNames.has(name))

  const seenArt = new Set(seen.collections.flatMap((one) => one.rows.map(({ art }) => art)))
  for (const { id, collection, expected } of pictures)
    if (collection.owner === email && collection.expected === 'there' && !id.startsWith('photo'))
      check(`${id} of ${collection.name}`, expected, seenArt.has(id))

  for (const { ip, owner } of tvs) if (owner === email) check(`TV ${ip}`, 'there', seen.tvs.includes(ip))
}

/**
 * Reports photos and crops that have no file or several files, and deleted ones that still have a file. Ignores deleted
 * pictures if their collection was deleted as well, because the other computer may still have the files.
 */
function reportWrongFiles({ pictures, problems }: Household, files: Artwork[]) {
  for (const { id, collection, computer, expected } of pictures) {
    if (!computer || expected === 'open') continue
    if (expected === 'gone' && collection.expected !== 'there') continue
    const count = files.filter(({ title, localPath }) => title === id && existsSync(localPath!)).length
    if (count !== (expected === 'there' ? 1 : 0))
      problems.push(
        `${id} of ${collection.name} is ${expected}, but has ${count} files on the ${computer.name}`,
      )
  }
}

/** Removes a TV on one computer, and reports if the same person's other computer still shows it. */
async function reportTvThatStays({ computers: [here, there], problems }: Household) {
  const [ip] = (await here.readStoreState()).tvs
  if (!ip) return
  await here.callStoreAction('tvManagement.removeSelectedTVFromStorage', { ip })
  await there.callStoreAction('auth.resyncHostSession')
  if ((await there.readStoreState()).tvs.includes(ip))
    problems.push(`TV ${ip} was removed on the ${here.name}, but is still on the ${there.name}`)
}
