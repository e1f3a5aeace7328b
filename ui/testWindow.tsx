import { render } from '@testing-library/react'
import { StoreProvider } from 'easy-peasy'
import type { ReactNode } from 'react'
import { MemoryRouter, useLocation, type InitialEntry, type Location } from 'react-router'
import { createFakeBridge, type FakeAnswers } from '../shared/bridge/fake'
import { installTestBridge } from './bridge'
import { ignoreKeysOfInputMethods } from './window/ignoreKeysOfInputMethods'
import { ignoreStrayDoubleClicks } from './window/ignoreStrayDoubleClicks'
import { deleteStoredHistoryAndWork } from './window/history/storedHistory'
import { PlaceProvider } from './window/history/navigation'
import { createAppStore } from './appStore'

interface TestWindow {
  bridge?: FakeAnswers
  at?: InitialEntry
  /** Changes the store before the first rendering. */
  prepare?(store: ReturnType<typeof createAppStore>): void
}

/**
 * Renders a part of the window with its own store, router and fake host. Deletes the unfinished work that earlier
 * windows have stored.
 */
export function openTestWindow(part: ReactNode, { bridge, at = '/', prepare }: TestWindow = {}) {
  deleteStoredHistoryAndWork()
  ignoreStrayDoubleClicks()
  ignoreKeysOfInputMethods()
  const fake = createFakeBridge(bridge)
  installTestBridge(fake.bridge)
  const store = createAppStore()
  prepare?.(store)
  let place: Location
  const Place = () => {
    place = useLocation()
    return null
  }
  render(
    <StoreProvider store={store}>
      <MemoryRouter initialEntries={[at]}>
        <Place />
        <PlaceProvider>{part}</PlaceProvider>
      </MemoryRouter>
    </StoreProvider>,
  )
  return { ...fake, store, place: () => ({ path: place.pathname, state: place.state as unknown }) }
}
