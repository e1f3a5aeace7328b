// @vitest-environment jsdom
import { useState } from 'react'
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test } from 'vitest'
import { createDefaultMatSettings } from '../../../../shared/frameMatting'
import type { MatSettings } from '../../../../shared/bridge/pictures'
import type { AppSettings, MatPreferences } from '../../../../shared/bridge/settings'
import { createFakeBridge } from '../../../../shared/bridge/fake'
import { installTestBridge } from '../../../bridge'
import { MatBuilder } from './MatBuilder'
import { createPreset, nextUntitledMatName, sameMatSettings } from './matPresets'
import { dominantColors } from './dominantColors'
import { matColorsFrom } from './suggestMatColors'

// Unmounts the page after each test, so that label queries don't find the controls of an earlier
// one.
afterEach(cleanup)

/**
 * The lightness is fixed because `matColorsFrom` reads only hue and saturation.
 */
const color = (hue: number, saturation: number) => ({ hue, saturation, lightness: 0.5 })

test('suggested mat colours alternate between the hues of the picture, from light to dark', () => {
  // Makes two families: the greys, from saturations 0.02 and 0, and hue 210, which takes in 222
  // because they are only 12 degrees apart. The first tone is therefore grey and the second blue.
  const colors = matColorsFrom([color(40, 0.02), color(210, 0.5), color(222, 0.9), color(0, 0)])
  expect(colors.slice(0, 2)).toEqual(['#e6e5e5', '#d0d6dc'])
  expect(new Set(colors).size).toBe(6)
  // Hues 355 and 8 are 13 degrees apart across the zero point, which is within the limit of 18, so
  // they form one family.
  expect(matColorsFrom([color(355, 0.5), color(8, 0.5)])).toEqual(matColorsFrom([color(355, 0.5)]))
  expect(matColorsFrom([])).toEqual([])
})

test('the dominant colours are sorted by frequency, and similar ones are listed once', () => {
  // The two pixels of blue 250 come first. Blue 230 falls into a bin of its own, but its distance
  // of 20 is below 48, so it isn't listed again. The green pixel is transparent and is skipped.
  const pixels = [
    [250, 0, 0, 255],
    [0, 0, 250, 255],
    [0, 0, 230, 255],
    [0, 0, 250, 255],
    [0, 255, 0, 0],
  ].flat()
  expect(dominantColors(pixels)).toEqual([
    { hue: 240, saturation: 1, lightness: expect.any(Number) as number },
    { hue: 0, saturation: 1, lightness: expect.any(Number) as number },
  ])
})

test('a linked preset is recognised on a screen of another orientation', () => {
  const [wide, upright] = [createDefaultMatSettings(), createDefaultMatSettings('portrait')]
  expect(sameMatSettings(wide, upright)).toBe(true)
  // One percentage point is far beyond the tolerance of 0.001.
  expect(sameMatSettings(wide, { ...upright, topPct: upright.topPct + 1 })).toBe(false)
  // Equal widths on the screen count only for linked mats. Unlinked ones are compared by their
  // plain percentages.
  expect(sameMatSettings({ ...wide, linked: false }, { ...upright, linked: false })).toBe(false)
})

test('a new preset gets the first unused name', () => {
  const named = (...names: string[]) => names.map((name) => createPreset(name, createDefaultMatSettings()))
  expect(nextUntitledMatName([])).toBe('Untitled mat')
  // `createPreset` turns the empty name into “Untitled mat”, so the plain name and number 3 are
  // taken and 2 is the first gap.
  expect(nextUntitledMatName(named('', 'Untitled mat 3'))).toBe('Untitled mat 2')
  expect(nextUntitledMatName(named('Untitled mat 2'))).toBe('Untitled mat')
})

/**
 * Opens the mat controls with a fake host that stores the user's mats. Reading the mats fails while `canRead` returns
 * false.
 */
function openBuilder(mat: MatPreferences, canRead = () => true as boolean) {
  let stored = mat
  const answer = () => ({ mat: stored }) as AppSettings
  const fake = createFakeBridge({
    settings: {
      get() {
        // `canRead` is asked at each call, so a test can bring the disk back halfway.
        if (!canRead()) throw new Error('The disk is away')
        return answer()
      },
      updateMatPreferences(patch) {
        // A patch with `presets` replaces the whole list. A list built without the stored presets
        // would therefore drop them.
        stored = { ...stored, ...patch }
        return answer()
      },
    },
  })
  installTestBridge(fake.bridge)
  const shown = { settings: { ...createDefaultMatSettings(), enabled: true } as MatSettings }
  function Page() {
    const [settings, setSettings] = useState(shown.settings)
    // Copies the settings out at each render, so tests can read the latest ones outside React.
    shown.settings = settings
    return <MatBuilder matSettings={settings} onChange={setSettings} />
  }
  render(<Page />)
  // `stored` is a function because each patch assigns a new object, and a plain value would go
  // stale.
  return { fake, shown, stored: () => stored }
}

/**
 * Has the same mat as the page starts with, so the opener shows “Oak” without a selection once the
 * presets are loaded.
 */
const kept = createPreset('Oak', createDefaultMatSettings())
const oneKept: MatPreferences = {
  presets: [kept],
  defaultPresetId: null,
  alwaysApply: false,
  lastUsedSettings: null,
}

test('saving a preset doesn’t overwrite presets that couldn’t be loaded', async () => {
  const user = userEvent.setup()
  let canRead = false
  const { fake, stored } = openBuilder(oneKept, () => canRead)
  const keep = screen.getByLabelText('Save current mat as a new preset')
  await user.click(keep)
  // One read comes from opening the page and one from the click. Both fail, so nothing may be
  // written.
  await waitFor(() => expect(fake.callsTo('settings.get')).toHaveLength(2))
  expect(fake.callsTo('settings.updateMatPreferences')).toEqual([])

  canRead = true
  await user.click(keep)
  // The second click doesn't wait for the first save to show up. Both new presets must still end
  // up behind the kept one, which makes three.
  await user.click(keep)
  await waitFor(() => expect(stored().presets.map(({ name }) => name)).toHaveLength(3))
  expect(stored().presets[0]).toBe(kept)
})

test('a new preset can be named immediately, and Escape keeps the old name', async () => {
  const user = userEvent.setup()
  const { stored } = openBuilder(oneKept)
  await screen.findByText('Oak')
  await user.click(screen.getByLabelText('Save current mat as a new preset'))
  await screen.findByLabelText('Preset name')
  // The field has the focus with its text selected, so typing replaces the provisional name.
  await user.keyboard('Linen{Enter}')
  await waitFor(() => expect(stored().presets[1]?.name).toBe('Linen'))
  expect(document.activeElement?.textContent).toContain('Linen')
  await user.keyboard('{Escape}')
  expect(screen.queryByRole('list', { name: 'Presets' })).toBeNull()
  // Enter opens the menu again only if Escape has returned the focus to the opener.
  await user.keyboard('{Enter}')

  await user.click(screen.getAllByLabelText('Rename preset')[0]!)
  await user.keyboard('Elm{Escape}')
  await user.click(screen.getAllByLabelText('Rename preset')[0]!)
  await user.keyboard('Ash')
  // The press outside takes the focus from the field, which saves “Ash”, and closes the menu.
  await user.click(document.body)
  await waitFor(() => expect(stored().presets[0]?.name).toBe('Ash'))

  // The menu is closed, so this finds the opener, which shows the chosen preset's name, and opens
  // the menu.
  await user.click(screen.getByText('Linen'))
  await user.click(screen.getAllByLabelText('Make default mat')[1]!)
  await waitFor(() => expect(stored()).toMatchObject({ alwaysApply: true }))
  await user.click(await screen.findByLabelText('Remove default mat'))
  await waitFor(() => expect(stored().defaultPresetId).toBeNull())
})

test.each([
  ['three digits are completed', 'abc{Enter}', '#aabbcc', 'AABBCC'],
  ['six digits apply immediately, without invalid characters', '#12x34Ef', '#1234ef', '1234EF'],
  ['a text without digits is ignored', 'xyz{Enter}', '#f3efe6', 'F3EFE6'],
  ['Escape restores the old colour', 'abc{Escape}', '#f3efe6', 'F3EFE6'],
])('typing a colour: %s', async (_, keys, color, text) => {
  const user = userEvent.setup()
  const { shown } = openBuilder(oneKept)
  const field = screen.getByLabelText<HTMLInputElement>('Custom mat color hex value')
  // Emptied first so that the keys don't join the old digits. The third case shows that this alone
  // doesn't change the colour.
  await user.clear(field)
  await user.type(field, keys)
  expect(shown.settings.color).toBe(color)
  expect(field.value).toBe(text)
})

test('the slider’s positions are stored as percentages of the screen', async () => {
  const user = userEvent.setup()
  const { shown } = openBuilder(oneKept)
  expect(screen.getByText('29%')).toBeTruthy()
  fireEvent.change(screen.getByLabelText('All Sides'), { target: { value: '100' } })
  // Position 100 stands for 35 percent of the screen.
  expect(shown.settings).toMatchObject({ topPct: 35, bottomPct: 35 })
  // Equal widths on a 16:9 screen need a smaller share of its width than of its height: 35 × 9 /
  // 16 = 19.6875.
  expect(shown.settings.leftPct).toBeCloseTo((35 * 9) / 16, 9)

  await user.click(screen.getByLabelText('Switch to independent border sizes'))
  fireEvent.change(screen.getByLabelText('Top'), { target: { value: '20' } })
  // Position 20 gives 20 × 0.35 = 7, and the bottom border keeps its 35.
  expect(shown.settings).toMatchObject({ topPct: 7, bottomPct: 35, linked: false })
  await user.click(screen.getByLabelText('Switch to linked border sizes'))
  // Checks that linking makes both borders equal again, not which value they take.
  expect(shown.settings).toMatchObject({ bottomPct: shown.settings.topPct, linked: true })
})
