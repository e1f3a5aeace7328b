import { expect, onTestFinished, test, vi } from 'vitest'
import type { SavedTv } from '../../shared/bridge/settings'
import { startHome } from '../../simulators/home'
import type { TvOptions } from '../../simulators/tv/simulatedTv'
import { openTestWindow } from '../bridge/testWindow'
import { soon } from '../testWait'
import { borrowMainConnection, type Borrowed, type Borrower } from './borrowing'

for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})

const livingRoom = { ip: '192.168.77.21', name: 'Living Room' }
const bedroom = { ip: '192.168.77.22', name: 'Bedroom' } as SavedTv

/** A window on the first of two TVs. */
async function start(second: TvOptions = {}) {
  const usual: TvOptions = { kind: 'frame-2022', person: 'allows', pieces: 2 }
  const home = await startHome({ tvs: [usual, { ...usual, ...second }] })
  const { host, close } = openTestWindow(home.lan)
  onTestFinished(() => {
    close()
    home.stop()
  })
  const connection = host.ofWindow.mainConnection!
  await connection.connect({ ...livingRoom })
  await connection.waitUntilAuthorized(5000)

  const steps: string[] = []
  const borrow = <T>(work: (borrowed: Borrowed) => Promise<T>, changes: Partial<Borrower> = {}) => {
    const borrower: Borrower = {
      reason: 'an automation',
      waitsAs: 'host',
      noWindow: 'No window',
      notOnTv: 'Not on the TV',
      onStep: (step) => void steps.push(step),
      ...changes,
    }
    return borrowMainConnection(host.ofWindow, bedroom, borrower, work)
  }
  return { home, host, connection, borrow, steps }
}

test('work on another TV is ended first, and each request reaches the TV that is meant or none', async () => {
  const { home, connection, borrow, steps } = await start()
  let endMats = () => {}
  void connection.whileInUse('mats', () => new Promise<void>((resolve) => (endMats = resolve)))
  const run = borrow(async (borrowed) => {
    await borrowed().selectImage('MY_F0002')
    // Somebody insists on the first TV.
    await connection.connect({ ...livingRoom })
    await connection.waitUntilAuthorized(5000)
    await borrowed().selectImage('MY_F0002')
  })
  const failure = expect(run).rejects.toThrow('Not on the TV')
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect([connection.currentTv?.ip, steps]).toEqual([livingRoom.ip, []])

  endMats()
  await failure
  expect([steps[0], steps.at(-1)]).toEqual(['attempt', 'authorized'])
  expect(home.tvs.map((tv) => tv.gallery.current)).toEqual(['MY_F0001', 'MY_F0002'])
})

test('the mark is held while the TV asks its viewer, and a refusal ends it', async () => {
  const { home, host, connection, borrow } = await start({ person: 'ask' })
  const run = borrow(() => Promise.resolve('done'))
  const failure = expect(run).rejects.toThrow('Not on the TV')
  await soon(() => expect(home.tvs[1]!.pairing.asking).not.toBeNull())
  expect(connection.inUse).toBe(true)
  home.tvs[1]!.deny()
  await failure
  expect(connection.inUse).toBe(false)

  host.ofWindow.mainConnection = null
  await expect(borrow(() => Promise.resolve('done'))).rejects.toThrow('No window')
})
