import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { FrameLocator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { launchBrowser } from '../../../script/launchBrowser'
import { startHome, type SimulatedHome } from '../../../simulators/home'
import { eventually } from '../../../script/eventually'
import { artPreviewPage } from './artPreview'

/** A fake adapter that returns the arguments of a call as its result, so that a test decides what the page gets. */
const connector = (uri: string, text: string) => `#!${process.execPath}
const tools = [{ name: 'echo', description: '', inputSchema: { properties: {} }, _meta: { ui: { resourceUri: ${JSON.stringify(uri)} } } }]
const answers = {
  initialize: () => ({}),
  'tools/list': () => ({ tools }),
  'resources/read': () => ({ contents: [{ text: ${JSON.stringify(text)} }] }),
  'tools/call': ({ arguments: result }) => ({ content: [], ...result }),
}
require('node:readline').createInterface({ input: process.stdin }).on('line', (line) => {
  const { id, method, params } = JSON.parse(line)
  if (id !== undefined) console.log(JSON.stringify({ jsonrpc: '2.0', id, result: answers[method](params) }))
})
`

const folder = mkdtempSync(join(tmpdir(), 'orvella-test-'))
let home: SimulatedHome
let browser: Awaited<ReturnType<typeof launchBrowser>>
let page: Page
beforeAll(async () => {
  const { content } = artPreviewPage()
  const program = join(folder, 'connector')
  writeFileSync(program, connector(content.uri, content.text), { mode: 0o755 })
  writeFileSync(`${program}.cmd`, `@node "${program}"\r\n`)
  const aiAppLauncher = process.platform === 'win32' ? `${program}.cmd` : program
  home = await startHome({ aiAppLauncher })
  // Runs all previews in one process. With a process for each, a preview sometimes never appeared on a busy machine.
  browser = await launchBrowser(['--disable-features=IsolateSandboxedIframes'])
  page = await browser.context.newPage()
  await page.goto(`${home.address}/ai-app`)
  await page.getByRole('button', { name: 'Start' }).click()
})
afterAll(async () => {
  await browser.close()
  home.stop()
  rmSync(folder, { recursive: true })
})

async function show(result: object): Promise<FrameLocator> {
  const answers = page.locator('.answer')
  await page.getByLabel('Arguments').fill(JSON.stringify(result))
  return eventually(async () => {
    const before = await answers.count()
    await page.getByRole('button', { name: 'Call' }).click()
    const preview = answers.nth(before).frameLocator('iframe')
    await preview.locator('main').filter({ hasNotText: 'Loading' }).waitFor()
    return preview
  })
}

const picture = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'
const previews = (...pictures: (string | null)[]) => ({ _meta: { 'orvella/previews': pictures } })
const art = (count: number) => Array.from({ length: count }, (_, i) => ({ title: `No. ${i}`, credit: 'Ada' }))
const attack = '<img src=x onerror="document.body.replaceChildren()">'

test.each<[string, object, string[]]>([
  [
    'a search',
    { query: 'sea', source: 'met', results: [{ title: attack, artist: 'Ada', date: '1901' }, {}] },
    ['Search · The Met', 'sea', attack, 'Ada, 1901', 'No preview', '2 results'],
  ],
  [
    'nothing found',
    { query: 'x', source: 'attic', results: [], hint: 'Try y.' },
    ['Search · attic', 'x', 'Try y.'],
  ],
  [
    'a curated collection',
    { collection_id: 'direction-light-of-the-north', results: [] },
    ['Orvella collection', 'Light of the North', 'This collection is empty.'],
  ],
  [
    'an own collection',
    { name: 'Calm', total: 40, artworks: art(1) },
    ['Your collection', 'Calm', 'No. 0', 'Ada', 'Showing 1 of 40 artworks'],
  ],
  [
    'a removal to confirm',
    {
      removed: 0,
      needs_confirmation: true,
      collection: 'Calm',
      artworks: [],
      not_previewed: ['c'],
      not_found: ['a', 'b'],
    },
    [
      'Remove 0 artworks from',
      'Calm',
      "1 more artwork can't be shown here and won't be touched.",
      "2 artworks weren't found in this collection and won't be touched.",
      'Nothing has been removed yet. Reply to confirm.',
    ],
  ],
  [
    'a deletion to confirm',
    { deleted: false, needs_confirmation: true, name: 'Calm', artworks: 10, some_artworks: ['Frost'] },
    [
      'Delete collection',
      'Calm',
      'Frost',
      '10 artworks in this collection, 9 more not shown. Art already on your TV stays there.',
      'Nothing has been deleted yet. Reply to confirm.',
    ],
  ],
  [
    'a removal',
    { removed: 1, collection: 'Calm', failed: [{}] },
    ["✓Removed 1 artwork from Calm, 1 artwork couldn't be removed."],
  ],
  ['a deletion', { deleted: true, name: 'Calm' }, ['✓Deleted Calm.']],
  ['anything else', {}, ['Done.']],
])('%s', async (_name, structuredContent, lines) => {
  const preview = await show({ structuredContent, ...previews(picture) })
  expect((await preview.locator('main').innerText()).split('\n').filter(Boolean)).toEqual(lines)
})

test('each picture is shown with its artwork, and the frame is as high as the page', async () => {
  const preview = await show({
    structuredContent: { name: 'Calm', total: 3, artworks: art(3) },
    ...previews(null, picture),
  })
  const tiles = preview.locator('.tile')
  // The simulated AI app blocks all images of the page, so the page draws the pictures on a canvas.
  await eventually(async () =>
    expect(await tiles.nth(1).locator('canvas').getAttribute('aria-label')).toBe('No. 1'),
  )
  expect(await tiles.getByText('No preview').count()).toBe(2)
  const hidden = () =>
    preview.locator('html').evaluate((root) => Math.ceil(root.getBoundingClientRect().height) - innerHeight)
  await eventually(async () => expect(await hidden()).toBe(0))
})

test('an error is shown with its own message', async () => {
  const said = { type: 'text', text: "Orvella isn't running." }
  const preview = await show({ isError: true, content: [said] })
  expect(await preview.locator('.error').innerText()).toBe(said.text)
})

test('the page doesn’t wait for a font service that doesn’t answer', async () => {
  const alone = await browser.context.newPage()
  await alone.route(/^https:/, () => {})
  const { text } = artPreviewPage().content
  await alone.route('http://chat/', (route) => route.fulfill({ contentType: 'text/html', body: text }))
  await alone.goto('http://chat/', { waitUntil: 'commit' })
  // The page accepts messages only from its parent window. Outside a frame, a page is its own parent, so the message is
  // sent from the page itself.
  const result = {
    method: 'ui/notifications/tool-result',
    params: { structuredContent: { deleted: true, name: 'Calm' } },
  }
  await eventually(async () => {
    await alone.evaluate((message) => postMessage({ jsonrpc: '2.0', ...message }), result)
    expect(await alone.locator('main').innerText()).toContain('Deleted Calm.')
  })
})
