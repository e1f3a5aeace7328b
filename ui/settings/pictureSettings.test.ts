import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { pictureSettings } from '../../shared/bridge/settings'

const code = ['host', 'ui']
  .flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((file) => join(folder, file)),
  )
  .filter((file) => /\.tsx?$/.test(file) && !/\.test\.|^ui[\\/](settings|store)[\\/]/.test(file))
  .map((file) => readFileSync(file, 'utf8'))
  .join()

test('each picture setting has an effect: code outside of the Settings screen reads it', () => {
  const isRead = (name: string) =>
    new RegExp(
      `(state|getState\\(\\)|pictures)\\??\\.${name}\\b|\\b${name}\\b[^{}]*\\} = .*pictures\\b`,
      'i',
    ).test(code)
  expect(Object.keys(pictureSettings).filter((name) => !isRead(name))).toEqual([])
})
