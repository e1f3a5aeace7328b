// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen, within } from '@testing-library/react'
import { Route, Routes } from 'react-router'
import { afterEach, expect, test } from 'vitest'
import { Toaster } from '../../parts/Toaster'
import { openTestWindow } from '../../testWindow'
import { WallSavedScreen } from './WallSavedScreen'

globalThis.ResizeObserver ??= class {
  observe() {}
  unobserve() {}
  disconnect() {}
}
afterEach(cleanup)

test('if a wall can’t be saved as a scene, the dialog keeps the typed name', async () => {
  openTestWindow(
    <>
      <Routes>
        <Route path="/walls/:wallId/saved" element={<WallSavedScreen />} />
      </Routes>
      <Toaster />
    </>,
    {
      at: '/walls/wall/saved',
      bridge: {
        walls: {
          listSetups: () => [],
          saveCurrent: () => {
            throw new Error('No TV answered')
          },
        },
      },
      prepare: ({ getActions }) =>
        getActions().walls.setItems([{ id: 'wall', name: 'Hall', gapCm: 5, bezel: 'gray', panels: [] }]),
    },
  )
  fireEvent.click(await screen.findByRole('button', { name: 'Save' }))
  const dialog = within(await screen.findByRole('dialog'))
  fireEvent.change(dialog.getByRole('textbox'), { target: { value: 'Evening' } })
  fireEvent.click(dialog.getByRole('button', { name: 'Save' }))
  await screen.findByText(/Couldn't save the wall|No TV answered/)
  // A closed dialog disappears after 200 ms.
  await act(() => new Promise((resolve) => setTimeout(resolve, 300)))
  expect(screen.getByDisplayValue('Evening')).toBeTruthy()
})
