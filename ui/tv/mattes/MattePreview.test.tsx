// @vitest-environment jsdom
import { act, cleanup, render } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { FALLBACK_MATTE_TYPES } from './mattes'
import { MattePreview } from './MattePreview'

afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

/** Replaces images by fakes of 3000 × 2000 pixels that load when the test says so. */
function stubPictures() {
  const loads: (() => void)[] = []
  vi.stubGlobal(
    'Image',
    class {
      naturalWidth = 3000
      naturalHeight = 2000
      set onload(load: () => void) {
        loads.push(load)
      }
    },
  )
  return loads
}

test('a picture is measured once for all mattes that show it', async () => {
  const loads = stubPictures()
  const { container } = render(
    FALLBACK_MATTE_TYPES.map(({ matte_type: type }) => (
      <MattePreview key={type} matteType={type} artworkSrc="data:sea" />
    )),
  )
  // Before the picture has loaded, only the three openings of the matte "squares" are empty: each of them shows its own
  // crop, which depends on the picture's size.
  expect(container.querySelectorAll('img')).toHaveLength(12)
  await act(async () => loads.forEach((load) => load()))
  expect(loads).toHaveLength(1)
  expect(container.querySelectorAll('img')).toHaveLength(15)
})

test.each([
  [null, 'rgb(232, 230, 231)'],
  [' #27354A ', 'rgb(39, 53, 74)'],
  ['navy', 'rgb(232, 230, 231)'],
  [{ R: 300, G: '12', B: 'x' }, 'rgb(255, 12, 128)'],
])('the colour %j of a matte is drawn as %s', (matteColor, color) => {
  stubPictures()
  const { container } = render(<MattePreview matteColor={matteColor} showBezel={false} />)
  expect(container.querySelector<HTMLElement>('[style*=aspect-ratio]')!.style.backgroundColor).toBe(color)
})
