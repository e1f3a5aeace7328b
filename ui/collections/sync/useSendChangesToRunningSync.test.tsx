// @vitest-environment jsdom
import { act } from '@testing-library/react'
import { expect, test } from 'vitest'
import type { Artwork } from '../../../shared/artwork'
import type { CollectionSyncProgress } from '../../../shared/bridge/library'
import { openTestWindow } from '../../testWindow'
import { useSendChangesToRunningSync } from './useSendChangesToRunningSync'
import { testCollection } from '../testCollection'

function Reporter() {
  useSendChangesToRunningSync()
  return null
}

test('the host is told which pictures are left in a collection that is being synced', async () => {
  const { store, callsTo } = openTestWindow(<Reporter />, {
    bridge: { collections: { picturesChanged: () => undefined } },
  })
  const { userCollections, collectionSync } = store.getActions()
  const [kept, removed] = ['1', '2'].map((id) => ({ id, original: null })) as [Artwork, Artwork]
  const setPictures = (remoteImages: Artwork[]) =>
    act(async () => userCollections.updateCollection(testCollection({ id: 'c', remoteImages })))
  userCollections.setCollections([testCollection({ id: 'c', name: 'Evening' })])
  await setPictures([kept, removed])
  const begun = { collectionId: 'c', tvKey: 'hall', phase: 'upload' } as CollectionSyncProgress
  await act(async () => collectionSync.updateFromProgress(begun))
  expect(callsTo('collections.picturesChanged')).toEqual([])
  await setPictures([kept])
  expect(callsTo('collections.picturesChanged')).toEqual([['c', [kept]]])
})
