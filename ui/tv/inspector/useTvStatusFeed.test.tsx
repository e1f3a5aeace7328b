// @vitest-environment jsdom
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { createFakeBridge } from '../../../shared/bridge/fake'
import { installTestBridge } from '../../bridge'
import { useTvStatusFeed } from './useTvStatusFeed'

// Unmounts the hook, so that its timer and listeners don't reach into the next test.
afterEach(cleanup)

test('a screen follows the Art Mode of its own TV only', async () => {
  const { bridge, fire } = createFakeBridge({
    tvArtSettings: {
      getArtmodeStatus: ({ ip }) => ({ value: ip === '10.0.0.1' ? 'on' : 'off' }),
      getArtmodeSettings: () => null,
      getSlideshowStatus: () => null,
    },
  })
  installTestBridge(bridge)
  // Created once, outside the hook's callback: the effect depends on this object's identity, and a
  // new one per render would restart it and clear the status.
  const tv = { ip: '10.0.0.1' }
  const { result } = renderHook(() => useTvStatusFeed(tv, { isUsable: true, areSettingsOpen: false }))
  // Lets the promises of the first questions settle, so that their answers are in the state.
  await act(async () => {})
  const tell = (tvIp: string, value: string) =>
    act(() => fire('tvArtSettings.onArtmodeStatusChange', { tvIp, value, updatedAt: 1 }))
  // The other TV's 'off' has to be ignored, so the 'on' that was read at the start remains.
  tell('10.0.0.2', 'off')
  expect(result.current.artmodeStatus).toMatchObject({ value: 'on' })
  tell('10.0.0.1', 'off')
  expect(result.current.artmodeStatus).toMatchObject({ value: 'off' })
})

test('while a TV doesn’t answer, its last status stays', async () => {
  let isSilent = false
  const unlessSilent = <Answer,>(answer: Answer) => (isSilent ? null : answer)
  const { bridge } = createFakeBridge({
    tvArtSettings: {
      getArtmodeStatus: () => unlessSilent({ value: 'on' }),
      getArtmodeSettings: () => unlessSilent({ color_temperature: '2' }),
      getSlideshowStatus: () => unlessSilent({ value: '15' }),
    },
  })
  installTestBridge(bridge)
  const tv = { ip: '10.0.0.1' }
  const { result } = renderHook(() => useTvStatusFeed(tv, { isUsable: true, areSettingsOpen: false }))
  await act(async () => {})
  const before = result.current
  // Shows that answers had arrived. Otherwise the comparison at the end could hold with nulls
  // alone.
  expect(before.slideshowStatus).toEqual({ value: '15' })
  isSilent = true
  // The event makes the hook ask again at once, without waiting for its interval of 30 seconds.
  // This time each answer is null.
  await act(async () => void document.dispatchEvent(new Event('visibilitychange')))
  expect(result.current).toEqual(before)
})
