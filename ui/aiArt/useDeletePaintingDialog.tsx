import { useState } from 'react'
import toast from 'react-hot-toast'
import { ConfirmModal } from '../parts/ConfirmModal'
import { isNotFound } from '../window/requestFailure'
import { aiArtApi } from './aiArtApi'

/**
 * Deletes a painting after the user has confirmed it, and then calls `onDeleted` with the painting's id. The screen
 * must render `confirmDialog`.
 */
export function useDeletePaintingDialog(onDeleted: (id: string) => void) {
  const [target, setTarget] = useState<string | null>(null)

  const remove = async (id: string) => {
    setTarget(null)
    try {
      await aiArtApi.deletePainting(id)
      onDeleted(id)
    } catch (error) {
      // The painting was already deleted, for example on another device of the user.
      if (isNotFound(error)) return onDeleted(id)
      console.error('Failed to delete a painting:', error)
      toast.error("Couldn't delete the painting. Try again.")
    }
  }
  return {
    askToDelete: setTarget,
    confirmDialog: (
      <ConfirmModal
        isOpen={target !== null}
        title="Delete this painting?"
        message="It will be removed from AI Art for good. It still counts toward this month's paintings."
        confirmLabel="Delete"
        confirmVariant="danger"
        onConfirm={() => target && void remove(target)}
        onCancel={() => setTarget(null)}
      />
    ),
  }
}
