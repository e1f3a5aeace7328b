import type { PictureWork } from '../host/images/process/pictureWork'
import { PictureUploads } from '../host/sending/pictureUploads'
import { SentArtRecord } from '../host/sending/sentArt/sentArtRecord'
import { UploadLedger } from '../host/sending/uploadLedger'
import type { TvConnection } from '../host/tv/connection/tvConnection'
import type { ImageTransferService } from '../host/tv/transfer/imageTransferService'
import { openStore } from './openStore'

interface UploadParts {
  folder: string
  images: PictureWork
  transfers: ImageTransferService
  connectionTo(ip: string): TvConnection
}

/** The host's service for uploads, with its real records. Parts that take no time are replaced by fakes. */
export function createUploads({ folder, images, transfers, connectionTo }: UploadParts): PictureUploads {
  const storage = openStore(folder)
  return new PictureUploads({
    uploadLedger: new UploadLedger(storage),
    sentFilesOfComputers: { readOfOthers: async () => [] },
    sentArt: new SentArtRecord(storage),
    sentArtReconciler: { notifyWindowSoon() {} },
    sentArtCloudSync: { findUnframedPiecesListedByAccount: async () => [] },
    transfers,
    images,
    files: {
      isMasBuild: () => false,
      isSandboxSafePath: () => true,
      copyToTemp: async (path) => path,
      deleteTemp: async () => false,
    },
    thumbnails: { saveOrvellaPreview: async () => null },
    tvConnections: {
      keyOf: ({ ip }) => ip,
      savedRecordOrGiven: (tv) => tv,
      reach: async () => {},
      to: ({ ip }) => connectionTo(ip),
    },
    pushes: { toMainOrOnboardingWindow() {} },
  })
}
