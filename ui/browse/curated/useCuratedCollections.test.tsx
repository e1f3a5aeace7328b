// @vitest-environment jsdom
import { act, cleanup, renderHook, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { featuredCollectionsApi } from '../../window/clients/featuredCollectionsApi'
import { useCuratedCollections } from './useCuratedCollections'

const open = () => renderHook(() => useCuratedCollections())

afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

test('the list is requested only once, and stays visible when a refresh fails', async () => {
  const autumn = { id: 'autumn', name: 'Autumn' }
  const list = vi
    .spyOn(featuredCollectionsApi, 'getFeaturedCollections')
    .mockResolvedValue({ collections: [autumn] })
  const first = open()
  expect(first.result.current.loading).toBe(true)
  await waitFor(() => expect(first.result.current.collections).toEqual([autumn]))
  first.unmount()

  const { result } = open()
  expect(result.current).toMatchObject({ collections: [autumn], loading: false })
  expect(list).toHaveBeenCalledTimes(1)
  list.mockRejectedValue(new Error('Offline'))
  await act(() => result.current.refresh())
  expect(result.current).toMatchObject({ collections: [autumn], loading: false, error: 'Offline' })
})

test('another collection starts without pictures, and ignores a late answer for the previous one', async () => {
  vi.spyOn(featuredCollectionsApi, 'getFeaturedCollections').mockResolvedValue([])
  const answers: Record<string, (body: unknown) => void> = {}
  vi.spyOn(featuredCollectionsApi, 'getCollectionImages').mockImplementation(
    (id) => new Promise((resolve) => (answers[id] = resolve)),
  )
  const { result } = open()
  const show = (id: string) => act(async () => void result.current.fetchCollectionImages(id))
  await show('sea')
  await act(async () => answers.sea!({ images: [{ id: 1 }] }))
  expect(result.current.collectionImages).toMatchObject([{ id: 1 }])

  await show('woods')
  await show('hills')
  expect(result.current).toMatchObject({ collectionImages: [], loadingImages: true })
  await act(async () => answers.hills!([{ id: 3 }]))
  await act(async () => answers.woods!([{ id: 2 }]))
  expect(result.current).toMatchObject({ collectionImages: [{ id: 3 }], loadingImages: false })
})
