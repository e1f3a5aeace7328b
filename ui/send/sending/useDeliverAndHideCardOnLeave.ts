import { useCallback } from 'react'
import { useGetUnmountSignal } from '../../parts/hooks/useGetUnmountSignal'
import { deliver } from './deliver'
import type { Delivery } from './delivery'

/**
 * Returns `deliver`. If the user leaves the screen, the cards of single pictures disappear, but the work continues.
 */
export function useDeliverAndHideCardOnLeave() {
  const leaving = useGetUnmountSignal()
  return useCallback((delivery: Delivery) => deliver(delivery, leaving()), [leaving])
}
