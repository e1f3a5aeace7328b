import type { CollectionType } from '../../../shared/bridge/library'
import type { WindowTv } from '../../window/savedTvs'
import type { StagedFile } from './stagedFiles'

export interface CollectionReference {
  id: string
  name: string
  type: CollectionType
}

/** What shall become of the pictures; whoever asked carries it out. */
export interface StagingChoice {
  /** Gets the pictures, which were shaped for it; null when they are only saved. */
  tv: WindowTv | null
  /** The finished pictures join the collection. */
  addToCollection: boolean
  collection: CollectionReference | null
  /** Nothing is kept on this computer. */
  tempOnlyTvSend?: true
  /** Of an import: the photos to use, each with its look. */
  files?: StagedFile[]
}
