/*
 * Runs two simulated computers of one user against a test account server and checks where an
 * automation ends up when photos exist on only one of them. Each computer has its own
 * `AccountAutomations`, account client and scheduler, while the server is shared, so a change
 * travels from one to the other only through syncs. The order of the syncs is therefore part of
 * each scenario. Passing the same folder twice makes both computers work on one library.
 */
import { expect, test } from 'vitest'
import { eventually } from '../../../script/eventually'
import type { Automation, SyncCollectionStep } from '../../../shared/bridge/automations'
import { AccountClient } from '../../account/accountClient'
import { startLibrary } from '../../library/testLibrary'
import { testFolder } from '../../storage/testFolder'
import { startTestAccountServer } from '../../testAccounts'
import { AccountAutomations } from './accountAutomations'
import { needsThisComputer } from './needsThisComputer'
import { OwedAutomations } from './owedAutomations'
import { countPhotosElsewhere, actionWithOwnPhotosRecorded } from './photosOnOtherComputers'

/** Two computers of one user, with an automation on the account that syncs a collection. */
async function startTwoComputers(params: object, folders = [testFolder(), testFolder()]) {
  const { server, anna } = await startTestAccountServer()
  const body = JSON.stringify({ email: anna.email, password: 'gallery' })
  const login = await fetch(`${server.origin}/api/auth/login`, { method: 'POST', body })
  const { session } = (await login.json()) as { session: { access_token: string } }
  const user = { id: anna.id, email: anna.email } as never
  const computer = async (saveFolder: string, name: string) => {
    const { library, scenes, scheduler, storage, photos, pictures } = await startLibrary({ saveFolder })
    const account = new AccountClient({ baseUrl: server.origin, timeoutMs: 10_000 })
    // The account client and the scheduler need the same user. `createAndTellAccount` takes the
    // owner from the scheduler and the token from the client, and without either one it would
    // create the automation only on this computer.
    account.setSession(user, session.access_token)
    await scheduler.setSessionUser(user)
    const automations = new AccountAutomations({
      ...{ account, scheduler, owed: new OwedAutomations(storage, scheduler) },
      needsThisComputer: (action) => needsThisComputer({ library, scenes }, action),
      // `name` becomes the key in `ownPhotos`, so the two computers need different names or they
      // would overwrite each other's records.
      withOwnPhotosRecorded: (action) => actionWithOwnPhotosRecorded(library, name, action),
    })
    const collectionMeta = { name: 'Family', isLocalOnly: false, userId: anna.id }
    // With a shared folder, the first computer has already converted the collection, so the second
    // one skips this.
    if ((await library.getCollectionState('family')).type !== 'local') {
      await library.convertToLocal({
        collectionId: 'family',
        collectionMeta,
        imageProcessor: pictures,
      } as never)
    }
    return {
      automations,
      async signIn(id: string) {
        account.setSession({ id, email: null }, 'token')
        await scheduler.setSessionUser({ id, email: null })
      },
      sync: () => automations.syncWithAccount(anna.id),
      list: () => scheduler.getAutomations(),
      async addPhoto() {
        const photo = { collectionId: 'family', localInputs: await photos(1), imageProcessor: pictures }
        await library.appendToLocalCollection(photo as never)
      },
      async removePhoto() {
        const [photo] = await library.getLocalArtifacts('family')
        await library.removeLocalArtifact('family', photo!.assetId)
      },
      async countElsewhere({ action }: Automation) {
        const collection = await library.getCollectionState('family')
        return countPhotosElsewhere((action as SyncCollectionStep).params, collection)
      },
    }
  }
  const home = await computer(folders[0]!, 'home')
  const laptop = await computer(folders[1]!, 'laptop')
  // Leaves a stored sync state behind, so that the creation below adds its id to a confirmed list
  // and not to an assumed one.
  await home.sync()
  const { id } = await home.automations.createAndTellAccount({
    ...{ name: 'Each week', storageScope: 'account', targetType: 'specific-tv', targetDeviceKey: 'tv' },
    action: { type: 'sync-collection', params: { collectionId: 'family', remoteImages: [], ...params } },
  } as never)
  await laptop.sync()
  return { server, home, laptop, id }
}

// The laptop has to sync first, because its sync writes the photo's short id to the account under
// `laptop`. Home then reads that id and doesn't find it in its own library, which gives 1. The
// laptop does find it, which gives 0.
test('an automation stays on the account when a laptop adds a photo, and other computers know that it is missing', async () => {
  const { home, laptop } = await startTwoComputers({ clearExisting: false })
  await laptop.addPhoto()
  await laptop.sync()
  await home.sync()
  const [[atHome], [onLaptop]] = [await home.list(), await laptop.list()]
  expect([atHome!.storageScope, onLaptop!.storageScope]).toEqual(['account', 'account'])
  expect([await home.countElsewhere(atHome!), await laptop.countElsewhere(onLaptop!)]).toEqual([1, 0])
})

test.each([
  { photos: 0, clearExisting: true, belongsTo: 'account' },
  { photos: 1, clearExisting: false, belongsTo: 'account' },
  { photos: 1, clearExisting: true, belongsTo: 'local' },
])(
  'a new automation is only on this computer if others would delete its photos from the TV (%j)',
  async (given) => {
    const { home } = await startTwoComputers({})
    const { photos, clearExisting, belongsTo } = given
    // The photo has to be there before the creation, because `createAndTellAccount` reads the
    // library at that moment to choose the storage scope.
    if (photos) await home.addPhoto()
    const { storageScope } = await home.automations.createAndTellAccount({
      ...{ name: 'New', storageScope: 'account', targetType: 'primary-tv' },
      action: {
        type: 'sync-collection',
        params: { collectionId: 'family', remoteImages: [], clearExisting },
      },
    } as never)
    expect(storageScope).toBe(belongsTo)
  },
)

test('the next user doesn’t get the automations of a sync that was telling the account about a photo', async () => {
  const { server, laptop } = await startTwoComputers({ clearExisting: false })
  await laptop.addPhoto()
  // Takes the resolver out of the promise, so that the test decides when the delayed PUT may
  // finish.
  let signedInAsBen = () => {}
  const until = new Promise<void>((resolve) => (signedInAsBen = resolve))
  server.fault('PUT /api/user-automations/*', { until })
  // Requests from the setup don't count, as only a PUT of the sync below shows that it has reached
  // the photo step.
  const before = server.requests.length
  // The sync rejects once it notices the change of user, before it replaces the scheduler's list.
  const sync = laptop.sync().catch(() => {})
  await eventually(() => expect(server.requests.slice(before).map(({ method }) => method)).toContain('PUT'))
  await laptop.signIn('ben')
  signedInAsBen()
  await sync
  expect(await laptop.list()).toEqual([])
})

test('an automation that clears the TV moves to the computer with the photo, but only if it still exists', async () => {
  const { home, laptop, id } = await startTwoComputers({ clearExisting: true })
  await laptop.addPhoto()
  await home.automations.updateAndTellAccount(id, { name: 'Renamed' })
  await laptop.sync()
  // The account's list is now empty although home knows the id. Home reads the list a second time,
  // then drops its copy and doesn't create the automation again.
  await home.sync()
  expect(await laptop.list()).toMatchObject([{ name: 'Renamed', storageScope: 'local' }])
  expect(await home.list()).toEqual([])
})

test('two computers that share a library in a cloud folder don’t both take an automation', async () => {
  const folder = testFolder()
  const { home, laptop } = await startTwoComputers({ clearExisting: true }, [folder, folder])
  await home.addPhoto()
  // Both computers find that the automation needs their files and delete it on the account. The
  // one that learns it was already gone removes its own copy, so one remains.
  await Promise.all([home.sync(), laptop.sync()])
  await Promise.all([home.sync(), laptop.sync()])
  expect([...(await home.list()), ...(await laptop.list())]).toHaveLength(1)
})

test('a photo that was removed from a shared library doesn’t count as missing while the other computer is off', async () => {
  const folder = testFolder()
  const { home, laptop } = await startTwoComputers({ clearExisting: false }, [folder, folder])
  await home.addPhoto()
  await home.sync()
  await laptop.sync()
  await home.removePhoto()
  // Clears only the record under `home`. The one under `laptop` still has the photo, and the count
  // is 0 because the library lists the id as removed.
  await home.sync()
  const [automation] = await home.list()
  expect(await home.countElsewhere(automation!)).toBe(0)
})
