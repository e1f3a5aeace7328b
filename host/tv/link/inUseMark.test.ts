import { setImmediate as turn } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { InUseMark, type UseOptions } from './inUseMark'

vi.spyOn(console, 'log').mockImplementation(() => {})

function start() {
  const mark = new InUseMark(() => {})
  const begun: string[] = []
  /** Answers how to end it. */
  const begin = (name: string, options?: UseOptions, inside?: () => unknown) => {
    let end = () => {}
    const ended = new Promise<void>((resolve) => (end = resolve))
    const work = async () => {
      begun.push(name)
      await inside?.()
      await ended
    }
    void mark.whileInUse(name, work, options)
    return end
  }
  return { mark, begun, begin }
}

test('those who wait come one at a time, in their order', async () => {
  const { begun, begin } = start()
  const end = begin('mats')
  const endNext = begin('first', { waitsAs: 'host' })
  begin('second', { waitsAs: 'person' })
  await turn()
  expect(begun).toEqual(['mats'])
  end()
  await turn()
  expect(begun).toEqual(['mats', 'first'])
  endNext()
  await turn()
  expect(begun).toEqual(['mats', 'first', 'second'])
})

test('a sync gives way to a person, with its uploads and with the automation around it', async () => {
  const { mark, begun, begin } = start()
  const endMats = begin('mats')
  begin('automation', {}, () =>
    mark.whileInUse('sync', () => mark.whileInUse('upload', () => new Promise(() => {})), { givesWay: true }),
  )
  begin('person', { waitsAs: 'person' })
  begin('another automation', { waitsAs: 'host' })
  await turn()
  expect([mark.neededFor, begun]).toEqual(['mats', ['mats', 'automation']])
  endMats()
  await turn()
  expect([mark.neededFor, begun]).toEqual(['person', ['mats', 'automation', 'person']])
})

test('what begins in the course of a work doesn’t wait for it', async () => {
  const { mark, begun, begin } = start()
  begin('assistant', {}, () => mark.whileInUse('send', async () => begun.push('send'), { waitsAs: 'person' }))
  await turn()
  expect(begun).toEqual(['assistant', 'send'])
})
