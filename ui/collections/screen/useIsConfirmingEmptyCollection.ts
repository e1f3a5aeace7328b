import { useEffect, useState } from 'react'
import { useStoreActions } from '../../appStore'
import type { UserCollection } from '../userCollection'

/**
 * Reads a collection without pictures again, because another device may have filled it. Returns true until the account
 * has answered: the collection must not be called empty before that.
 */
export function useIsConfirmingEmptyCollection({ id }: UserCollection): boolean {
  const refresh = useStoreActions((actions) => actions.userCollections.refreshCollectionsFromAccount)
  const [isReading, setReading] = useState(true)
  useEffect(() => void refresh([id]).then(() => setReading(false)), [id, refresh])
  return isReading
}
