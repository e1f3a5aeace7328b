import { expect, test } from 'vitest'
import { bestSuggestions, toCandidatesSortedByName, type Suggestion } from './suggestions'

const named = (...names: string[]): Suggestion[] => names.map((name) => ({ key: name, name }))
const find = (text: string, ...groups: Suggestion[][]) =>
  bestSuggestions(groups.map(toCandidatesSortedByName), text).map(({ name }) => name)

test.each([
  ['sea', ['Overseas', 'Calm Sea Views', 'Seascapes'], ['Seascapes', 'Calm Sea Views']],
  [' ECOLE ', ['École de Paris'], ['École de Paris']],
  ['École', ['ecole'], ['ecole']],
  ['ature', ['Nature and Sky'], ['Nature and Sky']],
  ['calm s', ['Calm Sea Views', 'Very calm seas'], ['Calm Sea Views', 'Very calm seas']],
  ['北斎', ['葛飾北斎', '北斎'], ['北斎']],
  ['   ', ['Anything'], []],
])('"%s" finds among %j', (text, names, found) => {
  expect(find(text, named(...names))).toEqual(found)
})

test('with equal matches, the user’s collections come first, then the order of names decides', () => {
  const artists = named('Monet', 'Modigliani', 'Mondrian')
  expect(find('mo', named('Moss'), artists)).toEqual(['Moss', 'Modigliani', 'Mondrian', 'Monet'])
  expect(find('mo', named('Calm mornings'), artists).at(-1)).toBe('Calm mornings')
  expect(find('a', named(...Array.from({ length: 20 }, (_, index) => `a${index}`)))).toHaveLength(8)
})
