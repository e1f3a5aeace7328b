// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { Artwork } from '../../../shared/artwork'
import type { Wall } from '../../../shared/bridge/settings'
import type { WindowTv } from '../../window/savedTvs'
import { openTestWindow } from '../../window/testWindow'
import { SendToProvider } from './SendToProvider'
import { useSendTo } from './useSendTo'

const [hall, attic, barn] = ['Hall', 'Attic', 'Barn'].map((name, i): WindowTv => {
  return { ip: `10.0.0.${i + 1}`, deviceKey: name, name }
}) as [WindowTv, WindowTv, WindowTv]
const stairs: Wall = {
  id: 'stairs/1',
  name: 'Stairs',
  gapCm: 5,
  bezel: 'gray',
  panels: ['Attic', 'Gone'].map((tvKey, i) => {
    return { tvKey, x: i * 200, y: 0, sizeInches: 55, orientation: 'landscape' }
  }),
}
const monet: Artwork = { id: 'monet', source: 'met' }
const collage: Artwork = {
  id: 'collage',
  recipe: { kind: 'collage', cells: [] } as unknown as Artwork['recipe'],
}

function open({
  tvs,
  walls = [],
  images = [monet],
}: {
  tvs: WindowTv[]
  walls?: Wall[]
  images?: Artwork[]
}) {
  const onSendToTv = vi.fn()
  const Opener = () => {
    const { openSendTo } = useSendTo()
    return <button onClick={() => openSendTo([null, ...images], { onSendToTv })}>open</button>
  }
  const window = openTestWindow(
    <SendToProvider>
      <Opener />
    </SendToProvider>,
    {
      bridge: { walls: { getStatus: () => [{ tvKey: 'Hall', state: 'authorized', orientation: null }] } },
      prepare: (store) => {
        store.getActions().tvManagement.setSelectedTVs(tvs)
        store.getActions().walls.setItems(walls)
      },
    },
  )
  press('open')
  return { ...window, onSendToTv }
}

const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }))
const rows = () =>
  [...screen.getByRole('dialog').querySelectorAll('li, section > button')].map((row) => row.textContent)

afterEach(() => {
  cleanup()
  localStorage.clear()
})

test('nobody is asked where there is no choice', () => {
  expect(open({ tvs: [] }).onSendToTv.mock.calls).toEqual([[[monet], null]])
  cleanup()
  const { onSendToTv, store } = open({ tvs: [hall], walls: [stairs] })
  expect(onSendToTv.mock.calls).toEqual([[[monet], hall]])
  expect(store.getState().sendTargetTvIp.value).toBe(hall.ip)
})

test('the chosen TV is the send target by the time it is handed back', async () => {
  const { onSendToTv, store } = open({ tvs: [hall, attic, barn], walls: [stairs] })
  await act(async () => {})
  expect(rows()).toEqual([
    'HallConnected',
    'BarnOffline · connects when you send',
    'StairsWhole wall · 1 TV, 0 connected',
    'AtticOffline · connects when you send',
  ])
  onSendToTv.mockImplementation(() => expect(store.getState().sendTargetTvIp.value).toBe(attic.ip))
  press(/^Attic/)
  expect(onSendToTv.mock.calls).toEqual([[[monet], attic]])
})

test('a wall takes the artworks along, but never a collage', () => {
  const { place, onSendToTv } = open({ tvs: [hall, attic], walls: [stairs], images: [monet, collage] })
  press(/Whole wall/)
  expect(place()).toEqual({ path: '/walls/stairs%2F1', state: { sendImages: [monet, collage] } })
  expect(onSendToTv).not.toHaveBeenCalled()
  cleanup()

  open({ tvs: [hall, attic], walls: [stairs], images: [collage] })
  expect(rows()).toHaveLength(2)
})
