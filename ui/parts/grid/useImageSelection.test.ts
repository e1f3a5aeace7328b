// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'
import type { Artwork } from '../../../shared/artwork'
import { useImageSelection } from './useImageSelection'

const list = ['sea', 20, 'sky', 3, 'hill'].map((id) => ({ id }))
const [sea, twenty, sky, three, hill] = list as [Item, Item, Item, Item, Item]
type Item = (typeof list)[number]

function grid() {
  const { result } = renderHook(() => useImageSelection<Item>())
  return {
    selection: () => result.current,
    does: (action: (selection: typeof result.current) => void) => act(() => action(result.current)),
    ids: () => result.current.getSelectedArray().map(({ id }) => id),
  }
}

test('a Shift-click adds the range from the last clicked picture to the selection', async () => {
  const { does, ids } = grid()
  await does(({ selectRange }) => selectRange(three, list))
  expect(ids()).toEqual([3])
  await does(({ selectRange }) => selectRange(twenty, list))
  expect(ids()).toEqual([3, 20, 'sky'])

  await does(({ selectSingle }) => selectSingle(sea))
  await does(({ toggleSelection }) => toggleSelection(hill))
  await does(({ selectRange }) => selectRange(three, list))
  expect(ids()).toEqual([3, 'sea', 'hill'])
  await does(({ toggleSelection }) => toggleSelection(sea))
  await does(({ selectRange }) => selectRange(sky, list))
  expect(ids()).toEqual([3, 20, 'hill', 'sea', 'sky'])
  await does(({ selectRange }) => selectRange({ id: 'elsewhere' }, list))
  expect(ids()).toHaveLength(5)
})

test('in another list a range still starts at the same picture, or at the clicked one if that is missing', async () => {
  const { does, ids } = grid()
  await does(({ selectSingle }) => selectSingle(sky))
  await does(({ selectRange }) => selectRange(hill, [hill, sky, sea]))
  expect(ids()).toEqual(['sky', 'hill'])
  await does(({ selectSingle }) => selectSingle(hill))
  await does(({ selectRange }) => selectRange(three, [sea, twenty, three]))
  expect(ids()).toEqual([3, 'hill'])
})

test('a drag rectangle deselects the pictures that it leaves, and no others', async () => {
  const { does, ids, selection } = grid()
  await does(({ selectSingle }) => selectSingle(sky))
  await does(({ handleDragSelect }) => handleDragSelect(['hill', '20', 'unknown'], [], list))
  expect(ids()).toEqual([20, 'sky', 'hill'])
  await does(({ handleDragSelect }) => handleDragSelect([], ['20', 'sea'], list))
  expect(ids()).toEqual(['sky', 'hill'])

  await does(({ resetSelection }) => resetSelection())
  const { selectedImages } = selection()
  await does(({ resetSelection }) => resetSelection())
  expect(selection().selectedImages).toBe(selectedImages)
  expect(selection()).toMatchObject({ selectedCount: 0 })
})

test('works of two museums with the same number are selected separately', async () => {
  const { result } = renderHook(() => useImageSelection<Pick<Artwork, 'id' | 'source'>>())
  const [met, cleveland] = [
    { id: '42', source: 'met' },
    { id: '42', source: 'cleveland' },
  ]
  await act(() => result.current.selectSingle(met))
  expect(result.current.isSelected(cleveland)).toBe(false)
  await act(() => result.current.selectRange(cleveland, [met, cleveland]))
  expect(result.current.getSelectedArray()).toMatchObject([met, cleveland])
})
