import type { TvKey } from '../../../shared/tvKeys'
import type { ArtOnTv } from '../art/artOnTv'
import type { SoughtPicture } from './findPieceByThumbnail'
import type { PieceSource } from './sentPieceFinder'
import type { UnconfirmedUpload } from './unconfirmedUploads'
import type { UploadFileType } from './uploadMessages'

/** The parts of a TV connection that uploads use. */
export interface UploadConnection extends PieceSource {
  art: Pick<ArtOnTv, 'getApiVersionOrAssumed' | 'getArtListOrEmpty' | 'getArtListOrThrow'>
  getLastTvKey(): TvKey | null
  hasOpenSocket(): boolean
  sendRawMessage(message: object): Promise<void>
  sendBinaryMessage(bytes: Uint8Array): Promise<void>
}

/** One attempt to send a picture file to a TV. */
export interface Upload extends UnconfirmedUpload, SoughtPicture {
  artUuid: string
  fileType: UploadFileType
  apiVersion: string | null
  transport: 'socket-d2d' | 'ws-binary-0.97'
  connection: UploadConnection
  isTransferring: boolean
  sideTransfer: AbortController
  /** True once the whole picture has been written to the network. From this moment, the TV may have the picture. */
  isFullySent: boolean
}
