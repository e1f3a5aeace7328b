import { useCallback, useEffect, useState, type RefObject } from 'react'
import { TvArtMenu, type TvArtMenuPlace } from './TvArtMenu'
import type { TvPiece } from './pieces/tvPieces'
import { TvArtGrid } from './grid/TvArtGrid'
import type { OpenTvArt } from './useTvScreenState'

interface TvArtWithMenuProps {
  art: OpenTvArt
  content: RefObject<HTMLElement | null>
  width: number
  columns: number
  portrait: boolean
  /** True if the TV shows a programme instead of art. It still reports a current piece then, but nobody sees it. */
  isArtModeOff: boolean
}

export function TvArtWithMenu({ art, content, width, columns, portrait, isArtModeOff }: TvArtWithMenuProps) {
  const { tvArt, actions, running, settings, selection, visible, selected, currentId } = art
  const [menu, setMenu] = useState<TvArtMenuPlace | null>(null)
  const closeMenu = useCallback(() => setMenu(null), [])
  useClickElsewhere(selected.length > 0, selection.resetSelection)

  const openMenu = (item: TvPiece, anchor: { x: number; y: number } | HTMLElement) => {
    const isButton = anchor instanceof HTMLElement
    if (isButton && menu?.openedByButtonOf === item.content_id) {
      closeMenu()
      return
    }
    const isOneOfMany = selected.length > 1 && selection.isSelected(item)
    if (!isOneOfMany) selection.selectSingle(item)
    setMenu({
      items: isOneOfMany ? selected : [item],
      anchor: isButton ? { current: anchor } : anchor,
      openedByButtonOf: isButton ? item.content_id : null,
    })
  }

  return (
    <>
      <TvArtGrid
        scroller={content}
        items={visible}
        thumbnails={tvArt.thumbnails}
        settingsInScope={settings.inScope}
        settingsOfSelected={settings.selected}
        selection={selection}
        width={width}
        columns={columns}
        portrait={portrait}
        currentId={currentId}
        menuOf={menu?.openedByButtonOf ?? null}
        busyId={running.showing}
        onMenu={openMenu}
      />
      <TvArtMenu
        place={menu}
        scroller={content}
        shownId={isArtModeOff ? null : currentId}
        isShowing={running.showing !== null}
        isDeleting={running.isDeleting}
        onShow={(item) => actions.show(item)}
        onDelete={(items) => actions.deleteMyPhotosIfConfirmed(items)}
        onClose={closeMenu}
      />
    </>
  )
}

/**
 * Calls `onClick`, which clears the selection, after clicks outside the art and the inspector. Clicks in menus and
 * dialogs don't count, so the selection stays if the user cancels a deletion.
 */
function useClickElsewhere(isActive: boolean, onClick: () => void) {
  useEffect(() => {
    if (!isActive) return
    const page = document.getElementById('root')
    const listen = (event: MouseEvent) => {
      const path = event.composedPath()
      const isKept = path.some((part) => part instanceof HTMLElement && 'keepsSelection' in part.dataset)
      if (!isKept && (!page || path.includes(page))) onClick()
    }
    window.addEventListener('click', listen)
    return () => window.removeEventListener('click', listen)
  }, [isActive, onClick])
}
