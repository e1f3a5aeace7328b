import { expect, test } from 'vitest'
import { createTestHostWithPage } from './testHostWindow'

test('start-up settings follow the system’s login item, and accept only booleans', async () => {
  const { desktop, ask } = createTestHostWithPage({
    loginItem: { openAtLogin: true, wasOpenedAtLogin: true },
  })
  expect(await ask('startup.getSettings')).toEqual({
    launchAtLogin: true,
    startHidden: true,
    wasOpenedAtLogin: true,
    wasOpenedAsHidden: false,
  })
  expect(await ask('startup.updateSettings', { launchAtLogin: true, startHidden: 'no' })).toEqual({
    launchAtLogin: true,
    startHidden: true,
  })
  expect(desktop.callsTo('setOpenAtLogin')).toEqual([[true]])
})
