import { jsonStorage } from '../../window/jsonStorage'
import { isFitOption, DEFAULT_FIT, type ImportFit } from './importFraming'

/**
 * The keys of the user's choices in the last import. These choices are the defaults of the next import.
 */
const keys = {
  fit: 'orvella.importFit',
  columns: 'orvella.importColumns',
  collection: 'orvella.lastImportCollectionId',
}

export const mostImportColumns = 8

export const importSettings = {
  fit(): ImportFit {
    const fit = jsonStorage.getText(keys.fit)
    return isFitOption(fit) ? fit : DEFAULT_FIT
  },
  saveFit: (fit: ImportFit) => jsonStorage.setText(keys.fit, fit),

  /** The number of columns that the user has chosen. Null if the user hasn't chosen any number. */
  columns(): number | null {
    const columns = Number(jsonStorage.get(keys.columns, 0))
    return columns >= 1 && columns <= mostImportColumns ? columns : null
  },
  saveColumns: (columns: number) => jsonStorage.set(keys.columns, columns),

  lastCollectionId: () => jsonStorage.getText(keys.collection),
  saveCollectionId: (id: string) => jsonStorage.setText(keys.collection, id),
}
