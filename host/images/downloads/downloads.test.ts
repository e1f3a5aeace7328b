import { createServer } from 'node:http'
import type { RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { readFileSync, readdirSync } from 'node:fs'
import { basename } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import sharp from 'sharp'
import { downloadAddressAndTimeout } from './downloads'
import { createTestImageProcessor, phonePhotos } from '../testPictures'

async function serve(answer: RequestListener): Promise<string> {
  const server = createServer(answer)
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening))
  onTestFinished(() => {
    server.closeAllConnections()
    server.close()
  })
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}/picture`
}

test('a download is stored unchanged, so an HTML page fails only when it is opened as a picture', async () => {
  const { pictures } = createTestImageProcessor({ contact: 'https://orvella.example; help@orvella.example' })
  let userAgent: string | undefined
  const url = await serve((request, response) => {
    userAgent = request.headers['user-agent']
    response.end('<html>Sign in</html>')
  })
  const file = await pictures.downloadOriginal(url)
  expect(userAgent).toBe('Orvella/1.0 (https://orvella.example; help@orvella.example)')
  expect(basename(file)).toMatch(/^frame-original-\d+-[0-9a-f]{6}\.jpg$/)
  expect(readFileSync(file, 'utf8')).toBe('<html>Sign in</html>')
  await expect(pictures.renderForPanelAndDeleteSource(file)).rejects.toThrow('unsupported image format')
})

test('a download can be resized in the same step', async () => {
  const { pictures } = createTestImageProcessor()
  const photo = await phonePhotos.heic()
  const file = await pictures.downloadAndResizeToFill(
    await serve((_request, response) => response.end(photo)),
    {
      width: 90,
      height: 160,
    },
  )
  expect(await sharp(file).metadata()).toMatchObject({ format: 'jpeg', width: 90, height: 160 })
})

const failures: [string, RequestListener, string, timeLimit?: number][] = [
  [
    'a missing picture',
    (_request, response) => response.writeHead(404).end('gone'),
    'A picture is no longer on its website.',
  ],
  [
    'an overloaded website',
    (_request, response) => response.writeHead(503).end(),
    "A picture's website didn't send it.",
  ],
  ['a lost connection', (request) => request.socket.destroy(), "Orvella couldn't download the picture."],
  [
    'a server that stops in the middle',
    (_request, response) => void response.writeHead(200, { 'Content-Length': 1000 }).write('half'),
    'The picture took too long to download.',
    100,
  ],
]

test.each(failures)(
  '%s leaves no file and causes a clear error, which the user sees',
  async (_name, answer, message, original = 10_000) => {
    const { pictures, folder } = createTestImageProcessor({ timeLimits: { original, resized: 0 } })
    await expect(pictures.downloadOriginal(await serve(answer))).rejects.toMatchObject({
      code: 'DOWNLOAD_FAILED',
      message: expect.stringContaining(message),
    })
    expect(readdirSync(folder)).toEqual([])
  },
)

test('a large picture may take longer than the time limit on a slow connection, as long as data arrives', async () => {
  const { pictures } = createTestImageProcessor({ timeLimits: { original: 3000, resized: 0 } })
  const url = await serve((_request, response) => {
    let parts = 0
    const timer = setInterval(() => {
      response.write('part ')
      if (++parts < 10) return
      clearInterval(timer)
      response.end()
    }, 400)
  })
  expect(readFileSync(await pictures.downloadOriginal(url), 'utf8')).toBe('part '.repeat(10))
})

test.each<[string, RequestListener, string]>([
  ['a connection that is lost', (request) => request.socket.destroy(), 'Check your internet connection'],
  ['a website that fails', (_request, response) => response.writeHead(503).end(), "website didn't send it"],
])(
  'downloads wait for %s for a moment, but only the first one waits if this lasts longer',
  async (_name, fail, message) => {
    const { pictures } = createTestImageProcessor()
    let failures = 3
    let requests = 0
    const url = await serve((request, response) => {
      requests += 1
      if (failures-- > 0) fail(request, response)
      else response.end('a picture')
    })
    await pictures.downloadOriginal(url)
    expect(requests).toBe(4)

    failures = Infinity
    await expect(pictures.downloadOriginal(url)).rejects.toThrow(message)
    requests = 0
    await expect(pictures.downloadOriginal(url)).rejects.toThrow(message)
    expect(requests).toBe(1)
  },
)

test('while a website is down, only the first of its pictures delays the pictures of other websites', async () => {
  const { pictures } = createTestImageProcessor()
  let requests = 0
  const down = await serve((_request, response) => {
    requests += 1
    response.writeHead(502).end()
  })
  const fine = await serve((_request, response) => response.end('a picture'))
  await expect(pictures.downloadOriginal(down)).rejects.toThrow()
  await pictures.downloadOriginal(fine)
  requests = 0
  await expect(pictures.downloadOriginal(down)).rejects.toThrow()
  expect(requests).toBe(1)
})

test('a museum’s picture is downloaded through the account server, with a longer time limit', () => {
  const museum = 'https://www.artic.edu/iiif/2/a/full/843,/0/default.jpg'
  expect(downloadAddressAndTimeout(museum, 60_000, 'https://api.test')).toEqual({
    imageUrl: `https://api.test/api/image-proxy?url=${encodeURIComponent(museum)}`,
    timeout: 300_000,
  })
  const other = { imageUrl: 'https://example.com/a.jpg', timeout: 60_000 }
  expect(downloadAddressAndTimeout(other.imageUrl, other.timeout, 'https://api.test')).toEqual(other)
})
