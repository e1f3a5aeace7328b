// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { isAnyTvArtChangeUnderWay, runTvArtChange } from './tvArtChangeUnderWay'

test('a change of TV art is under way until the last of several tasks has ended, even if one fails', async () => {
  let finish = () => {}
  const long = runTvArtChange(() => new Promise<void>((resolve) => (finish = resolve)))
  await expect(runTvArtChange(() => Promise.reject(new Error('No')))).rejects.toThrow('No')
  expect(isAnyTvArtChangeUnderWay()).toBe(true)
  finish()
  await long
  expect(isAnyTvArtChangeUnderWay()).toBe(false)
})
