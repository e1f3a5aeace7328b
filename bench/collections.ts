import type { LocalArtifact } from '../shared/bridge/library'
import { getCollectionDisplayImages } from '../ui/collections/records/collectionDisplayImages'
import { toCollectionImage } from '../ui/collections/records/accountImageRecords'
import {
  collectionFromDesktopSummary,
  localArtifactToDisplayImage,
} from '../ui/collections/records/libraryRecords'
import { mergeCollectionDesktopState } from '../ui/collections/records/mergeCollectionDesktopState'
import { compareWithBaseline, type Comparison } from './compareWithBaseline'

const PICTURES = 3000

/**
 * Merging the 3,000 files of a collection and its 3,000 rows on the account into one list. Baseline: only converting
 * each file for the grid, and looking up each row once.
 */
export function measureMergingFilesAndRows(): Promise<Comparison> {
  const rows = Array.from({ length: PICTURES }, (_, i) =>
    toCollectionImage({ id: `row ${i}`, image_id: String(i), image_source: 'met', image_url: `${i}.jpg` }),
  )
  const localArtifacts = rows.map(
    ({ original }, i) =>
      ({
        assetId: `asset ${i}`,
        sourceKind: 'remote',
        // Every second file belongs to a picture that was deleted from the account, so the file has no matching row.
        sourceImageId: i % 2 ? original!.id : `gone ${i}`,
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
  return compareWithBaseline(
    30,
    () => getCollectionDisplayImages(mergeCollectionDesktopState(collection, { localArtifacts })).length,
    () => {
      const files = new Map(
        localArtifacts.map((artifact) => [artifact.sourceImageId, localArtifactToDisplayImage(artifact)]),
      )
      return [...files.values(), ...rows.filter(({ original }) => !files.has(original!.id))].length
    },
  )
}
