import { collectionFromDesktopSummary } from './records/libraryRecords'
import type { UserCollection } from './userCollection'

/** A collection of the account for tests. It is empty unless `fields` has pictures. */
export const testCollection = (fields: Partial<UserCollection> = {}): UserCollection => ({
  ...collectionFromDesktopSummary({ id: 'c', type: 'remote', isLocalOnly: false }),
  ...fields,
})
