// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { useGo, usePrepareGoIfStillHere } from './navigation'
import { openTestWindow } from '../../testWindow'

afterEach(cleanup)

function Work({ work }: { work: Promise<void> }) {
  const go = useGo()
  const goIfStillHere = usePrepareGoIfStillHere()
  const begin = async () => {
    const goOn = goIfStillHere()
    await work
    goOn('/result')
  }
  return (
    <>
      <button onClick={() => void begin()}>Begin</button>
      <button onClick={() => go('/elsewhere')}>Leave</button>
    </>
  )
}

test.each([
  ['opens its result', [], '/result'],
  ['stays where the user has gone meanwhile', ['Leave'], '/elsewhere'],
])('when work ends, the window %s', async (_, meanwhile, path) => {
  let end = () => {}
  const window = openTestWindow(<Work work={new Promise((resolve) => (end = resolve))} />)
  for (const name of ['Begin', ...meanwhile]) fireEvent.click(screen.getByText(name))
  await act(async () => end())
  expect(window.place().path).toBe(path)
})
