import { afterEach, expect, test, vi } from 'vitest'
import { createTestHostWithPage } from './testHostWindow'

afterEach(() => {
  vi.restoreAllMocks()
})

test('a setting that can’t be saved causes an error, and nothing else changes', async () => {
  const { storage, desktop, settings, ask } = createTestHostWithPage({
    loginItem: { openAtLogin: false },
  })
  vi.spyOn(storage, 'atomicWrite').mockResolvedValue(false)
  const refusal = "Orvella couldn't save your settings. Try again."
  await expect(
    ask('settings.updateTvPreferences', { selectedTVs: [{ ip: '192.168.77.21' }] }),
  ).rejects.toThrow(refusal)
  await expect(ask('startup.updateSettings', { launchAtLogin: true })).rejects.toThrow(refusal)
  expect(desktop.callsTo('setOpenAtLogin')).toEqual([])
  expect((await settings.getSettings()).tv.selectedTVs).toEqual([])
})

test('a TV that was stored meanwhile stays when a page that doesn’t know it changes its list', async () => {
  const { settings, ask } = createTestHostWithPage()
  const [hall, den, attic] = ['hall', 'den', 'attic'].map((deviceKey) => ({ deviceKey, name: deviceKey }))
  await ask('settings.updateTvPreferences', { selectedTVs: [hall, den, { ...attic, customName: 'New' }] })
  await ask('settings.updateTvPreferences', { selectedTVs: [{ ...hall, customName: 'Salon' }] }, [hall, den])
  const { selectedTVs } = (await settings.getSettings()).tv
  expect(selectedTVs.map(({ customName }) => customName)).toEqual(['Salon', 'New'])
})
