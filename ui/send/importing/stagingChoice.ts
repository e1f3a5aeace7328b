import type { CollectionType } from '../../../shared/bridge/library'
import type { WindowTv } from '../../window/savedTvs'
import type { StagedFile } from './stagedFiles'

export interface CollectionReference {
  id: string
  name: string
  type: CollectionType
}

/**
 * Where the user wants to save and send the pictures. `ImageStaging` only reports this choice. Its parent component
 * saves and sends the pictures.
 */
export interface StagingChoice {
  /** The TV that the pictures are rendered for and sent to. Null if they are only saved. */
  tv: WindowTv | null
  /** The collection that the finished pictures are added to. Null if they aren't added to any collection. */
  collection: CollectionReference | null
  /** The photos of an import, with their adjustments. Missing if no photos are imported. */
  files?: StagedFile[]
}
