import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { beforeAll, expect, test } from 'vitest'
import { buildAll } from '../../script/build.mjs'
import { eventually } from '../../script/eventually'
import { testFolder } from '../storage/testFolder'
import { IMAGE_TOO_LARGE_MESSAGE } from './imageLimits'
import { PictureProcess } from './pictureProcess'
import { plainPicture, readPixels } from './testPictures'

const program = fileURLToPath(new URL('../../dist/pictures.js', import.meta.url))
const panel = { width: 384, height: 216 }

beforeAll(() => buildAll({ page: false }))

/** The ids of the picture processes that work in the folder. */
const processesOf = (folder: string) =>
  execFileSync('ps', ['-A', '-o', 'pid=,args='], { encoding: 'utf8' })
    .split('\n')
    .filter((line) => line.includes(program) && line.includes(folder))
    .map((line) => parseInt(line))

async function setUp(limits: { timeLimit?: number; slowAfter?: number; restLimit?: number } = {}) {
  const folder = testFolder()
  const { work } = new PictureProcess({ program, tempFolder: folder, ...limits })
  const photo = async (name: string, width = 400, height = 300) => {
    const path = join(folder, name)
    await plainPicture(width, height).jpeg({ progressive: true }).toFile(path)
    return path
  }
  return { folder, work, photo }
}

test('pictures are made in the process, and errors keep their codes', async () => {
  const { folder, work, photo } = await setUp()
  const made = await work.resizeAndDeleteSource(await photo('one.jpg'), panel, null)
  expect(made.startsWith(folder)).toBe(true)
  expect(await readPixels(made)).toMatchObject(panel)
  expect(Buffer.isBuffer(await work.createWebpCopy(made, 100))).toBe(true)

  const giant = await work
    .readFileHeader(await photo('wide.jpg', 10_001, 10))
    .catch((error: unknown) => error)
  expect(giant).toBeInstanceOf(Error)
  expect(giant).toMatchObject({ code: 'IMAGE_TOO_LARGE', message: IMAGE_TOO_LARGE_MESSAGE })
})

test.runIf(process.platform !== 'win32')(
  'if the process ends while it works, the pictures are made in another one',
  async () => {
    const { folder, work, photo } = await setUp()
    const large = await Promise.all(['one.jpg', 'two.jpg'].map((name) => photo(name, 9000, 9000)))
    const made = Promise.all(large.map((path) => work.resizeAndDeleteSource(path, panel, null)))
    await eventually(() => expect(processesOf(folder)).toHaveLength(1))
    process.kill(processesOf(folder)[0]!, 'SIGKILL')
    for (const path of await made) expect(await readPixels(path)).toMatchObject(panel)
  },
)

test.runIf(process.platform !== 'win32')(
  'a picture that takes too long counts as unreadable, and the process ends after some rest',
  async () => {
    const { folder, work, photo } = await setUp({ timeLimit: 2000, slowAfter: 100, restLimit: 100 })
    const small = await photo('small.jpg')
    const endless = await photo('endless.jpg', 10_000, 10_000)
    let refused = 0
    const slow = Array.from({ length: 4 }, () =>
      expect(work.exportWithoutMetadataBase64(endless).finally(() => refused++)).rejects.toThrow(
        'unsupported image format',
      ),
    )
    // Another picture needn't wait for them.
    expect(existsSync(await work.resizeAndDeleteSource(small, panel, null))).toBe(true)
    expect(refused).toBe(0)
    await Promise.all(slow)
    await eventually(() => expect(processesOf(folder)).toEqual([]))
  },
)
