import { expect, test } from 'vitest'
import { PixelBudget } from './pixelBudget'

test.each([
  [[12, 12, 12, 12, 12], 4],
  [[24, 24, 24], 2],
  [[48, 48], 1],
  [[100, 100], 1],
  [[12, 100, 12, 12, 12, 12], 4],
])('with pictures of %j megapixels, at most %i are processed at the same time', async (pictures, most) => {
  const pixelBudget = new PixelBudget(50)
  const begun: number[] = []
  let underWay = 0
  let seen = 0
  const work = (pixels: number) => async () => {
    begun.push(pixels)
    seen = Math.max(seen, ++underWay)
    await new Promise((resolve) => setTimeout(resolve, 5))
    underWay -= 1
    if (pixels === 24) throw new Error('A damaged one makes room, too')
  }
  await Promise.allSettled(pictures.map((pixels) => pixelBudget.runWhenItFits(pixels, work(pixels))))
  expect(seen).toBe(most)
  expect(begun).toEqual(pictures)
})
