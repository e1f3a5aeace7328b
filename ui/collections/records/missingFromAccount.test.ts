import { expect, test } from 'vitest'
import {
  canDropDeletedCollection,
  missingFromAccountKind,
  missingFromAccountMessage,
} from './missingFromAccount'

const missing = { serverRowMissing: true, userId: '7' }

test.each([
  ['deleted by its owner elsewhere', missing, 'deleted'],
  ["another user's", { ...missing, userId: '8' }, 'unknown'],
  ["nobody's", { ...missing, userId: null }, 'unknown'],
  ['still on the account', { userId: '7' }, null],
  ["a guest's", { ...missing, isLocalOnly: true }, null],
  ["the system's", { ...missing, isSystemCollection: true }, null],
])('the reason why the account lacks a collection is right for one that is %s', (_, collection, kind) => {
  expect(missingFromAccountKind(collection, 7)).toBe(kind)
})

test("a deleted collection is only removed here if it has none of the user's own photos", () => {
  const holding = (...kinds: Array<'remote' | 'local'>) => ({
    ...missing,
    localArtifacts: kinds.map((sourceKind) => ({ original: null, sourceKind })),
  })
  expect(canDropDeletedCollection(holding('remote', 'remote'), '7')).toBe(true)
  expect(canDropDeletedCollection(holding(), '7')).toBe(true)
  expect(canDropDeletedCollection(holding('remote', 'local'), '7')).toBe(false)
  expect(canDropDeletedCollection(missing, '7')).toBe(false)
  expect(canDropDeletedCollection(holding('remote'), '8')).toBe(false)
})

test('the message explains why something can’t be done', () => {
  expect(missingFromAccountMessage({ name: 'Trips', missingFromAccount: 'deleted' }, 'share it')).toBe(
    '"Trips" was deleted from your Orvella account, probably on another device. It\'s still saved on this computer, so you can\'t share it. Put it back in your account, or remove it from this computer.',
  )
  expect(missingFromAccountMessage({ missingFromAccount: 'unknown' })).toBe(
    "This collection is saved on this computer but isn't in your Orvella account, so you can't add art to it. Put it back in your account, or remove it from this computer.",
  )
})
