import { expect, test } from 'vitest'
import { folderText, tvsText } from './summary'

test.each([
  ['/Volumes/Media/Pictures', '~/Media/Pictures'],
  ['/home/anna/Downloads', '~/anna/Downloads'],
  ['C:\\Users\\Anna\\Pictures', '~/Anna/Pictures'],
  ['/Art', '/Art'],
  [null, 'Default'],
])('the folder %s is shown as %s', (path, text) => {
  expect(folderText(path)).toBe(text)
})

test('the summary tells the number of TVs and their names, preferably those that the user has chosen', () => {
  const bedroom = { ip: '1', customName: 'Bedroom', name: 'Samsung' }
  expect(tvsText([])).toBe('None added')
  expect(tvsText([bedroom])).toBe('1 TV — Bedroom')
  expect(tvsText([{ ip: '2', name: 'Living Room' }, bedroom])).toBe('2 TVs — Living Room, Bedroom')
})
