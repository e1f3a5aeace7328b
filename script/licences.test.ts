import { readdirSync } from 'node:fs'
import { expect, it } from 'vitest'
import { collectLicences } from './licences.mjs'

it('the licences of a copy include those of Node.js, the fonts and the image libraries', () => {
  const licences = collectLicences('.')
  const libraries = readdirSync('node_modules/@img').filter((name) => name.startsWith('sharp-'))
  const names = [
    `Node.js ${process.version}`,
    '@fontsource/',
    'twemoji',
    ...libraries.map((name) => `@img/${name}`),
  ]
  expect(names.filter((name) => !licences.includes(`\n${name}`))).toEqual([])
  // The image libraries contain code under the LGPL, whose text is valid only together with that of the GPL.
  for (const name of ['LESSER GENERAL', 'GENERAL'])
    expect(licences).toMatch(new RegExp(`^ +GNU ${name} PUBLIC LICENSE$`, 'm'))
})
