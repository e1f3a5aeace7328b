import { expect, test } from 'vitest'
import { bridgeGroups, hiddenRequests } from '../../shared/bridge'
import { createTestHostWithPage } from './testHostWindow'

test('Every member of the bridge has a handler', () => {
  const { handlers } = createTestHostWithPage()
  const names = Object.entries(bridgeGroups).flatMap(([group, members]) =>
    Object.entries(members)
      .filter(([, { kind }]) => kind === 'request' || kind === 'synchronous' || kind === 'oneway')
      .map(([member]) => `${group}.${member}`),
  )
  expect([...names, ...Object.keys(hiddenRequests)].filter((name) => !handlers.has(name))).toEqual([])
})

test('a request without a handler fails', async () => {
  const { handlers, ask } = createTestHostWithPage()
  await expect(ask('constructor')).rejects.toThrow('No handler for constructor')
  expect(handlers.callSynchronous('no.such', [])).toEqual({ ok: false, error: 'No handler for no.such' })
})
