// @vitest-environment jsdom
import { cleanup, renderHook, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { artworkFromRecord } from '../../../../shared/artwork/artworkRecords'
import type { Artwork } from '../../../../shared/artwork'
import { createFakeBridge } from '../../../../shared/bridge/fake'
import { installTestBridge } from '../../../bridge'
import { usePicturePreview } from './usePicturePreview'

/** An image element that loads immediately. */
class LoadedImage {
  naturalWidth = 4
  naturalHeight = 3
  onload: (() => void) | null = null
  set src(_: string) {
    queueMicrotask(() => this.onload?.())
  }
}

beforeEach(() => void vi.stubGlobal('Image', LoadedImage))
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

const file = 'local-file://%2Fphotos%2Fa.webp'
const copy = '/local-file/%2Fphotos%2Fa.webp?width=1920'
const photo = (thumb: string) =>
  artworkFromRecord({
    id: 1,
    isLocal: true,
    localPath: '/photos/a.webp',
    urls: { regular: file, thumb },
  })

test.each([
  [
    'a file that browsers show correctly is loaded unchanged',
    false,
    photo(file),
    { src: file, smallSrc: null },
  ],
  [
    'a file that browsers can’t show correctly is replaced by a copy',
    true,
    photo(file),
    { src: copy, smallSrc: null },
  ],
  [
    'a small preview is also available until the copy has loaded',
    true,
    photo('data:a'),
    { src: copy, smallSrc: 'data:a' },
  ],
  [
    'the thumbnail of a picture from another computer isn’t used, because it shows the mat',
    false,
    artworkFromRecord({
      id: 4,
      urls: { regular: 'whole.jpg', thumb: 'in-mat.jpg' },
      recipe: { recipeVersion: 1, orientationMode: 'landscape' },
    }),
    { src: 'whole.jpg', smallSrc: null },
  ],
])('%s', async (_name, needsCopy, image, shown) => {
  installTestBridge(
    createFakeBridge({ image: { getDimensions: () => ({ width: 4, height: 3, needsCopy }) } }).bridge,
  )
  const { result } = renderHook(() => usePicturePreview(image, 'landscape'))
  await waitFor(() => expect(result.current).toMatchObject(shown))
})

test('an artwork of which no picture can be loaded is reported, until another one is opened', async () => {
  vi.stubGlobal(
    'Image',
    class extends LoadedImage {
      onerror: (() => void) | null = null
      override set src(address: string) {
        queueMicrotask(() => (address.includes('lost') ? this.onerror?.() : this.onload?.()))
      }
    },
  )
  const { result, rerender } = renderHook((image: Artwork) => usePicturePreview(image, 'landscape'), {
    initialProps: artworkFromRecord({
      id: 2,
      urls: { regular: 'lost.jpg', thumb: 'lost-small.jpg' },
    }),
  })
  await waitFor(() => expect(result.current).toMatchObject({ hasFailed: true, size: null }))
  rerender(artworkFromRecord({ id: 3, urls: { regular: 'lost.jpg', thumb: 'small.jpg' } }))
  await waitFor(() => expect(result.current).toMatchObject({ hasFailed: false, smallSrc: 'small.jpg' }))
})
