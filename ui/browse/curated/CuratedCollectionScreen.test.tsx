// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { featuredCollectionsApi } from '../../window/clients/featuredCollectionsApi'
import { openTestWindow } from '../../testWindow'
import { CuratedCollectionScreen } from './CuratedCollectionScreen'

globalThis.ResizeObserver ??= class {
  observe() {}
  unobserve() {}
  disconnect() {}
}
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

test("a collection that couldn't be loaded isn't shown as empty", async () => {
  vi.spyOn(featuredCollectionsApi, 'getFeaturedCollections').mockResolvedValue([])
  const read = vi
    .spyOn(featuredCollectionsApi, 'getCollectionImages')
    .mockRejectedValueOnce(new Error('Offline'))
  openTestWindow(<CuratedCollectionScreen collection={{ id: 'sea', name: 'By the sea' }} />)
  const again = await screen.findByText('Try Again')
  expect(screen.queryByText('No images in this collection yet.')).toBeNull()

  read.mockResolvedValue([])
  fireEvent.click(again)
  await screen.findByText('No images in this collection yet.')
})
