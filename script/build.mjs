import { createHash } from 'node:crypto'
import {
  cpSync,
  existsSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { strToU8, zipSync } from 'fflate'

const root = fileURLToPath(new URL('..', import.meta.url))

/** Programs that run on Node.js. The keys are the names of their files in dist/. */
export const programs = {
  run: 'script/run.ts',
  orvella: 'host/orvella.ts',
  home: 'simulators/main.ts',
  painter: 'simulators/art/paintingWorker.ts',
  swapCopies: 'platform/updater/swapCopies.ts',
  bench: 'bench/run.ts',
}

/**
 * Builds the programs in dist/ and, unless `page` is false, the window's page. If their sources haven't changed since
 * the last build, the old files stay, because an open Orvella may still load them.
 */
export async function buildAll({ page = true } = {}) {
  const sources = hashSourceFiles()
  const wanted = [
    { stamp: join(root, 'dist', 'programs-built-from'), sources, build: buildPrograms },
    page && { stamp: join(root, 'dist', 'page-built-from'), sources, build: buildPage },
  ]
  const outdated = wanted.filter((part) => part && !isBuilt(part))
  if (outdated.length === 0) return
  mkdirSync(join(root, 'dist'), { recursive: true })
  const release = await acquireBuildLock(join(root, 'dist', 'building'))
  // Vite reads NODE_ENV. With the value that tests set, it would build React's slow development version, and the next
  // start of Orvella would use that build.
  const { NODE_ENV } = process.env
  process.env.NODE_ENV = 'production'
  try {
    await Promise.all(outdated.filter((part) => !isBuilt(part)).map(buildPart))
  } finally {
    if (NODE_ENV) process.env.NODE_ENV = NODE_ENV
    release()
  }
}

const isBuilt = ({ stamp, sources }) => existsSync(stamp) && readFileSync(stamp, 'utf8') === sources

async function buildPart({ stamp, sources, build }) {
  await build()
  writeFileSync(stamp, sources)
}

/**
 * Waits until no other process is building, and then locks the build. The returned function releases the lock. If a
 * process has ended without releasing its lock, the lock is ignored.
 */
async function acquireBuildLock(lock) {
  for (;;) {
    try {
      writeFileSync(lock, String(process.pid), { flag: 'wx' })
      return () => rmSync(lock, { force: true })
    } catch (error) {
      if (error.code !== 'EEXIST') throw error
      if (!isLockHeld(lock)) rmSync(lock, { recursive: true, force: true })
      await new Promise((resolve) => setTimeout(resolve, 100))
    }
  }
}

function isLockHeld(lock) {
  try {
    // After some minutes, the process id in the lock may belong to another program.
    if (Date.now() - statSync(lock).mtimeMs > 300_000) return false
    return process.kill(Number(readFileSync(lock, 'utf8')), 0)
  } catch (error) {
    return error.code === 'EPERM'
  }
}

async function buildPage() {
  const { build } = await import('vite')
  await build({ logLevel: 'error', configFile: join(root, 'vite.config.ts') })
}

async function buildPrograms() {
  const { build } = await import('vite')
  const quiet = { logLevel: 'error', configFile: false, root }
  cpSync(join(root, 'host/icons'), join(root, 'dist/icons'), { recursive: true })
  await Promise.all([
    build({
      ...quiet,
      build: {
        outDir: 'dist',
        emptyOutDir: false,
        lib: {
          entry: 'platform/chromium/menusAndDialogs/overlay/main.ts',
          formats: ['iife'],
          name: 'overlay',
          fileName: () => 'overlay.js',
        },
      },
    }),
    build({
      ...quiet,
      build: {
        ssr: true,
        target: 'node20',
        outDir: 'dist',
        emptyOutDir: false,
        sourcemap: true,
        rollupOptions: {
          input: Object.fromEntries(
            Object.entries(programs).filter(([, source]) => existsSync(join(root, source))),
          ),
          output: { entryFileNames: '[name].js', chunkFileNames: 'parts/[name]-[hash].js' },
        },
      },
    }),
    buildSingleFile(build, quiet, 'host/images/process/pictureProgram.ts', 'pictures.cjs'),
    buildSingleFile(
      build,
      quiet,
      'platform/chromium/menusAndDialogs/tray/windowsTrayProgram.ts',
      'windowsTray.cjs',
    ),
    // This program must be a single file, because some AI apps copy only this file to another folder.
    buildSingleFile(build, quiet, 'host/assistant/adapter/main.ts', 'adapter.cjs').then(packExtension),
    convertTrayIcon(),
  ])
}

/**
 * Converts the tray icon to an .ico file, because Windows can't show an SVG file there. The .ico file contains a PNG
 * file for each scaling of the screen.
 */
async function convertTrayIcon() {
  const { default: sharp } = await import('sharp')
  const sizes = [16, 20, 24, 32, 40, 48, 64]
  const pictures = await Promise.all(
    sizes.map((size) =>
      sharp(join(root, 'host/icons/tray-icon.svg'), { density: 72 * 4 })
        .resize(size)
        .png()
        .toBuffer(),
    ),
  )
  const directory = Buffer.alloc(6 + 16 * sizes.length)
  directory.writeUInt16LE(1, 2)
  directory.writeUInt16LE(sizes.length, 4)
  let end = directory.length
  pictures.forEach(({ length }, index) => {
    const entry = 6 + 16 * index
    directory.fill(sizes[index], entry, entry + 2)
    directory.writeUInt16LE(1, entry + 4)
    directory.writeUInt16LE(32, entry + 6)
    directory.writeUInt32LE(length, entry + 8)
    directory.writeUInt32LE(end, entry + 12)
    end += length
  })
  writeFileSync(join(root, 'dist/icons/tray-icon.ico'), Buffer.concat([directory, ...pictures]))
}

const buildSingleFile = (build, quiet, input, name) =>
  build({
    ...quiet,
    build: {
      ssr: true,
      target: 'node20',
      outDir: 'dist',
      emptyOutDir: false,
      minify: false,
      rollupOptions: { input, output: { format: 'cjs', entryFileNames: name } },
    },
  })

/** Packs the extension that Claude Desktop installs. The extension contains the adapter and a manifest. */
function packExtension() {
  const { version } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'))
  const manifest = {
    manifest_version: '0.3',
    name: 'orvella',
    display_name: 'Orvella',
    version,
    description: 'Find art, fill collections and change what your Samsung Frame TVs show.',
    author: { name: 'orvella' },
    server: {
      type: 'node',
      entry_point: 'server/adapter.cjs',
      mcp_config: { command: 'node', args: ['${__dirname}/server/adapter.cjs'], env: {} },
    },
    tools_generated: true,
    compatibility: { platforms: ['darwin', 'win32'], runtimes: { node: '>=20' } },
  }
  const files = {
    'manifest.json': strToU8(JSON.stringify(manifest, null, 2)),
    'server/adapter.cjs': readFileSync(join(root, 'dist/adapter.cjs')),
    // Orvella reads this file to find out which version of the extension is installed.
    'server/connectorVersion.js': readFileSync(join(root, 'host/assistant/connectorVersion.ts')),
  }
  writeFileSync(join(root, 'dist/orvella.mcpb'), zipSync(files))
}

/** A hash of the names, sizes and times of all source files. If it has changed, everything must be built again. */
function hashSourceFiles() {
  const hash = createHash('sha256')
  const visit = (path) => {
    const stats = statSync(path)
    if (stats.isDirectory()) readdirSync(path).forEach((name) => visit(join(path, name)))
    else hash.update(`${path} ${stats.size} ${stats.mtimeMs}\n`)
  }
  const folders = ['platform', 'host', 'shared', 'ui', 'simulators', 'bench', 'script']
  for (const path of [...folders, 'vite.config.ts', 'package-lock.json']) {
    if (existsSync(join(root, path))) visit(join(root, path))
  }
  return hash.digest('hex')
}

if (process.argv[1] === fileURLToPath(import.meta.url))
  await buildAll({ page: !process.argv.includes('--dev') })
