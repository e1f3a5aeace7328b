// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test } from 'vitest'
import { appVersion } from '../window/appVersion'
import { releaseNotesText } from './downloadUpdateIfConfirmed'
import {
  changelogEntries,
  compareVersions,
  formatReleaseDate,
  markWhatsNewSeen,
  shouldShowWhatsNew,
} from './releases'

const zone = process.env.TZ
beforeEach(() => localStorage.clear())
afterEach(() => {
  process.env.TZ = zone
})

test.each([
  ['1.0.80', '1.0.8', 1],
  ['1.2', '1.2.0', 0],
  ['1.0.80-beta', '1.0.1', -1],
  ['2', '10', -1],
])('comparing the versions %s and %s gives %i', (one, other, expected) => {
  expect(Math.sign(compareVersions(one, other))).toBe(expected)
})

test('the notes about the current version are shown once', () => {
  expect(changelogEntries.map(({ version }) => version)).toContain(appVersion)
  expect(shouldShowWhatsNew()).toBe(true)
  markWhatsNewSeen()
  expect(localStorage.getItem('whatsNew.lastSeenVersion')).toBe(appVersion)
  expect(shouldShowWhatsNew()).toBe(false)
  localStorage.setItem('whatsNew.lastSeenVersion', '1.0.79')
  expect(shouldShowWhatsNew()).toBe(true)
})

test('the date of a release is the same in every time zone', () => {
  for (const place of ['America/Los_Angeles', 'Pacific/Auckland']) {
    process.env.TZ = place
    expect(formatReleaseDate('2026-12-05')).toMatch(/5/)
  }
  expect(formatReleaseDate('soon')).toBeNull()
})

test.each([
  [' Quicker. ', 'Quicker.'],
  [[{ note: ' One ' }, { note: ' ' }, { note: null }, { note: 'Two' }], 'One\nTwo'],
  [undefined, ''],
])('the release notes %j are displayed as %j', (notes, text) => {
  expect(releaseNotesText(notes)).toBe(text)
})
