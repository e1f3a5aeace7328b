// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { openTestWindow } from '../testWindow'
import { Sidebar } from './sidebar/Sidebar'
import { TitleBar } from './titleBar/TitleBar'

const { part, mend } = vi.hoisted(() => {
  let isBroken = true
  const part = (name: string) => () => {
    if (isBroken) throw new Error(`${name} can't be drawn`)
    return name
  }
  return { part, mend: () => (isBroken = false) }
})
vi.mock('../account/UserAvatar', () => ({ UserAvatar: part('Anna') }))
vi.mock('./titleBar/GlobalSearch', () => ({ GlobalSearch: part('Search') }))
afterEach(cleanup)

test('if the title bar or the sidebar fails, the screen stays usable, and the user can try again', () => {
  openTestWindow(
    <>
      <TitleBar />
      <Sidebar />
      <main>The screen</main>
    </>,
  )
  expect(screen.getByText('The screen')).toBeTruthy()
  mend()
  for (const again of screen.getAllByRole('button', { name: 'Try Again' })) fireEvent.click(again)
  expect([screen.getByText('Anna'), screen.getByText('Search')]).toHaveLength(2)
})
