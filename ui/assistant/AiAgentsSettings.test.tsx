// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { AssistantStatus } from '../../shared/bridge/assistant'
import { openTestWindow } from '../testWindow'
import { AiAgentsSettings } from './AiAgentsSettings'

afterEach(cleanup)

test('the switch for AI agents is disabled until the host has told whether access is allowed', async () => {
  const status = { enabled: true, lastActivity: null, launch: null } as unknown as AssistantStatus
  openTestWindow(<AiAgentsSettings initialStatus={null} />, {
    bridge: { assistant: { getStatus: () => status } },
  })
  const toggle = () => screen.getByRole<HTMLButtonElement>('switch', { name: 'Allow AI agents' })
  expect([toggle().disabled, toggle().ariaChecked]).toEqual([true, 'false'])
  await act(async () => fireEvent.focus(window))
  expect([toggle().disabled, toggle().ariaChecked]).toEqual([false, 'true'])
})
