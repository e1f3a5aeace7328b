// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { StoreProvider } from 'easy-peasy'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { artworkFromRecord } from '../../../../shared/artwork/artworkRecords'
import { createFakeBridge } from '../../../../shared/bridge/fake'
import type { UploadResult } from '../../../../shared/bridge/sending'
import { tvNameOf } from '../../../../shared/tvName'
import { appStore } from '../../../appStore'
import { installTestBridge } from '../../../bridge'
import { Dialog } from '../../../parts/Dialog'
import type { WindowTv } from '../../../window/savedTvs'
import { SendCard } from './sendCard'
import { SendCardsCorner } from './SendCardsCorner'
import { deliver } from '../deliver'
import { readingTimes } from '../showDeliveryResult'

const [hall, attic] = ['Hall', 'Attic'].map((name, i): WindowTv => ({
  ip: `10.0.0.${i + 1}`,
  name,
  orientation: 'landscape',
})) as [WindowTv, WindowTv]
const work = (id: string) =>
  artworkFromRecord({ id, source: 'met', urls: { full: `https://art.example/${id}.jpg` } })

let ends: Record<string, () => void>
let shownOn: string[]

beforeEach(() => {
  Object.assign(readingTimes, { finishing: 1, beforeQuestion: 1, withoutQuestion: 1 })
  ends = {}
  shownOn = []
  const sent = { success: true, category_id: 'MY-C0002', skippedDuplicate: false, image_hash: 'a' }
  const { bridge } = createFakeBridge({
    tvConnection: { getStatus: () => ({ state: 'authorized', ip: hall.ip }) as never, reach: () => {} },
    image: {
      downloadOriginal: () => '/tmp/download.jpg',
      fitToTv: () => '/tmp/made.jpg',
      upload: (_path, tv) => {
        const name = tvNameOf(tv as WindowTv)
        return new Promise<UploadResult>((resolve) => {
          ends[name] = () => resolve({ ...sent, content_id: `MY_${name}` } as UploadResult)
        })
      },
    },
    file: { deleteTemp: () => true },
    tvArt: { selectImage: (tv) => (shownOn.push(tvNameOf(tv as WindowTv)), null) },
  })
  installTestBridge(bridge)
  appStore.getActions().tvManagement.setSelectedTVs([hall, attic])
  render(
    <StoreProvider store={appStore}>
      <SendCardsCorner />
    </StoreProvider>,
  )
})
afterEach(() => {
  cleanup()
  appStore.getActions().showOnTvPrompt.hide()
})

async function send(tv: WindowTv) {
  act(() => void deliver({ pictures: [{ image: work(tvNameOf(tv)) }], tv, isSendOnly: true }))
  await waitFor(() => expect(ends[tvNameOf(tv)]).toBeTruthy())
}
const end = (tv: WindowTv) => act(async () => ends[tvNameOf(tv)]!())
const settled = () => act(() => new Promise((resolve) => setTimeout(resolve, 100)))

/** Presses "Show on TV" as long as Orvella asks, and returns the names of the TVs that were told to show a picture. */
async function showAll(): Promise<string[]> {
  for (let i = 0; i < 4; i++) {
    await settled()
    const [button] = screen.queryAllByRole('button', { name: 'Show on TV' })
    if (button) fireEvent.click(button)
  }
  return shownOn.toSorted()
}

test('two pictures that arrive one after the other can both be shown', async () => {
  await send(hall)
  await send(attic)
  await end(hall)
  await settled()
  await end(attic)
  expect(await showAll()).toEqual(['Attic', 'Hall'])
})

test('a picture that arrives while the next picture’s dialog is open can be shown afterwards', async () => {
  await send(hall)
  const dialog = render(
    <Dialog isOpen title="Which collection?" onClose={() => {}}>
      For the next picture
    </Dialog>,
  )
  await end(hall)
  await settled()
  dialog.unmount()
  expect(await showAll()).toEqual(['Hall'])
})

test('a picture that arrives while photos are sent to another TV can be shown afterwards', async () => {
  const batch = new SendCard('batch')
  act(() => batch.update({ isProcessing: true, totalImages: 30 }))
  await send(hall)
  await end(hall)
  await settled()
  act(() => batch.close())
  expect(await showAll()).toEqual(['Hall'])
})

test('a TV that was renamed after the send has its new name on the card', async () => {
  await send(hall)
  await end(hall)
  await settled()
  expect(screen.getByText('Hall')).toBeTruthy()
  act(
    () => void appStore.getActions().tvManagement.setSelectedTVs([{ ...hall, customName: 'Library' }, attic]),
  )
  expect(screen.getByText('Library')).toBeTruthy()
})

test('when a question is answered, the element that had the focus before gets it back', async () => {
  render(<button>Send to…</button>)
  const button = screen.getByText('Send to…')
  button.focus()
  act(() => void appStore.getActions().showOnTvPrompt.show({ contentId: 'MY_F1' }))
  expect(document.activeElement).not.toBe(button)
  fireEvent.click(screen.getByText('Not now'))
  expect(document.activeElement).toBe(button)
})

test('a question about an unknown TV speaks of "your TV"', () => {
  act(() => void appStore.getActions().showOnTvPrompt.show({ contentId: 'MY_F1' }))
  expect(screen.getByText('your TV')).toBeTruthy()
})
