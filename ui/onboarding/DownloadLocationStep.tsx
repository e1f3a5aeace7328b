/*
 * Lets the user accept or change the folder for downloaded images. The folder lives in the store:
 * an effect fills in or clears it when the step opens, and the folder button replaces it.
 * "Continue" sends it to the host and moves on only if that succeeds.
 */
import { useEffect, useState } from 'react'
import { Folder } from 'lucide-react'
import toast from 'react-hot-toast'
import { hostBridge } from '../bridge'
import { Button } from '../parts/Button'
import { nameTooltipAttributes } from '../parts/TooltipLayer'
import { shortenHomePath } from '../window/computer'
import { sandboxDataFolderOrEmpty, isSameOrInsideFolder } from '../window/sandboxFolders'
import { letUserChangeSaveFolder } from '../window/letUserChangeSaveFolder'
import { useStore, useStoreActions, useStoreState } from '../appStore'
import { fixableReasonOr } from '../window/toUserMessage'
import { Step, type StepProps } from './Step'
import styles from './Steps.module.css'

export function DownloadLocationStep({ onNext, onBack }: StepProps) {
  const folder = useStoreState((state) => state.saveFolderPath.value)
  const setFolder = useStoreActions((actions) => actions.saveFolderPath.set)
  const movingTo = useStoreState((state) => state.libraryMove.to)
  const setMovingTo = useStoreActions((actions) => actions.libraryMove.setTo)
  // Gives the effect the current state without making the folder one of its dependencies, so
  // choosing a folder doesn't run the effect again.
  const { getState } = useStore()
  // The store build gets no suggested folder, so it has nothing to wait for and asks for a choice
  // at once.
  const [isLoading, setLoading] = useState(!hostBridge.isStoreBuild)

  useEffect(() => {
    hostBridge.file
      .getDownloadsPath()
      .then((downloads) => {
        // Read after the request has finished, so a folder chosen in the meantime is seen and not
        // overwritten by the suggestion.
        const saved = getState().saveFolderPath.value
        if (!downloads) return
        if (!hostBridge.isStoreBuild) {
          if (!saved) setFolder(downloads)
        } else if (isSameOrInsideFolder(saved, sandboxDataFolderOrEmpty(downloads))) {
          // Ignores a saved folder inside the store build's own data folder, because users wouldn't find their pictures
          // there.
          setFolder(null)
        }
      })
      .catch((error: unknown) => console.error('Failed to read default downloads path:', error))
      .finally(() => setLoading(false))
  }, [getState, setFolder])

  const chooseFolder = async () => {
    try {
      // `setMovingTo` reports a move through the store, which keeps the button busy while
      // `movingTo` isn't null. An empty result leaves the current folder in place.
      const chosen = await letUserChangeSaveFolder(folder, setMovingTo)
      if (chosen) setFolder(chosen)
    } catch (error) {
      console.error('Failed to change the save folder:', error)
      toast.error(fixableReasonOr(error, 'Failed to select folder'))
    }
  }

  /** Saves the folder, because the host doesn't know yet that the user has accepted the suggested one. */
  const saveAndContinue = async () => {
    // `onNext` runs only after the host has accepted the folder. On failure the user stays here
    // and can try again.
    try {
      await hostBridge.settings.updateLibraryPreferences({ saveFolderPath: folder })
      onNext()
    } catch (error) {
      console.error('Failed to save the suggested save folder:', error)
      toast.error(fixableReasonOr(error, 'Failed to select folder'))
    }
  }

  // A known folder wins over the loading text, so a returning user sees the path at once. Without
  // one, the text goes from "Loading..." to the request to choose when the path request settles,
  // even if it failed.
  const shown = folder ? shortenHomePath(folder) : isLoading ? 'Loading...' : 'Choose a folder to continue'
  return (
    <Step
      title="Download Location"
      text="Where should we save downloaded images? You can change this later in Settings."
      actions={
        <>
          <Button onClick={onBack}>Back</Button>
          {/* `autoFocus` works only when a button is created. The key changes when there is a folder, so that
              React creates a new button, which is enabled and gets the focus. */}
          <Button
            key={String(!folder)}
            variant="primary"
            autoFocus
            disabled={!folder}
            onClick={saveAndContinue}
          >
            Continue
          </Button>
        </>
      }
    >
      <div className={styles.folder}>
        <Folder aria-hidden />
        <span className={styles.path} {...nameTooltipAttributes(shown)}>
          {shown}
        </span>
        <Button small busy={movingTo !== null} onClick={chooseFolder}>
          {movingTo ? 'Moving...' : folder ? 'Change' : 'Choose Folder'}
        </Button>
      </div>
    </Step>
  )
}
