import { expect, test } from 'vitest'
import { formatTvArtSourceAndId, getTvArtDisplayTitle, getTvArtMetadataRows } from './tvArtTexts'

test.each([
  [{ display_title: 'Evening', title: 'Other' }, 'Evening'],
  [{ display_title: ' ', title: 'MY_F0003', content_id: 'MY_F0003' }, 'Uploaded photo'],
  [{ title: 'my_f0007', file_name: 'Sea.jpg', content_id: 'MY_F0003' }, 'Sea.jpg'],
  [{ title: 'SAM-F0206', content_id: 'SAM-F0206' }, 'SAM-F0206'],
  [{ content_id: 'X1', category_id: 'MY-C0002' }, 'Uploaded photo'],
  [{ content_id: 'X1', category_id: 'my-c0002' }, 'X1'],
  [{}, 'Artwork'],
])('%j is called %s', (item, title) => {
  expect(getTvArtDisplayTitle(item)).toBe(title)
})

test("the second line has the source before the TV's id", () => {
  expect(formatTvArtSourceAndId({ content_id: 'MY_F1', display_source: 'The Met' })).toBe('The Met - MY_F1')
  expect(formatTvArtSourceAndId({ content_id: 'MY_F1', display_source: 'met' })).toBe('The Met - MY_F1')
  expect(formatTvArtSourceAndId({ content_id: 'MY_F1' })).toBe('MY_F1')
})

test('the details start with the title and leave out empty values', () => {
  const display_metadata = { tags: ['sea', ' ', 4, 'dusk'], date_created: 1887, medium: '', genre: { a: 1 } }
  expect(
    getTvArtMetadataRows({ title: 'Sea', content_id: 'MY_F1', source: 'met', display_metadata }),
  ).toEqual([
    { label: 'Title', value: 'Sea' },
    { label: 'Source', value: 'The Met' },
    { label: 'Date', value: '1887' },
    { label: 'Tags', value: 'sea, dusk' },
    { label: 'TV ID', value: 'MY_F1' },
  ])
  expect(getTvArtMetadataRows({ display_metadata: ['Met'] })).toEqual([{ label: 'Title', value: 'Artwork' }])
})
