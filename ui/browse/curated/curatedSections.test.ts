import { expect, it } from 'vitest'
import { curatedSections } from './curatedSections'

it('types with the same title share a section', () => {
  const collections = [
    { name: 'Spring', type: 'season', position: 2 },
    { name: 'Loose' },
    { name: 'Autumn', type: 'Seasonal', position: 1 },
    { name: 'Chosen', type: 'Featured', position: 1 },
    { name: 'Maps', type: 'Cartography' },
  ]
  const sections = curatedSections(collections)
  expect(sections.map(({ title, collections }) => [title, ...collections.map(({ name }) => name)])).toEqual([
    ['Featured', 'Chosen', 'Loose'],
    ['Seasonal', 'Autumn', 'Spring'],
    ['Cartography', 'Maps'],
  ])
})
