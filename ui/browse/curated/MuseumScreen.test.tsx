// @vitest-environment jsdom
import { cleanup, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { unsplashApi } from '../../window/clients/unsplashApi'
import { openTestWindow } from '../../testWindow'
import { unsplashMuseums } from './museums'
import { MuseumScreen } from './MuseumScreen'

globalThis.ResizeObserver ??= class {
  observe() {}
  unobserve() {}
  disconnect() {}
}
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

test('a museum shows all its pages, also if its profile can’t be loaded', async () => {
  vi.spyOn(unsplashApi, 'getPhotographer').mockRejectedValue(new Error('Offline'))
  const pages = vi
    .spyOn(unsplashApi, 'getCollectionPhotos')
    .mockImplementation(async (_museum, page) => ({ images: page! < 3 ? [{ id: `work ${page}` }] : [] }))
  openTestWindow(
    <main className="main-content">
      <MuseumScreen museum={unsplashMuseums[0]!} />
    </main>,
  )
  await waitFor(() => expect(pages).toHaveBeenCalledTimes(3))
  expect(screen.queryByText('Could not load museum profile.')).toBeNull()
})
