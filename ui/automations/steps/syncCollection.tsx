import { RefreshCw } from 'lucide-react'
import type { SyncCollectionStep } from '../../../shared/bridge/automations'
import { hostBridge } from '../../bridge'
import { defaultCollection } from '../../collections/records/libraryRecords'
import { isMissingFromAccount, missingFromAccountMessage } from '../../collections/records/missingFromAccount'
import { makeSyncStepPictureRecord } from '../form/makeArtworkSnapshot'
import type { StepFormProps, StepType } from '../stepTypes'
import { CollectionCards } from '../wizard/CollectionCards'
import styles from './steps.module.css'

interface Settings {
  collectionId: string
  clearExisting: boolean
  /**
   * The parameters of the step as it was stored. While the collection isn't fully loaded, the step keeps these
   * parameters.
   */
  stored?: SyncCollectionStep['params']
}

export const syncCollection: StepType<SyncCollectionStep['params'], Settings> = {
  icon: RefreshCw,
  card: { title: 'Sync Collection', tooltip: 'Sync a saved collection to your TV.' },
  pill: { color: '#4ecdc4', label: 'Collection Sync' },
  read: (params) => ({
    collectionId: String(params.collectionId || ''),
    clearExisting: Boolean(params.clearExisting),
    stored: params as SyncCollectionStep['params'],
  }),
  Form: SyncForm,
  build({ collectionId, clearExisting, stored }, { collections, orientationMode = 'landscape' }) {
    const collection = collections.get(collectionId)
    const isKnown = collection && !collection.imagesLoadFailed
    if (!isKnown && stored?.collectionId === collectionId) return { ...stored, clearExisting }
    return {
      collectionId,
      collectionName: collection?.name || null,
      collectionType: collection?.type || 'remote',
      collectionEmoji: collection?.emoji || defaultCollection.emoji,
      collectionColor: collection?.color || defaultCollection.color,
      remoteImages: (collection?.remoteImages ?? []).map(makeSyncStepPictureRecord),
      clearExisting,
      orientationMode,
      // Computers add their own photos to the step when they sync with the account. Those that are stored now are left
      // out: they may be of another collection, or of a computer that is no longer used.
      ownPhotos: {},
    }
  },
  describe: ({ collectionId, collectionName }, collections) =>
    `Sync ${collections.get(String(collectionId))?.name || collectionName || 'collection'}`,
  review: ({ collectionId }, { collections }) =>
    `sync ${collections.get(collectionId)?.name ?? 'a collection'}`,
  needsSingleTv: true,
  missing: ({ collectionId }) => (collectionId ? null : 'Choose a collection to sync'),
  unavailable({ collectionId }, { collections, isIncomplete }) {
    if (!collectionId || isIncomplete) return null
    const collection = collections.get(collectionId)
    if (!collection) return 'That collection is not available yet'
    return isMissingFromAccount(collection) ? missingFromAccountMessage(collection, 'sync it to a TV') : null
  },
  collectionsWithStoredPictures: ({ collectionId }) => [String(collectionId)],
}

function SyncForm({ settings, collections, change }: StepFormProps<Settings>) {
  return (
    <>
      <CollectionCards
        label="Choose A Collection"
        collections={collections}
        isChosen={(id) => id === settings.collectionId}
        onChoose={(collectionId) => change({ collectionId })}
      />
      <label className={styles.box}>
        <input
          type="checkbox"
          checked={settings.clearExisting}
          onChange={(event) => void confirmClearExisting(event.target.checked, change)}
        />
        Clear existing art on the TV before syncing
      </label>
    </>
  )
}

async function confirmClearExisting(
  isTicked: boolean,
  change: StepFormProps<Settings>['change'],
): Promise<void> {
  const clearExisting =
    isTicked &&
    (await hostBridge.dialog.confirm({
      type: 'warning',
      title: 'Replace Current TV Art',
      message: 'Delete all current art on your TV?',
      detail:
        'This automation will remove everything currently stored in My Photos on your TV before syncing. This cannot be undone.',
      buttons: ['Cancel', 'Delete & Replace'],
      defaultId: 1,
      cancelId: 0,
    }))
  change({ clearExisting })
}
