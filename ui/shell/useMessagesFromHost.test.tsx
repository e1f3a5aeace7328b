// @vitest-environment jsdom
import { act, cleanup } from '@testing-library/react'
import toast from 'react-hot-toast'
import { afterEach, expect, test, vi } from 'vitest'
import { openTestWindow } from '../testWindow'
import { useMessagesFromHost } from './useMessagesFromHost'

// Checks that messages are taken from the host only while the window has the focus. `waiting`
// plays the host's queue, and the spy on `toast.error` collects the texts shown.
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

test('messages wait on the host until the user looks at the window', async () => {
  const shown = vi.spyOn(toast, 'error').mockReturnValue('')
  const texts = () => shown.mock.calls.map(([text]) => text)
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(false)
  let waiting = ['The hall is nearly full.']
  const Effect = () => {
    useMessagesFromHost()
    return null
  }
  // `splice(0)` empties the queue as it returns it, so a message taken too early or twice would
  // change the texts.
  const { fire } = openTestWindow(<Effect />, {
    bridge: { window: { takeUserMessages: () => waiting.splice(0) } },
  })
  // Without the focus, the hook hasn't subscribed, so this event takes nothing and the message
  // stays in `waiting`.
  await act(async () => fire('window.onUserMessage'))
  expect(texts()).toEqual([])

  hasFocus.mockReturnValue(true)
  await act(async () => void window.dispatchEvent(new Event('focus')))
  expect(texts()).toEqual(['The hall is nearly full.'])

  waiting = ['The attic is nearly full.']
  await act(async () => fire('window.onUserMessage'))
  expect(texts()).toEqual(['The hall is nearly full.', 'The attic is nearly full.'])
})
