import { describe, expect, it, test } from 'vitest'
import type { SavedTv, TvPreferences } from '../../shared/bridge/settings'
import {
  withLocalOnlyFields,
  applyTvPreferenceChanges,
  mapRemoteTvStateToLocalPreferences,
  mergeLocalTvsIntoRemote,
  withoutChangesAtRisk,
  type RemoteTv,
} from './remoteTvState'
import { isSameTv } from '../../shared/tvKeys'

const tv = (deviceKey: string, ip = '10.0.0.1', more: Partial<SavedTv> = {}) =>
  ({ deviceKey, ip, ...more }) as SavedTv
const local = (selectedTVs: SavedTv[], primaryTvKey: string | null = null, autoReconnectEnabled = true) => ({
  selectedTVs,
  primaryTvKey,
  primaryTvIp: null,
  autoReconnectEnabled,
})

it.each<[string, RemoteTv, RemoteTv, boolean]>([
  ['one key is the other’s IP address', tv('manual:10.0.0.1'), tv('x'), true],
  ['the other way round', tv('x'), tv('manual:10.0.0.1'), true],
  ['one key is another IP address', tv('manual:10.0.0.1'), tv('x', '10.0.0.2'), false],
  ['two device ids at one address', tv('x'), tv('y'), false],
  ['a device id only in the device information', { deviceInfo: { id: 'x' } }, tv('x', '10.0.0.2'), true],
  ['no key at all', {}, {}, false],
])('whether two records are the same TV: %s', (_, left, right, same) => {
  expect(isSameTv(left, right)).toBe(same)
})

describe('Merging this computer’s TVs into the account’s', () => {
  const remote = (tvs: RemoteTv[], primaryDeviceKey: string | null = null) => ({
    tvs,
    primaryDeviceKey,
    autoReconnectEnabled: false,
  })

  test.each([
    {
      name: 'a duplicate is removed, and the primary key moves to the record that stays',
      account: remote([tv('manual:10.0.0.1'), tv('x')], 'x'),
      here: null,
      keys: ['manual:10.0.0.1'],
      counts: [0, 1],
      primary: ['manual:10.0.0.1', false],
    },
    {
      name: 'a new TV that is primary here becomes primary there, with this computer’s auto-reconnect setting',
      account: remote([tv('x')]),
      here: local([tv('x'), tv('y', '10.0.0.2')], 'y'),
      keys: ['x', 'y'],
      counts: [1, 0],
      primary: ['y', true],
    },
    {
      name: 'a TV that the account has already doesn’t become its primary TV',
      account: remote([tv('x')]),
      here: local([tv('x')], 'x'),
      keys: ['x'],
      counts: [0, 0],
      primary: [null, false],
    },
    {
      name: 'the account’s primary TV stays',
      account: remote([tv('x')], 'x'),
      here: local([tv('y', '10.0.0.2')], 'y'),
      keys: ['x', 'y'],
      counts: [1, 0],
      primary: ['x', false],
    },
  ])('$name', ({ account, here, keys, counts, primary }) => {
    const { state, added, removed } = mergeLocalTvsIntoRemote(account, here)
    expect(state.tvs.map(({ deviceKey }) => deviceKey)).toEqual(keys)
    expect([added, removed]).toEqual(counts)
    expect([state.primaryDeviceKey, state.autoReconnectEnabled]).toEqual(primary)
  })
})

it('auto-reconnect is off here when the account’s primary TV is missing in its list', () => {
  const state = { tvs: [tv('x')], primaryDeviceKey: 'gone', autoReconnectEnabled: true }
  expect(mapRemoteTvStateToLocalPreferences(state)).toMatchObject({
    primaryTvKey: null,
    autoReconnectEnabled: false,
  })
})

it('fields that only this computer knows of a TV stay, unless the account has a value too', () => {
  const saved = [tv('x', '1', { orientation: 'portrait' }), tv('y', '2', { orientation: 'portrait' })]
  const incoming = [
    tv('x', '1', { orientation: null }),
    tv('y', '2', { orientation: 'landscape' }),
    tv('z', '3'),
  ]
  expect(withLocalOnlyFields(incoming, saved).map(({ orientation }) => orientation)).toEqual([
    'portrait',
    'landscape',
    undefined,
  ])
})

describe('The user’s changes applied to another list', () => {
  const before = local([tv('x', '1'), tv('y', '2')], 'x')
  const over = local([tv('y', '2'), tv('x', '1'), tv('z', '3')], 'z', false)

  test.each<[string, TvPreferences, string[], string | null]>([
    ['none', before, ['y', 'x', 'z'], 'z'],
    ['removed', local([tv('x', '1')], 'x'), ['x', 'z'], 'z'],
    ['added', local([...before.selectedTVs, tv('n', '4')], 'x'), ['y', 'x', 'z', 'n'], 'z'],
    ['another primary TV', local(before.selectedTVs, 'y'), ['y', 'x', 'z'], 'y'],
  ])('%s', (_, after, keys, primary) => {
    const { selectedTVs, primaryTvKey } = applyTvPreferenceChanges(before, after, over)
    expect([selectedTVs.map(({ deviceKey }) => deviceKey), primaryTvKey]).toEqual([keys, primary])
  })

  test('renamed', () => {
    const after = local([tv('x', '1', { customName: 'Hall' }), tv('y', '2')], 'x')
    expect(applyTvPreferenceChanges(before, after, over).selectedTVs[1]).toMatchObject({
      deviceKey: 'x',
      customName: 'Hall',
    })
  })
})

describe('The account’s list without the user’s changes that are at risk', () => {
  const before = local([tv('renamed', '1', { customName: 'Porch' }), tv('removed', '2')], 'renamed')
  const after = local([tv('renamed', '1', { customName: 'Hall' }), tv('added', '3')], 'added')
  // Another device has added a TV meanwhile.
  const onAccount = local([...after.selectedTVs, tv('others', '4')], 'added')

  test.each<[string, string[], boolean, string[], string]>([
    ['all safe', ['renamed', 'removed', 'added'], true, ['renamed: Hall', 'added', 'others'], 'added'],
    ['none safe', [], false, ['renamed: Porch', 'others', 'removed'], 'renamed'],
    ['only the new name safe', ['renamed'], false, ['renamed: Hall', 'others', 'removed'], 'renamed'],
    ['only the primary TV safe', [], true, ['renamed: Porch', 'others', 'removed'], 'added'],
  ])('%s', (_, safe, isPrimarySafe, tvs, primary) => {
    const isSafe = ({ deviceKey }: SavedTv) => safe.includes(deviceKey)
    const list = withoutChangesAtRisk(onAccount, { before, after }, isSafe, isPrimarySafe)
    const names = list.selectedTVs.map(({ deviceKey, customName }) =>
      [deviceKey, customName].filter(Boolean).join(': '),
    )
    expect([names, list.primaryTvKey]).toEqual([tvs, primary])
  })
})
