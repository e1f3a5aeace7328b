// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import toast from 'react-hot-toast'
import { afterEach, expect, test, vi } from 'vitest'
import { artworkFromRecord } from '../../../shared/artwork/artworkRecords'
import type { Artwork } from '../../../shared/artwork'
import type { FakeAnswers } from '../../../shared/bridge/fake'
import type { TvPresence } from '../../../shared/bridge/sending'
import type { Wall } from '../../../shared/bridge/settings'
import { codedError, type ErrorCode } from '../../../shared/errorCodes'
import type { WindowTv } from '../../window/savedTvs'
import type { appStore } from '../../appStore'
import { openTestWindow } from '../../testWindow'
import { SendToProvider } from './SendToProvider'
import { useAskForTvToSendTo } from './sendToContext'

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
const monet = artworkFromRecord({ id: 'monet', source: 'met' })
const collage = artworkFromRecord({
  id: 'collage',
  recipe: { kind: 'collage', cells: [] } as unknown as Artwork['recipe'],
})

const onHall: TvPresence = {
  tvKey: 'Hall',
  name: 'Hall',
  contentId: 'MY_F0007',
  categoryId: 'MY-C0002',
  lastSentAt: '2025-03-01T10:00:00.000Z',
  version: '2025:03:01 10:00:00',
  state: 'present',
}

async function open({
  tvs,
  walls = [],
  images = [monet],
  bridge = {},
}: {
  tvs: WindowTv[]
  walls?: Wall[]
  images?: Artwork[]
  bridge?: FakeAnswers
}) {
  const onSendToTv = vi.fn()
  const Opener = () => {
    const askForTv = useAskForTvToSendTo()
    const send = async () => {
      const target = await askForTv([null, ...images])
      if (target) onSendToTv(images, target.tv, ...(target.isAgain ? ['again'] : []))
    }
    return <button onClick={() => void send()}>open</button>
  }
  const window = openTestWindow(
    <SendToProvider>
      <Opener />
    </SendToProvider>,
    {
      bridge: {
        walls: { getStatus: () => [{ tvKey: 'Hall', state: 'authorized', orientation: null }] },
        tvConnection: { reach: () => {} },
        ...bridge,
      },
      prepare: (store) => {
        store.getActions().tvManagement.setSelectedTVs(tvs)
        store.getActions().walls.setItems(walls)
      },
    },
  )
  await press('open')
  return { ...window, onSendToTv }
}

const press = (name: string | RegExp) =>
  act(async () => void fireEvent.click(screen.getByRole('button', { name })))
const rows = () =>
  [...screen.getByRole('dialog').querySelectorAll('li, section > button')].map((row) => row.textContent)

afterEach(() => {
  cleanup()
  localStorage.clear()
  vi.restoreAllMocks()
})

test('the dialog doesn’t open if there is no TV or only one', async () => {
  const told = vi.spyOn(toast, 'error').mockReturnValue('')
  expect((await open({ tvs: [] })).onSendToTv).not.toHaveBeenCalled()
  expect(told).toHaveBeenCalledWith('No TVs saved. Add a TV in Settings first.')
  cleanup()
  const { onSendToTv, store } = await open({ tvs: [hall], walls: [stairs] })
  expect(onSendToTv.mock.calls).toEqual([[[monet], hall]])
  expect(store.getState().sendTargetTvKey.value).toBe('Hall')
})

test('the caller gets the chosen TV, and the next import suggests the same TV', async () => {
  const { onSendToTv, store } = await open({ tvs: [hall, attic, barn], walls: [stairs] })
  expect(rows()).toEqual([
    'HallConnected',
    'BarnOffline · connects when you send',
    'StairsWhole wall · 1 TV, 0 connected',
    'AtticOffline · connects when you send',
  ])
  await press(/^Attic/)
  expect(onSendToTv.mock.calls).toEqual([[[monet], attic]])
  expect(store.getState().sendTargetTvKey.value).toBe('Attic')
})

test('choosing a wall opens it with the artworks, but no wall is offered for a single collage', async () => {
  const { place, onSendToTv } = await open({ tvs: [hall, attic], walls: [stairs], images: [monet, collage] })
  await press(/Whole wall/)
  expect(place()).toEqual({ path: '/walls/stairs%2F1', state: { sendImages: [monet, collage] } })
  expect(onSendToTv).not.toHaveBeenCalled()
  cleanup()

  await open({ tvs: [hall, attic], walls: [stairs], images: [collage] })
  expect(rows()).toHaveLength(2)
})

test('an artwork that the TV has can be shown without a send, and sent again if the TV has lost it', async () => {
  const told = vi.spyOn(toast, 'error').mockReturnValue('')
  const failures: ErrorCode[] = ['NOT_CONNECTED', 'TV_REFUSED']
  const { onSendToTv, callsTo } = await open({
    tvs: [hall, attic],
    bridge: {
      tvTracking: { getSourcePresence: () => [{ tvs: [onHall] }] },
      tvArt: {
        selectImage: () => {
          throw codedError(failures.shift()!, 'No')
        },
      },
    },
  })
  await press('HallAlready on this TV · Connected')
  expect(onSendToTv).not.toHaveBeenCalled()
  await press('Show on TV')
  expect(told).toHaveBeenCalledWith("Couldn't reach Hall")
  await press('Show on TV')
  expect(callsTo('tvArt.selectImage')[1]).toEqual([hall, 'MY_F0007', 'MY-C0002', true, onHall.version])
  expect(screen.getByText('No longer on')).toBeTruthy()

  await press('Send again')
  expect(onSendToTv.mock.calls).toEqual([[[monet], hall, 'again']])
  expect(screen.queryByText('No longer on')).toBeNull()
})

test('of two artworks that are sent shortly after each other, both arrive, and a double-click sends one once', async () => {
  const lookups: Array<() => void> = []
  const bridge = {
    tvTracking: { getSourcePresence: () => new Promise<[]>((found) => lookups.push(() => found([]))) },
  }
  const onSendToTv = vi.fn()
  const Openers = () => {
    const askForTv = useAskForTvToSendTo()
    const send = async (image: Artwork) => {
      const target = await askForTv([image])
      if (target) onSendToTv([image], target.tv)
    }
    return [monet, { ...monet, id: 'manet' }].map((image) => (
      <button key={image.id} onClick={() => void send(image)}>
        {image.id}
      </button>
    ))
  }
  const prepare = (store: typeof appStore) => store.getActions().tvManagement.setSelectedTVs([hall])
  openTestWindow(<SendToProvider children={<Openers />} />, { bridge, prepare })
  for (const name of ['monet', 'monet', 'manet']) await press(name)
  await act(async () => lookups.forEach((answer) => answer()))
  await press('manet')
  await act(async () => lookups.at(-1)!())
  expect(onSendToTv.mock.calls.map(([[image]]) => (image as Artwork).id)).toEqual(['monet', 'manet'])
})

test.each([0, 100])(
  'after a double-click, the card for an artwork that the TV has is open, also if the lookup takes %i ms',
  async (ms) => {
    const getSourcePresence = () =>
      new Promise<never>((found) => setTimeout(() => found([{ tvs: [onHall] }] as never), ms))
    const told = vi.spyOn(toast, 'success')
    await open({ tvs: [hall], bridge: { tvTracking: { getSourcePresence } } })
    await act(() => new Promise((resolve) => setTimeout(resolve, 30)))
    fireEvent.pointerDown(screen.getByText('open'))
    await press('open')
    await screen.findByRole('button', { name: 'Send again' })
    expect(told).not.toHaveBeenCalled()
  },
)

test('the question about the next artwork stays while the TV shows the one before', async () => {
  let shown = () => {}
  await open({
    tvs: [hall],
    bridge: {
      tvTracking: { getSourcePresence: () => [{ tvs: [onHall] }] },
      tvArt: { selectImage: () => new Promise<null>((resolve) => (shown = () => resolve(null))) },
    },
  })
  await press('Show on TV')
  await act(() => new Promise((resolve) => setTimeout(resolve, 500)))
  await press('open')
  await act(async () => shown())
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Show on TV' }).disabled).toBe(false)
})

test('a send waits at most three seconds for the lookup of the TVs that have the artwork', async () => {
  vi.useFakeTimers()
  try {
    const silent = { tvTracking: { getSourcePresence: () => new Promise<never>(() => {}) } }
    const { onSendToTv } = await open({ tvs: [hall], bridge: silent })
    expect(onSendToTv).not.toHaveBeenCalled()
    await act(() => vi.advanceTimersByTimeAsync(3000))
    expect(onSendToTv.mock.calls).toEqual([[[monet], hall]])
  } finally {
    vi.useRealTimers()
  }
})
