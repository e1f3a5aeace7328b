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

const [hostCode, windowCode] = ['host', 'ui'].map((folder) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.tsx?$/.test(file) && !/(^|[\\/])test[A-Z]|\.test\./.test(file))
    .map((file) => readFileSync(join(folder, file), 'utf8'))
    .join(),
) as [string, string]

test('the host sends each event of the bridge', () => {
  const events = members.filter(({ kind }) => kind.endsWith('event'))
  expect(events.filter(({ name }) => !hostCode.includes(`'${name}'`))).toEqual([])
})

test('the window uses each request and event of the bridge, except those that no screen needs', () => {
  const isUsed = ({ group, member, kind }: (typeof members)[number]) => {
    // Looks for an event together with its group, because several groups have an event with the same name, such as
    // `onChange`. Looks for a request without its group, because the group is often in a variable.
    const call = kind.endsWith('event') ? `\\b${group}\\??\\.${member}\\(` : `\\.${member}\\(`
    return new RegExp(call).test(windowCode)
  }
  expect(members.filter((member) => !isUsed(member)).map(({ name }) => name)).toEqual([
    'updater.onUpdateAvailable',
    'updater.onDownloadProgress',
    'updater.onUpdateDownloaded',
    'installation.getInfo',
    'tvConnection.sendCommand',
    'image.resize',
    'image.renderForFrame',
    'image.exportForUpload',
    'tvTracking.getPrimaryTvArtworks',
    'file.saveToLibrary',
    'file.showSaveDialog',
    'file.readAsDataURL',
    'file.getImagesInFolder',
    'collections.getLocalArtifacts',
    'collections.getConversionStatus',
    'collections.simulateCollectionTvSync',
    'collections.onConversionProgress',
    'library.requestAccess',
    'tvArt.deleteArt',
    'tvArt.getMatteList',
    'tvArt.changeMatte',
    'tvArt.setPhotoFilter',
    'tvArt.listCachedThumbnails',
    'window.minimize',
    'window.maximize',
    'window.onMaximize',
    'window.onUnmaximize',
    'auth.removeOAuthListener',
  ])
})

test('a request without a handler fails', async () => {
  const { handlers, ask } = createTestHostWithPage()
  await expect(ask('constructor')).rejects.toThrow('No handler for constructor')
  expect(handlers.callSynchronousOrReturnFailure('no.such', [])).toEqual({
    ok: false,
    error: 'No handler for no.such',
  })
})
