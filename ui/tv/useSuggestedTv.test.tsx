// @vitest-environment jsdom
import { cleanup, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { TvConnectionStatus } from '../../shared/bridge/tv'
import type { Wall } from '../../shared/bridge/settings'
import { tvNameOf } from '../../shared/tvName'
import { openTestWindow } from '../testWindow'
import type { WindowTv } from '../window/savedTvs'
import { useSuggestedTv } from './useSuggestedTv'

const tvs = ['Hall', 'Attic', 'Barn', 'Salon'].map((name, index): WindowTv => ({
  ip: `10.0.0.${index + 1}`,
  deviceKey: name,
  name,
}))
const wall = { id: 'stairs/1', panels: [{ tvKey: 'Barn' }, { tvKey: 'Salon' }] } as Wall

const Suggestion = () => <output>{tvNameOf(useSuggestedTv() ?? {})}</output>

afterEach(() => {
  cleanup()
  localStorage.clear()
})

test.each([
  ['a TV’s screen', '/tv/Hall', 'Attic', 'Hall'],
  ['a TV’s settings', '/tv/Hall/art-settings', 'Attic', 'Hall'],
  ['a wall with the TV of the last send', '/walls/stairs%2F1', 'Salon', 'Salon'],
  ['a wall without it', '/walls/stairs%2F1', 'Attic', 'Salon'],
  ['another screen after a send', '/popular', 'Attic', 'Attic'],
  ['another screen before the first send', '/popular', null, 'Salon'],
])('on %s, the suggested TV is the one that the user means', async (_, pathname, lastTarget, expected) => {
  openTestWindow(<Suggestion />, {
    at: { pathname },
    bridge: {
      tvConnection: { getStatus: () => ({ state: 'authorized', tvKey: 'Salon' }) as TvConnectionStatus },
    },
    prepare(store) {
      store.getActions().tvManagement.setSelectedTVs(tvs)
      store.getActions().walls.setItems([wall])
      store.getActions().sendTargetTvKey.set(lastTarget)
    },
  })
  expect((await screen.findByText(expected)).tagName).toBe('OUTPUT')
})
