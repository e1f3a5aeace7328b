import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, onTestFinished, test, vi } from 'vitest'
import { buildAll } from '../../../script/build.mjs'
import { eventually } from '../../../script/eventually'
import { testFolder } from '../../storage/testFolder'
import { IMAGE_TOO_LARGE_MESSAGE } from '../decoding/imageLimits'
import { PictureProcess } from './pictureProcess'
import { plainPicture, readPixels } from '../testPictures'
import { runWhileWanted } from './wantedWork'

const builtProgram = fileURLToPath(new URL('../../../dist/pictures.cjs', import.meta.url))
const unreadable = 'Input file contains unsupported image format'

test('pictures are made in the process, and errors keep their codes', async () => {
  await buildAll({ page: false })
  const { work } = new PictureProcess({ program: builtProgram })
  const folder = testFolder()
  const photo = async (name: string, width: number, height: number) => {
    const path = join(folder, name)
    await plainPicture(width, height).jpeg().toFile(path)
    return path
  }
  const made = join(folder, 'made.jpg')
  const panel = { width: 384, height: 216 }
  await work.saveResizedToFill(await photo('one.jpg', 400, 300), panel, made)
  expect(await readPixels(made)).toMatchObject(panel)
  expect(Buffer.isBuffer(await work.encodeWebpCopy(made, 100))).toBe(true)

  const giant = await work
    .readStoredSizeAndFormat(await photo('wide.jpg', 10_001, 10))
    .catch((error: unknown) => error)
  expect(giant).toBeInstanceOf(Error)
  expect(giant).toMatchObject({ code: 'IMAGE_TOO_LARGE', message: IMAGE_TOO_LARGE_MESSAGE })
})

/**
 * A fake picture program. A picture's name says what the program does with it: crash, never answer, or answer with its
 * process id after a moment. It writes each name and process id into a file.
 */
const pretender = (log: string) => `
  const { appendFileSync } = require('node:fs')
  const { basename } = require('node:path')
  process.on('message', ({ id, args: [path] }) => {
    const name = basename(path)
    appendFileSync(${JSON.stringify(log)}, name + ' ' + process.pid + '\\n')
    if (name.startsWith('crashing')) process.kill(process.pid, 'SIGKILL')
    if (!name.startsWith('endless')) setTimeout(() => process.send({ id, value: process.pid }), 100)
  })
  process.send({ id: 0 })
`

function setUp(
  limits: Partial<ConstructorParameters<typeof PictureProcess>[0]> = {},
  program: (log: string) => string | null = pretender,
) {
  const folder = testFolder()
  const [file, log] = [join(folder, 'pictures.cjs'), join(folder, 'log')]
  const code = program(log)
  if (code !== null) writeFileSync(file, code)
  writeFileSync(log, '')
  const { work } = new PictureProcess({ program: file, ...limits })
  return {
    file,
    attempts: () => readFileSync(log, 'utf8').split('\n').slice(0, -1),
    /** Works on a picture with this name. Resolves to the id of the process that has done it. */
    look(name: string, content = name) {
      const path = join(folder, name)
      writeFileSync(path, content)
      return work.createThumbnailBase64(path, 100) as Promise<unknown> as Promise<number>
    },
  }
}

const isRunning = (pid: number) => {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

test('if a picture crashes the process, only this one fails, and it isn’t tried again', async () => {
  const { look, attempts } = setUp()
  const others = Promise.all([look('one'), look('two')])
  await expect(look('crashing')).rejects.toThrow(unreadable)
  await others
  const count = attempts().length
  await expect(look('copy', 'crashing')).rejects.toThrow(unreadable)
  expect(attempts()).toHaveLength(count)
})

test('if somebody ends the process, its pictures are worked on again', async () => {
  const { look, attempts } = setUp()
  const all = Promise.all(['one', 'two', 'three'].map((name) => look(name)))
  await eventually(() => expect(attempts()).toHaveLength(3))
  process.kill(Number(attempts()[0]!.split(' ')[1]), 'SIGKILL')
  expect(new Set(await all).size).toBe(3)
})

test.each([4, 8])('%i pictures that hang hold up no others, and fail in the end', async (count) => {
  // On a busy machine, the process needs seconds to start.
  const { look } = setUp({ timeLimit: 6000, slowAfter: 50 })
  const endless = Array.from({ length: count }, (_, number) =>
    expect(look(`endless ${number}`)).rejects.toThrow(unreadable),
  )
  const pid = await look('photo')
  await Promise.all(endless)
  await eventually(() => expect(isRunning(pid)).toBe(false))
})

test('without work, the process ends', async () => {
  const { look } = setUp({ restLimit: 50 })
  const pid = await look('photo')
  await eventually(() => expect(isRunning(pid)).toBe(false))
  expect(await look('another')).not.toBe(pid)
})

test('an update that replaces the program’s file changes nothing until Orvella starts again', async () => {
  const { look, file } = setUp()
  writeFileSync(file, 'throw new Error("a newer version")')
  expect(await look('photo')).toBeGreaterThan(0)
})

test('pictures aren’t made if nobody waits for them any more when their turn comes', async () => {
  const { look, attempts } = setUp()
  let isWanted = true
  const names = Array.from({ length: 20 }, (_, index) => `passed-${index}`)
  const passed = runWhileWanted(
    () => isWanted,
    () => Promise.allSettled(names.map((name) => look(name))),
  )
  await eventually(() => expect(attempts()).not.toEqual([]))
  isWanted = false
  await look('chosen')
  await passed
  expect(attempts().length).toBeLessThan(10)
})

test('pictures can still be worked on after an upgrade has deleted the running Node.js', async () => {
  const { look, file } = setUp()
  const program = vi.spyOn(process, 'execPath', 'get').mockReturnValue(`${file}-deleted`)
  onTestFinished(() => program.mockRestore())
  expect(await look('photo')).toBeGreaterThan(0)
})

test.each([
  ['is missing', null],
  ['can’t run', 'process.exit(1)'],
])('if the program %s, the error doesn’t blame the picture', async (_how, code) => {
  const { look } = setUp({}, () => code)
  await expect(look('photo')).rejects.toThrow('Image processing runtime could not be loaded.')
})
