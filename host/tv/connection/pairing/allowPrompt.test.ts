import { expect, test } from 'vitest'
import type { TvAuthorizationPrompt, TvRecord } from '../../../../shared/bridge/tv'
import { NotAllowedError } from '../../tvRefusals'
import { authorizationPromptFor } from './allowPromptTexts'

test.each<[TvRecord | null, Partial<TvAuthorizationPrompt>, string]>([
  [null, { tv: null, is2024OrNewer: false }, 'Your TV'],
  [
    { ip: '192.168.77.21', _detectedModel: '24_SIM', _detectedModelYear: 24 },
    { tv: { name: 'Samsung Frame TV', ip: '192.168.77.21', modelName: '24_SIM' }, is2024OrNewer: true },
    'Samsung Frame TV',
  ],
  [
    {
      ip: '192.168.77.21',
      name: 'Frame',
      customName: 'Hallway',
      modelName: 'LS03',
      _detectedModelYear: 'unknown',
    },
    { tv: { name: 'Hallway', ip: '192.168.77.21', modelName: 'LS03' }, is2024OrNewer: false },
    'Hallway',
  ],
])('the message names the TV that asks: %j', (tv, expected, name) => {
  expect(authorizationPromptFor('off', new NotAllowedError('denied'), tv)).toEqual({
    phase: 'authorization_rejected',
    reason: 'authorization_rejected',
    status: 'error',
    waiting: false,
    terminal: true,
    canDismiss: true,
    title: 'Connection Denied on TV',
    message: 'The TV denied the connection. Try again and click Allow on the TV.',
    detail: `${name} rejected the connection request from Orvella.`,
    ...expected,
  })
})
