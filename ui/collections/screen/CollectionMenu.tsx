import { useState } from 'react'
import { Info } from 'lucide-react'
import toast from 'react-hot-toast'
import { ConfirmModal } from '../../parts/ConfirmModal'
import { HeaderActionMenu } from '../../parts/HeaderActionMenu'
import { useGo } from '../../window/history/navigation'
import { toUserMessage } from '../../window/toUserMessage'
import { useStoreActions, useStoreState } from '../../appStore'
import { CollectionFormModal } from '../form/CollectionFormModal'
import { collectionHasDesktopOnlyImages } from '../records/collectionDisplayImages'
import { isMissingFromAccount } from '../records/missingFromAccount'
import { PublishCollectionModal } from '../sharing/PublishCollectionModal'
import { ShareCollectionModal } from '../sharing/ShareCollectionModal'
import { usePublishing } from '../sharing/usePublishing'
import type { CollectionData } from '../store/saveCollection'
import type { UserCollection } from '../userCollection'
import { DeleteCollectionModal } from './DeleteCollectionModal'
import { systemWords } from '../../../shared/systemWords'

/** The menu with actions for a whole collection, such as renaming, sharing and deleting it. */
export function CollectionMenu({ collection }: { collection: UserCollection }) {
  const { id, name, isPublic, isProtected, isLocalOnly, shareDisabled, moderationStatus } = collection
  const isMissing = isMissingFromAccount(collection)
  const actions = useStoreActions((all) => all.userCollections)
  const isAuthenticated = useStoreState((state) => state.auth.isAuthenticated)
  const isEmailVerified = useStoreState((state) => state.auth.user?.email_confirmed_at != null)
  const [open, setOpen] = useState<'edit' | 'publish' | 'unpublish' | 'delete' | null>(null)
  const [shareUrl, setShareUrl] = useState<string | null>(null)
  const go = useGo()
  const close = () => setOpen(null)
  const { isPublishing, publish, unpublish } = usePublishing(collection, close)

  const save = async (data: CollectionData) => {
    try {
      const saved = await actions.saveCollection(data)
      close()
      if (saved.id !== id) go('/collections', { state: { viewUserCollection: saved.id } })
      toast.success('Collection updated')
    } catch (error) {
      toast.error(toUserMessage(error, 'Failed to save collection'))
    }
  }
  const share = async () => {
    if (shareDisabled) {
      toast('Local collections are desktop-only and cannot be shared.', { icon: <Info /> })
      return
    }
    try {
      const answer = await actions.shareCollection(id)
      setShareUrl(answer.webUrl || answer.web_url || answer.shareUrl || '')
    } catch (error) {
      toast.error(toUserMessage(error, 'Failed to share collection'))
    }
  }
  return (
    <>
      <HeaderActionMenu
        items={[
          {
            key: 'edit',
            label: 'Edit Collection',
            hidden: isMissing || isProtected || isLocalOnly,
            onClick: () => setOpen('edit'),
          },
          {
            key: 'share',
            label: 'Share Collection',
            hidden: isMissing || shareDisabled || isLocalOnly,
            onClick: share,
          },
          {
            key: 'publish',
            label: 'Publish to Community',
            hidden: isMissing || isPublic || isLocalOnly || isProtected || moderationStatus === 'hidden',
            onClick: () => setOpen('publish'),
          },
          {
            key: 'unpublish',
            label: 'Unpublish from Community',
            hidden: !isPublic,
            onClick: () => setOpen('unpublish'),
          },
          {
            key: 'delete',
            label: isMissing ? `Remove from this ${systemWords.computer}` : 'Delete Collection',
            hidden: isProtected && !isMissing,
            danger: true,
            separatorBefore: true,
            onClick: () => setOpen('delete'),
          },
        ]}
      />
      <CollectionFormModal isOpen={open === 'edit'} collection={collection} onSave={save} onClose={close} />
      <ShareCollectionModal
        isOpen={shareUrl !== null}
        collectionName={name}
        collectionEmoji={collection.emoji}
        shareUrl={shareUrl ?? ''}
        hasOwnPhotos={collectionHasDesktopOnlyImages(collection)}
        onClose={() => setShareUrl(null)}
      />
      <PublishCollectionModal
        isOpen={open === 'publish'}
        collection={collection}
        isAuthenticated={isAuthenticated}
        isEmailVerified={isEmailVerified}
        imageCount={collection.remoteImages.length}
        isPublishing={isPublishing}
        onPublish={publish}
        onClose={close}
      />
      <ConfirmModal
        isOpen={open === 'unpublish'}
        title="Unpublish from Community"
        message={`"${name}" will no longer appear in Community. You can publish it again later.`}
        confirmLabel="Unpublish"
        confirmVariant="danger"
        onConfirm={unpublish}
        onCancel={close}
      />
      <DeleteCollectionModal isOpen={open === 'delete'} collection={collection} onClose={close} />
    </>
  )
}
