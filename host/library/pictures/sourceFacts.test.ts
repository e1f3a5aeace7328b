import { expect, test } from 'vitest'
import { isOriginalOnlyOnThisComputer } from '../../../shared/artwork/isOriginalOnlyOnThisComputer'
import { sourceFactsOf } from './sourceFacts'

test('a photo that is copied from one collection to another stays a photo of this computer', () => {
  const original = { source: 'local', id: '/Downloads/sea.jpg' }
  const facts = sourceFactsOf({ id: 'local-asset:1', original, localPath: '/sea.jpg' }, 'local', 'sea.jpg')
  expect(facts).toMatchObject({ sourceImageId: '/Downloads/sea.jpg', originalRemoteEntry: null })
  expect(isOriginalOnlyOnThisComputer({ sourceKind: 'local', ...facts })).toBe(true)
})
