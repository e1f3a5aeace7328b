// @vitest-environment jsdom
import { act, cleanup, screen, waitFor } from '@testing-library/react'
import toast from 'react-hot-toast'
import { afterEach, expect, test, vi } from 'vitest'
import type { FakeAnswers } from '../../shared/bridge/fake'
import { sessionStore } from '../window/account/sessionStore'
import { RequestFailure } from '../window/requestFailure'
import { openTestWindow } from '../testWindow'
import { aiArtApi, type PaintingAnswer } from './aiArtApi'
import { paintingUnderWay, withPaintingUnderWay, type AiPendingPainting } from './studio/paintingUnderWay'
import { useStudio, type Studio } from './studio/useStudio'
import { useDeletePaintingDialog } from './useDeletePaintingDialog'
import { usePaintings } from './usePaintings'

afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

/** Orders a painting, which stays in progress until the returned function is called. */
function order() {
  let finish = () => {}
  const painting = withPaintingUnderWay(
    {} as AiPendingPainting,
    () => new Promise<void>((resolve) => (finish = resolve)),
  )
  return () => {
    finish()
    return painting
  }
}

test('a painting that is finished while "AI Art" is open appears there', async () => {
  const row = (id: string) => ({ id, url: `/${id}.jpg` })
  const list = vi.spyOn(aiArtApi, 'listPaintings').mockResolvedValue({ paintings: [row('old')], total: 1 })
  const finish = order()
  const List = () => usePaintings(() => {}).paintings.map(({ id }) => <p key={id}>{id}</p>)
  openTestWindow(<List />)
  await waitFor(() => screen.getByText('old'))
  list.mockResolvedValue({ paintings: [row('new'), row('old')], total: 2 })
  await act(finish)
  expect(screen.getAllByText(/old|new/).map((item) => item.textContent)).toEqual(['new', 'old'])
})

/** Orders a painting on the "Create with AI" screen, and leaves the screen before the server answers. */
async function orderAndLeave(bridge?: FakeAnswers) {
  let answer!: (result: PaintingAnswer | Promise<never>) => void
  vi.spyOn(aiArtApi, 'generate').mockReturnValue(new Promise((resolve) => (answer = resolve)))
  const styles = [{ id: 'impressionist', label: 'Impressionist', group: 'style' as const }]
  let studio!: Studio
  const Screen = () => {
    studio = useStudio({ styles, examples: [] }, null, () => {})
    return null
  }
  const { callsTo } = openTestWindow(<Screen />, { bridge })
  act(() => studio.switchTo('describe'))
  act(() => studio.setWords('A quiet lake'))
  await act(() => studio.openRecap())
  act(() => void studio.paint())
  cleanup()
  return { callsTo, answer }
}

test('a painting that fails after the user has left the screen is reported', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const told = vi.spyOn(toast, 'error').mockReturnValue('')
  const { answer } = await orderAndLeave()
  answer(Promise.reject(new RequestFailure('Refused', 'POST', '/', 422, { error: 'Not this one.' })))
  await waitFor(() => expect(told).toHaveBeenCalledWith('Not this one.'))
})

test('a painting that the account didn’t store is saved on this computer if the user has left the screen', async () => {
  const { answer, callsTo } = await orderAndLeave({
    image: { downloadOriginal: () => '/temp/lake.jpg' },
    collections: { saveToDownloads: () => ({ savedPath: '/library/lake.jpg' }) as never },
  })
  answer({ url: 'https://art.example/lake.jpg', width: 3840, height: 2160, saved: null })
  await waitFor(() =>
    expect(callsTo('collections.saveToDownloads')).toMatchObject([
      [{ imagePath: '/temp/lake.jpg', sourceImage: { title: 'A quiet lake' } }],
    ]),
  )
})

test('a painting that another device has deleted leaves the list without an error message', async () => {
  const told = vi.spyOn(toast, 'error').mockReturnValue('')
  vi.spyOn(aiArtApi, 'deletePainting').mockRejectedValue(new RequestFailure('Gone', 'DELETE', '/', 404))
  const gone = vi.fn()
  const Delete = () => {
    const { askToDelete, confirmDialog } = useDeletePaintingDialog(gone)
    return <button onClick={() => askToDelete('p1')}>ask{confirmDialog}</button>
  }
  openTestWindow(<Delete />)
  await act(async () => screen.getByText('ask').click())
  await act(async () => screen.getByRole('button', { name: 'Delete' }).click())
  expect(gone).toHaveBeenCalledWith('p1')
  expect(told).not.toHaveBeenCalled()
})

test('after a sign-out, the next user can order a painting at once, and the end of the old one doesn’t end the new one', async () => {
  const finishFirst = order()
  sessionStore.clearPageCopyForNextSignIn()
  expect(paintingUnderWay()).toBeNull()
  const finishSecond = order()
  await finishFirst()
  expect(paintingUnderWay()).not.toBeNull()
  await finishSecond()
  expect(paintingUnderWay()).toBeNull()
})
