/*
 * Tests the simulated home's page server over real HTTP, and the layout of its TVs directly. A
 * fresh home with one TV is started for each test, but the layout test doesn't use it: it builds
 * TVs that are never started and passes them to positionTvs.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { startHome, type SimulatedHome } from '../home'
import { SimulatedTv } from '../tv/simulatedTv'
import { positionTvs, type ScreenPosition } from './tvPositions'

let home: SimulatedHome

beforeEach(async () => {
  home = await startHome({ tvs: [{ pieces: 1 }] })
})
afterEach(() => home.stop())

test('the page shows the piece on a TV, and can press "Allow" on the TV', async () => {
  const tv = home.tvs[0]!
  const choice = tv.pairing.showPrompt('Orvella', 60_000)

  const changes = await fetch(`${home.address}/changes`)
  // The server writes the whole state as soon as a client connects. The prompt must be open before
  // that, or this first state wouldn't contain it.
  const { value } = await changes.body!.getReader().read()
  const room = JSON.parse(Buffer.from(value!).toString().replace('data: ', '')) as {
    tvs: { asking: string; piece: { id: string } }[]
  }
  expect(room.tvs[0]).toMatchObject({ asking: 'Orvella', piece: { id: 'MY_F0001' } })
  const picture = await fetch(`${home.address}/tvs/0/pictures/${room.tvs[0]?.piece.id}`)
  expect(picture.headers.get('content-type')).toBe('image/jpeg')

  await fetch(`${home.address}/tvs/0`, { method: 'POST', body: JSON.stringify({ do: 'allow' }) })
  expect(await choice).toBe('allowed')
})

test('a page of another origin cannot control the home', async () => {
  const answer = await fetch(`${home.address}/tvs/0`, {
    method: 'POST',
    headers: { origin: 'http://127.0.0.1:1' },
    body: JSON.stringify({ do: 'power', power: 'off' }),
  })
  // The power shows that the command wasn't run, which the status alone wouldn't prove.
  expect([answer.status, home.tvs[0]?.power]).toEqual([403, 'on'])
})

test('TVs of a wall hang as arranged, others hang beside it, and without a wall all hang in a row', () => {
  const tv = (ip: string, modelName: string) => new SimulatedTv({ ip, device: { modelName } })
  const tvs = [tv('192.168.77.21', 'QE65LS03D'), tv('192.168.77.22', 'QE65LS03D'), tv('192.168.77.23', '')]
  const rounded = (places: ScreenPosition[]) => places.map(({ x, y }) => [Math.round(x), Math.round(y)])
  expect(rounded(positionTvs(tvs))).toEqual([[0, -40], [149, -40], [298, -34]]) // prettier-ignore

  const panels = [
    { tvKey: tvs[1]!.id, x: 10, y: 0, sizeInches: 65 },
    { tvKey: 'manual:192.168.77.21', x: 10, y: 86, sizeInches: 55 },
  ]
  // The places follow the order of tvs, not of panels: the first TV is found by its "manual:" key,
  // the second by its id, and the third has no panel.
  expect(rounded(positionTvs(tvs, { panels }))).toEqual([[10, 86], [10, 0], [199, 43]]) // prettier-ignore
})
