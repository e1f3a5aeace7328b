import { jsonStorage } from '../../../window/jsonStorage'
import { parseAndClampColumns, type ReportedLayout } from './columnCount'

const storageKey = 'artGrid.columns'

/** The number of columns that all art grids share, except those with small tiles. It is kept after a restart. */
class GridColumnStore {
  private columns = parseAndClampColumns(jsonStorage.get(storageKey, null))
  private layout: ReportedLayout = { autoColumns: null, gridWidth: null }
  private readonly subscribers = new Set<() => void>()
  private readonly beforeChange = new Set<() => void>()

  /** The number of columns that the user has chosen. Null if they have never chosen one. */
  getColumns = (): number | null => this.columns
  getAutoColumns = (): number | null => this.layout.autoColumns
  getGridWidth = (): number | null => this.layout.gridWidth
  /** The last layout that a grid has reported. It stays the same object until a grid reports another layout. */
  getLayout = (): ReportedLayout => this.layout

  subscribe = (listener: () => void): (() => void) => {
    this.subscribers.add(listener)
    return () => void this.subscribers.delete(listener)
  }

  /** Calls `callback` just before the number of columns changes, while the old layout can still be measured. */
  onBeforeChange = (callback: () => void): (() => void) => {
    this.beforeChange.add(callback)
    return () => void this.beforeChange.delete(callback)
  }

  reportLayout = (autoColumns: number, gridWidth: number): void => {
    if (this.layout.autoColumns === autoColumns && this.layout.gridWidth === gridWidth) return
    this.layout = { autoColumns, gridWidth }
    this.notifySubscribers()
  }

  /** Stores the user's choice, limited to 1 to 8. Ignores values that aren't numbers. */
  setColumns = (count: unknown): void => {
    const columns = parseAndClampColumns(count)
    if (columns === null || columns === this.columns) return
    for (const callback of [...this.beforeChange]) callback()
    this.columns = columns
    jsonStorage.set(storageKey, columns)
    this.notifySubscribers()
  }

  private notifySubscribers(): void {
    for (const listener of [...this.subscribers]) listener()
  }
}

export const gridColumnStore = new GridColumnStore()
