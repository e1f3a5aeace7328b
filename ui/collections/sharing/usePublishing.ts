import { useState } from 'react'
import toast from 'react-hot-toast'
import { useStoreActions } from '../../appStore'
import { serverErrorText } from '../../window/requestFailure'
import type { UserCollection } from '../userCollection'
import { NameRefused, publicationFailure } from './publicationFailure'
import { publishErrorMessage } from './publishingRules'

/** Publishes a collection to the community or withdraws it, and tells the user the result. */
export function usePublishing(collection: UserCollection, closeDialog: () => void) {
  const { id, name } = collection
  const { saveCollection, publishCollection, unpublishCollection } = useStoreActions(
    (all) => all.userCollections,
  )
  const [isPublishing, setPublishing] = useState(false)

  /**
   * Renames the collection first, and keeps the new name even if publishing fails. Throws `NameRefused` if the server
   * refuses the name. The dialog then stays open, so that the user can change it.
   */
  const publish = async (newName: string) => {
    setPublishing(true)
    try {
      if (newName !== name) await saveCollection({ ...collection, name: newName })
      await publishCollection(id)
      toast.success('Published to Community')
      closeDialog()
    } catch (error) {
      const failure = publicationFailure(error)
      if (failure instanceof NameRefused) throw failure
      toast.error(failure)
      closeDialog()
    } finally {
      setPublishing(false)
    }
  }
  const unpublish = async () => {
    try {
      await unpublishCollection(id)
      closeDialog()
      toast.success('Unpublished from Community')
    } catch (error) {
      toast.error(serverErrorText(error) ?? publishErrorMessage(serverErrorText(error, 'code')))
    }
  }
  return { isPublishing, publish, unpublish }
}
