import { LayoutGrid } from 'lucide-react'
import { EmptyState } from '../parts/EmptyState'
import { useStoreState } from '../window/store/appStore'

/** In place of a wall that isn't known yet, or that another device has deleted. */
export function NoWall() {
  const isLoaded = useStoreState((state) => state.walls.isLoaded)
  return <EmptyState icon={<LayoutGrid />} title={isLoaded ? 'This wall no longer exists.' : 'Loading…'} />
}
