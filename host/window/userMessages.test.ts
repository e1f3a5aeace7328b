import { expect, test } from 'vitest'
import { createTestHostWithPage } from '../bridge/testHostWindow'
import { testFolder } from '../storage/testFolder'
import { eventually } from '../../script/eventually'

test('the user reads each message of the host once, also after a restart', async () => {
  const root = testFolder()
  const { userMessages } = createTestHostWithPage({ root })
  userMessages.tell('The hall keeps restarting.')
  userMessages.tell('The hall keeps restarting.')
  await eventually(async () =>
    expect(await createTestHostWithPage({ root }).ask('window.takeUserMessages')).toEqual([
      'The hall keeps restarting.',
    ]),
  )
  await eventually(async () =>
    expect(await createTestHostWithPage({ root }).ask('window.takeUserMessages')).toEqual([]),
  )
})
