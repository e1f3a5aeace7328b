// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { artworkFromRecord, type ArtworkRecord } from '../../../shared/artwork/artworkRecords'
import type { Artwork } from '../../../shared/artwork'
import type { ContextMenuItem } from '../../../shared/bridge/dialogs'
import type { ArtworkPresence } from '../../../shared/bridge/sending'
import { toCollectionImage } from '../../collections/records/accountImageRecords'
import { openTestWindow } from '../../testWindow'
import { ArtGrid } from './ArtGrid'
import { ArtTile } from './tile/ArtTile'
import { testCollection } from '../../collections/testCollection'

beforeEach(() => {
  class Observer {
    observe() {}
    disconnect() {}
  }
  vi.stubGlobal('ResizeObserver', Observer)
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

const picture = (id: number, more: ArtworkRecord = {}) =>
  artworkFromRecord({
    ...{ id, source: 'met', title: `Picture ${id}`, width: 4, height: 3 },
    ...more,
  })
const tile = (id: number) => screen.getByRole('button', { name: `Picture ${id}` }).parentElement!

test('the menu of a right click is for all selected pictures; on another picture, it selects that one', async () => {
  const menus: ContextMenuItem[][] = []
  const selected = new Set<unknown>([1, 2, 3])
  const onSelect = vi.fn()
  const onBatchAddToCollection = vi.fn()
  const images = [1, 2, 3, 4].map((id) => picture(id))
  openTestWindow(
    <ArtGrid
      images={images}
      getImageUrl={() => '/a.jpg'}
      isSelected={({ id }) => selected.has(id)}
      {...{ onSelect, onAddToCollection: vi.fn(), onBatchAddToCollection }}
    />,
    {
      bridge: {
        contextMenu: { show: (items) => (menus.push(items), 'add-to-collection') },
        tvTracking: { getStatuses: () => [] },
      },
    },
  )
  fireEvent.contextMenu(tile(2))
  await waitFor(() => expect(onBatchAddToCollection).toHaveBeenCalledWith(images.slice(0, 3)))
  expect(menus[0]).toEqual([{ id: 'add-to-collection', label: 'Add 3 Images to Collection…' }])
  expect(onSelect).not.toHaveBeenCalled()

  fireEvent.contextMenu(tile(4), { ctrlKey: true })
  expect(onSelect).toHaveBeenCalledWith({ shiftKey: false, metaKey: false, ctrlKey: false }, images[3])
  await waitFor(() => expect(menus[1]).toEqual([{ id: 'add-to-collection', label: 'Add to Collection…' }]))
})

test('a picture shows which collections and TVs have it, and new results don’t show the marks of earlier ones', async () => {
  const asked: { images: Artwork[]; answer(names: string[]): void }[] = []
  const getStatuses = (images: Artwork[] = []) =>
    new Promise<ArtworkPresence[]>((resolve) => {
      const answer = (names: string[]) =>
        resolve(images.map((_, i) => ({ tvs: names[i] ? [{ tvKey: 'a', name: names[i] }] : [] })) as never)
      asked.push({ images, answer })
    })
  const collections = ['🌊', '🌲', '🌙', '🔥', '🏡'].map((emoji, i) =>
    testCollection({
      ...{ id: `c${i}`, name: `Room ${i}`, emoji, type: 'remote' },
      remoteImages: [toCollectionImage({ id: `row${i}`, image_id: 1, image_source: 'met' })],
    }),
  )
  let show = (_images: Artwork[]) => {}
  function Screen() {
    const [images, setImages] = useState([picture(1), picture(2)])
    show = setImages
    return <ArtGrid images={images} getImageUrl={() => '/a.jpg'} />
  }
  const { fire, place } = openTestWindow(<Screen />, {
    bridge: { tvTracking: { getStatuses } },
    prepare: (store) => store.getActions().userCollections.setCollections(collections),
  })
  const first = within(tile(1))
  expect(first.getAllByRole('button', { name: /^Open Room/ })).toHaveLength(3)
  expect(first.getByRole('img', { name: '2 more collections' }).textContent).toBe('+2')
  expect(within(tile(2)).queryByRole('button', { name: /^Open/ })).toBeNull()

  // The second request is answered first. The late answer to the first request must be ignored.
  await act(() => fire('tvTracking.onChange', { updatedAt: 1 }))
  await act(async () => asked[1]!.answer(['', 'Hallway']))
  await act(async () => asked[0]!.answer(['Attic', 'Attic']))
  expect(within(tile(2)).getByRole('button', { name: 'Hallway' })).toBeTruthy()
  expect(screen.queryByRole('button', { name: 'Attic' })).toBeNull()

  act(() => show([picture(7), picture(8)]))
  expect(screen.queryByRole('button', { name: 'Hallway' })).toBeNull()
  act(() => show([picture(2), picture(1)]))
  expect(within(tile(2)).getByRole('button', { name: 'Hallway' })).toBeTruthy()

  fireEvent.click(within(tile(1)).getByRole('button', { name: 'Open Room 1' }))
  expect(place()).toEqual({ path: '/collections', state: { viewUserCollection: 'c1' } })
})

test('a double-click opens the preview, unless its first click was on something else, such as a closed dialog', async () => {
  const [onPreview, onSelect] = [vi.fn(), vi.fn()]
  openTestWindow(
    <ArtGrid images={[picture(1)]} getImageUrl={() => '/a.jpg'} {...{ onPreview, onSelect }} />,
    { bridge: { tvTracking: { getStatuses: () => [] } } },
  )
  const shown = screen.getByRole('button', { name: 'Picture 1' })
  fireEvent.click(shown, { detail: 2 })
  fireEvent.doubleClick(shown, { detail: 2 })
  expect(onPreview).not.toHaveBeenCalled()
  expect(onSelect).not.toHaveBeenCalled()

  await userEvent.dblClick(shown)
  expect(onPreview).toHaveBeenCalledOnce()
})

test('pictures of two museums with the same id aren’t mixed up when the list changes', () => {
  const [lake, sea, hill] = [picture(1), picture(1, { source: 'aic', title: 'Sea' }), picture(2)]
  let show = (_images: Artwork[]) => {}
  function Screen() {
    const [images, setImages] = useState([lake, sea, hill])
    show = setImages
    return <ArtGrid images={images} getImageUrl={() => '/a.jpg'} />
  }
  openTestWindow(<Screen />, { bridge: { tvTracking: { getStatuses: () => [] } } })
  act(() => show([hill, sea]))
  expect(screen.getAllByRole('button').map((button) => button.ariaLabel)).toEqual(['Picture 2', 'Sea'])
})

test('a picture whose record has the wrong size gets its real shape when it has loaded', async () => {
  const images = [picture(1), picture(2), picture(2, { title: 'Twin' })]
  const sizes = [
    [400, 310],
    [400, 400],
    [400, 100],
  ]
  openTestWindow(<ArtGrid images={images} getImageUrl={({ title }) => `/${title}.jpg`} />, {
    bridge: { tvTracking: { getStatuses: () => [] } },
  })
  const loaded = [...document.querySelectorAll('img')]
  loaded.forEach((img, place) => {
    const [naturalWidth, naturalHeight] = sizes[place]!
    fireEvent.load(
      Object.defineProperties(img, {
        naturalWidth: { value: naturalWidth },
        naturalHeight: { value: naturalHeight },
        decode: { value: async () => {} },
      }),
    )
  })
  const shapes = () => loaded.map((img) => Number.parseFloat(img.parentElement!.style.aspectRatio))
  await waitFor(() => expect(shapes()).toEqual([4 / 3, 1, 4]))
})

const recipe = { recipeVersion: 1, orientationMode: 'landscape' } as const
test.each<[string, ArtworkRecord, string]>([
  ['in its large size', {}, '/large.jpg'],
  ['in its mat, which only the thumbnail shows', { recipe }, '/thumb.jpg'],
  ['from its rendered file', { recipe, localPath: '/a.jpg' }, '/large.jpg'],
])('a large tile shows a picture %s', (_, more, address) => {
  const image = picture(1, { ...more, urls: { thumb: '/thumb.jpg', regular: '/large.jpg' } })
  const nothing = { selected: false, note: null, badges: [], tvs: [], isDownloaded: false, actions: {} }
  openTestWindow(<ArtTile {...nothing} isLarge id="1" aspect={1} image={image} url="/thumb.jpg" />)
  expect([...document.querySelectorAll('img')].at(-1)!.getAttribute('src')).toBe(address)
})
