// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { StoreProvider } from 'easy-peasy'
import { afterEach, expect, onTestFinished, test } from 'vitest'
import { createFakeBridge, type FakeAnswers } from '../../../shared/bridge/fake'
import type { AppSettings } from '../../../shared/bridge/settings'
import type { DiscoveredTv } from '../../../shared/bridge/tv'
import { installTestBridge } from '../../bridge'
import { createAppStore } from '../../appStore'
import { AddTvModal } from './AddTvModal'

const found = (ip: string, name: string, isFrame = true) =>
  ({ ip, name, modelName: null, deviceInfo: { id: `id of ${ip}`, isFrame } }) as DiscoveredTv

function open(tvDiscovery: FakeAnswers['tvDiscovery'], saved: DiscoveredTv[] = []) {
  const settings: FakeAnswers['settings'] = {
    get: () => ({ tv: { selectedTVs: saved, primaryTvKey: null } }) as unknown as AppSettings,
    updateTvPreferences: () => ({}) as AppSettings,
  }
  const fake = createFakeBridge({ tvDiscovery, settings })
  installTestBridge(fake.bridge)
  const store = createAppStore()
  store.getActions().tvManagement.setSelectedTVs(saved)
  const dialog = (isOpen: boolean) => (
    <StoreProvider store={store}>
      <AddTvModal isOpen={isOpen} onClose={() => {}} />
    </StoreProvider>
  )
  const { rerender } = render(dialog(true))
  return { ...fake, store, show: (isOpen: boolean) => rerender(dialog(isOpen)) }
}

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
const type = (label: string, text: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value: text } })
const lookUp = (address: string) => {
  fireEvent.click(screen.getByLabelText('Manual IP'))
  type('IP Address', address)
}

afterEach(() => {
  cleanup()
  localStorage.clear()
})

test('a found TV can be named and saved, and the list then marks it as added', async () => {
  let finish = (_tvs: DiscoveredTv[]) => {}
  const { fire, store } = open({ startScan: () => new Promise((resolve) => (finish = resolve)) })
  press('Scan Network')
  act(() => {
    fire('tvDiscovery.onTvFound', found('10.0.0.1', 'Hallway'))
    fire('tvDiscovery.onTvFound', found('10.0.0.1', 'Hallway'))
    fire('tvDiscovery.onScanProgress', { scanned: 120, total: 254, found: 1 })
  })
  expect(screen.getByText('Scanned 120/254 (1 found)')).toBeTruthy()
  finish([found('10.0.0.2', 'Kitchen')])
  await screen.findByText('Kitchen')

  press('Select Hallway')
  const field = await screen.findByLabelText<HTMLInputElement>('TV Name')
  expect(field.value).toBe('Hallway')
  type('TV Name', '  By the stairs ')
  fireEvent.keyDown(field, { key: 'Enter' })
  expect(await screen.findByText('Added')).toBeTruthy()
  expect(screen.getByRole('button', { name: 'Select Kitchen' })).toBeTruthy()
  await waitFor(() => {
    expect(store.getState().tvManagement.selectedTVs).toMatchObject([
      { ip: '10.0.0.1', customName: 'By the stairs', deviceKey: 'id of 10.0.0.1' },
    ])
  })
  expect(store.getState().primaryTvKey.value).toBeNull()
})

test.each([
  [() => ({ supported: false, reason: 'no-answer' }) as const, /^Kitchen didn't answer\. If it asked/],
  [() => ({ supported: false, reason: 'no-art-answer' }) as const, /^Kitchen doesn't have Art Mode/],
  [
    () => {
      throw new Error('Gone')
    },
    /^Couldn't check this TV for Art Mode/,
  ],
])('a TV without confirmed Art Mode can not be added', async (checkArtMode, sentence) => {
  open({ startScan: () => [found('10.0.0.2', 'Kitchen', false)], checkArtMode })
  press('Scan Network')
  await screen.findByText('Kitchen')
  press('Select Kitchen')
  expect(await screen.findByText(sentence)).toBeTruthy()
  expect(screen.queryByLabelText('TV Name')).toBeNull()
})

test('commas in a typed address become dots, and an address without a TV stays in the field', async () => {
  const hallway = found('10.0.0.1', 'Hallway')
  const { callsTo } = open({ discoverByIP: (ip) => (ip === hallway.ip ? hallway : null) }, [hallway])
  lookUp('192.168.1.256')
  expect(screen.getByText(/^"256" is invalid/)).toBeTruthy()
  expect(screen.getByRole('button', { name: 'Connect' })).toHaveProperty('disabled', true)

  type('IP Address', '192,168,1,5')
  press('Connect')
  expect(await screen.findByText(/^Could not find a Samsung TV/)).toBeTruthy()
  expect(screen.getByLabelText<HTMLInputElement>('IP Address').value).toBe('192.168.1.5')
  expect(callsTo('tvDiscovery.discoverByIP')).toEqual([['192.168.1.5']])

  type('IP Address', '10.0.0.1')
  press('Connect')
  expect(await screen.findByText('A TV with IP 10.0.0.1 already exists: Hallway')).toBeTruthy()
})

test('the next dialog ignores a lookup that was started in the previous one', async () => {
  let answer = (_tv: DiscoveredTv | null) => {}
  const { show } = open({ discoverByIP: () => new Promise((resolve) => (answer = resolve)) })
  lookUp('10.0.0.9')
  press('Connect')
  show(false)
  show(true)
  await act(async () => answer(found('10.0.0.9', 'Late')))
  expect(screen.queryByLabelText('TV Name')).toBeNull()
  expect(screen.getByRole('button', { name: 'Scan Network' })).toBeTruthy()
})

test('a lookup that ends late does not replace the TV that the user has chosen meanwhile', async () => {
  let answer = (_tv: DiscoveredTv | null) => {}
  open({
    startScan: () => [found('10.0.0.1', 'Hallway')],
    discoverByIP: () => new Promise((resolve) => (answer = resolve)),
  })
  press('Scan Network')
  await screen.findByText('Hallway')
  lookUp('10.0.0.9')
  press('Connect')
  fireEvent.click(screen.getByLabelText('Scan Network'))
  press('Select Hallway')
  const field = await screen.findByLabelText<HTMLInputElement>('TV Name')
  type('TV Name', 'By the stairs')
  await act(async () => answer(found('10.0.0.9', 'Late')))
  expect(field.value).toBe('By the stairs')
  expect(screen.getByText(/^Found Hallway at 10\.0\.0\.1/)).toBeTruthy()
})

test('after a scan without result, a Mac’s user is told about the permission', async () => {
  window.hostValues = { platform: 'darwin' } as never
  onTestFinished(() => void delete window.hostValues)
  const { fire } = open({ startScan: () => [] })
  expect(screen.queryByText(/Local Network/)).toBeNull()
  press('Scan Network')
  act(() => fire('tvDiscovery.onScanProgress', { scanned: 254, total: 254, found: 0 }))
  expect(await screen.findByText(/Privacy & Security > Local Network/)).toBeTruthy()
})
