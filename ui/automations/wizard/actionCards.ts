import type { ArtworkSpread, ScheduleAction } from '../../../shared/bridge/automations'

export const automationActionCards: { type: ScheduleAction['type']; title: string; tooltip: string }[] = [
  { type: 'display-specific-artwork', title: 'Specific Artwork', tooltip: 'Show one chosen artwork.' },
  { type: 'sync-collection', title: 'Sync Collection', tooltip: 'Sync a saved collection to your TV.' },
  {
    type: 'display-random-artwork',
    title: 'Random Art',
    tooltip: 'Pick random artwork from selected collections.',
  },
  { type: 'set-slideshow-status', title: 'Slideshow', tooltip: 'Change slideshow mode and duration.' },
  { type: 'set-brightness', title: 'Brightness', tooltip: 'Set the TV brightness level.' },
  { type: 'set-color-temperature', title: 'Color Tone', tooltip: 'Make the display cooler or warmer.' },
  { type: 'show-scene', title: 'Show Scene', tooltip: 'Put a saved scene on its TVs.' },
]

export const actionTitle = (type: string): string =>
  automationActionCards.find((card) => card.type === type)?.title ?? 'Step'

export const spreadLabels: Record<ArtworkSpread, string> = {
  split: 'Across the wall',
  same: 'Same on each TV',
  different: 'Different on each TV',
}
