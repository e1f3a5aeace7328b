import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, it } from 'vitest'
import { startAccountServer } from '../../simulators/account/accountServer'
import { buildAll } from '../build.mjs'
import { Computer } from './computer'

const ada = { email: 'ada@home.example', password: 'secret of Ada' }

it('two computers of one user change the same collections in turns, and both show the last changes', async () => {
  await buildAll()
  const folder = mkdtempSync(join(tmpdir(), 'two-computers-'))
  const server = await startAccountServer({ people: [ada] })
  const computers = [0, 1].map((number) => new Computer(join(folder, String(number)), server.origin))
  const [here, there] = computers as [Computer, Computer]
  try {
    await Promise.all(
      computers.map((computer) =>
        computer.setUpAndStart().then(() => computer.callStoreAction('auth.login', ada)),
      ),
    )
    const last = { name: 'Trips', emoji: '🧳', color: '#4E637D' }
    const ids: string[] = []
    for (let count = 0; count < 2; count++)
      ids.push((await here.callStoreAction<{ id: string }>('userCollections.saveCollection', last)).id)
    const shownOn = async (computer: Computer) => {
      const { collections } = await computer.readStoreState()
      return ids.map((wanted) => {
        const { name, emoji, color } = collections.find(({ id }) => id === wanted) ?? {}
        return { name, emoji, color }
      })
    }
    /** Refreshes the collections, as a window does when it gets the focus. */
    const comeBack = (computer: Computer) =>
      computer.callStoreAction('userCollections.refreshCollectionsFromAccount')

    await comeBack(there)
    // The library lists a collection of the account only if it has files. Only the second collection gets files, so
    // that the test covers both kinds.
    for (const [red, computer] of computers.entries()) {
      const localPath = join(computer.pictures, 'photo.jpg')
      await sharp({
        create: { width: 64, height: 36, channels: 3, background: { r: red, g: 99, b: 90 } },
      }).toFile(localPath)
      const imageData = { id: localPath, isLocal: true, localPath }
      await computer.callStoreAction('userCollections.addImageThunk', { collectionId: ids[1], imageData })
    }

    // The second and the fourth change are made on a computer that hasn't loaded the other computer's last change yet.
    // No change may be lost, because the two computers have changed different fields.
    const turns = [
      [here, { name: 'Sea' }],
      [there, { color: '#2F6B80' }],
      [there, { name: 'Coast' }],
      [here, { emoji: '🌊' }],
      [here, { name: 'Harbour' }],
    ] as const
    for (const [computer, change] of turns) {
      const shown = await shownOn(computer)
      for (const [index, id] of ids.entries())
        await computer.callStoreAction('userCollections.saveCollection', { ...shown[index], id, ...change })
      Object.assign(last, change)
      expect(await shownOn(computer)).toEqual([last, last])
    }
    await comeBack(there)
    expect(await shownOn(there)).toEqual([last, last])

    await there.killOrvella()
    await there.startOrvella()
    await there.callStoreAction('userCollections.loadUserCollections')
    expect(await shownOn(there)).toEqual([last, last])
    // Checks that `close` below also works for a computer whose Orvella has already ended.
    await there.killOrvella()
  } finally {
    await Promise.all(computers.map((computer) => computer.close().catch(() => {})))
    await server.close()
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  }
})
