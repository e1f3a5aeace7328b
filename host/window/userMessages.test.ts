import { expect, test } from 'vitest'
import { createTestHostWithPage } from '../bridge/testHostWindow'
import { testFolder } from '../storage/testFolder'

test('the user reads each message once, also after a restart, and with the present names of the TVs', async () => {
  const root = testFolder()
  const before = createTestHostWithPage({ root })
  const { userMessages, settings, tvDataStores, heard } = before
  const hall = { ip: '192.168.77.21', name: 'Frame' }
  await settings.updateTvPreferences({
    selectedTVs: [{ ...hall, deviceKey: 'manual:192.168.77.21' }, { deviceKey: 'attic' }],
  })
  userMessages.tell({ aboutTv: 'manual:192.168.77.21', text: '{tv} is nearly full.' })
  userMessages.tell({ aboutTv: 'attic', text: '{tv} is nearly full.' })
  userMessages.tell({ aboutTv: false, text: 'The disk is nearly full.' })
  userMessages.tell({ aboutTv: false, text: 'The disk is nearly full.' })
  expect(heard('window.onUserMessage')).toHaveLength(4)

  await tvDataStores.changeTvKey('manual:192.168.77.21', 'hall')
  await settings.updateTvPreferences({ selectedTVs: [{ ...hall, deviceKey: 'hall', customName: 'Hall $&' }] })

  const { ask } = createTestHostWithPage({ root })
  const texts = ['Hall $& is nearly full.', 'The disk is nearly full.']
  expect(await ask('window.takeUserMessages')).toEqual(texts)
  expect(await ask('window.takeUserMessages')).toEqual([])
  expect(await createTestHostWithPage({ root }).ask('window.takeUserMessages')).toEqual([])
})
