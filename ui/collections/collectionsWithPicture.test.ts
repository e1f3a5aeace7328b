// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { artworkFromRecord, type ArtworkRecord } from '../../shared/artwork/artworkRecords'
import {
  buildCollectionMembershipIndex,
  isInAnyCollection,
  lookupCollectionBadges,
} from './collectionsWithPicture'
import { testCollection } from './testCollection'

const images = [artworkFromRecord({ image_id: '1', image_source: 'met' })]

test.each<[string, ArtworkRecord, boolean]>([
  ['the picture itself', { id: '1', source: 'met' }, true],
  ['a record without a source', { id: '1' }, true],
  ['a source with another spelling', { id: '1', source: 'The Met' }, true],
  ['another museum’s picture with the same number', { id: '1', source: 'cleveland' }, false],
])('whether a collection has %s', (_, record, isThere) => {
  const image = artworkFromRecord(record)
  const index = buildCollectionMembershipIndex([
    testCollection({ id: 'c', name: 'Walls', remoteImages: images }),
  ])
  expect(isInAnyCollection(index, image)).toBe(isThere)
  expect(lookupCollectionBadges(index, image)).toHaveLength(isThere ? 1 : 0)
})
