/*
 * Feeds incomplete, damaged and duplicate values to `normalizeSettings` and compares the records
 * that come out. It is called directly or through the small helpers `savedTvs` and `walls`, which
 * wrap a list in a settings value and return the same list normalized. The tests go through the
 * sections of the record one by one. Nothing is stored, so they don't depend on each other or on
 * their order.
 */
import { describe, expect, it } from 'vitest'
import type { MatPresetSettings, SavedTv, Wall, WallPanel } from '../../shared/bridge/settings'
import { normalizeSettings } from './settingsRecord'

const savedTvs = (...selectedTVs: unknown[]) => normalizeSettings({ tv: { selectedTVs } }).tv.selectedTVs
const walls = (...list: unknown[]) => normalizeSettings({ walls: list }).walls
const preset = (id: unknown, name: unknown, settings?: unknown) => ({ id, name, settings })

// Each value is wrapped in a list, because `it.each` spreads a row into arguments: `[[]]` passes
// an empty list. The last value is a record, but each of its sections has a wrong type.
it.each([[undefined], [null], ['text'], [[]], [{ tv: 1, startup: null, mat: [], walls: {} }]])(
  'turns %j into the default settings',
  (value) => {
    expect(normalizeSettings(value)).toEqual({
      tv: { selectedTVs: [], primaryTvKey: null, primaryTvIp: null, autoReconnectEnabled: false },
      startup: { launchAtLogin: false, startHidden: true },
      auth: { sessionUser: null },
      library: {
        saveFolderPath: null,
        defaultDownloadsCollectionId: 'system-downloads',
        migrationVersion: 0,
      },
      mat: { presets: [], defaultPresetId: null, alwaysApply: false, lastUsedSettings: null },
      pictures: null,
      walls: [],
    })
  },
)

it('changes nothing in a record that is complete', () => {
  // A mix of valid and repairable values: `'yes'` and `1` become true, `'12.5cm'` becomes 12.5,
  // and the empty list in `lastUsedSettings` becomes a mat with default borders of 10.
  const record = normalizeSettings({
    tv: { selectedTVs: [{ ip: '1.2.3.4', name: 'Hall' }], primaryTvIp: '1.2.3.4', autoReconnectEnabled: 1 },
    startup: { launchAtLogin: 'yes', startHidden: false },
    auth: { sessionUser: { id: 'u' } },
    library: { saveFolderPath: '/pictures', migrationVersion: 2 },
    mat: { presets: [preset('a', 'A')], defaultPresetId: 'a', alwaysApply: 1, lastUsedSettings: [] },
    pictures: { orientationMode: 'portrait', saveLocallyEnabled: false },
    walls: [{ id: 'w', panels: [{ tvKey: 'k', x: '12.5cm' }] }],
  })
  expect(record).toMatchObject({
    tv: { primaryTvIp: '1.2.3.4', autoReconnectEnabled: true },
    startup: { launchAtLogin: true, startHidden: false },
    mat: { defaultPresetId: 'a', alwaysApply: true, lastUsedSettings: { topPct: 10 } },
    pictures: { orientationMode: 'portrait', saveLocallyEnabled: false },
  })
  expect(normalizeSettings(record)).toEqual(record)
})

describe('saved TVs', () => {
  // The rows are in order of precedence. A key of only spaces counts as missing, so the second TV
  // falls back to its device id.
  it.each<[string, unknown, Partial<SavedTv>]>([
    ['its own key', { ip: '1.2.3.4', deviceKey: ' key ', deviceInfo: { id: 'id' } }, { deviceKey: 'key' }],
    ['its device id', { ip: '1.2.3.4', deviceKey: ' ', deviceInfo: { id: ' id ' } }, { deviceKey: 'id' }],
    ['its address', { ip: ' 1.2.3.4 ' }, { ip: '1.2.3.4', deviceKey: 'manual:1.2.3.4' }],
  ])('are identified by %s', (_name, tv, expected) => {
    expect(savedTvs(tv)).toEqual([expect.objectContaining(expected)])
  })

  it('keep only known members, and replace invalid values by null', () => {
    // `token` is unknown and has to disappear, and `name` isn't a text. `false` is a valid value
    // here and must not become null like a missing one.
    const [tv] = savedTvs({
      ip: '1.2.3.4',
      name: 5,
      customName: 'Tom &amp; Jo',
      _is2024OrNewer: false,
      orientation: 'sideways',
      deviceInfo: {},
      token: '1',
    })
    expect(tv).toEqual({
      ip: '1.2.3.4',
      deviceKey: 'manual:1.2.3.4',
      name: null,
      customName: 'Tom & Jo',
      modelName: null,
      deviceName: null,
      frameTVSupport: null,
      artModeSupport: null,
      _detectedModelYear: null,
      _detectedModel: null,
      _is2024OrNewer: false,
      orientation: null,
      reportedOrientation: null,
      orientationOverride: null,
    })
  })

  it('are listed once each, in their order', () => {
    // `null` and `{}` give no key at all, and the last TV has the key of the first one. Its
    // different address doesn't save it.
    const list = savedTvs(
      { ip: '1', deviceKey: 'a' },
      null,
      {},
      { ip: '2', deviceKey: 'b' },
      { ip: '3', deviceKey: 'a' },
    )
    expect(list.map((tv) => tv.ip)).toEqual(['1', '2'])
  })

  it.each([
    ['a saved one', '1.2.3.4', true, ['1.2.3.4', true]],
    ['one that is not saved', '9.9.9.9', true, [null, false]],
    ['none', '', true, [null, false]],
  ])('may have %s as primary TV', (_name, primaryTvIp, autoReconnectEnabled, expected) => {
    const selectedTVs = [{ ip: '', deviceKey: 'no address' }, { ip: '1.2.3.4' }]
    // Automatic reconnection is asked for in each row, but it only stays on if the primary TV is
    // found in the list.
    const { tv } = normalizeSettings({ tv: { selectedTVs, primaryTvIp, autoReconnectEnabled } })
    expect([tv.primaryTvIp, tv.autoReconnectEnabled]).toEqual(expected)
  })
})

// A blank email becomes null and the user stays. An id that isn't a text costs the whole user,
// even with a valid email.
it.each([
  [
    { id: ' u ', email: ' a@b ' },
    { id: 'u', email: 'a@b' },
  ],
  [
    { id: 'u', email: ' ' },
    { id: 'u', email: null },
  ],
  [{ id: 5, email: 'a@b' }, null],
])(
  'trims the texts of the signed-in user %j, and drops a user without a valid id',
  (sessionUser, expected) => {
    expect(normalizeSettings({ auth: { sessionUser } }).auth.sessionUser).toEqual(expected)
  },
)

it('accepts only a number as migration version, not a string', () => {
  expect(normalizeSettings({ library: { migrationVersion: 2 } }).library.migrationVersion).toBe(2)
  expect(normalizeSettings({ library: { migrationVersion: '2' } }).library.migrationVersion).toBe(0)
})

describe('mat presets', () => {
  // Borders are limited to 0 to 45, so 50 becomes 45 and -3 becomes 0. `'12.5%'` is read up to the
  // percent sign, and `'wide'` gets the default of 10. A color needs exactly six hex digits
  // without spaces around them, so ` #abc` is replaced.
  it.each<[unknown, Partial<MatPresetSettings>]>([
    [
      { topPct: 50, rightPct: -3, bottomPct: '12.5%', leftPct: 'wide' },
      { topPct: 45, rightPct: 0, bottomPct: 12.5, leftPct: 10 },
    ],
    [
      { color: '#ABCDEF', type: 'shadowbox', linked: 0 },
      { color: '#abcdef', type: 'shadowbox', linked: false },
    ],
    [
      { color: 'red', type: 'round' },
      { color: '#f3efe6', type: 'bevel', linked: true },
    ],
    [{ color: ' #abc' }, { color: '#f3efe6' }],
  ])('repair %j', (settings, expected) => {
    // The preset gets a valid id and name, because otherwise it would be dropped before its
    // settings could be checked.
    const { presets } = normalizeSettings({ mat: { presets: [preset('a', 'A', settings)] } }).mat
    expect(presets[0]?.settings).toMatchObject(expected)
  })

  it('are only kept if they have a name and a unique id', () => {
    // The first preset is dropped for its blank name and doesn't use up the id `a`, so `First` can
    // have it. `Second` comes too late for the same id.
    const presets = [preset('a', ' '), preset(' a ', ' First '), preset('a', 'Second'), preset('', 'C'), 5]
    // The ids of presets are trimmed, but `defaultPresetId` is compared as it is. So ` a ` doesn't
    // match `a`, and without a default preset `alwaysApply` is switched off too.
    const { mat } = normalizeSettings({ mat: { presets, defaultPresetId: ' a ', alwaysApply: true } })
    expect(mat.presets.map(({ id, name }) => [id, name])).toEqual([['a', 'First']])
    expect([mat.defaultPresetId, mat.alwaysApply]).toEqual([null, false])
  })
})

describe('walls', () => {
  // The gap is limited to 5 to 100. In `'7,5 cm'` the number ends at the comma, so the result is
  // 7, not 7.5.
  it.each<[unknown, Partial<Wall>]>([
    [
      { gapCm: 2, bezel: 'gold', name: ' ' },
      { gapCm: 5, bezel: 'gray', name: 'Wall' },
    ],
    [
      { gapCm: 500, bezel: 'teak', name: ' Hall ' },
      { gapCm: 100, bezel: 'teak', name: 'Hall' },
    ],
    [{ gapCm: '7,5 cm' }, { gapCm: 7 }],
  ])('repair %j', (wall, expected) => {
    expect(walls({ id: 'w', ...(wall as object) })).toEqual([expect.objectContaining(expected)])
  })

  // 150 inches are cut to the maximum of 120. A size of null isn't a number, so it becomes the
  // default of 65 and not the minimum.
  it.each<[unknown, Partial<WallPanel>]>([
    [
      { sizeInches: 150, x: '-3.5', y: null },
      { sizeInches: 120, x: -3.5, y: 0 },
    ],
    [
      { sizeInches: null, orientation: 'portrait' },
      { sizeInches: 65, orientation: 'portrait' },
    ],
  ])('repair the panel %j', (panel, expected) => {
    expect(walls({ id: 'w', panels: [{ tvKey: 'k', ...(panel as object) }] })[0]?.panels[0]).toMatchObject(
      expected,
    )
  })

  it('never share a TV: the first wall keeps it', () => {
    const panels = (...keys: string[]) => keys.map((tvKey) => ({ tvKey }))
    // The wall with the blank id is dropped before panels are handed out, so `a` is still free for
    // `one`. The second wall `one` is dropped as well, which leaves `c` for `two`. There `b` is
    // already taken. Wall `three` loses its only panel but stays in the list.
    const list = walls(
      { id: ' ', panels: panels('a') },
      { id: 'one', panels: panels('a', 'a', '', 'b') },
      { id: 'one', panels: panels('c') },
      { id: 'two', panels: panels('b', 'c') },
      { id: 'three', panels: panels('a') },
    )
    expect(list.map(({ id, panels }) => [id, ...panels.map((panel) => panel.tvKey)])).toEqual([
      ['one', 'a', 'b'],
      ['two', 'c'],
      ['three'],
    ])
  })
})
