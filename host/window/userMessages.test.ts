/*
 * Checks that messages reach the user once, across restarts, date changes and interrupted work. A
 * second test host on the same `root` plays the restarted program, because it shares only the
 * stored data with the first.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { createTestHostWithPage } from '../bridge/testHostWindow'
import { testFolder } from '../storage/testFolder'
import { eventually } from '../../script/eventually'

test('the user reads each message of the host once, also after a restart', async () => {
  const root = testFolder()
  const { userMessages } = createTestHostWithPage({ root })
  userMessages.tell('The hall keeps restarting.')
  userMessages.tell('The hall keeps restarting.')
  // `tell` doesn't wait until its message is stored, so a new host may find nothing at first. Each
  // attempt therefore starts another host.
  await eventually(async () =>
    expect(await createTestHostWithPage({ root }).ask('window.takeUserMessages')).toEqual([
      'The hall keeps restarting.',
    ]),
  )
  await eventually(async () =>
    expect(await createTestHostWithPage({ root }).ask('window.takeUserMessages')).toEqual([]),
  )
})

test('a message that the user reads on a later day begins with its date', () => {
  // Fakes only the date, so real timers keep running. The clock moves from 21:00 to 8:00, which is
  // less than a day but another calendar day, and that is what counts.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2027, 0, 4, 21) })
  onTestFinished(() => void vi.useRealTimers())
  const { userMessages } = createTestHostWithPage()
  userMessages.tell('The hall has restarted three times today.')
  vi.setSystemTime(new Date(2027, 0, 5, 8))
  userMessages.tell('The salon is full.')
  expect(userMessages.takeUnread()).toEqual([
    expect.stringMatching(/\b4\b.*: The hall has restarted three times today\.$/),
    'The salon is full.',
  ])
})

test('the user learns which work of a page was cut off, by a crash of the page or of Orvella', async () => {
  const root = testFolder()
  const { ask, userMessages, window } = createTestHostWithPage({ root })
  await ask('window.tellIfPageEnds', 'Sending to Hall was interrupted.', true)
  await ask('window.tellIfPageEnds', 'Sending to Salon was interrupted.', true)
  await ask('window.tellIfPageEnds', 'Sending to Salon was interrupted.', false)
  expect(await ask('window.takeUserMessages')).toEqual([])
  // Unfinished work is stored together with the unread messages, so the new host finds the message
  // about Hall as an unread one. The one about Salon was withdrawn.
  const restarted = createTestHostWithPage({ root })
  expect(restarted.userMessages.takeUnread()).toEqual(['Sending to Hall was interrupted.'])

  // The first host still has the message in its memory, and hands it out only once the page counts
  // as destroyed.
  Object.assign(window.page!, { destroyed: true })
  expect(userMessages.takeUnread()).toEqual(['Sending to Hall was interrupted.'])
  expect(userMessages.takeUnread()).toEqual([])
})
