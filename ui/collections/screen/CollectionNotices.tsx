import { useState } from 'react'
import toast from 'react-hot-toast'
import { Button } from '../../parts/Button'
import { Notice } from '../../parts/Notice'
import { tooltipAttributes } from '../../parts/TooltipLayer'
import { shortenHomePath } from '../../window/computer'
import { macPermissionHint } from '../../window/macPermissionHint'
import { usePrepareGoIfStillHere } from '../../window/history/navigation'
import { useStoreActions, useStoreState } from '../../appStore'
import { toUserMessage } from '../../window/toUserMessage'
import { countMissingPictures, getCollectionDisplayImageCount } from '../records/collectionDisplayImages'
import { isMissingFromAccount, missingFromAccountLabel } from '../records/missingFromAccount'
import { useHasLoadFailed } from '../useHasLoadFailed'
import type { UserCollection } from '../userCollection'
import { DeleteCollectionModal } from './DeleteCollectionModal'
import { systemWords } from '../../../shared/systemWords'
import styles from './CollectionNotices.module.css'

/** Shows problems of a collection, with buttons to solve them. */
export function CollectionNotices({ collection }: { collection: UserCollection }) {
  const missing = countMissingPictures(collection)
  const hasLoadFailed = useHasLoadFailed(collection)
  const saveFolder = useStoreState((state) => state.saveFolderPath.value)
  return (
    <>
      {missing > 0 && (
        <Notice className={styles.notice}>
          <p>
            <strong>{missing === 1 ? "1 image can't be shown." : `${missing} images can't be shown.`}</strong>{' '}
            Orvella can't find {missing === 1 ? 'its file' : 'their files'} in your library folder
            {saveFolder && `, "Collections" in ${shortenHomePath(saveFolder)}`}. If you have deleted this
            folder, put it back. If it is on a drive or in the cloud, check that it's connected.{' '}
            {macPermissionHint('Files & Folders')}
          </p>
        </Notice>
      )}
      {isMissingFromAccount(collection) && <MissingNotice collection={collection} />}
      {hasLoadFailed && getCollectionDisplayImageCount(collection) > 0 && (
        <Notice className={styles.notice}>
          <p>
            <strong>Some images may be missing here,</strong> because Orvella's server didn't send them.
            Orvella keeps trying.
          </p>
          <LoadImagesAgainButton collection={collection} />
        </Notice>
      )}
      {collection.conversionStatus === 'failed' && <ConversionNotice collection={collection} />}
    </>
  )
}

export function LoadImagesAgainButton({ collection }: { collection: UserCollection }) {
  const refresh = useStoreActions((actions) => actions.userCollections.refreshCollectionsFromAccount)
  const [isLoading, setLoading] = useState(false)
  const load = async () => {
    setLoading(true)
    await refresh([collection.id])
    setLoading(false)
  }
  return (
    <Button small busy={isLoading} onClick={() => void load()}>
      Try Again
    </Button>
  )
}

function MissingNotice({ collection }: { collection: UserCollection }) {
  const restore = useStoreActions((actions) => actions.userCollections.restoreMissingCollection)
  const [isPuttingBack, setPuttingBack] = useState(false)
  const [isDeleting, setDeleting] = useState(false)
  const goIfStillHere = usePrepareGoIfStillHere()
  const putBack = async () => {
    setPuttingBack(true)
    const go = goIfStillHere()
    try {
      const restored = await restore(collection.id)
      if (restored) go('/collections', { state: { viewUserCollection: restored.id } })
      toast.success(`"${collection.name}" is back in your account`)
    } catch (error) {
      toast.error(toUserMessage(error, "Couldn't put this collection back in your account."))
    }
    setPuttingBack(false)
  }
  return (
    <Notice className={styles.notice}>
      <p>
        <strong>{missingFromAccountLabel(collection)}.</strong> Still saved on this {systemWords.computer}, so
        you can't add art or sync it.
      </p>
      <Button
        small
        disabled={isPuttingBack}
        onClick={() => void putBack()}
        {...tooltipAttributes('Put back in your Orvella account')}
      >
        {isPuttingBack ? 'Putting Back...' : 'Put Back'}
      </Button>
      <Button
        small
        variant="quiet"
        disabled={isPuttingBack}
        onClick={() => setDeleting(true)}
        {...tooltipAttributes(`Remove from this ${systemWords.computer}`)}
      >
        Remove
      </Button>
      <DeleteCollectionModal isOpen={isDeleting} collection={collection} onClose={() => setDeleting(false)} />
    </Notice>
  )
}

function ConversionNotice({ collection }: { collection: UserCollection }) {
  const { resumeCollectionConversion, loadUserCollections } = useStoreActions(
    (actions) => actions.userCollections,
  )
  const orientationMode = useStoreState((state) => state.orientationMode.value)
  const [isRetrying, setRetrying] = useState(false)
  const retry = async () => {
    setRetrying(true)
    try {
      await resumeCollectionConversion({ collectionId: collection.id, orientationMode })
      await loadUserCollections()
      toast.success('Collection conversion resumed')
    } catch (error) {
      console.error('Failed to resume conversion:', error)
      toast.error(toUserMessage(error, 'Failed to resume conversion'))
    }
    setRetrying(false)
  }
  return (
    <Notice tone="danger" className={styles.notice}>
      <p>Local conversion failed: {collection.lastConversionError || 'Unknown error'}</p>
      <Button small busy={isRetrying} onClick={() => void retry()}>
        Retry Conversion
      </Button>
    </Notice>
  )
}
