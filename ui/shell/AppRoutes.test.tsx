// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter, useNavigate } from 'react-router'
import { afterEach, expect, test } from 'vitest'
import { AppRoutes } from './AppRoutes'

afterEach(cleanup)

const Back = () => {
  const navigate = useNavigate()
  return <button onClick={() => void navigate(-1)}>Back</button>
}

const open = (...entries: string[]) =>
  render(
    <MemoryRouter initialEntries={entries} initialIndex={entries.length - 1}>
      <Back />
      <AppRoutes />
    </MemoryRouter>,
  )

test('an unknown path shows Home and leaves no trace in the history', async () => {
  open('/settings', '/nowhere')
  expect(await screen.findByText('Home')).toBeTruthy()
  fireEvent.click(screen.getByText('Back'))
  expect(await screen.findByText('Settings')).toBeTruthy()
})

test('a written path wins over a parameter', async () => {
  open('/scenes/new')
  expect(await screen.findByText('Compose a scene')).toBeTruthy()
})
