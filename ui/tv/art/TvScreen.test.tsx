// @vitest-environment jsdom
import { act, cleanup, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { WindowTv } from '../../window/savedTvs'
import { openTestWindow } from '../../testWindow'
import { TvScreenRoute } from './TvScreen'

const salon: WindowTv = { ip: '10.0.0.1', deviceKey: 'salon', customName: 'Salon' }
const hall: WindowTv = { ip: '10.0.0.2', deviceKey: 'hall', customName: 'Hall' }

beforeEach(() => {
  const observer = class {
    observe() {}
    disconnect() {}
  }
  vi.stubGlobal('ResizeObserver', observer)
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

/** Opens the screen of a TV. The host has connections to this TV and to another one, "hall". */
async function open(tv = salon, art: { content_id: string; display_title?: string }[] = []) {
  let tvKey = tv.deviceKey!
  const opened = openTestWindow(<TvScreenRoute shown={tvKey} />, {
    bridge: {
      tvConnection: {
        getStatus: () => ({ state: 'authorized', ip: tv.ip, tvKey, tvName: 'Salon' }),
        connect: () => ({ success: true }),
      },
      walls: {
        getStatus: () =>
          [tvKey, 'hall'].map((key) => ({ tvKey: key, state: 'authorized', orientation: null })),
      },
      tvArt: { getArtList: () => art as never, getCurrentArt: () => (art[0] ?? null) as never },
      tvArtSettings: {
        getArtmodeStatus: () => null,
        getArtmodeSettings: () => null,
        getSlideshowStatus: () => null,
      },
    },
    prepare: (store) => store.getActions().tvManagement.setSelectedTVs([tv, hall]),
  })
  await act(async () => {})
  const lists = () => (opened.callsTo('tvArt.getArtList') as [WindowTv][]).map(([tv]) => tv.deviceKey)
  /** Does what the host does when a TV that was saved by its address has sent its device id. */
  const replaceKey = (newKey: string) =>
    act(async () => {
      opened.fire('walls.onTvState', { tvKey, state: 'removed' })
      opened.fire('walls.onTvState', { tvKey: newKey, state: 'authorized' })
      tvKey = newKey
      opened.store.getActions().tvManagement.setSelectedTVs([{ ...tv, deviceKey: newKey }, hall])
    })
  return { ...opened, lists, replaceKey }
}

test('when a router swaps the addresses of two TVs, the screen stays with its TV', async () => {
  const { store, lists } = await open()
  const exchanged = [
    { ...salon, ip: hall.ip },
    { ...hall, ip: salon.ip },
  ]
  await act(async () => store.getActions().tvManagement.setSelectedTVs(exchanged))
  expect(screen.getByRole('button', { name: 'Salon' })).toBeTruthy()
  expect(new Set(lists())).toEqual(new Set(['salon']))
})

test('when a TV sends its device id for the first time, its open screen stays connected', async () => {
  const { lists, replaceKey } = await open({ ...salon, deviceKey: 'manual:10.0.0.1' })
  await replaceKey('salon')
  expect(screen.getByLabelText('Connected')).toBeTruthy()
  expect(lists().at(-1)).toBe('salon')
})

test('if the TV is removed elsewhere while its screen is open, the screen says so', async () => {
  const { store } = await open()
  await act(async () => store.getActions().tvManagement.setSelectedTVs([hall]))
  expect(screen.getByText('This TV was removed.')).toBeTruthy()
  expect(screen.queryByRole('button')).toBeNull()
})

test('the art is reloaded after a sync to this TV, but not after a sync to another TV', async () => {
  const { store, lists } = await open()
  const { setActive } = store.getActions().collectionSync
  for (const tvKey of ['hall', 'salon']) {
    const run = { collectionId: 'c', tvKey, updatedAt: 1 }
    await act(async () => setActive({ ...run, state: 'syncing' }))
    expect(lists()).toHaveLength(1)
    await act(async () => setActive({ ...run, state: 'completed' }))
  }
  expect(lists()).toHaveLength(2)
})

test.each([
  ['Harvest Moon', 'CurrentHarvest MoonMY_F0001'],
  ['Uploaded photo', 'CurrentMY_F0001'],
])('the status of a TV that shows the piece "%s" reads "%s"', async (display_title, text) => {
  await open(salon, [{ content_id: 'MY_F0001', display_title }])
  expect(screen.getByText('TV Status').parentElement?.textContent).toContain(text)
})
