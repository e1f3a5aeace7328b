import { DEFAULT_FIT, isFitOption, type ImportFit } from '../framing/adjustment'

/**
 * The `localStorage` keys of the user's choices in the last import. These choices are the defaults of the next import.
 */
const keys = {
  fit: 'orvella.importFit',
  columns: 'orvella.importColumns',
  collection: 'orvella.lastImportCollectionId',
}

export const mostColumns = 8

function read(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

function write(key: string, text: string): void {
  try {
    localStorage.setItem(key, text)
  } catch {
    // The error is ignored: the choice still applies to the current import, and only the next import starts without it.
  }
}

export const importSettings = {
  fit(): ImportFit {
    const fit = read(keys.fit)
    return isFitOption(fit) ? fit : DEFAULT_FIT
  },
  keepFit: (fit: ImportFit) => write(keys.fit, fit),

  /** The number of columns that the user has chosen. Null if the user hasn't chosen any number. */
  columns(): number | null {
    const columns = Number(read(keys.columns))
    return columns >= 1 && columns <= mostColumns ? columns : null
  },
  keepColumns: (columns: number) => write(keys.columns, String(columns)),

  lastCollectionId: () => read(keys.collection),
  keepCollectionId: (id: string) => write(keys.collection, id),
}
