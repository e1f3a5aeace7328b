import { LayoutGrid } from 'lucide-react'
import { EmptyState } from '../parts/EmptyState'
import { useStoreState } from '../appStore'

/** The message while the walls are loading, and for a wall that no longer exists. */
export function WallLoadingOrMissing() {
  const isLoaded = useStoreState((state) => state.walls.isLoaded)
  return <EmptyState icon={<LayoutGrid />} title={isLoaded ? 'This wall no longer exists.' : 'Loading…'} />
}
