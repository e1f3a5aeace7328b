import { expect, test, vi } from 'vitest'
import { PictureQueue, TrialEnded } from './pictureQueue'

test('pictures of background work leave room for others, and wait until nobody else does', async () => {
  const queue = new PictureQueue(4, 60_000)
  const started: string[] = []
  const end = new Map<string, () => void>()
  const begin = (name: string, isBackground: boolean) =>
    void queue.runInTurn(isBackground, () => {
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

test('a photo waits for none of many slow pictures, and each of these is finished in the end', async () => {
  const queue = new PictureQueue(2, 1)
  const begun: string[] = []
  const end = new Map<string, () => void>()
  const begin = (name: string) =>
    queue.runInTurn(false, (isTrial) => {
      begun.push(isTrial ? `${name}, on trial` : name)
      return new Promise<void>((resolve, reject) =>
        end.set(name, isTrial && name !== 'photo' ? () => reject(new TrialEnded()) : resolve),
      )
    })

  const scans = ['scan 1', 'scan 2', 'scan 3', 'scan 4'].map(begin)
  await vi.waitFor(() => expect(begun.at(-1)).toBe('scan 4, on trial'))
  const photo = begin('photo')
  end.get('scan 4')!()
  await vi.waitFor(() => expect(begun.at(-1)).toBe('photo, on trial'))
  end.get('photo')!()
  await photo
  end.get('scan 1')!()
  await vi.waitFor(() => expect(begun.at(-1)).toBe('scan 4'))
  for (const stop of end.values()) stop()
  await Promise.all(scans)
})
