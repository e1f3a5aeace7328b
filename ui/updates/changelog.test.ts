// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { artSources } from '../../shared/artwork/artSources'
import { stepTypes } from '../automations/stepTypes'
import { pictureSettingRows } from '../settings/PictureSettings'
import { visibleReleases } from './releases'

/** Art sources, steps and settings of version 1.0.80. Its notes describe them without naming each one. */
const firstChoices = [
  ...['unsplash', 'wikimedia', 'met', 'artic', 'cleveland', 'smithsonian'],
  ...['display-specific-artwork', 'sync-collection', 'display-random-artwork', 'show-scene'],
  ...['set-slideshow-status', 'set-brightness', 'set-color-temperature'],
  ...['orientationMode', 'saveLocallyEnabled'],
]

test('What’s New names each new art source, step for automations and picture setting', () => {
  const choices = [
    ...Object.entries(artSources).map(([key, { name }]) => ({ key, name })),
    ...Object.entries(stepTypes).map(([key, { card }]) => ({ key, name: card.title })),
    ...Object.entries(pictureSettingRows).map(([key, { title }]) => ({ key, name: title })),
  ]
  const notes = visibleReleases()
    .flatMap((release) => release.notes.map(({ text }) => text))
    .join('\n')
  const unmentioned = choices.filter(({ key, name }) => !firstChoices.includes(key) && !notes.includes(name))
  expect(unmentioned, 'Describe these in shared/changelog.json, with the names that users see').toEqual([])
})
