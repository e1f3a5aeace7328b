import { useCallback } from 'react'
import { useLeavingSignal } from '../../parts/useLeavingSignal'
import { deliver, type Delivery } from './deliver'

/**
 * Returns `deliver`. If the user leaves the screen, the cards of single pictures disappear, but the work continues.
 */
export function useDeliver() {
  const leaving = useLeavingSignal()
  return useCallback((delivery: Delivery) => deliver(delivery, leaving()), [leaving])
}
