import {
  useLayoutEffect,
  useMemo,
  useReducer,
  useRef,
  useState,
  type KeyboardEvent,
  type RefObject,
} from 'react'
import { SelectionRectangle } from '../../../parts/grid/SelectionRectangle'
import { gridMarks } from '../../../parts/grid/gridMarks'
import { useSelectByDragging } from '../../../parts/grid/useSelectByDragging'
import type { useImageSelection } from '../../../parts/grid/useImageSelection'
import { useStableCallbacks } from '../../../parts/hooks/useStableCallbacks'
import { useSelectAllAndClearShortcuts } from '../../../parts/grid/useSelectAllAndClearShortcuts'
import { tvScreenAspect } from '../../mattes/matteGeometry'
import { listedMatteIdOf, type TvPiece } from '../pieces/tvPieces'
import type { SettingsByContentId } from '../pieces/pieceSettings'
import { TV_GRID_GAP } from './tvGridColumns'
import {
  gridHeight,
  layOutGrid,
  rowHeightWithGap,
  rowsWithin,
  tileIndexesInArea,
  scrollTopAfterRelayout,
} from './tvGridLayout'
import { TvArtTile, type TileActions } from './TvArtTile'
import type { TvArtThumbnails } from '../pieces/tvArtThumbnails'
import { tileKeyAttribute } from './useTvGridColumns'
import styles from './TvArtGrid.module.css'

interface TvArtGridProps {
  /** The element that scrolls. */
  scroller: RefObject<HTMLElement | null>
  items: readonly TvPiece[]
  thumbnails: TvArtThumbnails
  /**
   * The mattes and photo filters of the pieces in the open section, "My Photos" or the store. If the TV's list has no
   * matte for a piece, the grid takes the matte from here, or else from `settingsOfSelected`.
   */
  settingsInScope: SettingsByContentId
  settingsOfSelected: SettingsByContentId
  selection: ReturnType<typeof useImageSelection<TvPiece>>
  width: number
  columns: number
  portrait: boolean
  currentId: string | null
  /** The content id of the piece whose "More" button opened the menu. */
  menuOf: string | null
  busyId: string | null
  onMenu(item: TvPiece, anchor: { x: number; y: number } | HTMLElement): void
}

/** Rows within this distance (in pixels) of the visible area are rendered too. */
const margin = 200

/**
 * The pieces on the TV. Renders only tiles in or near view. The Tab key stops at only one tile; arrow keys move between
 * tiles.
 */
export function TvArtGrid({
  scroller,
  items,
  thumbnails,
  settingsInScope,
  settingsOfSelected,
  selection,
  width,
  columns,
  portrait,
  currentId,
  menuOf,
  busyId,
  onMenu,
}: TvArtGridProps) {
  const grid = useRef<HTMLDivElement>(null)
  const frame = useRef<HTMLDivElement>(null)
  const layout = useMemo(
    () => layOutGrid(width, columns, tvScreenAspect(portrait), items.length),
    [width, columns, portrait, items.length],
  )
  const rows = useRowsInSight(scroller, layout)
  const [focused, setFocused] = useState(0)
  /** The tile to focus as soon as it is rendered. */
  const nextFocus = useRef<string | null>(null)
  useLayoutEffect(() => {
    const tile = nextFocus.current && findTile(grid.current, nextFocus.current)
    if (!tile) return
    nextFocus.current = null
    tile.focus({ preventScroll: true })
  })

  useSelectAllAndClearShortcuts({
    selectAll: () =>
      selection.handleDragSelect(
        items.map(({ content_id }) => content_id),
        [],
        items,
      ),
    clearSelection: selection.resetSelection,
  })
  useSelectByDragging({
    scroller,
    grid,
    frame,
    keysInArea: (area) => tileIndexesInArea(layout, area).map((place) => items[place]!.content_id),
    selectedKeys: () => Object.keys(selection.selectedImages),
    change: (added, removed) => selection.handleDragSelect(added, removed, items),
    clearSelection: selection.resetSelection,
  })

  const focusOn = (place: number) => {
    const item = items[place]
    const area = scroller.current
    if (!item || !area) return
    const top = Math.floor(place / columns) * rowHeightWithGap(layout)
    const isInSight = top >= area.scrollTop && top + layout.tileHeight <= area.scrollTop + area.clientHeight
    if (!isInSight) area.scrollTop = top - (area.clientHeight - layout.tileHeight) / 2
    nextFocus.current = item.content_id
    setFocused(place)
  }

  const actions = useStableCallbacks({
    onChoose(item, event) {
      setFocused(items.indexOf(item))
      selection.selectByClick(event, item, items)
    },
    onContextMenu(item, event) {
      event.preventDefault()
      onMenu(item, { x: event.clientX, y: event.clientY })
    },
    onMore: onMenu,
    onKeyDown(item, event) {
      const place = tileIndexAfterKey(event, items.indexOf(item), layout)
      if (place === null || event.altKey) return
      event.preventDefault()
      focusOn(place)
    },
  } satisfies TileActions)

  const first = rows.first * columns
  const end = Math.min(items.length, rows.end * columns)
  const tabStop = focused >= first && focused < end ? focused : first
  return (
    <div
      ref={grid}
      {...gridMarks.grid}
      className={styles.grid}
      style={{
        gap: TV_GRID_GAP,
        gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
        gridAutoRows: layout.tileHeight,
        height: gridHeight(layout),
        paddingTop: rows.first * rowHeightWithGap(layout),
      }}
      onClick={(event) => {
        if (event.target === event.currentTarget) selection.resetSelection()
      }}
    >
      {items.slice(first, end).map((item, index) => {
        const id = item.content_id
        return (
          <TvArtTile
            key={id}
            item={item}
            thumbnails={thumbnails}
            actions={actions}
            matteId={matteIdOf(item, settingsInScope, settingsOfSelected)}
            portrait={portrait}
            isCurrent={id === currentId}
            isSelected={selection.isSelected(item)}
            isTabStop={first + index === tabStop}
            isMenuOpen={id === menuOf}
            isBusy={id === busyId}
          />
        )
      })}
      <SelectionRectangle ref={frame} />
    </div>
  )
}

function matteIdOf(item: TvPiece, ...settings: SettingsByContentId[]): string {
  const listed = listedMatteIdOf(item)
  if (listed !== 'none') return listed
  const requested = settings.map((known) => known.get(item.content_id)?.matteId)
  return requested.find((id) => id != null) ?? 'none'
}

const findTile = (grid: HTMLElement | null, contentId: string) =>
  grid?.querySelector<HTMLElement>(`[${tileKeyAttribute}="${CSS.escape(contentId)}"]`)

function tileIndexAfterKey(
  event: KeyboardEvent,
  place: number,
  { columns, count }: ReturnType<typeof layOutGrid>,
): number | null {
  const next = {
    ArrowLeft: place - 1,
    ArrowRight: place + 1,
    ArrowUp: place - columns,
    ArrowDown: place + columns,
    Home: 0,
    End: count - 1,
  }[event.key]
  return next === undefined || next < 0 || next >= count ? null : next
}

/**
 * The rows to render. Scrolling causes a re-render only if it changes these rows. When the number of columns or the
 * size of the tiles changes, the view stays at the same pictures.
 */
function useRowsInSight(scroller: RefObject<HTMLElement | null>, layout: ReturnType<typeof layOutGrid>) {
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  const view = useRef({ top: 0, height: 0, layout, pinchedAt: 0 })
  const { current: seen } = view
  const isLaidOutAnew = seen.layout.columns !== layout.columns || seen.layout.tileHeight !== layout.tileHeight
  const top = isLaidOutAnew ? scrollTopAfterRelayout(seen.layout, layout, seen.top, seen.pinchedAt) : seen.top
  const rows = rowsWithin(layout, top - margin, top + seen.height + margin)
  const drawn = useRef(rows)

  useLayoutEffect(() => {
    drawn.current = rows
    Object.assign(seen, { layout, top })
    if (!isLaidOutAnew || !scroller.current) return
    scroller.current.scrollTop = top
    seen.pinchedAt = 0
  })

  useLayoutEffect(() => {
    const area = scroller.current
    if (!area) return
    const look = () => {
      seen.top = area.scrollTop
      seen.height = area.clientHeight
      const next = rowsWithin(seen.layout, seen.top - margin, seen.top + seen.height + margin)
      if (next.first !== drawn.current.first || next.end !== drawn.current.end) redraw()
    }
    // During a pinch on the touchpad, which arrives as a wheel event with `ctrlKey`, stores the pointer's distance from
    // the top of the view. When the number of columns then changes, the pictures at the pointer stay there.
    const onWheel = (event: WheelEvent) => {
      seen.pinchedAt = event.ctrlKey ? event.clientY - area.getBoundingClientRect().top : 0
    }
    look()
    const observer = new ResizeObserver(look)
    observer.observe(area)
    area.addEventListener('scroll', look, { passive: true })
    area.addEventListener('wheel', onWheel, { passive: true })
    return () => {
      observer.disconnect()
      area.removeEventListener('scroll', look)
      area.removeEventListener('wheel', onWheel)
    }
  }, [scroller, seen])

  return rows
}
