// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { isTvArtChangeUnderWay, withTvArtChangeUnderWay } from './tvArtChangeUnderWay'

test('a change of TV art is under way until the last of several tasks has ended, even if one fails', async () => {
  let finish = () => {}
  const long = withTvArtChangeUnderWay(() => new Promise<void>((resolve) => (finish = resolve)))
  await expect(withTvArtChangeUnderWay(() => Promise.reject(new Error('No')))).rejects.toThrow('No')
  expect(isTvArtChangeUnderWay()).toBe(true)
  finish()
  await long
  expect(isTvArtChangeUnderWay()).toBe(false)
})
