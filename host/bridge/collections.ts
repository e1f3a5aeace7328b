import type { Host } from '../host'
import type { Handlers } from './registry'

export const collectionsHandlers = ({ collectionSyncRuns }: Host): Handlers => ({
  'collections.cancelCollectionTvSync': (_context, target) =>
    collectionSyncRuns.handleCancelCollectionTvSync(target),
})
