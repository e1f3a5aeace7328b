/*
 * Builds a menu with two entries for the pieces in `place`, and leaves showing and deleting to
 * callbacks. A null `place` means closed; the caller owns it and has to clear it in `onClose`. A
 * single piece gets both entries, while several hide the first and put the number of own photos
 * into the label of the second.
 */
import { useEffect } from 'react'
import { Monitor, Trash2 } from 'lucide-react'
import { Menu } from '../../parts/Menu'
import { isOwnPhoto } from './artItems'
import type { LibraryItem } from './artTypes'

export interface MenuPlace {
  items: readonly LibraryItem[]
  /** The point of a right click, or the "More" button of a tile. */
  anchor: { x: number; y: number } | { current: HTMLElement }
  /** The piece whose button that is. */
  openedByButtonOf: string | null
}

interface ArtMenuProps {
  place: MenuPlace | null
  currentId: string | null
  isShowing: boolean
  isDeleting: boolean
  onShow(item: LibraryItem): void
  onDelete(items: readonly LibraryItem[]): void
  onClose(): void
}

const nowhere = { x: 0, y: 0 }

/** What can be done with the piece under the pointer, or with all that are selected. */
export function ArtMenu({
  place,
  currentId,
  isShowing,
  isDeleting,
  onShow,
  onDelete,
  onClose,
}: ArtMenuProps) {
  const isOpen = place !== null
  useEffect(() => {
    if (!isOpen) return
    // Scroll events of inner elements don't bubble up to the window, so they are caught in the
    // capture phase. The removal has to pass the same `true`, or the listener would stay.
    window.addEventListener('scroll', onClose, true)
    window.addEventListener('resize', onClose)
    return () => {
      window.removeEventListener('scroll', onClose, true)
      window.removeEventListener('resize', onClose)
    }
  }, [isOpen, onClose])

  const items = place?.items ?? []
  const [single] = items.length === 1 ? items : []
  const isOnTv = single !== undefined && single.content_id === currentId
  // With 5 pieces of which 3 are own photos, the label reads 'Delete 3 from TV…'. With none, the
  // entry is disabled.
  const deletable = items.filter(isOwnPhoto).length
  return (
    <Menu
      isOpen={isOpen}
      anchor={place?.anchor ?? nowhere}
      label="Actions"
      onClose={onClose}
      items={[
        {
          key: 'show',
          label: isOnTv ? 'On TV Now' : 'Show on TV',
          icon: <Monitor />,
          hidden: single === undefined,
          disabled: isOnTv || isShowing,
          onClick: () => single && onShow(single),
        },
        {
          key: 'delete',
          label: single ? 'Delete from TV…' : `Delete ${deletable} from TV…`,
          icon: <Trash2 />,
          danger: true,
          disabled: deletable === 0 || isDeleting,
          // Passes on all pieces, not only the ones counted in `deletable`.
          onClick: () => onDelete(items),
        },
      ]}
    />
  )
}
