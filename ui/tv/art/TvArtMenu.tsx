import { useEffect, type RefObject } from 'react'
import { Monitor, Trash2 } from 'lucide-react'
import { Menu } from '../../parts/Menu'
import { isMyPhotosArtItem } from '../../../shared/tvArtItemRules'
import type { TvPiece } from './pieces/tvPieces'

export interface TvArtMenuPlace {
  items: readonly TvPiece[]
  /** Where the menu opens: the point of a right click, or a tile's "More" button. */
  anchor: { x: number; y: number } | { current: HTMLElement }
  /**
   * The content id of the tile whose "More" button opened the menu, so that a second click on the button closes it.
   * Null after a right click.
   */
  openedByButtonOf: string | null
}

interface TvArtMenuProps {
  place: TvArtMenuPlace | null
  /** The element that scrolls the art. */
  scroller: RefObject<HTMLElement | null>
  /** The content id of the piece on the TV's screen. Null if the screen shows something else. */
  shownId: string | null
  isShowing: boolean
  isDeleting: boolean
  onShow(item: TvPiece): void
  onDelete(items: readonly TvPiece[]): void
  onClose(): void
}

const nowhere = { x: 0, y: 0 }

/** The context menu of a piece, or of all selected pieces. */
export function TvArtMenu({
  place,
  scroller,
  shownId,
  isShowing,
  isDeleting,
  onShow,
  onDelete,
  onClose,
}: TvArtMenuProps) {
  const isOpen = place !== null
  useEffect(() => {
    const area = scroller.current
    if (!isOpen || !area) return
    // Scrolling the inspector doesn't close the menu, because a right-click also selects the piece, and this can scroll
    // the inspector.
    area.addEventListener('scroll', onClose)
    window.addEventListener('resize', onClose)
    return () => {
      area.removeEventListener('scroll', onClose)
      window.removeEventListener('resize', onClose)
    }
  }, [isOpen, scroller, onClose])

  const items = place?.items ?? []
  const [single] = items.length === 1 ? items : []
  const isOnTv = single !== undefined && single.content_id === shownId
  const deletable = items.filter(isMyPhotosArtItem).length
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
          onClick: () => onDelete(items),
        },
      ]}
    />
  )
}
