import { randomBytes } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { parseArgs } from 'node:util'
import { startAccountServer } from './account/accountServer'
import { saltAndHashPassword } from './account/accountState'
import { startPaintingWorkers, cacheVariationOriginals } from './art/renderWork'
import { addSamplePhotos } from './art/samplePhotos'
import { startArtServer } from './art/artServer'
import { startTeamChatServer } from './chat/teamChatServer'
import { startFeedServer } from './feed/feedServer'
import { startHome } from './home'
import type { TvOptions } from './tv/simulatedTv'

/**
 * Starts the simulated home or, with `--account-only`, only the account server and the art sources. Prints one line of
 * JSON with their addresses. Ends on SIGTERM and SIGINT, or when the process that started it has ended.
 */
const {
  folder,
  'ai-app-launcher': aiAppLauncher,
  pictures,
  'account-only': accountOnly,
} = parseArgs({
  options: {
    folder: { type: 'string' },
    'ai-app-launcher': { type: 'string' },
    pictures: { type: 'string' },
    'account-only': { type: 'boolean' },
  },
}).values

const tvs: TvOptions[] = [
  { kind: 'frame-2024', name: 'Living Room' },
  { kind: 'frame-2022', name: 'Hallway', hangs: 'portrait' },
  { kind: 'frame-2019', name: 'Bedroom', device: { modelName: 'QE55LS03R' } },
  { kind: 'samsung-2025', name: 'Kitchen', device: { modelName: 'QE43Q60F' } },
]
const guest = {
  email: 'guest@example.com',
  password: accountOnly ? readOrCreatePassword() : 'a-quiet-evening',
  displayName: 'Guest',
  earlierPaintings: 120,
}

startPaintingWorkers(new URL('./painter.js', import.meta.url))
const art = await startArtServer()
const account = await startAccountServer({
  people: [{ ...guest, hasCollections: true }],
  file: folder && join(folder, 'account.json'),
  art,
  pagePassword: accountOnly && guest.password,
  behaviour: { searchTakesMs: [200, 1500], painting: { takesMs: 20_000, outcome: 'fine' } },
})
// Changes the password of an account from an earlier run. Earlier versions gave everybody the same password, even
// people whose account controls real TVs.
const owner = accountOnly && account.state.people.find(({ email }) => email === guest.email)
if (owner) owner.password = saltAndHashPassword(guest.password)
const [home, chat, feed] = accountOnly
  ? []
  : await Promise.all([
      startHome({
        tvs: tvs.map((tv) => ({ ...tv, answerAfterMs: [20, 200] })),
        folder: folder && join(folder, 'tvs'),
        accountPage: account.origin,
        aiAppLauncher,
        wall: () => account.person(guest.email).walls[0],
      }),
      startTeamChatServer(),
      startFeedServer(),
    ])

console.log(
  JSON.stringify({
    home: home?.address,
    account: account.origin,
    art: art.origin,
    chat: chat?.webhook,
    feed: feed?.address,
    feedKey: feed?.publicKey,
    guest,
  }),
)

void (pictures ? addSamplePhotos(pictures) : Promise.resolve()).finally(cacheVariationOriginals)

const parent = process.ppid
setInterval(() => {
  if (process.ppid !== parent) stop()
}, 1000)
process.once('SIGTERM', stop)
process.once('SIGINT', stop)

/**
 * Creates a password for the account, or reads the one that an earlier run has stored in the folder. Anybody who can
 * sign in to the account can control its TVs, so accounts with real TVs need a secret password.
 */
function readOrCreatePassword(): string {
  const file = folder && join(folder, 'password')
  if (file && existsSync(file)) return readFileSync(file, 'utf8')
  const password = randomBytes(9).toString('base64url')
  if (file) writeFileSync(file, password, { mode: 0o600 })
  return password
}

function stop() {
  home?.stop()
  void Promise.all([account, art, chat, feed].map((server) => server?.close())).finally(() => process.exit())
}
