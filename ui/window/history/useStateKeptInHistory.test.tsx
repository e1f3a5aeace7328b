// @vitest-environment jsdom
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { Route, Routes, useNavigate } from 'react-router'
import { afterEach, expect, test } from 'vitest'
import { openTestWindow } from '../../testWindow'
import { useStateKeptInHistory } from './useStateKeptInHistory'

afterEach(cleanup)

function Form() {
  const [text, setText, finish] = useStateKeptInHistory('text', () => '')
  return (
    <>
      <input value={text} onChange={(event) => setText(event.target.value)} />
      <button onClick={() => setText('')}>Clear</button>
      <button onClick={() => finish()}>Finish</button>
      <button onClick={() => finish('saved')}>Save</button>
    </>
  )
}

function Buttons() {
  const navigate = useNavigate()
  return (
    <>
      <button onClick={() => void navigate('/elsewhere')}>Leave</button>
      <button onClick={() => void navigate('/form')}>New</button>
      <button onClick={() => void navigate(-1)}>Go back</button>
      <button onClick={() => void navigate(1)}>Go forward</button>
    </>
  )
}

test.each([
  ['stays when the user returns', ['Leave', 'Go back'], 'half'],
  ['can be empty again', ['Clear', 'Leave', 'Go back'], ''],
  ['belongs to its own place', ['Leave', 'New'], ''],
  ['is that of the place to which the user returns', ['New', 'Clear', 'Go back'], 'half'],
  ['is that of the place to which the user goes forward', ['New', 'Clear', 'Go back', 'Go forward'], ''],
  ['is deleted with its place', ['Go back', 'Leave', 'New'], ''],
  ['is gone after it is finished', ['Finish', 'Leave', 'Go back'], ''],
  ['is replaced by its result', ['Save', 'Leave', 'Go back'], 'saved'],
])('unfinished work %s', (_, steps, expected) => {
  openTestWindow(
    <>
      <Buttons />
      <Routes>
        <Route path="/form" element={<Form />} />
        <Route path="*" element="Elsewhere" />
      </Routes>
    </>,
  )
  fireEvent.click(screen.getByText('New'))
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'half' } })
  for (const step of steps) fireEvent.click(screen.getByText(step))
  expect(screen.getByRole<HTMLInputElement>('textbox').value).toBe(expected)
})
