import { expect, test } from 'vitest'
import { PictureTurns } from './pictureTurns'

test('pictures of background work leave room for others, and wait until nobody else does', async () => {
  const turns = new PictureTurns(4, 60_000)
  const started: string[] = []
  const end = new Map<string, () => void>()
  const begin = (name: string, isBackground: boolean) =>
    void turns.run(isBackground, () => {
      started.push(name)
      return new Promise<void>((resolve) => end.set(name, resolve))
    })
  const soon = () => new Promise((resolve) => setImmediate(resolve))

  for (const name of ['night 1', 'night 2', 'night 3']) begin(name, true)
  for (const name of ['photo 1', 'photo 2', 'photo 3']) begin(name, false)
  await soon()
  expect(started).toEqual(['night 1', 'night 2', 'photo 1', 'photo 2'])
  end.get('night 1')!()
  await soon()
  expect(started.at(-1)).toBe('photo 3')
  end.get('photo 1')!()
  await soon()
  expect(started.at(-1)).toBe('night 3')
})
