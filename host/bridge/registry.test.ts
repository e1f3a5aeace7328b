import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { bridgeGroups, hiddenRequests } from '../../shared/bridge'
import { createTestHostWithPage } from './testHostWindow'

const members = Object.entries(bridgeGroups).flatMap(([group, ofGroup]) =>
  Object.entries(ofGroup).map(([member, { kind }]) => ({ group, member, name: `${group}.${member}`, kind })),
)

test('Every request of the bridge has a handler', () => {
  const { handlers } = createTestHostWithPage()
  const requests = members.filter(({ kind }) => ['request', 'synchronous', 'oneway'].includes(kind))
  const names = [...requests.map(({ name }) => name), ...Object.keys(hiddenRequests)]
  expect(names.filter((name) => !handlers.has(name))).toEqual([])
})

test('the host sends each event of the bridge, and the window listens to it, except those that no screen needs', () => {
  const [host, ui] = ['host', 'ui'].map((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' })
      .filter((file) => /\.tsx?$/.test(file) && !file.includes('.test.'))
      .map((file) => readFileSync(join(folder, file), 'utf8'))
      .join(),
  ) as [string, string]
  const events = members.filter(({ kind }) => kind.endsWith('event'))
  expect(events.filter(({ name }) => !host.includes(`'${name}'`))).toEqual([])
  const isHeard = ({ group, member }: (typeof events)[number]) =>
    new RegExp(`\\b${group}\\??\\.${member}\\(`).test(ui)
  expect(events.filter((event) => !isHeard(event)).map(({ name }) => name)).toEqual([
    'updater.onUpdateAvailable',
    'updater.onDownloadProgress',
    'updater.onUpdateDownloaded',
    'collections.onConversionProgress',
    'window.onMaximize',
    'window.onUnmaximize',
  ])
})

test('a request without a handler fails', async () => {
  const { handlers, ask } = createTestHostWithPage()
  await expect(ask('constructor')).rejects.toThrow('No handler for constructor')
  expect(handlers.callSynchronous('no.such', [])).toEqual({ ok: false, error: 'No handler for no.such' })
})
