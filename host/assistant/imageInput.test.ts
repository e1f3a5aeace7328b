import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { testFolder } from '../storage/testFolder'
import { imageExtension, resolveImageInput } from './imageInput'

const png = Buffer.from('89504e470d0a1a0a0000000d49484452', 'hex')
const MiB = 1024 * 1024

let folder: string
let tempDir: string
beforeEach(() => {
  folder = testFolder()
  tempDir = join(folder, 'temp')
  writeFileSync(join(folder, 'photo ä.jpg'), png)
  writeFileSync(join(folder, 'sea.png'), 'Not a picture')
  mkdirSync(join(folder, 'album.png'))
})

test.each([
  [{}, 'Pass exactly one of image_url, image_path or image_data.'],
  [{ image_url: 'https://a.test/b.jpg', image_path: '/b.jpg' }, 'Pass exactly one of'],
  [{ image_url: '  ' }, 'image_url must be an http(s) link.'],
  [{ image_url: 'ftp://a.test/b.jpg' }, 'image_url must be an http(s) link.'],
  [{ image_path: 'photo.jpg' }, 'image_path must be a full path'],
  [{ image_path: '~somebody/photo.jpg' }, 'image_path must be a full path'],
  [{ image_path: '~/of which there is none.jpg' }, `There's no file at ${homedir()}/of which`],
  [{ image_data: '!' }, "image_data is empty or isn't base64."],
  [
    { image_data: Buffer.from('Not a picture').toString('base64') },
    "image_data isn't an image Orvella can use",
  ],
  [{ image_data: Buffer.alloc(30 * MiB + 1).toString('base64') }, 'image_data is too large (over 30 MB).'],
])('an invalid picture is refused with the right message, case %#', (args, text) => {
  expect(() => resolveImageInput(args, { tempDir })).toThrow(text)
})

test('the first bytes of a file decide its type, and a named file is never deleted', () => {
  const path = join(folder, 'photo ä.jpg')
  for (const args of [
    { image_path: path, image_url: '' },
    { image_url: `local-file://${encodeURI(path)}` },
  ]) {
    const input = resolveImageInput(args)
    expect(input).toMatchObject({ kind: 'file', path })
    input.cleanup()
    expect(existsSync(path)).toBe(true)
  }
  const refused = (name: string) => () => resolveImageInput({ image_path: join(folder, name) })
  expect(refused('sea.png')).toThrow("sea.png isn't an image Orvella can use")
  expect(refused('album.png')).toThrow("isn't a file.")
  expect(resolveImageInput({ image_url: ' HTTPS://a.test/b.jpg ' })).toMatchObject({ kind: 'url' })
})

test('calls with the same picture share a file, which the last one deletes', () => {
  const data = png.toString('base64')
  const [one, other] = [{ image_data: ` ${data}\n` }, { image_url: `data:image/gif;base64,${data}` }].map(
    (args) => resolveImageInput(args, { tempDir }) as { path: string; cleanup(): void },
  )
  expect(one!.path).toBe(other!.path)
  expect(one!.path).toMatch(/[0-9a-f]{16}\.png$/)
  one!.cleanup()
  one!.cleanup()
  expect(readFileSync(other!.path)).toEqual(png)
  other!.cleanup()
  expect(existsSync(other!.path)).toBe(false)
})

test.each([
  ['ffd8ffe0', '.jpg'],
  ['524946460000000057454250', '.webp'],
  ['524946460000000057415645', null],
  ['000000186674797068656963', '.heic'],
  ['000000186674797061766966', '.avif'],
  ['00000018667479706d703432', null],
  ['49492a00', '.tif'],
  ['4d4d002a', '.tif'],
  ['', null],
])('a file that begins with the bytes %s has the type %s', (hex, extension) => {
  expect(imageExtension(Buffer.from(hex, 'hex'))).toBe(extension)
})
