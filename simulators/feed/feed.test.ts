/*
 * Tests the simulated update feed by acting as a client: it fetches the signed update, downloads
 * the file named there and checks both. The tests share one server, whose behaviour they change to
 * provoke failures.
 */
import { createHash, verify } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startFeedServer, type FeedServer } from './feedServer'

let feed: FeedServer
beforeAll(async () => {
  const files = { 'linux-x64': Buffer.from('a packed copy') }
  feed = await startFeedServer({ version: '1.0.100', releaseNotes: 'Fewer clicks', files })
})
afterAll(() => feed.close())

async function downloadAndVerify() {
  const { update, signature } = (await (await fetch(feed.address)).json()) as {
    update: string
    signature: string
  }
  // `update` is itself JSON in a string, because the signature covers its exact text. Parsing and
  // writing it again could change the bytes.
  const { files } = JSON.parse(update) as { files: Record<string, { url: string; sha512: string }> }
  const { url, sha512 } = files['linux-x64']!
  const bytes = Buffer.from(await (await fetch(url)).arrayBuffer())
  // With null as the algorithm, the type of the key decides it.
  return {
    signed: verify(null, Buffer.from(update), feed.publicKey, Buffer.from(signature, 'base64')),
    whole: createHash('sha512').update(bytes).digest('hex') === sha512,
  }
}

it('signs the update and serves the right file, unless a test changes that', async () => {
  expect(await downloadAndVerify()).toEqual({ signed: true, whole: true })
  feed.behaviour.foreignSignature = true
  feed.behaviour.changedFile = true
  expect(await downloadAndVerify()).toEqual({ signed: false, whole: false })
})

it('can break off a download', async () => {
  // A broken download must make the helper reject, whereas a changed file arrives completely and
  // only makes `whole` false.
  const mend = feed.fault('/files/*', { breaks: true })
  await expect(downloadAndVerify()).rejects.toThrow()
  mend()
})
