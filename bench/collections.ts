import type { LocalArtifact } from '../shared/bridge/library'
import { getCollectionDisplayImages } from '../ui/collections/collectionDisplayImages'
import { toCollectionImage } from '../ui/collections/collectionImages'
import { collectionFromDesktopSummary, localArtifactToDisplayImage } from '../ui/collections/libraryRecords'
import { mergeCollectionDesktopState } from '../ui/collections/mergeCollectionDesktopState'
import { compare, type Comparison } from './compare'

const PICTURES = 3000

/**
 * A collection of 3,000 files and 3,000 rows of the account becomes one list. The least is one plain pass over both:
 * each file as the grid needs it, each row looked up once.
 */
export function filesAndRowsAsOneList(): Promise<Comparison> {
  const rows = Array.from({ length: PICTURES }, (_, i) =>
    toCollectionImage({ id: `row ${i}`, image_id: String(i), image_source: 'met', image_url: `${i}.jpg` }),
  )
  const localArtifacts = rows.map(
    ({ image_id }, i) =>
      ({
        assetId: `asset ${i}`,
        sourceKind: 'remote',
        // Every second file is of a picture that has left the account.
        sourceImageId: i % 2 ? image_id : `gone ${i}`,
        localPath: `/library/${i}.jpg`,
        localUrl: `local-file://%2Flibrary%2F${i}.jpg`,
        createdAt: new Date(i).toISOString(),
      }) as LocalArtifact,
  )
  const collection = {
    ...collectionFromDesktopSummary({ id: 'large', userId: '7', isLocalOnly: false, type: 'remote' }),
    images: rows,
    remoteImages: rows,
  }
  return compare(
    30,
    () => getCollectionDisplayImages(mergeCollectionDesktopState(collection, { localArtifacts })).length,
    () => {
      const files = new Map(
        localArtifacts.map((artifact) => [artifact.sourceImageId, localArtifactToDisplayImage(artifact)]),
      )
      return [...files.values(), ...rows.filter(({ remoteImageId }) => !files.has(remoteImageId!))].length
    },
  )
}
