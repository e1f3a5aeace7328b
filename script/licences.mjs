import { existsSync, readFileSync, readdirSync, realpathSync } from 'node:fs'
import { dirname, join } from 'node:path'

const licenceFile = /^(licen[cs]e|copying|copyright|notice)[\w-]*(\.(txt|md))?$/i

/** The licences of everything that a packaged copy contains: Node.js, packages and fonts. */
export function collectLicences(root) {
  const { packages } = JSON.parse(readFileSync(join(root, 'package-lock.json'), 'utf8'))
  const contained = Object.entries(packages)
    .map(([path, entry]) => ({ ...entry, path, name: path.split('node_modules/').at(-1) }))
    .filter(({ path, dev, devOptional }) => path && !dev && !devOptional && existsSync(join(root, path)))
    .map((entry) => ({ ...entry, texts: textsIn(join(root, entry.path)) }))
  const sections = contained.map((entry) => {
    const { name, version, license, texts } = entry
    return [
      `${name} ${version} (${license})`,
      ...(texts.length > 0 ? texts : textsElsewhere(entry, contained, root)),
    ]
  })
  return [[`Node.js ${process.version}`, nodeLicence()], ...sections]
    .map(([title, ...texts]) => [`${'='.repeat(80)}\n${title}\n${'='.repeat(80)}`, ...texts].join('\n\n'))
    .join('\n\n\n')
}

/** The licence texts in a package's folder. There can be several, because some packages contain other libraries. */
function textsIn(folder) {
  const files = readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((file) => file.isFile() && licenceFile.test(file.name))
    .map((file) => join(file.parentPath, file.name))
    .filter((path) => !path.slice(folder.length).includes('node_modules'))
  return [...new Set(files.map((path) => readFileSync(path, 'utf8').trim()))]
}

/**
 * The texts for a package without a licence text: a reference to another package with the same licence, and what the
 * package's README says about licences.
 */
function textsElsewhere({ path, name, license }, contained, root) {
  const family = (id) => id.replace(/-(only|or-later)$/, '')
  const same = contained.find(
    ({ license: other, texts }) => texts.length > 0 && family(other) === family(license),
  )
  if (!same) throw new Error(`The package ${name} has no licence text.`)
  const { author } = JSON.parse(readFileSync(join(root, path, 'package.json'), 'utf8'))
  const readme = join(root, path, 'README.md')
  const description = existsSync(readme) ? readFileSync(readme, 'utf8') : ''
  return [
    `Copyright ${author?.name ?? author}. The terms are printed under ${same.name}.`,
    ...(/^## Licensing$[^]*/m.exec(description) ?? []),
  ]
}

/** The licence text of Node.js. Its place depends on how Node.js was installed. */
function nodeLicence() {
  const folder = dirname(realpathSync(process.execPath))
  const found = ['.', '..', '../share/doc/nodejs', '../share/doc/node']
    .flatMap((place) => ['LICENSE', 'copyright'].map((name) => join(folder, place, name)))
    .find((path) => existsSync(path))
  if (found) return readFileSync(found, 'utf8').trim()
  throw new Error(
    `This Node.js came without its licence. Put the file LICENSE of its source code into ${folder}.`,
  )
}
