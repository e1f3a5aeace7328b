import { adaptLinkedMatToOrientation } from '../../../../shared/frameMatting'
import type { MatSettings } from '../../../../shared/bridge/pictures'
import type { MatPreset, MatPresetSettings } from '../../../../shared/bridge/settings'

const untitled = 'Untitled mat'

const pickPresetSettings = ({
  type,
  color,
  topPct,
  rightPct,
  bottomPct,
  leftPct,
  linked,
}: MatPresetSettings): MatPresetSettings => ({ type, color, topPct, rightPct, bottomPct, leftPct, linked })

/**
 * The borders of a linked mat are equally wide on the screen, so their percentages depend on the orientation. Both mats
 * are therefore compared in landscape orientation.
 */
export function sameMatSettings(one: MatPresetSettings, other: MatPresetSettings): boolean {
  const a = adaptLinkedMatToOrientation(one, 'landscape')
  const b = adaptLinkedMatToOrientation(other, 'landscape')
  const sides = ['topPct', 'rightPct', 'bottomPct', 'leftPct'] as const
  return (
    a.type === b.type &&
    a.linked === b.linked &&
    a.color.toLowerCase() === b.color.toLowerCase() &&
    sides.every((side) => Math.abs(a[side] - b[side]) <= 0.001)
  )
}

export function nextUntitledMatName(presets: readonly MatPreset[]): string {
  const isFree = (name: string) => !presets.some((preset) => preset.name === name)
  if (isFree(untitled)) return untitled
  let number = 2
  while (!isFree(`${untitled} ${number}`)) number += 1
  return `${untitled} ${number}`
}

function newPresetId(): string {
  const random = Array.from({ length: 8 }, () => Math.floor(Math.random() * 36).toString(36))
  return `mat-${random.join('')}${Date.now().toString(36)}`
}

export const createPreset = (name: string, settings: MatSettings): MatPreset => ({
  id: newPresetId(),
  name: name.trim() || untitled,
  settings: pickPresetSettings(settings),
})

export interface PresetChange {
  /** The preset's new name. If missing or empty, the preset keeps its name. */
  name?: string
  settings?: MatSettings
}

export const presetWithChange = (preset: MatPreset, { name, settings }: PresetChange): MatPreset => ({
  ...preset,
  name: name?.trim() || preset.name,
  settings: settings ? pickPresetSettings(settings) : preset.settings,
})
