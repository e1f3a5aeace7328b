// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { useGo, useGoOn } from './place'
import { openTestWindow } from './testWindow'

afterEach(cleanup)

function Work({ work }: { work: Promise<void> }) {
  const go = useGo()
  const leadOn = useGoOn()
  const begin = async () => {
    const goOn = leadOn()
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
  ['leads on', [], '/result'],
  ['leaves a user alone who has gone elsewhere', ['Leave'], '/elsewhere'],
])('work that ends %s', async (_, meanwhile, path) => {
  let end = () => {}
  const window = openTestWindow(<Work work={new Promise((resolve) => (end = resolve))} />)
  for (const name of ['Begin', ...meanwhile]) fireEvent.click(screen.getByText(name))
  await act(async () => end())
  expect(window.place().path).toBe(path)
})
