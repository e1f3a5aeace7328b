import { RotateCw } from 'lucide-react'
import { useStoreActions, useStoreState } from '../appStore'
import { Spinner } from '../parts/Spinner'

/** The props of a row for a list of collections that couldn't be loaded. A click on the row loads the list again. */
export function useLoadAgainRowProps() {
  const isLoading = useStoreState((state) => state.userCollections.isLoading)
  const load = useStoreActions((actions) => actions.userCollections.loadUserCollections)
  return {
    icon: isLoading ? <Spinner /> : <RotateCw />,
    name: "Couldn't load collections. Try again.",
    disabled: isLoading,
    onClick: () => void load({ force: true }),
  }
}
