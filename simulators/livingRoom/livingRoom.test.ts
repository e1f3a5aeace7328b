import { afterEach, beforeEach, expect, test } from 'vitest'
import { startHome, type SimulatedHome } from '../home'

let home: SimulatedHome

beforeEach(async () => {
  home = await startHome({ tvs: [{ pieces: 1 }] })
})
afterEach(() => home.stop())

test('the page shows what a TV displays and chooses Allow on it', async () => {
  const tv = home.tvs[0]!
  const choice = tv.pairing.ask('Orvella', 60_000)

  const changes = await fetch(`${home.address}/changes`)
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

test('a page of another origin has no say in the home', async () => {
  const answer = await fetch(`${home.address}/tvs/0`, {
    method: 'POST',
    headers: { origin: 'http://127.0.0.1:1' },
    body: JSON.stringify({ do: 'power', power: 'off' }),
  })
  expect([answer.status, home.tvs[0]?.power]).toEqual([403, 'on'])
})
