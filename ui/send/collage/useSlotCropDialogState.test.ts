// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'
import { createFakeBridge } from '../../../shared/bridge/fake'
import { installTestBridge } from '../../bridge'
import { placePhoto } from './state/collage'
import { trayPhotoFromFile } from './state/collagePictures'
import { initialCollageEditorState } from './state/initialCollageEditorState'
import type { CollageActions } from './state/useCollageActions'
import { useSlotCropDialogState } from './useSlotCropDialogState'

test('the crop dialog stays closed if another photo is put into the slot before the dialog can open', async () => {
  installTestBridge(
    createFakeBridge({ image: { getDimensions: () => ({ width: 4000, height: 3000 }) } }).bridge,
  )
  const lake = trayPhotoFromFile('/lake.jpg')
  const before = initialCollageEditorState({ images: [trayPhotoFromFile('/sea.jpg')] }, 'landscape').collage
  // The hook gets an empty actions object, because this test opens the dialog but does not apply a
  // crop.
  const { result, rerender } = renderHook(
    (collage) => useSlotCropDialogState(collage, 'landscape', {} as CollageActions),
    { initialProps: before },
  )
  // The promise is kept instead of awaited here, so that the slot can change while `open` is still
  // waiting for the size of sea.jpg.
  const opening = result.current.open(0)
  // The rerender updates the hook's `latest` ref, so the second lookup in `open` finds lake.jpg
  // and returns early.
  rerender(placePhoto(before, lake, 0))
  await act(() => opening)
  expect(result.current.cropped).toBeNull()

  // Both lookups now find lake.jpg, so the dialog opens.
  await act(() => result.current.open(0))
  expect(result.current.cropped?.photo).toBe(lake)
})
