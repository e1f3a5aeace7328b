import { normalizeColumns, type ReportedLayout } from './gridColumns'

const storageKey = 'artGrid.columns'

/** The thumbnail size that all art grids of the window share. It outlives a restart. */
class GridColumnStore {
  private columns = readStored()
  private layout: ReportedLayout = { autoColumns: null, gridWidth: null }
  private readonly subscribers = new Set<() => void>()
  private readonly beforeChange = new Set<() => void>()

  /** None until somebody has chosen a size. */
  getColumns = (): number | null => this.columns
  getAutoColumns = (): number | null => this.layout.autoColumns
  getGridWidth = (): number | null => this.layout.gridWidth
  /** The same record until a grid reports another layout. */
  getLayout = (): ReportedLayout => this.layout

  subscribe = (listener: () => void): (() => void) => {
    this.subscribers.add(listener)
    return () => void this.subscribers.delete(listener)
  }

  /** For what must be measured while the old columns still stand. */
  onBeforeChange = (callback: () => void): (() => void) => {
    this.beforeChange.add(callback)
    return () => void this.beforeChange.delete(callback)
  }

  reportLayout = (autoColumns: number, gridWidth: number): void => {
    if (this.layout.autoColumns === autoColumns && this.layout.gridWidth === gridWidth) return
    this.layout = { autoColumns, gridWidth }
    this.tell()
  }

  setColumns = (count: unknown): void => {
    const columns = normalizeColumns(count)
    if (columns === null || columns === this.columns) return
    for (const callback of [...this.beforeChange]) callback()
    this.columns = columns
    try {
      localStorage.setItem(storageKey, String(columns))
    } catch {
      // The choice then lasts as long as the window.
    }
    this.tell()
  }

  private tell(): void {
    for (const listener of [...this.subscribers]) listener()
  }
}

function readStored(): number | null {
  try {
    return normalizeColumns(localStorage.getItem(storageKey))
  } catch {
    return null
  }
}

export const gridColumnStore = new GridColumnStore()
