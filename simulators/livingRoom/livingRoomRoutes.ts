import { readFile } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { createRequire } from 'node:module'
import { renderWork } from '../art/renderWork'
import { works } from '../art/works'
import type { TvBehaviour } from '../tv/behaviour'
import type { Power, SimulatedTv } from '../tv/simulatedTv'
import page from './livingRoomPage.html?raw'
import script from './livingRoomPage.js?raw'
import style from './livingRoomPage.css?raw'
import { positionTvs, type ArrangedWall } from './tvPositions'
import { faultChoices, describeTvForPage } from './describeTvForPage'

/** The commands for a TV, sent as the JSON body of a POST request to "/tvs/<number>". */
type Command =
  | { do: 'allow' | 'deny' | 'forget' }
  | { do: 'power'; power: Power }
  | { do: 'art mode'; on: boolean }
  | { do: 'move'; ip: string }
  | { do: 'close channels'; code: number }
  | { do: 'behave'; behaviour: Partial<TvBehaviour> }
  | { do: 'delete'; id: string }
  | { do: 'receive' }

interface LivingRoom {
  clock: { now(): number; advanceClockTo(timeOfDay: string): void }
  tvs: SimulatedTv[]
  /** The addresses of the account server's page and of the simulated AI app. The page with the TVs links to both. */
  accountPage?: string
  aiAppPage?: string | null
  /** How the user has arranged the TVs on a wall. Undefined if the user hasn't made a wall. */
  wall?: () => ArrangedWall | undefined
}

const files: Record<string, [type: string, content: string]> = {
  '/': ['text/html; charset=utf-8', page],
  '/page.js': ['text/javascript; charset=utf-8', script],
  '/page.css': ['text/css; charset=utf-8', style],
}

const fonts: Record<string, string> = {
  '/title.woff2': '@fontsource/instrument-serif/files/instrument-serif-latin-400-normal.woff2',
  '/text.woff2': '@fontsource/hind-madurai/files/hind-madurai-latin-400-normal.woff2',
  '/text-strong.woff2': '@fontsource/hind-madurai/files/hind-madurai-latin-600-normal.woff2',
}

/**
 * Answers the requests of the simulated home's page: for its files, for the state and pictures of the TVs, and for
 * controlling a TV or the clock. Answers all other requests with 404.
 */
export async function answerLivingRoomRequest(
  room: LivingRoom,
  request: IncomingMessage,
  response: ServerResponse,
) {
  const { tvs } = room
  const { pathname, searchParams } = new URL(request.url ?? '/', 'http://home')
  const [, number, , contentId] = /^\/tvs\/(\d+)(\/pictures\/([\w-]+))?$/.exec(pathname) ?? []
  const tv = tvs[Number(number)]
  const file = files[pathname]
  const font = fonts[pathname]

  if (file) response.writeHead(200, { 'content-type': file[0] }).end(file[1])
  else if (font) {
    const path = createRequire(import.meta.url).resolve(font)
    response.writeHead(200, { 'content-type': 'font/woff2', 'cache-control': 'max-age=86400' })
    response.end(await readFile(path))
  } else if (pathname === '/changes') streamRoomState(room, response)
  else if (pathname === '/clock' && request.method === 'POST') {
    room.clock.advanceClockTo(await bodyOf(request))
    response.writeHead(204).end()
  } else if (tv && request.method === 'POST') {
    await runCommand(tv, JSON.parse(await bodyOf(request)) as Command)
    response.writeHead(204).end()
  } else {
    const piece = tv?.gallery.find(contentId)
    if (!tv || !piece) return void response.writeHead(404).end()
    response.writeHead(200, { 'content-type': 'image/jpeg', 'cache-control': 'max-age=86400' })
    response.end(
      await (searchParams.has('small') ? tv.pictures.smallPreview(piece) : tv.pictures.largePreview(piece)),
    )
  }
}

function runCommand(tv: SimulatedTv, command: Command): unknown {
  switch (command.do) {
    case 'allow':
      return tv.allowCurrentOrNextClient()
    case 'deny':
      return tv.denyCurrentOrNextClient()
    case 'forget':
      return tv.forgetClients()
    case 'power':
      return tv.setPower(command.power)
    case 'art mode':
      return tv.art.setArtMode(command.on)
    case 'move':
      return tv.changeIp(command.ip)
    case 'close channels':
      return tv.closeChannels(command.code)
    case 'behave':
      Object.assign(tv.behaviour, command.behaviour)
      return tv.eventLog.reportChange()
    case 'delete':
      return tv.deletePiece(command.id)
    case 'receive':
      return sendFromPhone(tv)
  }
}

/** Sends a random picture to the TV, as another person in the home could do with a phone. */
async function sendFromPhone(tv: SimulatedTv) {
  const upright = tv.behaviour.hangs === 'portrait'
  const size = upright ? { width: 2160, height: 3840 } : { width: 3840, height: 2160 }
  const hanging = new Set(tv.gallery.pieces.map(({ work }) => work))
  const others = works.filter(({ id, width, height }) => !hanging.has(id) && height > width === upright)
  const work = others[Math.floor(Math.random() * others.length)] ?? works[0]!
  await tv.receivePictureFromPhone(await renderWork(work, size))
}

/**
 * How often the server checks the arrangement of the wall and the time. Unlike changes of a TV, changes of these two
 * aren't reported as events.
 */
const CHECK_INTERVAL_MS = 1000

const timeOf = (moment: Date) =>
  [moment.getHours(), moment.getMinutes()].map((part) => String(part).padStart(2, '0')).join(':')

/** Sends the state of the room at once and after every change. Changes in quick succession are sent together. */
function streamRoomState({ tvs, accountPage, aiAppPage, wall, clock }: LivingRoom, response: ServerResponse) {
  response.writeHead(200, { 'content-type': 'text/event-stream', 'cache-control': 'no-store' })
  let waiting: NodeJS.Timeout | undefined
  let told = ''
  const tell = () => {
    waiting = undefined
    const places = positionTvs(tvs, wall?.())
    const time = timeOf(new Date(clock.now()))
    const room = JSON.stringify({
      time,
      choices: faultChoices,
      accountPage,
      aiAppPage,
      tvs: tvs.map((tv, i) => describeTvForPage(tv, places[i]!)),
    })
    if (room !== told) response.write(`data: ${room}\n\n`)
    told = room
  }
  tell()
  const looking = setInterval(tell, CHECK_INTERVAL_MS)
  const ends = tvs.map((tv) =>
    tv.eventLog.onChange(() => {
      waiting ??= setTimeout(tell, 50)
    }),
  )
  response.on('close', () => {
    clearTimeout(waiting)
    clearInterval(looking)
    for (const end of ends) end()
  })
}

async function bodyOf(request: IncomingMessage) {
  const chunks: Buffer[] = []
  for await (const chunk of request) chunks.push(chunk as Buffer)
  return Buffer.concat(chunks).toString()
}
