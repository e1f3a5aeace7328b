// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { eventually } from '../../script/eventually'
import { createFakeBridge } from '../../shared/bridge/fake'
import { installTestBridge } from '../bridge'
import { answerHostRequests } from './hostRequests'
import { appStore } from '../appStore'

test('each request from an assistant is answered once, and an unknown one with an error', async () => {
  const { bridge, fire, callsTo } = createFakeBridge()
  installTestBridge(bridge)
  const { tvManagement, primaryTvKey } = appStore.getActions()
  // The second TV has only an address, so the answer below must use that as its name and null as
  // its model.
  tvManagement.setSelectedTVs([{ ip: '10.0.0.1', customName: 'Hall', modelName: 'QE55' }, { ip: '10.0.0.2' }])
  primaryTvKey.set('manual:10.0.0.2')
  // The first call sets a flag on the window, and the second must return because of it. With two
  // listeners, each request would be answered twice.
  answerHostRequests()
  answerHostRequests()

  fire('assistant.onRendererRequest', { id: 1, op: 'listTvs', args: {} })
  // Every plain object inherits `toString`, so a simple lookup in the table of operations would
  // find a function. Only a check for own properties leads to the error.
  fire('assistant.onRendererRequest', { id: 2, op: 'toString', args: {} })
  await eventually(() => expect(callsTo('assistant.respond')).toHaveLength(2))
  // The order of the answers is left open, because the unknown operation has nothing to wait for
  // and may be answered first.
  expect(callsTo('assistant.respond')).toEqual(
    expect.arrayContaining([
      [
        1,
        {
          result: {
            tvs: [
              { name: 'Hall', model: 'QE55', tvKey: 'manual:10.0.0.1', primary: false },
              { name: '10.0.0.2', model: null, tvKey: 'manual:10.0.0.2', primary: true },
            ],
          },
        },
      ],
      [2, { error: 'Unknown operation toString' }],
    ]),
  )
})

/** Sends a request as the host does, and returns the answer: the result or an error message. */
async function ask(op: string, args: Record<string, unknown> = {}): Promise<unknown> {
  // Clears the flag of the previous call; otherwise `answerHostRequests` would return early and
  // nobody would listen on the new bridge. As each call has its own bridge, the single answer
  // there belongs to this request.
  window.__assistantBridge = false
  const { bridge, fire, callsTo } = createFakeBridge()
  installTestBridge(bridge)
  answerHostRequests()
  fire('assistant.onRendererRequest', { id: 1, op, args })
  await eventually(() => expect(callsTo('assistant.respond')).toHaveLength(1))
  const [[, answer]] = callsTo('assistant.respond') as [[number, { result?: unknown; error?: string }]]
  return answer.error ?? answer.result
}

test('a TV is found by any of its names; without a name, the primary or only TV is used', async () => {
  const { tvManagement, primaryTvKey } = appStore.getActions()
  const hall = { ip: '10.0.0.1', customName: 'Hall', name: 'Frame 55' }
  const other = { ip: '10.0.0.2' }
  tvManagement.setSelectedTVs([hall, other])
  // The store is shared by the tests of this file, so the primary TV set by an earlier test must
  // be cleared.
  primaryTvKey.set(null)
  // Case and surrounding spaces don't matter, and the TV's own name still works although it has a
  // custom one.
  for (const name of [' HALL ', 'frame 55', hall.ip]) {
    expect(await ask('findTv', { name })).toMatchObject(hall)
  }
  expect(await ask('findTv', { name: 'Attic ' })).toBe(
    'No saved TV called "Attic ". Saved TVs: Hall, 10.0.0.2.',
  )
  expect(await ask('findTv')).toBe('Several TVs are saved and none is primary. Pass tv_name: Hall, 10.0.0.2.')
  primaryTvKey.set(`manual:${other.ip}`)
  expect(await ask('findTv')).toMatchObject(other)
  primaryTvKey.set(null)
  tvManagement.setSelectedTVs([hall])
  expect(await ask('findTv')).toMatchObject(hall)
})

test('a name that two TVs share is refused, and an address or another name tells them apart', async () => {
  const { tvManagement } = appStore.getActions()
  const frame = { name: 'The Frame', modelName: 'QE55' }
  tvManagement.setSelectedTVs([
    { ...frame, ip: '10.0.0.1' },
    { ...frame, ip: '10.0.0.2' },
  ])
  // The names are equal, so the refusal adds the model and the address to make a second request
  // possible.
  expect(await ask('findTv', { name: 'the frame' })).toContain(
    'The Frame (QE55, 10.0.0.1), The Frame (QE55, 10.0.0.2)',
  )
  expect(await ask('findTv', { name: '10.0.0.2' })).toMatchObject({ ip: '10.0.0.2' })
  // Both TVs still have the name "The Frame", but the first now goes by "Hall", so the shared name
  // leads to the other one.
  tvManagement.setSelectedTVs([
    { ...frame, ip: '10.0.0.1', customName: 'Hall' },
    { ...frame, ip: '10.0.0.2' },
  ])
  expect(await ask('findTv', { name: 'The Frame' })).toMatchObject({ ip: '10.0.0.2' })
})

test('automations are described even if the account does not answer', async () => {
  // Leaves the collections in a load that doesn't end. The description must then come from the
  // name stored in the action.
  appStore.getActions().userCollections.setHasLoaded(false)
  appStore.getActions().userCollections.setLoading(true)
  const action = { type: 'sync-collection', params: { collectionId: '7', collectionName: 'Sea' } }
  expect(await ask('describeAutomations', { schedules: [{ id: 'a', action }] })).toMatchObject([
    { does: 'Sync Sea' },
  ])
  appStore.getActions().userCollections.setLoading(false)
})

test('an incomplete list of collections has a note, so that no assistant creates the missing ones again', async () => {
  const { auth, userCollections } = appStore.getActions()
  auth.setUser({ id: '1', email: 'ada@example.com' } as never)
  auth.setResolvedSession(true)
  // A failure with no completed load means that the empty list may be incomplete, which the note
  // has to say.
  userCollections.setLastLoadFailureAt(Date.now())
  expect(await ask('listCollections')).toMatchObject({
    signed_in: true,
    note: expect.stringContaining("Couldn't load the account's collections"),
    collections: [],
  })
  // A completed load removes the note, although the test leaves the time of the failure as it was.
  userCollections.setHasLoaded(true)
  expect(await ask('listCollections')).not.toHaveProperty('note')
})
